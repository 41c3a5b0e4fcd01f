// Browsers on phones make room for their keyboard in two ways. Most make the window lower, as public/index.html asks
// for. Safari lays it over the page: there the page itself is made to end above it.
import { useSyncExternalStore } from 'react'
import { isField } from './isTyping.web'
import { hasMouse } from './mouse'

/** Less is a bar of the browser. */
const LEAST_KEYBOARD = 100
/** A turned phone has less above its keyboard. There Safari shows the field and what stands around it. */
export const LEAST_ROOM = 200
/** Less is a matter of rounding. */
const ENLARGED = 1.05
/** By then the page is laid out anew, and Safari knows where it has moved it to: it doesn't always tell. */
const SETTLED_MS = 300

let endsAbove = false
const listeners = new Set<() => void>()

function subscribe(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/** Known by the room that is there: when a press takes the focus, nothing moves under the finger. */
export const useKeyboardTakesRoom = (): boolean => useSyncExternalStore(subscribe, () => endsAbove)

export function endAboveKeyboard(): () => void {
  const seen = window.visualViewport
  if (!seen) return () => {}
  const { documentElement, body } = document
  let isOpen = false
  let width = 0
  /** The most that was seen without a keyboard, or the least with one. */
  let limit = 0
  /** Safari moves a page for a keyboard that covers it, and may leave it there. */
  let isMoved = false

  const look = () => {
    const height = seen.height * seen.scale
    // A phone that is turned keeps its keyboard.
    if (documentElement.clientWidth !== width) limit = height
    width = documentElement.clientWidth
    if (Math.abs(height - limit) > LEAST_KEYBOARD) {
      isOpen = height < limit && !hasMouse() && isField(document.activeElement)
      limit = height
    }
    limit = isOpen ? Math.min(limit, height) : Math.max(limit, height)

    const isCovered = documentElement.clientHeight - height > LEAST_KEYBOARD
    // Whoever has enlarged the page moves it himself.
    const isOurs = isCovered && seen.scale < ENLARGED
    const isLower = isOpen && isOurs && height >= LEAST_ROOM
    body.style.height = isLower ? `${height}px` : ''
    // What lies over the page comes along.
    body.style.transform = isLower ? `translateY(${seen.pageTop}px)` : ''
    if (isOpen) isMoved = isOurs
    else if (isMoved && !isCovered) window.scrollTo(0, 0)
    const before = endsAbove
    endsAbove = isOpen && (isLower || !isCovered)
    if (endsAbove !== before) for (const tell of [...listeners]) tell()
  }
  // No keyboard comes sooner, and the start isn't laid out once more for this.
  document.addEventListener('focusin', look, { once: true })

  let settled: ReturnType<typeof setTimeout> | undefined
  let isResized = false
  /** Since the first of several resizes in a row. */
  let hasUserScrolled = false
  let told = 0
  const follow = ({ type }: Event) => {
    if (type === 'resize') {
      if (!isResized) hasUserScrolled = false
      isResized = true
      told = seen.height
    }
    look()
    clearTimeout(settled)
    settled = setTimeout(() => {
      // Safari may tell of the keyboard with the old height still: whoever has asked for it then asks again.
      if (isResized && seen.height !== told) return seen.dispatchEvent(new Event('resize'))
      look()
      isMoved &&= isOpen
      const field = document.activeElement
      // What was scrolled by hand stays so.
      if (isResized && !hasUserScrolled && isOpen && isField(field))
        field?.scrollIntoView({ block: 'nearest' })
      isResized = false
    }, SETTLED_MS)
  }
  const noteUserScroll = () => {
    hasUserScrolled = true
  }
  // Capturing, so that no other listener can stop the event first.
  const early = { capture: true, passive: true }
  window.addEventListener('touchmove', noteUserScroll, early)
  window.addEventListener('wheel', noteUserScroll, early)
  seen.addEventListener('resize', follow)
  seen.addEventListener('scroll', follow)
  // All that is told where the document itself is scrolled.
  window.addEventListener('scroll', follow)
  return () => {
    clearTimeout(settled)
    document.removeEventListener('focusin', look)
    window.removeEventListener('touchmove', noteUserScroll, early)
    window.removeEventListener('wheel', noteUserScroll, early)
    seen.removeEventListener('resize', follow)
    seen.removeEventListener('scroll', follow)
    window.removeEventListener('scroll', follow)
  }
}

/** At a tap into a field with small letters an iPhone would enlarge the page, and leave it so. Two fingers still may. */
export function keepSize(): void {
  if (!CSS.supports('-webkit-touch-callout', 'none')) return
  const viewport = document.querySelector<HTMLMetaElement>('meta[name="viewport"]')
  if (viewport) viewport.content += ', maximum-scale=1'
}
