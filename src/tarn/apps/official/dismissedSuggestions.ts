// Plugin suggestions that the user dismissed. The computer stores the list and doesn't repeat these suggestions for a
// week.
import type { DismissedPluginSuggestion, OfficialPluginSettings } from './officialPlugin'

export const PLUGIN_SUGGESTION_DISMISS_COOLDOWN_MS = 7 * 24 * 60 * 60 * 1000
export const PLUGIN_SUGGESTION_MAX_DISMISSED = 200

/**
 * Returns the new list, newest first. If a plugin is dismissed again, its week starts again. With `dismissed: false`,
 * the plugin is removed from the list.
 */
export function upsertDismissedPluginSuggestion(
  list: readonly DismissedPluginSuggestion[] | undefined,
  pluginId: string,
  dismissed: boolean,
  dismissedAt = new Date().toISOString(),
): DismissedPluginSuggestion[] {
  const others = (list ?? []).filter(each => each.pluginId !== pluginId)
  return dismissed ? [{ pluginId, dismissedAt }, ...others].slice(0, PLUGIN_SUGGESTION_MAX_DISMISSED) : others
}

export function activeDismissedSuggestionPluginIds(
  settings: OfficialPluginSettings | undefined,
  now = Date.now(),
): Set<string> {
  const active = (settings?.officialPlugins?.dismissedSuggestions ?? []).filter(
    // An invalid date counts as expired, because any comparison with NaN is false.
    ({ dismissedAt }) => now - Date.parse(dismissedAt) < PLUGIN_SUGGESTION_DISMISS_COOLDOWN_MS,
  )
  return new Set(active.map(({ pluginId }) => pluginId))
}
