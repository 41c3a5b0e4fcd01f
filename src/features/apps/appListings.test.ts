/*
 * Checks how the apps screen gets from separate lists to what it displays: merging, tab and chip
 * filters, search, shelves, and the text of a skill file that agents read. Two small builders
 * create items and listings, and most results are compared by id only, so that a case states just
 * the fields that matter to it. Apart from the language setting, which the search test switches
 * and sets to English again, the tests share no changing state.
 */
import { cpuTime } from 'kiva/testing/cpuTime'
import { beforeAll, expect, test } from 'vitest'
import { preloadChineseCatalog, setLanguageSetting } from '@/i18n'
import type { AppItem, AppKind, AppsListing } from '@/tarn/apps/appsListingTypes'
import {
  browse,
  canTurnAppOff,
  connectedCount,
  matchesSearch,
  mergeListings,
  shelfOrder,
  skillBody,
} from './appListings'

// The search test switches to Chinese and checks the result at once, without awaiting anything, so
// the translations have to be in memory before it runs.
beforeAll(preloadChineseCatalog)

/**
 * Gives an available plugin on the developer shelf. The fields are spread last, so they override
 * the defaults. Changing only the kind leaves the service `ref` in place, which doesn't matter to
 * filters that read `kind`.
 */
const item = (id: string, fields: Partial<AppItem> = {}): AppItem => ({
  id,
  kind: 'plugin',
  name: id,
  description: '',
  category: 'developer',
  featured: false,
  icon: {},
  state: 'available',
  ref: { kind: 'service', pluginId: id },
  links: [],
  ...fields,
})
const listing = (...items: AppItem[]): AppsListing => ({ items, notices: [] })
const ids = (items: readonly AppItem[]) => items.map(({ id }) => id)

test("hides a connector that isn't added yet if a hosted app has the same name", () => {
  const connector = (state: AppItem['state']) =>
    item('acme-mail', { kind: 'connector', name: 'acme-mail', state })
  // Names are compared by letters and digits only, in lower case: "Acme Mail " and "acme-mail"
  // both become "acmemail".
  const apps = listing(item('app', { kind: 'app', name: 'Acme Mail ' }))
  expect(ids(mergeListings({ apps, connectors: listing(connector('available')) }).items)).toEqual(['app'])
  // The state "attention" counts as added, so the user's own connector stays next to the app.
  expect(ids(mergeListings({ apps, connectors: listing(connector('attention')) }).items)).toHaveLength(2)
  // Without an apps list there is nothing to compare with, so the connector stays.
  expect(ids(mergeListings({ connectors: listing(connector('available')) }).items)).toHaveLength(1)
})

test('only items that the computer can turn off have a switch', () => {
  const skill = { kind: 'skill', provider: 'codex', name: 'maps', path: '/maps' } as const
  expect(canTurnAppOff({ ref: { kind: 'official', pluginId: 'tarn-guide@tarn-official' } })).toBe(false)
  expect(canTurnAppOff({ ref: skill })).toBe(true)
  expect(canTurnAppOff({ ref: skill, manualOnly: true })).toBe(false)
})

test('lists a marketplace once, unless it is in two folders', () => {
  const market = (path: string | null) => ({
    name: 'harbour',
    displayName: 'Harbour',
    path,
    provider: 'codex',
    providerLabel: 'Codex',
    pluginCount: 1,
    isBuiltIn: false,
  })
  // The key consists of provider, name and path, with null counting as an empty path. The second
  // "/a" is dropped, and the first entry of each key keeps its position.
  const merged = mergeListings({
    plugins: { ...listing(), marketplaces: [market(null), market('/a'), market('/a')] },
  })
  expect(merged.marketplaces.map(({ path }) => path)).toEqual([null, '/a'])
})

const noFilters = { tab: 'all', query: '', lifeFirst: false } as const

