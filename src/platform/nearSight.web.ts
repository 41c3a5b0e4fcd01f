// The browser's twin.
import type { DrawnPlace } from './nearSight'

export type { DrawnPlace }

const waiting = new Map<Element, () => void>()
let watcher: IntersectionObserver | undefined

function watch(): IntersectionObserver {
  // One screen to each side, of the window and of the list in it.
  const margins = { rootMargin: '100%', scrollMargin: '100%' }
  return new IntersectionObserver(seen => {
    for (const { target, isIntersecting } of seen) if (isIntersecting) waiting.get(target)?.()
  }, margins)
}

export function whenNearSight(place: DrawnPlace, tell: () => void): () => void {
  const element = place as unknown as Element
  const { top, bottom, left, right } = element.getBoundingClientRect()
  const isNear =
    bottom >= -innerHeight && top <= 2 * innerHeight && right >= -innerWidth && left <= 2 * innerWidth
  // What stands on a page that isn't shown has no size, and seems to stand in the corner.
  const isShown = (top || bottom || left || right) && element.checkVisibility?.() !== false
  // The watcher answers a frame later.
  if (isNear && isShown) {
    tell()
    return () => {}
  }
  watcher ??= watch()
  const stop = () => {
    waiting.delete(element)
    watcher?.unobserve(element)
  }
  waiting.set(element, () => {
    stop()
    tell()
  })
  watcher.observe(element)
  return stop
}
