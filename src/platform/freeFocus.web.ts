// The browser's twin: beside a mouse the keyboard covers nothing, and whoever comes to a new chat types at once.
import { onLastLayerGone, topLayer } from './browserBack'
import { hasMouse } from './mouse'

/** Nothing lies over the page, and nobody types elsewhere or goes through the page with the keys. */
export const isFocusFree = (): boolean =>
  hasMouse() && !topLayer() && !document.activeElement?.matches(':focus-visible')

const SIGNS = ['pointermove', 'keydown'] as const

/**
 * Begins with the mouse or with the first letter, which is then typed into the field that takes the focus. Before that,
 * nobody knows whether the page is listened to: it has to be heard from its beginning.
 */
export function whenAboutToType(begin: () => void): () => void {
  let stopWaiting = () => {}
  let pressed: ReturnType<typeof setTimeout> | undefined
  const stop = () => {
    stopWaiting()
    clearTimeout(pressed)
    for (const sign of SIGNS) document.removeEventListener(sign, look, true)
  }
  const look = (event?: Event) => {
    if (topLayer() || (event instanceof KeyboardEvent && !isLetter(event))) return
    stop()
    if (isFocusFree()) begin()
  }
  if (!hasMouse()) return stop
  for (const sign of SIGNS) document.addEventListener(sign, look, true)
  // What led here was pressed, and has the focus.
  const lookAtPressed = () => document.activeElement !== document.body && look()
  // It gets that back just after the sheet or the drawer in which it went on has gone.
  stopWaiting = onLastLayerGone(() => {
    pressed = setTimeout(lookAtPressed)
  })
  lookAtPressed()
  return stop
}

/** A blank scrolls the page, and with these keys a letter is a command. */
const isLetter = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent) =>
  key.length === 1 && key !== ' ' && !ctrlKey && !metaKey && !altKey
