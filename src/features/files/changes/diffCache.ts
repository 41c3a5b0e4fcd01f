// Passes diffs from the list of changes to the diff screen. They are too long for a URL, so the URL contains only an
// id.
import { pairingEndListeners } from '@/features/connection/pairingEndListeners'
import type { ChangedFile } from '@/tarn/files/unifiedPatch'

const MAX_DIFFS = 4
const diffsById = new Map<string, ChangedFile>()
let lastId = 0
pairingEndListeners.subscribe(() => diffsById.clear())

export function cacheDiffAndGetId(file: ChangedFile): string {
  const id = String(++lastId)
  diffsById.set(id, file)
  const [oldest] = diffsById.keys()
  if (diffsById.size > MAX_DIFFS && oldest !== undefined) diffsById.delete(oldest)
  return id
}

export const cachedDiff = (diffId: string): ChangedFile | undefined => diffsById.get(diffId)
