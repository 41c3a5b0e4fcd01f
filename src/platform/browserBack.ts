// Lets the browser's Back button close menus, dialogs and other overlays. For each open overlay, the history gets an
// additional entry (a "lid"). Lids are hidden from the router, which counts entries itself.

/**
 * Position in the browser history, stored in each entry. `page` numbers the pages in the order in which they were
 * opened. `lid` numbers the overlays on that page, and is 0 for the page itself.
 */
interface HistoryPosition {
  readonly page: number
  readonly lid: number
}

/**
 * A `replaceState` call that the router made while an overlay was open. It is repeated when the user is back at the
 * history entry of the page itself.
 */
interface PendingReplace {
  state: object
  url: string | undefined
}

/** The part of the Navigation API that is used here. Not all browsers have it. */
interface NavigationApi {
  entries(): { key: string }[]
  currentEntry: { index: number } | null
  traverseTo(key: string): { committed: Promise<unknown> }
}

const backListeners: (() => void)[] = []
const overlaysClosedListeners = new Set<() => void>()
let addOverlayEntries: (() => void) | null = null

/**
 * Must be called before the router starts, so that this `popstate` listener is the first. Browsers call listeners in
 * the order in which they were added.
 */
export function interceptBackNavigation(): void {
  addOverlayEntries ??= patchHistory()
}

/**
 * Calls the listener when the user goes back. Only the listener that was added last is called. Returns a function that
 * removes the listener.
 */
export function onBrowserBack(listener: () => void): () => void {
  interceptBackNavigation()
  backListeners.push(listener)
  addOverlayEntries?.()
  return () => {
    backListeners.splice(backListeners.indexOf(listener), 1)
    if (backListeners.length === 0) for (const notify of overlaysClosedListeners) notify()
  }
}

/** Calls the listener whenever the last overlay on a page has closed. Returns a function that removes the listener. */
export function onAllOverlaysClosed(listener: () => void): () => void {
  overlaysClosedListeners.add(listener)
  return () => overlaysClosedListeners.delete(listener)
}

/** The listener that Back would call. Undefined if no overlay is open. */
export const currentBackListener = (): (() => void) | undefined => backListeners.at(-1)

/** Number of pages of the app that come before the current one in the browser's history. Survives a reload. */
export const previousPageCount = (): number => positionIn(window.history.state)?.page ?? 0

const positionIn = (state: Partial<HistoryPosition> | null): HistoryPosition | null => {
  const { page, lid } = state ?? {}
  return page === undefined || lid === undefined ? null : { page, lid }
}

/** Returns a function that adds a history entry for each overlay that has none yet. */
function patchHistory(): () => void {
  const { history } = window
  const push = history.pushState.bind(history)
  const replace = history.replaceState.bind(history)
  const originalGo = history.go.bind(history)
  /**
   * Embedded pages of other sites add their own entries to the history. The Navigation API skips them. With
   * `history.go`, the browser might go to one of them without sending an event.
   */
  const go = (steps: number) => {
    const { navigation } = window as { navigation?: NavigationApi }
    const entry = steps && navigation?.entries()[(navigation.currentEntry?.index ?? Number.NaN) + steps]
    if (!navigation || !entry) return originalGo(steps)
    navigation.traverseTo(entry.key).committed.catch(({ name }) => {
      // In a tab that Chrome has restored, `entries` lists keys that `traverseTo` doesn't accept.
      if (name === 'InvalidStateError') originalGo(steps)
    })
  }
  let position: HistoryPosition = positionIn(history.state) ?? { page: 0, lid: 0 }
  /**
   * The pending `replaceState` calls by page number. Every history entry stores a copy as `renamed`, which survives a
   * reload.
   */
  const pendingReplaces = new Map<number, PendingReplace>(history.state?.renamed)
  /** The page to which the router is going back, or null. */
  let targetPage: number | null = null
  replace({ ...history.state, ...position }, '')

  // If one tap closes an overlay and opens a page, the overlay's history entry still exists. Replace it by the new
  // page.
  history.pushState = (state, title, url) => {
    const write = position.lid > 0 ? replace : push
    position = { page: position.page + 1, lid: 0 }
    pendingReplaces.delete(position.page)
    targetPage = null
    write({ ...state, ...position, renamed: pendingReplaces }, title, url)
  }
  history.replaceState = (state, title, url) => {
    if (position.lid > 0) pendingReplaces.set(position.page, { state, url: url?.toString() })
    replace({ ...state, ...position, renamed: pendingReplaces }, title, url)
  }
  history.go = (steps = 0) => {
    targetPage = steps < 0 ? position.page + steps : null
    go(steps < 0 ? steps - position.lid : steps)
  }
  const addEntries = () => {
    while (position.lid < backListeners.length) {
      position = { ...position, lid: position.lid + 1 }
      push({ ...history.state, ...position }, '')
    }
  }

  const onPopState = (event: PopStateEvent) => {
    const previous = position
    // If the user has edited the address, the history entry has no position. It is then probably the target page, or
    // the previous page if there is no target.
    position = positionIn(history.state) ?? { page: targetPage ?? previous.page - 1, lid: 0 }
    const pendingReplace = pendingReplaces.get(position.page)
    if (position.lid === 0) pendingReplaces.delete(position.page)
    // The history entry may contain outdated pending calls, for example after the user has gone forward. Replace them
    // by the current ones.
    if (pendingReplace || positionIn(history.state)) {
      replace(
        { ...(pendingReplace?.state ?? history.state), ...position, renamed: pendingReplaces },
        '',
        pendingReplace?.url,
      )
    }
    if (targetPage !== null) {
      const hasArrived = position.page <= targetPage
      if (hasArrived) {
        targetPage = null
        // If a dialog stays open while the page below it changes, it needs a new history entry.
        setTimeout(addEntries)
      } else {
        event.stopImmediatePropagation()
        go(-1)
      }
      return
    }
    if (position.page !== previous.page || position.lid === previous.lid) return
    event.stopImmediatePropagation()
    if (position.lid > previous.lid) return
    const close = backListeners.at(-1)
    if (!close) {
      go(-1)
      return
    }
    close()
    // The overlay may still be open, for example a form that asks whether to discard the input. The form and this
    // question both need a history entry.
    setTimeout(addEntries)
  }
  window.addEventListener('popstate', onPopState, { capture: true })
  return addEntries
}
