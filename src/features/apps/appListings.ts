// The computer's four lists as one, and what of it a screen shows: by tab, words and shelf.
import { getLanguage, type Language, tMaybe } from '@/i18n'
import {
  APP_SOURCES,
  type AppItem,
  type AppKind,
  type AppShelfKey,
  type AppSource,
  type AppsListing,
  type AppsNotice,
  type MarketplaceSource,
  type PluginOrigin,
} from '@/tarn/apps/records'
import type { AppListingsBySource } from './appListCache'

/** Whose list an item stands in. */
export const SOURCE_OF_KIND: Readonly<Record<AppKind, AppSource>> = {
  app: 'apps',
  connector: 'connectors',
  service: 'connectors',
  plugin: 'plugins',
  skill: 'skills',
}

const SHELVES: readonly AppShelfKey[] = [
  'life',
  'developer',
  'productivity',
  'communication',
  'data',
  'research',
  'business',
  'finance',
  'creativity',
  'skills',
  'other',
]
const SHELF_PREVIEW = 5
const MAX_FEATURED = 8

export interface MergedAppListing {
  items: readonly AppItem[]
  notices: readonly AppsNotice[]
  marketplaces: readonly MarketplaceSource[]
}

export function mergeListings(listings: AppListingsBySource): MergedAppListing {
  const { connectors, apps, plugins, skills } = listings
  // A connector that nobody added would stand beside the hosted app of the same name.
  const isDuplicate = (item: AppItem) =>
    item.kind === 'connector' &&
    item.state === 'available' &&
    apps !== undefined &&
    nameKeysOf(apps).has(nameKey(item.name))
  const listed = APP_SOURCES.flatMap(source => listings[source] ?? [])
  const marketplaces = new Map<string, MarketplaceSource>()
  for (const marketplace of listed.flatMap(each => each.marketplaces ?? [])) {
    const key = JSON.stringify([marketplace.provider, marketplace.name, marketplace.path ?? ''])
    if (!marketplaces.has(key)) marketplaces.set(key, marketplace)
  }
  return {
    items: [
      ...(connectors?.items.filter(item => !isDuplicate(item)) ?? []),
      ...(apps?.items ?? []),
      ...(plugins?.items ?? []),
      ...(skills?.items ?? []),
    ],
    notices: listed.flatMap(each => each.notices),
    marketplaces: [...marketplaces.values()],
  }
}

const nameKey = (name: string) => name.toLowerCase().replace(/[^\p{L}\p{N}]+/gu, '')

/** Of the longest list, which stays while the connectors are asked again every few seconds. */
const nameKeysByListing = new WeakMap<AppsListing, ReadonlySet<string>>()

function nameKeysOf(listing: AppsListing): ReadonlySet<string> {
  const cached = nameKeysByListing.get(listing)
  if (cached) return cached
  const names = new Set(listing.items.map(item => nameKey(item.name)))
  nameKeysByListing.set(listing, names)
  return names
}

// ---- What holds of an item

export const isAdded = ({ state }: Pick<AppItem, 'state'>) =>
  state === 'connected' || state === 'disabled' || state === 'attention'

const isConnection = (item: AppItem) => isAdded(item) && item.kind !== 'skill'

export const connectedCount = (items: readonly AppItem[]) => items.filter(isConnection).length

/** Nothing has to be entered first. */
export const connectsInOneTap = (item: AppItem) =>
  !isAdded(item) && item.state !== 'unavailable' && (item.signIn === 'none' || item.signIn === 'browser')

/** The computer refuses it for what comes with Tarn: that is there, or taken away. */
export const canTurnAppOff = ({ ref, manualOnly }: Pick<AppItem, 'ref' | 'manualOnly'>) =>
  ref.kind === 'plugin' || (ref.kind === 'skill' && !manualOnly)

export type AppsTab = 'all' | 'plugins' | 'skills' | 'connectors'

export function matchesTab({ kind }: Pick<AppItem, 'kind'>, tab: AppsTab): boolean {
  if (tab === 'all') return true
  if (tab === 'plugins') return kind === 'plugin' || kind === 'service'
  return tab === 'skills' ? kind === 'skill' : kind === 'app' || kind === 'connector'
}

/** Whether a tab shows anything of this list. */
export const isSourceOnTab = (source: AppSource, tab: AppsTab) =>
  (Object.keys(SOURCE_OF_KIND) as AppKind[]).some(
    kind => SOURCE_OF_KIND[kind] === source && matchesTab({ kind }, tab),
  )

/** Made once for each item and language: a letter typed into the search looks through all of them. */
const searchTextByItem = new WeakMap<AppItem, { language: Language; text: string }>()

function searchText(item: AppItem): string {
  const language = getLanguage()
  const cached = searchTextByItem.get(item)
  if (cached?.language === language) return cached.text
  const { name, description, source = '', keywords = [] } = item
  // Both what the item says and what is shown of it can be looked for.
  const text = [name, description, tMaybe(description), source, ...keywords].join('\n').toLowerCase()
  searchTextByItem.set(item, { language, text })
  return text
}

