import type { RelativePathScope } from '@/features/markdown/markdownContexts'
import type { MediaRef } from '@/tarn/files/mediaRef'
import { splitPath } from './splitPath'

/** The pictures of a text lie beside it. What the computer calls a file of no project doesn't tell where that is. */
export function relativePathScopeOf(fileRef: MediaRef): RelativePathScope | null {
  if (!('path' in fileRef)) return null
  const { path, named: _, ...scope } = fileRef
  return { ...scope, folder: splitPath(path).dir }
}
