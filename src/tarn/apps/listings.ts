// Asks the computer for what extends its agents, one source at a time.
import { TARN_PLUGIN_CATALOG_MARKETPLACE_NAME } from '@tarn/shared/pluginCatalog'
import { getLanguage } from '@/i18n'
import type { Computer } from '../adapter/computer'
import { PROVIDER_LABELS } from '../agentProviders'
import { ifUnsupported, isLinkLost, TarnRpcError } from '../link/failures'
import { flag, list, or, record } from '../shapes/shapes'
import { ifRead, isUnread, orUnread } from '../unread'
import { connectorItems } from './connectorItems'
import { discoveryCwd, type InProject, SLOW, services } from './lookups'
import { isTarnDeveloperPluginInstalled } from './official/developerPlugin'
import { isTarnGuidePluginInstalled } from './official/guidePlugin'
import {
  tarnCatalogFallbackPluginItems,
  tarnDeveloperOfficialAppItem,
  tarnGuideOfficialAppItem,
  tarnOfficialDefaultAppItems,
} from './official/officialItems'
import { marketplaceSources, pluginItems } from './pluginItems'
import { pluginProviders } from './pluginProviders'
import type { AppItem, AppSource, AppsListing, AppsNotice } from './records'
import { disabledSkills, uninstalledPlugins } from './settingsList'
import {
  appsStatus,
  connections,
  mcpConnector,
  type PluginListing,
  pluginListing,
  skillsCatalog,
  toolkits,
} from './shapes'
import { skillItems } from './skillItems'
import { appItems } from './toolkitItems'

/**
 * Turns a source name into one request path to the computer and answers with items, notices and,
 * for plugins, the marketplaces. Each path first gathers what it needs side by side, then hands
 * the raw answers to an item builder from a neighbouring module. Where part of the data can't be
 * read, the path often goes on with the rest and adds a notice, while a failure of the main
 * request of connectors or skills rejects the whole listing. The last known sign-in state per
 * computer is the one thing kept between calls. An unknown source rejects rather than throws, so
 * callers handle one kind of failure.
 */
export function listing(
  computer: Computer,
  { source, ...place }: { source: AppSource } & InProject,
): Promise<AppsListing> {
  switch (source) {
    case 'connectors':
      return listConnectors(computer)
    case 'apps':
      return listApps(computer)
    case 'plugins':
      return listPlugins(computer, place)
    case 'skills':
      return listSkills(computer, place)
    default:
      // Said by another version of a screen, if ever.
      return Promise.reject(new TarnRpcError(`Unknown apps source: ${source}`))
  }
}

// ---- Connectors and services

const accountSession = record({ authenticated: or(flag, false) })

/** As each computer told it last: what is offered there, and typed for it on its page, stays while that can't be read. */
const isSignedIn = new WeakMap<Computer, boolean>()

async function listConnectors(computer: Computer): Promise<AppsListing> {
  const session = computer.ask('server.tarnAccount.session', {}, accountSession)
  // Only the connectors request can reject here for its own failure to answer. The other two go
  // through orUnread, so that a missing service list or session still leaves connectors to show. A
  // computer that doesn't support the session question counts as signed out, not as unread.
  const [connectors, installed, account] = await Promise.all([
    computer.ask('server.listMcpConnectors', {}, list(mcpConnector)),
    services(computer),
    orUnread(session.catch(ifUnsupported({ authenticated: false }))),
  ])
  // The services come first in the array, so if both are unread, the message is theirs and the
  // session's is dropped.
  const lost = [installed, account].find(isUnread)
  // The account belongs to a phone number of mainland China, where the everyday services are.
  const authenticated = ifRead(account, null)?.authenticated ?? isSignedIn.get(computer) ?? false
  // Stores the fallback as well as a fresh answer. If the session was read as true once and is
  // unread on the next call, the value stays true and the connectors stay those for 'cn'.
  isSignedIn.set(computer, authenticated)
  // There is at most one notice. A lost answer outranks the 'account' hint, since signed out may
  // then just be the default and not something the computer said.
  return {
    items: connectorItems(
      connectors,
      ifRead(installed, null),
      authenticated ? 'cn' : 'global',
      getLanguage(),
    ),
    notices: lost
      ? [{ source: 'connectors', reason: 'unavailable', message: lost.unreadBecause }]
      : authenticated
        ? []
        : [{ source: 'connectors', reason: 'account' }],
  }
}

