// Delays the handler of a long press until the finger is lifted. Before that, browsers don't allow a page to copy
// something or to open a system dialog.
import { hasMouse } from './mouse'

export const deferUntilPointerUp = (action: () => void) => () => {
  if (hasMouse()) return action()
  const controller = new AbortController()
  const end = ({ type }: Event) => {
    controller.abort()
    if (type === 'pointerup') action()
  }
  for (const type of ['pointerup', 'pointercancel'])
    addEventListener(type, end, { signal: controller.signal })
}
