// A browser's Back walks through addresses. Whatever lies over a page therefore lays a lid on it, one more entry of the
// same address: Back takes the lid off and closes what lies on top. The router counts its entries by itself, so the lids
// are hidden from it.

/** Pages are numbered as they are opened. A lid has the number of its page, and one of its own. */
interface HistoryPosition {
  readonly page: number
  readonly lid: number
}

/** What has to happen for the page beneath, once no lid is on it: the router meant it, too. */
interface PendingReplace {
  state: object
  url: string | undefined
}

/** Younger than the types of browsers. */
interface NavigationApi {
  entries(): { key: string }[]
  currentEntry: { index: number } | null
  traverseTo(key: string): { committed: Promise<unknown> }
}

const backListeners: (() => void)[] = []
const overlaysClosedListeners = new Set<() => void>()
let addOverlayEntries: (() => void) | null = null

/** The history tells whoever listened first, whatever the phase: this has to begin before the router does. */
export function interceptBackNavigation(): void {
  addOverlayEntries ??= patchHistory()
}

/** Until the result is called, Back belongs to the listener and to nobody before it. */
export function onBrowserBack(listener: () => void): () => void {
  interceptBackNavigation()
  backListeners.push(listener)
  addOverlayEntries?.()
  return () => {
    backListeners.splice(backListeners.indexOf(listener), 1)
    if (backListeners.length === 0) for (const notify of overlaysClosedListeners) notify()
  }
}

/** Until the result is called: each time that the last layer has gone from the page. */
export function onAllOverlaysClosed(listener: () => void): () => void {
  overlaysClosedListeners.add(listener)
  return () => overlaysClosedListeners.delete(listener)
}

/** What Back would close, if anything lies over the page. */
export const currentBackListener = (): (() => void) | undefined => backListeners.at(-1)

/** How many pages lie behind this one, back to the one that was opened by its address. A reload keeps them. */
export const previousPageCount = (): number => positionIn(window.history.state)?.page ?? 0

const positionIn = (state: Partial<HistoryPosition> | null): HistoryPosition | null => {
  const { page, lid } = state ?? {}
  return page === undefined || lid === undefined ? null : { page, lid }
}

/** Gives what lays a lid for each layer that has none. */
function patchHistory(): () => void {
  const { history } = window
  const push = history.pushState.bind(history)
  const replace = history.replaceState.bind(history)
  const originalGo = history.go.bind(history)
  /** A page of others has entries among ours. Once it is gone, no event tells that Back has passed one of them. */
  const go = (steps: number) => {
    const { navigation } = window as { navigation?: NavigationApi }
    const entry = steps && navigation?.entries()[(navigation.currentEntry?.index ?? Number.NaN) + steps]
    if (!navigation || !entry) return originalGo(steps)
    navigation.traverseTo(entry.key).committed.catch(({ name }) => {
      // A tab that Chrome has restored names its entries, but doesn't know them again.
      if (name === 'InvalidStateError') originalGo(steps)
    })
  }
  let position: HistoryPosition = positionIn(history.state) ?? { page: 0, lid: 0 }
  /** By the pages' numbers. Each entry takes it along, for a page that is loaded anew. */
  const pendingReplaces = new Map<number, PendingReplace>(history.state?.renamed)
  /** The page that the router is on its way to. */
  let targetPage: number | null = null
  replace({ ...history.state, ...position }, '')

  // A lid that closed with the tap that led on is still there: the new page takes its place.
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
    // An address that was changed by hand says nothing.
    position = positionIn(history.state) ?? { page: targetPage ?? previous.page - 1, lid: 0 }
    const pendingReplace = pendingReplaces.get(position.page)
    if (position.lid === 0) pendingReplaces.delete(position.page)
    // An entry that lay ahead still has what held when it was left.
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
        // A dialog stays while the page beneath it is left.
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
    // A form that first asks stays, and what it asks lies on it.
    setTimeout(addEntries)
  }
  window.addEventListener('popstate', onPopState, { capture: true })
  return addEntries
}
