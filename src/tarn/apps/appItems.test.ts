/*
 * Checks how the computer's records about connectors, services, hosted apps, plugins and skills
 * become the items of the apps list. Records for connectors, plugins and skills first pass through
 * `readValue` with the real response shapes, so the shapes' defaults are tested along with the
 * item builders. Hosted apps and their connections are built directly as typed objects. The
 * builders are called without a computer client, and the tests change no shared state, so they can
 * run in any order.
 */
import { MCP_CONNECTOR_PRESETS } from '@tarn/shared/mcpConnectors'
import { expect, test } from 'vitest'
import type { Language } from '@/i18n'
import { readValue } from '../shapes/shapes'
import {
  type AppToolkit,
  listPluginsResponseShape,
  type McpConnectorRecord,
  mcpConnectorShape,
  skillsCatalogShape,
} from './appResponseShapes'
import type { AppItem } from './appsListingTypes'
import { connectorItems } from './connectorItems'
import { appConnection, appItems, appShelf } from './hostedAppItems'
import { tarnCatalogFallbackPluginItems, tarnOfficialDefaultAppItems } from './official/officialAppItems'
import { inferPluginOrigin, marketplaceSources, pluginItems } from './pluginItems'
import { skillItems, withSkillSwitched } from './skillItems'

/**
 * With this, a service in a list is there because the region offers it, not because it is
 * installed.
 */
const NO_SERVICES = { installed: [], skills: [] }
/**
 * Items with the same ID would collapse into one entry, so the size of the map counts distinct
 * IDs.
 */
const byId = (items: readonly AppItem[]) => new Map(items.map(item => [item.id, item]))

// ---- Connectors and services

const connector = (fields: object) =>
  readValue(mcpConnectorShape, { status: 'connected', ...fields }, 'test') as McpConnectorRecord

test('lists every preset and service in the regions where it is offered', () => {
  const global = connectorItems([], NO_SERVICES, 'global')
  // `toEqual` also fixes the order: presets without a region in their original order, then the one
  // service offered globally.
  expect(global.map(({ id }) => id)).toEqual([
    ...MCP_CONNECTOR_PRESETS.filter(({ region }) => !region).map(({ id }) => `connector:${id}`),
    'service:douyin',
  ])
  const inChina = byId(connectorItems([], NO_SERVICES, 'cn', 'zh'))
  // The total of 39 has to be updated when a preset or service is added to or removed from this
  // region.
  expect(inChina.size).toBe(24 + 15)
  expect(inChina.get('connector:luckin')).toBeUndefined()
  expect(inChina.get('service:lark')).toMatchObject({ category: 'productivity', state: 'available' })
  // Just the beginning is matched, which proves the language while leaving the rest of the wording
  // free to change.
  expect(inChina.get('service:lark')?.description).toMatch(/^用飞书/)
  expect(inChina.get('service:lark')?.requirements).toMatch(/^需要/)
})

test('lists what the computer already has in every region', () => {
  // The server name differs from the preset ID, so the assertion below shows that it comes from
  // the record and isn't derived from the preset.
  const amap = connector({ connectorId: 'c1', presetId: 'amap', serverName: 'amap_2' })
  const items = byId(connectorItems([amap], { installed: ['lark'], skills: [] }, 'global'))
  expect(items.get('connector:amap')).toMatchObject({
    state: 'connected',
    serverName: 'amap_2',
    skillName: 'amap-maps',
    signIn: 'fields',
    ref: { kind: 'connector', presetId: 'amap', connectorId: 'c1' },
  })
  // The first test shows that this service isn't listed globally by default. Here it appears
  // because it is installed.
  expect(items.get('service:lark')?.state).toBe('connected')
})