export function matchesSearch(item: AppItem, query: string): boolean {
  const normalizedQuery = query.trim().toLowerCase()
  return normalizedQuery === '' || searchText(item).includes(normalizedQuery)
}

// ---- Shelves

/** Chinese phones begin with the everyday services. */
export function shelfOrder(everydayServicesFirst: boolean): readonly AppShelfKey[] {
  return everydayServicesFirst ? SHELVES : SHELVES_WITH_LIFE_LATER
}

const SHELVES_WITH_LIFE_LATER: readonly AppShelfKey[] = [
  ...SHELVES.slice(1, -2),
  'life',
  ...SHELVES.slice(-2),
]

export function shelvesPresent(items: readonly AppItem[], lifeFirst: boolean): readonly AppShelfKey[] {
  const present = new Set(items.map(item => item.category))
  return shelfOrder(lifeFirst).filter(key => present.has(key))
}

export type SkillScopeFilter = 'all' | 'enabled' | 'personal' | 'system'
export type ConnectorStatusFilter = 'all' | 'connected' | 'service'

interface BrowseOptions {
  tab: AppsTab
  query: string
  /** One shelf alone. */
  category?: AppShelfKey | null
  connectedOnly?: boolean
  lifeFirst: boolean
  /** Each counts on its own tab only. */
  pluginOrigin?: PluginOrigin | null
  skillScope?: SkillScopeFilter
  connectorStatus?: ConnectorStatusFilter
}

export interface BrowseSection {
  key: 'featured' | AppShelfKey
  items: readonly AppItem[]
  /** With those that it doesn't show. */
  total: number
}

export function browse(items: readonly AppItem[], filters: BrowseOptions): readonly BrowseSection[] {
  const { tab, category, connectedOnly, lifeFirst, pluginOrigin, skillScope, connectorStatus } = filters
  const query = filters.query.trim().toLowerCase()
  const found = items.filter(
    item =>
      matchesTab(item, tab) &&
      (!connectedOnly || isConnection(item)) &&
      (!category || item.category === category) &&
      matchesTabFilters(item, filters) &&
      (query === '' || searchText(item).includes(query)),
  )
  const isUnfiltered =
    tab === 'all' &&
    query === '' &&
    !category &&
    !connectedOnly &&
    !pluginOrigin &&
    (skillScope ?? 'all') === 'all' &&
    (connectorStatus ?? 'all') === 'all'

  const featured = isUnfiltered
    ? sortAddedFirst(found.filter(item => item.featured)).slice(0, MAX_FEATURED)
    : []
  const shelves = new Map<string, AppItem[]>()
  for (const item of found) {
    const shelf = shelves.get(item.category)
    if (shelf) shelf.push(item)
    else shelves.set(item.category, [item])
  }
  const sections: BrowseSection[] = []
  if (featured.length > 0) sections.push({ key: 'featured', items: featured, total: featured.length })
  const shownAbove = new Set(featured)
  for (const key of shelfOrder(lifeFirst)) {
    const shelf = shelves.get(key) ?? []
    const ordered = sortAddedFirst(shelf)
    const shown = isUnfiltered
      ? ordered.filter(item => !shownAbove.has(item)).slice(0, SHELF_PREVIEW)
      : ordered
    if (shown.length > 0) sections.push({ key, items: shown, total: shelf.length })
  }
  return sections
}

function matchesTabFilters(item: AppItem, { tab, pluginOrigin, skillScope, connectorStatus }: BrowseOptions) {
  if (tab === 'plugins') return !pluginOrigin || (item.origin ?? 'official') === pluginOrigin
  if (tab === 'connectors') {
    if (connectorStatus === 'connected') return isAdded(item)
    return connectorStatus !== 'service' || item.kind === 'connector'
  }
  if (tab !== 'skills') return true
  if (skillScope === 'enabled') return item.state === 'connected'
  if (skillScope !== 'system' && skillScope !== 'personal') return true
  return SYSTEM_SOURCES.has(item.source?.trim().toLowerCase() ?? '') === (skillScope === 'system')
}

const SYSTEM_SOURCES: ReadonlySet<string> = new Set(['system', 'admin', 'agents'])

const sortAddedFirst = (items: readonly AppItem[]) => [
  ...items.filter(isAdded),
  ...items.filter(item => !isAdded(item)),
]

// ---- What agents read

/** A skill's file without its head and its remarks. By searching, never by a pattern: one that is left open costs
 * a pattern the square of the text. */
export function skillBody(markdown: string): string {
  let rest = removeFrontMatter(markdown)
  let body = ''
  for (;;) {
    const start = rest.indexOf('<!--')
    const end = start < 0 ? -1 : rest.indexOf('-->', start + 4)
    if (end < 0) return (body + rest).trim()
    body += rest.slice(0, start)
    rest = rest.slice(end + 3)
  }
}

function removeFrontMatter(text: string): string {
  const opening = /^\uFEFF?---\r?\n/.exec(text)?.[0]
  const end = opening ? text.indexOf('\n---', opening.length) : -1
  return end < 0 ? text : text.slice(end + 4).replace(/^\r?\n/, '')
}
