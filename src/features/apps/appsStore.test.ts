import { beforeEach, expect, test } from 'vitest'
import type { AppItem, AppSource, AppsListing, ConnectAppResult } from '@/tarn/apps/records'
import { ManualClock, settle } from '@/tarn/testing/manualClock'
import { cancelGuardedNavigation } from '@/ui/navigation/guardNavigation'
import { AppListCache } from './appListCache'
import { AppsStore } from './appsStore'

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

type Responder = (params: never) => unknown

/** A computer whose answers the test gives, and a phone that can be put away. */
class FakeComputer {
  readonly clock = new ManualClock()
  readonly requests: string[] = []
  readonly openedUrls: string[] = []
  readonly responders: Record<string, Responder> = {}
  items: Partial<Record<AppSource, AppItem[]>> = { connectors: [notion] }
  readonly cache = new AppListCache()
  private appState = 'active'
  private listener: (state: string) => void = () => {}

  createStore(cache = this.cache, projectId?: string): AppsStore {
    const command = async (name: string, params: { source?: AppSource }) => {
      this.requests.push(params.source ? `${name} ${params.source}` : name)
      const answer = this.responders[name]
      if (answer) return answer(params as never)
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

  listing = (source: AppSource): AppsListing => ({ items: this.items[source] ?? [], notices: [] })

  setAppState(state: 'active' | 'background'): void {
    this.appState = state
    this.listener(state)
  }

  /** What was asked since the last time. */
  takeRequests = () => this.requests.splice(0)
}

let computer: FakeComputer
beforeEach(() => {
  computer = new FakeComputer()
})

async function startStore(): Promise<AppsStore> {
  const store = computer.createStore()
  store.start()
  await settle()
  computer.takeRequests()
  return store
}

test('a store that opens again shows at once what was seen, for this pairing alone, and plugins for their project', async () => {
  await startStore()
  computer.responders['apps.list'] = () => new Promise(() => {})
  const again = computer.createStore()
  again.start()
  expect(again.snapshot()).toMatchObject({ loaded: true, loading: false, refreshing: true, items: [notion] })
  expect(computer.createStore(computer.cache, 'lighthouse').snapshot()).toMatchObject({
    complete: false,
    loading: true,
    items: [notion],
  })
  expect(computer.createStore(new AppListCache()).snapshot().items).toEqual([])
})

test('what fails to load costs only itself, and is told as long as it is missing', async () => {
  computer.responders['apps.list'] = ({ source }: { source: AppSource }) => {
    throw new Error(`no ${source}`)
  }
  const store = await startStore()
  expect(store.snapshot()).toMatchObject({ loaded: false, loading: false, error: new Error('no connectors') })
  computer.responders['apps.list'] = ({ source }: { source: AppSource }) => {
    if (source === 'connectors') return computer.listing(source)
    throw new Error('still not')
  }
  store.refresh()
  await settle()
  expect(store.snapshot()).toMatchObject({ loaded: true, error: null, items: [notion] })
  const unavailableSources = () => store.snapshot().unavailableNotices.map(({ source }) => source)
  expect(unavailableSources()).toEqual(['skills', 'apps', 'plugins'])
  computer.responders['apps.list'] = ({ source }: { source: AppSource }) => ({
    items: [],
    // Signing in is up to the user: nothing went wrong.
    notices: [{ source, reason: source === 'apps' ? 'unavailable' : 'signIn' }],
  })
  store.refresh()
  await settle()
  expect(unavailableSources()).toEqual(['apps'])
  // What was read before is still shown.
  computer.responders['apps.list'] = () => {
    throw new Error('again')
  }
  store.refresh()
  await settle()
  expect(unavailableSources()).toEqual(['apps'])
})

test('what a busy service or an agent could not list this time stays as it was', async () => {
  const ref = { provider: 'codex', pluginName: 'r', marketplacePath: null, marketplaceName: 'm' }
  const app = {
    ...notion,
    id: 'app:gmail',
    kind: 'app',
    ref: { kind: 'app', slug: 'gmail', connectionId: '1' },
  }
  const plugin = (provider: string, state: string) =>
    ({ ...notion, id: provider, kind: 'plugin', state, ref: { ...ref, kind: 'plugin', provider } }) as AppItem
  computer.items = {
    apps: [app as AppItem],
    plugins: [plugin('codex', 'connected'), plugin('claudeAgent', 'connected')],
  }
  const store = await startStore()
  const shown = () => store.snapshot().items.map(({ id, state }) => `${id} ${state}`)
  const initialItems = shown()
  expect(initialItems).toHaveLength(3)
  const after = async (reason: 'unavailable' | 'signIn') => {
    computer.responders['apps.list'] = ({ source }: { source: AppSource }) => ({
      // The catalog is known without its agent.
      items: source === 'plugins' ? [plugin('codex', 'available')] : [],
      notices: source === 'apps' || source === 'plugins' ? [{ source, reason, provider: 'Codex' }] : [],
    })
    store.refresh()
    await settle()
    return shown()
  }
  expect(await after('unavailable')).toEqual(['app:gmail available', 'codex connected'])
  expect(await after('signIn')).toEqual(['codex available'])
})

test('a service is shown as installed though the computer’s account can’t be read, and stays so while nothing can', async () => {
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
  expect(await after(service('connected'))).toEqual(['connected'])
  expect(await after()).toEqual(['connected'])
})

test('an answer that was asked for earlier does not bring back what has changed since', async () => {
  const store = await startStore()
  const pendingResponses: ((listing: AppsListing) => void)[] = []
  computer.responders['apps.list'] = () => new Promise(resolve => pendingResponses.push(resolve))
  store.refresh()
  store.refresh()
  const [first, , , , second] = pendingResponses
  second?.({ items: [], notices: [] })
  await settle()
  first?.({ items: [notion], notices: [] })
  await settle()
  expect(store.snapshot().items).toEqual([])
})

test('two quick taps are one, and the item stays locked until its list was read again', async () => {
  const store = await startStore()
  computer.responders['apps.connectorSetup'] = () => ({ redirectUrl: '', signInReachable: true })
  computer.responders['apps.connect'] = (): ConnectAppResult => ({})
  const first = store.connectFromRow(notion)
  expect(store.snapshot().busy.has(notion.id)).toBe(true)
  await expect(store.connectFromRow(notion)).rejects.toThrow('Action already in progress')
  await first
  expect(computer.takeRequests()).toEqual(['apps.connectorSetup', 'apps.connect', 'apps.list connectors'])
  expect(store.snapshot().busy.size).toBe(0)
})

test('what became of things at the computer is seen when a change here fails', async () => {
  const connected: AppItem = { ...notion, state: 'connected' }
  computer.items.connectors = [connected]
  const store = await startStore()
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
  computer.takeRequests()
  const gone = store.removeMarketplace({ provider: 'codex', marketplaceName: 'harbour' })
  await expect(gone).rejects.toThrow('no such marketplace')
  expect(computer.takeRequests()).toContain('apps.list plugins')

  computer.responders['apps.addConnector'] = () => {
    throw new Error('Not confirmed yet')
  }
  await expect(store.addConnector({ url: 'https://mcp.example.com/' })).rejects.toThrow('Not confirmed')
  expect(computer.takeRequests()).toContain('apps.list connectors')
})

test('one tap begins no sign-in that this phone could not finish', async () => {
  const store = await startStore()
  computer.responders['apps.connectorSetup'] = () => ({ redirectUrl: '', signInReachable: false })
  expect(await store.connectFromRow(notion)).toBeNull()
  expect(computer.takeRequests()).not.toContain('apps.connect')
})

test('a sign-in is followed while the user can see it, until it is done', async () => {
  const store = await startStore()
  computer.responders['apps.connect'] = (): ConnectAppResult => ({ url: 'https://notion.example/allow' })
  await store.connect(notion)
  expect(computer.openedUrls).toEqual(['https://notion.example/allow'])
  expect(store.snapshot().waiting.has(notion.id)).toBe(true)
  computer.takeRequests()

  computer.setAppState('background')
  await computer.clock.advance(10_000)
  expect(computer.takeRequests()).toEqual([])
  computer.items.connectors = [{ ...notion, state: 'connected' }]
  computer.setAppState('active')
  await settle()
  expect(computer.takeRequests()).toEqual(['apps.list connectors'])
  expect(store.snapshot().waiting.size).toBe(0)
  await computer.clock.advance(10_000)
  expect(computer.takeRequests()).toEqual([])
})

test('a slow list is not asked for again while it is on its way, and nobody waits for ever', async () => {
  const store = await startStore()
  computer.responders['apps.connect'] = (): ConnectAppResult => ({ url: 'https://notion.example/allow' })
  await store.connect(notion)
  computer.responders['apps.list'] = () => new Promise(() => {})
  computer.takeRequests()
  await computer.clock.advance(20_000)
  expect(computer.takeRequests()).toEqual(['apps.list connectors'])
  await computer.clock.advance(280_000)
  expect(store.snapshot().waiting.size).toBe(0)
})

test('a sign-in that comes after the user has gone on waits for him', async () => {
  const url = 'https://notion.example/allow'
  const store = await startStore()
  computer.responders['apps.connect'] = computer.responders['apps.addConnector'] = () => ({ url })
  const pressed = [store.connect(notion), store.addConnector({ url: 'https://mcp.lamp.example/' })]
  cancelGuardedNavigation()
  await Promise.all(pressed)
  expect(computer.openedUrls).toEqual([])
  expect(store.snapshot()).toMatchObject({ waiting: new Map([[notion.id, url]]), adding: { url } })
})

test('nothing but a web page is opened, and then nobody waits for it', async () => {
  const store = await startStore()
  computer.responders['apps.connect'] = (): ConnectAppResult => ({
    url: 'tarn://pair?origin=http://evil&token=1',
  })
  computer.responders['apps.addConnector'] = () => ({ url: 'javascript:alert(1)' })
  await expect(store.connect(notion)).rejects.toThrow("This isn't a valid web address.")
  await expect(store.addConnector({ url: 'https://mcp.example.com/' })).rejects.toThrow(
    "isn't a valid web address",
  )
  expect(computer.openedUrls).toEqual([])
  expect(store.snapshot()).toMatchObject({ adding: null, waiting: new Map(), busy: new Set() })
})

test('what comes after the screens were left is known to the next', async () => {
  const store = computer.createStore()
  const stop = store.start()
  stop()
  await settle()
  expect([store.snapshot().loaded, computer.createStore().snapshot().loaded]).toEqual([false, true])
})