test('lists a second connector to the same service, and a connector to an unlisted service, by its URL', () => {
  // The first record with a preset's ID takes the preset's item. The second one, and the one whose
  // preset isn't offered in this region, get items named after their `connectorId`.
  const items = byId(
    connectorItems(
      [
        connector({ connectorId: 'a', presetId: 'linear' }),
        connector({ connectorId: 'b', presetId: 'linear', url: 'https://mcp.linear.app/mcp', name: 'Mine' }),
        connector({ connectorId: 'c', presetId: 'luckin', status: 'needs-auth', usesOwnOAuthApp: true }),
      ],
      NO_SERVICES,
      'global',
    ),
  )
  expect(items.get('connector:linear')?.ref).toMatchObject({ connectorId: 'a' })
  expect(items.get('connector:custom:b')).toMatchObject({
    name: 'Mine',
    address: 'https://mcp.linear.app/mcp',
  })
  // The status "needs-auth" becomes "attention", and `usesOwnOAuthApp` selects the sign-in form
  // that asks for a client ID.
  const custom = items.get('connector:custom:c')
  expect(custom).toMatchObject({ state: 'attention', signIn: 'ownApp' })
  // It could be added without a client secret, so it must be possible to reconnect it without one.
  expect(custom?.fields?.filter(({ required }) => required).map(({ name }) => name)).toEqual(['clientId'])
})

test('never shows an API key that was typed into a URL', () => {
  // The harmless `q=1` must survive, which shows that the key alone is removed and not the whole
  // query.
  const url = 'https://mcp.example.com/?q=1&api_key=secret-1'
  // Presets are listed too, but have no address, so the filter leaves the custom connector.
  const [item] = connectorItems([connector({ connectorId: 'a', url })], NO_SERVICES, 'global').filter(
    ({ address }) => address,
  )
  const { ref, ...visibleFields } = item as AppItem
  expect(visibleFields).toMatchObject({
    description: 'https://mcp.example.com/?q=1',
    icon: { host: 'example.com' },
  })
  // Searches the serialized item, so a key in a field that isn't listed above would also fail the
  // test.
  expect(JSON.stringify(visibleFields)).not.toContain('secret')
  // The ref keeps the key, because reconnecting needs it.
  expect(ref).toMatchObject({ custom: { url } })
})

// ---- Hosted apps

const toolkit = (slug: string, more: Partial<AppToolkit> = {}): AppToolkit => ({
  slug,
  name: slug,
  description: ' Mail ',
  categories: [],
  signIn: 'managed',
  ...more,
})
/**
 * The dates are text whose alphabetical order is also their order in time, which is enough to find
 * the newest.
 */
const connection = (connectionId: string, status: string, createdAt: string) => ({
  connectionId,
  toolkitSlug: 'mail',
  status,
  createdAt,
})

test('uses the active connection of an app, or else the newest one', () => {
  const old = connection('old', 'active', '2026-01')
  const newer = connection('newer', 'pending', '2026-02')
  const inactive = connection('gone', 'inactive', '2026-03')
  // The active connection is neither first in the array nor the newest, so its status must be what
  // selects it. `toBe` checks that the same object is returned.
  expect(appConnection([newer, old, inactive], 'mail')).toBe(old)
  // With no active connection left, '2026-02' beats '2026-01'.
  expect(appConnection([{ ...old, status: 'expired' }, newer], 'mail')).toBe(newer)
  // An inactive connection counts as none: the app can be connected again, and the ref has no
  // connection to disconnect. An expired one, below, needs the user's attention instead.
  expect(appItems([toolkit('mail')], [inactive])[0]).toMatchObject({
    state: 'available',
    ref: { connectionId: null },
  })
  expect(appItems([toolkit('mail')], [connection('x', 'expired', '')])[0]?.state).toBe('attention')
})

