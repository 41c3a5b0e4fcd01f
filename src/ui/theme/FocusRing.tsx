// Only browsers draw a ring around what has the focus.
export function FocusRing() {
  return null
}
