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
  /** The name of the package. Only for Android. */
  fileName?: string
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
  sourceFeedUrl: string
  artifactUrl?: string
  /** In the order in which they are tried. */
  artifactUrls?: readonly string[]
}
