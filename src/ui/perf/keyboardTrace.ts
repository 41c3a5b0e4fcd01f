// Named sections in the phone's system trace. Test builds only.
import { performanceTracer } from '@/platform/performanceTracer'
import { testBuild } from './testBuild'

/** Returns whether a section was opened. Pass the result to `endKbdTrace`. */
export function beginKbdTrace(traceSectionName: string): boolean {
  return testBuild.isOn() && performanceTracer.begin(traceSectionName)
}

export function endKbdTrace(wasTraceStarted: boolean): void {
  if (wasTraceStarted) performanceTracer.end()
}

export function traceKbdSync<T>(traceSectionName: string, tracedWork: () => T): T {
  const opened = beginKbdTrace(traceSectionName)
  try {
    return tracedWork()
  } finally {
    endKbdTrace(opened)
  }
}
