import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { setLanguageSetting } from '@/i18n'
import type { AddConnectorReply, AppDetail, AppRef, AppsListing } from '../apps/records'
import { TarnRpcError, tooLate, UNSUPPORTED, Unconfirmed } from '../link/failures'
import { settle } from '../testing/manualClock'
import { ScriptedComputer } from '../testing/scriptedComputer'
import { pluginsModule } from './plugins'

let computer: ScriptedComputer
let settings: { officialPlugins?: Record<string, unknown[]>; skills?: Record<string, unknown[]> }

beforeEach(() => {
  computer = new ScriptedComputer([pluginsModule])
  computer.shows([
    { id: 'chats', title: 'Chats', workspaceRoot: '/chats', kind: 'chat', updatedAt: '' },
    { id: 'shop', title: 'Shop', workspaceRoot: '/shop', updatedAt: '' },
    { id: 'lamp', title: 'Lamp', workspaceRoot: '/lamp', updatedAt: '' },
  ])
  settings = {}
  answer('server.getSettings', () => structuredClone(settings))
  answer('server.updateSettings', change => {
    for (const [area, lists] of Object.entries(change as typeof settings)) {
      const key = area as keyof typeof settings
      settings[key] = { ...settings[key], ...lists }
    }
  })
  answer('server.listMcpConnectors', () => [])
  answer('server.listTarnServicePlugins', () => ({ installed: [], skills: [] }))
  answer('server.tarnAccount.session', () => ({ authenticated: false }))
})

const answer: ScriptedComputer['link']['answer'] = (tag, given) => computer.link.answer(tag, given)
const say = <Reply = unknown>(name: string, params: object) =>
  computer.adapter.request(name, params) as Promise<Reply>
const list = (source: string, more = {}) => say<AppsListing>('apps.list', { source, ...more })
const refuse = (message: string, code?: string) => () => {
  throw new TarnRpcError(message, code)
}
const sent = (tag: string) =>
  computer.link.requests.filter(request => request.tag === tag).map(({ payload }) => payload)

// ---- Lists

test('without an account, everyday services are left out and the list says why', async () => {
  answer('server.tarnAccount.session', refuse('old computer', UNSUPPORTED))
  answer('server.listTarnServicePlugins', refuse('old computer', UNSUPPORTED))
  const { items, notices } = await list('connectors')
  expect(notices).toEqual([{ source: 'connectors', reason: 'account' }])
  expect(items.some(({ id }) => id === 'connector:amap')).toBe(false)
  answer('server.tarnAccount.session', () => ({ authenticated: true }))
  const signedIn = await list('connectors')
  expect(signedIn.notices).toEqual([])
  expect(signedIn.items.some(({ id }) => id === 'connector:amap')).toBe(true)
  answer('server.tarnAccount.session', refuse('Busy'))
  const unread = await list('connectors')
  expect(unread.notices).toMatchObject([{ reason: 'unavailable' }])
  expect(unread.items).toEqual(signedIn.items)
})

test('hosted apps that can’t be listed say why', async () => {
  answer('tarnApps.getStatus', () => ({ availability: 'unconfigured' }))
  expect((await list('apps')).notices).toEqual([{ source: 'apps', reason: 'unconfigured' }])
  answer('tarnApps.getStatus', () => ({ availability: 'ready' }))
  answer('tarnApps.listConnections', () => ({ connections: [] }))
  answer('tarnApps.listToolkits', refuse('No account', 'apps_login_account_required'))
  expect((await list('apps')).notices).toEqual([{ source: 'apps', reason: 'account' }])
  answer('tarnApps.listToolkits', refuse('Down for an hour', 'maintenance'))
  expect((await list('apps')).notices).toEqual([
    { source: 'apps', reason: 'unavailable', message: 'Down for an hour' },
  ])
  answer('tarnApps.listToolkits', refuse('Lost'))
  await expect(list('apps')).rejects.toThrow('Lost')
})

