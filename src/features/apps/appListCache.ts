// Caches the computer's app lists in memory. All screens share the cache, so an app that was just connected on the apps
// screens can be mentioned in every chat.
import { cachePerPairing } from '@/features/connection/pairingCache'
import { PROVIDER_LABELS } from '@/tarn/agentProviders'
import { type AppMention, chatApp, isSameApp } from '@/tarn/appChatReference'
import { APP_SOURCES, type AppItem, type AppSource, type AppsListing } from '@/tarn/apps/appsListingTypes'
import type { Stop } from '@/tarn/clock'
import { ListenerSet } from '@/tarn/listeners'
import type { RunCommand } from '@/tarn/methods/command'
import { structuralEqual } from '@/tarn/structuralEqual'

export type AppListingsBySource = Readonly<Partial<Record<AppSource, AppsListing>>>

/** The lists that differ between projects. */
const PROJECT_SOURCES: ReadonlySet<AppSource> = new Set(['plugins', 'skills'])

interface CachedListing {
  listing: AppsListing
  /** Number of the request that returned this listing. */
  requestNumber: number
}

export class AppListCache {
  private readonly cachedListings = new Map<string, CachedListing>()
  private readonly listingsByProject = new Map<string | undefined, AppListingsBySource>()
  private requestCount = 0
  private readonly listeners = new ListenerSet()

  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  /** Returns the same object until one of the lists changes. */
  readonly listingsFor = (projectId: string | undefined): AppListingsBySource => {
    const listings = this.listingsByProject.get(projectId) ?? this.collectCachedListings(projectId)
    this.listingsByProject.set(projectId, listings)
    return listings
  }

  /** Loads one list from the computer. If that fails, this rejects and keeps the cached list. */
  readonly load = async (
    command: RunCommand,
    source: AppSource,
    projectId: string | undefined,
  ): Promise<void> => {
    const requestNumber = ++this.requestCount
    const fresh = await command('apps.list', { source, ...(projectId && { projectId }) })
    const key = cacheKey(source, projectId)
    const cached = this.cachedListings.get(key)
    // Responses can arrive out of order. Ignore a response to an earlier request, because it would undo newer changes.
    if (cached && cached.requestNumber > requestNumber) return
    const listing = restoreUnavailableItems(fresh, cached?.listing)
    const isSame = structuralEqual(listing, cached?.listing)
    this.cachedListings.set(key, { listing: cached && isSame ? cached.listing : listing, requestNumber })
    if (isSame) return
    this.listingsByProject.clear()
    this.listeners.notify()
  }

  private collectCachedListings(projectId: string | undefined): AppListingsBySource {
    const lists = APP_SOURCES.map(source => [
      source,
      this.cachedListings.get(cacheKey(source, projectId))?.listing,
    ])
    return Object.fromEntries(lists.filter(([, listing]) => listing))
  }
}

const cacheKey = (source: AppSource, projectId: string | undefined) =>
  JSON.stringify([source, PROJECT_SOURCES.has(source) ? projectId : undefined])

export const appListCacheOf = cachePerPairing(() => new AppListCache())

/** Whether it is certain that the app isn't connected. Returns false if a list is missing or incomplete. */
export function isAppDisconnected({ apps, connectors }: AppListingsBySource, app: AppMention): boolean {
  const matchesApp = (item: AppItem) => isSameApp(chatApp(item)?.mention, app)
  return [apps, connectors].every(
    list =>
      list && !list.notices.some(({ reason }) => reason === 'unavailable') && !list.items.some(matchesApp),
  )
}

/**
 * Adds the cached items that the computer couldn't list this time. Otherwise a connected app would disappear while its
 * service is busy.
 */
function restoreUnavailableItems(fresh: AppsListing, cached: AppsListing | undefined): AppsListing {
  const unavailableNotices = fresh.notices.filter(({ reason }) => reason === 'unavailable')
  if (!cached || unavailableNotices.length === 0) return fresh
  const unavailableProviders = new Set(unavailableNotices.map(({ provider }) => provider))
  // If the new list contains any service, the computer knows which services are installed, and only the account
  // couldn't be read. Don't restore cached services then.
  const hasServices = fresh.items.some(({ ref }) => ref.kind === 'service')
  const isUnavailable = ({ ref }: AppItem) =>
    ref.kind === 'app' ||
    (ref.kind === 'service' && !hasServices) ||
    (ref.kind === 'official' && unavailableProviders.has(undefined)) ||
    (ref.kind === 'plugin' && unavailableProviders.has(PROVIDER_LABELS.get(ref.provider) ?? ref.provider))
  const items = cached.items.filter(isUnavailable)
  const ids = new Set(items.map(({ id }) => id))
  const { marketplaces } = fresh
  return {
    ...fresh,
    // The catalog lists some plugins of an agent even if the agent doesn't respond. The cached items replace them,
    // because they are more accurate.
    items: [...fresh.items.filter(({ id }) => !ids.has(id)), ...items],
    ...(marketplaces && {
      marketplaces: [
        ...marketplaces,
        ...(cached.marketplaces ?? []).filter(({ providerLabel }) => unavailableProviders.has(providerLabel)),
      ],
    }),
  }
}
