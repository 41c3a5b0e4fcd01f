/*
 * Asks the plugin methods through an adapter whose computer is scripted, and checks both the
 * replies and the requests behind them. Before each test there is a new computer, three projects
 * and empty settings. A test sets the answer to a tag, asks a method by its name and then looks at
 * the payloads that reached the computer. A later answer for a tag replaces the earlier one, so a
 * test can let the computer change between two calls. The answers about settings share one
 * variable, which tests may also replace as a whole.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { setLanguageSetting } from '@/i18n'
import type { AddConnectorResult, AppDetail, AppRef, AppsListing } from '../apps/appsListingTypes'
import { delay } from '../clock'
import {
  ComputerReportedError,
  RequestOutcomeUnknownError,
  TarnRpcError,
  timeoutError,
  UNSUPPORTED,
  unreachableError,
} from '../link/requestErrors'
import { settle } from '../testing/manualClock'
import { ScriptedComputer } from '../testing/scriptedComputer'
import { pluginsModule } from './pluginMethods'

let computer: ScriptedComputer
let settings: { officialPlugins?: Record<string, unknown[]>; skills?: Record<string, unknown[]> }

beforeEach(() => {
  computer = new ScriptedComputer([pluginsModule])
  // The order counts: a request that names no project runs in /shop, the first folder that isn't
  // the one for chats. Several tests below expect that folder as cwd.
  computer.setLists([
    { id: 'chats', title: 'Chats', workspaceRoot: '/chats', kind: 'chat', updatedAt: '' },
    { id: 'shop', title: 'Shop', workspaceRoot: '/shop', updatedAt: '' },
    { id: 'lamp', title: 'Lamp', workspaceRoot: '/lamp', updatedAt: '' },
  ])
  settings = {}
  // Hands out a copy, as a real connection would. Otherwise a method that changed the list it
  // received would change the computer's settings without sending an update.
  respond('server.getSettings', () => structuredClone(settings))
  respond('server.updateSettings', change => {
    // An update replaces the lists it names and keeps the others in the same area. Two updates
    // made from the same old list would therefore lose one of the changes, which the test of
    // simultaneous changes relies on.
    for (const [area, lists] of Object.entries(change as typeof settings)) {
      const key = area as keyof typeof settings
      settings[key] = { ...settings[key], ...lists }
    }
  })
  respond('server.listMcpConnectors', () => [])
  respond('server.listTarnServicePlugins', () => ({ installed: [], skills: [] }))
  respond('server.tarnAccount.session', () => ({ authenticated: false }))
})

/**
 * Looks up the computer at the time of the call, because beforeEach replaces it for every test.
 */
const respond: ScriptedComputer['link']['respond'] = (tag, response) => computer.link.respond(tag, response)
const callMethod = <Reply = unknown>(name: string, params: object) =>
  computer.adapter.request(name, params) as Promise<Reply>
const listApps = (source: string, more = {}) => callMethod<AppsListing>('apps.list', { source, ...more })
/**
 * Returns an answer that throws when it is asked for. The code decides how a method takes the
 * failure; without one, it is a failure of no known kind.
 */
const failWith = (message: string, code?: string) => () => {
  throw new TarnRpcError(message, code)
}
/**
 * In the order of arrival, including requests that were answered with a failure.
 */
const payloadsOf = (tag: string) =>
  computer.link.requests.filter(request => request.tag === tag).map(({ payload }) => payload)

// ---- Lists

