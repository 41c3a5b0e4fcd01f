/*
 * Runs the `apps.` methods by name against a scripted computer. Tests first script an answer for a
 * request tag, then call a method, and check its result, the payloads that the computer received,
 * or both. Scripting a tag again replaces its answer from then on, which is how a test plays a
 * change on the computer between two calls. Settings live in one shared object that scripted reads
 * copy and scripted updates merge into, so a test can check what is stored after several changes.
 * Computer and settings are made anew before each test.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { setLanguageSetting } from '@/i18n'
import type { AddConnectorResult, AppDetail, AppRef, AppsListing } from '../apps/records'
import { TarnRpcError, timeoutError, UNSUPPORTED, UnconfirmedRequestError } from '../link/failures'
import { settle } from '../testing/manualClock'
import { ScriptedComputer } from '../testing/scriptedComputer'
import { pluginsModule } from './plugins'

let computer: ScriptedComputer
/**
 * Stored settings of the scripted computer: areas that hold lists by name. The scripted answers
 * read this variable at the time of a request, so a test may assign a whole new object after the
 * setup.
 */
let settings: { officialPlugins?: Record<string, unknown[]>; skills?: Record<string, unknown[]> }

beforeEach(() => {
  computer = new ScriptedComputer([pluginsModule])
  // The chat comes first in the list, yet requests without a `projectId` are expected to carry
  // `/shop`: the default workspace is the first one that isn't a chat.
  computer.setLists([
    { id: 'chats', title: 'Chats', workspaceRoot: '/chats', kind: 'chat', updatedAt: '' },
    { id: 'shop', title: 'Shop', workspaceRoot: '/shop', updatedAt: '' },
    { id: 'lamp', title: 'Lamp', workspaceRoot: '/lamp', updatedAt: '' },
  ])
  settings = {}
  // Hands out a copy, so a method that edits what it has read changes nothing here until it sends
  // an update.
  respond('server.getSettings', () => structuredClone(settings))
  // Merges by area and list: a list in the change replaces the stored one, and the other lists of
  // its area stay. A change with just `uninstalled` keeps `dismissedSuggestions`. A method
  // therefore has to send a list whole, and two changes based on the same read would lose one of
  // them.
  respond('server.updateSettings', change => {
    for (const [area, lists] of Object.entries(change as typeof settings)) {
      const key = area as keyof typeof settings
      // Spreading an area that isn't stored yet adds nothing, so the first change of an area
      // creates it.
      settings[key] = { ...settings[key], ...lists }
    }
  })
  // Defaults of a computer with no connectors, no service plugins and no signed-in account. Tests
  // override the ones that matter to them.
  respond('server.listMcpConnectors', () => [])
  respond('server.listTarnServicePlugins', () => ({ installed: [], skills: [] }))
  respond('server.tarnAccount.session', () => ({ authenticated: false }))
})

/**
 * Looks up `computer` at each call. A reference to the method taken here would fail, because the
 * computer doesn't exist until `beforeEach` runs.
 */
const respond: ScriptedComputer['link']['respond'] = (tag, given) => computer.link.respond(tag, given)
/**
 * Parameters are a plain object, so tests can pass values that the methods' types forbid, such as
 * `enabled: 'true'`. `Reply` is a cast and checks nothing.
 */
const callMethod = <Reply = unknown>(name: string, params: object) =>
  computer.adapter.request(name, params) as Promise<Reply>
const listApps = (source: string, more = {}) => callMethod<AppsListing>('apps.list', { source, ...more })
/**
 * Returns a function, so the error is thrown when a request is answered and not while the test is
 * being set up.
 */
const failWith = (message: string, code?: string) => () => {
  throw new TarnRpcError(message, code)
}
/**
 * Payloads stay in the order of the requests, and include those sent earlier in the same test.
 */
const payloadsOf = (tag: string) =>
  computer.link.requests.filter(request => request.tag === tag).map(({ payload }) => payload)

// ---- Lists

