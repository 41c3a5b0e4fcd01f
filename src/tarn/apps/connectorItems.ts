// Builds the items of connectors and services: those that the user can add, and those that the computer already has.
import {
  findMcpConnectorPreset,
  isMcpConnectorPresetListed,
  MCP_CONNECTOR_PRESETS,
  type McpConnectorPreset,
  mcpConnectorServerName,
} from '@tarn/shared/mcpConnectors'
import type { Language } from '@/i18n'
import type { McpConnectorRecord, ServicePluginsState } from './appResponseShapes'
import type { AppItem, AppItemState, AppShelfKey, CredentialField } from './appsListingTypes'
import {
  TARN_SERVICE_PLUGINS,
  tarnServicePluginForPreset,
  tarnServicePluginInfo,
} from './services/servicePlugins'
import type { ServiceCategory, TarnServicePlugin } from './services/thirdPartyServiceTable'
import { createAppLinks, hostOf, withoutApiKey } from './webUrls'

/**
 * Turns connector records and the state of the service plugins into items for the apps list; it
 * works on the given data and sends no requests. `connectorItems` first decides which connector
 * stands for which preset, then lists the presets, the remaining connectors and finally the
 * services that have no connector preset. Both it and `connectorItemId` find a connector's preset
 * through `findListedPreset`, so they agree on which presets count as listed. `signInFields`
 * chooses the sign-in form for presets and custom connectors alike.
 */
type AppsRegion = 'cn' | 'global'

export const CONNECTOR_KEY_FIELD: CredentialField = {
  name: 'apiKey',
  label: 'API key',
  secret: true,
  required: true,
}
/**
 * Both values are required for presets that need the user's own app. Custom connectors use the
 * copy derived below, in which the secret is optional.
 */
export const CONNECTOR_OWN_APP_FIELDS: readonly CredentialField[] = [
  { name: 'clientId', label: 'Client ID', secret: false, required: true },
  { name: 'clientSecret', label: 'Client secret', secret: true, required: true },
]
/** The form for adding a custom connector doesn't require a client secret, either. */
const CUSTOM_CONNECTOR_OWN_APP_FIELDS = CONNECTOR_OWN_APP_FIELDS.map(field =>
  field.name === 'clientSecret' ? { ...field, required: false } : field,
)

/** Sections of the apps list for the connectors in the category "popular", which has no section of its own. */
const POPULAR_CONNECTOR_SHELVES: ReadonlyMap<string, AppShelfKey> = new Map([
  ['supabase', 'developer'],
  ['vercel', 'developer'],
  ['slack', 'communication'],
  ['linear', 'productivity'],
  ['notion', 'productivity'],
  ['stripe', 'finance'],
])

/**
 * The `Record` type makes the compiler demand a shelf for each service category, so there is no
 * fallback here, unlike for popular connectors.
 */
const SHELF_BY_SERVICE_CATEGORY: Readonly<Record<ServiceCategory, AppShelfKey>> = {
  Productivity: 'productivity',
  Finance: 'finance',
  Entertainment: 'other',
  Travel: 'life',
  'Education & Research': 'life',
}

/**
 * The order of the result is fixed: presets, then custom connectors, then services. A preset or
 * service that is already set up stays in the list even if its region would hide it, because the
 * user must still be able to manage it.
 */
export function connectorItems(
  connectors: readonly McpConnectorRecord[],
  /** Null if the installed services couldn't be read. No services are listed then. */
  services: ServicePluginsState | null,
  region: AppsRegion,
  language: Language = 'en',
): AppItem[] {
  // Contains no connector whose preset is unknown or unlisted. Such a connector ends up among the
  // custom ones below.
  const connectorByPresetId = new Map<unknown, McpConnectorRecord>()
  // If there are several connectors with the same preset, only the first one is shown as this preset. The others are
  // listed by their URL.
  for (const connector of connectors) {
    const preset = findListedPreset(connector)
    if (preset && !connectorByPresetId.has(preset.id)) connectorByPresetId.set(preset.id, connector)
  }
  // The set compares records by identity, so it must hold the same objects as `connectors`. For
  // example, of two connectors with one listed preset, the first is in the set and the second is
  // not, so the second becomes a custom item.
  const presetConnectors = new Set(connectorByPresetId.values())
  // Restricts just the region "cn": such an item is offered if the user's region is "cn" too.
  // Items with another region, or with none, are offered everywhere. Services without a region are
  // passed in as "cn" below, so the default differs between presets and services.
  const isOffered = (itemRegion: string | undefined) => itemRegion !== 'cn' || region === 'cn'
  // If `services` is null, this is an empty set.
  const installed = new Set(services?.installed)
  return [
    ...MCP_CONNECTOR_PRESETS.filter(
      preset =>
        isMcpConnectorPresetListed(preset) &&
        (connectorByPresetId.has(preset.id) || isOffered(preset.region)),
    ).map(preset => presetConnectorItem(preset, connectorByPresetId.get(preset.id))),
    ...connectors.filter(connector => !presetConnectors.has(connector)).map(customConnectorItem),
    ...(services ? TARN_SERVICE_PLUGINS : [])
      .filter(plugin => plugin.connectorPresetId === null)
      .filter(plugin => installed.has(plugin.id) || isOffered(plugin.region ?? 'cn'))
      .map(plugin => serviceItem(plugin, installed.has(plugin.id), language)),
  ]
}

/**
 * Returns the preset under which a connector is listed. Null if this app doesn't list or know the preset. The connector
 * is then shown by its URL.
 */
