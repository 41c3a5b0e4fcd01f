/** A moving style for what lies behind something else. */
export function seenWhen(isSeen: boolean): { opacity: number } {
  'worklet'
  return { opacity: isSeen ? 1 : 0 }
}
