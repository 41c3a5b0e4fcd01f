// Converts hosted apps to items for the list of apps.

import { AppCategoryResolver } from './appCategoryResolver'
import type { AppToolkit, ToolkitConnection } from './appResponseShapes'
import type { AppItem, AppItemState, AppShelfKey, AppSignInMethod } from './appsListingTypes'
import { httpUrlOrNull } from './webUrls'

/**
 * Converts toolkits and their connections to list items without sending requests.
 * `connectionsByApp` reduces the connections to one for each app, and `appItems` then pairs each
 * toolkit with its connection by slug. The same selection serves `appConnection`, so a lookup of a
 * single app agrees with the list. The order of the toolkits matters: the first six, with the
 * indexes 0 to 5, are featured.
 */
const FEATURED_APP_COUNT = 6

/**
 * A sign-in kind that isn't in this map leaves `signIn` unset in the item.
 */
const APP_SIGN_IN_KINDS: ReadonlyMap<string, AppSignInMethod> = new Map([
  ['none', 'none'],
  ['managed', 'browser'],
  ['credentials', 'fields'],
  ['setup', 'setup'],
])

/**
 * Groups the toolkits' category names by shelf. Categories without an entry here depend on the
 * fallback in `appShelf`.
 */
const APP_CATEGORY_SHELVES = new AppCategoryResolver([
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
])

/**
 * The order of the categories decides. If the first has no shelf and the second belongs to
 * "finance", the result is "finance", and a third isn't looked at. An empty list gives "other".
 */
export function appShelf(categories: readonly string[]): AppShelfKey {
  for (const category of categories) {
    const shelf = APP_CATEGORY_SHELVES.findShelf(category)
    if (shelf) return shelf
  }
  return 'other'
}

/** Selects one connection for each app: an active one if possible, or else the newest. */
function connectionsByApp(connections: readonly ToolkitConnection[]): Map<string, ToolkitConnection> {
  const connectionBySlug = new Map<string, ToolkitConnection>()
  for (const connection of connections) {
    // An app that has just inactive connections gets no entry, so it is shown as available again.
    if (connection.status === 'inactive') continue
    const other = connectionBySlug.get(connection.toolkitSlug)
    // If neither of two connections is preferred, the earlier one in the list stays.
    if (!other || isPreferred(connection, other)) connectionBySlug.set(connection.toolkitSlug, connection)
  }
  return connectionBySlug
}

function isPreferred(one: ToolkitConnection, other: ToolkitConnection): boolean {
  const isActive = one.status === 'active'
  // The creation time counts just between two active or two inactive-or-waiting connections. An
  // older active connection therefore wins over a newer pending one, and of two pending ones the
  // newer wins.
  return isActive === (other.status === 'active') ? one.createdAt > other.createdAt : isActive
}

export function appConnection(
  connections: readonly ToolkitConnection[],
  slug: string,
): ToolkitConnection | null {
  return connectionsByApp(connections).get(slug) ?? null
}

/**
 * Inactive connections have been dropped before, so "attention" stands for the remaining statuses,
 * such as a failed or unknown one.
 */
function connectionState(connection: ToolkitConnection | undefined): AppItemState {
  if (!connection) return 'available'
  if (connection.status === 'active') return 'connected'
  return connection.status === 'pending' ? 'pending' : 'attention'
}

export function appItems(
  toolkits: readonly AppToolkit[],
  connections: readonly ToolkitConnection[],
): AppItem[] {
  // Selected once before the loop, so that each toolkit needs just a map lookup instead of a
  // search through the connections.
  const connected = connectionsByApp(connections)
  return toolkits.map((toolkit, index) => hostedAppItem(toolkit, connected.get(toolkit.slug), index))
}

/**
 * Creates the item of a hosted app. Optional fields are assigned one by one, because object spread is slow on phones
 * and there may be a thousand apps.
 */
function hostedAppItem(
  toolkit: AppToolkit,
  connection: ToolkitConnection | undefined,
  index: number,
): AppItem {
  const { slug, categories, toolsCount } = toolkit
  // Null leaves the icon empty, so the item carries no URL that isn't a web address.
  const url = httpUrlOrNull(toolkit.logoUrl)
  const signIn = APP_SIGN_IN_KINDS.get(toolkit.signIn)
  const item: AppItem = {
    id: `app:${slug}`,
    kind: 'app',
    name: toolkit.name,
    description: toolkit.description.trim(),
    category: appShelf(categories),
    featured: index < FEATURED_APP_COUNT,
    icon: url ? { url } : {},
    state: connectionState(connection),
    ref: { kind: 'app', slug, connectionId: connection?.connectionId ?? null },
    links: [],
    keywords: categories,
  }
  if (signIn) item.signIn = signIn
  // Compares with undefined, because a count of 0 is a valid value and must be kept.
  if (toolsCount !== undefined) item.toolsCount = toolsCount
  return item
}