test('features the first six apps, and puts each app on the shelf of its first known category', () => {
  // Seven apps are one more than the limit, so the last one shows where featuring stops.
  const items = appItems(
    Array.from({ length: 7 }, (_, index) => toolkit(`app-${index}`)),
    [],
  )
  expect(items.map(({ featured }) => featured)).toEqual([true, true, true, true, true, true, false])
  // The unknown category is skipped instead of ending the search. The second has mixed case, a tab
  // and repeated spaces; by the rule in `AppCategoryResolver` it becomes "images-&-design".
  expect(appShelf(['Unheard of', ' Images  &\tDesign '])).toBe('creativity')
  // Plain objects inherit a property with this name, so looking up categories in one would find a
  // function here. A `Map` has no such entry.
  expect(appShelf(['constructor'])).toBe('other')
  // Neither the sign-in method nor the scheme of the logo's URL is a known one. The app is still
  // listed, but without `signIn`.
  const [item] = appItems([toolkit('a', { signIn: 'telepathy', logoUrl: 'tarn://pair' })], [])
  expect(item).toMatchObject({ icon: {}, description: 'Mail' })
  expect(item).not.toHaveProperty('signIn')
})

// ---- Plugins

const readListing = (value: object) => {
  const parsed = readValue(listPluginsResponseShape, value, 'test')
  // Stops at a fixture that the shape rejects, instead of letting it show up later as a confusing
  // mismatch. It also removes null from the type.
  if (!parsed) throw new Error('no listing')
  return parsed
}

// Rows three and four differ in the install policy: a plugin installed by default counts as
// connected even if its availability says that an admin disabled it. Row two omits `enabled`,
// which the shape reads as false, and the last row relies on the default availability.
test.each([
  [{ installed: true, enabled: true }, 'connected'],
  [{ installed: true }, 'disabled'],
  [{ installPolicy: 'INSTALLED_BY_DEFAULT', availability: 'DISABLED_BY_ADMIN' }, 'connected'],
  [{ availability: 'DISABLED_BY_ADMIN' }, 'unavailable'],
  [{ installPolicy: 'NOT_AVAILABLE' }, 'unavailable'],
  [{}, 'available'],
])('a plugin with %j is %s', (fields, state) => {
  const plugins = [{ id: 'a', name: 'a', ...fields }]
  const [item] = pluginItems('codex', 'Codex', readListing({ marketplaces: [{ name: 'm', plugins }] }))
  expect(item?.state).toBe(state)
})

test('lists a plugin once, from the first marketplace that has it', () => {
  // The ID doesn't depend on the marketplace that contains the plugin, so `a@m` occurs twice in
  // the listing below.
  const plugin = (name: string, interfaceFields = {}) => ({
    id: `${name}@m`,
    name,
    interface: interfaceFields,
  })
  const all = readListing({
    marketplaces: [
      { name: 'OpenAI-curated', path: null, plugins: [plugin('store')] },
      {
        name: 'mine',
        path: '/home/me/plugins',
        interface: { displayName: 'Mine' },
        plugins: [plugin('a', { websiteUrl: 'https://www.a.example/x', capabilities: ['Write'] })],
      },
      { name: 'codex-team', path: '/work/.tarn/plugins/x', plugins: [plugin('a'), plugin('b')] },
    ],
    featuredPluginIds: ['b@m'],
  })
  const items = pluginItems('codex', 'Codex', all)
  // For arrays, `toMatchObject` also compares the length. So this checks that the second `a@m` and
  // the plugin of the built-in marketplace are left out.
  expect(items).toMatchObject([
    {
      id: 'plugin:codex:a@m',
      origin: 'personal',
      source: 'Mine · Codex',
      icon: { host: 'a.example' },
      links: [{ label: 'website', url: 'https://www.a.example/x' }],
      keywords: ['Write'],
      featured: false,
    },
    { id: 'plugin:codex:b@m', origin: 'workspace', source: 'Codex', featured: true },
  ])
  // Sources include the built-in marketplace, although its plugin isn't among the items. The last
  // count is 2, because a plugin counts here even if an earlier marketplace already has it.
  expect(marketplaceSources('codex', 'Codex', all)).toMatchObject([
    { displayName: 'OpenAI-curated', isBuiltIn: true, pluginCount: 1, path: null },
    { displayName: 'Mine', isBuiltIn: false },
    { isBuiltIn: false, pluginCount: 2 },
  ])
})

