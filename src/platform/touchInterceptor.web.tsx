// The browser's twin. It makes a click of a touch when that ends, however long ago it began, and gives it to whatever
// lies there by then. As on a phone, it belongs to what the finger came down on. Fingers within a frame are the frame's
// own.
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

export type {
  FindPressTarget,
  PressTarget,
  TouchInterceptorHandlers as TouchHandlers,
  TouchInterceptorProps,
  TouchPoint,
}

export function TouchInterceptor({ handlers, ...view }: TouchInterceptorProps) {
  // With the first picture: what is in sight can be pressed.
  useLayoutEffect(() => {
    const controller = new AbortController()
    const early = { capture: true, signal: controller.signal }
    let isRejected = false
    let pressed = NO_PRESS
    let lastScroll: Event | null = null
    let stopsScroll = false
    const down = (event: PointerEvent) => {
      if (!event.isPrimary) return
      const { x, y } = toTouchPoint(event)
      pressed = pressedPointAt(x, y)
      stopsScroll =
        lastScroll !== null &&
        event.timeStamp - lastScroll.timeStamp < SCROLL_EVENT_GAP_MS &&
        (lastScroll.target as Node).contains(event.target as Node)
      // A field only takes the focus.
      isRejected =
        !handlers.canPress(toTouchPoint(event), findPressTarget) &&
        !(event.target as Element).matches(TEXT_FIELDS)
      // Tells what acts at once, and spares a mouse its press. Scrolls and drags begin all the same.
      if (isRejected) event.preventDefault()
      if (hasMouse()) preventLinkFocus((event.target as Element).closest('[role=link][tabindex="0"]'))
    }
    const up = (event: PointerEvent) => {
      if (!event.isPrimary) return
      if (stopsScroll) handlers.onCancel()
      else handlers.onUp(toTouchPoint(event))
    }
    const onClick = (event: MouseEvent) => {
      // Keys and screen readers click without a touch.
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
    window.addEventListener('pointerdown', down, early)
    window.addEventListener('pointerup', up, early)
    window.addEventListener('pointercancel', handlers.onCancel, early)
    window.addEventListener('click', onClick, early)
    window.addEventListener('keydown', onKeyDown, early)
    window.addEventListener('scroll', event => (lastScroll = event), early)
    // Behind everything but the framework, which shows what is pressed and tells of what is held.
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

/** A list that glides tells of it with every frame. */
const SCROLL_EVENT_GAP_MS = 150

const TEXT_FIELDS = 'textarea, input:not([type=checkbox]), [contenteditable]'
const BUTTONS = 'a, button, input, textarea, [role=button], [tabindex="0"]'

const buttonAt = (x: number, y: number) =>
  document.elementFromPoint(x, y)?.closest<HTMLElement>(BUTTONS) ?? null

/** What a finger came down on, and where within that. */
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

/** A page that was still loading moves its rows while one is pressed; another page covers them. */
function isStillVisible({ button, offset: [x, y] }: PressedPoint): boolean {
  const { left, top } = button!.getBoundingClientRect()
  return buttonAt(left + x, top + y) === button
}

/** Further than a hand shakes. */
const MAX_CLICK_MOVEMENT = 8

/** A mouse that was dragged over a link selects its words, and doesn't follow it. */
function isSelectingLinkText({ clientX, clientY, target }: MouseEvent, { x, y }: PressedPoint): boolean {
  if (!hasMouse() || Math.hypot(clientX - x, clientY - y) <= MAX_CLICK_MOVEMENT) return false
  const link = (target as Element).closest('[role=link]')
  return link !== null && getSelection()?.containsNode(link, true) === true
}

/** A drag from the first letter of a link selects nothing where the link has taken the focus. */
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
  // Words within a text can be pressed, too, and look like any other.
  return touched && { button: touched, label: '', isFieldOrExpandable: false }
}
