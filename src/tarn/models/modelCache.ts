// Which models each agent on the computer offers: asked for once, refreshed in the background, and dropped when
// an agent comes or goes.
import { ACTIVE_PROVIDERS } from '../agentProviders'
import { type Clock, type Stop, systemClock } from '../clock'
import { ask } from '../link/ask'
import type { DesktopLink } from '../link/desktopLink'
import { deliveryAfter } from '../link/failures'
import { Listeners } from '../listeners'
import type { ProviderStatus } from '../live/records'
import { providerStatuses } from '../live/shapes'
import type { TarnLive } from '../live/tarnLive'
import { structuralEqual } from '../structuralEqual'
import {
  enabledModels,
  hasStaleLists,
  listsAfterSnapshot,
  type ModelLists,
  modelListsOf,
  withInstance,
} from './modelLists'
import { isProviderReady, providerReadinessSignature } from './readiness'
import type { InstanceModels, ProviderModel } from './records'
import { type CatalogSnapshot, catalogSnapshot, modelList } from './shapes'

/**
 * Used twice: for the age of the lists, and for the pause before an account that was already tried
 * is asked again.
 */
const FRESH_MS = 15 * 60_000
const STALE_REFRESH_MS = 2000
const PREWARM_AGAIN_MS = 20_000
const CATALOG_LIMIT_MS = 10_000
const LIST_LIMIT_MS = 20_000
const LISTS_AT_A_TIME = 2

type Statuses = Pick<
  TarnLive,
  'providerStatuses' | 'newestProviderStatuses' | 'setProviderStatuses' | 'onProviderStatuses'
>
type Account = Pick<InstanceModels, 'provider' | 'instanceId'>

/**
 * Holds one set of lists for all accounts and replaces it as a whole. `loadModels` fills it from
 * the catalog, or agent by agent if the computer refuses that request; `discoverProviderModels`
 * adds a single account. Screens read `snapshot` and learn of later changes through
 * `onModelsChanged`. A change in the readiness of the agents empties the cache. Call `dispose` at
 * the end, because the constructor subscribes to the statuses.
 */
export class ModelCache {
  private lists: ModelLists | null = null
  private writtenAt = 0
  /**
   * Also tells `fetchModels` whether something changed while its request was under way.
   */
  private changes = 0
  /**
   * Set while a read is running, so that callers share it.
   */
  private loading: Promise<ModelLists['byProvider']> | null = null
  /**
   * Signature of the statuses that were last taken into account. While it is empty, new statuses
   * are just remembered and drop nothing.
   */
  private readiness = ''
  private readonly listeners = new Listeners()
  /**
   * Running requests by instance id. Entries are removed when the request ends.
   */
  private readonly discoveries = new Map<string, Promise<void>>()
  /**
   * When an account was last asked for, by instance id. Entries of attempts without a usable
   * result are deleted.
   */
  private readonly attemptedAt = new Map<string, number>()
  /**
   * The last OpenCode instance that was warmed up, or null once another agent was chosen.
   */
  private prewarmed: { instanceId: string; at: number } | null = null
  private stopStaleRefresh: Stop | null = null
  private readonly stopStatuses: Stop
  private readonly link: Pick<DesktopLink, 'request'>
  private readonly live: Statuses
  private readonly clock: Clock

  constructor(link: Pick<DesktopLink, 'request'>, live: Statuses, clock: Clock = systemClock) {
    this.link = link
    this.live = live
    this.clock = clock
    this.stopStatuses = live.onProviderStatuses(() => this.dropWhenReadinessChanged())
  }

  /**
   * Ends the subscription and the waiting timer. Requests that were already sent still run to
   * their end.
   */
  dispose(): void {
    this.stopStatuses()
    this.stopStaleRefresh?.()
    this.stopStaleRefresh = null
  }

  /** What is known right now, without asking; null when nothing is. */
  snapshot(): ModelLists | null {
    return this.lists
  }

  readonly onModelsChanged = (listener: () => void): Stop => this.listeners.add(listener)

  /** How often the lists changed, so that all who show them ask again only once for each change. */
  readonly revision = (): number => this.changes

  notifyModelsChanged(): void {
    // Counted before the listeners are told, so a listener that reads `revision` gets the new
    // number.
    this.changes++
    this.listeners.tell()
  }

