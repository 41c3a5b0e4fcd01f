// The computer's apps, connectors, plugins and skills as the apps' screens read them, and what the user does with
// them. Nothing is changed ahead of the computer: every change comes in with a list that was read again.
import type { AppInFront } from '@/features/connection/connection'
import { t } from '@/i18n'
import { OwnFailure } from '@/i18n/failures/ownFailure'
import { UPDATE_TARN } from '@/i18n/failures/signs'
import {
  type AddConnectorReply,
  APP_SOURCES,
  type AppDetail,
  type AppItem,
  type AppSource,
  type AppsNotice,
  type ConnectorSetup,
  type ConnectReply,
  type CustomConnectorRequest,
  type MarketplaceSource,
} from '@/tarn/apps/records'
import type { Clock, Stop } from '@/tarn/clock'
import { isUnsupported } from '@/tarn/link/failures'
import type { Command } from '@/tarn/methods/vocabulary'
import { createListeners } from '@/ui/listeners'
import { fromHere, type GoOn } from '@/ui/navigation/fromHere'
import { type MergedListing, mergeListings, SOURCE_OF_KIND } from './appListings'
import { openWebPage } from './openLink'
import type { Listings, RememberedApps } from './rememberedApps'

const POLL_MS = 2500
/** One limit for every sign-in that is followed: it begins with the first. */
const GIVE_UP_MS = 300_000

interface AppsFacilities {
  command: Command
  clock: Clock
  app: AppInFront
  /** Opens an address outside of the app. */
  open(url: string): Promise<void>
}

/** An app of a plugin that still needs a sign-in of its own. */
export type PendingApp = NonNullable<ConnectReply['pending']>[number]

export interface AppsSnapshot {
  items: readonly AppItem[]
  /** Also those that the list leaves out: links lead to them. */
  byId: ReadonlyMap<string, AppItem>
  notices: readonly AppsNotice[]
  /** What the computer could not list, and nobody here knows from before: it is missing from the items. */
  unread: readonly AppsNotice[]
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
  pendingApps: ReadonlyMap<string, readonly PendingApp[]>
  /** The server that is being added, while the user signs in to it. */
  adding: { address: string; url: string } | null
}

export class AppsStore {
  readonly projectId: string | undefined
  private readonly remembered: RememberedApps
  private readonly phone: AppsFacilities
  private readonly listeners = createListeners()
  readonly subscribe = this.listeners.subscribe

  private listings: Listings
  private merged: { of: Listings; listing: MergedListing; byId: ReadonlyMap<string, AppItem> } | null = null
  private readonly failures = new Map<AppSource, unknown>()
  private readonly loads = new Map<AppSource, Loads>()
  private readonly locked = new Set<string>()
  private waiting: ReadonlyMap<string, string> = new Map()
  private pendingApps: ReadonlyMap<string, readonly PendingApp[]> = new Map()
  private adding: AppsSnapshot['adding'] = null
  private setup: Promise<ConnectorSetup> | null = null
  private stopFollowing: Stop | null = null
  private running = false
  private now: AppsSnapshot | null = null

  constructor(phone: AppsFacilities, remembered: RememberedApps, projectId?: string) {
    this.phone = phone
    this.projectId = projectId
    this.remembered = remembered
    this.listings = remembered.in(projectId)
  }

  /** Loads everything. What is still under way at the end changes nothing any more. */
  readonly start = (): Stop => {
    this.running = true
    void this.refresh()
    this.follow()
    return () => {
      this.running = false
      this.stopFollowing?.()
      this.stopFollowing = null
    }
  }

  readonly snapshot = (): AppsSnapshot => {
    this.now ??= this.build()
    return this.now
  }

  /** Ends once everything was read, or could not be. */
  readonly refresh = async (): Promise<void> => {
    await Promise.all(APP_SOURCES.map(source => this.load(source)))
  }

  /** What an open page follows. Only listing plugins and skills costs too much for that: it starts their agents. */
  readonly look = async ({ kind }: AppItem): Promise<void> => {
    const source = SOURCE_OF_KIND[kind]
    if (source === 'connectors' || source === 'apps') await this.load(source)
  }

  // ── What the user does ─────────────────────────────────────────────────────────────────────────────────

  readonly connect = (
    item: AppItem,
    values?: Readonly<Record<string, string>>,
    seen?: AppDetail,
  ): Promise<ConnectReply> => this.withItem(item, () => this.connectNow(item, fromHere(), values, seen))

  /**
   * From its row, without a word more. Null when the sign-in would end at an address that this phone can't open: the
   * item's page explains that.
   */
  readonly connectFromRow = (item: AppItem): Promise<ConnectReply | null> =>
    this.withItem(item, async () => {
      const goOn = fromHere()
      const needsWayBack = item.kind === 'connector' && item.signIn === 'browser'
      if (needsWayBack && !(await this.canFinishSignIn())) return null
      return this.connectNow(item, goOn)
    })

  readonly disconnect = (item: AppItem): Promise<void> =>
    this.withItem(item, async () => {
      await this.phone.command('apps.disconnect', { ref: item.ref, ...this.place })
      this.setPendingApps(item.id, [])
      this.cancelWaiting(item.id)
    })

