// The gesture library holds on to the mouse from where it went down, and so browsers click there wherever it is let
// go. Whoever leaves a button before letting go has thought better of it.
const LEFT_PX = 10
const CONTROLS = 'a, button, input, [tabindex], [role="button"], [role="link"]'

export function forgetPressesLeftByMouse(): void {
  if (typeof document === 'undefined') return
  let down = { x: 0, y: 0 }
  const note = ({ clientX: x, clientY: y }: MouseEvent) => {
    down = { x, y }
  }
  const judge = (event: MouseEvent) => {
    // A click by keyboard or screen reader has no place, and a button that moved away under a still mouse is meant.
    if (event.detail === 0 || !(event.target instanceof Element)) return
    if (Math.hypot(event.clientX - down.x, event.clientY - down.y) < LEFT_PX) return
    const pressed = event.target.closest(CONTROLS)
    if (!pressed || pressed.contains(document.elementFromPoint(event.clientX, event.clientY))) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  document.addEventListener('pointerdown', note, { capture: true })
  document.addEventListener('click', judge, { capture: true })
}
