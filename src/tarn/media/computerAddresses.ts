// Where pictures and files lie on the computer's web server. The phone's credential goes to these exact addresses
// of the paired computer and to no others: many of the addresses that come by here were written by an agent.
import { addressPart } from '@tarn/shared/addressPart'
import { callsAnotherHost } from '../files/paths'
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
export function isPictureAddress(path: string): boolean {
  return MEDIA_ASSET.test(path) || (LOCAL_IMAGE.test(path) && !asksAnotherHost(path))
}

function asksAnotherHost(address: string): boolean {
  const fields = address
    .slice(address.indexOf('?') + 1)
    .replaceAll('+', ' ')
    .split(/[&;]/)
  return fields.some(field => callsAnotherHost(field.slice(field.indexOf('=') + 1)))
}

/** Null for an id that would be read as another address. */
export function attachmentAddress(id: string): string | null {
  return /^[^/\\%]+$/.test(id) && !/^\.+$/.test(id) ? `/attachments/${addressPart(id)}` : null
}

export function computerOrigin({ origin }: LinkCredentials): string {
  return origin.replace(/\/+$/, '')
}

export function credentialHeaders({ bearer }: LinkCredentials): UriSource['headers'] {
  return { Authorization: `Bearer ${bearer}` }
}

/** For an address from elsewhere: the credential goes along only when it is one of the computer's pictures. */
export function sourceAt(uri: string, credentials: LinkCredentials | undefined): UriSource {
  const origin = credentials && computerOrigin(credentials)
  const path = origin && uri.startsWith(`${origin}/`) ? uri.slice(origin.length) : ''
  return { uri, headers: credentials && isPictureAddress(path) ? credentialHeaders(credentials) : {} }
}