function agents(...providers: string[]): void {
  computer.adapter.live.setProviderStatuses(
    providers.map(provider => ({ provider, instanceId: provider, available: true })),
  )
}

test('an agent that failed to answer once is asked again, and one that answered is not', async () => {
  agents('codex', 'claudeAgent', 'grok')
  let isAway = true
  answer('provider.getComposerCapabilities', payload => {
    const { provider } = payload as { provider: string }
    if (provider === 'claudeAgent' && isAway) throw tooLate()
    return { supportsPluginDiscovery: provider !== 'grok' }
  })
  answer('provider.listPlugins', payload => ({
    marketplaces: [
      { name: 'm', plugins: [{ id: `of ${(payload as { provider: string }).provider}`, name: 'p' }] },
    ],
  }))
  const idsOf = async () =>
    (await list('plugins')).items.map(({ id }) => id).filter(id => id.includes(':of '))
  // Both lists are asked for at once, and share one round of questions.
  expect(await Promise.all([idsOf(), idsOf()])).toEqual([
    ['plugin:codex:of codex'],
    ['plugin:codex:of codex'],
  ])
  expect(sent('provider.getComposerCapabilities')).toHaveLength(3)
  isAway = false
  expect(await idsOf()).toEqual(['plugin:codex:of codex', 'plugin:claudeAgent:of claudeAgent'])
  expect(sent('provider.getComposerCapabilities')).toHaveLength(4)
})

test.each([
  ['says no', new TarnRpcError('No network')],
  ['takes too long', tooLate()],
])('an agent that %s is a notice beside the plugins of the others', async (_, failure) => {
  agents('codex', 'claudeAgent')
  answer('provider.getComposerCapabilities', () => ({ supportsPluginDiscovery: true }))
  answer('provider.listPlugins', payload => {
    const { provider, cwd, catalog } = payload as { provider: string; cwd: string; catalog: object }
    expect([cwd, catalog]).toEqual(['/lamp', { limit: 60 }])
    if (provider === 'codex') throw failure
    const plugins = [{ id: 'tarn-developer@tarn-bundled', name: 'x' }]
    return { marketplaces: [{ name: 'tarn-catalog', plugins }] }
  })
  settings = { officialPlugins: { uninstalled: ['tarn-guide'] } }
  const { items, notices, marketplaces } = await list('plugins', { projectId: 'lamp' })
  expect(notices).toEqual([
    { source: 'plugins', reason: 'unavailable', provider: 'Codex', message: failure.message },
  ])
  expect(marketplaces?.map(({ name }) => name)).toEqual(['tarn-catalog'])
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
  agents('codex')
  answer('provider.getComposerCapabilities', () => ({ supportsPluginDiscovery: true }))
  const shortDescription = 'Build mobile apps'
  const plugins = [
    { id: 'expo@tarn-catalog', name: 'expo', installed: true, interface: { shortDescription } },
  ]
  answer('provider.listPlugins', () => ({ marketplaces: [{ name: 'tarn-catalog', plugins }] }))
  const described = async () =>
    (await list('plugins')).items.find(({ name }) => /expo/i.test(name))?.description
  expect(await described()).toBe(shortDescription)
  setLanguageSetting('zh')
  onTestFinished(() => setLanguageSetting('en'))
  expect(await described()).toContain('手机应用')
  const { items } = await list('plugins')
  expect(items.find(({ name }) => /expo/i.test(name))?.about).toContain('手机应用')
})

test('without any agent that knows plugins, the workspace’s own are listed, with the catalog', async () => {
  agents()
  answer('provider.listPlugins', refuse('No agent'))
  const { items, notices } = await list('plugins')
  expect(sent('provider.listPlugins')).toMatchObject([{ provider: 'codex', cwd: '/shop' }])
  expect(notices).toEqual([])
  expect(items).toHaveLength(1 + 16 + 1 + 4)
})

// ---- Details

const detail = (ref: AppRef, more = {}) => say<AppDetail>('apps.detail', { ref, ...more })

