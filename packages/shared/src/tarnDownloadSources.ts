// The two servers from which Tarn downloads its own files, and which of them to try first.
import { type AccessLane, isTarnAccessLane, TARN_ACCESS_LANE_SPECS } from './accessLanes.ts'
import { TARN_MAINLAND_CHINA_TIME_ZONES, TARN_MANAGED_PROVIDER_INSTANCE_IDS } from './downloadChannel.ts'

export type SourceOrder = 'cn' | 'global'

// Placeholders that are replaced with the real URLs before a release. Their domains are reserved and never resolve, so
// an app without the real URLs sends no request to a stranger.
const STORAGE_BASE = 'https://tarn.storage.example/'
const UPDATE_HOST_BASE = 'https://updates.tarn.example/'
/** The domain that contains every bucket of the storage service. */
export const STORAGE_DOMAIN = '.storage.example'

export const TARN_DOWNLOAD_SOURCES: Readonly<Record<SourceOrder, readonly string[]>> = Object.freeze({
  cn: Object.freeze([STORAGE_BASE, UPDATE_HOST_BASE]),
  global: Object.freeze([UPDATE_HOST_BASE, STORAGE_BASE]),
})

export function tarnDownloadSourceOrder(location: {
  lane: AccessLane | null
  locale?: string | undefined
  timeZone?: string | undefined
}): SourceOrder {
  if (location.lane) return TARN_ACCESS_LANE_SPECS[location.lane].realm
  const isMainland =
    isMainlandLocale(location.locale ?? '') ||
    TARN_MAINLAND_CHINA_TIME_ZONES.includes((location.timeZone ?? '').trim())
  return isMainland ? 'cn' : 'global'
}

/** Parses the locale itself, because not every engine has `Intl.Locale`. */
function isMainlandLocale(locale: string): boolean {
  const [language = '', ...subtags] = locale.trim().replaceAll('_', '-').toLowerCase().split('-')
  const region = /^[a-z]{4}$/.test(subtags[0] ?? '') ? subtags[1] : subtags[0]
  return language === 'zh' && region === 'cn'
}

/** Returns the URL of a path at each source. Throws if the path could lead out of the source. */
export function tarnDownloadSourceUrls(order: SourceOrder, path: string): string[] {
  if (/^(?:[a-z][a-z\d+.-]*:|[/\\])/i.test(path)) throw new Error(`Download path must be relative: ${path}`)
  if (/[?#]/.test(path)) throw new Error(`Download path must not carry a query or a fragment: ${path}`)
  if (path.includes('\\')) throw new Error(`Download path must use forward slashes: ${path}`)
  for (const segment of path.split('/')) {
    if (['.', '..'].includes(decodeSegment(segment, path)))
      throw new Error(`Download path must not contain "." or ".." segments: ${path}`)
  }
  return TARN_DOWNLOAD_SOURCES[order].map(base => {
    const url = new URL(path, base).href
    if (!url.startsWith(base)) throw new Error(`Download path leaves its source: ${path}`)
    return url
  })
}

function decodeSegment(segment: string, path: string): string {
  try {
    return decodeURIComponent(segment)
  } catch {
    throw new Error(`Download path is not valid: ${path}`)
  }
}

/**
 * Returns the access lane of the first managed agent that is enabled. `providerInstances` contains the computer's
 * provider instances by id. Their field `realm` contains the lane, which can also be "enterprise".
 */
export function readActiveTarnAccessLane(providerInstances: unknown): AccessLane | null {
  if (!isRecord(providerInstances)) return null
  for (const id of TARN_MANAGED_PROVIDER_INSTANCE_IDS) {
    const entry = Object.hasOwn(providerInstances, id) ? providerInstances[id] : null
    if (!isRecord(entry) || entry.enabled === false || !isRecord(entry.config)) continue
    if (isTarnAccessLane(entry.config.realm)) return entry.config.realm
  }
  return null
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)
