// Work that would hold up a screen: at once where nothing waits, else after a chat's first rows, one piece a frame.
import { use, useEffect, useState } from 'react'
import { TranscriptTransitionGate } from './transitionGate'

const jobs: (() => void)[] = []
let scheduled = false

function schedule(): void {
  if (scheduled || jobs.length === 0) return
  scheduled = true
  if (typeof requestAnimationFrame === 'function') requestAnimationFrame(runOldest)
  else setTimeout(runOldest, 16)
}

function runOldest(): void {
  scheduled = false
  jobs.shift()?.()
  schedule()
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
): Result | undefined {
  const gate = use(TranscriptTransitionGate)
  const [done, setDone] = useState<{ key: string; result: Result } | null>(null)
  const waits = ready === undefined
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for the work
  useEffect(() => {
    if (!waits) return
    let wanted = true
    const job = () => {
      if (wanted) setDone({ key, result: work() })
    }
    const queue = () => {
      jobs.push(job)
      schedule()
    }
    const leaveGate = gate?.onSettled(queue)
    if (!gate) queue()
    return () => {
      wanted = false
      leaveGate?.()
    }
  }, [key, waits, gate])
  return ready ?? (done?.key === key ? done.result : undefined)
}
