// Opens a file or folder from the library of a Tarnbot or hub.
import { router } from 'expo-router'
import { openFile } from '@/features/media/openFile'
import { fileKind, fileViewer } from '@/tarn/files/fileKind'
import type { MediaFile } from '@/tarn/files/mediaRef'
import { joinWorkspacePath } from '@/tarn/space/spaceItems'
import type { LibraryItem } from '@/tarn/tarnbots/agentLibrary'

interface LibraryContext {
  /** The id of the Tarnbot or hub. */
  tarnbotId: string
  /** The library's folder on the computer; empty if unknown. */
  root: string
  /** All items of the list. If the item is an image, the user can swipe to the other files. */
  items: readonly LibraryItem[]
}

export function openLibraryItem(item: LibraryItem, { tarnbotId, root, items }: LibraryContext): void {
  const { id: documentId, name: title, path, isDir } = item
  if (isDir) {
    router.push({ pathname: '/tarnbot-profile/[tarnbotId]/library', params: { tarnbotId, path } })
    return
  }
  if (root && fileViewer(fileKind(title)) !== 'code') {
    const files = items.filter(each => !each.isDir).map(each => toMediaFile(each, root))
    openFile(toMediaFile(item, root), files)
    return
  }
  router.push({
    pathname: '/tarnbot-profile/[tarnbotId]/document',
    params: { tarnbotId, documentId, title },
  })
}

const toMediaFile = ({ id, name, path, sizeBytes }: LibraryItem, root: string): MediaFile => ({
  id,
  name,
  size: sizeBytes,
  ref: { path: joinWorkspacePath(root, path) },
})