  readonly setEnabled = (item: AppItem, enabled: boolean, seen?: AppDetail): Promise<void> =>
    this.withItem(item, async () => {
      const wanted = { ref: item.ref, enabled, ...(seen && { seen }) }
      await this.phone.command('apps.setEnabled', { ...wanted, ...this.place })
    })

  readonly cancelWaiting = (id: string): void => {
    if (!this.waiting.has(id)) return
    this.setWaiting([...this.waiting].filter(([each]) => each !== id))
  }

  /** Opens the page on which the user signs in to one of a plugin's apps, and looks whether he did. */
  readonly signInTo = async ({ name, url }: PendingApp): Promise<void> => {
    if (!url) return
    const app = this.all().listing.items.find(each => each.kind === 'app' && each.name === name)
    await this.openSignIn(url, fromHere(), () => {
      if (app) this.setWaiting([...this.waiting, [app.id, url]])
      return () => app && this.cancelWaiting(app.id)
    })
  }

  readonly addMarketplace = (marketplace: { source: string; refName: string | null }) => {
    const { source, refName } = marketplace
    const wanted = { source, ...(refName && { refName }), ...this.place }
    return this.andRead(['plugins'], () => this.phone.command('apps.addMarketplace', wanted))
  }

  readonly upgradeMarketplace = (marketplace: MarketplaceName) => {
    const wanted = { ...marketplace, ...this.place }
    return this.andRead(['plugins'], () => this.phone.command('apps.upgradeMarketplace', wanted))
  }

  readonly removeMarketplace = (marketplace: MarketplaceName) => {
    const wanted = { ...marketplace, ...this.place }
    return this.andRead(['plugins'], () => this.phone.command('apps.removeMarketplace', wanted))
  }

  readonly addConnector = (request: CustomConnectorRequest): Promise<AddConnectorReply> => {
    const goOn = fromHere()
    return this.andRead(['connectors'], async () => {
      const reply = await this.phone.command('apps.addConnector', { request })
      const { url } = reply
      if (url) {
        await this.openSignIn(url, goOn, () => {
          this.setAdding({ address: request.url, url })
          return this.cancelAdding
        })
      }
      return reply
    })
  }

  readonly cancelAdding = (): void => this.setAdding(null)

  // ── Lists ──────────────────────────────────────────────────────────────────────────────────────────────

  private get place() {
    return this.projectId ? { projectId: this.projectId } : {}
  }

  /** Never fails: a failure is kept, and what was known stays. */
  private async load(source: AppSource): Promise<void> {
    const loads = this.loadsOf(source)
    const own = ++loads.begun
    loads.running++
    this.changed()
    const failure = await this.remembered.read(this.phone.command, source, this.projectId).then(
      () => null,
      (failure: unknown) => ({ failure }),
    )
    loads.running--
    if (this.running && own > loads.shown) {
      loads.shown = own
      if (failure) this.failures.set(source, failure.failure)
      else {
        this.listings = this.remembered.in(this.projectId)
        this.failures.delete(source)
        this.endFinishedSignIns()
      }
    }
    this.changed()
  }

  private loadsOf(source: AppSource): Loads {
    const known = this.loads.get(source)
    if (known) return known
    const loads = { begun: 0, shown: 0, running: 0 }
    this.loads.set(source, loads)
    return loads
  }

  private all() {
    if (this.merged?.of !== this.listings) {
      const listing = mergeListings(this.listings)
      const every = APP_SOURCES.flatMap(source => this.listings[source]?.items ?? [])
      const byId = new Map(every.map(item => [item.id, item]))
      this.merged = { of: this.listings, listing, byId }
    }
    return this.merged
  }

  private build(): AppsSnapshot {
    const { listing, byId } = this.all()
    const { items, notices, marketplaces } = listing
    const loaded = APP_SOURCES.some(source => this.listings[source])
    const refreshing = APP_SOURCES.some(source => this.loadsOf(source).running > 0)
    const isOpen = (source: AppSource) => !this.listings[source] && !this.failures.has(source)
    const failed = APP_SOURCES.find(source => this.failures.has(source))
    return {
      items,
      byId,
      notices,
      unread: [
        ...APP_SOURCES.filter(source => this.failures.has(source) && !this.listings[source]).map(source => {
          const isOutdated = isUnsupported(this.failures.get(source))
          return { source, reason: 'unavailable', ...(isOutdated && { message: t(UPDATE_TARN) }) } as const
        }),
        ...notices.filter(({ reason }) => reason === 'unavailable'),
      ],
      marketplaces,
      loaded,
      complete: APP_SOURCES.every(source => this.listings[source]),
      // Drawn before it was started, it is about to load.
      loading: (refreshing || !this.running) && APP_SOURCES.some(isOpen),
      refreshing,
      error: loaded || !failed ? null : this.failures.get(failed),
      busy: new Set(this.locked),
      waiting: this.waiting,
      pendingApps: this.pendingApps,
      adding: this.adding,
    }
  }

