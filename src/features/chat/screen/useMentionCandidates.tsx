// The apps, skills and Tarnbots that can be mentioned in a message. The cached lists of apps and skills are reloaded at
// most once a minute.
import { useMemo, useSyncExternalStore } from 'react'
import { appListCacheOf } from '@/features/apps/appListCache'
import type { MentionCandidate } from '@/features/composer/mentions/mentions'
import { cachePerPairing, usePerPairingCache } from '@/features/connection/pairingCache'
import { useConnectionStore, useIsComputerConnected } from '@/features/connection/useConnection'
import { TarnbotAvatar } from '@/features/roster/TarnbotAvatar'
import { useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import { t, tMaybe } from '@/i18n'
import type { Tarnbot } from '@/tarn/adapter/workspaceCatalog'
import { chatApp } from '@/tarn/appChatReference'
import type { AppItem } from '@/tarn/apps/appsListingTypes'
import { useWhileVisible } from '@/ui/activity/useWhileVisible'

/** Delay before the first refresh, so that it doesn't slow down the opening of the chat. */
const REFRESH_DELAY_MS = 900
const REFRESH_INTERVAL_MS = 60_000
/**
 * The order matters: when two lists contain the same app id, the entry from the earlier source is
 * kept.
 */
const SOURCES = ['apps', 'connectors', 'skills'] as const

/**
 * A Tarnbot's face is either a mascot or an icon, and `tarnbotCandidate` checks which of the two
 * keys is present.
 */
type MentionableTarnbot = Pick<Tarnbot, 'id' | 'name' | 'color'> & ({ mascot: string } | { icon: string })

/** When each project's lists were last requested. */
const refreshTimes = cachePerPairing(() => new Map<string | undefined, number>())

/** `bots` defaults to all Tarnbots. */
export function useMentionCandidates(
  projectId: string | undefined,
  bots?: readonly MentionableTarnbot[],
): readonly MentionCandidate[] {
  const { command } = useConnectionStore().value()
  const connected = useIsComputerConnected()
  const appLists = usePerPairingCache(appListCacheOf)
  // The times are kept outside the component, so closing and reopening a chat doesn't restart the
  // minute.
  const lastRefreshAt = usePerPairingCache(refreshTimes)
  const allTarnbots = useWorkspaceSelector(workspace => workspace.tarnbots)
  const tarnbots = bots ?? allTarnbots
  // `useSyncExternalStore` compares snapshots by identity, so `listingsFor` has to return the same
  // object until the lists change. A new object for each call would render endlessly.
  const read = () => appLists.listingsFor(projectId)
  const lists = useSyncExternalStore(appLists.subscribe, read, read)

  // The key contains the project and turns null while the computer is disconnected, so a change of
  // either starts the effect afresh.
  useWhileVisible(
    () => {
      // A project without a recorded time counts as loaded at 0, which puts its due time far in
      // the past.
      const dueAt = (lastRefreshAt.get(projectId) ?? 0) + REFRESH_INTERVAL_MS
      const refresh = async () => {
        // Recorded before the requests start, so that a rerun of the effect while they are pending
        // waits for the interval instead of loading again.
        lastRefreshAt.set(projectId, Date.now())
        // `allSettled` lets each source fail on its own. One success out of three is enough to
        // keep the recorded time.
        const results = await Promise.allSettled(
          SOURCES.map(source => appLists.load(command, source, projectId)),
        )
        // If every request failed, try again as soon as the connection is back.
        if (results.every(({ status }) => status === 'rejected')) lastRefreshAt.delete(projectId)
      }
      // For lists requested 20 seconds ago this waits the remaining 40 seconds. If they are
      // overdue or were never requested, the difference is negative and the 900 ms apply.
      const timer = setTimeout(refresh, Math.max(REFRESH_DELAY_MS, dueAt - Date.now()))
      // This cancels only a refresh that hasn't started. Requests under way continue and can still
      // fill the cache.
      return () => clearTimeout(timer)
    },
    connected ? `in ${projectId}` : null,
  )

  return useMemo(() => {
    // A source that hasn't been loaded yet counts as empty, so the other lists can be offered
    // meanwhile.
    const apps = uniqueApps(SOURCES.flatMap(source => lists[source]?.items ?? []))
    return [...apps.flatMap(appCandidate), ...tarnbots.map(tarnbotCandidate)]
  }, [lists, tarnbots])
}

/** Returns the first app with each id. */
function uniqueApps(apps: readonly AppItem[]): AppItem[] {
  const appsById = new Map<string, AppItem>()
  // The check keeps a later duplicate from replacing the first entry. A Map also preserves
  // insertion order, so the result follows the order of the sources.
  for (const app of apps) if (!appsById.has(app.id)) appsById.set(app.id, app)
  return [...appsById.values()]
}

/**
 * Returns a list of one or none, so that `flatMap` can convert and filter in one pass.
 */
function appCandidate(app: AppItem): MentionCandidate[] {
  const isSkill = app.kind === 'skill'
  const connected = app.state === 'connected'
  // Skills are offered whatever their state, but any other kind of app must be connected.
  if (!isSkill && !connected) return []
  const mentionable = chatApp(app)
  return [
    {
      id: `${app.kind}:${app.id}`,
      category: isSkill ? 'skill' : 'app',
      label: app.name,
      subtitle: tMaybe(app.description),
      icon: isSkill ? 'sparkle' : 'plug',
      connected,
      keywords: [app.id, app.kind, app.category],
      ...(mentionable && { appMention: mentionable.mention }),
      ...(app.skillName && { value: app.skillName }),
    },
  ]
}

/**
 * The rest pattern collects whichever of `mascot` and `icon` the Tarnbot has, which keeps the
 * union intact for the `in` check.
 */
const tarnbotCandidate = ({ id, name, color, ...face }: MentionableTarnbot): MentionCandidate => ({
  id: `bot:${id}`,
  category: 'bot',
  label: name,
  avatar: (
    <TarnbotAvatar icon={'icon' in face ? face.icon : face.mascot} color={color} size={20} dotStatus="none" />
  ),
  subtitle: t({ en: 'Tarnbot', zh: 'Tarnbot 助手' }),
  icon: 'sparkle',
  value: id,
})
