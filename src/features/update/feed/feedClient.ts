// Checks for a newer release. Uses the first mirror of the update feed whose manifest has a valid signature.
import { type SourceOrder, tarnDownloadSourceOrder } from '@tarn/shared/tarnDownloadSources'
import { readInstalledAppVersion } from '@/platform/appUpdater'
import type { UpdateCheckResult } from '../types'
import { type SignedUpdateManifest, verifyTarnMobileManifestSignature } from './manifestSignature'
import { resolveMobileArtifactUrls } from './mobileArtifactUrls'
import { tarnMobileUpdateMirrorConfigs, type UpdateMirrorConfig } from './updateFeedMirrors'
import { isNewerMobileRelease, parseTarnMobileUpdateManifest } from './updateManifest'

const REQUEST_TIMEOUT_MS = 8000

export interface UpdateCheckOptions {
  /** Default "android". */
  platform?: 'android' | 'ios'
  /** Which mirror is tried first. By default, this depends on where the phone seems to be. */
  region?: SourceOrder
  mirrors?: readonly UpdateMirrorConfig[]
  fetchImpl?: typeof fetch
  /** Timeout of each request. Default 8 seconds. */
  timeoutMs?: number
  /** Bypasses all caches between phone and mirror. Default false. */
  bustCache?: boolean
  /** By default, the version and build number of the installed app. */
  currentVersion?: string
  currentBuildNumber?: number
  /** Allows mirrors on this machine, for tests. Default false. */
  allowLoopback?: boolean
}

interface FetchOptions {
  fetchImpl: typeof fetch
  timeoutMs: number
  bustCache: boolean
}

export function resolveUpdateRegion(): SourceOrder {
  try {
    const { locale, timeZone } = new Intl.DateTimeFormat().resolvedOptions()
    return tarnDownloadSourceOrder({ lane: null, locale, timeZone })
  } catch {
    return 'cn'
  }
}

export async function checkMobileUpdateFeed(options: UpdateCheckOptions = {}): Promise<UpdateCheckResult> {
  const { platform = 'android', region = resolveUpdateRegion(), allowLoopback = false } = options
  const { mirrors = tarnMobileUpdateMirrorConfigs(region), fetchImpl = fetch } = options
  const { timeoutMs = REQUEST_TIMEOUT_MS, bustCache = false } = options
  const installed = await installedVersion(options)
  const channelFile = platform === 'ios' ? 'ios-latest.json' : 'android-latest.json'
  let firstFailure: unknown
  for (const mirror of mirrors) {
    const feedBaseUrl = mirror.feedUrl.endsWith('/') ? mirror.feedUrl : `${mirror.feedUrl}/`
    try {
      const text = await fetchVerifiedManifest(mirror, feedBaseUrl, channelFile, {
        fetchImpl,
        timeoutMs,
        bustCache,
      })
      const manifest = parseTarnMobileUpdateManifest(text)
      if (manifest.platform !== platform)
        throw new Error(`Platform mismatch on ${feedBaseUrl}: got ${manifest.platform}`)
      const result = { ...installed, manifest, sourceFeedUrl: feedBaseUrl }
      if (!isNewerMobileRelease({ candidate: manifest, ...installed }))
        return { status: 'up-to-date', ...result }
      const feeds = [feedBaseUrl, ...mirrors.map(({ feedUrl }) => feedUrl)]
      const urls = platform === 'android' ? resolveMobileArtifactUrls(feeds, manifest, { allowLoopback }) : []
      const [artifactUrl] = urls
      return { status: 'available', ...result, ...(artifactUrl && { artifactUrl, artifactUrls: urls }) }
    } catch (failure) {
      firstFailure ??= failure
    }
  }
  throw firstFailure ?? new Error('Unable to check for updates.')
}

async function installedVersion({ currentVersion, currentBuildNumber }: UpdateCheckOptions) {
  if (currentVersion !== undefined && currentBuildNumber !== undefined)
    return { currentVersion, currentBuildNumber }
  const { versionName, buildNumber } = await readInstalledAppVersion()
  return {
    currentVersion: currentVersion ?? versionName,
    currentBuildNumber: currentBuildNumber ?? buildNumber,
  }
}

async function fetchVerifiedManifest(
  { manifestPublicKey, manifestPqcPublicKey }: UpdateMirrorConfig,
  feedBaseUrl: string,
  channelFile: string,
  options: FetchOptions,
): Promise<string> {
  const [manifest = '', signatureBase64 = '', pqcSignatureBase64] = await Promise.all(
    ['', '.sig', ...(manifestPqcPublicKey ? ['.mldsa65.sig'] : [])].map(ending =>
      fetchText(new URL(channelFile + ending, feedBaseUrl), options),
    ),
  )
  const signed = {
    channelFile,
    manifest,
    signatureBase64,
    manifestPublicKeySpkiBase64: manifestPublicKey,
    pqcSignatureBase64,
    manifestPqcPublicKeySpkiBase64: manifestPqcPublicKey,
  }
  if (!isVerified(signed)) throw new Error(`Signature verification failed on ${feedBaseUrl}`)
  return manifest
}

let lastVerifiedKey = ''

/**
 * Whether the signatures are valid. The last valid manifest isn't verified again, because verifying takes noticeable
 * time on a phone. The feed is checked every two minutes, and hardly ever changes.
 */
function isVerified(signed: SignedUpdateManifest): boolean {
  const key = JSON.stringify(signed)
  if (key === lastVerifiedKey) return true
  if (!verifyTarnMobileManifestSignature(signed)) return false
  lastVerifiedKey = key
  return true
}

async function fetchText(url: URL, { fetchImpl, timeoutMs, bustCache }: FetchOptions): Promise<string> {
  if (bustCache) url.searchParams.set('noCache', Date.now().toString(36))
  const controller = typeof AbortController === 'undefined' ? null : new AbortController()
  const timer = setTimeout(() => controller?.abort(), timeoutMs)
  try {
    const response = await fetchImpl(url.href, {
      cache: 'no-store',
      ...(controller && { signal: controller.signal }),
    })
    if (!response.ok) throw new Error(`HTTP ${response.status} from ${url.href}`)
    return await response.text()
  } finally {
    clearTimeout(timer)
  }
}
