// Caches the models that each agent on the computer offers. Refreshes them in the background, and clears them when an
// agent becomes available or unavailable.
import { ACTIVE_PROVIDERS } from '../agentProviders'
import { type Clock, type Stop, systemClock } from '../clock'
import type { DesktopRpcLink } from '../link/desktopRpcLink'
import { deliveryStatus } from '../link/requestErrors'
import { query } from '../link/validatedRequests'
import { ListenerSet } from '../listeners'
import type { TarnLive } from '../live/liveDesktopState'
import type { ProviderStatus } from '../live/projectAndThreadRecords'
import { providerStatusesResponseShape } from '../live/projectAndThreadShapes'
import { structuralEqual } from '../structuralEqual'
import {
  createModelLists,
  filterEnabledModels,
  hasStaleModelLists,
  type ModelsByAccountAndProvider,
  mergeModelSnapshot,
  newestRealModels,
  replaceInstanceModels,
} from './modelLists'
import type { InstanceModels, ProviderModel } from './providerInstanceModels'
import {
  type CatalogSnapshot,
  modelCatalogSnapshotShape,
  modelListResponseShape,
} from './providerModelCatalogShapes'
import { isProviderReady, providerReadinessSignature } from './providerReadiness'

const MAX_AGE_MS = 15 * 60_000
const STALE_REFRESH_DELAY_MS = 2000
const PREWARM_INTERVAL_MS = 20_000
const CATALOG_TIMEOUT_MS = 10_000
const LIST_TIMEOUT_MS = 20_000
const MAX_PARALLEL_REQUESTS = 2

type ProviderStatusSource = Pick<
  TarnLive,
  'providerStatuses' | 'createNewestProviderStatusesSelector' | 'setProviderStatuses' | 'onProviderStatuses'
>
type Account = Pick<InstanceModels, 'provider' | 'instanceId'>

export class ProviderModelCache {
  private lists: ModelsByAccountAndProvider | null = null
  /** When the lists of all accounts were last loaded. 0 if `lists` is null or may lack accounts. */
  private updatedAt = 0
  private changeCount = 0
  private currentLoad: Promise<ModelsByAccountAndProvider['byProvider']> | null = null
  private readinessSignature = ''
  private readonly listeners = new ListenerSet()
  private readonly discoveries = new Map<string, Promise<void>>()
  private readonly attemptedAt = new Map<string, number>()
  private prewarmed: { instanceId: string; at: number } | null = null
  private stopStaleRefresh: Stop | null = null
  private readonly stopStatuses: Stop
  private readonly link: Pick<DesktopRpcLink, 'request'>
  private readonly live: ProviderStatusSource
  private readonly clock: Clock

  constructor(link: Pick<DesktopRpcLink, 'request'>, live: ProviderStatusSource, clock: Clock = systemClock) {
    this.link = link
    this.live = live
    this.clock = clock
    this.stopStatuses = live.onProviderStatuses(() => this.clearModelsIfProvidersChanged())
  }

  dispose(): void {
    this.stopStatuses()
    this.stopStaleRefresh?.()
    this.stopStaleRefresh = null
  }

  /** The models that are known now, without a request. Null if there are none. */
  snapshot(): ModelsByAccountAndProvider | null {
    return this.lists
  }

  readonly onModelsChanged = (listener: () => void): Stop => this.listeners.add(listener)

  /** Number of changes so far. Components compare it, so that they reload the lists only once per change. */
  readonly revision = (): number => this.changeCount

  notifyModelsChanged(): void {
    this.changeCount++
    this.listeners.notify()
  }

  /** Rejects if no models could be loaded. */
  loadModels(): Promise<ModelsByAccountAndProvider['byProvider']> {
    if (this.lists && this.clock.now() - this.updatedAt < MAX_AGE_MS)
      return Promise.resolve(this.lists.byProvider)
    return this.reloadModels()
  }

  /** Requests the models even if the known ones are recent. */
  reloadModels(): Promise<ModelsByAccountAndProvider['byProvider']> {
    this.currentLoad ??= this.fetchModels().finally(() => {
      this.currentLoad = null
    })
    return this.currentLoad
  }

  private setModelLists(lists: ModelsByAccountAndProvider): void {
    this.lists = lists
    this.updatedAt = this.clock.now()
  }

  private clearModelsIfProvidersChanged(): void {
    const before = this.readinessSignature
    this.readinessSignature = providerReadinessSignature(this.live.providerStatuses ?? [])
    if (!before || before === this.readinessSignature) return
    this.lists = null
    this.updatedAt = 0
    this.attemptedAt.clear()
    this.notifyModelsChanged()
  }

  /**
   * Publishes new statuses of the agents. The signature must be updated first. Otherwise, the new statuses would cause
   * another request for the models, which have just arrived.
   */
  private publishProviderStatuses(statuses: ProviderStatus[]): void {
    this.readinessSignature = providerReadinessSignature(statuses)
    this.live.setProviderStatuses(statuses)
  }

