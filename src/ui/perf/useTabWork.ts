// What a screen has to do when a tab has just brought it: how long it is drawn, and how long it waits for the computer.
import { useLayoutEffect, useState } from 'react'
import { noteTabWork, tabProbeNow } from './tabProbe'

/** To be called first. */
export function useTabWork(label: string): void {
  const [drawnFrom] = useState(tabProbeNow)
  useLayoutEffect(() => noteSince(drawnFrom, label), [drawnFrom, label])
}

export async function timedInTab<Result>(label: string, work: () => Promise<Result>): Promise<Result> {
  const start = tabProbeNow()
  const result = await work()
  noteSince(start, label)
  return result
}

function noteSince(start: number, label: string): void {
  const spent = tabProbeNow() - start
  if (start > 0 && spent >= 1) noteTabWork(label, spent)
}
