// The URLs of a release's package, one for each mirror.
import { STORAGE_DOMAIN } from '@tarn/shared/tarnDownloadSources'
import type { MobileUpdateManifest } from '../types'
import { parsePackageFileName } from './updateManifest'

interface ArtifactUrlOptions {
  /** Allows mirrors on this machine, and plain HTTP for them. Only for tests. Default false. */
  allowLoopback?: boolean
}

const LOOPBACK_HOSTS = ['localhost', '127.0.0.1', '[::1]']

/** Whether the URL is on the storage service's own domain, where packages have a special name (`mirrorPath`). */
export function isCosDefaultDomainFeed(feedUrl: string): boolean {
  try {
    return new URL(feedUrl).hostname.toLowerCase().endsWith(STORAGE_DOMAIN)
  } catch {
    return false
  }
}

export function resolveMobileArtifactUrl(
  feedUrl: string,
  manifest: MobileUpdateManifest,
  { allowLoopback = false }: ArtifactUrlOptions = {},
): string {
  const feed = new URL(feedUrl)
  const isAllowed = LOOPBACK_HOSTS.includes(feed.hostname) ? allowLoopback : feed.protocol === 'https:'
  if (!isAllowed) throw new Error('Mobile update feed base URL must use HTTPS.')
  if (!['https:', 'http:'].includes(feed.protocol))
    throw new Error('Mobile update feed base URL must be HTTP(S).')
  if (feed.username || feed.password || feed.search || feed.hash)
    throw new Error('Mobile update feed base URL must not carry credentials, query, or hash.')
  const base = feed.href.endsWith('/') ? feed.href : `${feed.href}/`
  const { path = manifest.fileName, mirrorPath } = manifest
  const name = parsePackageFileName((isCosDefaultDomainFeed(base) && mirrorPath) || path, 'path', [
    'apk',
    'bin',
  ])
  const url = new URL(name, base).href
  if (url !== base + name) throw new Error(`Artifact URL escaped feed base URL: ${url}`)
  return url
}

export function resolveMobileArtifactUrls(
  feedUrls: readonly string[],
  manifest: MobileUpdateManifest,
  options?: ArtifactUrlOptions,
): string[] {
  // Without a special name, the storage service may refuse to serve the package, so try its own domain last.
  const isTriedLast = (feedUrl: string) => !manifest.mirrorPath && isCosDefaultDomainFeed(feedUrl)
  const inOrder = [...feedUrls.filter(url => !isTriedLast(url)), ...feedUrls.filter(isTriedLast)]
  return [...new Set(inOrder.map(url => resolveMobileArtifactUrl(url, manifest, options)))]
}
