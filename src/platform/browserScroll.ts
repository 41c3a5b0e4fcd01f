// How a list scrolls in a browser: who moves it, how it glides, and that it stays where it is read.

/** Most browsers hold the place by themselves when something changes above it. */
const hasScrollAnchoring = typeof CSS !== 'undefined' && CSS.supports('overflow-anchor', 'auto')

// ---- Heights

const heightListeners = new Map<Element, (height: number) => void>()
const restoreCallbacks = new Set<() => void>()
/** After a layout this comes before anything that moves a list or asks where it stands. */
export const restoreScrollPositions = () => {
  for (const restore of restoreCallbacks) restore()
}
const resizeObserver =
  typeof ResizeObserver === 'undefined'
    ? null
    : new ResizeObserver(entries => {
        restoreScrollPositions()
        for (const { target, borderBoxSize } of entries) {
          const [size] = borderBoxSize
          // What is hidden behind another screen has no size, and keeps the one it had.
          if (size && size.inlineSize > 0) heightListeners.get(target)?.(size.blockSize)
        }
      })

/** Told between layout and paint, so that what follows from it shows in the same frame. */
export function observeHeight(element: Element, onChange: (height: number) => void): () => void {
  heightListeners.set(element, onChange)
  resizeObserver?.observe(element)
  return () => {
    heightListeners.delete(element)
    resizeObserver?.unobserve(element)
  }
}

/** Lays the page out for it, which only pays for what nobody can see before it is measured. */
export function measureHeightsNow(elements: Iterable<Element>): void {
  for (const element of elements) {
    const { width, height } = element.getBoundingClientRect()
    if (width > 0) heightListeners.get(element)?.(height)
  }
}

// ---- Holding the place

/** What begins less far above the display is held as a whole. */
const MAX_ANCHOR_OFFSET = 48

/**
 * Whatever comes, goes or changes above the words at the top moves the list with it: all the time in browsers that don't
 * see to that, and at the very top of the list, where none does.
 */
export function anchorScrollPosition(
  list: HTMLElement,
  rows: HTMLElement,
  onHeight: (height: number) => void,
): () => void {
  /** From the row at the top to the paragraph in it: the innermost may be drawn anew. */
  let anchors: Element[] = []
  let heightsAbove: number[] = []
  let lastScrollTop = 0
  let lastWidth = 0
  /** Another page covers it, or has done so until now: there no browser holds the place. */
  let wasHidden = false
  const topOf = (element: Element) => element.getBoundingClientRect().top
  const isRendered = (element?: Element) =>
    element !== undefined && element.getBoundingClientRect().height > 0
  /** Without the padding, with which the list moves already, and the free room above few rows, which they grow into. */
  const heightAbove = (element: Element) =>
    topOf(element) - topOf(rows) - Number.parseFloat(rows.style.paddingTop)
  const maxScrollTop = () => list.scrollHeight - list.clientHeight
  const isAnchoredByBrowser = () => hasScrollAnchoring && list.scrollTop >= 1 && !wasHidden
  const findAnchors = () => {
    anchors = []
    const top = topOf(list)
    let box: Element | undefined = rows
    do {
      box = [...box.children].find(child => child.getBoundingClientRect().bottom > top)
      if (box) anchors.push(box)
      // A drawing has thousands of pieces, and a line may have something that turns.
    } while (box instanceof HTMLElement && topOf(box) < top - MAX_ANCHOR_OFFSET)
  }
  const savePosition = () => {
    heightsAbove = anchors.map(heightAbove)
    // Pulled past its end, it comes back by itself.
    lastScrollTop = Math.min(list.scrollTop, maxScrollTop())
    lastWidth = list.clientWidth
  }
  const restorePosition = () => {
    if (list.clientWidth === 0) {
      wasHidden = true
      return
    }
    let hasNotScrolled = Math.abs(list.scrollTop - lastScrollTop) < 1
    const anchorIndex = anchors.findLastIndex(isRendered)
    if (anchorIndex >= 0 && !isAnchoredByBrowser()) {
      // Content that has grown shorter has taken the list along. One whose lines break anew may have been so for a moment.
      const mayBeClamped = list.clientWidth !== lastWidth || list.scrollTop > maxScrollTop() - 1
      const from = mayBeClamped ? Math.max(lastScrollTop, list.scrollTop) : list.scrollTop
      const next = from + heightAbove(anchors[anchorIndex]!) - heightsAbove[anchorIndex]!
      // Told where it stands anyway, a list would end a fling.
      if (Math.abs(next - list.scrollTop) >= 1) list.scrollTop = next
      hasNotScrolled = Math.abs(from - lastScrollTop) < 1 && Math.abs(next - list.scrollTop) < 1
    }
    wasHidden = false
    // With the same ones, a phone that is turned back shows what it did before.
    if (!hasNotScrolled || !isRendered(anchors.at(-1))) {
      if (isAnchoredByBrowser()) anchors = []
      else findAnchors()
    }
    savePosition()
  }
  /** It may lead to another page, wherever it is. Once something has answered it, all would be laid out for this alone. */
  const saveBeforePress = () => {
    if (!isAnchoredByBrowser()) return
    findAnchors()
    savePosition()
  }
  const stopWatching = observeHeight(rows, onHeight)
  restoreCallbacks.add(restorePosition)
  list.addEventListener('scroll', restorePosition, { passive: true })
  document.addEventListener('pointerdown', saveBeforePress, { capture: true, passive: true })
  return () => {
    stopWatching()
    restoreCallbacks.delete(restorePosition)
    list.removeEventListener('scroll', restorePosition)
    document.removeEventListener('pointerdown', saveBeforePress, { capture: true })
  }
}

