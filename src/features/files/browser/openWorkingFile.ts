// Opens a file that is known by its path.
import { router } from 'expo-router'
import { isImage, openImages } from '@/features/media/openFile'
import type { FileScope } from '@/tarn/conversation/types'
import { fileNameOf } from '@/tarn/files/kinds'

export function openWorkingFile(
  { projectId, worktreePath, threadId }: FileScope,
  path: string,
  line?: number,
): void {
  const scope = {
    ...(projectId && { projectId }),
    ...(worktreePath && { worktreePath }),
    ...(threadId && { threadId }),
  }
  const file = { id: path, name: fileNameOf(path), ref: { path, ...scope } }
  if (isImage(file)) openImages([file], 0)
  else router.push({ pathname: '/file', params: { path, ...scope, ...(line && { line: String(line) }) } })
}
