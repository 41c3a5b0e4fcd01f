// Opens one of the pictures that a message brought, with the others beside it. An edit of one is asked for in the
// chat that it came from.
import type { FileEntry } from '@/tarn/conversation/types'
import { openImages } from './openFile'
import { setViewerMeta, type ViewerMeta } from './viewerMeta'

interface OpenChatImagesOptions {
  /** They are takes of one picture, among which the viewer can go back and forth. Default false. */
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
