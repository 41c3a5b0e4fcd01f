// Where the plugin that an agent suggests is installed from: at once, or on its own page where it must be set up.
import type { AppRef } from '@/tarn/apps/records'
import type { PluginSuggestion } from '@/tarn/conversation/types'

export type SuggestionTarget = { routeId: string } | { ref: AppRef }

// Provisional: the lists of connectors and services will say so themselves.
const CONNECTORS_TO_SET_UP: ReadonlySet<string> = new Set([
  'slack',
  'amap',
  'baidu_maps',
  'tencent_maps',
  'didi',
  'mcdonalds_cn',
])
const SERVICES_WITH_QR_SIGN_IN: ReadonlySet<string> = new Set(['douyin'])

export function resolveMobileSuggestionTarget(suggestion: PluginSuggestion): SuggestionTarget {
  const { sourceKind, pluginId, connectorPresetId } = suggestion
  if (sourceKind === 'tarn-app') return appTarget(suggestion)
  // A service plugin that carries a connector preset is handled as a connector. This check has to
  // stay above the plain service branch, which doesn't look at the preset.
  if (sourceKind === 'mcp-connector' || (sourceKind === 'tarn-service-plugin' && connectorPresetId)) {
    return connectorTarget(connectorPresetId)
  }
  if (sourceKind === 'tarn-service-plugin') {
    // Without an explicit service id, the plugin id minus its suffix is used:
    // 'douyin@tarn-connector-apps' gives 'douyin', which is in the QR set and leads to the route
    // 'service:douyin'.
    const serviceId = suggestion.servicePluginId ?? pluginId.replace(/@tarn-connector-apps$/, '')
    if (SERVICES_WITH_QR_SIGN_IN.has(serviceId)) return { routeId: `service:${serviceId}` }
    return { ref: { kind: 'service', pluginId: serviceId } }
  }
  if (pluginId === 'tarn-developer@tarn-bundled') return { ref: { kind: 'official', pluginId } }
  // Every other source kind ends here. A missing name is the plugin id up to its first @, so
  // 'notes@x@y' becomes 'notes'.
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
  // A missing `signIn` counts as managed, so it installs directly.
  if (signIn && signIn !== 'managed') return { routeId: `app:${slug}` }
  return { ref: { kind: 'app', slug, connectionId: null } }
}

function connectorTarget(presetId?: string): SuggestionTarget {
  // Without a preset id, the result is a direct install with a null preset.
  if (presetId && CONNECTORS_TO_SET_UP.has(presetId)) return { routeId: `connector:${presetId}` }
  return { ref: { kind: 'connector', presetId: presetId ?? null, connectorId: null } }
}
