// The browser's twin.
import type { DrawnPlace } from './nearSight'

export type { DrawnPlace }

const waiting = new Map<Element, () => void>()
let watcher: IntersectionObserver | undefined

function watch(): IntersectionObserver {
  // One screen above and below, of the window and of the list in it.
  const margins = { rootMargin: '100% 0px', scrollMargin: '100% 0px' }
  return new IntersectionObserver(seen => {
    for (const { target, isIntersecting } of seen) if (isIntersecting) waiting.get(target)?.()
  }, margins)
}

export function whenNearSight(place: DrawnPlace, tell: () => void): () => void {
  const element = place as unknown as Element
  const { top, bottom } = element.getBoundingClientRect()
  // The watcher answers a frame later.
  if (bottom >= -innerHeight && top <= 2 * innerHeight) {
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
