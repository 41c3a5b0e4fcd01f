// Scrolls content that is wider than the screen. A drag that starts horizontally stays horizontal and never scrolls the
// chat.
import type { ScrollViewInstance, ScrollViewProps } from 'react-native'
import { HorizontalScroll } from '@/platform/horizontalScroll'

// Prevents browsers from giving each scroll view its own compositing layer. A chat contains dozens of them, which would
// make every frame slower.
const NO_OWN_LAYER = { transform: 'none' } as const

export function WideContentScroll({ style, ...props }: ScrollViewProps) {
  return (
    <HorizontalScroll
      ref={registerScroller}
      nestedScrollEnabled
      directionalLockEnabled
      bounces={false}
      overScrollMode="never"
      showsHorizontalScrollIndicator={false}
      style={[NO_OWN_LAYER, style]}
      {...props}
    />
  )
}

type Scroller = ScrollViewInstance

/**
 * All mounted scroll views of this kind. A weak map, because the ref callback receives only null when a view is
 * removed, and couldn't delete it.
 */
const scrollers = new WeakMap<object, Scroller>()

function registerScroller(view: Scroller | null) {
  if (view) scrollers.set(view, view)
}

/** The part of the DOM API that browsers and React Native have in common. */
export interface MeasurableElement {
  readonly parentElement?: MeasurableElement | null
  readonly firstElementChild?: MeasurableElement | null
  getBoundingClientRect?(): { left: number; width: number }
}

/** Assumed width of a word in pixels. A word that begins closer than this to the right edge counts as cut off. */
const WORD_WIDTH = 96

/** Scrolls a wide block so that a position inside it becomes visible. `windowX` is relative to the window. */
export function scrollIntoViewHorizontally(node: MeasurableElement, windowX: number): void {
  let scroller: MeasurableElement | null | undefined = node
  while (scroller && !scrollers.has(scroller)) scroller = scroller.parentElement
  if (!scroller) return
  const visibleRect = scroller.getBoundingClientRect?.()
  const contentRect = scroller.firstElementChild?.getBoundingClientRect?.()
  if (
    !visibleRect ||
    !contentRect ||
    (windowX >= visibleRect.left && windowX + WORD_WIDTH <= visibleRect.left + visibleRect.width)
  )
    return
  const x = Math.max(0, windowX - contentRect.left - visibleRect.width / 3)
  scrollers.get(scroller)?.scrollTo({ x, animated: false })
}
