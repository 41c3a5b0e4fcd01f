import { useImperativeHandle, useLayoutEffect, useRef, useState } from 'react'
import {
  anchorScrollPosition,
  createSmoothScroller,
  notifyHeightObservers,
  observeHeight,
  restoreScrollPositions,
  type SmoothScroller,
  watchUserScroll,
} from './browserScroll'
import type { ChatScrollViewHandle, ChatScrollViewProps, ChatScrollViewRowProps } from './chatScroll'
import { IsScrollPinnedToEndContext } from './isScrollPinnedToEndContext'
import { makeMutable, useAnimatedReaction } from './motion'
import { VERTICAL_SCROLL_STYLE } from './scrollTouchAction.web'

export type { ChatScrollViewHandle, ChatScrollViewProps, ChatScrollViewRowProps }

const NO_GROWTH = makeMutable(0)
const isAtEnd = (list: Element) => list.scrollHeight - list.scrollTop - list.clientHeight < 1

export function ChatScrollView(props: ChatScrollViewProps) {
  const {
    ref,
    children,
    paddingTop,
    paddingBottom,
    isBottomAligned,
    slack,
    composerGrowth = NO_GROWTH,
    onMeasure,
  } = props
  const listRef = useRef<HTMLDivElement>(null)
  const rows = useRef<HTMLDivElement>(null)
  const emptySpace = useRef<HTMLDivElement>(null)
  const latest = useRef(props)
  useLayoutEffect(() => {
    latest.current = props
  })

  const smoothScrollerRef = useRef<SmoothScroller>(null)
  useImperativeHandle(ref, () => ({
    scrollTo: (y, animated) => smoothScrollerRef.current?.scrollTo(y, animated),
  }))

  useLayoutEffect(() => {
    const list = listRef.current
    const content = rows.current
    if (!list || !content) return
    const smoothScroller = createSmoothScroller(list)
    smoothScrollerRef.current = smoothScroller
    let height = 0
    const stopAnchoring = anchorScrollPosition(list, content, newHeight => {
      height = newHeight
    })
    const stopMeasuring = observeHeight(list, viewport => latest.current.onMeasure({ viewport }))
    const stopWatchingUser = watchUserScroll(list, {
      onScroll() {
        // If rows have changed their height, report this before the new scroll position. Otherwise, the change would be
        // counted twice.
        if (Math.abs(content.offsetHeight - height) >= 1)
          notifyHeightObservers([...content.children, list, content])
        latest.current.onScroll(list.scrollTop)
      },
      onScrollEnd: () => latest.current.onScrollEnd(),
      onPress: () => latest.current.onPress(),
      onScrollStart() {
        smoothScroller.stop()
        latest.current.onDragStart()
      },
    })
    notifyHeightObservers([...content.children, list])
    return () => {
      smoothScroller.stop()
      stopAnchoring()
      stopMeasuring()
      stopWatchingUser()
    }
  }, [])

  // Browsers keep the reading position when rows change, but not when `paddingTop` changes. So scroll by the
  // difference, unless the list is at its end and has already moved with its content.
  const lastPaddingTop = useRef(paddingTop)
  useLayoutEffect(() => {
    const list = listRef.current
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
      const list = listRef.current
      if (!emptySpace.current || !list) return
      // A new list has no empty space yet. Measuring it here would force a layout.
      if (inset === 0 && !emptySpace.current.style.height) return onMeasure({ inset })
      const wasAtEnd = isAtEnd(list)
      emptySpace.current.style.height = `${inset}px`
      // Keep the end of the list visible above the growing composer.
      if (wasAtEnd && composerGrowth.get() > slack.get()) list.scrollTop = list.scrollHeight
      onMeasure({ inset })
    },
  )

  // If the rows fill the screen, their alignment isn't visible, so change it later. Browsers lose the reading position
  // if it changes in the same frame as the rows.
  const [isAlignedToBottom, setAlignedToBottom] = useState(isBottomAligned)
  useLayoutEffect(() => {
    const updateAlignment = () => setAlignedToBottom(isBottomAligned)
    if ((rows.current?.offsetHeight ?? 0) < (listRef.current?.clientHeight ?? 0)) return updateAlignment()
    // Wait for two frames, because the first one runs before the rows are painted.
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(updateAlignment)
    })
    return () => cancelAnimationFrame(frame)
  }, [isBottomAligned])

  return (
    // Keeps the list out of the surrounding flex container. Otherwise, each layout of the list would include the whole
    // page.
    <div style={BLOCK_STYLE}>
      <div ref={listRef} style={SCROLLER_STYLE}>
        <div style={isAlignedToBottom ? ALIGN_BOTTOM : ALIGN_TOP}>
          {/* Aligns a short list to the bottom. With `justify-content` instead, scroll anchoring would keep the rows at
              their old position when they grow. */}
          <div style={FILL_STYLE} />
          {/* Not a flex container, because each new row would cause a layout of all others. */}
          <div ref={rows} style={{ position: 'relative', paddingTop }}>
            <IsScrollPinnedToEndContext value={props.isPinnedToEnd}>{children}</IsScrollPinnedToEndContext>
            {/* A spacer instead of padding. When padding changes, browsers lose the reading position. */}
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
  // Without this, displays with a low resolution repaint the whole list in every frame while it scrolls.
  willChange: 'scroll-position',
  // New or growing rows cause a layout of the list, but not of the page around it.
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

export function ChatScrollViewRow({ children, testID, maxWidth, onHeight }: ChatScrollViewRowProps) {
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

// Isolates the rows from each other, so that a row that only moves isn't painted again.
const ROW_STYLE = { contain: 'layout style paint', marginInline: 'auto' } as const

/**
 * Calls `callback` immediately. Browsers report sizes before they paint, so everything that the callback changes is
 * visible in the same frame.
 */
export function whenLayoutApplied(callback: () => void): () => void {
  callback()
  return () => {}
}

/**
 * Whether the browser itself keeps the text at the top of the screen in place. This even works within a row whose lines
 * are wrapped again.
 */
export const hasAutomaticScrollAnchoring = true