  /** Fails when nothing could be read. */
  loadModels(): Promise<ModelLists['byProvider']> {
    // Lists that are exactly 15 minutes old are read again.
    if (this.lists && this.clock.now() - this.writtenAt < FRESH_MS)
      return Promise.resolve(this.lists.byProvider)
    return this.readAnew()
  }

  /** However new what is known may be. */
  readAnew(): Promise<ModelLists['byProvider']> {
    // Cleared after a failure too, so the next call starts a new read instead of getting the old
    // error.
    this.loading ??= this.fetchModels().finally(() => {
      this.loading = null
    })
    return this.loading
  }

  private write(lists: ModelLists): void {
    this.lists = lists
    this.writtenAt = this.clock.now()
  }

  private dropWhenReadinessChanged(): void {
    const before = this.readiness
    this.readiness = providerReadinessSignature(this.live.providerStatuses ?? [])
    // The first signature is just a starting point, and statuses that leave the signature
    // unchanged keep the lists.
    if (!before || before === this.readiness) return
    this.lists = null
    // An agent that has just become ready may be asked at once, even if an attempt failed to help
    // a minute ago.
    this.attemptedAt.clear()
    this.notifyModelsChanged()
  }

  /** The signature comes first: statuses that came with the models must not drop them. */
  private takeStatuses(statuses: ProviderStatus[]): void {
    this.readiness = providerReadinessSignature(statuses)
    this.live.setProviderStatuses(statuses)
  }

  // ---- All agents at once

  private async fetchModels(): Promise<ModelLists['byProvider']> {
    try {
      // Remembered before the request, for the comparison after it.
      const { changes } = this
      const lists = this.applyCatalogSnapshot(await this.requestCatalog(true))
      // An agent that came meanwhile is not among them.
      if (hasStaleLists(lists) || this.changes !== changes) this.scheduleStaleSnapshotRefresh()
      return lists.byProvider
    } catch (failure) {
      if (isLinkOfflineError(failure)) throw failure
      // Reached if the computer refused the catalog request, as one that doesn't know it would.
      return this.fetchModelsLegacy()
    }
  }

  private async requestCatalog(refreshStale: boolean): Promise<CatalogSnapshot> {
    const priority = refreshStale ? 'foreground' : 'background'
    const options = { timeoutMs: CATALOG_LIMIT_MS, priority } as const
    // Must be taken before the request and applied to its answer, so that it covers the time in
    // which other statuses can arrive.
    const newest = this.live.newestProviderStatuses()
    const answer = await ask(
      this.link,
      'provider.getCatalogSnapshot',
      { refreshStale },
      catalogSnapshot,
      options,
    )
    return { ...answer, providers: newest(answer.providers) }
  }

  private applyCatalogSnapshot({ providers: statuses, modelsByInstance }: CatalogSnapshot): ModelLists {
    const ready = new Set(statuses.filter(isProviderReady).map(({ instanceId }) => instanceId))
    const fresh = Object.values(modelsByInstance)
    const lists = listsAfterSnapshot(this.lists, fresh, instanceId => ready.has(instanceId))
    this.takeStatuses(statuses)
    // An answer without lists and without statuses is not stored: what was known stays, and the
    // next `loadModels` may ask again. Statuses without lists are a valid answer and are stored.
    if (lists.byInstance.size > 0 || statuses.length > 0) this.write(lists)
    return lists
  }

  /** The desktop looks for newer lists itself; a moment later they are there. */
  private scheduleStaleSnapshotRefresh(): void {
    // While a timer is waiting, further calls neither add a second one nor postpone the first.
    this.stopStaleRefresh ??= this.clock.after(STALE_REFRESH_MS, () => {
      this.stopStaleRefresh = null
      this.refreshStaleSnapshot().catch(() => {})
    })
  }

  private async refreshStaleSnapshot(): Promise<void> {
    // Asks without `refreshStale` and schedules nothing afterwards, so one stale answer leads to
    // one more request and not to a loop.
    const reply = await this.requestCatalog(false)
    // Read after the answer has arrived, because the lists may have been replaced in the meantime.
    const before = this.lists?.byInstance
    this.applyCatalogSnapshot(reply)
    // The maps are compared as arrays of entries. Equal lists don't alarm the listeners.
    if (!structuralEqual([...(before ?? [])], [...(this.lists?.byInstance ?? [])])) this.notifyModelsChanged()
  }

