// Opens a file that is known by its path.
import { router } from 'expo-router'
import { isImage, openImages } from '@/features/media/openFile'
import type { FileScope } from '@/tarn/conversation/types'
import { fileNameOf } from '@/tarn/files/fileKind'
import type { FileRouteParams } from '@/tarn/files/openTarget'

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

/** Which one is meant is found out by whoever reads it. */
export function openFileFromRouteParams(params: FileRouteParams): void {
  const { line: _, ...ref } = params
  const file = { id: ref.path, name: fileNameOf(ref.path), ref }
  if (isImage(file)) openImages([file], 0)
  else router.push({ pathname: '/file', params: { ...params } })
}
