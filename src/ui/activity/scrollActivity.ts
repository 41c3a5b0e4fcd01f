// Tracks whether any list is scrolling, so that background writes can wait until scrolling has ended.
const IDLE_AFTER_DRAG_MS = 80

const scrolling = new Set<object>()
const waiters = new Set<() => void>()

export function isListScrolling(): boolean {
  return scrolling.size > 0
}

/**
 * Calls `callback` at once if nothing is scrolling, otherwise when scrolling ends. Returns a function that cancels the
 * call.
 */
export function onScrollIdle(callback: () => void): () => void {
  if (!isListScrolling()) {
    callback()
    return () => {}
  }
  // Create a new function, so that the same callback can be registered twice.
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

/** Creates the scroll handlers of one list. Call `dispose` when the list unmounts. */
export function createScrollActivityHandlers(idleDelayMs = IDLE_AFTER_DRAG_MS): ScrollActivityHandlers {
  const listToken = {}
  let timer: ReturnType<typeof setTimeout> | undefined

  const begin = () => {
    clearTimeout(timer)
    scrolling.add(listToken)
  }
  const end = () => {
    clearTimeout(timer)
    if (scrolling.delete(listToken)) runWaiters()
  }
  return {
    onScrollBeginDrag: begin,
    onMomentumScrollBegin: begin,
    onScrollEndDrag() {
      clearTimeout(timer)
      if (scrolling.has(listToken)) timer = setTimeout(end, idleDelayMs)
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
