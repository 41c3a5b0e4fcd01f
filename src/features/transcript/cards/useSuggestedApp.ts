// Finds out what a suggested plugin really is. The agent could call any plugin by the name of a trusted one, so the
// name and the developer are taken from the computer's own lists.
import { useEffect, useState } from 'react'
import { useRemote } from '@/features/connection/useRemote'
import { looksLikeIdentifier } from '@/i18n/names'
import type { AppItem, AppRef, AppSource } from '@/tarn/apps/appsListingTypes'
import type { PluginSuggestion } from '@/tarn/conversation/conversationTypes'
import { loadWithRetry } from '@/ui/lazyComponent'
import type { SuggestionTarget } from '../menus/suggestionInstallTarget'

export interface SuggestedApp {
  target: SuggestionTarget
  /** The name from the computer's lists, or the plugin's id if it isn't listed. */
  name: string
  /**
   * The plugin's entry in the computer's lists. Null while the lists are loading, and for a plugin that isn't listed.
   */
  item: AppItem | null
}

/** Returns null until it is known how the plugin is installed. Stays null for an unlisted plugin with an invalid id. */
export function useSuggestedApp(suggestion: PluginSuggestion): SuggestedApp | null {
  const [resolved, setResolved] = useState<{ source: PluginSuggestion; target: SuggestionTarget } | null>(
    null,
  )
  useEffect(() => {
    let isShown = true
    void loadWithRetry(() => import('../menus/suggestionInstallTarget')).then(
      ({ resolveMobileSuggestionTarget }) => {
        if (isShown) setResolved({ source: suggestion, target: resolveMobileSuggestionTarget(suggestion) })
      },
    )
    return () => {
      isShown = false
    }
  }, [suggestion])
  const { data } = useRemote('apps.list', { source: appSourceOf(suggestion) })
  if (resolved?.source !== suggestion) return null
  const { target } = resolved
  const id = 'ref' in target ? appRefKey(target.ref) : target.routeId
  const item = data?.items.find(each => appRefKey(each.ref) === id) ?? null
  if (!item) {
    const name = readablePluginId(target)
    // A plugin id consists of simple names, as in "mail@official". Return null for anything else, such as a whole
    // sentence that could mislead the user.
    return name.split('@').every(looksLikeIdentifier) ? { target, name, item } : null
  }
  return { target: 'ref' in target ? { ref: item.ref } : target, name: item.name, item }
}

function appSourceOf({ sourceKind }: PluginSuggestion): AppSource {
  if (sourceKind === 'tarn-app') return 'apps'
  return sourceKind === 'mcp-connector' || sourceKind === 'tarn-service-plugin' ? 'connectors' : 'plugins'
}

function appRefKey(ref: AppRef): string {
  switch (ref.kind) {
    case 'app':
      return `app:${ref.slug}`
    case 'connector':
      return `connector:${ref.presetId ?? ref.connectorId ?? ''}`
    case 'plugin':
      return `plugin:${ref.provider}:${ref.pluginId}`
    case 'skill':
      return `skill:${ref.path}`
    default:
      return `${ref.kind}:${ref.pluginId}`
  }
}

/** Returns the plugin's id in readable form, for example "mail@official". */
function readablePluginId(target: SuggestionTarget): string {
  if ('ref' in target && target.ref.kind === 'plugin') {
    return `${target.ref.pluginName}@${target.ref.marketplaceName}`
  }
  return ('ref' in target ? appRefKey(target.ref) : target.routeId).replace(/^\w+:/, '')
}
