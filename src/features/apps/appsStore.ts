// The computer's apps, connectors, plugins and skills as the apps' screens read them, and what the user does with
// them. Nothing is changed ahead of the computer: every change comes in with a list that was read again.
import type { AppStateSource } from '@/features/connection/connection'
import { t } from '@/i18n'
import { UPDATE_TARN } from '@/i18n/failures/failurePatterns'
import { UserFacingError } from '@/i18n/failures/userFacingError'
import {
  type AddConnectorResult,
  APP_SOURCES,
  type AppDetail,
  type AppItem,
  type AppSource,
  type AppsNotice,
  type ConnectAppResult,
  type ConnectorSetup,
  type CustomConnectorRequest,
  type MarketplaceSource,
} from '@/tarn/apps/records'
import type { Clock, Stop } from '@/tarn/clock'
import { isUnsupportedRequestError } from '@/tarn/link/failures'
import type { RunCommand } from '@/tarn/methods/command'
import { createListeners } from '@/ui/listeners'
import { guardNavigation, type NavigateIfStillOnPage } from '@/ui/navigation/guardNavigation'
import type { AppListCache, AppListingsBySource } from './appListCache'
import { type MergedAppListing, mergeListings, SOURCE_OF_KIND } from './appListings'
import { openValidWebUrl } from './openLink'

const POLL_MS = 2500
/** One limit for every sign-in that is followed: it begins with the first. */
const SIGN_IN_TIMEOUT_MS = 300_000

interface AppsStoreDependencies {
  command: RunCommand
  clock: Clock
  app: AppStateSource
  /** Opens an address outside of the app. */
  open(url: string): Promise<void>
}

/** An app of a plugin that still needs a sign-in of its own. */
export type AppAwaitingSignIn = NonNullable<ConnectAppResult['pending']>[number]

export interface AppsSnapshot {
  items: readonly AppItem[]
  /** Also those that the list leaves out: links lead to them. */
  itemById: ReadonlyMap<string, AppItem>
  notices: readonly AppsNotice[]
  /** What the computer could not list, and nobody here knows from before: it is missing from the items. */
  unavailableNotices: readonly AppsNotice[]
  marketplaces: readonly MarketplaceSource[]
  /** At least one list is known, from before or fresh. */
  loaded: boolean
  /** Every list is. */
  complete: boolean
  /** Something is still to come that was never seen. */
  loading: boolean
  refreshing: boolean
  /** Only while there is nothing to show. */
  error: unknown
  /** The ids of items with which something is being done. */
  busy: ReadonlySet<string>
  /** By item id: the page on which the user is signing in. */
  waiting: ReadonlyMap<string, string>
  /** By the id of an installed plugin. */
  appsAwaitingSignIn: ReadonlyMap<string, readonly AppAwaitingSignIn[]>
  /** The server that is being added, while the user signs in to it. */
  adding: { address: string; url: string } | null
}

export class AppsStore {
  readonly projectId: string | undefined
  private readonly cache: AppListCache
  private readonly dependencies: AppsStoreDependencies
  private readonly listeners = createListeners()
  readonly subscribe = this.listeners.subscribe

  private listings: AppListingsBySource
  private merged: {
    listings: AppListingsBySource
    listing: MergedAppListing
    itemById: ReadonlyMap<string, AppItem>
  } | null = null
  private readonly failures = new Map<AppSource, unknown>()
  private readonly loadCountsBySource = new Map<AppSource, LoadCounts>()
  private readonly busyItemIds = new Set<string>()
  private waiting: ReadonlyMap<string, string> = new Map()
  private appsAwaitingSignIn: ReadonlyMap<string, readonly AppAwaitingSignIn[]> = new Map()
  private adding: AppsSnapshot['adding'] = null
  private connectorSetup: Promise<ConnectorSetup> | null = null
  private stopPolling: Stop | null = null
  private isStarted = false
  private cachedSnapshot: AppsSnapshot | null = null

  constructor(dependencies: AppsStoreDependencies, cache: AppListCache, projectId?: string) {
    this.dependencies = dependencies
    this.projectId = projectId
    this.cache = cache
    this.listings = cache.listingsFor(projectId)
  }

  /** Loads everything. What is still under way at the end changes nothing any more. */
  readonly start = (): Stop => {
    this.isStarted = true
    void this.refresh()
    this.startOrStopPolling()
    return () => {
      this.isStarted = false
      this.stopPolling?.()
      this.stopPolling = null
    }
  }

