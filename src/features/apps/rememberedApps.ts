// What the phone knows of the computer's apps while it runs, whoever asked: what is connected on their pages can be
// mentioned in every chat at once.
import { perPairing } from '@/features/connection/perPairing'
import { PROVIDER_LABELS } from '@/tarn/agentProviders'
import { type AppMention, chatApp, isSameApp } from '@/tarn/appChatReference'
import { APP_SOURCES, type AppItem, type AppSource, type AppsListing } from '@/tarn/apps/records'
import type { Stop } from '@/tarn/clock'
import { Listeners } from '@/tarn/listeners'
import type { Command } from '@/tarn/methods/vocabulary'
import { structuralEqual } from '@/tarn/structuralEqual'

export type Listings = Readonly<Partial<Record<AppSource, AppsListing>>>

/** The others are the same in every project. */
const OF_PROJECT: ReadonlySet<AppSource> = new Set(['plugins', 'skills'])

interface KnownList {
  listing: AppsListing
  /** The how-manieth question told it. */
  asked: number
}

export class RememberedApps {
  private readonly lists = new Map<string, KnownList>()
  private readonly whole = new Map<string | undefined, Listings>()
  private asked = 0
  private readonly listeners = new Listeners()

  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  /** The same object until one of the lists says something else. */
  readonly in = (projectId: string | undefined): Listings => {
    const known = this.whole.get(projectId) ?? this.allIn(projectId)
    this.whole.set(projectId, known)
    return known
  }

  /** Asks the computer. Rejects when it doesn't tell; what was known stays. */
  readonly read = async (
    command: Command,
    source: AppSource,
    projectId: string | undefined,
  ): Promise<void> => {
    const asked = ++this.asked
    const fresh = await command('apps.list', { source, ...(projectId && { projectId }) })
    const place = placeOf(source, projectId)
    const known = this.lists.get(place)
    // An answer that was asked for earlier may come later, and would bring back what has changed since.
    if (known && known.asked > asked) return
    const listing = withKnown(fresh, known?.listing)
    const isSame = structuralEqual(listing, known?.listing)
    this.lists.set(place, { listing: known && isSame ? known.listing : listing, asked })
    if (isSame) return
    this.whole.clear()
    this.listeners.tell()
  }

  private allIn(projectId: string | undefined): Listings {
    const lists = APP_SOURCES.map(source => [source, this.lists.get(placeOf(source, projectId))?.listing])
    return Object.fromEntries(lists.filter(([, listing]) => listing))
  }
}

const placeOf = (source: AppSource, projectId: string | undefined) =>
  JSON.stringify([source, OF_PROJECT.has(source) ? projectId : undefined])

export const rememberedApps = perPairing(() => new RememberedApps())

/** False also while that isn't known. */
export function isDisconnected({ apps, connectors }: Listings, app: AppMention): boolean {
  const isThere = (item: AppItem) => isSameApp(chatApp(item)?.mention, app)
  return [apps, connectors].every(
    list => list && !list.notices.some(({ reason }) => reason === 'unavailable') && !list.items.some(isThere),
  )
}

/** What the computer could not list this time is as it was: a busy service takes no connected app away. */
function withKnown(fresh: AppsListing, known: AppsListing | undefined): AppsListing {
  const lost = fresh.notices.filter(({ reason }) => reason === 'unavailable')
  if (!known || lost.length === 0) return fresh
  const agents = new Set(lost.map(({ provider }) => provider))
  // Where any service is listed, it is known which are installed: the account alone wasn't told.
  const hasServices = fresh.items.some(({ ref }) => ref.kind === 'service')
  const isLost = ({ ref }: AppItem) =>
    ref.kind === 'app' ||
    (ref.kind === 'service' && !hasServices) ||
    (ref.kind === 'official' && agents.has(undefined)) ||
    (ref.kind === 'plugin' && agents.has(PROVIDER_LABELS.get(ref.provider) ?? ref.provider))
  const items = known.items.filter(isLost)
  const ids = new Set(items.map(({ id }) => id))
  const { marketplaces } = fresh
  return {
    ...fresh,
    // Others of an agent's plugins are known without it.
    items: [...fresh.items.filter(({ id }) => !ids.has(id)), ...items],
    ...(marketplaces && {
      marketplaces: [
        ...marketplaces,
        ...(known.marketplaces ?? []).filter(({ providerLabel }) => agents.has(providerLabel)),
      ],
    }),
  }
}
