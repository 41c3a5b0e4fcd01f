// The browser's twin.
import type { ObservedView } from './nearViewport'

export type { ObservedView }

const waiting = new Map<Element, () => void>()
let observer: IntersectionObserver | undefined

function createObserver(): IntersectionObserver {
  // One screen to each side, of the window and of the list in it.
  const margins = { rootMargin: '100%', scrollMargin: '100%' }
  return new IntersectionObserver(seen => {
    for (const { target, isIntersecting } of seen) if (isIntersecting) waiting.get(target)?.()
  }, margins)
}

export function whenNearViewport(view: ObservedView, onNear: () => void): () => void {
  const element = view as unknown as Element
  const { top, bottom, left, right } = element.getBoundingClientRect()
  const isNear =
    bottom >= -innerHeight && top <= 2 * innerHeight && right >= -innerWidth && left <= 2 * innerWidth
  // What stands on a page that isn't shown has no size, and seems to stand in the corner.
  const isShown = (top || bottom || left || right) && element.checkVisibility?.() !== false
  // The watcher answers a frame later.
  if (isNear && isShown) {
    onNear()
    return () => {}
  }
  observer ??= createObserver()
  const stop = () => {
    waiting.delete(element)
    observer?.unobserve(element)
  }
  waiting.set(element, () => {
    stop()
    onNear()
  })
  observer.observe(element)
  return stop
}