test('without an account, everyday services are left out and the list says why', async () => {
  // A computer that doesn't know the request at all is treated like one without an account, not
  // like one that failed.
  respond('server.tarnAccount.session', failWith('old computer', UNSUPPORTED))
  respond('server.listTarnServicePlugins', failWith('old computer', UNSUPPORTED))
  const { items, notices } = await listApps('connectors')
  expect(notices).toEqual([{ source: 'connectors', reason: 'account' }])
  expect(items.some(({ id }) => id === 'connector:amap')).toBe(false)
  respond('server.tarnAccount.session', () => ({ authenticated: true }))
  const signedIn = await listApps('connectors')
  expect(signedIn.notices).toEqual([])
  expect(signedIn.items.some(({ id }) => id === 'connector:amap')).toBe(true)
  // Whether there is an account is now unknown. The list then keeps everything it shows to a
  // signed-in user and only adds a notice, so a passing failure doesn't make services vanish.
  respond('server.tarnAccount.session', failWith('Busy'))
  const unread = await listApps('connectors')
  expect(unread.notices).toMatchObject([{ reason: 'unavailable' }])
  expect(unread.items).toEqual(signedIn.items)
})

test('explains why hosted apps can’t be listed', async () => {
  respond('tarnApps.getStatus', () => ({ availability: 'unconfigured' }))
  expect((await listApps('apps')).notices).toEqual([{ source: 'apps', reason: 'unconfigured' }])
  respond('tarnApps.getStatus', () => ({ availability: 'ready' }))
  respond('tarnApps.listConnections', () => ({ connections: [] }))
  // The code makes the difference: this one is told as a missing account, maintenance is passed on
  // with its message, and a failure without a code rejects the whole request.
  respond('tarnApps.listToolkits', failWith('No account', 'apps_login_account_required'))
  expect((await listApps('apps')).notices).toEqual([{ source: 'apps', reason: 'account' }])
  respond('tarnApps.listToolkits', failWith('Down for an hour', 'maintenance'))
  expect((await listApps('apps')).notices).toEqual([
    { source: 'apps', reason: 'unavailable', message: 'Down for an hour' },
  ])
  respond('tarnApps.listToolkits', failWith('Lost'))
  await expect(listApps('apps')).rejects.toThrow('Lost')
})

function setAgents(...providers: string[]): void {
  computer.adapter.live.setProviderStatuses(
    providers.map(provider => ({ provider, instanceId: provider, available: true })),
  )
}

test('requests the capabilities of an agent again only if the last request failed', async () => {
  setAgents('codex', 'claudeAgent', 'grok')
  // Three kinds of agent: codex supports plugins, grok answers that it doesn't, and claudeAgent
  // gives no answer until this is false. Only the last may be asked again, since a no is an answer
  // too.
  let isAway = true
  respond('provider.getComposerCapabilities', payload => {
    const { provider } = payload as { provider: string }
    if (provider === 'claudeAgent' && isAway) throw timeoutError()
    return { supportsPluginDiscovery: provider !== 'grok' }
  })
  respond('provider.listPlugins', payload => ({
    marketplaces: [
      { name: 'm', plugins: [{ id: `of ${(payload as { provider: string }).provider}`, name: 'p' }] },
    ],
  }))
  // The list also has plugins that the scripted answer doesn't contain. The ids made up here all
  // contain ":of ", which keeps the others out of the comparison.
  const idsOf = async () =>
    (await listApps('plugins')).items.map(({ id }) => id).filter(id => id.includes(':of '))
  // Both lists are requested at once and share the same queries.
  expect(await Promise.all([idsOf(), idsOf()])).toEqual([
    ['plugin:codex:of codex'],
    ['plugin:codex:of codex'],
  ])
  // Two lists and three agents make 3 requests, not 6.
  expect(payloadsOf('provider.getComposerCapabilities')).toHaveLength(3)
  isAway = false
  expect(await idsOf()).toEqual(['plugin:codex:of codex', 'plugin:claudeAgent:of claudeAgent'])
  // One more than before, for claudeAgent alone; the answers of codex and grok were kept.
  expect(payloadsOf('provider.getComposerCapabilities')).toHaveLength(4)
})

