/*
 * Runs the apps store against a simulated computer and phone, and checks its snapshots and the
 * requests it sends. The store gets its commands, clock, app state and URL opener from the fake,
 * so a test decides when a response arrives, how much time passes and whether the app is in the
 * foreground. Most tests load the lists once, replace a responder, trigger an action and wait with
 * `settle` before they look at the snapshot. Stores of one fake computer share its cache, which is
 * how reopening the screens is tested.
 */
import { beforeEach, expect, test } from 'vitest'
import type { AppItem, AppSource, AppsListing, ConnectAppResult } from '@/tarn/apps/appsListingTypes'
import { ManualClock, settle } from '@/tarn/testing/manualClock'
import { markPageChanged } from '@/ui/navigation/navigateIfStillOnPage'
import { AppListCache } from './appListCache'
import { AppsStore } from './appsStore'

/**
 * Not connected yet, and with a browser sign-in, so it can be connected with one tap. Tests copy
 * it with another state, kind or `ref`.
 */
const notion: AppItem = {
  id: 'connector:notion',
  kind: 'connector',
  name: 'Notion',
  description: '',
  category: 'productivity',
  featured: true,
  icon: {},
  state: 'available',
  signIn: 'browser',
  ref: { kind: 'connector', presetId: 'notion', connectorId: null },
  links: [],
}

/**
 * With `never` as the parameter type, responders that declare different parameters can all be
 * assigned.
 */
type Responder = (params: never) => unknown

/** A computer whose responses the test defines, and a phone whose app can go to the background. */
class FakeComputer {
  readonly clock = new ManualClock()
  /**
   * One entry per command, followed by the list's name if the command has a source, such as
   * "apps.list connectors".
   */
  readonly requests: string[] = []
  readonly openedUrls: string[] = []
  /**
   * By command name. An entry here replaces the default answer, including the one for "apps.list".
   */
  readonly responders: Record<string, Responder> = {}
  items: Partial<Record<AppSource, AppItem[]>> = { connectors: [notion] }
  readonly cache = new AppListCache()
  private appState = 'active'
  /**
   * Only the listener registered last is kept, so `setAppState` reaches one store even if a test
   * creates several.
   */
  private listener: (state: string) => void = () => {}

  /**
   * By default, each store gets the same cache, like screens opened again for the same pairing.
   * Passing a new cache simulates another pairing.
   */
  createStore(cache = this.cache, projectId?: string): AppsStore {
    const command = async (name: string, params: { source?: AppSource }) => {
      // Recorded before the answer is chosen, so requests that fail or never finish are in the log
      // too.
      this.requests.push(params.source ? `${name} ${params.source}` : name)
      const responder = this.responders[name]
      // The function is async, so an error thrown by a responder reaches the store as a rejected
      // promise, like a failed request.
      if (responder) return responder(params as never)
      // A command without a responder fails instead of returning nothing, so a test has to prepare
      // everything but the plain lists.
      if (name !== 'apps.list' || !params.source) throw new Error(`Nothing answers ${name}`)
      return this.listing(params.source)
    }
    return new AppsStore(
      {
        command: command as never,
        clock: this.clock,
        app: {
          state: () => this.appState,
          onChange: listener => {
            this.listener = listener
            return () => {}
          },
        },
        open: async url => void this.openedUrls.push(url),
      },
      cache,
      projectId,
    )
  }

  /**
   * Reads the items at the time of the request, so a test can change them between two loads.
   */
  listing = (source: AppSource): AppsListing => ({ items: this.items[source] ?? [], notices: [] })

  setAppState(state: 'active' | 'background'): void {
    // Set before the listener is called, so that a store that reads the state in its listener gets
    // the new one.
    this.appState = state
    this.listener(state)
  }

  /** Returns the requests since the last call. */
  takeRequests = () => this.requests.splice(0)
}

let computer: FakeComputer
beforeEach(() => {
  // A new computer also means a new cache, request log and clock, so nothing carries over to the
  // next test.
  computer = new FakeComputer()
})

/**
 * Returns a store whose first load is finished. The requests of that load are removed from the
 * log, so later checks see only what the test itself causes.
 */
async function startStore(): Promise<AppsStore> {
  const store = computer.createStore()
  store.start()
  await settle()
  computer.takeRequests()
  return store
}

