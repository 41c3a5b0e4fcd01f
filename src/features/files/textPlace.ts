import type { TextPlace } from '@/features/markdown/contexts'
import type { MediaRef } from '@/tarn/files/mediaRef'
import { splitPath } from './splitPath'

/** The pictures of a text lie beside it. What the computer calls a file of no project doesn't tell where that is. */
export function placeOfText(ref: MediaRef): TextPlace | null {
  if (!('path' in ref)) return null
  const { path, named: _, ...scope } = ref
  return { ...scope, folder: splitPath(path).dir }
}
