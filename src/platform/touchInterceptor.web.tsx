// When a touch ends, browsers send a click to whatever is under the finger by then. Here, only the element that was
// touched first can be pressed, as on phones. Touches within iframes can't be observed.
import { useLayoutEffect } from 'react'
import { View } from 'react-native'
import { hasMouse } from './mouse'
import type {
  FindPressTarget,
  PressTarget,
  TouchInterceptorHandlers,
  TouchInterceptorProps,
  TouchPoint,
} from './touchInterceptor'

export type { FindPressTarget, PressTarget, TouchInterceptorHandlers, TouchInterceptorProps, TouchPoint }

export function TouchInterceptor({ handlers, ...view }: TouchInterceptorProps) {
  // Subscribe before the first paint, because visible buttons can already be pressed.
  useLayoutEffect(() => {
    const controller = new AbortController()
    const captureOptions = { capture: true, signal: controller.signal }
    let isRejected = false
    let pressed = NO_PRESS
    let lastScroll: Event | null = null
    let stopsScroll = false
    const onPointerDown = (event: PointerEvent) => {
      if (!event.isPrimary) return
      const { x, y } = toTouchPoint(event)
      pressed = pressedPointAt(x, y)
      stopsScroll =
        lastScroll !== null &&
        event.timeStamp - lastScroll.timeStamp < SCROLL_EVENT_GAP_MS &&
        (lastScroll.target as Node).contains(event.target as Node)
      // Always allow pressing a text field, because this only moves the focus.
      isRejected =
        !handlers.canPress(toTouchPoint(event), findPressTarget) &&
        !(event.target as Element).matches(TEXT_FIELDS)
      // Tells other listeners to ignore the press, and prevents the mouse events that would follow. The user can still
      // scroll and drag.
      if (isRejected) event.preventDefault()
      if (hasMouse()) preventLinkFocus((event.target as Element).closest('[role=link][tabindex="0"]'))
    }
    const onPointerUp = (event: PointerEvent) => {
      if (!event.isPrimary) return
      if (stopsScroll) handlers.onCancel()
      else handlers.onUp(toTouchPoint(event))
    }
    const onClick = (event: MouseEvent) => {
      // Don't check clicks by keyboard or screen reader, because no touch belongs to them.
      if (event.detail === 0) return
      const { x, y, button } = pressed
      const buttonBelow = buttonAt(x, y)
      const isOtherButton = buttonBelow !== null && buttonBelow !== button
      const isIgnored = isRejected || isSelectingLinkText(event, pressed)
      if (!isIgnored && !isOtherButton) return
      event.preventDefault()
      event.stopImmediatePropagation()
      if (!isIgnored && button && isStillVisible(pressed)) button.click()
    }
    const onKeyDown = (event: KeyboardEvent) => {
      const isInTextField = (event.target as Element).matches(TEXT_FIELDS)
      if (!(isInTextField ? ['Enter'] : ['Enter', ' ', 'Tab']).includes(event.key)) return
      if (handlers.canPressByKey(event.timeStamp, isInTextField) || event.key === 'Tab') return
      event.preventDefault()
      event.stopImmediatePropagation()
    }
    const hideFromFramework = (event: Event) => isRejected && event.stopPropagation()
    window.addEventListener('pointerdown', onPointerDown, captureOptions)
    window.addEventListener('pointerup', onPointerUp, captureOptions)
    window.addEventListener('pointercancel', handlers.onCancel, captureOptions)
    window.addEventListener('click', onClick, captureOptions)
    window.addEventListener('keydown', onKeyDown, captureOptions)
    window.addEventListener('scroll', event => (lastScroll = event), captureOptions)
    // Hide rejected touches from React Native, which would highlight the pressed element. Only React Native's own
    // listeners run after these.
    for (const type of ['touchstart', 'touchmove', 'touchend', 'touchcancel'])
      document.documentElement.addEventListener(type, hideFromFramework, {
        passive: true,
        signal: controller.signal,
      })
    return () => controller.abort()
  }, [handlers])
  return <View {...view} />
}

const toTouchPoint = ({ clientX: x, clientY: y, timeStamp: at, type }: PointerEvent): TouchPoint => ({
  x,
  y,
  at,
  isHeld: type === 'pointerdown',
})

/** If there is no scroll event for this long, the list has stopped. A moving list sends one in every frame. */
const SCROLL_EVENT_GAP_MS = 150

const TEXT_FIELDS = 'textarea, input:not([type=checkbox]), [contenteditable]'
const BUTTONS = 'a, button, input, textarea, [role=button], [tabindex="0"]'

const buttonAt = (x: number, y: number) =>
  document.elementFromPoint(x, y)?.closest<HTMLElement>(BUTTONS) ?? null

/** The button that was touched, and the position within it. */
interface PressedPoint {
  readonly x: number
  readonly y: number
  readonly button: HTMLElement | null
  readonly offset: readonly [x: number, y: number]
}

const NO_PRESS: PressedPoint = { x: 0, y: 0, button: null, offset: [0, 0] }

function pressedPointAt(x: number, y: number): PressedPoint {
  const button = buttonAt(x, y)
  const { left = 0, top = 0 } = button?.getBoundingClientRect() ?? {}
  return { x, y, button, offset: [x - left, y - top] }
}

/**
 * Whether the touched point of the button is still visible. During the press, the button may have moved, or another
 * page may have covered it.
 */
function isStillVisible({ button, offset: [x, y] }: PressedPoint): boolean {
  const { left, top } = button!.getBoundingClientRect()
  return buttonAt(left + x, top + y) === button
}

/** In pixels. Smaller movements are just an unsteady hand. */
const MAX_CLICK_MOVEMENT = 8

/** Whether the user has dragged the mouse over a link to select its text. In this case, the link must not open. */
function isSelectingLinkText({ clientX, clientY, target }: MouseEvent, { x, y }: PressedPoint): boolean {
  if (!hasMouse() || Math.hypot(clientX - x, clientY - y) <= MAX_CLICK_MOVEMENT) return false
  const link = (target as Element).closest('[role=link]')
  return link !== null && getSelection()?.containsNode(link, true) === true
}

/**
 * Keeps a link from taking the focus while it is pressed. Otherwise, the user couldn't select text from its first
 * letter on.
 */
function preventLinkFocus(link: Element | null): void {
  if (!link) return
  link.removeAttribute('tabindex')
  const controller = new AbortController()
  const restoreFocusability = () => {
    link.setAttribute('tabindex', '0')
    controller.abort()
  }
  for (const end of ['pointerup', 'pointercancel'])
    addEventListener(end, restoreFocusability, { capture: true, signal: controller.signal })
}

function findPressTarget(x: number, y: number): PressTarget | null {
  const touched = document.elementFromPoint(x, y)
  const button = touched?.closest(BUTTONS)
  if (button) {
    const label = button.getAttribute('aria-label') ?? button.textContent
    return { button, label, isFieldOrExpandable: button.matches(`${TEXT_FIELDS}, [aria-expanded]`) }
  }
  // The element may still be pressable: links within a text look like ordinary text here.
  return touched && { button: touched, label: '', isFieldOrExpandable: false }
}