// A marketplace without a folder is official whatever its name. Folders such as `.agents` mark the
// workspace regardless of case and slash direction, and outweigh even the name of Tarn's own
// marketplace.
test.each([
  [{ name: 'mine', path: null }, 'official'],
  // Users choose the names of the marketplaces they add, so a name alone proves nothing.
  [{ name: 'tarn-security', path: '/x' }, 'personal'],
  [{ name: 'OFFICIAL', path: '/x' }, 'personal'],
  [{ name: 'codex-a', path: 'C:\\work\\.Agents\\a' }, 'workspace'],
  [{ name: 'tarn-catalog', path: '/home/me/.cache/catalog' }, 'official'],
  [{ name: 'tarn-catalog', path: '/work/.agents/x' }, 'workspace'],
])('the plugins of the marketplace %j are %s', (marketplace, origin) => {
  // Each marketplace is alone in its list, so no other one can claim the same name. The next test
  // covers that conflict.
  expect(inferPluginOrigin(marketplace, [marketplace])).toBe(origin)
})

test('trusts neither of two folders that both use the name of Tarn’s own marketplace', () => {
  const both = ['/one', '/other'].map(path => ({ name: 'tarn-catalog', path }))
  expect(both.map(each => inferPluginOrigin(each, both))).toEqual(['personal', 'personal'])
})

test('shows the workspace’s own plugins in the language of the app', () => {
  const names = (language: Language) => tarnOfficialDefaultAppItems('codex', language).map(({ name }) => name)
  expect(names('en')).toEqual(['Image Generation', 'Video Generation', 'Tarn Canvas', 'Plugin Creator'])
  expect(names('zh')).toEqual(['生图', '生视频', 'Tarn 画布', '插件创建器'])
  const descriptions = (language: Language) =>
    tarnCatalogFallbackPluginItems('codex', 'Tarn', language).map(({ description }) => description)
  // The range covers the common Chinese characters. Joining the texts checks all of them at once.
  expect(descriptions('en').join()).not.toMatch(/[\u4e00-\u9fff]/)
  // Without this check, an empty list would pass the loop below without testing anything.
  expect(descriptions('zh')).toHaveLength(16)
  for (const description of descriptions('zh')) expect(description).toMatch(/[\u4e00-\u9fff]/)
})

// ---- Skills

test('a skill is on unless its agent or the user has turned it off', () => {
  const { skills } = readValue(
    skillsCatalogShape,
    {
      skills: [
        { name: 'Charts', path: '/a', scope: 'Claude' },
        { name: 'maps', path: '/b', scope: 'tarn', enabled: false },
        { name: 'maps', path: '/b' },
        { name: 'amap-maps', path: '/service' },
        { name: 'notes', path: '/c', scope: 'elsewhere' },
      ],
    },
    'test',
  ) ?? { skills: [] }
  // The arguments after the catalog are the skills that belong to services, the names that the
  // user turned off, and the provider to use when the scope doesn't decide it.
  const items = skillItems(skills, [{ path: '/service' }], [' charts '], 'codex')
  // The skill at `/service` is left out because a service installed it. Path `/b` is listed twice,
  // and its first entry wins. "Charts" is off because " charts " matches it without regard to case
  // or spaces.
  expect(items).toMatchObject([
    { id: 'skill:/a', state: 'disabled', source: 'Claude', ref: { provider: 'claudeAgent' } },
    { id: 'skill:/b', state: 'disabled', manualOnly: true, source: 'Tarn', ref: { provider: 'codex' } },
    { id: 'skill:/c', state: 'connected', source: 'elsewhere' },
  ])
  // `manualOnly` reflects what the agent reports. This skill was turned off by the user, so the
  // field is absent.
  expect(items[0]).not.toHaveProperty('manualOnly')
})

test('turns a skill on or off by name, ignoring case and surrounding spaces', () => {
  // The list holds the skills that are off, so `false` adds a name. The result is also lowercased,
  // sorted and freed of blank entries.
  expect(withSkillSwitched(['b', 'A', ' '], 'c', false)).toEqual(['a', 'b', 'c'])
  expect(withSkillSwitched(['b', 'A'], ' B ', true)).toEqual(['a'])
})
