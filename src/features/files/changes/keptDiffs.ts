// A diff is too long for an address: the list keeps the last ones for the screen that it opens.
import { pairingEnd } from '@/features/connection/pairingEnd'
import type { ChangedFile } from '@/tarn/files/unifiedPatch'

const MOST = 4
const kept = new Map<string, ChangedFile>()
let last = 0
pairingEnd.subscribe(() => kept.clear())

export function keepDiff(file: ChangedFile): string {
  const id = String(++last)
  kept.set(id, file)
  const [oldest] = kept.keys()
  if (kept.size > MOST && oldest !== undefined) kept.delete(oldest)
  return id
}

export const shownDiff = (id: string): ChangedFile | undefined => kept.get(id)
