// Types that describe an app update.
export interface MobileUpdateManifest {
  schemaVersion: 1
  platform: 'android' | 'ios'
  channel: 'stable'
  version: string
  buildNumber: number
  releaseDate: string
  releaseNotes: { zh: string; en: string }
  /** Sent by the feed, but not used by the app yet. */
  minSupportedVersion?: string
  /** The file name of the package (an APK). This and the following fields are only set for Android. */
  fileName?: string
  /** Always the same as `fileName`. */
  path?: string
  /** The package's name on the storage service's own domain. */
  mirrorPath?: string
  /** In bytes. */
  size?: number
  /** 64 lower-case hex digits. */
  sha256?: string
}

export interface UpdateCheckResult {
  status: 'available' | 'up-to-date'
  currentVersion: string
  currentBuildNumber: number
  manifest: MobileUpdateManifest
  /** The mirror from which the manifest came. */
  sourceFeedUrl: string
  /** The first of `artifactUrls`. */
  artifactUrl?: string
  /** The URLs of the package, in the order in which they are tried. Only set for an available update on Android. */
  artifactUrls?: readonly string[]
}