  readonly snapshot = (): AppsSnapshot => {
    this.cachedSnapshot ??= this.buildAppsSnapshot()
    return this.cachedSnapshot
  }

  /** Ends once everything was read, or could not be. */
  readonly refresh = async (): Promise<void> => {
    await Promise.all(APP_SOURCES.map(source => this.loadAppList(source)))
  }

  /** What an open page follows. Only listing plugins and skills costs too much for that: it starts their agents. */
  readonly refreshItem = async ({ kind }: AppItem): Promise<void> => {
    const source = SOURCE_OF_KIND[kind]
    if (source === 'connectors' || source === 'apps') await this.loadAppList(source)
  }

  // ── What the user does ─────────────────────────────────────────────────────────────────────────────────

  readonly connect = (
    item: AppItem,
    values?: Readonly<Record<string, string>>,
    shownDetail?: AppDetail,
  ): Promise<ConnectAppResult> =>
    this.runItemAction(item, () => this.sendConnect(item, guardNavigation(), values, shownDetail))

  /**
   * From its row, without a word more. Null when the sign-in would end at an address that this phone can't open: the
   * item's page explains that.
   */
  readonly connectFromRow = (item: AppItem): Promise<ConnectAppResult | null> =>
    this.runItemAction(item, async () => {
      const ifStillHere = guardNavigation()
      const needsReachableSignIn = item.kind === 'connector' && item.signIn === 'browser'
      if (needsReachableSignIn && !(await this.canOpenSignInReturnUrl())) return null
      return this.sendConnect(item, ifStillHere)
    })

  readonly disconnect = (item: AppItem): Promise<void> =>
    this.runItemAction(item, async () => {
      await this.dependencies.command('apps.disconnect', { ref: item.ref, ...this.projectRequestParams })
      this.setAppsAwaitingSignIn(item.id, [])
      this.cancelWaiting(item.id)
    })

  readonly setEnabled = (item: AppItem, enabled: boolean, shownDetail?: AppDetail): Promise<void> =>
    this.runItemAction(item, async () => {
      const payload = { ref: item.ref, enabled, ...(shownDetail && { seen: shownDetail }) }
      await this.dependencies.command('apps.setEnabled', { ...payload, ...this.projectRequestParams })
    })

  readonly cancelWaiting = (id: string): void => {
    if (!this.waiting.has(id)) return
    this.updateWaitingSignIns([...this.waiting].filter(([each]) => each !== id))
  }

  /** Opens the page on which the user signs in to one of a plugin's apps, and looks whether he did. */
  readonly signInTo = async ({ name, url }: AppAwaitingSignIn): Promise<void> => {
    if (!url) return
    const app = this.getMergedListing().listing.items.find(each => each.kind === 'app' && each.name === name)
    await this.openSignIn(url, guardNavigation(), () => {
      if (app) this.updateWaitingSignIns([...this.waiting, [app.id, url]])
      return () => app && this.cancelWaiting(app.id)
    })
  }

  readonly addMarketplace = (marketplace: { source: string; refName: string | null }) => {
    const { source, refName } = marketplace
    const payload = { source, ...(refName && { refName }), ...this.projectRequestParams }
    return this.runThenReload(['plugins'], () => this.dependencies.command('apps.addMarketplace', payload))
  }

  readonly upgradeMarketplace = (marketplace: MarketplaceRef) => {
    const payload = { ...marketplace, ...this.projectRequestParams }
    return this.runThenReload(['plugins'], () =>
      this.dependencies.command('apps.upgradeMarketplace', payload),
    )
  }

  readonly removeMarketplace = (marketplace: MarketplaceRef) => {
    const payload = { ...marketplace, ...this.projectRequestParams }
    return this.runThenReload(['plugins'], () => this.dependencies.command('apps.removeMarketplace', payload))
  }

  readonly addConnector = (request: CustomConnectorRequest): Promise<AddConnectorResult> => {
    const ifStillHere = guardNavigation()
    return this.runThenReload(['connectors'], async () => {
      const reply = await this.dependencies.command('apps.addConnector', { request })
      const { url } = reply
      if (url) {
        await this.openSignIn(url, ifStillHere, () => {
          this.setPendingConnector({ address: request.url, url })
          return this.cancelAdding
        })
      }
      return reply
    })
  }

  readonly cancelAdding = (): void => this.setPendingConnector(null)

  // ── Lists ──────────────────────────────────────────────────────────────────────────────────────────────