  // ---- Agent by agent, for desktops that don't know the catalog

  private async fetchModelsLegacy(): Promise<ModelLists['byProvider']> {
    const statuses = this.live.providerStatuses ?? (await this.statusesFromConfig())
    // Without statuses nobody knows which agents are ready, so the default account of each active
    // provider is asked.
    const accounts: Account[] = statuses
      ? statuses.filter(isProviderReady)
      : ACTIVE_PROVIDERS.map(provider => ({ provider, instanceId: provider }))
    // Starts empty instead of from the known lists, so accounts that give no usable answer now
    // drop out.
    let lists = modelListsOf(new Map())
    const failures: unknown[] = []
    await mapLimited(accounts, LISTS_AT_A_TIME, async account => {
      // A failure is collected instead of thrown, so that one agent doesn't stop the others.
      const reply = await this.requestModels(account, { priority: 'background' }).catch(failure => {
        failures.push(failure)
        return null
      })
      if (!reply || reply.source === 'not-installed' || reply.models.length === 0) return
      if (reply.failed && reply.source === 'static') return
      // There is no `await` between reading and assigning `lists`, so two accounts that answer at
      // nearly the same time can't overwrite each other's result.
      lists = withInstance(lists, instanceModels(account, reply))
      // Stored and announced after each account, so screens can show the first lists while slow
      // agents are still being asked.
      this.write(lists)
      this.notifyModelsChanged()
    })
    if (lists.byInstance.size > 0) this.write(lists)
    // Where no agent answered, nobody knows that there are no models.
    else if (failures.length > 0) throw failures[0]
    // Can be empty if the agents answered without models. That result isn't stored, so the next
    // call asks again.
    return lists.byProvider
  }

  private async statusesFromConfig(): Promise<ProviderStatus[] | null> {
    try {
      const options = { timeoutMs: CATALOG_LIMIT_MS }
      const newest = this.live.newestProviderStatuses()
      const answer = await ask(this.link, 'server.getConfig', {}, providerStatuses, options)
      const providers = newest(answer.providers)
      this.takeStatuses(providers)
      return providers
    } catch (failure) {
      if (isLinkOfflineError(failure)) throw failure
      // The computer refused: null makes the caller fall back to the active providers.
      return null
    }
  }

  private async requestModels(
    { provider, instanceId }: Account,
    { priority, refresh }: { priority: 'foreground' | 'background'; refresh?: 'force' },
  ): Promise<ListReply> {
    const payload = { ...accountPayload(provider, instanceId), ...(refresh && { refresh }) }
    const options = { timeoutMs: LIST_LIMIT_MS, priority }
    const { models, source, error, defaultModel } = await ask(
      this.link,
      'provider.listModels',
      payload,
      modelList,
      options,
    )
    // An error doesn't discard the models that came with it. The callers decide by `failed` and
    // `source` whether to use them.
    return { models: enabledModels(models), source, failed: error != null, defaultModel }
  }

  // ---- One account, when the user opens it

  /** Never fails. What brought nothing may be tried again at once, anything else after 15 minutes. */
  discoverProviderModels(provider: string, instanceId = provider, { force = false } = {}): Promise<void> {
    const known = this.lists?.byInstance.get(instanceId)
    // A list from "static-fallback" counts as not known, so the account is asked again.
    if (!force && known && known.source !== 'static-fallback') return Promise.resolve()
    const status = this.statusOf(provider, instanceId)
    // Returns before the attempt is noted, so an account that becomes ready later doesn't have to
    // wait.
    if (!status || !isProviderReady(status)) return Promise.resolve()
    const running = this.discoveries.get(instanceId)
    // Checked before the 15 minutes, so a second caller waits for the running request instead of
    // returning early.
    if (running) return running
    const attempted = this.attemptedAt.get(instanceId)
    if (!force && attempted !== undefined && this.clock.now() - attempted < FRESH_MS) return Promise.resolve()

    this.attemptedAt.set(instanceId, this.clock.now())
    // The callback runs after the entry below has been set, even if the request ends quickly, so
    // no finished entry stays behind.
    const discovery = this.discover({ provider, instanceId }, force).finally(() => {
      this.discoveries.delete(instanceId)
    })
    this.discoveries.set(instanceId, discovery)
    return discovery
  }

