// Opens an item in Space: files of the library in the file viewer, all other items on their own page.
import { router } from 'expo-router'
import { openFile } from '@/features/media/openFile'
import type { MediaFile } from '@/tarn/files/mediaRef'
import type { SpaceItemSummary } from '@/tarn/space/spaceItems'

export type LibraryFile = Pick<
  SpaceItemSummary,
  'id' | 'title' | 'libraryMimeType' | 'librarySize' | 'libraryMediaPath'
>

export function libraryMediaFileOf(libraryItem: LibraryFile): MediaFile {
  const { id, title, libraryMimeType, librarySize, libraryMediaPath } = libraryItem
  return {
    id,
    name: title,
    ...(libraryMimeType && { mimeType: libraryMimeType }),
    ...(librarySize !== undefined && { size: librarySize }),
    ref: libraryMediaPath ? { path: libraryMediaPath } : { libraryId: id },
  }
}

/** Opens an item. If it is an image, the user can swipe to the other images in the list. */
export function openSpaceItem(item: SpaceItemSummary, swipeableItems: readonly SpaceItemSummary[]): void {
  if (item.sourceType === 'library') {
    const files = swipeableItems.filter(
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