test('a reopened store immediately shows cached items: only of the same pairing, and plugins only of the same project', async () => {
  await startStore()
  // From here on no list ever arrives, so the items in the following snapshots can only come from
  // the cache.
  computer.responders['apps.list'] = () => new Promise(() => {})
  const again = computer.createStore()
  again.start()
  expect(again.snapshot()).toMatchObject({ loaded: true, loading: false, refreshing: true, items: [notion] })
  // Another project can't use the cached plugins, so the lists are incomplete, but the connector
  // is shown already.
  expect(computer.createStore(computer.cache, 'lighthouse').snapshot()).toMatchObject({
    complete: false,
    loading: true,
    items: [notion],
  })
  expect(computer.createStore(new AppListCache()).snapshot().items).toEqual([])
})

test("a list that can't be loaded doesn't hide the others, and is reported as long as it is missing", async () => {
  computer.responders['apps.list'] = ({ source }: { source: AppSource }) => {
    throw new Error(`no ${source}`)
  }
  const store = await startStore()
  // All four requests fail with their own error, and the snapshot contains the one of the
  // connectors.
  expect(store.snapshot()).toMatchObject({ loaded: false, loading: false, error: new Error('no connectors') })
  computer.responders['apps.list'] = ({ source }: { source: AppSource }) => {
    if (source === 'connectors') return computer.listing(source)
    throw new Error('still not')
  }
  store.refresh()
  await settle()
  // One loaded list is enough to clear the error. The three that still fail are reported as
  // notices instead.
  expect(store.snapshot()).toMatchObject({ loaded: true, error: null, items: [notion] })
  const unavailableSources = () => store.snapshot().unavailableNotices.map(({ source }) => source)
  expect(unavailableSources()).toEqual(['skills', 'apps', 'plugins'])
  // Now every request succeeds, but with a notice. Only "unavailable" counts as missing, so the
  // apps remain the only entry.
  computer.responders['apps.list'] = ({ source }: { source: AppSource }) => ({
    items: [],
    // Signing in is up to the user, so a missing sign-in isn't reported as a failure.
    notices: [{ source, reason: source === 'apps' ? 'unavailable' : 'signIn' }],
  })
  store.refresh()
  await settle()
  expect(unavailableSources()).toEqual(['apps'])
  // The cached list is still displayed.
  computer.responders['apps.list'] = () => {
    throw new Error('again')
  }
  store.refresh()
  await settle()
  // Although all requests fail this time, the lists that were loaded before aren't reported again.
  expect(unavailableSources()).toEqual(['apps'])
})

test("items that a busy service or agent can't list at the moment stay unchanged", async () => {
  const ref = { provider: 'codex', pluginName: 'r', marketplacePath: null, marketplaceName: 'm' }
  const app = {
    ...notion,
    id: 'app:gmail',
    kind: 'app',
    ref: { kind: 'app', slug: 'gmail', connectionId: '1' },
  }
  // The provider is also the id, so the expected texts below show whose plugin was kept.
  const plugin = (provider: string, state: string) =>
    ({ ...notion, id: provider, kind: 'plugin', state, ref: { ...ref, kind: 'plugin', provider } }) as AppItem
  computer.items = {
    apps: [app as AppItem],
    plugins: [plugin('codex', 'connected'), plugin('claudeAgent', 'connected')],
  }
  const store = await startStore()
  const itemStates = () => store.snapshot().items.map(({ id, state }) => `${id} ${state}`)
  const initialItems = itemStates()
  expect(initialItems).toHaveLength(3)
  // Each call continues from the state that the previous one left in the store, so the order of
  // the two calls below matters.
  const after = async (reason: 'unavailable' | 'signIn') => {
    computer.responders['apps.list'] = ({ source }: { source: AppSource }) => ({
      // The catalog contains the plugin even if its agent can't list it.
      items: source === 'plugins' ? [plugin('codex', 'available')] : [],
      notices: source === 'apps' || source === 'plugins' ? [{ source, reason, provider: 'Codex' }] : [],
    })
    store.refresh()
    await settle()
    return itemStates()
  }
  // The app is kept although the response lacks it, and the Codex plugin stays connected although
  // the catalog calls it available. The other agent's plugin disappears, because the notice is
  // only about Codex.
  expect(await after('unavailable')).toEqual(['app:gmail available', 'codex connected'])
  // A missing sign-in is no temporary failure, so the response is taken as it is: the app
  // disappears and the plugin becomes available.
  expect(await after('signIn')).toEqual(['codex available'])
})

