// The browser's twin: to it, a finger that is still down has asked for nothing yet.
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
