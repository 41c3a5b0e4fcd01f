// Opens a file by its path: images in the image viewer, everything else on the file page.
import { router } from 'expo-router'
import { isImage, openImages } from '@/features/media/openFile'
import type { FileScope } from '@/tarn/conversation/conversationTypes'
import { fileNameOf } from '@/tarn/files/fileKind'
import type { FileRouteParams } from '@/tarn/files/fileToOpen'

export function openWorkingFile(
  { projectId, worktreePath, threadId }: FileScope,
  path: string,
  line?: number,
): void {
  openFileFromRouteParams({
    path,
    ...(projectId && { projectId }),
    ...(worktreePath && { worktreePath }),
    ...(threadId && { threadId }),
    ...(line && { line: String(line) }),
  })
}

/** The path may be a guess. The actual file is determined when its content is loaded. */
export function openFileFromRouteParams(params: FileRouteParams): void {
  const { line: _, ...ref } = params
  const file = { id: ref.path, name: fileNameOf(ref.path), ref }
  if (isImage(file)) openImages([file], 0)
  else router.push({ pathname: '/file', params: { ...params } })
}
