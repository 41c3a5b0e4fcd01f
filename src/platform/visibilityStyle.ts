/** A moving style for what lies behind something else. */
export function visibilityStyle(isVisible: boolean): { opacity: number } {
  'worklet'
  return { opacity: isVisible ? 1 : 0 }
}
