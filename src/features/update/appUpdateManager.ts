// The complete process of an app update: checking, offering, downloading, verifying and installing.
import { t } from '@/i18n'
import { extractNativeErrorCause, isNetworkFailure } from '@/i18n/failures/knownFailureMessages'
import type { AppVersion, DownloadProgress } from '@/platform/appUpdater'
import type { KeyValueStore } from '@/platform/store'
import type { Clock, Stop } from '@/tarn/clock'
import { ListenerSet } from '@/tarn/listeners'
import type { MobileUpdateManifest, UpdateCheckResult } from './types'

const UPDATE_BACKGROUND_DELAY_MS = 2000
const UPDATE_ACTIVE_POLL_INTERVAL_MS = 120_000
const UPDATE_FOREGROUND_THROTTLE_MS = 120_000
const UPDATE_SNOOZE_MS = 86_400_000

const LAST_CHECK_KEY = 'tarn.mobile.update.lastCheckedAt'
const SNOOZED_VERSION_KEY = 'tarn.mobile.update.snoozedVersion'
const SNOOZED_UNTIL_KEY = 'tarn.mobile.update.snoozedUntil'
const NOTIFIED_VERSION_KEY = 'tarn.mobile.update.notifiedVersion'

export type AppUpdateStatus =
  /** No check has succeeded yet. */
  | 'idle'
  /** The user has started a check, which is still running. */
  | 'checking'
  | 'up-to-date'
  | 'available'
  | 'downloading'
  | 'installing'
  /** The user has to allow this app to install packages first. */
  | 'needs_permission'
  /** The package has been downloaded and can be installed. */
  | 'ready'
  | 'error'

interface AppUpdateFacts {
  readonly status: AppUpdateStatus
  readonly currentVersion: string
  readonly currentBuildNumber: number
  /** Describes the newer release. Null if there is none. */
  readonly availableManifest: MobileUpdateManifest | null
  /** The mirror from which the manifest came. */
  readonly sourceFeedUrl: string | null
  /** The URL of the release's package (an APK file). */
  readonly artifactUrl: string | null
  readonly progress: DownloadProgress | null
  readonly error: string | null
  readonly lastCheckedAt: number | null
  readonly sheetOpen: boolean
}

interface AppUpdateActions {
  /** `manual` is true if the user has started the check. The sheet then opens and shows the result. */
  checkForUpdates: (options?: { manual?: boolean }) => Promise<UpdateCheckResult | undefined>
  openSheet: () => void
  closeSheet: () => void
  /** Hides the banner until the next check that finds an update, even if it is still the same one. */
  dismissBanner: () => void
  /** Closes the sheet. Hides the banner and the notification about this version for a day. */
  snoozeUpdate: () => void
  downloadAndInstall: () => Promise<void>
  /** Installs the downloaded package. If there is none, downloads it first. */
  retryInstall: () => Promise<void>
  openPermissionSettings: () => Promise<void>
  cancelDownload: () => Promise<void>
}

export interface AppUpdateState extends AppUpdateFacts, AppUpdateActions {
  readonly canSelfInstallApk: boolean
  readonly downloadedApkPath: string | null
  readonly bannerVisible: boolean
}

/** The functions of the phone that updates need. */
export interface AppUpdateDependencies {
  clock: Clock
  store: KeyValueStore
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
  /** `areAllowed` returns whether the user allows notifications. `showNotification` announces a release. */
  notifications: { areAllowed: () => Promise<boolean>; showNotification: (version: string) => Promise<void> }
}

const messageOf = (failure: unknown, fallback = '') => {
  const message = failure instanceof Error ? failure.message : String(failure ?? '')
  return isNetworkFailure(message)
    ? t(NETWORK_ERROR)
    : (extractNativeErrorCause(message) ?? message) || fallback
}
const NETWORK_ERROR = "Can't get updates right now. Check this phone's internet connection."
const CANCELLED = 'Download cancelled'
const isCancelled = (failure: unknown) => /cancelled/i.test(messageOf(failure))

