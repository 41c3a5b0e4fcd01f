// Loads the connectors, hosted apps, plugins and skills of a computer, one source at a time.
import { TARN_PLUGIN_CATALOG_MARKETPLACE_NAME } from '@tarn/shared/pluginCatalog'
import { getLanguage } from '@/i18n'
import type { ComputerClient } from '../adapter/computerClient'
import { PROVIDER_LABELS } from '../agentProviders'
import {
  deliveryStatus,
  isConnectionError,
  returnFallbackIfRequestUnsupported,
  TarnRpcError,
} from '../link/requestErrors'
import { flag, list, or, record } from '../shapes/shapes'
import { catchAsUnavailable, isUnavailable, valueOr } from '../unavailableResponseParts'
import { discoveryCwd, SLOW_REQUEST_OPTIONS, services, type WithOptionalProjectId } from './appQueries'
import {
  appsStatusShape,
  hostedAppConnectionsShape,
  hostedAppsShape,
  listPluginsResponseShape,
  mcpConnectorShape,
  type PluginListing,
  skillsCatalogShape,
} from './appResponseShapes'
import type { AppItem, AppSource, AppsListing, AppsNotice } from './appsListingTypes'
import { disabledSkills, uninstalledPlugins } from './computerSettingsLists'
import { connectorItems } from './connectorItems'
import { appItems } from './hostedAppItems'
import { isTarnDeveloperPluginInstalled } from './official/developerPlugin'
import { isTarnGuidePluginInstalled } from './official/guidePlugin'
import {
  tarnCatalogFallbackPluginItems,
  tarnDeveloperOfficialAppItem,
  tarnGuideOfficialAppItem,
  tarnOfficialDefaultAppItems,
} from './official/officialAppItems'
import { marketplaceSources, pluginItems } from './pluginItems'
import { pluginProviders } from './pluginSupportByProvider'
import { skillItems } from './skillItems'

export function fetchAppsListing(
  computer: ComputerClient,
  { source, ...project }: { source: AppSource } & WithOptionalProjectId,
): Promise<AppsListing> {
  switch (source) {
    case 'connectors':
      return listConnectors(computer)
    case 'apps':
      return listApps(computer)
    case 'plugins':
      return listPlugins(computer, project)
    case 'skills':
      return listSkills(computer, project)
    default:
      // Can only happen if the calling screen belongs to another version of the app.
      return Promise.reject(new TarnRpcError(`Unknown apps source: ${source}`))
  }
}

// ---- Connectors and services

const accountSessionResponse = record({ authenticated: or(flag, false) })

/**
 * Whether the user was signed in to a Tarn account at the last check, by computer. Used if the account can't be read,
 * so that no service disappears while the user is on its page.
 */
const signedInByComputer = new WeakMap<ComputerClient, boolean>()

async function listConnectors(computer: ComputerClient): Promise<AppsListing> {
  const session = computer.query('server.tarnAccount.session', {}, accountSessionResponse)
  const [connectors, servicesState, account] = await Promise.all([
    computer.query('server.listMcpConnectors', {}, list(mcpConnectorShape)),
    services(computer),
    catchAsUnavailable(session.catch(returnFallbackIfRequestUnsupported({ authenticated: false }))),
  ])
  const unavailable = [servicesState, account].find(isUnavailable)
  // Users sign in to Tarn with a phone number from mainland China, where everyday services are available. So the region
  // is "cn" if the user is signed in.
  const authenticated = valueOr(account, null)?.authenticated ?? signedInByComputer.get(computer) ?? false
  signedInByComputer.set(computer, authenticated)
  return {
    items: connectorItems(
      connectors,
      valueOr(servicesState, null),
      authenticated ? 'cn' : 'global',
      getLanguage(),
    ),
    notices: unavailable
      ? [{ source: 'connectors', reason: 'unavailable', message: unavailable.unreadBecause }]
      : authenticated
        ? []
        : [{ source: 'connectors', reason: 'account' }],
  }
}

// ---- Hosted apps

async function listApps(computer: ComputerClient): Promise<AppsListing> {
  const { availability } = await computer.query('tarnApps.getStatus', {}, appsStatusShape)
  if (availability !== 'ready') return { items: [], notices: [appsNotice(availability)] }
  try {
    const [listed, connected] = await Promise.all([
      computer.query('tarnApps.listToolkits', { all: true }, hostedAppsShape, SLOW_REQUEST_OPTIONS),
      computer.query('tarnApps.listConnections', {}, hostedAppConnectionsShape),
    ])
    return { items: appItems(listed.toolkits, connected.connections), notices: [] }
  } catch (failure) {
    if (!(failure instanceof TarnRpcError) || !failure.code) throw failure
    return { items: [], notices: [appsNotice(failure.code, failure.message)] }
  }
}

const REASON_BY_CODE: ReadonlyMap<string, AppsNotice['reason']> = new Map([
  ['authentication-required', 'signIn'],
  ['authentication_required', 'signIn'],
  ['login-account-required', 'account'],
  ['apps_login_account_required', 'account'],
  ['unconfigured', 'unconfigured'],
  ['apps_unconfigured', 'unconfigured'],
])

function appsNotice(code: string, message?: string): AppsNotice {
  const reason = REASON_BY_CODE.get(code) ?? 'unavailable'
  return { source: 'apps', reason, ...(reason === 'unavailable' && message && { message }) }
}

// ---- Plugins