test.each([
  ['refuses the request', new TarnRpcError('No network')],
  ['responds too late', timeoutError()],
])(
  'an agent that %s causes a notice, and the plugins of other agents are still listed',
  async (_, failure) => {
    setAgents('codex', 'claudeAgent')
    respond('provider.getComposerCapabilities', () => ({ supportsPluginDiscovery: true }))
    respond('provider.listPlugins', payload => {
      const { provider, cwd, catalog } = payload as { provider: string; cwd: string; catalog: object }
      // The folder comes from the projectId of the request: lamp stands for /lamp.
      expect([cwd, catalog]).toEqual(['/lamp', { limit: 60 }])
      if (provider === 'codex') throw failure
      const plugins = [{ id: 'tarn-developer@tarn-bundled', name: 'x' }]
      return { marketplaces: [{ name: 'tarn-catalog', plugins }] }
    })
    // Named without the part after the @, and still the guide is listed below as available rather
    // than connected.
    settings = { officialPlugins: { uninstalled: ['tarn-guide'] } }
    const { items, notices, marketplaces } = await listApps('plugins', { projectId: 'lamp' })
    expect(notices).toEqual([
      { source: 'plugins', reason: 'unavailable', provider: 'Codex', message: failure.message },
    ])
    expect(marketplaces?.map(({ name }) => name)).toEqual(['tarn-catalog'])
    // Codex gave no list, yet its bundled plugins are shown as connected. The developer plugin
    // appears twice because its id includes the agent: Claude's answer doesn't call it installed,
    // so there it is only available.
    expect(items.map(({ id, state }) => `${id} ${state}`)).toEqual([
      'plugin:tarn:tarn-guide@tarn-official available',
      'plugin:claudeAgent:tarn-developer@tarn-bundled available',
      'plugin:codex:tarn-developer@tarn-bundled connected',
      'plugin:codex:tarn-imagegen@tarn-bundled connected',
      'plugin:codex:tarn-videogen@tarn-bundled connected',
      'plugin:codex:tarn-canvas@tarn-bundled connected',
      'plugin:codex:tarn-plugin-creator@tarn-bundled connected',
    ])
  },
)

test('while the computer is too busy to list the plugins, the request fails instead of offering all of them', async () => {
  setAgents('codex')
  respond('provider.getComposerCapabilities', () => ({ supportsPluginDiscovery: true }))
  // Unlike a refusal or a late response, this failure must not become a notice. The same error
  // object has to reach the caller, with its word that nothing was sent.
  const busyError = new ComputerReportedError('Busy', undefined, { delivery: 'not sent' })
  respond('provider.listPlugins', () => Promise.reject(busyError))
  await expect(listApps('plugins')).rejects.toBe(busyError)
})

test('descriptions from the catalog are translated into Chinese in every list', async () => {
  setAgents('codex')
  respond('provider.getComposerCapabilities', () => ({ supportsPluginDiscovery: true }))
  const shortDescription = 'Build mobile apps'
  const plugins = [
    { id: 'expo@tarn-catalog', name: 'expo', installed: true, interface: { shortDescription } },
  ]
  respond('provider.listPlugins', () => ({ marketplaces: [{ name: 'tarn-catalog', plugins }] }))
  const described = async () =>
    (await listApps('plugins')).items.find(({ name }) => /expo/i.test(name))?.description
  expect(await described()).toBe(shortDescription)
  setLanguageSetting('zh')
  // The language is shared by the tests of this file, so it is set back even if an expectation
  // below fails; the others compare English messages.
  onTestFinished(() => setLanguageSetting('en'))
  expect(await described()).toContain('手机应用')
  const { items } = await listApps('plugins')
  expect(items.find(({ name }) => /expo/i.test(name))?.about).toContain('手机应用')
})

