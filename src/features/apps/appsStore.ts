// State of the apps screens: the computer's apps, connectors, plugins and skills, and the user's actions on them. There
// are no optimistic updates: after each change, the lists are loaded again.
import type { AppLifecycle } from '@/features/connection/connection'
import { t } from '@/i18n'
import { UPDATE_TARN } from '@/i18n/failures/knownFailureMessages'
import { UserFacingError } from '@/i18n/failures/userFacingError'
import {
  type AddConnectorResult,
  APP_SOURCES,
  type AppDetail,
  type AppItem,
  type AppSource,
  type AppsNotice,
  type ConnectAppResult,
  type CustomConnectorRequest,
  type MarketplaceSource,
  type SignInRedirectInfo,
} from '@/tarn/apps/appsListingTypes'
import type { Clock, Stop } from '@/tarn/clock'
import { isUnsupportedRequestError } from '@/tarn/link/requestErrors'
import type { RunCommand } from '@/tarn/methods/command'
import { createListeners } from '@/ui/listeners'
import { guardNavigation, type NavigateIfStillOnPage } from '@/ui/navigation/navigateIfStillOnPage'
import type { AppListCache, AppListingsBySource } from './appListCache'
import { type MergedAppListings, mergeListings, SOURCE_OF_KIND } from './appListings'
import { openValidWebUrl } from './openOutsideApp'

const POLL_MS = 2500
/**
 * Limits how long the app waits for sign-ins. One timer covers all pending sign-ins. It starts with the first, and
 * restarts when the sign-in to a custom connector begins or ends.
 */
const SIGN_IN_TIMEOUT_MS = 300_000

interface AppsStoreDependencies {
  command: RunCommand
  clock: Clock
  app: AppLifecycle
  /** Opens a URL outside the app. */
  open(url: string): Promise<void>
}

/** An app of an installed plugin that still needs its own sign-in. */
export type AppAwaitingSignIn = NonNullable<ConnectAppResult['pending']>[number]