export class AppUpdateManager {
  private facts: AppUpdateFacts
  private packageUrls: readonly string[] = []
  /** The downloaded package. `sha256` shows whether it still belongs to the latest release. */
  private downloadedPackage: { path: string; sha256: string } | null = null
  private isBannerDismissed = false
  /**
   * The current download. A cancelled download stays here until it has actually stopped. If `startsAgain` is true,
   * another download starts then.
   */
  private currentDownload: { sha256: string; isCancelled: boolean; startsAgain: boolean } | null = null
  private isRunning = false
  private currentCheck: Promise<UpdateCheckResult | undefined> | null = null
  /** True if the user is waiting for the running check. The app may have started this check by itself. */
  private isUserWaiting = false
  private readonly listeners = new ListenerSet()
  private readonly dependencies: AppUpdateDependencies
  private publishedState: AppUpdateState

  constructor(dependencies: AppUpdateDependencies) {
    this.dependencies = dependencies
    const { versionName, buildNumber } = dependencies.updater.fallbackAppVersion()
    this.facts = {
      status: 'idle',
      currentVersion: versionName,
      currentBuildNumber: buildNumber,
      availableManifest: null,
      sourceFeedUrl: null,
      artifactUrl: null,
      progress: null,
      error: null,
      lastCheckedAt: this.readStoredTime(LAST_CHECK_KEY),
      sheetOpen: false,
    }
    this.publishedState = this.createStateSnapshot()
  }

  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)
  readonly snapshot = (): AppUpdateState => this.publishedState

  start(): Stop {
    const { clock, app, updater } = this.dependencies
    this.isRunning = true
    void updater.readInstalledAppVersion().then(({ versionName, buildNumber }: AppVersion) => {
      this.changeUpdateState({ currentVersion: versionName, currentBuildNumber: buildNumber })
    })
    const stops = [
      clock.after(UPDATE_BACKGROUND_DELAY_MS, () => void this.checkForUpdates()),
      clock.every(UPDATE_ACTIVE_POLL_INTERVAL_MS, () => {
        if (app.isActive() && !this.isBusy('checking')) void this.checkForUpdates()
      }),
      app.onActiveChange(() => {
        if (app.isActive()) void this.onReturnToForeground()
      }),
    ]
    return () => {
      this.isRunning = false
      for (const stop of stops) stop()
    }
  }

  // ---- Checking for a release

  private readonly checkForUpdates = ({ manual = false } = {}): Promise<UpdateCheckResult | undefined> => {
    if (manual) {
      this.isUserWaiting = true
      this.changeUpdateState({ error: null, status: 'checking', sheetOpen: true })
    }
    this.currentCheck ??= this.checkUpdateFeed().finally(() => {
      this.currentCheck = null
      this.isUserWaiting = false
    })
    return this.currentCheck
  }

  private async checkUpdateFeed(): Promise<UpdateCheckResult | undefined> {
    let result: UpdateCheckResult
    try {
      result = await this.dependencies.check()
    } catch (failure) {
      if (this.isUserWaiting) this.changeUpdateState({ error: messageOf(failure), status: 'error' })
      return undefined
    }
    if (!this.isRunning) return undefined
    const now = this.dependencies.clock.now()
    this.writeStoredText(LAST_CHECK_KEY, String(now))
    const { currentVersion, currentBuildNumber, sourceFeedUrl, manifest } = result
    const common = { lastCheckedAt: now, currentVersion, currentBuildNumber, sourceFeedUrl, error: null }
    if (result.status !== 'available') {
      this.packageUrls = []
      this.downloadedPackage = null
      this.changeUpdateState({ ...common, availableManifest: null, artifactUrl: null, status: 'up-to-date' })
      return result
    }
    this.packageUrls = result.artifactUrls ?? (result.artifactUrl ? [result.artifactUrl] : [])
    this.isBannerDismissed = false
    const isPackageOutdated =
      this.downloadedPackage !== null && this.downloadedPackage.sha256 !== manifest.sha256
    if (isPackageOutdated) this.downloadedPackage = null
    // If the user checks again during a download, keep showing the download, so that it can be cancelled.
    const isDownloading =
      this.currentDownload?.isCancelled === false && this.currentDownload.sha256 === manifest.sha256
    const keepsStatus =
      ['ready', 'needs_permission', 'downloading'].includes(this.facts.status) && !isPackageOutdated
    this.changeUpdateState({
      ...common,
      availableManifest: manifest,
      artifactUrl: this.packageUrls[0] ?? null,
      ...(!keepsStatus && { status: isDownloading ? 'downloading' : 'available' }),
    })
    if (!this.isUserWaiting) void this.notifyUpdateOncePerVersion(manifest.version)
    return result
  }

  private async notifyUpdateOncePerVersion(version: string): Promise<void> {
    if (this.readStoredText(NOTIFIED_VERSION_KEY) === version || this.isUpdateSnoozed(version)) return
    const { notifications } = this.dependencies
    try {
      if (!(await notifications.areAllowed())) return
      this.writeStoredText(NOTIFIED_VERSION_KEY, version)
      await notifications.showNotification(version)
    } catch {
      // Ignore the failure, because the banner also announces the release.
    }
  }

  private async onReturnToForeground(): Promise<void> {
    const { updater, clock } = this.dependencies
    const { status, lastCheckedAt } = this.facts
    if (status === 'needs_permission' && this.downloadedPackage) {
      const isAllowed = await updater.canRequestPackageInstalls()
      if (isAllowed && this.isRunning) await this.installDownloadedUpdate()
      return
    }
    const isDue = clock.now() - (lastCheckedAt ?? 0) >= UPDATE_FOREGROUND_THROTTLE_MS
    if (isDue && !this.isBusy()) void this.checkForUpdates()
  }

  // ---- Downloading and installing

  private readonly downloadAndInstall = async (): Promise<void> => {
    const { availableManifest: manifest, artifactUrl } = this.facts
    const urls = this.packageUrls.length > 0 ? this.packageUrls : artifactUrl ? [artifactUrl] : []
    if (!manifest?.fileName || !manifest.sha256 || urls.length === 0) return
    if (this.downloadedPackage) return this.installDownloadedUpdate()
    if (this.currentDownload) {
      const { isCancelled, sha256 } = this.currentDownload
      this.currentDownload.startsAgain = isCancelled || sha256 !== manifest.sha256
      return this.changeUpdateState({ error: null, status: 'downloading' })
    }
    const { size = 0, sha256, fileName } = manifest
    const download = { sha256, isCancelled: false, startsAgain: false }
    this.currentDownload = download
    const progress = { receivedBytes: 0, totalBytes: size, progress: 0 }
    this.changeUpdateState({ error: null, progress, status: 'downloading' })
    const stopProgressUpdates = this.dependencies.updater.subscribeDownloadProgress(downloadProgress =>
      this.changeUpdateState({ progress: downloadProgress }),
    )
    try {
      const { path, url } = await this.downloadFromAnyUrl(urls, {
        fileName,
        expectedSha256: sha256,
        expectedSize: size,
      })
      if (!this.isRunning) return
      // If the download was complete before it could be cancelled, treat it as cancelled anyway.
      if (download.isCancelled) throw new Error(CANCELLED)
      const { availableManifest } = this.facts
      if (availableManifest?.sha256 === sha256) {
        this.downloadedPackage = { path, sha256 }
        this.changeUpdateState({ artifactUrl: url, status: 'ready' })
      } else if (!download.startsAgain) {
        // A check during the download has found another release, so this package isn't installed.
        this.changeUpdateState({ progress: null, status: availableManifest ? 'available' : 'up-to-date' })
      }
    } catch (failure) {
      if (isCancelled(failure)) {
        if (!download.startsAgain) this.resetDownloadStatus()
      } else this.changeUpdateState({ error: messageOf(failure, 'Download failed'), status: 'error' })
    } finally {
      this.currentDownload = null
      stopProgressUpdates()
    }
    if (!this.isRunning) return
    await (download.startsAgain ? this.downloadAndInstall() : this.installDownloadedUpdate())
  }

  private async downloadFromAnyUrl(
    urls: readonly string[],
    expectedPackage: { fileName: string; expectedSha256: string; expectedSize: number },
  ): Promise<{ path: string; url: string }> {
    let lastFailure: unknown
    for (const url of urls) {
      try {
        const { path } = await this.dependencies.updater.downloadAndVerifyApk({ url, ...expectedPackage })
        return { path, url }
      } catch (failure) {
        if (isCancelled(failure)) throw failure
        // If the user has cancelled the download, don't try the next URL, whatever this error says.
        if (this.currentDownload?.isCancelled) throw new Error(CANCELLED)
        lastFailure = failure
      }
    }
    throw lastFailure
  }

  private async installDownloadedUpdate(): Promise<void> {
    const { downloadedPackage } = this
    if (!downloadedPackage) return
    this.changeUpdateState({ error: null, status: 'installing' })
    try {
      const { status } = await this.dependencies.updater.installVerifiedApk(downloadedPackage.path)
      // Another check may have discarded the package in the meantime, and has then updated the status itself.
      if (this.downloadedPackage !== downloadedPackage) return
      if (status === 'gone') {
        this.downloadedPackage = null
        return await this.downloadAndInstall()
      }
      this.changeUpdateState({ status: status === 'needs_permission' ? 'needs_permission' : 'ready' })
    } catch (failure) {
      if (this.downloadedPackage === downloadedPackage)
        this.changeUpdateState({ error: messageOf(failure), status: 'error' })
    }
  }

  private readonly retryInstall = () =>
    this.downloadedPackage ? this.installDownloadedUpdate() : this.downloadAndInstall()

  private readonly cancelDownload = async (): Promise<void> => {
    if (this.currentDownload) Object.assign(this.currentDownload, { isCancelled: true, startsAgain: false })
    this.resetDownloadStatus()
    await this.dependencies.updater.cancelNativeDownload()
  }

  private resetDownloadStatus(): void {
    this.changeUpdateState({ progress: null, status: this.facts.availableManifest ? 'available' : 'idle' })
  }

  // ---- Snoozing

  private readonly snoozeUpdate = (): void => {
    const version = this.facts.availableManifest?.version
    if (version) {
      this.writeStoredText(SNOOZED_VERSION_KEY, version)
      this.writeStoredText(SNOOZED_UNTIL_KEY, String(this.dependencies.clock.now() + UPDATE_SNOOZE_MS))
    }
    this.isBannerDismissed = true
    this.changeUpdateState({ sheetOpen: false })
  }

  private isUpdateSnoozed(version: string): boolean {
    return (
      this.readStoredText(SNOOZED_VERSION_KEY) === version &&
      (this.readStoredTime(SNOOZED_UNTIL_KEY) ?? 0) > this.dependencies.clock.now()
    )
  }

  // ---- Published state

  private readonly actions: AppUpdateActions = {
    checkForUpdates: this.checkForUpdates,
    openSheet: () => this.changeUpdateState({ sheetOpen: true }),
    closeSheet: () => this.changeUpdateState({ sheetOpen: false }),
    dismissBanner: () => {
      this.isBannerDismissed = true
      this.changeUpdateState({})
    },
    snoozeUpdate: this.snoozeUpdate,
    downloadAndInstall: this.downloadAndInstall,
    retryInstall: this.retryInstall,
    openPermissionSettings: async () => {
      await this.dependencies.updater.openInstallPermissionSettings()
    },
    cancelDownload: this.cancelDownload,
  }

  /** Does nothing before `start`, or after the function that it returns was called. */
  private changeUpdateState(change: Partial<AppUpdateFacts>): void {
    if (!this.isRunning) return
    this.facts = { ...this.facts, ...change }
    this.publishedState = this.createStateSnapshot()
    this.listeners.notify()
  }

  private createStateSnapshot(): AppUpdateState {
    const { availableManifest, status } = this.facts
    return {
      ...this.facts,
      ...this.actions,
      canSelfInstallApk: this.dependencies.updater.supportsInAppApkUpdate(),
      downloadedApkPath: this.downloadedPackage?.path ?? null,
      bannerVisible:
        availableManifest !== null &&
        !this.isBannerDismissed &&
        !this.isUpdateSnoozed(availableManifest.version) &&
        status !== 'up-to-date',
    }
  }

  private isBusy(...additionalBusyStatuses: AppUpdateStatus[]): boolean {
    return ['downloading', 'installing', ...additionalBusyStatuses].includes(this.facts.status)
  }

  private readStoredText(key: string): string | null {
    try {
      return this.dependencies.store.get(key)
    } catch {
      return null
    }
  }

  private readStoredTime(key: string): number | null {
    const time = Number(this.readStoredText(key))
    return Number.isFinite(time) && time > 0 ? time : null
  }

  private writeStoredText(key: string, text: string): void {
    try {
      this.dependencies.store.set(key, text)
    } catch {
      // Ignore this failure. At worst, the app checks or notifies once more after the next start.
    }
  }
}
