// Decides where a picture of an agent's text comes from. The same answer draws it and opens it, so that what
// shows also opens.
import { decodePercents, pathOfFileUrl, stripPathPosition } from '@/tarn/files/localPaths'
import type { MediaFile, MediaRef } from '@/tarn/files/mediaRef'
import { pathFrom } from '@/tarn/files/paths'
import { attachmentAddress, isPictureAddress } from '@/tarn/media/computerAddresses'
import type { TextPlace } from '../contexts'
import { isWebLink } from '../links/linkTarget'

export type PictureSource =
  | { from: 'web' | 'data'; uri: string }
  /** On the computer; `path` when it is a file by name, which a screen may open in its own way. */
  | { from: 'computer'; ref: MediaRef; path?: string }
  /** An address that only looks like one of the computer's pictures. */
  | { from: 'nowhere' }

const ATTACHMENT = /^\/attachments\/([^/?#]+)$/
const COMPUTERS_OWN = /^\/(?:api|attachments)(?:[/?#]|$)/

export function pictureSource(written: string, place: TextPlace | null): PictureSource {
  const uri = written.trim()
  if (isWebLink(uri)) return { from: 'web', uri }
  if (/^data:image\//i.test(uri)) return { from: 'data', uri }
  if (isPictureAddress(uri)) return { from: 'computer', ref: { mediaAssetPath: uri } }
  const attachmentId = decodePercents(ATTACHMENT.exec(uri)?.[1] ?? '')
  if (attachmentAddress(attachmentId)) return { from: 'computer', ref: { attachmentId } }
  const { path } = stripPathPosition(decodePercents(pathOfFileUrl(uri) ?? uri))
  if (path === '' || COMPUTERS_OWN.test(path)) return { from: 'nowhere' }
  const { folder = '', ...scope } = place ?? {}
  return { from: 'computer', ref: { path: pathFrom(folder, path), ...scope }, path }
}

/** The alternative text, else the last piece of the address. */
export function pictureName(src: string, alt: string): string {
  return alt || src.trim().split(/[\\/]/).at(-1) || ''
}

/** What the image viewer takes; null when there is nothing to open. */
export function pictureFile(src: string, alt: string, place: TextPlace | null): MediaFile | null {
  const id = src.trim()
  const source = pictureSource(src, place)
  if (source.from === 'nowhere') return null
  const ref = source.from === 'computer' ? source.ref : { mediaAssetPath: id }
  return { id, name: pictureName(src, alt), ref }
}