export interface AppsSnapshot {
  items: readonly AppItem[]
  /** Includes items that the list hides, because links can lead to them. */
  itemById: ReadonlyMap<string, AppItem>
  notices: readonly AppsNotice[]
  /** One notice for each list, or part of a list, that the computer couldn't provide. Its items may be missing. */
  unavailableNotices: readonly AppsNotice[]
  marketplaces: readonly MarketplaceSource[]
  /** True if at least one list is available, cached or just loaded. */
  loaded: boolean
  /** True if all lists are available. */
  complete: boolean
  /** True while the app loads a list that has never been available. */
  loading: boolean
  refreshing: boolean
  /** Why the lists couldn't be loaded. Set only while there is nothing to show. */
  error: unknown
  /** Ids of the items with a running action. */
  busy: ReadonlySet<string>
  /** Maps item ids to the URL of the page on which the user is signing in. */
  waiting: ReadonlyMap<string, string>
  /** Apps that still need a sign-in, by the item id of the plugin that they belong to. */
  appsAwaitingSignIn: ReadonlyMap<string, readonly AppAwaitingSignIn[]>
  /**
   * The connector that is being added, while the user signs in to it. `address` is the URL of its server, `url` the
   * page on which the user signs in.
   */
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
    listing: MergedAppListings
    itemById: ReadonlyMap<string, AppItem>
  } | null = null
  private readonly failures = new Map<AppSource, unknown>()
  private readonly loadStateBySource = new Map<AppSource, ListLoadState>()
  private readonly busyItemIds = new Set<string>()
  private waiting: ReadonlyMap<string, string> = new Map()
  private appsAwaitingSignIn: ReadonlyMap<string, readonly AppAwaitingSignIn[]> = new Map()
  private adding: AppsSnapshot['adding'] = null
  private connectorSetup: Promise<SignInRedirectInfo> | null = null
  private stopPolling: Stop | null = null
  private isStarted = false
  private cachedSnapshot: AppsSnapshot | null = null

  constructor(dependencies: AppsStoreDependencies, cache: AppListCache, projectId?: string) {
    this.dependencies = dependencies
    this.projectId = projectId
    this.cache = cache
    this.listings = cache.listingsFor(projectId)
  }

  /** Loads all lists. Returns a function that stops the store: responses that arrive later are only cached. */
  readonly start = (): Stop => {
    this.isStarted = true
    void this.refresh()
    this.updateSignInPolling()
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

  /** Resolves when every list has been loaded or has failed. Never rejects. */
  readonly refresh = async (): Promise<void> => {
    await Promise.all(APP_SOURCES.map(source => this.loadAppList(source)))
  }

  /**
   * Reloads the list that contains the item. Skips plugins and skills, because an open page calls this repeatedly, and
   * listing them starts their agents.
   */
  readonly refreshItem = async ({ kind }: AppItem): Promise<void> => {
    const source = SOURCE_OF_KIND[kind]
    if (source === 'connectors' || source === 'apps') await this.loadAppList(source)
  }

  // ── User actions ───────────────────────────────────────────────────────────────────────────────────────

  /**
   * `shownDetail` contains the details that the user sees, here and in `setEnabled`. If they have changed on the
   * computer, a plugin isn't installed, and an item isn't turned on.
   */
  readonly connect = (
    item: AppItem,
    values?: Readonly<Record<string, string>>,
    shownDetail?: AppDetail,
  ): Promise<ConnectAppResult> =>
    this.runItemAction(item, () => this.sendConnect(item, guardNavigation(), values, shownDetail))

  /**
   * Connects an item from its row in the list, without further input. Returns null if this phone can't open the URL at
   * which the sign-in ends.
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
      await this.dependencies.command('apps.disconnect', { ref: item.ref, ...this.projectIdRequestParams })
      this.setAppsAwaitingSignIn(item.id, [])
      this.cancelWaiting(item.id)
    })

  readonly setEnabled = (item: AppItem, enabled: boolean, shownDetail?: AppDetail): Promise<void> =>
    this.runItemAction(item, async () => {
      const payload = { ref: item.ref, enabled, ...(shownDetail && { seen: shownDetail }) }
      await this.dependencies.command('apps.setEnabled', { ...payload, ...this.projectIdRequestParams })
    })

  readonly cancelWaiting = (id: string): void => {
    if (!this.waiting.has(id)) return
    this.setPendingSignIns([...this.waiting].filter(([each]) => each !== id))
  }

  /** Opens the page on which the user signs in to an app of a plugin, then polls until the user has signed in. */
  readonly signInTo = async ({ name, url }: AppAwaitingSignIn): Promise<void> => {
    if (!url) return
    const app = this.getAppListingOfAllSources().listing.items.find(
      each => each.kind === 'app' && each.name === name,
    )
    await this.openSignIn(url, guardNavigation(), () => {
      if (app) this.setPendingSignIns([...this.waiting, [app.id, url]])
      return () => app && this.cancelWaiting(app.id)
    })
  }

  readonly addMarketplace = (marketplace: { source: string; refName: string | null }) => {
    const { source, refName } = marketplace
    const payload = { source, ...(refName && { refName }), ...this.projectIdRequestParams }
    return this.runThenReload(['plugins'], () => this.dependencies.command('apps.addMarketplace', payload))
  }

  readonly upgradeMarketplace = (marketplace: MarketplaceRef) => {
    const payload = { ...marketplace, ...this.projectIdRequestParams }
    return this.runThenReload(['plugins'], () =>
      this.dependencies.command('apps.upgradeMarketplace', payload),
    )
  }

  readonly removeMarketplace = (marketplace: MarketplaceRef) => {
    const payload = { ...marketplace, ...this.projectIdRequestParams }
    return this.runThenReload(['plugins'], () => this.dependencies.command('apps.removeMarketplace', payload))
  }

  readonly addConnector = (request: CustomConnectorRequest): Promise<AddConnectorResult> => {
    const ifStillHere = guardNavigation()
    return this.runThenReload(['connectors'], async () => {
      const response = await this.dependencies.command('apps.addConnector', { request })
      const { url } = response
      if (url) {
        await this.openSignIn(url, ifStillHere, () => {
          this.setConnectorBeingAdded({ address: request.url, url })
          return this.cancelAdding
        })
      }
      return response
    })
  }

  readonly cancelAdding = (): void => this.setConnectorBeingAdded(null)

  // ── Lists ──────────────────────────────────────────────────────────────────────────────────────────────

  private get projectIdRequestParams() {
    return this.projectId ? { projectId: this.projectId } : {}
  }

  /** Never rejects. Stores a failure, and keeps the cached list. */
  private async loadAppList(source: AppSource): Promise<void> {
    const loadState = this.getListLoadState(source)
    const requestNumber = ++loadState.started
    loadState.running++
    this.notifyChange()
    const failedLoad = await this.cache.load(this.dependencies.command, source, this.projectId).then(
      () => null,
      (failure: unknown) => ({ failure }),
    )
    loadState.running--
    if (this.isStarted && requestNumber > loadState.lastApplied) {
      loadState.lastApplied = requestNumber
      if (failedLoad) this.failures.set(source, failedLoad.failure)
      else {
        this.listings = this.cache.listingsFor(this.projectId)
        this.failures.delete(source)
        this.removeFinishedSignIns()
      }
    }
    this.notifyChange()
  }

  private getListLoadState(source: AppSource): ListLoadState {
    const existing = this.loadStateBySource.get(source)
    if (existing) return existing
    const loadState = { started: 0, lastApplied: 0, running: 0 }
    this.loadStateBySource.set(source, loadState)
    return loadState
  }

  private getAppListingOfAllSources() {
    if (this.merged?.listings !== this.listings) {
      const listing = mergeListings(this.listings)
      const allItems = APP_SOURCES.flatMap(source => this.listings[source]?.items ?? [])
      const itemById = new Map(allItems.map(item => [item.id, item]))
      this.merged = { listings: this.listings, listing, itemById }
    }
    return this.merged
  }

  private buildAppsSnapshot(): AppsSnapshot {
    const { listing, itemById } = this.getAppListingOfAllSources()
    const { items, notices, marketplaces } = listing
    const loaded = APP_SOURCES.some(source => this.listings[source])
    // Before `start`, nothing is loading yet. The first render happens then, and should already show the loading state.
    const refreshing =
      !this.isStarted || APP_SOURCES.some(source => this.getListLoadState(source).running > 0)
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
      loading: refreshing && APP_SOURCES.some(isPending),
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

  /**
   * Allows one action at a time for each item. The item is locked before the first `await`, so a double tap runs the
   * action only once.
   */
  private async runItemAction<Result>(item: AppItem, act: () => Promise<Result>): Promise<Result> {
    if (this.busyItemIds.has(item.id)) throw new UserFacingError(t('Action already in progress'))
    this.busyItemIds.add(item.id)
    this.notifyChange()
    const sources: AppSource[] = [SOURCE_OF_KIND[item.kind]]
    // Installing a service also installs a skill.
    if (item.kind === 'service') sources.push('skills')
    try {
      return await this.runThenReload(sources, act)
    } finally {
      this.busyItemIds.delete(item.id)
      this.notifyChange()
    }
  }

  /** Runs an action, then reloads the lists that it affects. Resolves when these lists show the result. */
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
      // Reload, because the displayed lists may be wrong: the item may have been removed at the computer, or only the
      // response was lost.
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
    const response = await this.dependencies.command('apps.connect', {
      ref,
      ...(values && { values }),
      ...(shownDetail && { seen: shownDetail }),
      ...this.projectIdRequestParams,
    })
    this.setAppsAwaitingSignIn(item.id, response.pending ?? [])
    const { url } = response
    if (url) {
      await this.openSignIn(url, ifStillHere, () => {
        this.setPendingSignIns([...this.waiting, [item.id, url]])
        return () => this.cancelWaiting(item.id)
      })
    }
    return response
  }

  /**
   * Opens the page on which the user signs in. `trackSignIn` records the sign-in first. It returns a function that
   * removes the record if the page can't be opened.
   */
  private async openSignIn(
    url: string,
    ifStillHere: NavigateIfStillOnPage,
    trackSignIn: () => () => void,
  ): Promise<void> {
    const untrackSignIn = trackSignIn()
    // Don't open the sign-in page if the user has left the current screen in the meantime. A button on this screen can
    // open it later.
    try {
      await ifStillHere(() => openValidWebUrl(url, this.dependencies.open))
    } catch (failure) {
      untrackSignIn()
      throw failure
    }
  }

  /**
   * Whether this phone can open the URL at which a sign-in ends. If the computer doesn't respond, returns true, so that
   * the sign-in is attempted.
   */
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
    const otherEntries = [...this.appsAwaitingSignIn].filter(([each]) => each !== pluginId)
    this.appsAwaitingSignIn = new Map(apps.length > 0 ? [...otherEntries, [pluginId, apps]] : otherEntries)
    this.notifyChange()
  }

  // ── Sign-ins in the browser ────────────────────────────────────────────────────────────────────────────

  private setPendingSignIns(itemIdsAndUrls: Iterable<readonly [string, string]>): void {
    this.waiting = new Map(itemIdsAndUrls)
    this.updateSignInPolling()
    this.notifyChange()
  }

  private setConnectorBeingAdded(connector: AppsSnapshot['adding']): void {
    const shouldRestart = (connector === null) !== (this.adding === null)
    this.adding = connector
    this.updateSignInPolling(shouldRestart)
    this.notifyChange()
  }

  private removeFinishedSignIns(): void {
    const unfinished = [...this.waiting].filter(
      ([id]) => this.getAppListingOfAllSources().itemById.get(id)?.state !== 'connected',
    )
    if (unfinished.length < this.waiting.size) this.setPendingSignIns(unfinished)
  }

  /** Polls the lists while the user is signing in, and only while the app is in the foreground. */
  private updateSignInPolling(shouldRestart = false): void {
    const shouldPoll = this.isStarted && (this.waiting.size > 0 || this.adding !== null)
    if (this.stopPolling && (shouldRestart || !shouldPoll)) {
      this.stopPolling()
      this.stopPolling = null
    }
    if (!shouldPoll || this.stopPolling) return
    const { clock, app } = this.dependencies
    const isInForeground = () => app.state() === 'active'
    const stops = [
      clock.every(POLL_MS, () => isInForeground() && this.checkPendingSignIns()),
      clock.after(SIGN_IN_TIMEOUT_MS, () => {
        this.adding = null
        this.setPendingSignIns([])
      }),
      app.onChange(() => isInForeground() && this.checkPendingSignIns()),
    ]
    this.stopPolling = () => {
      for (const stop of stops) stop()
    }
  }

  private checkPendingSignIns(): void {
    const sources = new Set<AppSource>(this.adding ? ['connectors'] : [])
    for (const id of this.waiting.keys()) {
      const item = this.getAppListingOfAllSources().itemById.get(id)
      if (item) sources.add(SOURCE_OF_KIND[item.kind])
    }
    for (const source of sources) {
      // Skip a list that is still loading: repeated requests for a slow list would clog the connection.
      if (this.getListLoadState(source).running === 0) void this.loadAppList(source)
    }
  }
}

interface ListLoadState {
  started: number
  /** Number of the newest load whose result was applied. */
  lastApplied: number
  running: number
}

interface MarketplaceRef {
  provider: string
  marketplaceName: string
}