  // ---- All agents

  private async fetchModels(): Promise<ModelsByAccountAndProvider['byProvider']> {
    try {
      const { changeCount } = this
      const lists = this.applyCatalogSnapshot(await this.requestModelCatalog(true))
      // Request the lists again soon if some of them are stale, or if something has changed during the request.
      if (hasStaleModelLists(lists) || this.changeCount !== changeCount) this.scheduleStaleSnapshotRefresh()
      return lists.byProvider
    } catch (failure) {
      if (isLinkOfflineError(failure)) throw failure
      return this.fetchModelsLegacy()
    }
  }

  private async requestModelCatalog(refreshStale: boolean): Promise<CatalogSnapshot> {
    const priority = refreshStale ? 'foreground' : 'background'
    const options = { timeoutMs: CATALOG_TIMEOUT_MS, priority } as const
    const selectNewest = this.live.createNewestProviderStatusesSelector()
    const response = await query(
      this.link,
      'provider.getCatalogSnapshot',
      { refreshStale },
      modelCatalogSnapshotShape,
      options,
    )
    return { ...response, providers: selectNewest(response.providers) }
  }

  private applyCatalogSnapshot({
    providers: statuses,
    modelsByInstance,
  }: CatalogSnapshot): ModelsByAccountAndProvider {
    const ready = new Set(statuses.filter(isProviderReady).map(({ instanceId }) => instanceId))
    const fresh = Object.values(modelsByInstance)
    const lists = mergeModelSnapshot(this.lists, fresh, instanceId => ready.has(instanceId))
    this.publishProviderStatuses(statuses)
    if (lists.byInstance.size > 0 || statuses.length > 0) this.setModelLists(lists)
    return lists
  }

  /** Requests the lists again a moment later, because the computer updates stale lists by itself. */
  private scheduleStaleSnapshotRefresh(): void {
    this.stopStaleRefresh ??= this.clock.after(STALE_REFRESH_DELAY_MS, () => {
      this.stopStaleRefresh = null
      this.refreshStaleSnapshot().catch(() => {})
    })
  }

  private async refreshStaleSnapshot(): Promise<void> {
    const response = await this.requestModelCatalog(false)
    const before = this.lists?.byInstance
    this.applyCatalogSnapshot(response)
    if (!structuralEqual([...(before ?? [])], [...(this.lists?.byInstance ?? [])])) this.notifyModelsChanged()
  }

  // ---- One agent at a time, for computers that don't know the catalog request

  private async fetchModelsLegacy(): Promise<ModelsByAccountAndProvider['byProvider']> {
    const statuses = this.live.providerStatuses ?? (await this.requestProviderStatuses())
    const accounts: Account[] = statuses
      ? statuses.filter(isProviderReady)
      : ACTIVE_PROVIDERS.map(provider => ({ provider, instanceId: provider }))
    // Start with the current models, because an account whose request fails keeps them.
    const requestedIds = new Set(accounts.map(({ instanceId }) => instanceId))
    const byInstance = new Map(
      [...(this.lists?.byInstance ?? [])].filter(([instanceId]) => requestedIds.has(instanceId)),
    )
    let hasNewModels = false
    const failures: unknown[] = []
    await mapLimited(accounts, MAX_PARALLEL_REQUESTS, async account => {
      const response = await this.requestModels(account, { priority: 'background' }).catch(failure => {
        failures.push(failure)
        return null
      })
      if (!response) return
      const { source, failed, models } = response
      if (source === 'not-installed' || (models.length === 0 && !failed)) {
        byInstance.delete(account.instanceId)
        return
      }
      if (failed && (source === 'static' || models.length === 0)) return
      const current = byInstance.get(account.instanceId)
      byInstance.set(account.instanceId, newestRealModels(current, toInstanceModels(account, response)))
      hasNewModels = true
      this.setModelLists(createModelLists(new Map(byInstance)))
      this.notifyModelsChanged()
    })
    const lists = createModelLists(byInstance)
    if (hasNewModels) this.setModelLists(lists)
    // Fail if no agent has responded. An empty result would mean that the computer has no models.
    else if (failures.length > 0) throw failures[0]
    return lists.byProvider
  }

  private async requestProviderStatuses(): Promise<ProviderStatus[] | null> {
    try {
      const options = { timeoutMs: CATALOG_TIMEOUT_MS }
      const selectNewest = this.live.createNewestProviderStatusesSelector()
      const response = await query(this.link, 'server.getConfig', {}, providerStatusesResponseShape, options)
      const providers = selectNewest(response.providers)
      this.publishProviderStatuses(providers)
      return providers
    } catch (failure) {
      if (isLinkOfflineError(failure)) throw failure
      return null
    }
  }

