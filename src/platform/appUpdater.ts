// Downloads and installs new versions of the app on Android, with our own native module. Without this module, the user
// has to install them from the download page.

import { requireOptionalNativeModule } from 'expo'
import Constants from 'expo-constants'

export interface AppVersion {
  versionName: string
  buildNumber: number
}

export interface DownloadProgress {
  receivedBytes: number
  /** 0 if the server doesn't report the size. */
  totalBytes: number
  /** From 0 to 1, or -1 if the total size is unknown. */
  progress: number
}

interface TarnAppUpdater {
  getAppVersion?(): Promise<{ versionName?: unknown; buildNumber?: unknown }>
  /** Resolves only if the file has the expected hash and size. */
  downloadAndVerifyApk?(url: string, name: string, sha256: string, size: number): Promise<{ path: string }>
  /**
   * "needs_permission", or "gone" if the system has deleted the downloaded file. Any other status means that the
   * installation has started.
   */
  installApk?(path: string): Promise<{ status: string }>
  canRequestPackageInstalls?(): Promise<boolean>
  openInstallPermissionSettings?(): Promise<unknown>
  cancelDownload?(): Promise<unknown>
  addListener?(event: string, listener: (progress: unknown) => void): { remove(): void }
}

/** Used if the installed version can't be read. Must be the same version and build number as in `app.json`. */
export const DEFAULT_APP_VERSION = '1.0.17'
export const DEFAULT_APP_BUILD_NUMBER = 10017

const PROGRESS_EVENT = 'TarnAppUpdaterProgress'

function nativeModule(): TarnAppUpdater | null {
  try {
    return requireOptionalNativeModule<TarnAppUpdater>('TarnAppUpdater')
  } catch {
    return null
  }
}

const nonEmptyStringOr = (value: unknown, fallback: string) =>
  (typeof value === 'string' && value.trim()) || fallback
const positiveIntegerOr = (value: unknown, fallback: number) => {
  const count = Math.floor(Number(value))
  return Number.isFinite(count) && count > 0 ? count : fallback
}

export function fallbackAppVersion(): AppVersion {
  return { versionName: DEFAULT_APP_VERSION, buildNumber: DEFAULT_APP_BUILD_NUMBER }
}

export function supportsInAppApkUpdate(): boolean {
  const {
    downloadAndVerifyApk,
    installApk,
    canRequestPackageInstalls: canRequestInstalls,
  } = nativeModule() ?? {}
  return [downloadAndVerifyApk, installApk, canRequestInstalls].every(each => typeof each === 'function')
}

/** Never rejects. If the installed version can't be read, returns the one from the app's configuration. */
export async function readInstalledAppVersion(): Promise<AppVersion> {
  const { version, android, ios } = Constants.expoConfig ?? {}
  const configured = {
    versionName: nonEmptyStringOr(version, DEFAULT_APP_VERSION),
    buildNumber: positiveIntegerOr(android?.versionCode ?? ios?.buildNumber, DEFAULT_APP_BUILD_NUMBER),
  }
  try {
    const installed = await nativeModule()?.getAppVersion?.()
    return {
      versionName: nonEmptyStringOr(installed?.versionName, configured.versionName),
      buildNumber: positiveIntegerOr(installed?.buildNumber, configured.buildNumber),
    }
  } catch {
    return configured
  }
}

export async function canRequestPackageInstalls(): Promise<boolean> {
  try {
    return (await nativeModule()?.canRequestPackageInstalls?.()) === true
  } catch {
    return false
  }
}

export async function openInstallPermissionSettings(): Promise<unknown> {
  return (await nativeModule()?.openInstallPermissionSettings?.()) ?? false
}

export async function downloadAndVerifyApk(download: {
  url: string
  fileName: string
  expectedSha256: string
  expectedSize: number
}): Promise<{ path: string }> {
  const updater = nativeModule()
  if (!updater?.downloadAndVerifyApk) throw new Error('In-app APK updates require a native Android build.')
  const { url, fileName, expectedSha256, expectedSize } = download
  return updater.downloadAndVerifyApk(url, fileName, expectedSha256, expectedSize)
}

export async function cancelNativeDownload(): Promise<void> {
  try {
    await nativeModule()?.cancelDownload?.()
  } catch {
    // If cancelling fails, the download continues until it is complete.
  }
}

export async function installVerifiedApk(verifiedApkPath: string): Promise<{ status: string }> {
  const updater = nativeModule()
  if (!updater?.installApk) throw new Error('In-app APK installation requires a native Android build.')
  return updater.installApk(verifiedApkPath)
}

export function subscribeDownloadProgress(listener: (progress: DownloadProgress) => void): () => void {
  try {
    const subscription = nativeModule()?.addListener?.(PROGRESS_EVENT, event => {
      const progress = parseProgress(event)
      if (progress) listener(progress)
    })
    return () => subscription?.remove()
  } catch {
    return () => {}
  }
}

function parseProgress(event: unknown): DownloadProgress | null {
  if (typeof event !== 'object' || event === null) return null
  const { receivedBytes = 0, totalBytes = 0, progress = -1 } = event as Record<string, unknown>
  const numberOr = (value: unknown, fallback: number) =>
    Number.isFinite(Number(value)) ? Number(value) : fallback
  const received = numberOr(receivedBytes, Number.NaN)
  if (Number.isNaN(received)) return null
  return { receivedBytes: received, totalBytes: numberOr(totalBytes, 0), progress: numberOr(progress, -1) }
}
