import type { RelativePathBase } from '@/features/markdown/markdownContexts'
import type { MediaRef } from '@/tarn/files/mediaRef'
import { splitPath } from './splitPath'

/**
 * Returns the folder of a text file, because the paths of its pictures are relative to it. Null for files without a
 * path, such as attachments.
 */
export function baseForRelativePaths(fileRef: MediaRef): RelativePathBase | null {
  if (!('path' in fileRef)) return null
  const { path, named: _, ...scope } = fileRef
  return { ...scope, folder: splitPath(path).dir }
}
