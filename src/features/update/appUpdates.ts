// The whole way of an update: looked for, offered, downloaded, checked and installed.
import { t } from '@/i18n'
import { isNetworkFailure, phoneCause } from '@/i18n/failures/signs'
import type { AppVersion, DownloadProgress } from '@/platform/appUpdater'
import type { KeyValueStore } from '@/platform/store'
import type { Clock, Stop } from '@/tarn/clock'
import { Listeners } from '@/tarn/listeners'
import type { MobileUpdateManifest, UpdateCheckResult } from './types'

/**
 * Counts from start(), so the first check doesn't compete with the launch of the app.
 */
const UPDATE_BACKGROUND_DELAY_MS = 2000
const UPDATE_ACTIVE_POLL_INTERVAL_MS = 120_000
/**
 * As long as the poll interval, but measured from the last check that got an answer, not by a
 * timer. See comeBack().
 */
const UPDATE_FOREGROUND_THROTTLE_MS = 120_000
/**
 * 24 × 60 × 60 × 1000.
 */
const UPDATE_SNOOZE_MS = 86_400_000

/**
 * These four entries outlive a restart. Renaming a key forgets what was stored under it, so a
 * snoozed release would show up again.
 */
const LAST_CHECK = 'tarn.mobile.update.lastCheckedAt'
const SNOOZED = 'tarn.mobile.update.snoozedVersion'
const SNOOZED_UNTIL = 'tarn.mobile.update.snoozedUntil'
const NOTIFIED = 'tarn.mobile.update.notifiedVersion'

export type AppUpdateStatus =
  /** Nothing is known yet. */
  | 'idle'
  /** The user asked, and the answer is awaited. */
  | 'checking'
  | 'up-to-date'
  | 'available'
  | 'downloading'
  | 'installing'
  /** The user has to allow this app to install packages first. */
  | 'needs_permission'
  /** The package is on the phone. */
  | 'ready'
  | 'error'

/**
 * Changed through change(), which replaces the whole object. What can be derived, or is kept
 * beside it in the class, is added in asState().
 */
interface Facts {
  readonly status: AppUpdateStatus
  readonly currentVersion: string
  readonly currentBuildNumber: number
  /** Of the newer release. */
  readonly availableManifest: MobileUpdateManifest | null
  readonly sourceFeedUrl: string | null
  readonly artifactUrl: string | null
  readonly progress: DownloadProgress | null
  readonly error: string | null
  readonly lastCheckedAt: number | null
  readonly sheetOpen: boolean
}

interface AppUpdateActions {
  checkForUpdates: (asked?: { manual?: boolean }) => Promise<UpdateCheckResult | undefined>
  openSheet: () => void
  closeSheet: () => void
  /** Until the next check that finds a newer release. */
  dismissBanner: () => void
  /** For a day. */
  snoozeUpdate: () => void
  downloadAndInstall: () => Promise<void>
  retryInstall: () => Promise<void>
  openPermissionSettings: () => Promise<void>
  cancelDownload: () => Promise<void>
}

export interface AppUpdateState extends Facts, AppUpdateActions {
  readonly canSelfInstallApk: boolean
  readonly downloadedApkPath: string | null
  readonly bannerVisible: boolean
}

/** What the phone lends. */
export interface UpdateFacilities {
  clock: Clock
  store: KeyValueStore
  /**
   * Merely a type, so the functions of the phone are handed in and can be replaced by others of
   * the same shape.
   */
  updater: Pick<
    typeof import('@/platform/appUpdater'),
    | 'fallbackAppVersion'
    | 'supportsInAppApkUpdate'
    | 'readInstalledAppVersion'
    | 'canRequestPackageInstalls'
    | 'openInstallPermissionSettings'
    | 'downloadAndVerifyApk'
    | 'cancelNativeDownload'
    | 'installVerifiedApk'
    | 'subscribeDownloadProgress'
  >
  check: () => Promise<UpdateCheckResult>
  app: { isActive: () => boolean; onActiveChange: (listener: () => void) => Stop }
  /** Local notifications: whether the user has allowed them, and one that names a release. */
  notifications: { areAllowed: () => Promise<boolean>; tell: (version: string) => Promise<void> }
}

