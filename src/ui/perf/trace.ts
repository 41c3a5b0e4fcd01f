// Named sections in the phone's system trace. Test builds only.
import { trace } from '@/platform/trace'
import { testBuild } from './testBuild'

/** Opens a section and tells whether it did; hand the answer to `endKbdTrace`. */
export function beginKbdTrace(section: string): boolean {
  return testBuild.isOn() && trace.begin(section)
}

export function endKbdTrace(opened: boolean): void {
  if (opened) trace.end()
}

export function traceKbdSync<T>(section: string, run: () => T): T {
  const opened = beginKbdTrace(section)
  try {
    return run()
  } finally {
    endKbdTrace(opened)
  }
}