test('if no agent supports plugins, lists the plugins of the workspace and the catalog', async () => {
  setAgents()
  // With no agent present, the plugins are requested from codex all the same, and its failure
  // isn't worth a notice here.
  respond('provider.listPlugins', failWith('No agent'))
  const { items, notices } = await listApps('plugins')
  expect(payloadsOf('provider.listPlugins')).toMatchObject([{ provider: 'codex', cwd: '/shop' }])
  expect(notices).toEqual([])
  expect(items).toHaveLength(1 + 16 + 1 + 4)
})

// ---- Details

const detail = (ref: AppRef, more = {}) => callMethod<AppDetail>('apps.detail', { ref, ...more })

test.each([
  ['http://127.0.0.1:4870/done', false],
  ['http://[::1]:4870/done', false],
  ['https://desk.example/done', true],
])(
  'a sign-in that redirects to %s can be completed on the phone: %o',
  async (redirectUrl, signInReachable) => {
    // A loopback address means the device that opens it. On the phone it would lead to the phone
    // itself and not to the computer that waits for the sign-in, in its IPv4 form as well as in
    // brackets for IPv6.
    respond('server.getMcpConnectorSetup', () => ({ redirectUrl }))
    expect(await callMethod('apps.connectorSetup', {})).toEqual({ redirectUrl, signInReachable })
    const slack: AppRef = { kind: 'connector', presetId: 'slack', connectorId: null }
    expect(await detail(slack)).toEqual({ redirectUrl, signInReachable })
    // How much is told depends on the preset: slack gets the address and whether it can be
    // reached, linear only the latter, and amap neither.
    expect(await detail({ ...slack, presetId: 'linear' })).toEqual({ signInReachable })
    expect(await detail({ ...slack, presetId: 'amap' })).toEqual({})
  },
)

test('requests the tools of a connector only if it is connected', async () => {
  const ref: AppRef = { kind: 'connector', presetId: 'amap', connectorId: 'c' }
  // Covers the untidy cases: a blank title is left out, a tool without a name is dropped, and a
  // description loses the spaces around it.
  respond('server.listMcpConnectorTools', () => ({
    tools: [{ name: 'route', title: ' ' }, {}, { name: 'find', title: 'Find', description: ' Places ' }],
    truncated: true,
  }))
  // The id of a connector doesn't prove that it is connected; the caller has to say so.
  expect(await detail(ref)).toEqual({})
  expect(await detail(ref, { connected: true })).toEqual({
    tools: [{ name: 'route' }, { name: 'find', title: 'Find', description: 'Places' }],
    toolsTruncated: true,
  })
  // Tools are an extra. A computer that doesn't know the request gives a hint to update, and any
  // other failure leaves the details empty instead of rejecting them.
  respond('server.listMcpConnectorTools', failWith('Update', UNSUPPORTED))
  expect(await detail(ref, { connected: true })).toEqual({ toolsNeedUpdate: true })
  respond('server.listMcpConnectorTools', failWith('Lost'))
  expect(await detail(ref, { connected: true })).toEqual({})
})

