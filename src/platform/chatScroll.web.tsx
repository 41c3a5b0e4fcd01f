// The browser's twin.
import { useImperativeHandle, useLayoutEffect, useRef, useState } from 'react'
import {
  anchorScrollPosition,
  createSmoothScroller,
  measureHeightsNow,
  observeHeight,
  restoreScrollPositions,
  type SmoothScroller,
  watchUserScroll,
} from './browserScroll'
import type { ChatRowProps, ChatScrollViewHandle, ChatScrollViewProps } from './chatScroll'
import { makeMutable, useAnimatedReaction } from './motion'
import { IsPagePinnedToEndContext } from './pageStaysAtEnd'
import { VERTICAL_SCROLL_STYLE } from './scrollTouchAction.web'

export type { ChatRowProps, ChatScrollViewHandle as ChatScrollHandle, ChatScrollViewProps as ChatScrollProps }

const NO_GROWTH = makeMutable(0)
const isAtEnd = (list: Element) => list.scrollHeight - list.scrollTop - list.clientHeight < 1

export function ChatScrollView(props: ChatScrollViewProps) {
  const {
    ref,
    children,
    paddingTop,
    paddingBottom,
    standsAtBottom,
    slack,
    composerGrowth = NO_GROWTH,
    onMeasure,
  } = props
  const scroller = useRef<HTMLDivElement>(null)
  const rows = useRef<HTMLDivElement>(null)
  const emptySpace = useRef<HTMLDivElement>(null)
  const latest = useRef(props)
  useLayoutEffect(() => {
    latest.current = props
  })

  const smoothScroll = useRef<SmoothScroller>(null)
  useImperativeHandle(ref, () => ({ scrollTo: (y, animated) => smoothScroll.current?.scrollTo(y, animated) }))

  useLayoutEffect(() => {
    const list = scroller.current
    const content = rows.current
    if (!list || !content) return
    const scrolling = createSmoothScroller(list)
    smoothScroll.current = scrolling
    let height = 0
    const stopHolding = anchorScrollPosition(list, content, newHeight => {
      height = newHeight
    })
    const stopMeasuring = observeHeight(list, viewport => latest.current.onMeasure({ viewport }))
    const stopHand = watchUserScroll(list, {
      onScroll() {
        // Where something had the page laid out since the last frame, the list has moved with rows that haven't told
        // their heights yet: told after the new place, they would be counted twice.
        if (Math.abs(content.offsetHeight - height) >= 1)
          measureHeightsNow([...content.children, list, content])
        latest.current.onScroll(list.scrollTop)
      },
      onScrollEnd: () => latest.current.onScrollEnd(),
      onPress: () => latest.current.onPress(),
      onScrollStart() {
        scrolling.stop()
        latest.current.onDragStart()
      },
    })
    measureHeightsNow([...content.children, list])
    return () => {
      scrolling.stop()
      stopHolding()
      stopMeasuring()
      stopHand()
    }
  }, [])

  // Browsers hold the place when rows change above it, not when the room over all of them does. At its end, a list has
  // gone along already.
  const lastPaddingTop = useRef(paddingTop)
  useLayoutEffect(() => {
    const list = scroller.current
    const difference = paddingTop - lastPaddingTop.current
    lastPaddingTop.current = paddingTop
    if (!list || difference === 0) return
    restoreScrollPositions()
    if (list.scrollTop >= 1 && !isAtEnd(list)) list.scrollTop += difference
    restoreScrollPositions()
  }, [paddingTop])

  useAnimatedReaction(
    () => Math.max(slack.get(), composerGrowth.get()),
    inset => {
      const list = scroller.current
      if (!emptySpace.current || !list) return
      // A list that has just come has no such room yet, and shouldn't be laid out to learn it.
      if (inset === 0 && !emptySpace.current.style.height) return onMeasure({ inset })
      const wasAtEnd = isAtEnd(list)
      emptySpace.current.style.height = `${inset}px`
      // What the growing composer would cover moves up with it.
      if (wasAtEnd && composerGrowth.get() > slack.get()) list.scrollTop = list.scrollHeight
      onMeasure({ inset })
    },
  )

  // A browser doesn't hold the place in a frame in which the box around the rows changes as well as the rows. Where they
  // fill the display nobody sees how they stand, and that waits.
  const [isAlignedToBottom, setAlignedToBottom] = useState(standsAtBottom)
  useLayoutEffect(() => {
    const updateAlignment = () => setAlignedToBottom(standsAtBottom)
    if ((rows.current?.offsetHeight ?? 0) < (scroller.current?.clientHeight ?? 0)) return updateAlignment()
    // The first of two frames still comes before the display has the rows.
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(updateAlignment)
    })
    return () => cancelAnimationFrame(frame)
  }, [standsAtBottom])

  return (
    // Directly in a flexible box, the list would be laid out together with the whole page.
    <div style={BLOCK_STYLE}>
      <div ref={scroller} style={SCROLLER_STYLE}>
        <div style={isAlignedToBottom ? ALIGN_BOTTOM : ALIGN_TOP}>
          {/* Free room: pushed down themselves, few rows would be held where they were before they grew. */}
          <div style={FILL_STYLE} />
          {/* A plain block: in a flexible one, a row more lays out all the others again. */}
          <div ref={rows} style={{ position: 'relative', paddingTop }}>
            <IsPagePinnedToEndContext value={props.isStayingAtEnd}>{children}</IsPagePinnedToEndContext>
            {/* No padding: browsers don't hold the place in a frame in which one changes around the rows. */}
            <div style={{ height: paddingBottom }} />
          </div>
        </div>
        <div ref={emptySpace} style={EMPTY_SPACE_STYLE} />
      </div>
    </div>
  )
}

const BLOCK_STYLE = { height: '100%' }
const SCROLLER_STYLE = {
  display: 'flex',
  flexDirection: 'column',
  height: '100%',
  ...VERTICAL_SCROLL_STYLE,
  scrollbarWidth: 'none',
  // Or a display without fine pixels paints the whole list again on every frame of a scroll.
  willChange: 'scroll-position',
  // A row that comes or grows lays out the list, and not the page around it.
  contain: 'strict',
} as const

const ALIGN_TOP = { flexShrink: 0 }
const ALIGN_BOTTOM = {
  ...ALIGN_TOP,
  minHeight: '100%',
  display: 'flex',
  flexDirection: 'column',
} as const
const FILL_STYLE = { flexGrow: 1 }
const EMPTY_SPACE_STYLE = { flexShrink: 0 }

export function ChatRow({ children, testID, maxWidth, onHeight }: ChatRowProps) {
  const row = useRef<HTMLDivElement>(null)
  const latest = useRef(onHeight)
  useLayoutEffect(() => {
    latest.current = onHeight
  })
  useLayoutEffect(
    () => (row.current ? observeHeight(row.current, height => latest.current(height)) : undefined),
    [],
  )
  return (
    <div ref={row} style={{ ...ROW_STYLE, maxWidth }} data-testid={testID}>
      {children}
    </div>
  )
}

// What happens in one row leaves the others alone: a row that moves isn't painted again.
const ROW_STYLE = { contain: 'layout style paint', marginInline: 'auto' } as const

/** The browser tells measures between layout and paint: what follows from them shows in the same frame. */
export function whenLayoutVisible(callback: () => void): () => void {
  callback()
  return () => {}
}

/** Also inside a row whose lines break anew, where no offset would find them. */
export const chatScrollKeepsPosition = true
