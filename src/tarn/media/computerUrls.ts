// Addresses of pictures and files on the computer's web server. The phone's credential is sent only to these addresses,
// because an agent may have written any other one.
import { addressPart } from '@tarn/shared/addressPart'
import { isNetworkPathOutsideProject } from '../files/paths'
import type { LinkCredentials } from '../link/desktopRpcLink'

/** An address to fetch, with the request headers that it needs. */
export interface UriSource {
  uri: string
  headers: Readonly<Record<string, string>>
}

/**
 * Matches the address of a result of the media service. The variable parts can't contain periods, slashes or percent
 * signs, so the address can't lead anywhere else.
 */
const MEDIA_ASSET = /^\/api\/tarn\/media\/assets\/[\w-]+\/\d+$/
const LOCAL_IMAGE = /^\/api\/local-image\?[^#\s]*$/

/**
 * True for a file on the computer, either a result of the media service or a file that is named by its path. Files on
 * other hosts don't count, because reading them could make the computer sign in there.
 */
export function isMediaAssetOrLocalFile(urlPath: string): boolean {
  return MEDIA_ASSET.test(urlPath) || (LOCAL_IMAGE.test(urlPath) && !hasNetworkPath(urlPath))
}

function hasNetworkPath(address: string): boolean {
  const fields = address
    .slice(address.indexOf('?') + 1)
    .replaceAll('+', ' ')
    .split(/[&;]/)
  return fields.some(field => isNetworkPathOutsideProject(field.slice(field.indexOf('=') + 1)))
}

/** Returns null for an ID that a server could read as a different path. */
export function attachmentUrlPath(attachmentId: string): string | null {
  return /^[^/\\%]+$/.test(attachmentId) && !/^\.+$/.test(attachmentId)
    ? `/attachments/${addressPart(attachmentId)}`
    : null
}

export function computerWebOrigin({ origin }: LinkCredentials): string {
  return origin.replace(/\/+$/, '')
}

export function createAuthorizationHeaders({ bearer }: LinkCredentials): UriSource['headers'] {
  return { Authorization: `Bearer ${bearer}` }
}

/**
 * Returns the source for an address that an agent may have written. The credential is attached only if the address is
 * that of a file on the paired computer.
 */
export function authorizeUriIfComputerFile(uri: string, credentials: LinkCredentials | undefined): UriSource {
  const origin = credentials && computerWebOrigin(credentials)
  const path = origin && uri.startsWith(`${origin}/`) ? uri.slice(origin.length) : ''
  return {
    uri,
    headers: credentials && isMediaAssetOrLocalFile(path) ? createAuthorizationHeaders(credentials) : {},
  }
}
