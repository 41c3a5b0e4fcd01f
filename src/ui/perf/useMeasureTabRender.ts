// What a screen has to do when a tab has just brought it: how long it is drawn, and how long it waits for the computer.
import { useLayoutEffect, useState } from 'react'
import { noteTabWork, tabProbeNow } from './tabSwitchTimeProbe'

/** To be called first. */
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
