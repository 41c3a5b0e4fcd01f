// Where pictures and files lie on the computer's web server. The phone's credential goes to these exact addresses
// of the paired computer and to no others: many of the addresses that come by here were written by an agent.
import { addressPart } from '@tarn/shared/addressPart'
import { isPathOnOtherHost } from '../files/paths'
import type { LinkCredentials } from '../link/desktopLink'

/** An address that can be fetched, with the headers that it wants. */
export interface UriSource {
  uri: string
  headers: Readonly<Record<string, string>>
}

/** Without points, slashes and percent signs in its free parts, none of them can lead anywhere else. */
const MEDIA_ASSET = /^\/api\/tarn\/media\/assets\/[\w-]+\/\d+$/
const LOCAL_IMAGE = /^\/api\/local-image\?[^#\s]*$/

/** A picture's own address: one that the media service gave it, or a file's by its path. */
export function isComputerImagePath(path: string): boolean {
  return MEDIA_ASSET.test(path) || (LOCAL_IMAGE.test(path) && !hasPathOnOtherHost(path))
}

function hasPathOnOtherHost(address: string): boolean {
  const fields = address
    .slice(address.indexOf('?') + 1)
    .replaceAll('+', ' ')
    .split(/[&;]/)
  return fields.some(field => isPathOnOtherHost(field.slice(field.indexOf('=') + 1)))
}

/** Null for an id that would be read as another address. */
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

/** For an address from elsewhere: the credential goes along only when it is one of the computer's pictures. */
export function uriSourceForUntrustedUri(uri: string, credentials: LinkCredentials | undefined): UriSource {
  const origin = credentials && computerWebOrigin(credentials)
  const path = origin && uri.startsWith(`${origin}/`) ? uri.slice(origin.length) : ''
  return {
    uri,
    headers: credentials && isComputerImagePath(path) ? createAuthorizationHeaders(credentials) : {},
  }
}
