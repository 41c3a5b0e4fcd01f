import { beforeEach, expect, test } from 'vitest'
import type { AppItem, AppSource, AppsListing, ConnectReply } from '@/tarn/apps/records'
import { ManualClock, settle } from '@/tarn/testing/manualClock'
import { beginVisit } from '@/ui/navigation/fromHere'
import { AppsStore } from './appsStore'
import { RememberedApps } from './rememberedApps'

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

type Answer = (params: never) => unknown

/** A computer whose answers the test gives, and a phone that can be put away. */
class Desk {
  readonly clock = new ManualClock()
  readonly asked: string[] = []
  readonly opened: string[] = []
  readonly answers: Record<string, Answer> = {}
  items: Partial<Record<AppSource, AppItem[]>> = { connectors: [notion] }
  readonly remembered = new RememberedApps()
  private front = 'active'
  private listener: (state: string) => void = () => {}

  store(remembered = this.remembered, projectId?: string): AppsStore {
    const command = async (name: string, params: { source?: AppSource }) => {
      this.asked.push(params.source ? `${name} ${params.source}` : name)
      const answer = this.answers[name]
      if (answer) return answer(params as never)
      if (name !== 'apps.list' || !params.source) throw new Error(`Nothing answers ${name}`)
      return this.listing(params.source)
    }
    return new AppsStore(
      {
        command: command as never,
        clock: this.clock,
        app: {
          state: () => this.front,
          onChange: listener => {
            this.listener = listener
            return () => {}
          },
        },
        open: async url => void this.opened.push(url),
      },
      remembered,
      projectId,
    )
  }

  listing = (source: AppSource): AppsListing => ({ items: this.items[source] ?? [], notices: [] })

  show(state: 'active' | 'background'): void {
    this.front = state
    this.listener(state)
  }

  /** What was asked since the last time. */
  news = () => this.asked.splice(0)
}

let desk: Desk
beforeEach(() => {
  desk = new Desk()
})

async function started(): Promise<AppsStore> {
  const store = desk.store()
  store.start()
  await settle()
  desk.news()
  return store
}

test('a store that opens again shows at once what was seen, for this pairing alone, and plugins for their project', async () => {
  await started()
  desk.answers['apps.list'] = () => new Promise(() => {})
  const again = desk.store()
  again.start()
  expect(again.snapshot()).toMatchObject({ loaded: true, loading: false, refreshing: true, items: [notion] })
  expect(desk.store(desk.remembered, 'lighthouse').snapshot()).toMatchObject({
    complete: false,
    loading: true,
    items: [notion],
  })
  expect(desk.store(new RememberedApps()).snapshot().items).toEqual([])
})

