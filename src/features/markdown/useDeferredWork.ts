// Work that would hold up a screen: at once where nothing waits, else after a chat's first rows, one piece a frame. What
// the reader sees comes first.
import { type RefObject, use, useEffect, useState } from 'react'
import { Dimensions } from 'react-native'
import { TranscriptTransitionGate } from './transitionGate'

/** Where the result will stand. */
export type MeasurableRef = RefObject<{ getBoundingClientRect(): DOMRect } | null>

interface DeferredJob {
  place: MeasurableRef
  run: () => void
}

const jobs: DeferredJob[] = []
let scheduled = false

function schedule(): void {
  if (scheduled || jobs.length === 0) return
  scheduled = true
  if (typeof requestAnimationFrame === 'function') requestAnimationFrame(runNearestJob)
  else setTimeout(runNearestJob, 16)
}

function runNearestJob(): void {
  scheduled = false
  const distances = jobs.map(({ place }) => distanceToViewport(place))
  // Of those as far away, the last one came last, as what the reader scrolls to does.
  const [job] = jobs.splice(distances.lastIndexOf(Math.min(...distances)), 1)
  job?.run()
  schedule()
}

/** How far a place lies above or below the display. Phones don't know it of a formula within a text. */
function distanceToViewport({ current: place }: MeasurableRef): number {
  const { top, bottom } = place?.getBoundingClientRect() ?? { top: 0, bottom: 0 }
  return Math.max(0, -bottom, top - Dimensions.get('window').height)
}

/** Whether slow work has to wait at this place. */
export function useIsChatStillOpening(): boolean {
  'use no memo' // The gate settles without telling: it has to be asked each time.
  const gate = use(TranscriptTransitionGate)
  return gate !== null && !gate.isSettled()
}

/**
 * Does the work once the gate has settled, when `ready` is undefined. Results belong to their key: one that
 * comes late for an older key is dropped.
 */
export function useDeferredWork<Result>(
  key: string,
  ready: Result | undefined,
  work: () => Result,
  viewRef: MeasurableRef,
): Result | undefined {
  const gate = use(TranscriptTransitionGate)
  const [finished, setFinished] = useState<{ key: string; result: Result } | null>(null)
  const isPending = ready === undefined
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for the work
  useEffect(() => {
    if (!isPending) return
    const job = { place: viewRef, run: () => setFinished({ key, result: work() }) }
    const enqueue = () => {
      jobs.push(job)
      schedule()
    }
    const unsubscribe = gate?.onSettled(enqueue)
    if (!gate) enqueue()
    return () => {
      unsubscribe?.()
      const index = jobs.indexOf(job)
      if (index >= 0) jobs.splice(index, 1)
    }
  }, [key, isPending, gate])
  return ready ?? (finished?.key === key ? finished.result : undefined)
}