// ---- Hosted apps

async function listApps(computer: Computer): Promise<AppsListing> {
  const { availability } = await computer.ask('tarnApps.getStatus', {}, appsStatus)
  // Without a ready status neither of the two requests below is sent. No message is passed on
  // here, so an availability that the map doesn't know becomes a bare 'unavailable'.
  if (availability !== 'ready') return { items: [], notices: [appsNotice(availability)] }
  try {
    const [listed, connected] = await Promise.all([
      computer.ask('tarnApps.listToolkits', { all: true }, toolkits, SLOW),
      computer.ask('tarnApps.listConnections', {}, connections),
    ])
    return { items: appItems(listed.toolkits, connected.connections), notices: [] }
  } catch (failure) {
    // A coded failure is an answer about the apps and becomes a notice with an empty list.
    // Anything else, such as an error without a code, goes to the caller.
    if (!(failure instanceof TarnRpcError) || !failure.code) throw failure
    return { items: [], notices: [appsNotice(failure.code, failure.message)] }
  }
}

/**
 * Status words and failure codes are looked up in the same map, which is why a reason has several
 * spellings: 'unconfigured' and 'apps_unconfigured' both give 'unconfigured'.
 */
const APPS_REASONS: ReadonlyMap<string, AppsNotice['reason']> = new Map([
  ['authentication-required', 'signIn'],
  ['authentication_required', 'signIn'],
  ['login-account-required', 'account'],
  ['apps_login_account_required', 'account'],
  ['unconfigured', 'unconfigured'],
  ['apps_unconfigured', 'unconfigured'],
])

function appsNotice(word: string, message?: string): AppsNotice {
  const reason = APPS_REASONS.get(word) ?? 'unavailable'
  // The message is kept for 'unavailable' alone. For the other reasons, or with an empty message,
  // the spread adds no key at all.
  return { source: 'apps', reason, ...(reason === 'unavailable' && message && { message }) }
}

// ---- Plugins

async function listPlugins(computer: Computer, place: InProject): Promise<AppsListing> {
  const [agents, cwd, uninstalled] = await Promise.all([
    pluginProviders(computer),
    discoveryCwd(computer, place),
    orUnread(uninstalledPlugins.read(computer)),
  ])
  // The second value of a pair may be true, something else or unread. Comparing with true leaves
  // out the unread ones, which get their notice further down.
  const found = agents.flatMap(([provider, can]) => (can === true ? provider : []))
  // With no usable agent, codex is still asked, so that the page has plugins to show. Its failure
  // is then kept out of the notices.
  const providers = found.length > 0 ? found : ['codex']
  const answers = await Promise.all(providers.map(provider => pluginsOf(computer, provider, cwd)))
  const language = getLanguage()
  // Whether these two are installed is for the settings to say.
  const official = isUnread(uninstalled) ? null : { officialPlugins: { uninstalled } }
  const catalog = tarnCatalogFallbackPluginItems('codex', 'Tarn', language)
  // With the settings unread, the developer item is left out, because its installed state would be
  // a guess. The default items don't depend on that and are there either way.
  const ofTarn = [
    ...(official ? [tarnDeveloperOfficialAppItem(isTarnDeveloperPluginInstalled(official), language)] : []),
    ...tarnOfficialDefaultAppItems('codex', language),
  ]
  // Later entries win in a Map, so for an id in both lists the wording of ofTarn is used.
  const ownWords = new Map([...catalog, ...ofTarn].map(item => [item.id, item]))
  // The guide goes in first and therefore heads the list. Agents' plugins follow in the order of
  // providers, then the fallbacks.
  const items = new Items(
    official ? [tarnGuideOfficialAppItem(isTarnGuidePluginInstalled(official), language)] : [],
  )
  for (const { provider, label, plugins } of answers) {
    const listed = pluginItems(provider, label, plugins)
    // The computer tells of them in English only.
    items.add({ en: listed, zh: listed.map(item => wordedAs(item, ownWords.get(item.id))) }[language])
  }
  const listed = answers.flatMap(({ plugins }) => plugins.marketplaces)
  // The built-in catalog stands in when no agent listed the marketplace of that name. If one did,
  // its list counts, even when it is shorter than the catalog.
  if (!listed.some(({ name }) => name === TARN_PLUGIN_CATALOG_MARKETPLACE_NAME)) {
    items.addMissing(catalog)
  }
  items.addMissing(ofTarn)
  return {
    items: items.all,
    notices: [
      ...(isUnread(uninstalled)
        ? [{ source: 'plugins', reason: 'unavailable', message: uninstalled.unreadBecause } as const]
        : []),
      ...agents.flatMap(([provider, can]) => (isUnread(can) ? lostPlugins(provider, can.unreadBecause) : [])),
      // An agent that was only asked because none is known has nothing to say.
      ...(found.length > 0 ? answers.flatMap(({ notice }) => notice ?? []) : []),
    ],
    marketplaces: answers.flatMap(({ provider, label, plugins }) =>
      marketplaceSources(provider, label, plugins),
    ),
  }
}

