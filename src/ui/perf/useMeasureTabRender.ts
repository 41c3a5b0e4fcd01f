// Measures what a screen does after a tab switch: how long it renders, and how long it waits for the computer.
import { useLayoutEffect, useState } from 'react'
import { noteTabWork, tabProbeNow } from './tabSwitchTimingProbe'

/** Call this hook before all others in the component. Otherwise, the measured time is too short. */
export function useMeasureTabRender(screenName: string): void {
  const [renderStart] = useState(tabProbeNow)
  useLayoutEffect(() => recordWorkSince(renderStart, screenName), [renderStart, screenName])
}

export async function measureWorkAfterTabSwitch<Result>(
  workName: string,
  work: () => Promise<Result>,
): Promise<Result> {
  const start = tabProbeNow()
  const result = await work()
  recordWorkSince(start, workName)
  return result
}

function recordWorkSince(start: number, label: string): void {
  const spent = tabProbeNow() - start
  if (start > 0 && spent >= 1) noteTabWork(label, spent)
}