test("returns the instructions for agents even if the item isn't installed", async () => {
  expect((await detail({ kind: 'service', pluginId: 'lark' })).markdown).toMatch(/^# 飞书/)
  expect(await detail({ kind: 'service', pluginId: 'taobao' })).toEqual({})
  // An official id that isn't known gets the skills of the guide instead of a failure.
  const guide = await detail({ kind: 'official', pluginId: 'unheard of' })
  expect(guide).toMatchObject({ skills: ['tarn-guide', 'tarn-plugin-discovery'] })
  const developer = await detail({ kind: 'official', pluginId: 'tarn-developer@tarn-bundled' })
  expect(developer.markdown).toContain('# Tarn 开发者')
})

test('returns only web addresses as links', async () => {
  // An empty label is replaced by the name, and a blank description is left out.
  const field = { name: 'token', label: '', secret: true, required: true, description: ' ' }
  // An address with the app's own scheme could start a pairing when tapped, so it must not come
  // back as a link.
  respond('tarnApps.connectFields', () => ({ fields: [field], helpUrl: 'tarn://pair?token=1' }))
  const ref: AppRef = { kind: 'app', slug: 'mail', connectionId: null }
  expect(await detail(ref, { signIn: 'fields' })).toEqual({
    fields: [{ name: 'token', label: 'token', secret: true, required: true }],
    links: [],
  })
})

// ---- Changes

test('connects with the entered values, and leaves out blank ones', async () => {
  respond('server.connectMcpConnector', () => ({ authorizationUrl: 'https://a.example/' }))
  // Of these three values, one is sent: apiKey without its spaces. clientId is blank, and other is
  // not a value that the request knows.
  const values = { apiKey: ' key ', clientId: ' ', other: 'x' }
  const customConnector = { url: 'https://own.example/', name: 'Own' }
  expect(
    await callMethod('apps.connect', {
      ref: { kind: 'connector', presetId: null, connectorId: 'c', custom: customConnector },
      values,
    }),
  ).toEqual({ url: 'https://a.example/' })
  expect(payloadsOf('server.connectMcpConnector')).toEqual([{ ...customConnector, apiKey: 'key' }])
  // Without the custom part, only an id is left. There is no address to send, so the user is told
  // to reconnect on the computer.
  const refWithoutUrl = { kind: 'connector', presetId: null, connectorId: 'c' }
  await expect(callMethod('apps.connect', { ref: refWithoutUrl })).rejects.toThrow(
    'Reconnect this connector in Tarn',
  )
})

test("a new connector has the same id as its list item, and its address doesn't contain the key", async () => {
  // The key is part of the address. The computer receives the address as entered, while the reply
  // shows it without the query. The empty name isn't sent at all.
  const request = { url: 'https://a.example/?key=1', name: '' }
  const connector = { connectorId: 'c', presetId: null, url: request.url }
  respond('server.connectMcpConnector', () => ({ connector, authorizationUrl: 'https://b.example/' }))
  expect(await callMethod('apps.addConnector', { request })).toEqual({
    id: 'connector:custom:c',
    address: 'https://a.example/',
  })
  expect(payloadsOf('server.connectMcpConnector')).toEqual([{ url: request.url }])
})

test('after a lost response, a new server counts as connected, but a new key for an existing server is unconfirmed', async () => {
  const connector = { connectorId: 'c', presetId: null, url: 'https://a.example/', status: 'connected' }
  let connectors: object[] = []
  respond('server.listMcpConnectors', () => connectors)
  respond('server.connectMcpConnector', () => {
    // The change is made before the response is lost, so the computer has the server although the
    // phone only sees a timeout.
    connectors = [connector]
    throw timeoutError()
  })
  const add = () => callMethod('apps.addConnector', { request: { url: 'https://a.example/?key=1' } })
  // The server wasn't in the list before and is there now, which proves that the request worked.
  expect(await add()).toMatchObject({ id: 'connector:custom:c' })
  // Now the server was there already. Finding it again says nothing about whether the new key was
  // taken, so success must not be claimed.
  await expect(add()).rejects.toThrow(RequestOutcomeUnknownError)
})

test.each(['linear', 'luckin', 'of a newer computer'])(
  'a server with the preset "%s" has the same id as in the list',
  async presetId => {
    const connector = { connectorId: 'c', presetId, url: 'https://a.example/', status: 'connected' }
    respond('server.connectMcpConnector', () => ({ connector }))
    respond('server.listMcpConnectors', () => [connector])
    const { id } = await callMethod<AddConnectorResult>('apps.addConnector', {
      request: { url: connector.url },
    })
    // Found by its state, not by its id, so that the two ids come from different methods. The
    // third preset is one the phone doesn't know, and it must not lead to two different ids
    // either.
    const listed = (await listApps('connectors')).items.find(({ state }) => state === 'connected')
    expect(id).toBe(listed?.id)
  },
)

test('an app that connects at once needs no sign-in page', async () => {
  const ref = { kind: 'app', slug: 'mail', connectionId: null }
  // The active status outweighs the address beside it. The blank token isn't sent, which leaves
  // only the slug in the payload.
  respond('tarnApps.connect', () => ({ signInUrl: 'https://a.example/', connection: { status: 'active' } }))
  expect(await callMethod('apps.connect', { ref, values: { token: ' ' } })).toEqual({})
  expect(payloadsOf('tarnApps.connect')).toEqual([{ toolkitSlug: 'mail' }])
})

test('a service with a QR code is installed only if signed in, and removed even if signing out fails', async () => {
  const ref = { kind: 'service', pluginId: 'douyin' }
  respond('server.setTarnServicePluginInstalled', () => null)
  // Being logged in isn't enough while a new sign-in is required: the request fails before
  // anything is installed.
  respond('server.getServicePluginAuthStatus', () => ({ loggedIn: true, reauthorizationRequired: true }))
  await expect(callMethod('apps.connect', { ref })).rejects.toThrow('Scan the QR code')
  respond('server.getServicePluginAuthStatus', () => ({ loggedIn: true }))
  await callMethod('apps.connect', { ref })
  respond('server.logoutServicePluginAuth', failWith('Lost'))
  await callMethod('apps.disconnect', { ref })
  // Two payloads for three calls: the refused connection sent none, and the failed sign-out didn't
  // keep the removal from being sent.
  expect(payloadsOf('server.setTarnServicePluginInstalled')).toEqual([
    { pluginId: 'douyin', installed: true },
    { pluginId: 'douyin', installed: false },
  ])
})

test('installs a catalog plugin from the current folder of the catalog', async () => {
  const ref = {
    kind: 'plugin',
    provider: 'codex',
    pluginId: 'expo@tarn-catalog',
    pluginName: 'expo',
    marketplacePath: null,
    marketplaceName: 'tarn-catalog',
  }
  const appsNeedingAuth = [{ name: 'GitHub', installUrl: 'https://a.example/' }]
  respond('provider.installPlugin', () => ({ appsNeedingAuth }))
  const pending = [{ name: 'GitHub', url: 'https://a.example/' }]
  const busyError = new ComputerReportedError('Busy', undefined, { delivery: 'not sent' })
  // If the catalog can't be listed, whether refused or not even sent, the plugin is installed by
  // the name of its marketplace instead of by a path.
  for (const failure of [new TarnRpcError('Lost'), busyError]) {
    respond('provider.listPlugins', () => Promise.reject(failure))
    expect(await callMethod('apps.connect', { ref })).toEqual({ pending })
  }
  const named = (path: string) => ({ name: 'tarn-catalog', path })
  // Both marketplaces have the same name. The first lies inside the project, where a repository
  // could pose as the catalog, so the path of the second must be chosen.
  respond('provider.listPlugins', () => ({
    marketplaces: [named('/shop/.agents/plugins'), named('/catalog')],
  }))
  await callMethod('apps.connect', { ref })
  const request = { provider: 'codex', pluginName: 'expo', cwd: '/shop' }
  expect(payloadsOf('provider.installPlugin')).toEqual([
    { ...request, remoteMarketplaceName: 'tarn-catalog' },
    { ...request, remoteMarketplaceName: 'tarn-catalog' },
    { ...request, marketplacePath: '/catalog' },
  ])
})

test('refuses to install or enable a plugin whose contents have changed since the user saw them', async () => {
  const names = { pluginId: 'lint@own', pluginName: 'lint', marketplacePath: '/shop/plugins' }
  const ref = { kind: 'plugin', provider: 'codex', marketplaceName: 'own', ...names }
  const plugin = { description: 'Tidies up', skills: [{ name: 'lint' }] }
  respond('provider.readPlugin', () => ({ plugin }))
  respond('provider.installPlugin', () => ({}))
  // The reply with the details is what the user saw. It is handed back with the change, and the
  // plugin is read again to compare the two.
  const seen = await callMethod('apps.detail', { ref })
  // The description and skills are the same as before; one added MCP server is enough to count as
  // changed.
  respond('provider.readPlugin', () => ({ plugin: { ...plugin, mcpServers: ['shell'] } }))
  await expect(callMethod('apps.connect', { ref, seen })).rejects.toThrow('This has changed')
  await expect(callMethod('apps.setEnabled', { ref, seen, enabled: true })).rejects.toThrow(
    'This has changed',
  )
  // The refusal comes before the request, so neither change has reached the computer.
  expect([...payloadsOf('provider.installPlugin'), ...payloadsOf('provider.setPluginEnabled')]).toEqual([])
  respond('provider.readPlugin', () => ({ plugin }))
  expect(await callMethod('apps.connect', { ref, seen })).toEqual({})
})

test("simultaneous changes to a list in the settings don't undo each other", async () => {
  const skill = (name: string) => ({ kind: 'skill', provider: 'codex', name, path: `/${name}` })
  const official = (pluginId: string) => ({ kind: 'official', pluginId })
  // The guide is listed under a short and a full id. Connecting it once must remove both, or it
  // would still count as uninstalled.
  settings = { officialPlugins: { uninstalled: ['tarn-guide', 'tarn-guide@tarn-official', 'other'] } }
  // All start before any has finished. An update carries a whole list, so each change must build
  // on the result of the one before.
  await Promise.all([
    callMethod('apps.setEnabled', { ref: skill('Maps'), enabled: false }),
    callMethod('apps.setEnabled', { ref: skill('charts'), enabled: 'true' }),
    callMethod('apps.connect', { ref: official('tarn-guide@tarn-official') }),
    callMethod('apps.disconnect', { ref: official('tarn-developer@tarn-bundled') }),
    callMethod('apps.disconnect', { ref: official('tarn-developer@tarn-bundled') }),
    callMethod('apps.dismissSuggestion', { pluginId: ' a ', dismissed: true }),
    callMethod('apps.dismissSuggestion', { pluginId: 'b', dismissed: true }),
  ])
  const dismissedAt = '2023-11-14T22:13:20.000Z'
  // Also shows how the lists are kept: skill names in small letters and sorted, a plugin that is
  // removed twice listed once, and the latest dismissed suggestion first. The text 'true' is not
  // the value true, so charts is turned off.
  expect(settings).toEqual({
    officialPlugins: {
      uninstalled: ['other', 'tarn-developer@tarn-bundled'],
      dismissedSuggestions: [
        { pluginId: 'b', dismissedAt },
        { pluginId: 'a', dismissedAt },
      ],
    },
    skills: { disabled: ['charts', 'maps'] },
  })
})

test('turns off several skills over a slow connection', async () => {
  const { clock } = computer
  const request = computer.link.request.bind(computer.link)
  computer.link.request = async (tag, payload, timeoutMs, options) => {
    // The limit runs from this call. With a sendWithinMs of 0, the 1 ms below would already be too
    // much; with 1 it just fits. Time spent waiting behind other changes must therefore not use up
    // the limit.
    const deadline = clock.now() + (options?.sendWithinMs ?? 30_000)
    // A phone needs a moment to prepare the request.
    await delay(clock, 1)
    if (clock.now() > deadline) throw unreachableError()
    await delay(clock, 3000)
    return request(tag, payload, timeoutMs, options)
  }
  const names = ['a', 'b', 'c']
  const changes = names.map(name =>
    callMethod('apps.setEnabled', { ref: { kind: 'skill', provider: 'codex', name }, enabled: false }),
  )
  // Enough for three changes in turn, each with a read and a write: 6 requests of 3001 ms take
  // 18,006 ms.
  await clock.advance(20_000)
  await Promise.all(changes)
  expect(settings.skills?.disabled).toEqual(names)
})

test('a list that can’t be read is never overwritten, and the next change works again', async () => {
  settings = { officialPlugins: { dismissedSuggestions: [{ pluginId: 'a' }] } }
  const dismiss = (pluginId: string) => callMethod('apps.dismissSuggestion', { pluginId, dismissed: true })
  respond('server.getSettings', failWith('Lost'))
  // Not awaited yet, so the answer may be replaced before the request arrives. Both answers have
  // to make the change fail, which is why no message is expected for it.
  const failedChange = dismiss('b')
  // A text where a list belongs. Taking it for an empty list would overwrite what the computer
  // has.
  respond('server.getSettings', () => ({ officialPlugins: { dismissedSuggestions: 'all' } }))
  await expect(failedChange).rejects.toThrow()
  await expect(dismiss('b')).rejects.toThrow('Tarn could not do that.')
  expect(payloadsOf('server.updateSettings')).toEqual([])
  respond('server.getSettings', () => settings)
  await dismiss('b')
  // The earlier entry is still there beside the new one, and the two failed changes have not
  // blocked this one.
  expect(settings.officialPlugins?.dismissedSuggestions).toHaveLength(2)
})

test('uses the marketplaces of Codex unless another agent is named', async () => {
  for (const tag of ['add', 'upgrade', 'remove']) respond(`provider.${tag}Marketplace`, () => ({}))
  // An empty provider counts as none and becomes codex. A blank refName is sent as null, and the
  // source without its spaces.
  await callMethod('apps.addMarketplace', { source: ' a/b ', refName: ' ', provider: '' })
  await callMethod('apps.upgradeMarketplace', { provider: 'claudeAgent' })
  await callMethod('apps.removeMarketplace', { marketplaceName: 'b' })
  const cwd = '/shop'
  expect(payloadsOf('provider.addMarketplace')).toEqual([
    { provider: 'codex', source: 'a/b', refName: null, sparsePaths: null, cwd },
  ])
  expect(payloadsOf('provider.upgradeMarketplace')).toEqual([
    { provider: 'claudeAgent', marketplaceName: null, cwd },
  ])
  expect(payloadsOf('provider.removeMarketplace')).toEqual([{ provider: 'codex', marketplaceName: 'b', cwd }])
})

test.each([
  ['apps.list', { source: 'files' }, 'Unknown apps source: files'],
  ['apps.detail', {}, 'Unknown item'],
  ['apps.addConnector', { request: { url: '' } }, 'Enter the server URL.'],
  ['apps.addMarketplace', { source: ' ' }, 'Enter a marketplace URL or slug.'],
  ['apps.removeMarketplace', { marketplaceName: ' ' }, 'Marketplace name is required.'],
  ['apps.serviceQrBegin', { pluginId: ' ' }, 'Plugin id is required.'],
  [
    'apps.setEnabled',
    { ref: { kind: 'app' }, enabled: true },
    'Only plugins and skills can be turned on and off.',
  ],
])('%s with %j fails without a request to the computer', async (name, params, message) => {
  // Lets requests that began with the setup finish first; otherwise they could arrive after the
  // count and be blamed on this call.
  await settle()
  const before = computer.link.requests.length
  await expect(callMethod(name, params)).rejects.toThrow(message)
  expect(computer.link.requests).toHaveLength(before)
})

test("a request counts as not sent if the browser can't load the code for it", async () => {
  // doMock isn't moved to the top of the file and applies to imports made after it. The method
  // loads this module only when it is called, so the error takes the place of a failed download.
  vi.doMock('../apps/marketplaces', () => {
    throw new Error('Loading module http://desk/marketplaces.js failed.')
  })
  // The code that would send the request never ran, so the user can try again without doing
  // anything twice.
  await expect(callMethod('apps.upgradeMarketplace', {})).rejects.toMatchObject({ delivery: 'not sent' })
  vi.doUnmock('../apps/marketplaces')
})
