// Scrolling of chats in a browser: keeps the reading position, scrolls smoothly, and detects when the user scrolls.

/** Most browsers keep the visible content in place when something above it changes. Safari doesn't. */
const hasScrollAnchoring = typeof CSS !== 'undefined' && CSS.supports('overflow-anchor', 'auto')

// ---- Heights

const heightListeners = new Map<Element, (height: number) => void>()
const restoreCallbacks = new Set<() => void>()
/**
 * Restores the reading position in all lists. After a layout change, this must run before anything scrolls a list or
 * reads its scroll position.
 */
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
          // An element on a hidden screen has no size. It keeps its last known height.
          if (size && size.inlineSize > 0) heightListeners.get(target)?.(size.blockSize)
        }
      })

/**
 * Reports each new height before the browser paints, so that any changes that result from it are visible in the same
 * frame.
 */
export function observeHeight(element: Element, onChange: (height: number) => void): () => void {
  heightListeners.set(element, onChange)
  resizeObserver?.observe(element)
  return () => {
    heightListeners.delete(element)
    resizeObserver?.unobserve(element)
  }
}

/**
 * Forces a layout of the whole page, which is slow. Only use it for elements that stay invisible until they are
 * measured.
 */
export function notifyHeightObservers(elements: Iterable<Element>): void {
  for (const element of elements) {
    const { width, height } = element.getBoundingClientRect()
    if (width > 0) heightListeners.get(element)?.(height)
  }
}

// ---- Scroll anchoring

/**
 * How far above the visible area an anchor element may start, in pixels. If it starts further up, a smaller element
 * inside it is used.
 */
const MAX_ANCHOR_OFFSET = 48

/**
 * Keeps the text at the top of the screen in place when something above it is added, removed or resized. Browsers with
 * scroll anchoring do this themselves, except at the very top of a list.
 */
export function anchorScrollPosition(
  list: HTMLElement,
  rows: HTMLElement,
  onHeight: (height: number) => void,
): () => void {
  /**
   * The elements whose position is kept, from the row at the top of the screen to the paragraph in it. If rendering
   * replaces the inner ones, the outer ones are used.
   */
  let anchors: Element[] = []
  let heightsAbove: number[] = []
  let lastScrollTop = 0
  let lastWidth = 0
  /**
   * True if another page covers the list, or has covered it until now. Browsers don't keep the reading position of a
   * hidden list.
   */
  let wasHidden = false
  const topOf = (element: Element) => element.getBoundingClientRect().top
  const isRendered = (element?: Element) =>
    element !== undefined && element.getBoundingClientRect().height > 0
  /**
   * Returns the height of the rows above the element. It doesn't include the list's padding, or the empty space above a
   * short list.
   */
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
      // Don't look for anchors inside drawings, which can have thousands of parts, or inside single lines.
    } while (box instanceof HTMLElement && topOf(box) < top - MAX_ANCHOR_OFFSET)
  }
  const savePosition = () => {
    heightsAbove = anchors.map(heightAbove)
    // The user can pull some lists beyond their end. Don't save such a position, because the list bounces back by
    // itself.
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
      // If the content is shorter now, or was shorter for a moment while its lines were wrapped again, the browser may
      // have reduced `scrollTop`. So start from the last known position.
      const mayBeClamped = list.clientWidth !== lastWidth || list.scrollTop > maxScrollTop() - 1
      const from = mayBeClamped ? Math.max(lastScrollTop, list.scrollTop) : list.scrollTop
      const next = from + heightAbove(anchors[anchorIndex]!) - heightsAbove[anchorIndex]!
      // Don't set `scrollTop` without need, because this stops a list that is still moving after a swipe.
      if (Math.abs(next - list.scrollTop) >= 1) list.scrollTop = next
      hasNotScrolled = Math.abs(from - lastScrollTop) < 1 && Math.abs(next - list.scrollTop) < 1
    }
    wasHidden = false
    // Keep the same anchors until the user scrolls. If the phone is rotated back, the list then shows the same text as
    // before.
    if (!hasNotScrolled || !isRendered(anchors.at(-1))) {
      if (isAnchoredByBrowser()) anchors = []
      else findAnchors()
    }
    savePosition()
  }
  /**
   * Saves the position before each press, because the press may open another page that covers the list. Afterwards,
   * measuring would need an additional layout.
   */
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

// ---- Smooth scrolling

export interface SmoothScroller {
  scrollTo(y: number, animated: boolean): void
  stop(): void
}

/** Most of the distance is covered after this time. */
const SMOOTHING_MS = 90

/**
 * Scrolls smoothly to a target that may move in the meantime. The browser's own smooth scrolling is too slow to follow
 * a streaming reply.
 */
export function createSmoothScroller(list: HTMLElement): SmoothScroller {
  let frame = 0
  let target = 0
  let y = 0
  /** The actual `scrollTop` after the last step. */
  let lastScrollTop = 0
  let lastFrameTime = 0
  /** If rows were added or removed above, moves the target by the same distance as the visible content. */
  const followContent = () => {
    const moved = list.scrollTop - lastScrollTop
    target += moved
    y += moved
    lastScrollTop += moved
  }
  const step = (now: number) => {
    followContent()
    const distance = target - y
    // The frame may have begun before the scrolling started. Don't use a negative time, which would move the list
    // backwards.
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

// ---- Scrolling by the user

/** If the wheel or the moving list sends no event for this long, the user has stopped scrolling. */
const SCROLL_END_DELAY_MS = 150
const SCROLL_KEYS: ReadonlySet<string> = new Set([
  'ArrowUp',
  'ArrowDown',
  'PageUp',
  'PageDown',
  'Home',
  'End',
  ' ',
  // This key moves the focus to the next element, and the browser scrolls to it.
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
    scheduleScrollEnd()
  }
  const scheduleScrollEnd = () => {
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
      if (isScrolling) scheduleScrollEnd()
    },
    wheel: startScrolling,
    pointerdown: handlers.onPress,
    touchstart() {
      isTouching = true
    },
    touchmove: startScrolling,
    touchend() {
      isTouching = false
      scheduleScrollEnd()
    },
    touchcancel() {
      isTouching = false
      scheduleScrollEnd()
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
