// Lists the services that users can install. Names, texts and URLs come from the service's connector preset, if it has
// one.
import {
  defaultMcpConnectorName,
  findMcpConnectorPreset,
  isMcpConnectorPresetListed,
  mcpConnectorServerName,
} from '@tarn/shared/mcpConnectors'
import { SERVICE_PLUGIN_TABLE, type ServiceCategory, type TarnServicePlugin } from './thirdPartyServiceTable'

/** All services except unlisted ones and those whose connector preset is unlisted. */
export const TARN_SERVICE_PLUGINS: readonly TarnServicePlugin[] = SERVICE_PLUGIN_TABLE.filter(
  ({ unlisted, connectorPresetId }) => {
    if (unlisted) return false
    const preset = findMcpConnectorPreset(connectorPresetId)
    // A service without a preset stays. One that names a preset which can't be found is dropped,
    // just like one whose preset is unlisted.
    return connectorPresetId === null || (preset !== undefined && isMcpConnectorPresetListed(preset))
  },
)

/**
 * Both maps are built from the filtered list, so the lookups below return undefined for a service
 * that was left out.
 */
const pluginById = new Map(TARN_SERVICE_PLUGINS.map(plugin => [plugin.id, plugin]))
/**
 * Services without a preset share the key null and overwrite each other here, which does no harm
 * because lookups take a string.
 */
const pluginByPresetId = new Map(TARN_SERVICE_PLUGINS.map(plugin => [plugin.connectorPresetId, plugin]))

export function findTarnServicePlugin(id: string): TarnServicePlugin | undefined {
  return pluginById.get(id)
}

export function tarnServicePluginForPreset(presetId: string): TarnServicePlugin | undefined {
  return pluginByPresetId.get(presetId)
}

export interface TarnServicePluginInfo {
  id: string
  name: string
  description: string
  zhDescription: string | null
  /** May be empty. */
  docsUrl: string
  /**
   * Not necessarily a host: it falls back to the plugin ID.
   */
  iconHost: string
  iconUrl: string | null
  region: 'all' | 'cn' | 'global'
  authKind: 'qr' | 'none'
  category: ServiceCategory
  directorySection: 'catalog'
  developerName: string
  /**
   * Null, like mcpServerName, if the service has no connector preset.
   */
  connectorUrl: string | null
  mcpServerName: string | null
  /**
   * Comes from the service alone, even if it has a preset.
   */
  requirements: string | null
  zhRequirements: string | null
  skillName: string
}

/** Texts and URLs of the connector preset take precedence over the service's own. */
export function tarnServicePluginInfo(plugin: TarnServicePlugin): TarnServicePluginInfo {
  const preset = findMcpConnectorPreset(plugin.connectorPresetId)
  // With neither a preset nor a host of its own, the service "lamp" gets "lamp" as its host.
  const iconHost =
    preset?.iconHost ?? plugin.iconHost ?? (preset ? defaultMcpConnectorName(preset.url) : plugin.id)
  const siteIcon = iconHost.includes('.') ? `https://${iconHost}/favicon.ico` : null
  // The ?? operators skip only null and undefined, so an empty text in the preset still wins over
  // the service's own. A service without a category is filed under 'Travel' unless its preset is
  // in 'productivity'.
  return {
    id: plugin.id,
    name: preset?.name ?? plugin.name ?? plugin.id,
    description: preset?.description ?? plugin.description ?? '',
    zhDescription: preset?.zhDescription ?? plugin.zhDescription ?? null,
    docsUrl: preset?.docsUrl ?? plugin.docsUrl ?? '',
    iconHost,
    iconUrl: preset?.iconUrl ?? plugin.iconUrl ?? siteIcon,
    region: preset?.region ?? plugin.region ?? 'cn',
    authKind: plugin.authKind ?? 'none',
    category: plugin.category ?? (preset?.category === 'productivity' ? 'Productivity' : 'Travel'),
    directorySection: plugin.directorySection ?? 'catalog',
    developerName: plugin.developerName ?? 'Tarn',
    connectorUrl: preset?.url ?? null,
    mcpServerName: preset ? mcpConnectorServerName(preset.id) : null,
    requirements: plugin.requirements,
    zhRequirements: plugin.zhRequirements ?? null,
    skillName: plugin.skillName,
  }
}