/**
 * A network failure gets the translated sentence, whatever its own text was. Otherwise the cause
 * known to phoneCause() counts, then the text itself, and `other` if that is empty.
 */
const messageOf = (failure: unknown, other = '') => {
  const said = failure instanceof Error ? failure.message : String(failure ?? '')
  return isNetworkFailure(said) ? t(NO_FEED) : (phoneCause(said) ?? said) || other
}
const NO_FEED = "Can't get updates right now. Check this phone's internet connection."
/**
 * isCancelled() recognises a cancellation by this word in the message, so the text must keep it.
 */
const CANCELLED = 'Download cancelled'
const isCancelled = (failure: unknown) => /cancelled/i.test(messageOf(failure))

/**
 * Holds the state of the update for its subscribers. A check finds a manifest,
 * downloadAndInstall() turns it into a package in `held`, and installHeld() passes that to the
 * phone. Checks and downloads can overlap, so after an await the code compares what it began with
 * to what holds now, by `sha256` or by reference. Nothing is published before start() or after its
 * stop function ran.
 */
export class AppUpdates {
  private facts: Facts
  /**
   * Where the package of the offered release can be had, in the order in which bring() tries them.
   */
  private urls: readonly string[] = []
  /** The package on the phone, and of which release it is: another one must not be installed in its name. */
  private held: { path: string; sha256: string } | null = null
  private dismissed = false
  /** The download that goes on. The phone may take a while to end a cancelled one. */
  private download: { sha256: string; isCancelled: boolean; startsAgain: boolean } | null = null
  private running = false
  private checking: Promise<UpdateCheckResult | undefined> | null = null
  /** The user waits for how the running check ends, whoever began it. */
  private isAwaited = false
  private readonly listeners = new Listeners()
  private readonly phone: UpdateFacilities
  private published: AppUpdateState

