// Decides where a picture of an agent's text comes from. The same answer draws it and opens it, so that what
// shows also opens.
import { decodeUriText, pathFromFileUrl, stripPathPosition } from '@/tarn/files/localPaths'
import type { MediaFile, MediaRef } from '@/tarn/files/mediaRef'
import { resolvePath } from '@/tarn/files/paths'
import { attachmentUrlPath, isComputerImagePath } from '@/tarn/media/computerUrls'
import { isWebLink } from '../links/linkTarget'
import type { RelativePathScope } from '../markdownContexts'

export type PictureSource =
  | { from: 'web' | 'data'; uri: string }
  /** On the computer; `path` when it is a file by name, which a screen may open in its own way. */
  | { from: 'computer'; ref: MediaRef; path?: string }
  /** An address that only looks like one of the computer's pictures. */
  | { from: 'nowhere' }

const ATTACHMENT_PATH = /^\/attachments\/([^/?#]+)$/
const RESERVED_PATH = /^\/(?:api|attachments)(?:[/?#]|$)/

export function pictureSource(src: string, fileScope: RelativePathScope | null): PictureSource {
  const uri = src.trim()
  if (isWebLink(uri)) return { from: 'web', uri }
  if (/^data:image\//i.test(uri)) return { from: 'data', uri }
  if (isComputerImagePath(uri)) return { from: 'computer', ref: { mediaAssetPath: uri } }
  const attachmentId = decodeUriText(ATTACHMENT_PATH.exec(uri)?.[1] ?? '')
  if (attachmentUrlPath(attachmentId)) return { from: 'computer', ref: { attachmentId } }
  const { path } = stripPathPosition(decodeUriText(pathFromFileUrl(uri) ?? uri))
  if (path === '' || RESERVED_PATH.test(path)) return { from: 'nowhere' }
  const { folder = '', ...scope } = fileScope ?? {}
  return { from: 'computer', ref: { path: resolvePath(folder, path), ...scope }, path }
}

/** The alternative text, else the last piece of the address. */
export function pictureName(src: string, alt: string): string {
  return alt || src.trim().split(/[\\/]/).at(-1) || ''
}

/** What the image viewer takes; null when there is nothing to open. */
export function pictureFile(src: string, alt: string, fileScope: RelativePathScope | null): MediaFile | null {
  const id = src.trim()
  const source = pictureSource(src, fileScope)
  if (source.from === 'nowhere') return null
  const ref = source.from === 'computer' ? source.ref : { mediaAssetPath: id }
  return { id, name: pictureName(src, alt), ref }
}
