import type { ObservedView } from './nearViewport'

export type { ObservedView }

const waiting = new Map<Element, () => void>()
let observer: IntersectionObserver | undefined

function createObserver(): IntersectionObserver {
  // One screen in each direction, both for the window and for scroll views in it.
  const margins = { rootMargin: '100%', scrollMargin: '100%' }
  return new IntersectionObserver(entries => {
    for (const { target, isIntersecting } of entries) if (isIntersecting) waiting.get(target)?.()
  }, margins)
}

export function whenNearViewport(view: ObservedView, onNear: () => void): () => void {
  const element = view as unknown as Element
  const { top, bottom, left, right } = element.getBoundingClientRect()
  const isNear =
    bottom >= -innerHeight && top <= 2 * innerHeight && right >= -innerWidth && left <= 2 * innerWidth
  // On a hidden page, elements have no size and seem to be in the upper left corner.
  const isShown = (top || bottom || left || right) && element.checkVisibility?.() !== false
  // Call `onNear` now. The observer would do so one frame later.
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
