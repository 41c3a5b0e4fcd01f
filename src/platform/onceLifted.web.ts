// The browser's twin: to it, a finger that is still down has asked for nothing yet.
import { hasMouse } from './mouse'

export const onceLifted = (act: () => void) => () => {
  if (hasMouse()) return act()
  const over = new AbortController()
  const end = ({ type }: Event) => {
    over.abort()
    if (type === 'pointerup') act()
  }
  for (const type of ['pointerup', 'pointercancel']) addEventListener(type, end, { signal: over.signal })
}
