// Adds sections to the phone's system trace.
import { Systrace } from 'react-native'

export const performanceTracer = {
  /** Returns false if no trace is being recorded. In this case, don't call `end`. */
  begin(section: string): boolean {
    if (!Systrace.isEnabled()) return false
    Systrace.beginEvent(section)
    return true
  },
  end: (): void => Systrace.endEvent(),
}
