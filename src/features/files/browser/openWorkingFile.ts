// Opens a file of a project that is known by its path.
import { router } from 'expo-router'
import { isImage, openImages } from '@/features/media/openFile'
import { fileNameOf } from '@/tarn/files/kinds'
import type { WorkingFolder } from '@/tarn/methods/git'

export function openWorkingFile(
  { projectId, worktreePath }: WorkingFolder,
  path: string,
  line?: number,
): void {
  const scope = { projectId, ...(worktreePath && { worktreePath }) }
  const file = { id: path, name: fileNameOf(path), ref: { path, ...scope } }
  if (isImage(file)) openImages([file], 0)
  else router.push({ pathname: '/file', params: { path, ...scope, ...(line && { line: String(line) }) } })
}
