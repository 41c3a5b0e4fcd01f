// The computer's four lists as one, and what of it a screen shows: by tab, words and shelf.
import { getLanguage, type Language, tMaybe } from '@/i18n'
import {
  APP_SOURCES,
  type AppItem,
  type AppKind,
  type AppSource,
  type AppsListing,
  type AppsNotice,
  type MarketplaceSource,
  type PluginOrigin,
  type ShelfKey,
} from '@/tarn/apps/records'
import type { Listings } from './rememberedApps'

/** Whose list an item stands in. */
export const SOURCE_OF_KIND: Readonly<Record<AppKind, AppSource>> = {
  app: 'apps',
  connector: 'connectors',
  service: 'connectors',
  plugin: 'plugins',
  skill: 'skills',
}

const SHELVES: readonly ShelfKey[] = [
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
const MOST_FEATURED = 8

export interface MergedListing {
  items: readonly AppItem[]
  notices: readonly AppsNotice[]
  marketplaces: readonly MarketplaceSource[]
}

export function mergeListings(listings: Listings): MergedListing {
  const { connectors, apps, plugins, skills } = listings
  // A connector that nobody added would stand beside the hosted app of the same name.
  const isDouble = (item: AppItem) =>
    item.kind === 'connector' &&
    item.state === 'available' &&
    apps !== undefined &&
    namesIn(apps).has(nameKey(item.name))
  const listed = APP_SOURCES.flatMap(source => listings[source] ?? [])
  const marketplaces = new Map<string, MarketplaceSource>()
  for (const marketplace of listed.flatMap(each => each.marketplaces ?? [])) {
    const key = JSON.stringify([marketplace.provider, marketplace.name, marketplace.path ?? ''])
    if (!marketplaces.has(key)) marketplaces.set(key, marketplace)
  }
  return {
    items: [
      ...(connectors?.items.filter(item => !isDouble(item)) ?? []),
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
const knownNames = new WeakMap<AppsListing, ReadonlySet<string>>()

function namesIn(listing: AppsListing): ReadonlySet<string> {
  const known = knownNames.get(listing)
  if (known) return known
  const names = new Set(listing.items.map(item => nameKey(item.name)))
  knownNames.set(listing, names)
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
export const canBeTurnedOff = ({ ref, manualOnly }: Pick<AppItem, 'ref' | 'manualOnly'>) =>
  ref.kind === 'plugin' || (ref.kind === 'skill' && !manualOnly)

export type AppsTab = 'all' | 'plugins' | 'skills' | 'connectors'

export function matchesTab({ kind }: Pick<AppItem, 'kind'>, tab: AppsTab): boolean {
  if (tab === 'all') return true
  if (tab === 'plugins') return kind === 'plugin' || kind === 'service'
  return tab === 'skills' ? kind === 'skill' : kind === 'app' || kind === 'connector'
}

/** Whether a tab shows anything of this list. */
export const isOnTab = (source: AppSource, tab: AppsTab) =>
  (Object.keys(SOURCE_OF_KIND) as AppKind[]).some(
    kind => SOURCE_OF_KIND[kind] === source && matchesTab({ kind }, tab),
  )

/** Made once for each item and language: a letter typed into the search looks through all of them. */
const searched = new WeakMap<AppItem, { language: Language; words: string }>()

function wordsOf(item: AppItem): string {
  const language = getLanguage()
  const known = searched.get(item)
  if (known?.language === language) return known.words
  const { name, description, source = '', keywords = [] } = item
  // Both what the item says and what is shown of it can be looked for.
  const words = [name, description, tMaybe(description), source, ...keywords].join('\n').toLowerCase()
  searched.set(item, { language, words })
  return words
}

export function matchesSearch(item: AppItem, query: string): boolean {
  const wanted = query.trim().toLowerCase()
  return wanted === '' || wordsOf(item).includes(wanted)
}

// ---- Shelves

/** Chinese phones begin with the everyday services. */
export function shelfOrder(lifeFirst: boolean): readonly ShelfKey[] {
  return lifeFirst ? SHELVES : LIFE_LATER
}

const LIFE_LATER: readonly ShelfKey[] = [...SHELVES.slice(1, -2), 'life', ...SHELVES.slice(-2)]

export function shelvesPresent(items: readonly AppItem[], lifeFirst: boolean): readonly ShelfKey[] {
  const present = new Set(items.map(item => item.category))
  return shelfOrder(lifeFirst).filter(key => present.has(key))
}

export type SkillScope = 'all' | 'enabled' | 'personal' | 'system'
export type ConnectorStatus = 'all' | 'connected' | 'service'

interface BrowseOptions {
  tab: AppsTab
  query: string
  /** One shelf alone. */
  category?: ShelfKey | null
  connectedOnly?: boolean
  lifeFirst: boolean
  /** Each counts on its own tab only. */
  pluginOrigin?: PluginOrigin | null
  skillScope?: SkillScope
  connectorStatus?: ConnectorStatus
}

export interface BrowseSection {
  key: 'featured' | ShelfKey
  items: readonly AppItem[]
  /** With those that it doesn't show. */
  total: number
}

export function browse(items: readonly AppItem[], options: BrowseOptions): readonly BrowseSection[] {
  const { tab, category, connectedOnly, lifeFirst, pluginOrigin, skillScope, connectorStatus } = options
  const query = options.query.trim().toLowerCase()
  const found = items.filter(
    item =>
      matchesTab(item, tab) &&
      (!connectedOnly || isConnection(item)) &&
      (!category || item.category === category) &&
      passesChip(item, options) &&
      (query === '' || wordsOf(item).includes(query)),
  )
  const isPlain =
    tab === 'all' &&
    query === '' &&
    !category &&
    !connectedOnly &&
    !pluginOrigin &&
    (skillScope ?? 'all') === 'all' &&
    (connectorStatus ?? 'all') === 'all'

  const featured = isPlain ? addedFirst(found.filter(item => item.featured)).slice(0, MOST_FEATURED) : []
  const shelves = new Map<string, AppItem[]>()
  for (const item of found) {
    const shelf = shelves.get(item.category)
    if (shelf) shelf.push(item)
    else shelves.set(item.category, [item])
  }
  const sections: BrowseSection[] = []
  if (featured.length > 0) sections.push({ key: 'featured', items: featured, total: featured.length })
  const above = new Set(featured)
  for (const key of shelfOrder(lifeFirst)) {
    const shelf = shelves.get(key) ?? []
    const ordered = addedFirst(shelf)
    const shown = isPlain ? ordered.filter(item => !above.has(item)).slice(0, SHELF_PREVIEW) : ordered
    if (shown.length > 0) sections.push({ key, items: shown, total: shelf.length })
  }
  return sections
}

function passesChip(item: AppItem, { tab, pluginOrigin, skillScope, connectorStatus }: BrowseOptions) {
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

const addedFirst = (items: readonly AppItem[]) => [
  ...items.filter(isAdded),
  ...items.filter(item => !isAdded(item)),
]

// ---- What agents read

/** A skill's file without its head and its remarks. By searching, never by a pattern: one that is left open costs
 * a pattern the square of the text. */
export function skillBody(markdown: string): string {
  let rest = withoutHead(markdown)
  let body = ''
  for (;;) {
    const start = rest.indexOf('<!--')
    const end = start < 0 ? -1 : rest.indexOf('-->', start + 4)
    if (end < 0) return (body + rest).trim()
    body += rest.slice(0, start)
    rest = rest.slice(end + 3)
  }
}

function withoutHead(text: string): string {
  const opening = /^\uFEFF?---\r?\n/.exec(text)?.[0]
  const end = opening ? text.indexOf('\n---', opening.length) : -1
  return end < 0 ? text : text.slice(end + 4).replace(/^\r?\n/, '')
}
