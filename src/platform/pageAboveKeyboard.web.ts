// Browsers on phones make room for their keyboard in two ways. Most make the window lower, as public/index.html asks
// for. Safari lays it over the page: there the page itself is made to end above it.
import { useSyncExternalStore } from 'react'
import { isTextField } from './isTyping.web'
import { hasMouse } from './mouse'

/** Less is a bar of the browser. */
const MIN_KEYBOARD_HEIGHT = 100
/** A turned phone has less above its keyboard. There Safari shows the field and what stands around it. */
export const MIN_PAGE_HEIGHT_PX = 200
/** Less is a matter of rounding. */
const MIN_ZOOM = 1.05
/** By then the page is laid out anew, and Safari knows where it has moved it to: it doesn't always tell. */
const SETTLE_MS = 300

let isPageAboveKeyboard = false
const listeners = new Set<() => void>()

function subscribe(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/** Known by the room that is there: when a press takes the focus, nothing moves under the finger. */
export const useKeyboardResizesWindow = (): boolean =>
  useSyncExternalStore(subscribe, () => isPageAboveKeyboard)

export function keepPageAboveKeyboard(): () => void {
  const viewport = window.visualViewport
  if (!viewport) return () => {}
  const { documentElement, body } = document
  let isOpen = false
  let width = 0
  /** The most that was seen without a keyboard, or the least with one. */
  let referenceHeight = 0
  /** Safari moves a page for a keyboard that covers it, and may leave it there. */
  let isMovedBySafari = false

  const updatePage = () => {
    const height = viewport.height * viewport.scale
    // A phone that is turned keeps its keyboard.
    if (documentElement.clientWidth !== width) referenceHeight = height
    width = documentElement.clientWidth
    if (Math.abs(height - referenceHeight) > MIN_KEYBOARD_HEIGHT) {
      isOpen = height < referenceHeight && !hasMouse() && isTextField(document.activeElement)
      referenceHeight = height
    }
    referenceHeight = isOpen ? Math.min(referenceHeight, height) : Math.max(referenceHeight, height)

    const isCovered = documentElement.clientHeight - height > MIN_KEYBOARD_HEIGHT
    // Whoever has enlarged the page moves it himself.
    const mustMakeRoom = isCovered && viewport.scale < MIN_ZOOM
    const isShortened = isOpen && mustMakeRoom && height >= MIN_PAGE_HEIGHT_PX
    body.style.height = isShortened ? `${height}px` : ''
    // What lies over the page comes along.
    body.style.transform = isShortened ? `translateY(${viewport.pageTop}px)` : ''
    if (isOpen) isMovedBySafari = mustMakeRoom
    else if (isMovedBySafari && !isCovered) window.scrollTo(0, 0)
    const before = isPageAboveKeyboard
    isPageAboveKeyboard = isOpen && (isShortened || !isCovered)
    if (isPageAboveKeyboard !== before) for (const tell of [...listeners]) tell()
  }
  // No keyboard comes sooner, and the start isn't laid out once more for this.
  document.addEventListener('focusin', updatePage, { once: true })

  let settleTimer: ReturnType<typeof setTimeout> | undefined
  let isResized = false
  /** Since the first of several resizes in a row. */
  let hasUserScrolled = false
  let reportedHeight = 0
  const onViewportChange = ({ type }: Event) => {
    if (type === 'resize') {
      if (!isResized) hasUserScrolled = false
      isResized = true
      reportedHeight = viewport.height
    }
    updatePage()
    clearTimeout(settleTimer)
    settleTimer = setTimeout(() => {
      // Safari may tell of the keyboard with the old height still: whoever has asked for it then asks again.
      if (isResized && viewport.height !== reportedHeight) return viewport.dispatchEvent(new Event('resize'))
      updatePage()
      isMovedBySafari &&= isOpen
      const field = document.activeElement
      // What was scrolled by hand stays so.
      if (isResized && !hasUserScrolled && isOpen && isTextField(field))
        field?.scrollIntoView({ block: 'nearest' })
      isResized = false
    }, SETTLE_MS)
  }
  const noteUserScroll = () => {
    hasUserScrolled = true
  }
  // Capturing, so that no other listener can stop the event first.
  const early = { capture: true, passive: true }
  window.addEventListener('touchmove', noteUserScroll, early)
  window.addEventListener('wheel', noteUserScroll, early)
  viewport.addEventListener('resize', onViewportChange)
  viewport.addEventListener('scroll', onViewportChange)
  // All that is told where the document itself is scrolled.
  window.addEventListener('scroll', onViewportChange)
  return () => {
    clearTimeout(settleTimer)
    document.removeEventListener('focusin', updatePage)
    window.removeEventListener('touchmove', noteUserScroll, early)
    window.removeEventListener('wheel', noteUserScroll, early)
    viewport.removeEventListener('resize', onViewportChange)
    viewport.removeEventListener('scroll', onViewportChange)
    window.removeEventListener('scroll', onViewportChange)
  }
}

/** At a tap into a field with small letters an iPhone would enlarge the page, and leave it so. Two fingers still may. */
export function preventAutoZoom(): void {
  if (!CSS.supports('-webkit-touch-callout', 'none')) return
  const viewport = document.querySelector<HTMLMetaElement>('meta[name="viewport"]')
  if (viewport) viewport.content += ', maximum-scale=1'
}