  private get projectRequestParams() {
    return this.projectId ? { projectId: this.projectId } : {}
  }

  /** Never fails: a failure is kept, and what was known stays. */
  private async loadAppList(source: AppSource): Promise<void> {
    const counts = this.getListLoadCounts(source)
    const loadNumber = ++counts.started
    counts.running++
    this.notifyChange()
    const failure = await this.cache.load(this.dependencies.command, source, this.projectId).then(
      () => null,
      (failure: unknown) => ({ failure }),
    )
    counts.running--
    if (this.isStarted && loadNumber > counts.lastApplied) {
      counts.lastApplied = loadNumber
      if (failure) this.failures.set(source, failure.failure)
      else {
        this.listings = this.cache.listingsFor(this.projectId)
        this.failures.delete(source)
        this.removeFinishedSignIns()
      }
    }
    this.notifyChange()
  }

  private getListLoadCounts(source: AppSource): LoadCounts {
    const existing = this.loadCountsBySource.get(source)
    if (existing) return existing
    const counts = { started: 0, lastApplied: 0, running: 0 }
    this.loadCountsBySource.set(source, counts)
    return counts
  }

  private getMergedListing() {
    if (this.merged?.listings !== this.listings) {
      const listing = mergeListings(this.listings)
      const allItems = APP_SOURCES.flatMap(source => this.listings[source]?.items ?? [])
      const itemById = new Map(allItems.map(item => [item.id, item]))
      this.merged = { listings: this.listings, listing, itemById }
    }
    return this.merged
  }

  private buildAppsSnapshot(): AppsSnapshot {
    const { listing, itemById } = this.getMergedListing()
    const { items, notices, marketplaces } = listing
    const loaded = APP_SOURCES.some(source => this.listings[source])
    const refreshing = APP_SOURCES.some(source => this.getListLoadCounts(source).running > 0)
    const isPending = (source: AppSource) => !this.listings[source] && !this.failures.has(source)
    const failedSource = APP_SOURCES.find(source => this.failures.has(source))
    return {
      items,
      itemById,
      notices,
      unavailableNotices: [
        ...APP_SOURCES.filter(source => this.failures.has(source) && !this.listings[source]).map(source => {
          const isOutdated = isUnsupportedRequestError(this.failures.get(source))
          return { source, reason: 'unavailable', ...(isOutdated && { message: t(UPDATE_TARN) }) } as const
        }),
        ...notices.filter(({ reason }) => reason === 'unavailable'),
      ],
      marketplaces,
      loaded,
      complete: APP_SOURCES.every(source => this.listings[source]),
      // Drawn before it was started, it is about to load.
      loading: (refreshing || !this.isStarted) && APP_SOURCES.some(isPending),
      refreshing,
      error: loaded || !failedSource ? null : this.failures.get(failedSource),
      busy: new Set(this.busyItemIds),
      waiting: this.waiting,
      appsAwaitingSignIn: this.appsAwaitingSignIn,
      adding: this.adding,
    }
  }

  private notifyChange(): void {
    this.cachedSnapshot = null
    if (this.isStarted) this.listeners.notify()
  }

  // ── Actions ────────────────────────────────────────────────────────────────────────────────────────────

  /** One action at a time for each item. It is locked before anything is waited for: two quick taps are one. */
  private async runItemAction<Result>(item: AppItem, act: () => Promise<Result>): Promise<Result> {
    if (this.busyItemIds.has(item.id)) throw new UserFacingError(t('Action already in progress'))
    this.busyItemIds.add(item.id)
    this.notifyChange()
    const sources: AppSource[] = [SOURCE_OF_KIND[item.kind]]
    // A service brings a skill.
    if (item.kind === 'service') sources.push('skills')
    try {
      return await this.runThenReload(sources, act)
    } finally {
      this.busyItemIds.delete(item.id)
      this.notifyChange()
    }
  }

  /** Ends once the lists show what was done. */
  private async runThenReload<Result>(
    sources: readonly AppSource[],
    act: () => Promise<Result>,
  ): Promise<Result> {
    const reload = () => Promise.all(sources.map(source => this.loadAppList(source)))
    try {
      const result = await act()
      await reload()
      return result
    } catch (failure) {
      // It may have been taken away at the computer, or the answer alone was lost: what is shown would stay wrong.
      void reload()
      throw failure
    }
  }

