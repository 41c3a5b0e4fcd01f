// On computers with a mouse, a new chat focuses its text field, so that the user can start typing immediately. On
// phones, this would open the keyboard.
import { currentBackListener, onAllOverlaysClosed } from './browserBack'
import { hasMouse } from './mouse'

/** True unless an overlay is open, or the user is typing elsewhere or navigating with the keyboard. */
export const canAutoFocus = (): boolean =>
  hasMouse() && !currentBackListener() && !document.activeElement?.matches(':focus-visible')

const ACTIVITY_EVENTS = ['pointermove', 'keydown'] as const

/**
 * Calls `focusField` when the mouse moves or the user types the first letter, which then goes into the field. Focusing
 * it earlier would keep screen readers from reading the page from its beginning.
 */
export function focusFieldOnUserActivity(focusField: () => void): () => void {
  let stopWaiting = () => {}
  let timer: ReturnType<typeof setTimeout> | undefined
  const stop = () => {
    stopWaiting()
    clearTimeout(timer)
    for (const eventName of ACTIVITY_EVENTS) document.removeEventListener(eventName, focusIfReady, true)
  }
  const focusIfReady = (event?: Event) => {
    if (currentBackListener() || (event instanceof KeyboardEvent && !isLetter(event))) return
    stop()
    if (canAutoFocus()) focusField()
  }
  if (!hasMouse()) return stop
  for (const eventName of ACTIVITY_EVENTS) document.addEventListener(eventName, focusIfReady, true)
  // If an element has the focus, the user has pressed it to open this page. So focus the text field now.
  const focusIfElementPressed = () => document.activeElement !== document.body && focusIfReady()
  // A sheet or drawer gives the focus back to the pressed element when it closes. So check again after that.
  stopWaiting = onAllOverlaysClosed(() => {
    timer = setTimeout(focusIfElementPressed)
  })
  focusIfElementPressed()
  return stop
}

/** Excludes the space bar, which scrolls the page, and keyboard shortcuts. */
const isLetter = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent) =>
  key.length === 1 && key !== ' ' && !ctrlKey && !metaKey && !altKey
