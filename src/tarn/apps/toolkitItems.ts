// Hosted apps as items.
import { categoryKey } from './categoryKey'
import type { AppItem, AppSignIn, AppState, ShelfKey } from './records'
import type { AppToolkit, ToolkitConnection } from './shapes'
import { webUrl } from './webAddress'

/**
 * Counted from the start of the list as it was passed in, since nothing here sorts the apps.
 */
const FEATURED_APP_COUNT = 6

/**
 * By the word in a toolkit's `signIn`. A word that isn't here finds nothing, and the item then has
 * no `signIn` at all.
 */
const APP_SIGN_IN_KINDS: ReadonlyMap<string, AppSignIn> = new Map([
  ['none', 'none'],
  ['managed', 'browser'],
  ['credentials', 'fields'],
  ['setup', 'setup'],
])

/**
 * The keys are looked up by what `categoryKey` returns, so one written in another form would never
 * match. A key listed under two shelves would go to the later one.
 */
const CATEGORIES_OF_SHELF: readonly (readonly [ShelfKey, readonly string[]])[] = [
  [
    'productivity',
    [
      'productivity',
      'project-management',
      'task-management',
      'team-collaboration',
      'documents',
      'notes',
      'calendar',
      'scheduling-&-booking',
      'spreadsheets',
      'file-management-&-storage',
      'contact-management',
    ],
  ],
  ['communication', ['team-chat', 'email', 'email-newsletters', 'video-conferencing', 'phone-&-sms']],
  [
    'developer',
    [
      'developer-tools',
      'databases',
      'ai-agents',
      'artificial-intelligence',
      'ai-web-scraping',
      'web-scraping-&-browser',
      'ai-chatbots',
    ],
  ],
  ['data', ['analytics']],
  ['research', ['web-search-&-research', 'online-courses']],
  [
    'business',
    [
      'people-&-contact-data',
      'seo-&-ai-visibility',
      'crm',
      'sales-&-crm',
      'marketing-automation',
      'social-media-marketing',
      'social-media-accounts',
      'customer-support',
      'ecommerce',
    ],
  ],
  ['finance', ['payment-processing', 'accounting']],
  ['creativity', ['images-&-design', 'video-&-audio', 'audio-&-speech']],
  ['life', ['places-&-weather']],
]
const APP_CATEGORY_SHELVES = new Map(
  CATEGORIES_OF_SHELF.flatMap(([shelf, keys]) => keys.map((key): [string, ShelfKey] => [key, shelf])),
)

/**
 * The first category with a shelf decides, so their order matters: the keys 'crm' and then 'email'
 * give 'business', not 'communication'. Without a match, or without categories, it is 'other'.
 */
export function appShelf(categories: readonly string[]): ShelfKey {
  for (const category of categories) {
    const shelf = APP_CATEGORY_SHELVES.get(categoryKey(category))
    if (shelf) return shelf
  }
  return 'other'
}

/** The one connection that counts for each app: an active one first, then the newest. */
function connectionsByApp(connections: readonly ToolkitConnection[]): Map<string, ToolkitConnection> {
  const chosen = new Map<string, ToolkitConnection>()
  for (const connection of connections) {
    // An app with nothing but inactive connections is left out, and so appears as 'available',
    // without a connection id.
    if (connection.status === 'inactive') continue
    const other = chosen.get(connection.toolkitSlug)
    if (!other || isBetter(connection, other)) chosen.set(connection.toolkitSlug, connection)
  }
  return chosen
}

function isBetter(one: ToolkitConnection, other: ToolkitConnection): boolean {
  const isActive = one.status === 'active'
  // When both or neither are active, the later `createdAt` wins. Otherwise the active one does,
  // whatever its age: an active one of 100 beats a pending one of 200. Equal times give false, so
  // the one that came first in the list stays.
  return isActive === (other.status === 'active') ? one.createdAt > other.createdAt : isActive
}

export function appConnection(
  connections: readonly ToolkitConnection[],
  slug: string,
): ToolkitConnection | null {
  return connectionsByApp(connections).get(slug) ?? null
}

function stateOf(connection: ToolkitConnection | undefined): AppState {
  if (!connection) return 'available'
  if (connection.status === 'active') return 'connected'
  // Any other word, even the '' of a missing status, becomes 'attention'. 'inactive' doesn't get
  // here, because `connectionsByApp` drops it.
  return connection.status === 'pending' ? 'pending' : 'attention'
}

export function appItems(
  toolkits: readonly AppToolkit[],
  connections: readonly ToolkitConnection[],
): AppItem[] {
  // Chosen once for the whole list, so that each app needs only a lookup.
  const connected = connectionsByApp(connections)
  return toolkits.map((toolkit, place) => {
    const { slug, name, description, categories, toolsCount } = toolkit
    const connection = connected.get(slug)
    const url = webUrl(toolkit.logoUrl)
    const signIn = APP_SIGN_IN_KINDS.get(toolkit.signIn)
    return {
      id: `app:${slug}`,
      kind: 'app',
      name,
      description: description.trim(),
      category: appShelf(categories),
      featured: place < FEATURED_APP_COUNT,
      icon: url ? { url } : {},
      state: stateOf(connection),
      ...(signIn && { signIn }),
      ref: { kind: 'app', slug, connectionId: connection?.connectionId ?? null },
      links: [],
      ...(toolsCount !== undefined && { toolsCount }),
      keywords: categories,
    }
  })
}
