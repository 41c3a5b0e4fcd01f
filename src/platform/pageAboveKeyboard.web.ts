// Makes the page end above the on-screen keyboard. Most browsers do this themselves, as requested in
// `public/index.html`, but in Safari, the keyboard covers the page.
import { useSyncExternalStore } from 'react'
import { isIPhone } from './isIPhone'
import { isTextField } from './isTyping.web'
import { hasMouse } from './mouse'

/**
 * If the height changes by at least this much, the keyboard was opened or closed. Smaller changes come from the
 * browser's own bars.
 */
const MIN_KEYBOARD_HEIGHT = 100
/**
 * If there is less space than this above the keyboard, as in landscape, the page isn't resized. Safari then scrolls to
 * the text field by itself.
 */
export const MIN_PAGE_HEIGHT_PX = 200
/** From this zoom factor on, the user has zoomed in. A smaller factor is a rounding error. */
const MIN_ZOOM = 1.05
/** After this time, the new layout is complete. Safari doesn't always send an event for this. */
const SETTLE_MS = 300

let isPageAboveKeyboard = false
const listeners = new Set<() => void>()

function subscribe(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/**
 * Whether the page currently ends above an open keyboard. This depends on the height, not on the focus, so that the
 * page doesn't move when the user presses a button.
 */
export const useIsWindowResizedByKeyboard = (): boolean =>
  useSyncExternalStore(subscribe, () => isPageAboveKeyboard)

export function keepPageAboveKeyboard(): () => void {
  const viewport = window.visualViewport
  if (!viewport) return () => {}
  const { documentElement, body } = document
  let isOpen = false
  let width = 0
  /** The height to compare with: the largest one while the keyboard is closed, or the smallest one while it is open. */
  let referenceHeight = 0
  /** True if Safari has scrolled the page because the keyboard covered it. The page may have to be scrolled back. */
  let isMovedBySafari = false

  const updatePage = () => {
    const height = viewport.height * viewport.scale
    // After the phone was rotated, start again with the new height. `isOpen` stays the same, because a rotation doesn't
    // close the keyboard.
    if (documentElement.clientWidth !== width) referenceHeight = height
    width = documentElement.clientWidth
    if (Math.abs(height - referenceHeight) > MIN_KEYBOARD_HEIGHT) {
      isOpen = height < referenceHeight && !hasMouse() && isTextField(document.activeElement)
      referenceHeight = height
    }
    referenceHeight = isOpen ? Math.min(referenceHeight, height) : Math.max(referenceHeight, height)

    const isCovered = documentElement.clientHeight - height > MIN_KEYBOARD_HEIGHT
    // If the user has zoomed in, don't move the page.
    const mustMakeRoom = isCovered && viewport.scale < MIN_ZOOM
    const isShortened = isOpen && mustMakeRoom && height >= MIN_PAGE_HEIGHT_PX
    body.style.height = isShortened ? `${height}px` : ''
    // The transform also moves overlays with a fixed position.
    body.style.transform = isShortened ? `translateY(${viewport.pageTop}px)` : ''
    if (isOpen) isMovedBySafari = mustMakeRoom
    else if (isMovedBySafari && !isCovered) window.scrollTo(0, 0)
    const before = isPageAboveKeyboard
    isPageAboveKeyboard = isOpen && (isShortened || !isCovered)
    if (isPageAboveKeyboard !== before) for (const notify of [...listeners]) notify()
  }
  // Don't measure during startup, which would cause an additional layout. The keyboard only opens when a text field
  // gets the focus.
  document.addEventListener('focusin', updatePage, { once: true })

  let settleTimer: ReturnType<typeof setTimeout> | undefined
  let isResized = false
  /** Whether the user has scrolled since the first of several resizes in a row. */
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
      // Safari may have sent the event before it updated `height`. Send it again for all listeners that have read the
      // old value.
      if (isResized && viewport.height !== reportedHeight) return viewport.dispatchEvent(new Event('resize'))
      updatePage()
      isMovedBySafari &&= isOpen
      const field = document.activeElement
      // Scroll the text field into view after a resize, unless the user has scrolled.
      if (isResized && !hasUserScrolled && isOpen && isTextField(field))
        field?.scrollIntoView({ block: 'nearest' })
      isResized = false
    }, SETTLE_MS)
  }
  const noteUserScroll = () => {
    hasUserScrolled = true
  }
  // Capturing, so that no other listener can stop the event first.
  const captureOptions = { capture: true, passive: true }
  window.addEventListener('touchmove', noteUserScroll, captureOptions)
  window.addEventListener('wheel', noteUserScroll, captureOptions)
  viewport.addEventListener('resize', onViewportChange)
  viewport.addEventListener('scroll', onViewportChange)
  // If the document itself is scrolled, the viewport sends no event.
  window.addEventListener('scroll', onViewportChange)
  return () => {
    clearTimeout(settleTimer)
    document.removeEventListener('focusin', updatePage)
    window.removeEventListener('touchmove', noteUserScroll, captureOptions)
    window.removeEventListener('wheel', noteUserScroll, captureOptions)
    viewport.removeEventListener('resize', onViewportChange)
    viewport.removeEventListener('scroll', onViewportChange)
    window.removeEventListener('scroll', onViewportChange)
  }
}

/**
 * Keeps iPhones from zooming in when the user taps a text field with a small font. They would never zoom out again. The
 * user can still zoom with two fingers.
 */
export function preventAutoZoom(): void {
  if (!isIPhone()) return
  const viewport = document.querySelector<HTMLMetaElement>('meta[name="viewport"]')
  if (viewport) viewport.content += ', maximum-scale=1'
}