  constructor(phone: UpdateFacilities) {
    // Has to come before the facts, because storedTime() reads the store through it.
    this.phone = phone
    const { versionName, buildNumber } = phone.updater.fallbackAppVersion()
    this.facts = {
      status: 'idle',
      currentVersion: versionName,
      currentBuildNumber: buildNumber,
      availableManifest: null,
      sourceFeedUrl: null,
      artifactUrl: null,
      progress: null,
      error: null,
      lastCheckedAt: this.storedTime(LAST_CHECK),
      sheetOpen: false,
    }
    this.published = this.asState()
  }

  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)
  /**
   * Returns the same object until the next change(), so a subscriber can compare by reference.
   */
  readonly snapshot = (): AppUpdateState => this.published

  start(): Stop {
    const { clock, app, updater } = this.phone
    // Has to be set first, since change() ignores everything while it is false.
    this.running = true
    void updater.readInstalledAppVersion().then(({ versionName, buildNumber }: AppVersion) => {
      this.change({ currentVersion: versionName, currentBuildNumber: buildNumber })
    })
    const stops = [
      clock.after(UPDATE_BACKGROUND_DELAY_MS, () => void this.checkForUpdates()),
      clock.every(UPDATE_ACTIVE_POLL_INTERVAL_MS, () => {
        // A check in the middle of a download or an installation is left out here. One that began
        // earlier may still end during them, which check() allows for.
        if (app.isActive() && !this.isBusy('checking')) void this.checkForUpdates()
      }),
      app.onActiveChange(() => {
        if (app.isActive()) void this.comeBack()
      }),
    ]
    return () => {
      this.running = false
      for (const stop of stops) stop()
    }
  }

  // ---- Looking for a release

  private readonly checkForUpdates = ({ manual = false } = {}): Promise<UpdateCheckResult | undefined> => {
    if (manual) {
      // A flag rather than an argument, because the user may join a check that the timer began.
      // check() reads it at the end, and then reports a failure it would otherwise have swallowed.
      this.isAwaited = true
      this.change({ error: null, status: 'checking', sheetOpen: true })
    }
    // One check at a time: whoever calls meanwhile gets the same promise. Both fields are reset
    // once it has settled, so the next call begins a new one.
    this.checking ??= this.check().finally(() => {
      this.checking = null
      this.isAwaited = false
    })
    return this.checking
  }

  private async check(): Promise<UpdateCheckResult | undefined> {
    let result: UpdateCheckResult
    try {
      result = await this.phone.check()
    } catch (failure) {
      // Without a waiting user, the status stays as it was. No time is stored either, so a failed
      // check doesn't hold back the next one in comeBack().
      if (this.isAwaited) this.change({ error: messageOf(failure), status: 'error' })
      return undefined
    }
    if (!this.running) return undefined
    const now = this.phone.clock.now()
    this.keep(LAST_CHECK, String(now))
    const { currentVersion, currentBuildNumber, sourceFeedUrl, manifest } = result
    const common = { lastCheckedAt: now, currentVersion, currentBuildNumber, sourceFeedUrl, error: null }
    if (result.status !== 'available') {
      this.urls = []
      // A package of a release that is no longer offered must not be installed. A download still
      // going on is left alone, and finds out at its end that the manifest has gone.
      this.held = null
      this.change({ ...common, availableManifest: null, artifactUrl: null, status: 'up-to-date' })
      return result
    }
    this.urls = result.artifactUrls ?? (result.artifactUrl ? [result.artifactUrl] : [])
    // Brings a dismissed banner back, though not that of a snoozed version: asState() asks
    // isSnoozed() as well.
    this.dismissed = false
    // Compares the checksum, not the version, so a package replaced under the same version counts
    // as another one.
    const isOther = this.held !== null && this.held.sha256 !== manifest.sha256
    if (isOther) this.held = null
    // Whoever looks again meanwhile still sees it, and can cancel it.
    const comes = this.download?.isCancelled === false && this.download.sha256 === manifest.sha256
    // A background check must not throw these states back to 'available'. After a manual check the
    // status is 'checking', so it becomes 'downloading' or 'available' again. A package in `held`
    // survives that, and the next downloadAndInstall() goes straight to installing it.
    const goesOn = ['ready', 'needs_permission', 'downloading'].includes(this.facts.status) && !isOther
    this.change({
      ...common,
      availableManifest: manifest,
      artifactUrl: this.urls[0] ?? null,
      ...(!goesOn && { status: comes ? 'downloading' : 'available' }),
    })
    // A user who waits for the answer has the sheet open, and needs no notification.
    if (!this.isAwaited) void this.tell(manifest.version)
    return result
  }

  private async tell(version: string): Promise<void> {
    if (this.stored(NOTIFIED) === version || this.isSnoozed(version)) return
    const { notifications } = this.phone
    try {
      // Leaves before the version is noted, so it can still be told of once the user allows
      // notifications.
      if (!(await notifications.areAllowed())) return
      // Noted before sending: if sending fails, the checks that follow don't try it again for this
      // version.
      this.keep(NOTIFIED, version)
      await notifications.tell(version)
    } catch {
      // The banner tells of it too.
    }
  }

  private async comeBack(): Promise<void> {
    const { updater, clock } = this.phone
    const { status, lastCheckedAt } = this.facts
    // The user may come back from the settings where installing is allowed. If it is, the
    // installation goes on without another tap. If not, the status stays, and no check is made.
    if (status === 'needs_permission' && this.held) {
      const isAllowed = await updater.canRequestPackageInstalls()
      if (isAllowed && this.running) await this.installHeld()
      return
    }
    // A missing time counts as 0, which makes the check due. With a last check at 500,000, it is
    // due from 620,000 on.
    const isDue = clock.now() - (lastCheckedAt ?? 0) >= UPDATE_FOREGROUND_THROTTLE_MS
    if (isDue && !this.isBusy()) void this.checkForUpdates()
  }

  // ---- Bringing it onto the phone

  private readonly downloadAndInstall = async (): Promise<void> => {
    const { availableManifest: manifest, artifactUrl } = this.facts
    const urls = this.urls.length > 0 ? this.urls : artifactUrl ? [artifactUrl] : []
    if (!manifest?.fileName || !manifest.sha256 || urls.length === 0) return
    // The package is already here, for example after a failed installation, so nothing is loaded
    // twice.
    if (this.held) return this.installHeld()
    if (this.download) {
      const { isCancelled, sha256 } = this.download
      // The phone is still busy with a download. If that one is cancelled or brings another
      // release, the call that began it starts anew at its end. If it brings the wanted release,
      // this call simply leaves it to finish.
      this.download.startsAgain = isCancelled || sha256 !== manifest.sha256
      return this.change({ error: null, status: 'downloading' })
    }
    const { size = 0, sha256, fileName } = manifest
    // The same object as `this.download`, so it shows flags set later by cancelDownload() or a
    // second call, and can still be read after the field is cleared.
    const download = { sha256, isCancelled: false, startsAgain: false }
    this.download = download
    const progress = { receivedBytes: 0, totalBytes: size, progress: 0 }
    this.change({ error: null, progress, status: 'downloading' })
    const stop = this.phone.updater.subscribeDownloadProgress(told => this.change({ progress: told }))
    try {
      const { path, url } = await this.bring(urls, {
        fileName,
        expectedSha256: sha256,
        expectedSize: size,
      })
      // Stopped meanwhile: the package isn't taken over, but `finally` still ends the progress
      // subscription.
      if (!this.running) return
      // It was cancelled too late for the phone to notice.
      if (download.isCancelled) throw new Error(CANCELLED)
      const { availableManifest } = this.facts
      if (availableManifest?.sha256 === sha256) {
        // Set before change(), because asState() takes `downloadedApkPath` from it.
        this.held = { path, sha256 }
        this.change({ artifactUrl: url, status: 'ready' })
      } else if (!download.startsAgain) {
        // Another release was found while this one came.
        this.change({ progress: null, status: availableManifest ? 'available' : 'up-to-date' })
      }
    } catch (failure) {
      if (isCancelled(failure)) {
        if (!download.startsAgain) this.offerAgain()
      } else this.change({ error: messageOf(failure, 'Download failed'), status: 'error' })
    } finally {
      // Has to be cleared before the restart below. Otherwise that call would take the finished
      // download for a running one and wait for it in vain.
      this.download = null
      stop()
    }
    if (!this.running) return
    // After a failure or a cancellation `held` is null, and installHeld() does nothing.
    await (download.startsAgain ? this.downloadAndInstall() : this.installHeld())
  }

  private async bring(
    urls: readonly string[],
    wanted: { fileName: string; expectedSha256: string; expectedSize: number },
  ): Promise<{ path: string; url: string }> {
    // If no place delivers, the failure of the last one is thrown. The caller makes sure that
    // there is at least one URL.
    let last: unknown
    for (const url of urls) {
      try {
        const { path } = await this.phone.updater.downloadAndVerifyApk({ url, ...wanted })
        return { path, url }
      } catch (failure) {
        if (isCancelled(failure)) throw failure
        // Whatever ended it: the next place is not asked for what nobody wants.
        if (this.download?.isCancelled) throw new Error(CANCELLED)
        last = failure
      }
    }
    throw last
  }

  private async installHeld(): Promise<void> {
    // Remembered to notice by reference whether a check dropped the package during the
    // installation.
    const { held } = this
    if (!held) return
    this.change({ error: null, status: 'installing' })
    try {
      const { status } = await this.phone.updater.installVerifiedApk(held.path)
      // A check may have given the package up meanwhile, and has said how things stand.
      if (this.held !== held) return
      if (status === 'gone') {
        // Has to be dropped first, or downloadAndInstall() would come straight back here with the
        // same path.
        this.held = null
        return await this.downloadAndInstall()
      }
      this.change({ status: status === 'needs_permission' ? 'needs_permission' : 'ready' })
    } catch (failure) {
      if (this.held === held) this.change({ error: messageOf(failure), status: 'error' })
    }
  }

  /**
   * An arrow function in a field, so it keeps `this` when taken out of the state. `actions` copies
   * the reference, so such fields have to stand above it.
   */
  private readonly retryInstall = () => (this.held ? this.installHeld() : this.downloadAndInstall())

  private readonly cancelDownload = async (): Promise<void> => {
    // Set before the phone is told, so that bring() doesn't go on to the next URL. It also takes
    // back a restart requested earlier.
    if (this.download) Object.assign(this.download, { isCancelled: true, startsAgain: false })
    this.offerAgain()
    await this.phone.updater.cancelNativeDownload()
  }

  private offerAgain(): void {
    this.change({ progress: null, status: this.facts.availableManifest ? 'available' : 'idle' })
  }

  // ---- What the user wants to hear of it

  private readonly snoozeUpdate = (): void => {
    const version = this.facts.availableManifest?.version
    if (version) {
      this.keep(SNOOZED, version)
      this.keep(SNOOZED_UNTIL, String(this.phone.clock.now() + UPDATE_SNOOZE_MS))
    }
    // Hides the banner even if the store couldn't keep the snooze, though then just until the next
    // check that finds a release.
    this.dismissed = true
    this.change({ sheetOpen: false })
  }

  private isSnoozed(version: string): boolean {
    // Both entries have to fit: a newer version isn't silenced by the snooze of an older one, and
    // a missing time counts as over.
    return this.stored(SNOOZED) === version && (this.storedTime(SNOOZED_UNTIL) ?? 0) > this.phone.clock.now()
  }

  // ---- What is published

  private readonly actions: AppUpdateActions = {
    checkForUpdates: this.checkForUpdates,
    openSheet: () => this.change({ sheetOpen: true }),
    closeSheet: () => this.change({ sheetOpen: false }),
    dismissBanner: () => {
      this.dismissed = true
      // `dismissed` isn't one of the facts, so an empty change is what publishes it.
      this.change({})
    },
    snoozeUpdate: this.snoozeUpdate,
    downloadAndInstall: this.downloadAndInstall,
    retryInstall: this.retryInstall,
    openPermissionSettings: async () => {
      await this.phone.updater.openInstallPermissionSettings()
    },
    cancelDownload: this.cancelDownload,
  }

  /** What comes after the end is dropped. */
  private change(change: Partial<Facts>): void {
    if (!this.running) return
    this.facts = { ...this.facts, ...change }
    // Before the listeners are told, because they read snapshot().
    this.published = this.asState()
    this.listeners.tell()
  }

  /**
   * `bannerVisible` is worked out here, at a change. When a snooze runs out, the banner therefore
   * returns with the next change, such as that of a check.
   */
  private asState(): AppUpdateState {
    const { availableManifest, status } = this.facts
    return {
      ...this.facts,
      ...this.actions,
      canSelfInstallApk: this.phone.updater.supportsInAppApkUpdate(),
      downloadedApkPath: this.held?.path ?? null,
      bannerVisible:
        availableManifest !== null &&
        !this.dismissed &&
        !this.isSnoozed(availableManifest.version) &&
        status !== 'up-to-date',
    }
  }

  private isBusy(...also: AppUpdateStatus[]): boolean {
    return ['downloading', 'installing', ...also].includes(this.facts.status)
  }

  private stored(key: string): string | null {
    try {
      return this.phone.store.get(key)
    } catch {
      return null
    }
  }

  private storedTime(key: string): number | null {
    // A missing entry gives Number(null), which is 0, and other text gives NaN. Both end up as
    // null.
    const time = Number(this.stored(key))
    return Number.isFinite(time) && time > 0 ? time : null
  }

  private keep(key: string, text: string): void {
    try {
      this.phone.store.set(key, text)
    } catch {
      // The next start asks again.
    }
  }
}