test.each([
  ['http://127.0.0.1:4870/done', false],
  ['http://[::1]:4870/done', false],
  ['https://desk.example/done', true],
])('a sign-in that ends at %s can be finished on the phone: %o', async (redirectUrl, signInReachable) => {
  answer('server.getMcpConnectorSetup', () => ({ redirectUrl }))
  expect(await say('apps.connectorSetup', {})).toEqual({ redirectUrl, signInReachable })
  const slack: AppRef = { kind: 'connector', presetId: 'slack', connectorId: null }
  expect(await detail(slack)).toEqual({ redirectUrl, signInReachable })
  expect(await detail({ ...slack, presetId: 'linear' })).toEqual({ signInReachable })
  expect(await detail({ ...slack, presetId: 'amap' })).toEqual({})
})

test('the tools of a connector are asked for once it is connected', async () => {
  const ref: AppRef = { kind: 'connector', presetId: 'amap', connectorId: 'c' }
  answer('server.listMcpConnectorTools', () => ({
    tools: [{ name: 'route', title: ' ' }, {}, { name: 'find', title: 'Find', description: ' Places ' }],
    truncated: true,
  }))
  expect(await detail(ref)).toEqual({})
  expect(await detail(ref, { connected: true })).toEqual({
    tools: [{ name: 'route' }, { name: 'find', title: 'Find', description: 'Places' }],
    toolsTruncated: true,
  })
  answer('server.listMcpConnectorTools', refuse('Update', UNSUPPORTED))
  expect(await detail(ref, { connected: true })).toEqual({ toolsNeedUpdate: true })
  answer('server.listMcpConnectorTools', refuse('Lost'))
  expect(await detail(ref, { connected: true })).toEqual({})
})