test("a service is shown as installed even if the computer can't read the account, or can't list anything", async () => {
  const service = (state: string) =>
    ({ ...notion, id: 'maps', kind: 'service', state, ref: { kind: 'service', pluginId: 'maps' } }) as AppItem
  computer.items = { connectors: [service('available')] }
  const store = await startStore()
  const after = async (...items: AppItem[]) => {
    computer.responders['apps.list'] = ({ source }: { source: AppSource }) => ({
      items: source === 'connectors' ? items : [],
      notices: [{ source, reason: 'unavailable' }],
    })
    store.refresh()
    await settle()
    return store.snapshot().items.map(({ state }) => state)
  }
  // The notice doesn't stop an item that is in the response from being updated: it changes from
  // available to connected.
  expect(await after(service('connected'))).toEqual(['connected'])
  // The same notice with no items keeps the service from the previous call.
  expect(await after()).toEqual(['connected'])
})

test('a late response to an earlier request does not undo newer changes', async () => {
  const store = await startStore()
  // Collects the function that completes each request, so the test can answer in any order.
  const pendingResponses: ((listing: AppsListing) => void)[] = []
  computer.responders['apps.list'] = () => new Promise(resolve => pendingResponses.push(resolve))
  store.refresh()
  store.refresh()
  // Each refresh requests four lists, so the entries at 0 and 4 are the requests for the same list
  // in the two rounds.
  const [first, , , , second] = pendingResponses
  second?.({ items: [], notices: [] })
  await settle()
  // The older response still contains the item. If it were applied, it would bring back what the
  // newer one removed.
  first?.({ items: [notion], notices: [] })
  await settle()
  expect(store.snapshot().items).toEqual([])
})

test('a double tap connects only once, and the item stays locked until its list has been reloaded', async () => {
  const store = await startStore()
  computer.responders['apps.connectorSetup'] = () => ({ redirectUrl: '', signInReachable: true })
  // No URL in the result means that there is no sign-in page to wait for.
  computer.responders['apps.connect'] = (): ConnectAppResult => ({})
  // Not awaited, so that the lock can be checked while the action is running. It has to be set
  // immediately, before any response arrives.
  const first = store.connectFromRow(notion)
  expect(store.snapshot().busy.has(notion.id)).toBe(true)
  await expect(store.connectFromRow(notion)).rejects.toThrow('Action already in progress')
  await first
  // Each command appears once, so the second tap sent nothing. The reload is part of the action,
  // and the lock is gone only after it.
  expect(computer.takeRequests()).toEqual(['apps.connectorSetup', 'apps.connect', 'apps.list connectors'])
  expect(store.snapshot().busy.size).toBe(0)
})

test('after a failed change, the lists are reloaded to show the current state', async () => {
  const connected: AppItem = { ...notion, state: 'connected' }
  computer.items.connectors = [connected]
  const store = await startStore()
  // The connector is now disconnected on the computer, while the store still shows it as
  // connected. Only a reload after the failure can reveal this.
  computer.items.connectors = [notion]
  computer.responders['apps.disconnect'] = () => {
    throw new Error('This connector is no longer there.')
  }
  await expect(store.disconnect(connected)).rejects.toThrow('no longer there')
  await settle()
  expect(store.snapshot().items).toEqual([notion])

  computer.responders['apps.removeMarketplace'] = () => {
    throw new Error('There is no such marketplace.')
  }
  // Empties the log, so that the reload found below belongs to this removal and not to the failed
  // disconnect.
  computer.takeRequests()
  const removal = store.removeMarketplace({ provider: 'codex', marketplaceName: 'harbour' })
  await expect(removal).rejects.toThrow('no such marketplace')
  expect(computer.takeRequests()).toContain('apps.list plugins')

  computer.responders['apps.addConnector'] = () => {
    throw new Error('Not confirmed yet')
  }
  await expect(store.addConnector({ url: 'https://mcp.example.com/' })).rejects.toThrow('Not confirmed')
  expect(computer.takeRequests()).toContain('apps.list connectors')
})

test('connecting with one tap does not start a sign-in that this phone could not finish', async () => {
  const store = await startStore()
  computer.responders['apps.connectorSetup'] = () => ({ redirectUrl: '', signInReachable: false })
  // The result is null rather than an error, and the check below shows that the connection was
  // never requested.
  expect(await store.connectFromRow(notion)).toBeNull()
  expect(computer.takeRequests()).not.toContain('apps.connect')
})

