// Tells whether any list is scrolling, so that background writes wait until the thumb has left.
const IDLE_AFTER_DRAG_MS = 80

const scrolling = new Set<object>()
const waiters = new Set<() => void>()

export function isListScrolling(): boolean {
  return scrolling.size > 0
}

/** Calls at once when nothing scrolls, else at the next rest. Returns how to forget the call. */
export function onScrollIdle(callback: () => void): () => void {
  if (!isListScrolling()) {
    callback()
    return () => {}
  }
  // A wrapper, so that the same function may wait twice.
  const waiter = () => callback()
  waiters.add(waiter)
  return () => {
    waiters.delete(waiter)
  }
}

interface ScrollActivityHandlers {
  onScrollBeginDrag(): void
  onMomentumScrollBegin(): void
  onScrollEndDrag(): void
  onMomentumScrollEnd(): void
  dispose(): void
}

/** The scroll handlers of one list; `dispose` belongs to its unmounting. */
export function createScrollActivityHandlers(idleDelayMs = IDLE_AFTER_DRAG_MS): ScrollActivityHandlers {
  const list = {}
  let timer: ReturnType<typeof setTimeout> | undefined

  const begin = () => {
    clearTimeout(timer)
    scrolling.add(list)
  }
  const end = () => {
    clearTimeout(timer)
    if (scrolling.delete(list)) runWaiters()
  }
  return {
    onScrollBeginDrag: begin,
    onMomentumScrollBegin: begin,
    onScrollEndDrag() {
      clearTimeout(timer)
      if (scrolling.has(list)) timer = setTimeout(end, idleDelayMs)
    },
    onMomentumScrollEnd: end,
    dispose: end,
  }
}

function runWaiters() {
  if (isListScrolling()) return
  const due = [...waiters]
  waiters.clear()
  for (const run of due) run()
}
