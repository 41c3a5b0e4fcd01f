// Work that would hold up a screen: at once where nothing waits, else after a chat's first rows, one piece a frame. What
// the reader sees comes first.
import { type RefObject, use, useEffect, useState } from 'react'
import { Dimensions } from 'react-native'
import { TranscriptTransitionGate } from './transitionGate'

/** Where the result will stand. */
export type WorkPlace = RefObject<{ getBoundingClientRect(): DOMRect } | null>

interface Job {
  place: WorkPlace
  run: () => void
}

const jobs: Job[] = []
let scheduled = false

function schedule(): void {
  if (scheduled || jobs.length === 0) return
  scheduled = true
  if (typeof requestAnimationFrame === 'function') requestAnimationFrame(runNearest)
  else setTimeout(runNearest, 16)
}

function runNearest(): void {
  scheduled = false
  const ways = jobs.map(({ place }) => wayToSight(place))
  // Of those as far away, the last one came last, as what the reader scrolls to does.
  const [job] = jobs.splice(ways.lastIndexOf(Math.min(...ways)), 1)
  job?.run()
  schedule()
}

/** How far a place lies above or below the display. Phones don't know it of a formula within a text. */
function wayToSight({ current: place }: WorkPlace): number {
  const { top, bottom } = place?.getBoundingClientRect() ?? { top: 0, bottom: 0 }
  return Math.max(0, -bottom, top - Dimensions.get('window').height)
}

/** Whether slow work has to wait at this place. */
export function useWorkWaits(): boolean {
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
  place: WorkPlace,
): Result | undefined {
  const gate = use(TranscriptTransitionGate)
  const [done, setDone] = useState<{ key: string; result: Result } | null>(null)
  const waits = ready === undefined
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for the work
  useEffect(() => {
    if (!waits) return
    const job = { place, run: () => setDone({ key, result: work() }) }
    const queue = () => {
      jobs.push(job)
      schedule()
    }
    const leaveGate = gate?.onSettled(queue)
    if (!gate) queue()
    return () => {
      leaveGate?.()
      const at = jobs.indexOf(job)
      if (at >= 0) jobs.splice(at, 1)
    }
  }, [key, waits, gate])
  return ready ?? (done?.key === key ? done.result : undefined)
}