  private async requestModels(
    { provider, instanceId }: Account,
    { priority, refresh }: { priority: 'foreground' | 'background'; refresh?: 'force' },
  ): Promise<ModelListResponse> {
    const payload = { ...accountPayload(provider, instanceId), ...(refresh && { refresh }) }
    const options = { timeoutMs: LIST_TIMEOUT_MS, priority }
    const { models, source, error, defaultModel } = await query(
      this.link,
      'provider.listModels',
      payload,
      modelListResponseShape,
      options,
    )
    return { models: filterEnabledModels(models), source, failed: error != null, defaultModel }
  }

  // ---- One account, when the user opens it

  /**
   * Loads the models of one account. Never rejects. If an attempt finds no models, it can be repeated at once,
   * otherwise only after 15 minutes.
   */
  discoverProviderModels(provider: string, instanceId = provider, { force = false } = {}): Promise<void> {
    const cachedModels = this.lists?.byInstance.get(instanceId)
    if (!force && cachedModels && cachedModels.source !== 'static-fallback') return Promise.resolve()
    const status = this.providerStatusOf(provider, instanceId)
    if (!status || !isProviderReady(status)) return Promise.resolve()
    const running = this.discoveries.get(instanceId)
    if (running) return running
    const attemptedAt = this.attemptedAt.get(instanceId)
    if (!force && attemptedAt !== undefined && this.clock.now() - attemptedAt < MAX_AGE_MS)
      return Promise.resolve()

    this.attemptedAt.set(instanceId, this.clock.now())
    const discovery = this.loadAccountModels({ provider, instanceId }, force).finally(() => {
      this.discoveries.delete(instanceId)
    })
    this.discoveries.set(instanceId, discovery)
    return discovery
  }

  private async loadAccountModels(account: Account, forceRefresh: boolean): Promise<void> {
    const refresh = forceRefresh ? 'force' : undefined
    const response = await this.requestModels(account, { priority: 'foreground', refresh }).catch(() => null)
    if (!response || response.failed || hasNoRealModels(response)) this.attemptedAt.delete(account.instanceId)
    if (!response || hasNoRealModels(response) || (response.failed && response.source === 'static')) return
    // Don't change `updatedAt`, because the lists of the other accounts may be missing or old.
    this.lists = replaceInstanceModels(this.lists, toInstanceModels(account, response))
    this.notifyModelsChanged()
  }

  private providerStatusOf(provider: string, instanceId: string): ProviderStatus | undefined {
    const statuses = this.live.providerStatuses ?? []
    const instanceStatus = statuses.find(status => status.instanceId === instanceId)
    return (
      instanceStatus ??
      (instanceId === provider ? statuses.find(status => status.provider === provider) : undefined)
    )
  }

  // ---- Starting an agent before it is needed

  /**
   * OpenCode starts slowly, so the computer starts it as soon as the user chooses it. If the user then chooses another
   * agent, the computer is told that OpenCode isn't needed.
   */
  prewarmProviderRuntime(provider: string, instanceId = provider): void {
    if (provider === 'opencode') {
      const now = this.clock.now()
      const last = this.prewarmed
      if (last?.instanceId === instanceId && now - last.at < PREWARM_INTERVAL_MS) return
      this.prewarmed = { instanceId, at: now }
    } else {
      if (!this.prewarmed) return
      this.prewarmed = null
    }
    const payload = accountPayload(provider, instanceId)
    this.link
      .request('provider.prewarmRuntime', payload, CATALOG_TIMEOUT_MS, { priority: 'background' })
      .catch(() => {})
  }
}

/** Whether the computer couldn't be reached or didn't respond. In that case, a different request would fail, too. */
export function isLinkOfflineError(failure: unknown): boolean {
  return deliveryStatus(failure) !== 'refused'
}

/** Identifies an account in requests. The default account of a provider is identified by the provider alone. */
function accountPayload(provider: string, instanceId: string): object {
  return instanceId === provider ? { provider } : { provider, instanceId }
}

interface ModelListResponse {
  /** Only models that are enabled. */
  models: ProviderModel[]
  source?: string | undefined
  failed: boolean
  defaultModel?: string | undefined
}

function hasNoRealModels({ models, source }: ModelListResponse): boolean {
  return models.length === 0 || source === 'not-installed' || source === 'static-fallback'
}

function toInstanceModels(
  account: Account,
  { models, defaultModel, source = 'cache' }: ModelListResponse,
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

/** Runs at most `limit` calls at a time, and starts them in order. */
export async function mapLimited<Item>(
  items: readonly Item[],
  limit: number,
  work: (item: Item) => Promise<void>,
): Promise<void> {
  const rest = items.values()
  const worker = async () => {
    for (const item of rest) await work(item)
  }
  await Promise.all(Array.from({ length: limit }, worker))
}