/**
 * Keeps the id, state and other fields of the listed item and replaces the texts. The description
 * also goes into about, or the detail text would stay in English.
 */
function wordedAs(item: AppItem, own: AppItem | undefined): AppItem {
  if (!own) return item
  const { name, description } = own
  return { ...item, name, description, about: description }
}

/**
 * Keeps the items in order together with the set of their ids. Additions must go through the
 * methods, or addMissing would no longer notice them.
 */
class Items {
  readonly all: AppItem[]
  private readonly ids: Set<string>

  constructor(first: AppItem[]) {
    // The array is taken over, not copied, and grows with each add, so the caller must hand in one
    // that nobody else uses.
    this.all = first
    this.ids = new Set(first.map(({ id }) => id))
  }

  /**
   * Doesn't look for repeats: an id that is already there is listed again.
   */
  add(more: readonly AppItem[]): void {
    for (const item of more) {
      this.all.push(item)
      this.ids.add(item.id)
    }
  }

  /**
   * Compares with the ids present before the call, as the filter finishes before anything is
   * added. With 'a' present, adding 'a' and 'b' appends 'b'.
   */
  addMissing(more: readonly AppItem[]): void {
    this.add(more.filter(({ id }) => !this.ids.has(id)))
  }
}

interface ProviderPlugins {
  provider: string
  label: string
  plugins: PluginListing
  notice?: AppsNotice
}

/**
 * Shared by the answers of all agents that failed, so its arrays must never be changed.
 */
const NO_PLUGINS: PluginListing = { marketplaces: [], marketplaceLoadErrors: [], featuredPluginIds: [] }

function lostPlugins(provider: string, message: string): AppsNotice {
  const label = PROVIDER_LABELS.get(provider) ?? provider
  return { source: 'plugins', reason: 'unavailable', provider: label, message }
}

/** An agent that can't list its plugins says why, and takes nothing from the others. */
async function pluginsOf(
  computer: Computer,
  provider: string,
  cwd: { cwd?: string },
): Promise<ProviderPlugins> {
  const label = PROVIDER_LABELS.get(provider) ?? provider
  try {
    const request = { provider, ...cwd, catalog: { limit: 60 } }
    const plugins = await computer.ask('provider.listPlugins', request, pluginListing, SLOW)
    const [odd] = plugins.marketplaceLoadErrors
    // Load errors matter only if nothing was listed. Two marketplaces and one error give no
    // notice; none and one error give a notice with the first error's message; none and no error
    // is just an empty list.
    const isLost = plugins.marketplaces.length === 0 && odd !== undefined
    return { provider, label, plugins, ...(isLost && { notice: lostPlugins(provider, odd.message) }) }
  } catch (failure) {
    // With the link lost, nothing is known of any agent.
    if (isLinkLost(failure)) throw failure
    const message = failure instanceof Error ? failure.message : String(failure)
    return { provider, label, plugins: NO_PLUGINS, notice: lostPlugins(provider, message) }
  }
}

// ---- Skills

async function listSkills(computer: Computer, place: InProject): Promise<AppsListing> {
  // The folder has to be known first, because it makes up the whole catalog request. Without a
  // project that is an empty object.
  const cwd = await discoveryCwd(computer, place)
  // The services may be unread, and the skills are then listed without theirs being sorted out. A
  // failure of the catalog or of the disabled list rejects the whole listing.
  const [{ skills }, installed, disabled] = await Promise.all([
    computer.ask('provider.listSkillsCatalog', cwd, skillsCatalog, SLOW),
    services(computer),
    disabledSkills.read(computer),
  ])
  // Those of the services would be listed twice otherwise.
  return { items: skillItems(skills, ifRead(installed, null)?.skills, disabled), notices: [] }
}
