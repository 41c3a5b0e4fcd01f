// Finds out whether a suggested plugin can be installed directly, or has to be set up on its own page. Loaded only when
// needed, because it includes the tables of all connectors and services.
import { findMcpConnectorPreset } from '@tarn/shared/mcpConnectors'
import type { AppRef } from '@/tarn/apps/appsListingTypes'
import { findTarnServicePlugin } from '@/tarn/apps/services/servicePlugins'
import type { PluginSuggestion } from '@/tarn/conversation/conversationTypes'

/**
 * How a plugin is installed: directly (`ref`), or on its own page with the id `routeId`, because the user has to enter
 * something first.
 */
export type SuggestionTarget = { routeId: string } | { ref: AppRef }

export function resolveMobileSuggestionTarget(suggestion: PluginSuggestion): SuggestionTarget {
  const { sourceKind, pluginId, connectorPresetId } = suggestion
  if (sourceKind === 'tarn-app') return appTarget(suggestion)
  if (sourceKind === 'mcp-connector' || (sourceKind === 'tarn-service-plugin' && connectorPresetId)) {
    return connectorTarget(connectorPresetId)
  }
  if (sourceKind === 'tarn-service-plugin') {
    const serviceId = suggestion.servicePluginId ?? pluginId.replace(/@tarn-connector-apps$/, '')
    if (findTarnServicePlugin(serviceId)?.authKind === 'qr') return { routeId: `service:${serviceId}` }
    return { ref: { kind: 'service', pluginId: serviceId } }
  }
  if (pluginId === 'tarn-developer@tarn-bundled') return { ref: { kind: 'official', pluginId } }
  return {
    ref: {
      kind: 'plugin',
      provider: 'codex',
      pluginId,
      pluginName: suggestion.pluginName ?? pluginId.replace(/@.*$/s, ''),
      marketplacePath: null,
      marketplaceName: suggestion.marketplaceName ?? 'tarn-catalog',
    },
  }
}

function appTarget({ toolkitSlug, pluginId, signIn }: PluginSuggestion): SuggestionTarget {
  const slug = toolkitSlug ?? pluginId.replace(/@tarn-apps$/, '')
  if (signIn && signIn !== 'managed') return { routeId: `app:${slug}` }
  return { ref: { kind: 'app', slug, connectionId: null } }
}

function connectorTarget(presetId?: string): SuggestionTarget {
  const preset = findMcpConnectorPreset(presetId)
  if (preset?.apiKey || preset?.requiresOwnApp) return { routeId: `connector:${preset.id}` }
  return { ref: { kind: 'connector', presetId: presetId ?? null, connectorId: null } }
}