// ---- Gliding

export interface SmoothScroller {
  scrollTo(y: number, animated: boolean): void
  stop(): void
}

/** In so many milliseconds most of the way is done. */
const SMOOTHING_MS = 90

/**
 * Moves to a place that may itself move on: a browser's own smooth scrolling begins slowly each time, and falls
 * far behind a reply that streams.
 */
export function createSmoothScroller(list: HTMLElement): SmoothScroller {
  let frame = 0
  let target = 0
  let y = 0
  /** Where the last step led in fact. */
  let lastScrollTop = 0
  let lastFrameTime = 0
  /** Rows that came or went above have moved everything, the place to go to as well. */
  const followContent = () => {
    const moved = list.scrollTop - lastScrollTop
    target += moved
    y += moved
    lastScrollTop += moved
  }
  const step = (now: number) => {
    followContent()
    const distance = target - y
    // A frame may have begun before it was asked to glide: it must not lead back.
    const elapsed = Math.max(0, now - lastFrameTime)
    y = Math.abs(distance) < 1 ? target : y + distance * (1 - Math.exp(-elapsed / SMOOTHING_MS))
    lastFrameTime = now
    list.scrollTop = y
    lastScrollTop = list.scrollTop
    frame = y === target ? 0 : requestAnimationFrame(step)
  }
  const stop = () => {
    cancelAnimationFrame(frame)
    frame = 0
  }
  return {
    stop,
    scrollTo(next, animated) {
      restoreScrollPositions()
      if (!animated || matchMedia('(prefers-reduced-motion: reduce)').matches) {
        stop()
        list.scrollTop = next
        return
      }
      if (frame) followContent()
      target = next
      if (frame) return
      y = list.scrollTop
      lastScrollTop = y
      lastFrameTime = performance.now()
      frame = requestAnimationFrame(step)
    },
  }
}

// ---- Who moves it

/** After the last turn of a wheel, or the last movement of a fling. */
const SCROLL_END_DELAY_MS = 150
const SCROLL_KEYS: ReadonlySet<string> = new Set([
  'ArrowUp',
  'ArrowDown',
  'PageUp',
  'PageDown',
  'Home',
  'End',
  ' ',
  // Brings what gets the focus into sight.
  'Tab',
])

export interface UserScrollHandlers {
  onPress(): void
  onScroll(y: number): void
  onScrollStart(): void
  onScrollEnd(): void
}

export function watchUserScroll(list: HTMLElement, handlers: UserScrollHandlers): () => void {
  let isTouching = false
  let isScrolling = false
  let endTimer: ReturnType<typeof setTimeout> | undefined
  const startScrolling = () => {
    if (!isScrolling) handlers.onScrollStart()
    isScrolling = true
    endSoon()
  }
  const endSoon = () => {
    clearTimeout(endTimer)
    endTimer = setTimeout(() => {
      if (isTouching || !isScrolling) return
      isScrolling = false
      handlers.onScrollEnd()
    }, SCROLL_END_DELAY_MS)
  }
  const listeners: Partial<{
    [Name in keyof HTMLElementEventMap]: (event: HTMLElementEventMap[Name]) => void
  }> = {
    scroll() {
      handlers.onScroll(list.scrollTop)
      if (isScrolling) endSoon()
    },
    wheel: startScrolling,
    pointerdown: handlers.onPress,
    touchstart() {
      isTouching = true
    },
    touchmove: startScrolling,
    touchend() {
      isTouching = false
      endSoon()
    },
    touchcancel() {
      isTouching = false
      endSoon()
    },
    keydown(event) {
      handlers.onPress()
      if (SCROLL_KEYS.has(event.key)) startScrolling()
    },
  }
  const entries = Object.entries(listeners) as [string, EventListener][]
  for (const [name, listener] of entries) list.addEventListener(name, listener, { passive: true })
  return () => {
    clearTimeout(endTimer)
    for (const [name, listener] of entries) list.removeEventListener(name, listener)
  }
}