  private async discover(account: Account, force: boolean): Promise<void> {
    const refresh = force ? 'force' : undefined
    // Turning a failure into null is what keeps `discoverProviderModels` from rejecting.
    const reply = await this.requestModels(account, { priority: 'foreground', refresh }).catch(() => null)
    if (!reply || reply.failed || isNoList(reply)) this.attemptedAt.delete(account.instanceId)
    // A failed reply can still be useful: models with the source "cache" are stored despite the
    // error, those with "static" are not.
    if (!reply || isNoList(reply) || (reply.failed && reply.source === 'static')) return
    // Adds to the lists as they are now, after the request, so what others stored in the meantime
    // is kept.
    this.write(withInstance(this.lists, instanceModels(account, reply)))
    this.notifyModelsChanged()
  }

  private statusOf(provider: string, instanceId: string): ProviderStatus | undefined {
    const statuses = this.live.providerStatuses ?? []
    const own = statuses.find(status => status.instanceId === instanceId)
    // Only the default account may borrow the status of its provider. For another account, a
    // missing status stays undefined and nothing is requested.
    return (
      own ?? (instanceId === provider ? statuses.find(status => status.provider === provider) : undefined)
    )
  }

  // ---- Ahead of use

  /** OpenCode takes long to start. Choosing any other agent tells the computer that it is not needed. */
  prewarmProviderRuntime(provider: string, instanceId = provider): void {
    if (provider === 'opencode') {
      const now = this.clock.now()
      const last = this.prewarmed
      // A different instance is warmed up at once; the same one again after 20 seconds at the
      // earliest.
      if (last?.instanceId === instanceId && now - last.at < PREWARM_AGAIN_MS) return
      this.prewarmed = { instanceId, at: now }
    } else {
      // Sent once after OpenCode was warmed up. Further changes between other agents find null
      // here and send nothing.
      if (!this.prewarmed) return
      this.prewarmed = null
    }
    const payload = accountPayload(provider, instanceId)
    this.link
      .request('provider.prewarmRuntime', payload, CATALOG_LIMIT_MS, { priority: 'background' })
      .catch(() => {})
  }
}

/** The computer could not be reached, or did not answer: asking it in another way would not help. */
export function isLinkOfflineError(failure: unknown): boolean {
  return deliveryAfter(failure) !== 'refused'
}

/** The default account goes without saying. */
function accountPayload(provider: string, instanceId: string): object {
  // For example, "codex" with the instance "codex" gives just the provider, while "codex" with
  // "codex_2" gives both.
  return instanceId === provider ? { provider } : { provider, instanceId }
}

interface ListReply {
  /** The enabled ones. */
  models: ProviderModel[]
  source?: string | undefined
  failed: boolean
  defaultModel?: string | undefined
}

/**
 * Whether the reply says nothing about the account's own models, even if it contains some, as with
 * "static-fallback".
 */
function isNoList({ models, source }: ListReply): boolean {
  return models.length === 0 || source === 'not-installed' || source === 'static-fallback'
}

/**
 * Marks the list as not stale, because it has just been received. A reply without a source is
 * stored as "cache".
 */
function instanceModels(
  account: Account,
  { models, defaultModel, source = 'cache' }: ListReply,
): InstanceModels {
  const { provider, instanceId } = account
  return {
    provider,
    instanceId,
    models,
    ...(defaultModel && { defaultModel }),
    cached: true,
    stale: false,
    source,
  }
}

/** At most `limit` at the same time, begun in order. */
export async function mapLimited<Item>(
  items: readonly Item[],
  limit: number,
  work: (item: Item) => Promise<void>,
): Promise<void> {
  // One iterator for all workers: each takes the next item when it has finished its last. With a
  // limit of 2, the third item starts as soon as one of the first two is done.
  const rest = items.values()
  const worker = async () => {
    for (const item of rest) await work(item)
  }
  // Rejects with the first failure, while the other workers carry on with the remaining items.
  // Workers beyond the number of items end at once.
  await Promise.all(Array.from({ length: limit }, worker))
}
