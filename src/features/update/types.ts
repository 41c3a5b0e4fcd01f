// What an update is to the rest of the app.
export interface MobileUpdateManifest {
  schemaVersion: 1
  platform: 'android' | 'ios'
  channel: 'stable'
  version: string
  buildNumber: number
  releaseDate: string
  releaseNotes: { zh: string; en: string }
  /** Told by the feed; nothing in the app asks for it yet. */
  minSupportedVersion?: string
  /** The package; for Android alone. */
  fileName?: string
  path?: string
  /** The package's name at the storage service. */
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
