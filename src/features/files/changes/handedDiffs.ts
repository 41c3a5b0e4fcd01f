// A diff is too long for an address: the list hands the last ones to the screen that it opens.
import { pairingEnd } from '@/features/connection/pairingEnd'
import type { ChangedFile } from '@/tarn/files/unifiedPatch'

const MOST = 4
const handed = new Map<string, ChangedFile>()
let last = 0
pairingEnd.subscribe(() => handed.clear())

export function handDiff(file: ChangedFile): string {
  const id = String(++last)
  handed.set(id, file)
  const [oldest] = handed.keys()
  if (handed.size > MOST && oldest !== undefined) handed.delete(oldest)
  return id
}

export const handedDiff = (id: string): ChangedFile | undefined => handed.get(id)