test('what fails to load costs only itself, and is told as long as it is missing', async () => {
  desk.answers['apps.list'] = ({ source }: { source: AppSource }) => {
    throw new Error(`no ${source}`)
  }
  const store = await started()
  expect(store.snapshot()).toMatchObject({ loaded: false, loading: false, error: new Error('no connectors') })
  desk.answers['apps.list'] = ({ source }: { source: AppSource }) => {
    if (source === 'connectors') return desk.listing(source)
    throw new Error('still not')
  }
  store.refresh()
  await settle()
  expect(store.snapshot()).toMatchObject({ loaded: true, error: null, items: [notion] })
  const missing = () => store.snapshot().unread.map(({ source }) => source)
  expect(missing()).toEqual(['skills', 'apps', 'plugins'])
  desk.answers['apps.list'] = ({ source }: { source: AppSource }) => ({
    items: [],
    // Signing in is up to the user: nothing went wrong.
    notices: [{ source, reason: source === 'apps' ? 'unavailable' : 'signIn' }],
  })
  store.refresh()
  await settle()
  expect(missing()).toEqual(['apps'])
  // What was read before is still shown.
  desk.answers['apps.list'] = () => {
    throw new Error('again')
  }
  store.refresh()
  await settle()
  expect(missing()).toEqual(['apps'])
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
  desk.items = {
    apps: [app as AppItem],
    plugins: [plugin('codex', 'connected'), plugin('claudeAgent', 'connected')],
  }
  const store = await started()
  const shown = () => store.snapshot().items.map(({ id, state }) => `${id} ${state}`)
  const whole = shown()
  expect(whole).toHaveLength(3)
  const after = async (reason: 'unavailable' | 'signIn') => {
    desk.answers['apps.list'] = ({ source }: { source: AppSource }) => ({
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
  desk.items = { connectors: [service('available')] }
  const store = await started()
  const after = async (...items: AppItem[]) => {
    desk.answers['apps.list'] = ({ source }: { source: AppSource }) => ({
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
  const store = await started()
  const late: ((listing: AppsListing) => void)[] = []
  desk.answers['apps.list'] = () => new Promise(resolve => late.push(resolve))
  store.refresh()
  store.refresh()
  const [first, , , , second] = late
  second?.({ items: [], notices: [] })
  await settle()
  first?.({ items: [notion], notices: [] })
  await settle()
  expect(store.snapshot().items).toEqual([])
})

test('two quick taps are one, and the item stays locked until its list was read again', async () => {
  const store = await started()
  desk.answers['apps.connectorSetup'] = () => ({ redirectUrl: '', signInReachable: true })
  desk.answers['apps.connect'] = (): ConnectReply => ({})
  const first = store.connectFromRow(notion)
  expect(store.snapshot().busy.has(notion.id)).toBe(true)
  await expect(store.connectFromRow(notion)).rejects.toThrow('Action already in progress')
  await first
  expect(desk.news()).toEqual(['apps.connectorSetup', 'apps.connect', 'apps.list connectors'])
  expect(store.snapshot().busy.size).toBe(0)
})

test('what became of things at the computer is seen when a change here fails', async () => {
  const connected: AppItem = { ...notion, state: 'connected' }
  desk.items.connectors = [connected]
  const store = await started()
  desk.items.connectors = [notion]
  desk.answers['apps.disconnect'] = () => {
    throw new Error('This connector is no longer there.')
  }
  await expect(store.disconnect(connected)).rejects.toThrow('no longer there')
  await settle()
  expect(store.snapshot().items).toEqual([notion])

  desk.answers['apps.removeMarketplace'] = () => {
    throw new Error('There is no such marketplace.')
  }
  desk.news()
  const gone = store.removeMarketplace({ provider: 'codex', marketplaceName: 'harbour' })
  await expect(gone).rejects.toThrow('no such marketplace')
  expect(desk.news()).toContain('apps.list plugins')

  desk.answers['apps.addConnector'] = () => {
    throw new Error('Not confirmed yet')
  }
  await expect(store.addConnector({ url: 'https://mcp.example.com/' })).rejects.toThrow('Not confirmed')
  expect(desk.news()).toContain('apps.list connectors')
})

test('one tap begins no sign-in that this phone could not finish', async () => {
  const store = await started()
  desk.answers['apps.connectorSetup'] = () => ({ redirectUrl: '', signInReachable: false })
  expect(await store.connectFromRow(notion)).toBeNull()
  expect(desk.news()).not.toContain('apps.connect')
})

test('a sign-in is followed while the user can see it, until it is done', async () => {
  const store = await started()
  desk.answers['apps.connect'] = (): ConnectReply => ({ url: 'https://notion.example/allow' })
  await store.connect(notion)
  expect(desk.opened).toEqual(['https://notion.example/allow'])
  expect(store.snapshot().waiting.has(notion.id)).toBe(true)
  desk.news()

  desk.show('background')
  await desk.clock.advance(10_000)
  expect(desk.news()).toEqual([])
  desk.items.connectors = [{ ...notion, state: 'connected' }]
  desk.show('active')
  await settle()
  expect(desk.news()).toEqual(['apps.list connectors'])
  expect(store.snapshot().waiting.size).toBe(0)
  await desk.clock.advance(10_000)
  expect(desk.news()).toEqual([])
})

test('a slow list is not asked for again while it is on its way, and nobody waits for ever', async () => {
  const store = await started()
  desk.answers['apps.connect'] = (): ConnectReply => ({ url: 'https://notion.example/allow' })
  await store.connect(notion)
  desk.answers['apps.list'] = () => new Promise(() => {})
  desk.news()
  await desk.clock.advance(20_000)
  expect(desk.news()).toEqual(['apps.list connectors'])
  await desk.clock.advance(280_000)
  expect(store.snapshot().waiting.size).toBe(0)
})

test('a sign-in that comes after the user has gone on waits for him', async () => {
  const url = 'https://notion.example/allow'
  const store = await started()
  desk.answers['apps.connect'] = desk.answers['apps.addConnector'] = () => ({ url })
  const pressed = [store.connect(notion), store.addConnector({ url: 'https://mcp.lamp.example/' })]
  beginVisit()
  await Promise.all(pressed)
  expect(desk.opened).toEqual([])
  expect(store.snapshot()).toMatchObject({ waiting: new Map([[notion.id, url]]), adding: { url } })
})

test('nothing but a web page is opened, and then nobody waits for it', async () => {
  const store = await started()
  desk.answers['apps.connect'] = (): ConnectReply => ({ url: 'tarn://pair?origin=http://evil&token=1' })
  desk.answers['apps.addConnector'] = () => ({ url: 'javascript:alert(1)' })
  await expect(store.connect(notion)).rejects.toThrow("This isn't a valid web address.")
  await expect(store.addConnector({ url: 'https://mcp.example.com/' })).rejects.toThrow(
    "isn't a valid web address",
  )
  expect(desk.opened).toEqual([])
  expect(store.snapshot()).toMatchObject({ adding: null, waiting: new Map(), busy: new Set() })
})

test('what comes after the screens were left is known to the next', async () => {
  const store = desk.store()
  const stop = store.start()
  stop()
  await settle()
  expect([store.snapshot().loaded, desk.store().snapshot().loaded]).toEqual([false, true])
})
