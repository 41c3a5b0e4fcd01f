/** The animated style of a view that is hidden while another view covers it completely. */
export function visibilityStyle(isVisible: boolean): { opacity: number } {
  'worklet'
  return { opacity: isVisible ? 1 : 0 }
}
