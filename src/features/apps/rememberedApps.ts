// What the phone knows of the computer's apps while it runs.
import { perPairing } from '@/features/connection/perPairing'
import { PROVIDER_LABELS } from '@/tarn/agentProviders'
import type { AppItem, AppSource, AppsListing } from '@/tarn/apps/records'

export type Listings = Readonly<Partial<Record<AppSource, AppsListing>>>

/** By project: the lists as they were last seen. */
export type RememberedApps = Map<string | undefined, Listings>
export const rememberedApps = perPairing((): RememberedApps => new Map())

/** By project: what the messages of a chat may mention. */
export const rememberedMentions = perPairing(() => new Map<string | undefined, KnownMentions>())

export interface KnownMentions {
  askedAt: number
  lists: Listings
  /** Of all lists, each item once. */
  apps: readonly AppItem[]
}

/** What the computer could not list this time is as it was: a busy service takes no connected app away. */
export function withKnown(fresh: AppsListing, known: AppsListing | undefined): AppsListing {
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
