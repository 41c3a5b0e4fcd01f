// The browser's twin. It makes a click of a touch when that ends, however long ago it began, and gives it to whatever
// lies there by then. As on a phone, it belongs to what the finger came down on. Fingers within a frame are the frame's
// own.
import { useLayoutEffect } from 'react'
import { View } from 'react-native'
import type { EveryTouchProps, Pressable, Touch, TouchWatch, WhatLiesAt } from './everyTouch'
import { hasMouse } from './mouse'

export type { EveryTouchProps, Pressable, Touch, TouchWatch, WhatLiesAt }

export function EveryTouch({ watch, ...view }: EveryTouchProps) {
  // With the first picture: what is in sight can be pressed.
  useLayoutEffect(() => {
    const heard = new AbortController()
    const early = { capture: true, signal: heard.signal }
    let isKept = false
    let pressed = NOWHERE
    let scrolled: Event | null = null
    let stopsScroll = false
    const down = (event: PointerEvent) => {
      if (!event.isPrimary) return
      const { x, y } = touchOf(event)
      pressed = placeOn(x, y)
      stopsScroll =
        scrolled !== null &&
        event.timeStamp - scrolled.timeStamp < SCROLL_NEWS_MS &&
        (scrolled.target as Node).contains(event.target as Node)
      // A field only takes the focus.
      isKept = !watch.mayPress(touchOf(event), whatLiesAt) && !(event.target as Element).matches(FIELDS)
      // Tells what acts at once, and spares a mouse its press. Scrolls and drags begin all the same.
      if (isKept) event.preventDefault()
      if (hasMouse()) pressWithoutFocus((event.target as Element).closest('[role=link][tabindex="0"]'))
    }
    const up = (event: PointerEvent) => {
      if (!event.isPrimary) return
      if (stopsScroll) watch.onLost()
      else watch.onUp(touchOf(event))
    }
    const clicked = (event: MouseEvent) => {
      // Keys and screen readers click without a touch.
      if (event.detail === 0) return
      const { x, y, button } = pressed
      const lies = buttonAt(x, y)
      const isAnother = lies !== null && lies !== button
      const isNone = isKept || selectsLink(event, pressed)
      if (!isNone && !isAnother) return
      event.preventDefault()
      event.stopImmediatePropagation()
      if (!isNone && button && isInSight(pressed)) button.click()
    }
    const key = (event: KeyboardEvent) => {
      const writes = (event.target as Element).matches(FIELDS)
      if (!(writes ? ['Enter'] : ['Enter', ' ', 'Tab']).includes(event.key)) return
      if (watch.mayPressByKey(event.timeStamp, writes) || event.key === 'Tab') return
      event.preventDefault()
      event.stopImmediatePropagation()
    }
    const looksPressed = (event: Event) => isKept && event.stopPropagation()
    window.addEventListener('pointerdown', down, early)
    window.addEventListener('pointerup', up, early)
    window.addEventListener('pointercancel', watch.onLost, early)
    window.addEventListener('click', clicked, early)
    window.addEventListener('keydown', key, early)
    window.addEventListener('scroll', event => (scrolled = event), early)
    // Behind everything but the framework, which shows what is pressed and tells of what is held.
    for (const type of ['touchstart', 'touchmove', 'touchend', 'touchcancel'])
      document.documentElement.addEventListener(type, looksPressed, { passive: true, signal: heard.signal })
    return () => heard.abort()
  }, [watch])
  return <View {...view} />
}

const touchOf = ({ clientX: x, clientY: y, timeStamp: at, type }: PointerEvent): Touch => ({
  x,
  y,
  at,
  isHeld: type === 'pointerdown',
})

/** A list that glides tells of it with every frame. */
const SCROLL_NEWS_MS = 150

const FIELDS = 'textarea, input:not([type=checkbox]), [contenteditable]'
const BUTTONS = 'a, button, input, textarea, [role=button], [tabindex="0"]'

const buttonAt = (x: number, y: number) =>
  document.elementFromPoint(x, y)?.closest<HTMLElement>(BUTTONS) ?? null

/** What a finger came down on, and where within that. */
interface Pressed {
  readonly x: number
  readonly y: number
  readonly button: HTMLElement | null
  readonly within: readonly [x: number, y: number]
}

const NOWHERE: Pressed = { x: 0, y: 0, button: null, within: [0, 0] }

function placeOn(x: number, y: number): Pressed {
  const button = buttonAt(x, y)
  const { left = 0, top = 0 } = button?.getBoundingClientRect() ?? {}
  return { x, y, button, within: [x - left, y - top] }
}

/** A page that was still loading moves its rows while one is pressed; another page covers them. */
function isInSight({ button, within: [x, y] }: Pressed): boolean {
  const { left, top } = button!.getBoundingClientRect()
  return buttonAt(left + x, top + y) === button
}

/** Further than a hand shakes. */
const DRAGGED = 8

/** A mouse that was dragged over a link selects its words, and doesn't follow it. */
function selectsLink({ clientX, clientY, target }: MouseEvent, { x, y }: Pressed): boolean {
  if (!hasMouse() || Math.hypot(clientX - x, clientY - y) <= DRAGGED) return false
  const link = (target as Element).closest('[role=link]')
  return link !== null && getSelection()?.containsNode(link, true) === true
}

/** A drag from the first letter of a link selects nothing where the link has taken the focus. */
function pressWithoutFocus(link: Element | null): void {
  if (!link) return
  link.removeAttribute('tabindex')
  const over = new AbortController()
  const giveBack = () => {
    link.setAttribute('tabindex', '0')
    over.abort()
  }
  for (const end of ['pointerup', 'pointercancel'])
    addEventListener(end, giveBack, { capture: true, signal: over.signal })
}

function whatLiesAt(x: number, y: number): Pressable | null {
  const touched = document.elementFromPoint(x, y)
  const button = touched?.closest(BUTTONS)
  if (button) {
    const words = button.getAttribute('aria-label') ?? button.textContent
    return { button, words, opens: button.matches(`${FIELDS}, [aria-expanded]`) }
  }
  // Words within a text can be pressed, too, and look like any other.
  return touched && { button: touched, words: '', opens: false }
}
