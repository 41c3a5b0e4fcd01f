// The browser's twin: beside a mouse the keyboard covers nothing, and whoever comes to a new chat types at once.
import { currentBackListener, onAllOverlaysClosed } from './browserBack'
import { hasMouse } from './mouse'

/** Nothing lies over the page, and nobody types elsewhere or goes through the page with the keys. */
export const canAutoFocus = (): boolean =>
  hasMouse() && !currentBackListener() && !document.activeElement?.matches(':focus-visible')

const ACTIVITY_EVENTS = ['pointermove', 'keydown'] as const

/**
 * Begins with the mouse or with the first letter, which is then typed into the field that takes the focus. Before that,
 * nobody knows whether the page is listened to: it has to be heard from its beginning.
 */
export function whenReadyToAutoFocus(focusField: () => void): () => void {
  let stopWaiting = () => {}
  let timer: ReturnType<typeof setTimeout> | undefined
  const stop = () => {
    stopWaiting()
    clearTimeout(timer)
    for (const sign of ACTIVITY_EVENTS) document.removeEventListener(sign, focusIfReady, true)
  }
  const focusIfReady = (event?: Event) => {
    if (currentBackListener() || (event instanceof KeyboardEvent && !isLetter(event))) return
    stop()
    if (canAutoFocus()) focusField()
  }
  if (!hasMouse()) return stop
  for (const sign of ACTIVITY_EVENTS) document.addEventListener(sign, focusIfReady, true)
  // What led here was pressed, and has the focus.
  const focusIfElementPressed = () => document.activeElement !== document.body && focusIfReady()
  // It gets that back just after the sheet or the drawer in which it went on has gone.
  stopWaiting = onAllOverlaysClosed(() => {
    timer = setTimeout(focusIfElementPressed)
  })
  focusIfElementPressed()
  return stop
}

/** A blank scrolls the page, and with these keys a letter is a command. */
const isLetter = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent) =>
  key.length === 1 && key !== ' ' && !ctrlKey && !metaKey && !altKey
