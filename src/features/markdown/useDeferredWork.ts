// Runs slow work for rendering, one job per frame, so that the app stays responsive. Jobs for the visible part of the
// screen come first.
import { type RefObject, use, useEffect, useState } from 'react'
import { Dimensions } from 'react-native'
import { TranscriptTransitionGate } from './deferredWorkGate'

/** Ref of the view that will show the result. */
export type MeasurableRef = RefObject<{ getBoundingClientRect(): DOMRect } | null>

interface DeferredJob {
  viewRef: MeasurableRef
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
  const distances = jobs.map(({ viewRef }) => distanceToViewport(viewRef))
  // If several jobs are equally close, start with the latest, because the user has just scrolled to it.
  const [job] = jobs.splice(distances.lastIndexOf(Math.min(...distances)), 1)
  job?.run()
  schedule()
}

/**
 * Distance between a view and the visible part of the screen. Phones can't measure formulas within text, which
 * therefore count as visible.
 */
function distanceToViewport({ current: view }: MeasurableRef): number {
  const { top, bottom } = view?.getBoundingClientRect() ?? { top: 0, bottom: 0 }
  return Math.max(0, -bottom, top - Dimensions.get('window').height)
}

/** Whether slow work has to wait because the chat is still opening. */
export function useIsChatStillOpening(): boolean {
  'use no memo' // The gate doesn't cause a render when it settles, so it has to be checked in every render.
  const gate = use(TranscriptTransitionGate)
  return gate !== null && !gate.isSettled()
}

/**
 * Returns `ready` if it is defined. Otherwise runs `work` once the chat has opened, and returns undefined until the
 * result is available.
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
  // biome-ignore lint/correctness/useExhaustiveDependencies: `key` identifies the work
  useEffect(() => {
    if (!isPending) return
    const job = { viewRef, run: () => setFinished({ key, result: work() }) }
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
