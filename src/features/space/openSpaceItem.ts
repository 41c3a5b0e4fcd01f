// What a tap on something of the space opens: a file of the library as every file does, anything else its page.
import { router } from 'expo-router'
import { openFile } from '@/features/media/openFile'
import type { MediaFile } from '@/tarn/files/mediaRef'
import type { SpaceItemSummary } from '@/tarn/space/spaceItems'

export function libraryMediaFileOf(item: SpaceItemSummary): MediaFile {
  const { id, title, libraryMimeType, librarySize, libraryMediaPath } = item
  return {
    id,
    name: title,
    ...(libraryMimeType && { mimeType: libraryMimeType }),
    ...(librarySize !== undefined && { size: librarySize }),
    ref: libraryMediaPath ? { path: libraryMediaPath } : { libraryId: id },
  }
}

/** `listedItems` are the items among which the user may swipe on from a picture. */
export function openSpaceItem(item: SpaceItemSummary, listedItems: readonly SpaceItemSummary[]): void {
  if (item.sourceType === 'library') {
    const files = listedItems.filter(
      ({ sourceType, trashedAt }) => sourceType === 'library' && trashedAt === null,
    )
    openFile(libraryMediaFileOf(item), files.map(libraryMediaFileOf))
    return
  }
  const { id, kind, title, sourceType, outputPath, workspaceRoot, sourceThreadId, threadTitle } = item
  router.push({
    pathname: '/space/[pageId]',
    params: {
      pageId: id,
      kind,
      title,
      sourceType,
      ...(outputPath && { outputPath }),
      ...(workspaceRoot && { workspaceRoot }),
      ...(sourceThreadId && { threadId: sourceThreadId }),
      ...(threadTitle && { threadTitle }),
    },
  })
}
