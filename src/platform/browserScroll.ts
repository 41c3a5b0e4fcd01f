// How a list scrolls in a browser: who moves it, how it glides, and that it stays where it is read.

/** Most browsers hold the place by themselves when something changes above it. */
const holdsPlace = typeof CSS !== 'undefined' && CSS.supports('overflow-anchor', 'auto')

// ---- Heights

const heights = new Map<Element, (height: number) => void>()
const holds = new Set<() => void>()
/** After a layout this comes before anything that moves a list or asks where it stands. */
export const holdPlaces = () => {
  for (const hold of holds) hold()
}
const observer =
  typeof ResizeObserver === 'undefined'
    ? null
    : new ResizeObserver(entries => {
        holdPlaces()
        for (const { target, borderBoxSize } of entries) {
          const [size] = borderBoxSize
          // What is hidden behind another screen has no size, and keeps the one it had.
          if (size && size.inlineSize > 0) heights.get(target)?.(size.blockSize)
        }
      })

/** Told between layout and paint, so that what follows from it shows in the same frame. */
export function watchHeight(element: Element, tell: (height: number) => void): () => void {
  heights.set(element, tell)
  observer?.observe(element)
  return () => {
    heights.delete(element)
    observer?.unobserve(element)
  }
}

/** Lays the page out for it, which only pays for what nobody can see before it is measured. */
export function tellHeightsNow(elements: Iterable<Element>): void {
  for (const element of elements) {
    const { width, height } = element.getBoundingClientRect()
    if (width > 0) heights.get(element)?.(height)
  }
}

// ---- Holding the place

/** What begins less far above the display is held as a whole. */
const LINES = 48

/**
 * Whatever comes, goes or changes above the words at the top moves the list with it: all the time in browsers that don't
 * see to that, and at the very top of the list, where none does.
 */
export function holdPlace(
  list: HTMLElement,
  rows: HTMLElement,
  onHeight: (height: number) => void,
): () => void {
  /** From the row at the top to the paragraph in it: the innermost may be drawn anew. */
  let marks: Element[] = []
  let above: number[] = []
  let y = 0
  let width = 0
  /** Another page covers it, or has done so until now: there no browser holds the place. */
  let isBehind = false
  const topOf = (element: Element) => element.getBoundingClientRect().top
  const isDrawn = (element?: Element) => element !== undefined && element.getBoundingClientRect().height > 0
  /** Without the padding, with which the list moves already, and the free room above few rows, which they grow into. */
  const heightAbove = (element: Element) =>
    topOf(element) - topOf(rows) - Number.parseFloat(rows.style.paddingTop)
  const endOf = () => list.scrollHeight - list.clientHeight
  const isHeld = () => holdsPlace && list.scrollTop >= 1 && !isBehind
  const mark = () => {
    marks = []
    const top = topOf(list)
    let box: Element | undefined = rows
    do {
      box = [...box.children].find(child => child.getBoundingClientRect().bottom > top)
      if (box) marks.push(box)
      // A drawing has thousands of pieces, and a line may have something that turns.
    } while (box instanceof HTMLElement && topOf(box) < top - LINES)
  }
  const note = () => {
    above = marks.map(heightAbove)
    // Pulled past its end, it comes back by itself.
    y = Math.min(list.scrollTop, endOf())
    width = list.clientWidth
  }
  const hold = () => {
    if (list.clientWidth === 0) {
      isBehind = true
      return
    }
    let isStill = Math.abs(list.scrollTop - y) < 1
    const place = marks.findLastIndex(isDrawn)
    if (place >= 0 && !isHeld()) {
      // Content that has grown shorter has taken the list along. One whose lines break anew may have been so for a moment.
      const isTaken = list.clientWidth !== width || list.scrollTop > endOf() - 1
      const from = isTaken ? Math.max(y, list.scrollTop) : list.scrollTop
      const next = from + heightAbove(marks[place]!) - above[place]!
      // Told where it stands anyway, a list would end a fling.
      if (Math.abs(next - list.scrollTop) >= 1) list.scrollTop = next
      isStill = Math.abs(from - y) < 1 && Math.abs(next - list.scrollTop) < 1
    }
    isBehind = false
    // With the same ones, a phone that is turned back shows what it did before.
    if (!isStill || !isDrawn(marks.at(-1))) {
      if (isHeld()) marks = []
      else mark()
    }
    note()
  }
  /** It may lead to another page, wherever it is. Once something has answered it, all would be laid out for this alone. */
  const press = () => {
    if (!isHeld()) return
    mark()
    note()
  }
  const stopWatching = watchHeight(rows, onHeight)
  holds.add(hold)
  list.addEventListener('scroll', hold, { passive: true })
  document.addEventListener('pointerdown', press, { capture: true, passive: true })
  return () => {
    stopWatching()
    holds.delete(hold)
    list.removeEventListener('scroll', hold)
    document.removeEventListener('pointerdown', press, { capture: true })
  }
}