test('during a sign-in, the list is polled while the app is in the foreground, until the item is connected', async () => {
  const store = await startStore()
  computer.responders['apps.connect'] = (): ConnectAppResult => ({ url: 'https://notion.example/allow' })
  await store.connect(notion)
  expect(computer.openedUrls).toEqual(['https://notion.example/allow'])
  // The item is waiting from the moment its page is opened, and this is what keeps the polling
  // going.
  expect(store.snapshot().waiting.has(notion.id)).toBe(true)
  computer.takeRequests()

  computer.setAppState('background')
  // Ten seconds in the background cause no request at all.
  await computer.clock.advance(10_000)
  expect(computer.takeRequests()).toEqual([])
  computer.items.connectors = [{ ...notion, state: 'connected' }]
  computer.setAppState('active')
  await settle()
  // Returning to the foreground loads the list at once, without the clock moving, and requests
  // only the list that contains the item.
  expect(computer.takeRequests()).toEqual(['apps.list connectors'])
  expect(store.snapshot().waiting.size).toBe(0)
  await computer.clock.advance(10_000)
  // The item is connected, so nothing is waiting any more and the polling has stopped.
  expect(computer.takeRequests()).toEqual([])
})

test('a slow list is not requested again while it is loading, and waiting for a sign-in ends after five minutes', async () => {
  const store = await startStore()
  computer.responders['apps.connect'] = (): ConnectAppResult => ({ url: 'https://notion.example/allow' })
  await store.connect(notion)
  // Replaced only after the sign-in has started, so that the polling meets a request that never
  // finishes.
  computer.responders['apps.list'] = () => new Promise(() => {})
  computer.takeRequests()
  await computer.clock.advance(20_000)
  // Twenty seconds would allow several polls, but the first one is still open, so no second one is
  // sent.
  expect(computer.takeRequests()).toEqual(['apps.list connectors'])
  // 20 + 280 seconds make the five minutes after which waiting ends, even with a request still
  // open.
  await computer.clock.advance(280_000)
  expect(store.snapshot().waiting.size).toBe(0)
})

test('if the user has left the page, the sign-in page does not open by itself, but stays available', async () => {
  const url = 'https://notion.example/allow'
  const store = await startStore()
  computer.responders['apps.connect'] = computer.responders['apps.addConnector'] = () => ({ url })
  // Both actions start while the page is still open and aren't awaited, so the page changes before
  // their responses are handled.
  const pressed = [store.connect(notion), store.addConnector({ url: 'https://mcp.lamp.example/' })]
  markPageChanged()
  await Promise.all(pressed)
  expect(computer.openedUrls).toEqual([])
  // The URL is kept by item id for a listed item. An added connector has no item yet, so its URL
  // is kept in `adding`.
  expect(store.snapshot()).toMatchObject({ waiting: new Map([[notion.id, url]]), adding: { url } })
})

test('only web pages are opened, and a rejected URL leaves no pending sign-in', async () => {
  const store = await startStore()
  // Neither this URL nor the next one is a web address, so both must be rejected before the opener
  // is called.
  computer.responders['apps.connect'] = (): ConnectAppResult => ({
    url: 'tarn://pair?origin=http://evil&token=1',
  })
  computer.responders['apps.addConnector'] = () => ({ url: 'javascript:alert(1)' })
  await expect(store.connect(notion)).rejects.toThrow("This isn't a valid web address.")
  await expect(store.addConnector({ url: 'https://mcp.example.com/' })).rejects.toThrow(
    "isn't a valid web address",
  )
  expect(computer.openedUrls).toEqual([])
  // The busy lock is released as well, so the user can try again.
  expect(store.snapshot()).toMatchObject({ adding: null, waiting: new Map(), busy: new Set() })
})

test('a list that arrives after the screens were closed is cached for the next visit', async () => {
  const store = computer.createStore()
  const stop = store.start()
  // Stops the store while its first requests are still on their way.
  stop()
  await settle()
  // The stopped store no longer changes its own snapshot, but the response reached the shared
  // cache, so the next store starts with the lists loaded.
  expect([store.snapshot().loaded, computer.createStore().snapshot().loaded]).toEqual([false, true])
})
