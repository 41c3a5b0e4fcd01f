// Opens files. Images open in the viewer, together with the images shown next to them. All others open on their own
// screen.

import { router } from 'expo-router'
import { pairingEndListeners } from '@/features/connection/pairingEndListeners'
import { fileKind, fileViewer } from '@/tarn/files/fileKind'
import type { MediaFile } from '@/tarn/files/mediaRef'
import { allowLocalPreview } from './allowedLocalPreviews'
import { setViewerMeta, type ViewerMeta } from './viewedImageMetadata'

type NameAndType = Pick<MediaFile, 'name' | 'mimeType'>

export function isImage({ name, mimeType }: NameAndType): boolean {
  return fileViewer(fileKind(name, mimeType)) === 'image'
}

export function isVideo({ name, mimeType }: NameAndType): boolean {
  return fileKind(name, mimeType) === 'video'
}

interface ImagesInViewer {
  files: readonly MediaFile[]
  index: number
}

/** The images for the viewer. They are too long for its URL, so it reads them from here when it opens. */
let currentImages: ImagesInViewer = { files: [], index: 0 }
pairingEndListeners.subscribe(() => {
  currentImages = { files: [], index: 0 }
})

export function viewedImages(): ImagesInViewer {
  return currentImages
}

interface OpenImagesOptions {
  /** What is known about the images. By default, the chat in which each file was mentioned. */
  metas?: readonly ViewerMeta[]
  /** Shows the images as versions of one picture, with a picker to switch between them. Default false. */
  asVersions?: boolean
}

export function openImages(
  files: readonly MediaFile[],
  index: number,
  { metas = files.map(metaFromFile), asVersions = false }: OpenImagesOptions = {},
): void {
  setViewerMeta(new Map(metas.map(meta => [meta.fileId, meta])), asVersions && metas.length > 1 ? metas : [])
  currentImages = { files, index }
  router.push('/viewer')
}

function metaFromFile({ id, ref }: MediaFile): ViewerMeta {
  const threadId = 'threadId' in ref ? ref.threadId : undefined
  return { fileId: id, ...(threadId && { threadId, conversationId: threadId }) }
}

/**
 * `shownFiles` are all files that are shown together with this one. From an image, the user can swipe to the other
 * images.
 */
export function openFile(file: MediaFile, shownFiles: readonly MediaFile[] = [file]): void {
  if (!isImage(file)) {
    router.push({ pathname: '/file', params: { media: JSON.stringify(file) } })
    return
  }
  const images = shownFiles.filter(isImage)
  const index = images.findIndex(({ id }) => id === file.id)
  if (index < 0) openImages([file], 0)
  else openImages(images, index)
}

export function openLocalPreview(preview: { url: string; title?: string; threadId?: string }): void {
  const { url, title, threadId } = preview
  allowLocalPreview(url)
  router.push({
    pathname: '/preview',
    params: { url, ...(title && { title }), ...(threadId && { threadId }) },
  })
}
