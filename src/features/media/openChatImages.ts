// Opens one of a message's images in the viewer, where the user can swipe to the others. Edits are sent to the chat
// that contains the image.
import type { FileEntry } from '@/tarn/conversation/conversationTypes'
import { openImages } from './openFile'
import { setViewerMeta, type ViewerMeta } from './viewedImageMetadata'

interface OpenChatImagesOptions {
  /** Shows the images as versions of one picture, with a picker to switch between them. Default false. */
  asVersions?: boolean
}

export function openChatImages(
  images: readonly FileEntry[],
  index: number,
  { asVersions = false }: OpenChatImagesOptions = {},
): void {
  const metas = images.map(({ id, ref }): ViewerMeta => {
    const threadId = 'threadId' in ref ? ref.threadId : undefined
    return { fileId: id, ...(threadId && { threadId, conversationId: threadId }) }
  })
  setViewerMeta(new Map(metas.map(meta => [meta.fileId, meta])), asVersions && metas.length > 1 ? metas : [])
  openImages(images, index)
}