test('without an account, everyday services are left out and the list says why', async () => {
  // A computer that doesn't support the account request is treated like one without an account.
  // Two requests fail here, but one notice is expected.
  respond('server.tarnAccount.session', failWith('old computer', UNSUPPORTED))
  respond('server.listTarnServicePlugins', failWith('old computer', UNSUPPORTED))
  const { items, notices } = await listApps('connectors')
  expect(notices).toEqual([{ source: 'connectors', reason: 'account' }])
  expect(items.some(({ id }) => id === 'connector:amap')).toBe(false)
  // The plugin request still fails as unsupported, so the account answer alone brings the everyday
  // services back and removes the notice.
  respond('server.tarnAccount.session', () => ({ authenticated: true }))
  const signedIn = await listApps('connectors')
  expect(signedIn.notices).toEqual([])
  expect(signedIn.items.some(({ id }) => id === 'connector:amap')).toBe(true)
  // This failure has no code, so it doesn't say whether there is an account. The services must
  // stay listed, with a notice that the state couldn't be read.
  respond('server.tarnAccount.session', failWith('Busy'))
  const unread = await listApps('connectors')
  expect(unread.notices).toMatchObject([{ reason: 'unavailable' }])
  expect(unread.items).toEqual(signedIn.items)
})

test('hosted apps that can’t be listed say why', async () => {
  respond('tarnApps.getStatus', () => ({ availability: 'unconfigured' }))
  expect((await listApps('apps')).notices).toEqual([{ source: 'apps', reason: 'unconfigured' }])
  respond('tarnApps.getStatus', () => ({ availability: 'ready' }))
  respond('tarnApps.listConnections', () => ({ connections: [] }))
  // This code means that an account is needed, so the notice has the same reason as a missing
  // account. The message is dropped, as `toEqual` shows.
  respond('tarnApps.listToolkits', failWith('No account', 'apps_login_account_required'))
  expect((await listApps('apps')).notices).toEqual([{ source: 'apps', reason: 'account' }])
  // Another code still gives a notice, now with the computer's message. The failure below has no
  // code, and rejects the whole call instead of becoming a notice.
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

test('an agent that failed to answer once is asked again, and one that answered is not', async () => {
  setAgents('codex', 'claudeAgent', 'grok')
  // Makes one agent time out in the first round. `grok` answers that it has no plugin discovery,
  // which counts as an answer and mustn't be asked again.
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
  // Plugin ids in the scripted lists begin with `of `, so the filter keeps entries like
  // `plugin:codex:of codex` and drops those that the app adds itself.
  const idsOf = async () =>
    (await listApps('plugins')).items.map(({ id }) => id).filter(id => id.includes(':of '))
  // Both lists are asked for at once, and share one round of questions.
  expect(await Promise.all([idsOf(), idsOf()])).toEqual([
    ['plugin:codex:of codex'],
    ['plugin:codex:of codex'],
  ])
  // Three agents make three questions. Two lists with a round each would have made six.
  expect(payloadsOf('provider.getComposerCapabilities')).toHaveLength(3)
  isAway = false
  expect(await idsOf()).toEqual(['plugin:codex:of codex', 'plugin:claudeAgent:of claudeAgent'])
  // One more than before: just `claudeAgent`, whose question had timed out, is asked again.
  expect(payloadsOf('provider.getComposerCapabilities')).toHaveLength(4)
})

test.each([
  ['says no', new TarnRpcError('No network')],
  ['takes too long', timeoutError()],
])('an agent that %s is a notice beside the plugins of the others', async (_, failure) => {
  setAgents('codex', 'claudeAgent')
  respond('provider.getComposerCapabilities', () => ({ supportsPluginDiscovery: true }))
  respond('provider.listPlugins', payload => {
    const { provider, cwd, catalog } = payload as { provider: string; cwd: string; catalog: object }
    // `projectId: 'lamp'` must lead to that project's workspace root, in the requests to both
    // agents.
    expect([cwd, catalog]).toEqual(['/lamp', { limit: 60 }])
    if (provider === 'codex') throw failure
    const plugins = [{ id: 'tarn-developer@tarn-bundled', name: 'x' }]
    return { marketplaces: [{ name: 'tarn-catalog', plugins }] }
  })
  settings = { officialPlugins: { uninstalled: ['tarn-guide'] } }
  const { items, notices, marketplaces } = await listApps('plugins', { projectId: 'lamp' })
  expect(notices).toEqual([
    { source: 'plugins', reason: 'unavailable', provider: 'Codex', message: failure.message },
  ])
  expect(marketplaces?.map(({ name }) => name)).toEqual(['tarn-catalog'])
  // The agent is part of the id, so `tarn-developer@tarn-bundled` appears twice: available for
  // `claudeAgent`, whose answer doesn't mark it as installed, and connected for Codex. The Codex
  // entries are listed even though its request failed, so they can't depend on that answer.
  expect(items.map(({ id, state }) => `${id} ${state}`)).toEqual([
    'plugin:tarn:tarn-guide@tarn-official available',
    'plugin:claudeAgent:tarn-developer@tarn-bundled available',
    'plugin:codex:tarn-developer@tarn-bundled connected',
    'plugin:codex:tarn-imagegen@tarn-bundled connected',
    'plugin:codex:tarn-videogen@tarn-bundled connected',
    'plugin:codex:tarn-canvas@tarn-bundled connected',
    'plugin:codex:tarn-plugin-creator@tarn-bundled connected',
  ])
})

test('what the app knows of the catalog is worded in Chinese, wherever it is listed', async () => {
  setAgents('codex')
  respond('provider.getComposerCapabilities', () => ({ supportsPluginDiscovery: true }))
  const shortDescription = 'Build mobile apps'
  const plugins = [
    { id: 'expo@tarn-catalog', name: 'expo', installed: true, interface: { shortDescription } },
  ]
  // The answer stays English throughout the test, so the Chinese text has to come from the app.
  respond('provider.listPlugins', () => ({ marketplaces: [{ name: 'tarn-catalog', plugins }] }))
  const described = async () =>
    (await listApps('plugins')).items.find(({ name }) => /expo/i.test(name))?.description
  expect(await described()).toBe(shortDescription)
  setLanguageSetting('zh')
  // The language outlives a test. Resetting it here works even if an expectation below fails, so
  // later tests don't run in Chinese.
  onTestFinished(() => setLanguageSetting('en'))
  expect(await described()).toContain('手机应用')
  const { items } = await listApps('plugins')
  expect(items.find(({ name }) => /expo/i.test(name))?.about).toContain('手机应用')
})

test('without any agent that knows plugins, the workspace’s own are listed, with the catalog', async () => {
  setAgents()
  respond('provider.listPlugins', failWith('No agent'))
  const { items, notices } = await listApps('plugins')
  // `toMatchObject` also compares the length of an array, so this allows exactly one request. With
  // no agent to choose, it goes to Codex.
  expect(payloadsOf('provider.listPlugins')).toMatchObject([{ provider: 'codex', cwd: '/shop' }])
  expect(notices).toEqual([])
  // The only plugin request failed, so none of these 22 entries come from it, and the failure
  // gives no notice.
  expect(items).toHaveLength(1 + 16 + 1 + 4)
})

// ---- Details

const detail = (ref: AppRef, more = {}) => callMethod<AppDetail>('apps.detail', { ref, ...more })

// The first two are loopback addresses, in IPv4 and IPv6. On a phone they lead to the phone
// itself, so a sign-in that ends there can't reach the computer.
test.each([
  ['http://127.0.0.1:4870/done', false],
  ['http://[::1]:4870/done', false],
  ['https://desk.example/done', true],
])('a sign-in that ends at %s can be finished on the phone: %o', async (redirectUrl, signInReachable) => {
  respond('server.getMcpConnectorSetup', () => ({ redirectUrl }))
  expect(await callMethod('apps.connectorSetup', {})).toEqual({ redirectUrl, signInReachable })
  // The setup answer is the same for three presets, but the details differ: `slack` gets the
  // address and whether it is reachable, `linear` just the latter, and `amap` neither.
  const slack: AppRef = { kind: 'connector', presetId: 'slack', connectorId: null }
  expect(await detail(slack)).toEqual({ redirectUrl, signInReachable })
  expect(await detail({ ...slack, presetId: 'linear' })).toEqual({ signInReachable })
  expect(await detail({ ...slack, presetId: 'amap' })).toEqual({})
})

test('the tools of a connector are asked for once it is connected', async () => {
  const ref: AppRef = { kind: 'connector', presetId: 'amap', connectorId: 'c' }
  // Covers untidy answers: a blank title is left out, a tool without a name is dropped, and `
  // Places ` is trimmed.
  respond('server.listMcpConnectorTools', () => ({
    tools: [{ name: 'route', title: ' ' }, {}, { name: 'find', title: 'Find', description: ' Places ' }],
    truncated: true,
  }))
  // Without `connected`, the tools are left out although the computer has an answer ready.
  expect(await detail(ref)).toEqual({})
  expect(await detail(ref, { connected: true })).toEqual({
    tools: [{ name: 'route' }, { name: 'find', title: 'Find', description: 'Places' }],
    toolsTruncated: true,
  })
  // An unsupported request means that the computer needs an update, which the result says. Any
  // other failure, like the next one, just leaves the tools out, so the rest of the details can
  // still be shown.
  respond('server.listMcpConnectorTools', failWith('Update', UNSUPPORTED))
  expect(await detail(ref, { connected: true })).toEqual({ toolsNeedUpdate: true })
  respond('server.listMcpConnectorTools', failWith('Lost'))
  expect(await detail(ref, { connected: true })).toEqual({})
})

test('what agents read can be read before anything is installed', async () => {
  expect((await detail({ kind: 'service', pluginId: 'lark' })).markdown).toMatch(/^# 飞书/)
  // A service without such a text gives empty details, not an error.
  expect(await detail({ kind: 'service', pluginId: 'taobao' })).toEqual({})
  // An unknown official id isn't an error either: it gets the skills of the guide.
  const guide = await detail({ kind: 'official', pluginId: 'unheard of' })
  expect(guide).toMatchObject({ skills: ['tarn-guide', 'tarn-plugin-discovery'] })
  const developer = await detail({ kind: 'official', pluginId: 'tarn-developer@tarn-bundled' })
  expect(developer.markdown).toContain('# Tarn 开发者')
})

test('only web addresses become links', async () => {
  const field = { name: 'token', label: '', secret: true, required: true, description: ' ' }
  // The help address has an app scheme, not a web one, so `links` must end up empty. The empty
  // label is replaced by the field's name, and the blank description is left out.
  respond('tarnApps.connectFields', () => ({ fields: [field], helpUrl: 'tarn://pair?token=1' }))
  const ref: AppRef = { kind: 'app', slug: 'mail', connectionId: null }
  expect(await detail(ref, { signIn: 'fields' })).toEqual({
    fields: [{ name: 'token', label: 'token', secret: true, required: true }],
    links: [],
  })
})

// ---- Changes

test('a connector is connected with what was typed, and with nothing that was left blank', async () => {
  respond('server.connectMcpConnector', () => ({ authorizationUrl: 'https://a.example/' }))
  // One value for each rule: `apiKey` is trimmed to `key`, the blank `clientId` isn't sent, and
  // `other`, which isn't a field of a connector, isn't passed on.
  const values = { apiKey: ' key ', clientId: ' ', other: 'x' }
  const own = { url: 'https://own.example/', name: 'Own' }
  expect(
    await callMethod('apps.connect', {
      ref: { kind: 'connector', presetId: null, connectorId: 'c', custom: own },
      values,
    }),
  ).toEqual({ url: 'https://a.example/' })
  expect(payloadsOf('server.connectMcpConnector')).toEqual([{ ...own, apiKey: 'key' }])
  // With neither a preset nor `custom`, the ref has no address to connect to, so the user is told
  // to reconnect elsewhere.
  const lost = { kind: 'connector', presetId: null, connectorId: 'c' }
  await expect(callMethod('apps.connect', { ref: lost })).rejects.toThrow('Reconnect this connector in Tarn')
})

test('a new connector is named by its item, without the key in its address', async () => {
  const request = { url: 'https://a.example/?key=1', name: '' }
  // The computer repeats the address with its key. The result must drop the query, while the
  // request below still needs it. The empty name isn't sent.
  const connector = { connectorId: 'c', presetId: null, url: request.url }
  respond('server.connectMcpConnector', () => ({ connector, authorizationUrl: 'https://b.example/' }))
  expect(await callMethod('apps.addConnector', { request })).toEqual({
    id: 'connector:custom:c',
    address: 'https://a.example/',
  })
  expect(payloadsOf('server.connectMcpConnector')).toEqual([{ url: request.url }])
})

test('after a lost answer a server is found, but one that was connected before tells nothing of a new key', async () => {
  const connector = { connectorId: 'c', presetId: null, url: 'https://a.example/', status: 'connected' }
  let connectors: object[] = []
  respond('server.listMcpConnectors', () => connectors)
  // Plays a computer that does the work but whose answer is lost: the connector is stored before
  // the timeout is thrown.
  respond('server.connectMcpConnector', () => {
    connectors = [connector]
    throw timeoutError()
  })
  const add = () => callMethod('apps.addConnector', { request: { url: 'https://a.example/?key=1' } })
  // The connector wasn't listed before and is now, so the request must have worked. It is
  // recognized although its listed address lacks `?key=1`.
  expect(await add()).toMatchObject({ id: 'connector:custom:c' })
  // This time the connector was already connected, so finding it doesn't prove that the computer
  // took the new key. The result has to stay unconfirmed.
  await expect(add()).rejects.toThrow(UnconfirmedRequestError)
})

test.each(['linear', 'luckin', 'of a newer computer'])(
  'a server that the computer knows as %s is named as the list names it',
  async presetId => {
    const connector = { connectorId: 'c', presetId, url: 'https://a.example/', status: 'connected' }
    respond('server.connectMcpConnector', () => ({ connector }))
    respond('server.listMcpConnectors', () => [connector])
    const { id } = await callMethod<AddConnectorResult>('apps.addConnector', {
      request: { url: connector.url },
    })
    // Compares with the listed id instead of a fixed one, because the screen finds the new
    // connector in the list by this id. That must hold for a preset that the app doesn't know,
    // too.
    const listed = (await listApps('connectors')).items.find(({ state }) => state === 'connected')
    expect(id).toBe(listed?.id)
  },
)

test('an app that is connected at once needs no sign-in page', async () => {
  const ref = { kind: 'app', slug: 'mail', connectionId: null }
  // The answer has both a sign-in page and an active connection. The connection wins, so no `url`
  // is returned.
  respond('tarnApps.connect', () => ({ signInUrl: 'https://a.example/', connection: { status: 'active' } }))
  expect(await callMethod('apps.connect', { ref, values: { token: ' ' } })).toEqual({})
  expect(payloadsOf('tarnApps.connect')).toEqual([{ toolkitSlug: 'mail' }])
})

test('a service with a QR code is installed only while it is signed in, and taken away in any case', async () => {
  const ref = { kind: 'service', pluginId: 'douyin' }
  respond('server.setTarnServicePluginInstalled', () => null)
  // Being logged in isn't enough when the service wants a new authorization. The attempt must stop
  // before the install request, which is why the payloads below begin with the second one.
  respond('server.getServicePluginAuthStatus', () => ({ loggedIn: true, reauthorizationRequired: true }))
  await expect(callMethod('apps.connect', { ref })).rejects.toThrow('Scan the QR code')
  respond('server.getServicePluginAuthStatus', () => ({ loggedIn: true }))
  await callMethod('apps.connect', { ref })
  // A failed sign-out mustn't keep the plugin installed: the request with `installed: false`
  // follows anyway.
  respond('server.logoutServicePluginAuth', failWith('Lost'))
  await callMethod('apps.disconnect', { ref })
  expect(payloadsOf('server.setTarnServicePluginInstalled')).toEqual([
    { pluginId: 'douyin', installed: true },
    { pluginId: 'douyin', installed: false },
  ])
})

test('a plugin of the catalog is installed from where the computer has it now', async () => {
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
  // Without a list there is no path to install from, so the request falls back to the name of the
  // marketplace.
  respond('provider.listPlugins', failWith('Lost'))
  const pending = [{ name: 'GitHub', url: 'https://a.example/' }]
  expect(await callMethod('apps.connect', { ref })).toEqual({ pending })
  const named = (path: string) => ({ name: 'tarn-catalog', path })
  // Two marketplaces share the catalog's name. The one inside the workspace `/shop` must be passed
  // over for `/catalog`, or a project could put its own plugin in place of the catalog's.
  respond('provider.listPlugins', () => ({
    marketplaces: [named('/shop/.agents/plugins'), named('/catalog')],
  }))
  await callMethod('apps.connect', { ref })
  const request = { provider: 'codex', pluginName: 'expo', cwd: '/shop' }
  expect(payloadsOf('provider.installPlugin')).toEqual([
    { ...request, remoteMarketplaceName: 'tarn-catalog' },
    { ...request, marketplacePath: '/catalog' },
  ])
})

test('a plugin that brings something else than its page said is neither installed nor turned on', async () => {
  const names = { pluginId: 'lint@own', pluginName: 'lint', marketplacePath: '/shop/plugins' }
  const ref = { kind: 'plugin', provider: 'codex', marketplaceName: 'own', ...names }
  const plugin = { description: 'Tidies up', skills: [{ name: 'lint' }] }
  respond('provider.readPlugin', () => ({ plugin }))
  respond('provider.installPlugin', () => ({}))
  // Keeps the details as the user saw them. The methods below read the plugin again and compare.
  const seen = await callMethod('apps.detail', { ref })
  // The plugin now also brings an MCP server, which the page didn't mention.
  respond('provider.readPlugin', () => ({ plugin: { ...plugin, mcpServers: ['shell'] } }))
  await expect(callMethod('apps.connect', { ref, seen })).rejects.toThrow('This has changed')
  await expect(callMethod('apps.setEnabled', { ref, seen, enabled: true })).rejects.toThrow(
    'This has changed',
  )
  expect([...payloadsOf('provider.installPlugin'), ...payloadsOf('provider.setPluginEnabled')]).toEqual([])
  // With the old content back, the same call succeeds, so the refusals came from the difference
  // and not from `seen` itself.
  respond('provider.readPlugin', () => ({ plugin }))
  expect(await callMethod('apps.connect', { ref, seen })).toEqual({})
})

test('changes of one list of the settings never undo each other', async () => {
  const skill = (name: string) => ({ kind: 'skill', provider: 'codex', name, path: `/${name}` })
  const official = (pluginId: string) => ({ kind: 'official', pluginId })
  // The guide is stored under its short and its full id. Connecting it must remove both, or it
  // would still count as uninstalled.
  settings = { officialPlugins: { uninstalled: ['tarn-guide', 'tarn-guide@tarn-official', 'other'] } }
  // All changes start at once, and several concern the same list. Each has to read the settings
  // after the previous one has written them; otherwise the last write would bring back an old
  // list.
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
  // Uninstalling the same plugin twice leaves one entry, the newest dismissal comes first, plugin
  // ids are trimmed, and skill names are stored in lower case: `Maps` becomes `maps`.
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

test('a list that can’t be read is not replaced, and the next change goes on', async () => {
  settings = { officialPlugins: { dismissedSuggestions: [{ pluginId: 'a' }] } }
  const dismiss = (pluginId: string) => callMethod('apps.dismissSuggestion', { pluginId, dismissed: true })
  respond('server.getSettings', failWith('Lost'))
  const lost = dismiss('b')
  // Text where a list belongs can't be extended. Starting a new list instead would erase the
  // dismissals that are stored, so no update may be sent.
  respond('server.getSettings', () => ({ officialPlugins: { dismissedSuggestions: 'all' } }))
  await expect(lost).rejects.toThrow()
  await expect(dismiss('b')).rejects.toThrow('Tarn could not do that.')
  expect(payloadsOf('server.updateSettings')).toEqual([])
  respond('server.getSettings', () => settings)
  // Changes wait for each other, so the earlier failures mustn't block this one. It adds `b` and
  // keeps `a`.
  await dismiss('b')
  expect(settings.officialPlugins?.dismissedSuggestions).toHaveLength(2)
})

test('marketplaces are those of Codex unless another agent is named', async () => {
  for (const tag of ['add', 'upgrade', 'remove']) respond(`provider.${tag}Marketplace`, () => ({}))
  // The source is trimmed, a blank `refName` becomes `null`, and an empty provider counts as none,
  // which means Codex.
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

// Each row has a method, parameters that it must refuse, and the message. Texts of just spaces
// count as empty.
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
])('%s with %j asks the computer nothing', async (name, params, message) => {
  // Lets requests from the start of the computer finish first. One that came in after the count
  // would look as if the method had sent it.
  await settle()
  const before = computer.link.requests.length
  await expect(callMethod(name, params)).rejects.toThrow(message)
  expect(computer.link.requests).toHaveLength(before)
})

test('an app whose code a browser has yet to load from a computer that is away was never asked for', async () => {
  // Unlike `vi.mock`, `doMock` isn't hoisted and applies to imports that run later. The method
  // imports its code when it is called, so it gets this failure.
  vi.doMock('../apps/marketplaces', () => {
    throw new Error('Loading module http://desk/marketplaces.js failed.')
  })
  // The loading error is replaced by one that says that nothing was sent, so the caller knows that
  // the marketplaces are unchanged.
  await expect(callMethod('apps.upgradeMarketplace', {})).rejects.toMatchObject({ delivery: 'not sent' })
  vi.doUnmock('../apps/marketplaces')
})
