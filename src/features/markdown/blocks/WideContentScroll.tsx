// Holds what is wider than the screen. A drag that began sideways stays so, and never moves the chat.
import type { ScrollViewInstance, ScrollViewProps } from 'react-native'
import { HorizontalScroll } from '@/platform/horizontalScroll'

// In browsers it would be a layer of its own, which makes every frame dearer: a chat holds dozens.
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

/** Weak: one that goes doesn't say which it was. */
const scrollers = new WeakMap<object, Scroller>()

function registerScroller(view: Scroller | null) {
  if (view) scrollers.set(view, view)
}

/** What phones and browsers alike tell of what they draw. */
export interface MeasurableElement {
  readonly parentElement?: MeasurableElement | null
  readonly firstElementChild?: MeasurableElement | null
  getBoundingClientRect?(): { left: number; width: number }
}

/** Words that begin further right are cut. */
const WORD_WIDTH = 96

/** Moves what holds this place, if it stands beside the screen. `left` counts from the edge of the window. */
export function scrollIntoViewHorizontally(node: MeasurableElement, left: number): void {
  let scroller: MeasurableElement | null | undefined = node
  while (scroller && !scrollers.has(scroller)) scroller = scroller.parentElement
  if (!scroller) return
  const visibleRect = scroller.getBoundingClientRect?.()
  const contentRect = scroller.firstElementChild?.getBoundingClientRect?.()
  if (
    !visibleRect ||
    !contentRect ||
    (left >= visibleRect.left && left + WORD_WIDTH <= visibleRect.left + visibleRect.width)
  )
    return
  const x = Math.max(0, left - contentRect.left - visibleRect.width / 3)
  scrollers.get(scroller)?.scrollTo({ x, animated: false })
}
