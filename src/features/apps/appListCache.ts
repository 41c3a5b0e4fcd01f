// What the phone knows of the computer's apps while it runs, whoever asked: what is connected on their pages can be
// mentioned in every chat at once.
import { cachePerPairing } from '@/features/connection/pairingCache'
import { PROVIDER_LABELS } from '@/tarn/agentProviders'
import { type AppMention, chatApp, isSameApp } from '@/tarn/appChatReference'
import { APP_SOURCES, type AppItem, type AppSource, type AppsListing } from '@/tarn/apps/records'
import type { Stop } from '@/tarn/clock'
import { Listeners } from '@/tarn/listeners'
import type { RunCommand } from '@/tarn/methods/command'
import { structuralEqual } from '@/tarn/structuralEqual'

export type AppListingsBySource = Readonly<Partial<Record<AppSource, AppsListing>>>

/** The others are the same in every project. */
const PROJECT_SOURCES: ReadonlySet<AppSource> = new Set(['plugins', 'skills'])

interface CachedListing {
  listing: AppsListing
  /** The how-manieth question told it. */
  requestNumber: number
}

export class AppListCache {
  private readonly cachedListings = new Map<string, CachedListing>()
  private readonly listingsByProject = new Map<string | undefined, AppListingsBySource>()
  private requestCount = 0
  private readonly listeners = new Listeners()

  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  /** The same object until one of the lists says something else. */
  readonly listingsFor = (projectId: string | undefined): AppListingsBySource => {
    const listings = this.listingsByProject.get(projectId) ?? this.collectCachedListings(projectId)
    this.listingsByProject.set(projectId, listings)
    return listings
  }

  /** Asks the computer. Rejects when it doesn't tell; what was known stays. */
  readonly load = async (
    command: RunCommand,
    source: AppSource,
    projectId: string | undefined,
  ): Promise<void> => {
    const requestNumber = ++this.requestCount
    const fresh = await command('apps.list', { source, ...(projectId && { projectId }) })
    const key = cacheKey(source, projectId)
    const cached = this.cachedListings.get(key)
    // An answer that was asked for earlier may come later, and would bring back what has changed since.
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

/** False also while that isn't known. */
export function isAppDisconnected({ apps, connectors }: AppListingsBySource, app: AppMention): boolean {
  const matchesApp = (item: AppItem) => isSameApp(chatApp(item)?.mention, app)
  return [apps, connectors].every(
    list =>
      list && !list.notices.some(({ reason }) => reason === 'unavailable') && !list.items.some(matchesApp),
  )
}

/** What the computer could not list this time is as it was: a busy service takes no connected app away. */
function restoreUnavailableItems(fresh: AppsListing, cached: AppsListing | undefined): AppsListing {
  const unavailableNotices = fresh.notices.filter(({ reason }) => reason === 'unavailable')
  if (!cached || unavailableNotices.length === 0) return fresh
  const unavailableProviders = new Set(unavailableNotices.map(({ provider }) => provider))
  // Where any service is listed, it is known which are installed: the account alone wasn't told.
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
    // Others of an agent's plugins are known without it.
    items: [...fresh.items.filter(({ id }) => !ids.has(id)), ...items],
    ...(marketplaces && {
      marketplaces: [
        ...marketplaces,
        ...(cached.marketplaces ?? []).filter(({ providerLabel }) => unavailableProviders.has(providerLabel)),
      ],
    }),
  }
}