function findListedPreset({ presetId }: Pick<McpConnectorRecord, 'presetId'>): McpConnectorPreset | null {
  // A preset that is known but not listed gives null as well. Otherwise its connector would be
  // assigned to a preset item that the list leaves out, and would disappear.
  const preset = findMcpConnectorPreset(presetId)
  return preset && isMcpConnectorPresetListed(preset) ? preset : null
}

/**
 * Looks at one connector on its own. The strings must match the IDs that the item builders below
 * create: a listed preset with the ID "x" gives "connector:x", and a connector without one, with
 * the connector ID "7", gives "connector:custom:7".
 */
export function connectorItemId(connector: Pick<McpConnectorRecord, 'presetId' | 'connectorId'>): string {
  const preset = findListedPreset(connector)
  return preset ? `connector:${preset.id}` : customConnectorItemId(connector.connectorId)
}

/**
 * A status other than "connected" counts as needing attention, including one that this code
 * doesn't know.
 */
const connectorState = ({ status }: McpConnectorRecord): AppItemState =>
  status === 'connected' ? 'connected' : 'attention'

/**
 * The order of the checks matters: if a connector needs a key and also its own app, the form asks
 * for the key. Sign-in in the browser has no `fields` at all.
 */
function signInFields(
  needsKey: boolean,
  needsOwnApp: boolean,
  ownAppFields = CONNECTOR_OWN_APP_FIELDS,
): Pick<AppItem, 'signIn' | 'fields'> {
  if (needsKey) return { signIn: 'fields', fields: [CONNECTOR_KEY_FIELD] }
  if (needsOwnApp) return { signIn: 'ownApp', fields: ownAppFields }
  return { signIn: 'browser' }
}

/**
 * Used with and without an existing connector. Without one, the state is "available",
 * `connectorId` is null and `endpoint` is left out. The server name then comes from the preset's
 * ID, as it does if the connector's own server name is empty.
 */
function presetConnectorItem(preset: McpConnectorPreset, connector: McpConnectorRecord | undefined): AppItem {
  const { id, category, iconUrl, docsUrl, apiKeyUrl, appSetupUrl } = preset
  // "popular" isn't a shelf, so it is split into the `featured` flag and a real shelf. For
  // example, a popular preset with the ID "stripe" goes to "finance", and a popular one that isn't
  // in the map goes to "other".
  const isPopular = category === 'popular'
  const host = preset.iconHost ?? hostOf(preset.url)
  const skillName = tarnServicePluginForPreset(id)?.skillName
  return {
    id: `connector:${id}`,
    kind: 'connector',
    name: preset.name,
    description: preset.description,
    category: isPopular ? (POPULAR_CONNECTOR_SHELVES.get(id) ?? 'other') : category,
    featured: isPopular,
    icon: { ...(iconUrl && { url: iconUrl }), ...(host && { host }) },
    state: connector ? connectorState(connector) : 'available',
    ...signInFields(preset.apiKey !== undefined, preset.requiresOwnApp === true),
    ref: { kind: 'connector', presetId: id, connectorId: connector?.connectorId ?? null },
    links: createAppLinks({ docs: docsUrl, key: apiKeyUrl, appSetup: appSetupUrl }),
    serverName: connector?.serverName || mcpConnectorServerName(id),
    ...(connector && { endpoint: withoutApiKey(connector.url) }),
    ...(skillName && { skillName }),
  }
}

/**
 * The extra "custom:" keeps connector IDs apart from preset IDs, which share the prefix
 * "connector:".
 */
function customConnectorItemId(connectorId: string): string {
  return `connector:custom:${connectorId}`
}

function customConnectorItem(connector: McpConnectorRecord): AppItem {
  const { connectorId, name, url, serverName, authKind, usesOwnOAuthApp } = connector
  // Use this value wherever the address is shown. It serves as description, endpoint and address,
  // while the full URL goes into `ref` alone.
  const address = withoutApiKey(url)
  const host = hostOf(url)
  return {
    id: customConnectorItemId(connectorId),
    kind: 'connector',
    name,
    description: address,
    category: 'other',
    featured: false,
    icon: host ? { host } : {},
    state: connectorState(connector),
    ...signInFields(authKind === 'api-key', usesOwnOAuthApp, CUSTOM_CONNECTOR_OWN_APP_FIELDS),
    // The original URL is needed for connecting again. It may contain an API key, so never display it.
    ref: { kind: 'connector', presetId: null, connectorId, custom: { url, name } },
    origin: 'personal',
    links: [],
    serverName,
    endpoint: address,
    address,
  }
}

function serviceItem(plugin: TarnServicePlugin, isInstalled: boolean, language: Language): AppItem {
  const info = tarnServicePluginInfo(plugin)
  // Chinese falls back to English if the translation is missing or empty. If there is no text in
  // either language, the item gets no `requirements` field.
  const requirements = { en: info.requirements, zh: info.zhRequirements || info.requirements }[language]
  return {
    id: `service:${info.id}`,
    kind: 'service',
    name: info.name,
    description: { en: info.description, zh: info.zhDescription || info.description }[language],
    category: SHELF_BY_SERVICE_CATEGORY[info.category],
    featured: false,
    icon: { ...(info.iconUrl && { url: info.iconUrl }), host: info.iconHost },
    state: isInstalled ? 'connected' : 'available',
    signIn: info.authKind,
    ref: { kind: 'service', pluginId: info.id },
    links: createAppLinks({ docs: info.docsUrl }),
    skillName: info.skillName,
    ...(requirements && { requirements }),
  }
}