test('shows eight featured items and five items per shelf, but all matches of a search', () => {
  const featured = Array.from({ length: 9 }, (_, i) => item(`star ${i}`, { featured: true }))
  const others = Array.from({ length: 7 }, (_, i) =>
    item(`other ${i}`, { state: i === 6 ? 'connected' : 'available' }),
  )
  const [first, shelf] = browse([...featured, ...others], noFilters)
  expect(first?.items).toHaveLength(8)
  // The connected item comes first. Stars 0 to 7 are already in the featured section, so star 8
  // follows, and then the others until there are five.
  expect(ids(shelf?.items ?? [])).toEqual(['other 6', 'star 8', 'other 0', 'other 1', 'other 2'])
  // The total also counts the eight items shown above: 9 + 7 = 16.
  expect(shelf?.total).toBe(16)
  const found = browse([...featured, ...others], { ...noFilters, query: ' STAR' })
  // The query is trimmed and put in lower case. A search has no featured section and no limit per
  // shelf, so all nine stars are in one section.
  expect(found.map(({ key, items }) => [key, items.length])).toEqual([['developer', 9]])
})

// "Admin " is trimmed and lowercased before it is compared with the system sources, and a skill
// without a source counts as personal. A plugin without an origin counts as official. The last row
// shows that a filter of another tab has no effect.
test.each([
  ['skills', { skillScope: 'system' }, ['a']],
  ['skills', { skillScope: 'personal' }, ['b', 'c']],
  ['skills', { skillScope: 'enabled' }, ['c']],
  ['plugins', { pluginOrigin: 'official' }, ['p']],
  ['connectors', { connectorStatus: 'service' }, ['n']],
  ['connectors', { connectorStatus: 'connected' }, ['m']],
  ['skills', { pluginOrigin: 'personal' }, ['a', 'b', 'c']],
] as const)('on the tab "%s", the filter %j shows the items %j', (tab, chip, expectedIds) => {
  const of = (kind: AppKind, id: string, fields: Partial<AppItem> = {}) => item(id, { kind, ...fields })
  const items = [
    of('skill', 'a', { source: 'Admin ' }),
    of('skill', 'b', { source: 'Codex', state: 'disabled' }),
    of('skill', 'c', { state: 'connected' }),
    of('plugin', 'p'),
    of('plugin', 'q', { origin: 'workspace' }),
    of('app', 'm', { state: 'attention' }),
    of('connector', 'n'),
  ]
  const visibleItems = browse(items, { ...noFilters, tab, ...chip }).flatMap(section => section.items)
  expect(ids(visibleItems).sort()).toEqual(expectedIds)
  // Only the app "m" counts: "attention" is an added state, while the added skills "b" and "c" are
  // left out.
  expect(connectedCount(items)).toBe(1)
})

test('a search finds an item by its original text and by the translation on display', () => {
  const notion = item('notion', { description: 'Search, read, and edit pages and databases.' })
  expect(matchesSearch(notion, '数据库')).toBe(false)
  setLanguageSetting('zh')
  // The search text was already cached in English by the check above. The cache entry records its
  // language, so the switch makes it be built again.
  expect(matchesSearch(notion, '数据库')).toBe(true)
  expect(matchesSearch(notion, 'databases')).toBe(true)
  setLanguageSetting('en')
  expect(matchesSearch(notion, '数据库')).toBe(false)
})

test('everyday services come first in Chinese, and near the end in English', () => {
  expect(shelfOrder(true)[0]).toBe('life')
  expect(shelfOrder(false).slice(-3)).toEqual(['life', 'skills', 'other'])
})

// The closing line is searched for after the opening line. In the third case, the second "---"
// therefore doesn't close the front matter, but the later one does. In the fourth case no later
// one exists, so the text stays as it is.
test.each([
  ['---\nname: a\n---\n\n# Body <!-- remark\n --> here\n', '# Body  here'],
  ['\uFEFF---\r\nname: a\r\n---\r\nBody', 'Body'],
  ['---\n---\nname: a\n---\nBody', 'Body'],
  ['---\n---\ntext', '---\n---\ntext'],
  ['Body <!-- open', 'Body <!-- open'],
])('from the skill file %j, agents read %j', (file, body) => {
  expect(skillBody(file)).toBe(body)
})

test("unclosed HTML comments don't make reading a skill file slow", () => {
  // The first search for the end of a comment fails and ends the loop, so the text isn't scanned
  // again for each of the 100,000 openings.
  expect(cpuTime(() => skillBody('<!--'.repeat(100_000)))).toBeLessThan(200)
})