  private changed(): void {
    this.now = null
    if (this.running) this.listeners.notify()
  }

  // ── Actions ────────────────────────────────────────────────────────────────────────────────────────────

  /** One action at a time for each item. It is locked before anything is waited for: two quick taps are one. */
  private async withItem<Result>(item: AppItem, act: () => Promise<Result>): Promise<Result> {
    if (this.locked.has(item.id)) throw new OwnFailure(t('Action already in progress'))
    this.locked.add(item.id)
    this.changed()
    const sources: AppSource[] = [SOURCE_OF_KIND[item.kind]]
    // A service brings a skill.
    if (item.kind === 'service') sources.push('skills')
    try {
      return await this.andRead(sources, act)
    } finally {
      this.locked.delete(item.id)
      this.changed()
    }
  }

  /** Ends once the lists show what was done. */
  private async andRead<Result>(sources: readonly AppSource[], act: () => Promise<Result>): Promise<Result> {
    const readAgain = () => Promise.all(sources.map(source => this.load(source)))
    try {
      const result = await act()
      await readAgain()
      return result
    } catch (failure) {
      // It may have been taken away at the computer, or the answer alone was lost: what is shown would stay wrong.
      void readAgain()
      throw failure
    }
  }

  private async connectNow(
    item: AppItem,
    goOn: GoOn,
    values?: Readonly<Record<string, string>>,
    seen?: AppDetail,
  ): Promise<ConnectReply> {
    const { ref } = item
    const reply = await this.phone.command('apps.connect', {
      ref,
      ...(values && { values }),
      ...(seen && { seen }),
      ...this.place,
    })
    this.setPendingApps(item.id, reply.pending ?? [])
    const { url } = reply
    if (url) {
      await this.openSignIn(url, goOn, () => {
        this.setWaiting([...this.waiting, [item.id, url]])
        return () => this.cancelWaiting(item.id)
      })
    }
    return reply
  }

  /** `note` remembers the sign-in before its page opens; what it gives is called when no page opened. */
  private async openSignIn(url: string, goOn: GoOn, note: () => () => void): Promise<void> {
    const forget = note()
    // Whoever went on meanwhile isn't torn away: where he pressed, a button leads there.
    try {
      await goOn(() => openWebPage(url, this.phone.open))
    } catch (failure) {
      forget()
      throw failure
    }
  }

  /** Asked once. Where the computer doesn't say, it is tried. */
  private async canFinishSignIn(): Promise<boolean> {
    this.setup ??= this.phone.command('apps.connectorSetup', {})
    try {
      return (await this.setup).signInReachable
    } catch {
      this.setup = null
      return true
    }
  }

  private setPendingApps(id: string, apps: readonly PendingApp[]): void {
    if (apps.length === 0 && !this.pendingApps.has(id)) return
    const others = [...this.pendingApps].filter(([each]) => each !== id)
    this.pendingApps = new Map(apps.length > 0 ? [...others, [id, apps]] : others)
    this.changed()
  }

  // ── Sign-ins in the browser ────────────────────────────────────────────────────────────────────────────

  private setWaiting(waiting: Iterable<readonly [string, string]>): void {
    this.waiting = new Map(waiting)
    this.follow()
    this.changed()
  }

  private setAdding(adding: AppsSnapshot['adding']): void {
    const restarts = (adding === null) !== (this.adding === null)
    this.adding = adding
    this.follow(restarts)
    this.changed()
  }

  private endFinishedSignIns(): void {
    const open = [...this.waiting].filter(([id]) => this.all().byId.get(id)?.state !== 'connected')
    if (open.length < this.waiting.size) this.setWaiting(open)
  }

  /** Looks for news while the user signs in somewhere, and only while he can see them. */
  private follow(restarts = false): void {
    const wanted = this.running && (this.waiting.size > 0 || this.adding !== null)
    if (this.stopFollowing && (restarts || !wanted)) {
      this.stopFollowing()
      this.stopFollowing = null
    }
    if (!wanted || this.stopFollowing) return
    const { clock, app } = this.phone
    const isInFront = () => app.state() === 'active'
    const stops = [
      clock.every(POLL_MS, () => isInFront() && this.poll()),
      clock.after(GIVE_UP_MS, () => {
        this.adding = null
        this.setWaiting([])
      }),
      app.onChange(() => isInFront() && this.poll()),
    ]
    this.stopFollowing = () => {
      for (const stop of stops) stop()
    }
  }

  private poll(): void {
    const sources = new Set<AppSource>(this.adding ? ['connectors'] : [])
    for (const id of this.waiting.keys()) {
      const item = this.all().byId.get(id)
      if (item) sources.add(SOURCE_OF_KIND[item.kind])
    }
    for (const source of sources) {
      // A slow list would be asked for again and again, and fill the link.
      if (this.loadsOf(source).running === 0) void this.load(source)
    }
  }
}

interface Loads {
  begun: number
  /** The newest one whose answer counted. */
  shown: number
  running: number
}

interface MarketplaceName {
  provider: string
  marketplaceName: string
}