async function listPlugins(computer: ComputerClient, project: WithOptionalProjectId): Promise<AppsListing> {
  const [pluginSupport, cwd, uninstalled] = await Promise.all([
    pluginProviders(computer),
    discoveryCwd(computer, project),
    catchAsUnavailable(uninstalledPlugins.read(computer)),
  ])
  const supported = pluginSupport.flatMap(([provider, canList]) => (canList === true ? provider : []))
  const providers = supported.length > 0 ? supported : ['codex']
  const results = await Promise.all(providers.map(provider => fetchProviderPlugins(computer, provider, cwd)))
  const language = getLanguage()
  // Only the settings say whether the guide and the developer plugin are installed. If they can't be read, leave both
  // out.
  const officialSettings = isUnavailable(uninstalled) ? null : { officialPlugins: { uninstalled } }
  const catalog = tarnCatalogFallbackPluginItems('codex', 'Tarn', language)
  const bundledItems = [
    ...(officialSettings
      ? [tarnDeveloperOfficialAppItem(isTarnDeveloperPluginInstalled(officialSettings), language)]
      : []),
    ...tarnOfficialDefaultAppItems('codex', language),
  ]
  const localizedItems = new Map([...catalog, ...bundledItems].map(item => [item.id, item]))
  const items = new ItemList(
    officialSettings
      ? [tarnGuideOfficialAppItem(isTarnGuidePluginInstalled(officialSettings), language)]
      : [],
  )
  for (const { provider, label, plugins } of results) {
    const providerItems = pluginItems(provider, label, plugins)
    // The computer sends names and descriptions in English only. The Chinese ones come from the app.
    items.add(
      {
        en: providerItems,
        zh: providerItems.map(item => withLocalizedText(item, localizedItems.get(item.id))),
      }[language],
    )
  }
  const listedMarketplaces = results.flatMap(({ plugins }) => plugins.marketplaces)
  if (!listedMarketplaces.some(({ name }) => name === TARN_PLUGIN_CATALOG_MARKETPLACE_NAME)) {
    items.addMissing(catalog)
  }
  items.addMissing(bundledItems)
  return {
    items: items.all,
    notices: [
      ...(isUnavailable(uninstalled)
        ? [{ source: 'plugins', reason: 'unavailable', message: uninstalled.unreadBecause } as const]
        : []),
      ...pluginSupport.flatMap(([provider, canList]) =>
        isUnavailable(canList) ? pluginsUnavailableNotice(provider, canList.unreadBecause) : [],
      ),
      // If no agent is known to support plugins, Codex was only queried as a fallback. Don't show its failure to the
      // user.
      ...(supported.length > 0 ? results.flatMap(({ notice }) => notice ?? []) : []),
    ],
    marketplaces: results.flatMap(({ provider, label, plugins }) =>
      marketplaceSources(provider, label, plugins),
    ),
  }
}

function withLocalizedText(item: AppItem, localized: AppItem | undefined): AppItem {
  if (!localized) return item
  const { name, description } = localized
  return { ...item, name, description, about: description }
}

class ItemList {
  readonly all: AppItem[]
  private readonly ids: Set<string>

  constructor(first: AppItem[]) {
    this.all = first
    this.ids = new Set(first.map(({ id }) => id))
  }

  add(more: readonly AppItem[]): void {
    for (const item of more) {
      this.all.push(item)
      this.ids.add(item.id)
    }
  }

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

const EMPTY_LISTING: PluginListing = { marketplaces: [], marketplaceLoadErrors: [], featuredPluginIds: [] }

function pluginsUnavailableNotice(provider: string, message: string): AppsNotice {
  const label = PROVIDER_LABELS.get(provider) ?? provider
  return { source: 'plugins', reason: 'unavailable', provider: label, message }
}

/**
 * Loads the plugins of one agent. If this fails, returns the reason as a notice, so that the plugins of other agents
 * are still shown.
 */
async function fetchProviderPlugins(
  computer: ComputerClient,
  provider: string,
  cwd: { cwd?: string },
): Promise<ProviderPlugins> {
  const label = PROVIDER_LABELS.get(provider) ?? provider
  try {
    const request = { provider, ...cwd, catalog: { limit: 60 } }
    const plugins = await computer.query(
      'provider.listPlugins',
      request,
      listPluginsResponseShape,
      SLOW_REQUEST_OPTIONS,
    )
    const [loadError] = plugins.marketplaceLoadErrors
    const hasFailed = plugins.marketplaces.length === 0 && loadError !== undefined
    return {
      provider,
      label,
      plugins,
      ...(hasFailed && { notice: pluginsUnavailableNotice(provider, loadError.message) }),
    }
  } catch (failure) {
    // Without a connection, the requests for the other agents fail, too. If the computer is too busy, don't return an
    // empty list, because all installed plugins would be offered for installation again.
    if (isConnectionError(failure) || deliveryStatus(failure) === 'not sent') throw failure
    const message = failure instanceof Error ? failure.message : String(failure)
    return { provider, label, plugins: EMPTY_LISTING, notice: pluginsUnavailableNotice(provider, message) }
  }
}

// ---- Skills

async function listSkills(computer: ComputerClient, project: WithOptionalProjectId): Promise<AppsListing> {
  const cwd = await discoveryCwd(computer, project)
  const [{ skills }, servicesState, disabled] = await Promise.all([
    computer.query('provider.listSkillsCatalog', cwd, skillsCatalogShape, SLOW_REQUEST_OPTIONS),
    services(computer),
    disabledSkills.read(computer),
  ])
  // Leave out the skills of services, which would be listed twice.
  return { items: skillItems(skills, valueOr(servicesState, null)?.skills, disabled), notices: [] }
}