// ---- Gliding

export interface Glide {
  to(y: number, animated: boolean): void
  stop(): void
}

/** In so many milliseconds most of the way is done. */
const GLIDE_MS = 90

/**
 * Moves to a place that may itself move on: a browser's own smooth scrolling begins slowly each time, and falls
 * far behind a reply that streams.
 */
export function glideOn(list: HTMLElement): Glide {
  let frame = 0
  let target = 0
  let y = 0
  /** Where the last step led in fact. */
  let placed = 0
  let before = 0
  /** Rows that came or went above have moved everything, the place to go to as well. */
  const followRows = () => {
    const moved = list.scrollTop - placed
    target += moved
    y += moved
    placed += moved
  }
  const step = (now: number) => {
    followRows()
    const way = target - y
    // A frame may have begun before it was asked to glide: it must not lead back.
    const passed = Math.max(0, now - before)
    y = Math.abs(way) < 1 ? target : y + way * (1 - Math.exp(-passed / GLIDE_MS))
    before = now
    list.scrollTop = y
    placed = list.scrollTop
    frame = y === target ? 0 : requestAnimationFrame(step)
  }
  const stop = () => {
    cancelAnimationFrame(frame)
    frame = 0
  }
  return {
    stop,
    to(next, animated) {
      holdPlaces()
      if (!animated || matchMedia('(prefers-reduced-motion: reduce)').matches) {
        stop()
        list.scrollTop = next
        return
      }
      if (frame) followRows()
      target = next
      if (frame) return
      y = list.scrollTop
      placed = y
      before = performance.now()
      frame = requestAnimationFrame(step)
    },
  }
}

// ---- Who moves it

/** After the last turn of a wheel, or the last movement of a fling. */
const REST_MS = 150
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

export interface Hand {
  onPressed(): void
  onScroll(y: number): void
  onTaken(): void
  onRested(): void
}

export function watchHand(list: HTMLElement, hand: Hand): () => void {
  let finger = false
  let moving = false
  let rest: ReturnType<typeof setTimeout> | undefined
  const take = () => {
    if (!moving) hand.onTaken()
    moving = true
    restSoon()
  }
  const restSoon = () => {
    clearTimeout(rest)
    rest = setTimeout(() => {
      if (finger || !moving) return
      moving = false
      hand.onRested()
    }, REST_MS)
  }
  const listeners: Partial<{
    [Name in keyof HTMLElementEventMap]: (event: HTMLElementEventMap[Name]) => void
  }> = {
    scroll() {
      hand.onScroll(list.scrollTop)
      if (moving) restSoon()
    },
    wheel: take,
    pointerdown: hand.onPressed,
    touchstart() {
      finger = true
    },
    touchmove: take,
    touchend() {
      finger = false
      restSoon()
    },
    touchcancel() {
      finger = false
      restSoon()
    },
    keydown(event) {
      hand.onPressed()
      if (SCROLL_KEYS.has(event.key)) take()
    },
  }
  const entries = Object.entries(listeners) as [string, EventListener][]
  for (const [name, listener] of entries) list.addEventListener(name, listener, { passive: true })
  return () => {
    clearTimeout(rest)
    for (const [name, listener] of entries) list.removeEventListener(name, listener)
  }
}
