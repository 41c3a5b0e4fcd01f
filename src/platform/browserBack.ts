// A browser's Back walks through addresses. Whatever lies over a page therefore lays a lid on it, one more entry of the
// same address: Back takes the lid off and closes what lies on top. The router counts its entries by itself, so the lids
// are hidden from it.

/** Pages are numbered as they are opened. A lid has the number of its page, and one of its own. */
interface Place {
  readonly page: number
  readonly lid: number
}

/** What has to happen for the page beneath, once no lid is on it: the router meant it, too. */
interface Renamed {
  state: object
  url: string | undefined
}

/** Younger than the types of browsers. */
interface Entries {
  entries(): { key: string }[]
  currentEntry: { index: number } | null
  traverseTo(key: string): { committed: Promise<unknown> }
}

const layers: (() => void)[] = []
const uncovered = new Set<() => void>()
let layLids: (() => void) | null = null

/** The history tells whoever listened first, whatever the phase: this has to begin before the router does. */
export function beginBack(): void {
  layLids ??= watchHistory()
}

/** Until the result is called, Back belongs to the listener and to nobody before it. */
export function onBack(listener: () => void): () => void {
  beginBack()
  layers.push(listener)
  layLids?.()
  return () => {
    layers.splice(layers.indexOf(listener), 1)
    if (layers.length === 0) for (const tell of uncovered) tell()
  }
}

/** Until the result is called: each time that the last layer has gone from the page. */
export function onLastLayerGone(listener: () => void): () => void {
  uncovered.add(listener)
  return () => uncovered.delete(listener)
}

/** What Back would close, if anything lies over the page. */
export const topLayer = (): (() => void) | undefined => layers.at(-1)

/** How many pages lie behind this one, back to the one that was opened by its address. A reload keeps them. */
export const pagesBehind = (): number => placeIn(window.history.state)?.page ?? 0

const placeIn = (state: Partial<Place> | null): Place | null => {
  const { page, lid } = state ?? {}
  return page === undefined || lid === undefined ? null : { page, lid }
}

/** Gives what lays a lid for each layer that has none. */
function watchHistory(): () => void {
  const { history } = window
  const push = history.pushState.bind(history)
  const replace = history.replaceState.bind(history)
  const goPlainly = history.go.bind(history)
  /** A page of others has entries among ours. Once it is gone, no event tells that Back has passed one of them. */
  const go = (steps: number) => {
    const { navigation } = window as { navigation?: Entries }
    const entry = steps && navigation?.entries()[(navigation.currentEntry?.index ?? Number.NaN) + steps]
    if (!navigation || !entry) return goPlainly(steps)
    navigation.traverseTo(entry.key).committed.catch(({ name }) => {
      // A tab that Chrome has restored names its entries, but doesn't know them again.
      if (name === 'InvalidStateError') goPlainly(steps)
    })
  }
  let now: Place = placeIn(history.state) ?? { page: 0, lid: 0 }
  /** By the pages' numbers. Each entry takes it along, for a page that is loaded anew. */
  const renamed = new Map<number, Renamed>(history.state?.renamed)
  /** The page that the router is on its way to. */
  let wanted: number | null = null
  replace({ ...history.state, ...now }, '')

  // A lid that closed with the tap that led on is still there: the new page takes its place.
  history.pushState = (state, title, url) => {
    const write = now.lid > 0 ? replace : push
    now = { page: now.page + 1, lid: 0 }
    renamed.delete(now.page)
    wanted = null
    write({ ...state, ...now, renamed }, title, url)
  }
  history.replaceState = (state, title, url) => {
    if (now.lid > 0) renamed.set(now.page, { state, url: url?.toString() })
    replace({ ...state, ...now, renamed }, title, url)
  }
  history.go = (steps = 0) => {
    wanted = steps < 0 ? now.page + steps : null
    go(steps < 0 ? steps - now.lid : steps)
  }
  const layLids = () => {
    while (now.lid < layers.length) {
      now = { ...now, lid: now.lid + 1 }
      push({ ...history.state, ...now }, '')
    }
  }

  const arrived = (event: PopStateEvent) => {
    const before = now
    // An address that was changed by hand says nothing.
    now = placeIn(history.state) ?? { page: wanted ?? before.page - 1, lid: 0 }
    const meant = renamed.get(now.page)
    if (now.lid === 0) renamed.delete(now.page)
    // An entry that lay ahead still has what held when it was left.
    if (meant || placeIn(history.state)) {
      replace({ ...(meant?.state ?? history.state), ...now, renamed }, '', meant?.url)
    }
    if (wanted !== null) {
      const isThere = now.page <= wanted
      if (isThere) {
        wanted = null
        // A dialog stays while the page beneath it is left.
        setTimeout(layLids)
      } else {
        event.stopImmediatePropagation()
        go(-1)
      }
      return
    }
    if (now.page !== before.page || now.lid === before.lid) return
    event.stopImmediatePropagation()
    if (now.lid > before.lid) return
    const close = layers.at(-1)
    if (!close) {
      go(-1)
      return
    }
    close()
    // A form that first asks stays, and what it asks lies on it.
    setTimeout(layLids)
  }
  window.addEventListener('popstate', arrived, { capture: true })
  return layLids
}
