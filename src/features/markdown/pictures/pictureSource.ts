// Determines where a picture in an agent's text is loaded from. Used for displaying and for opening pictures, so that
// both show the same file.

import { parseThreadOutputLink, threadOutputScope } from '@/tarn/files/fileToOpen'
import {
  decodeUriComponentIfValid,
  pathFromFileUrl,
  stripPathPosition,
  withoutUrlQuery,
} from '@/tarn/files/localPaths'
import type { MediaFile, MediaRef } from '@/tarn/files/mediaRef'
import { resolvePath } from '@/tarn/files/paths'
import { attachmentUrlPath, isMediaAssetOrLocalFile } from '@/tarn/media/computerUrls'
import { isWebLink } from '../links/markdownLinkTarget'
import type { RelativePathBase } from '../markdownContexts'

export type PictureSource =
  | { from: 'web' | 'data'; uri: string }
  /** On the computer. `path` is set for files, which some screens open in their own way. */
  | { from: 'computer'; ref: MediaRef; path?: string }
  /** An address that only resembles the address of a picture on the computer. */
  | { from: 'nowhere' }

const ATTACHMENT_PATH = /^\/attachments\/([^/?#]+)$/
const RESERVED_PATH = /^\/(?:api|attachments)(?:[/?#]|$)/

export function pictureSource(src: string, pathBase: RelativePathBase | null): PictureSource {
  const uri = src.trim()
  const { folder = '', ...scope } = pathBase ?? {}
  const output = parseThreadOutputLink(uri)
  if (output?.threadId) {
    return { from: 'computer', ref: { path: output.path, ...threadOutputScope(output, scope) } }
  }
  if (isWebLink(uri)) return { from: 'web', uri }
  if (/^data:image\//i.test(uri)) return { from: 'data', uri }
  if (isMediaAssetOrLocalFile(uri)) return { from: 'computer', ref: { mediaAssetPath: uri } }
  const attachmentId = decodeUriComponentIfValid(ATTACHMENT_PATH.exec(uri)?.[1] ?? '')
  if (attachmentUrlPath(attachmentId)) return { from: 'computer', ref: { attachmentId } }
  const encodedPath = withoutUrlQuery(pathFromFileUrl(uri) ?? uri)
  const { path } = stripPathPosition(decodeUriComponentIfValid(encodedPath))
  if (path === '' || RESERVED_PATH.test(path)) return { from: 'nowhere' }
  return { from: 'computer', ref: { path: resolvePath(folder, path), ...scope }, path }
}

/** The alternative text, or else the last part of the address. */
export function pictureDisplayName(src: string, alt: string): string {
  const path = parseThreadOutputLink(src)?.path ?? withoutUrlQuery(src.trim())
  return alt || path.split(/[\\/]/).at(-1) || ''
}

/** Returns the file for the image viewer, or null if there is nothing to open. */
export function pictureFile(src: string, alt: string, pathBase: RelativePathBase | null): MediaFile | null {
  const id = src.trim()
  const source = pictureSource(src, pathBase)
  if (source.from === 'nowhere') return null
  // For a web or data address, the reference isn't used: the viewer shows the `previewUri` that `openInlineImage` sets.
  const ref = source.from === 'computer' ? source.ref : { mediaAssetPath: id }
  return { id, name: pictureDisplayName(src, alt), ref }
}
