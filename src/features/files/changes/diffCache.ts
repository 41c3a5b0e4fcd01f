// A diff is too long for an address: the list hands the last ones to the screen that it opens.
import { pairingEndListeners } from '@/features/connection/pairingEndListeners'
import type { ChangedFile } from '@/tarn/files/unifiedPatch'

const MAX_DIFFS = 4
const diffsById = new Map<string, ChangedFile>()
let lastId = 0
pairingEndListeners.subscribe(() => diffsById.clear())

export function cacheDiff(file: ChangedFile): string {
  const id = String(++lastId)
  diffsById.set(id, file)
  const [oldest] = diffsById.keys()
  if (diffsById.size > MAX_DIFFS && oldest !== undefined) diffsById.delete(oldest)
  return id
}

export const cachedDiff = (id: string): ChangedFile | undefined => diffsById.get(id)