  private async sendConnect(
    item: AppItem,
    ifStillHere: NavigateIfStillOnPage,
    values?: Readonly<Record<string, string>>,
    shownDetail?: AppDetail,
  ): Promise<ConnectAppResult> {
    const { ref } = item
    const reply = await this.dependencies.command('apps.connect', {
      ref,
      ...(values && { values }),
      ...(shownDetail && { seen: shownDetail }),
      ...this.projectRequestParams,
    })
    this.setAppsAwaitingSignIn(item.id, reply.pending ?? [])
    const { url } = reply
    if (url) {
      await this.openSignIn(url, ifStillHere, () => {
        this.updateWaitingSignIns([...this.waiting, [item.id, url]])
        return () => this.cancelWaiting(item.id)
      })
    }
    return reply
  }

  /** `trackSignIn` remembers the sign-in before its page opens; what it gives is called when no page opened. */
  private async openSignIn(
    url: string,
    ifStillHere: NavigateIfStillOnPage,
    trackSignIn: () => () => void,
  ): Promise<void> {
    const untrackSignIn = trackSignIn()
    // Whoever went on meanwhile isn't torn away: where he pressed, a button leads there.
    try {
      await ifStillHere(() => openValidWebUrl(url, this.dependencies.open))
    } catch (failure) {
      untrackSignIn()
      throw failure
    }
  }

  /** Asked once. Where the computer doesn't say, it is tried. */
  private async canOpenSignInReturnUrl(): Promise<boolean> {
    this.connectorSetup ??= this.dependencies.command('apps.connectorSetup', {})
    try {
      return (await this.connectorSetup).signInReachable
    } catch {
      this.connectorSetup = null
      return true
    }
  }

  private setAppsAwaitingSignIn(pluginId: string, apps: readonly AppAwaitingSignIn[]): void {
    if (apps.length === 0 && !this.appsAwaitingSignIn.has(pluginId)) return
    const others = [...this.appsAwaitingSignIn].filter(([each]) => each !== pluginId)
    this.appsAwaitingSignIn = new Map(apps.length > 0 ? [...others, [pluginId, apps]] : others)
    this.notifyChange()
  }

  // ── Sign-ins in the browser ────────────────────────────────────────────────────────────────────────────

  private updateWaitingSignIns(waiting: Iterable<readonly [string, string]>): void {
    this.waiting = new Map(waiting)
    this.startOrStopPolling()
    this.notifyChange()
  }

  private setPendingConnector(adding: AppsSnapshot['adding']): void {
    const shouldRestart = (adding === null) !== (this.adding === null)
    this.adding = adding
    this.startOrStopPolling(shouldRestart)
    this.notifyChange()
  }

  private removeFinishedSignIns(): void {
    const unfinished = [...this.waiting].filter(
      ([id]) => this.getMergedListing().itemById.get(id)?.state !== 'connected',
    )
    if (unfinished.length < this.waiting.size) this.updateWaitingSignIns(unfinished)
  }

  /** Looks for news while the user signs in somewhere, and only while he can see them. */
  private startOrStopPolling(shouldRestart = false): void {
    const shouldPoll = this.isStarted && (this.waiting.size > 0 || this.adding !== null)
    if (this.stopPolling && (shouldRestart || !shouldPoll)) {
      this.stopPolling()
      this.stopPolling = null
    }
    if (!shouldPoll || this.stopPolling) return
    const { clock, app } = this.dependencies
    const isInForeground = () => app.state() === 'active'
    const stops = [
      clock.every(POLL_MS, () => isInForeground() && this.reloadListsWithPendingSignIns()),
      clock.after(SIGN_IN_TIMEOUT_MS, () => {
        this.adding = null
        this.updateWaitingSignIns([])
      }),
      app.onChange(() => isInForeground() && this.reloadListsWithPendingSignIns()),
    ]
    this.stopPolling = () => {
      for (const stop of stops) stop()
    }
  }

  private reloadListsWithPendingSignIns(): void {
    const sources = new Set<AppSource>(this.adding ? ['connectors'] : [])
    for (const id of this.waiting.keys()) {
      const item = this.getMergedListing().itemById.get(id)
      if (item) sources.add(SOURCE_OF_KIND[item.kind])
    }
    for (const source of sources) {
      // A slow list would be asked for again and again, and fill the link.
      if (this.getListLoadCounts(source).running === 0) void this.loadAppList(source)
    }
  }
}

interface LoadCounts {
  started: number
  /** The newest one whose answer counted. */
  lastApplied: number
  running: number
}

interface MarketplaceRef {
  provider: string
  marketplaceName: string
}