test('what agents read can be read before anything is installed', async () => {
  expect((await detail({ kind: 'service', pluginId: 'lark' })).markdown).toMatch(/^# 飞书/)
  expect(await detail({ kind: 'service', pluginId: 'taobao' })).toEqual({})
  const guide = await detail({ kind: 'official', pluginId: 'unheard of' })
  expect(guide).toMatchObject({ skills: ['tarn-guide', 'tarn-plugin-discovery'] })
  const developer = await detail({ kind: 'official', pluginId: 'tarn-developer@tarn-bundled' })
  expect(developer.markdown).toContain('# Tarn 开发者')
})

test('only web addresses become links', async () => {
  const field = { name: 'token', label: '', secret: true, required: true, description: ' ' }
  answer('tarnApps.connectFields', () => ({ fields: [field], helpUrl: 'tarn://pair?token=1' }))
  const ref: AppRef = { kind: 'app', slug: 'mail', connectionId: null }
  expect(await detail(ref, { signIn: 'fields' })).toEqual({
    fields: [{ name: 'token', label: 'token', secret: true, required: true }],
    links: [],
  })
})

// ---- Changes

test('a connector is connected with what was typed, and with nothing that was left blank', async () => {
  answer('server.connectMcpConnector', () => ({ authorizationUrl: 'https://a.example/' }))
  const values = { apiKey: ' key ', clientId: ' ', other: 'x' }
  const own = { url: 'https://own.example/', name: 'Own' }
  expect(
    await say('apps.connect', {
      ref: { kind: 'connector', presetId: null, connectorId: 'c', custom: own },
      values,
    }),
  ).toEqual({ url: 'https://a.example/' })
  expect(sent('server.connectMcpConnector')).toEqual([{ ...own, apiKey: 'key' }])
  const lost = { kind: 'connector', presetId: null, connectorId: 'c' }
  await expect(say('apps.connect', { ref: lost })).rejects.toThrow('Reconnect this connector in Tarn')
})

test('a new connector is named by its item, without the key in its address', async () => {
  const request = { url: 'https://a.example/?key=1', name: '' }
  const connector = { connectorId: 'c', presetId: null, url: request.url }
  answer('server.connectMcpConnector', () => ({ connector, authorizationUrl: 'https://b.example/' }))
  expect(await say('apps.addConnector', { request })).toEqual({
    id: 'connector:custom:c',
    address: 'https://a.example/',
  })
  expect(sent('server.connectMcpConnector')).toEqual([{ url: request.url }])
})

test('after a lost answer a server is found, but one that was connected before tells nothing of a new key', async () => {
  const connector = { connectorId: 'c', presetId: null, url: 'https://a.example/', status: 'connected' }
  let connectors: object[] = []
  answer('server.listMcpConnectors', () => connectors)
  answer('server.connectMcpConnector', () => {
    connectors = [connector]
    throw tooLate()
  })
  const add = () => say('apps.addConnector', { request: { url: 'https://a.example/?key=1' } })
  expect(await add()).toMatchObject({ id: 'connector:custom:c' })
  await expect(add()).rejects.toThrow(Unconfirmed)
})

test.each(['linear', 'luckin', 'of a newer computer'])(
  'a server that the computer knows as %s is named as the list names it',
  async presetId => {
    const connector = { connectorId: 'c', presetId, url: 'https://a.example/', status: 'connected' }
    answer('server.connectMcpConnector', () => ({ connector }))
    answer('server.listMcpConnectors', () => [connector])
    const { id } = await say<AddConnectorReply>('apps.addConnector', { request: { url: connector.url } })
    const listed = (await list('connectors')).items.find(({ state }) => state === 'connected')
    expect(id).toBe(listed?.id)
  },
)

test('an app that is connected at once needs no sign-in page', async () => {
  const ref = { kind: 'app', slug: 'mail', connectionId: null }
  answer('tarnApps.connect', () => ({ signInUrl: 'https://a.example/', connection: { status: 'active' } }))
  expect(await say('apps.connect', { ref, values: { token: ' ' } })).toEqual({})
  expect(sent('tarnApps.connect')).toEqual([{ toolkitSlug: 'mail' }])
})

test('a service with a QR code is installed only while it is signed in, and taken away in any case', async () => {
  const ref = { kind: 'service', pluginId: 'douyin' }
  answer('server.setTarnServicePluginInstalled', () => null)
  answer('server.getServicePluginAuthStatus', () => ({ loggedIn: true, reauthorizationRequired: true }))
  await expect(say('apps.connect', { ref })).rejects.toThrow('Scan the QR code')
  answer('server.getServicePluginAuthStatus', () => ({ loggedIn: true }))
  await say('apps.connect', { ref })
  answer('server.logoutServicePluginAuth', refuse('Lost'))
  await say('apps.disconnect', { ref })
  expect(sent('server.setTarnServicePluginInstalled')).toEqual([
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
  answer('provider.installPlugin', () => ({ appsNeedingAuth }))
  answer('provider.listPlugins', refuse('Lost'))
  const pending = [{ name: 'GitHub', url: 'https://a.example/' }]
  expect(await say('apps.connect', { ref })).toEqual({ pending })
  const named = (path: string) => ({ name: 'tarn-catalog', path })
  answer('provider.listPlugins', () => ({
    marketplaces: [named('/shop/.agents/plugins'), named('/catalog')],
  }))
  await say('apps.connect', { ref })
  const request = { provider: 'codex', pluginName: 'expo', cwd: '/shop' }
  expect(sent('provider.installPlugin')).toEqual([
    { ...request, remoteMarketplaceName: 'tarn-catalog' },
    { ...request, marketplacePath: '/catalog' },
  ])
})

test('a plugin that brings something else than its page said is neither installed nor turned on', async () => {
  const names = { pluginId: 'lint@own', pluginName: 'lint', marketplacePath: '/shop/plugins' }
  const ref = { kind: 'plugin', provider: 'codex', marketplaceName: 'own', ...names }
  const plugin = { description: 'Tidies up', skills: [{ name: 'lint' }] }
  answer('provider.readPlugin', () => ({ plugin }))
  answer('provider.installPlugin', () => ({}))
  const seen = await say('apps.detail', { ref })
  answer('provider.readPlugin', () => ({ plugin: { ...plugin, mcpServers: ['shell'] } }))
  await expect(say('apps.connect', { ref, seen })).rejects.toThrow('This has changed')
  await expect(say('apps.setEnabled', { ref, seen, enabled: true })).rejects.toThrow('This has changed')
  expect([...sent('provider.installPlugin'), ...sent('provider.setPluginEnabled')]).toEqual([])
  answer('provider.readPlugin', () => ({ plugin }))
  expect(await say('apps.connect', { ref, seen })).toEqual({})
})

test('changes of one list of the settings never undo each other', async () => {
  const skill = (name: string) => ({ kind: 'skill', provider: 'codex', name, path: `/${name}` })
  const official = (pluginId: string) => ({ kind: 'official', pluginId })
  settings = { officialPlugins: { uninstalled: ['tarn-guide', 'tarn-guide@tarn-official', 'other'] } }
  await Promise.all([
    say('apps.setEnabled', { ref: skill('Maps'), enabled: false }),
    say('apps.setEnabled', { ref: skill('charts'), enabled: 'true' }),
    say('apps.connect', { ref: official('tarn-guide@tarn-official') }),
    say('apps.disconnect', { ref: official('tarn-developer@tarn-bundled') }),
    say('apps.disconnect', { ref: official('tarn-developer@tarn-bundled') }),
    say('apps.dismissSuggestion', { pluginId: ' a ', dismissed: true }),
    say('apps.dismissSuggestion', { pluginId: 'b', dismissed: true }),
  ])
  const dismissedAt = '2023-11-14T22:13:20.000Z'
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
  const dismiss = (pluginId: string) => say('apps.dismissSuggestion', { pluginId, dismissed: true })
  answer('server.getSettings', refuse('Lost'))
  const lost = dismiss('b')
  answer('server.getSettings', () => ({ officialPlugins: { dismissedSuggestions: 'all' } }))
  await expect(lost).rejects.toThrow()
  await expect(dismiss('b')).rejects.toThrow('Tarn could not do that.')
  expect(sent('server.updateSettings')).toEqual([])
  answer('server.getSettings', () => settings)
  await dismiss('b')
  expect(settings.officialPlugins?.dismissedSuggestions).toHaveLength(2)
})

test('marketplaces are those of Codex unless another agent is named', async () => {
  for (const tag of ['add', 'upgrade', 'remove']) answer(`provider.${tag}Marketplace`, () => ({}))
  await say('apps.addMarketplace', { source: ' a/b ', refName: ' ', provider: '' })
  await say('apps.upgradeMarketplace', { provider: 'claudeAgent' })
  await say('apps.removeMarketplace', { marketplaceName: 'b' })
  const cwd = '/shop'
  expect(sent('provider.addMarketplace')).toEqual([
    { provider: 'codex', source: 'a/b', refName: null, sparsePaths: null, cwd },
  ])
  expect(sent('provider.upgradeMarketplace')).toEqual([
    { provider: 'claudeAgent', marketplaceName: null, cwd },
  ])
  expect(sent('provider.removeMarketplace')).toEqual([{ provider: 'codex', marketplaceName: 'b', cwd }])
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
])('%s with %j asks the computer nothing', async (name, params, message) => {
  await settle()
  const before = computer.link.requests.length
  await expect(say(name, params)).rejects.toThrow(message)
  expect(computer.link.requests).toHaveLength(before)
})

test('an app whose code a browser has yet to load from a computer that is away was never asked for', async () => {
  vi.doMock('../apps/marketplaces', () => {
    throw new Error('Loading module http://desk/marketplaces.js failed.')
  })
  await expect(say('apps.upgradeMarketplace', {})).rejects.toMatchObject({ delivery: 'not sent' })
  vi.doUnmock('../apps/marketplaces')
})
