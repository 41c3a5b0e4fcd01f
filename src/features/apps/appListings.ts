// Merges the computer's four lists into one, and selects what the apps screen shows for a tab, a search text and
// filters.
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
} from '@/tarn/apps/appsListingTypes'
import type { AppListingsBySource } from './appListCache'

/** The list that contains the items of each kind. */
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

export interface MergedAppListings {
  items: readonly AppItem[]
  notices: readonly AppsNotice[]
  marketplaces: readonly MarketplaceSource[]
}

export function mergeListings(listings: AppListingsBySource): MergedAppListings {
  const { connectors, apps, plugins, skills } = listings
  // Hide a connector that isn't added yet if a hosted app has the same name: the two would look like duplicates.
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

/**
 * Normalized names of the apps in each list. Cached, because the apps list is long and stays the same while the
 * connectors are polled every few seconds.
 */
const nameKeysByListing = new WeakMap<AppsListing, ReadonlySet<string>>()

function nameKeysOf(listing: AppsListing): ReadonlySet<string> {
  const cached = nameKeysByListing.get(listing)
  if (cached) return cached
  const names = new Set(listing.items.map(item => nameKey(item.name)))
  nameKeysByListing.set(listing, names)
  return names
}

// ---- Properties of an item

export const isAdded = ({ state }: Pick<AppItem, 'state'>) =>
  state === 'connected' || state === 'disabled' || state === 'attention'

/** Everything that is added counts as a connection, except for skills. */
const isConnection = (item: AppItem) => isAdded(item) && item.kind !== 'skill'

export const connectedCount = (items: readonly AppItem[]) => items.filter(isConnection).length

/** True if the user doesn't have to enter anything to connect the item. */
export const connectsInOneTap = (item: AppItem) =>
  !isAdded(item) && item.state !== 'unavailable' && (item.signIn === 'none' || item.signIn === 'browser')

/**
 * The computer can turn off only plugins and skills. Items that come with Tarn are installed and uninstalled instead. A
 * skill that agents load only when the user names it can't be turned off, either.
 */
export const canTurnAppOff = ({ ref, manualOnly }: Pick<AppItem, 'ref' | 'manualOnly'>) =>
  ref.kind === 'plugin' || (ref.kind === 'skill' && !manualOnly)

export type AppsTab = 'all' | 'plugins' | 'skills' | 'connectors'

export function matchesTab({ kind }: Pick<AppItem, 'kind'>, tab: AppsTab): boolean {
  if (tab === 'all') return true
  if (tab === 'plugins') return kind === 'plugin' || kind === 'service'
  return tab === 'skills' ? kind === 'skill' : kind === 'app' || kind === 'connector'
}

/** Whether the tab shows items from this list. */
export const isSourceOnTab = (source: AppSource, tab: AppsTab) =>
  (Object.keys(SOURCE_OF_KIND) as AppKind[]).some(
    kind => SOURCE_OF_KIND[kind] === source && matchesTab({ kind }, tab),
  )

/**
 * The text that is searched for each item. Cached for each item and language, because every keystroke in the search
 * field searches all items.
 */
const searchTextByItem = new WeakMap<AppItem, { language: Language; text: string }>()

function searchText(item: AppItem): string {
  const language = getLanguage()
  const cached = searchTextByItem.get(item)
  if (cached?.language === language) return cached.text
  const { name, description, source = '', keywords = [] } = item
  // Include the original description and its translation, so that a search finds both.
  const text = [name, description, tMaybe(description), source, ...keywords].join('\n').toLowerCase()
  searchTextByItem.set(item, { language, text })
  return text
}

export function matchesSearch(item: AppItem, query: string): boolean {
  const normalizedQuery = query.trim().toLowerCase()
  return normalizedQuery === '' || searchText(item).includes(normalizedQuery)
}

// ---- Shelves

/**
 * Returns all shelves, which are the categories of the apps list, in display order. `lifeFirst` puts the everyday
 * services first, as the app does in Chinese.
 */
export function shelfOrder(lifeFirst: boolean): readonly AppShelfKey[] {
  return lifeFirst ? SHELVES : SHELVES_WITH_LIFE_LATER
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
/** "service" shows the items of the kind "connector". Items of the kind "service" are on the tab "plugins". */
export type ConnectorFilter = 'all' | 'connected' | 'service'

interface BrowseOptions {
  tab: AppsTab
  query: string
  /** Shows only this shelf. */
  category?: AppShelfKey | null
  connectedOnly?: boolean
  lifeFirst: boolean
  /** Each of the following filters applies only to its own tab. */
  pluginOrigin?: PluginOrigin | null
  skillScope?: SkillScopeFilter
  connectorStatus?: ConnectorFilter
}

export interface BrowseSection {
  key: 'featured' | AppShelfKey
  items: readonly AppItem[]
  /** Number of matching items, including those that the section doesn't show. */
  total: number
}

export function browse(itemsToGroup: readonly AppItem[], filters: BrowseOptions): readonly BrowseSection[] {
  const { tab, category, connectedOnly, lifeFirst, pluginOrigin, skillScope, connectorStatus } = filters
  const query = filters.query.trim().toLowerCase()
  const matchingItems = itemsToGroup.filter(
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
    ? sortAddedFirst(matchingItems.filter(item => item.featured)).slice(0, MAX_FEATURED)
    : []
  const shelves = new Map<string, AppItem[]>()
  for (const item of matchingItems) {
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
    const visibleItems = isUnfiltered
      ? ordered.filter(item => !shownAbove.has(item)).slice(0, SHELF_PREVIEW)
      : ordered
    if (visibleItems.length > 0) sections.push({ key, items: visibleItems, total: shelf.length })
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

// ---- Text for agents

/**
 * Returns the text of a skill file without front matter and HTML comments. Uses `indexOf`, because a regular expression
 * would be very slow if a comment isn't closed.
 */
export function skillBody(skillFileMarkdown: string): string {
  let rest = removeFrontMatter(skillFileMarkdown)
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
