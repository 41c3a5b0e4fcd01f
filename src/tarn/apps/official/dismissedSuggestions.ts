// The plugin suggestions that the user dismissed. The computer keeps the list and respects it for a week.
import type { DismissedPluginSuggestion, OfficialPluginSettings } from './officialPlugin'

export const PLUGIN_SUGGESTION_DISMISS_COOLDOWN_MS = 7 * 24 * 60 * 60 * 1000
export const PLUGIN_SUGGESTION_MAX_DISMISSED = 200

/** The newest first. Undoing takes the plugin out; dismissing it again starts its week anew. */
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
    // What is no date is never later.
    ({ dismissedAt }) => now - Date.parse(dismissedAt) < PLUGIN_SUGGESTION_DISMISS_COOLDOWN_MS,
  )
  return new Set(active.map(({ pluginId }) => pluginId))
}
