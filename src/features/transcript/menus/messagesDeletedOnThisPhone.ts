// Messages that the user has hidden on this phone. The functions call them "deleted", but the computer keeps them and
// isn't notified.
import { useSyncExternalStore } from 'react'
import { storedPreference } from '@/platform/storedPreference'
import { entries, id, list, readValue } from '@/tarn/shapes/shapes'

/** Message ids by thread id. A set is replaced when it changes, so that transcripts can compare it with `===`. */
type DeletedMessages = ReadonlyMap<string, ReadonlySet<string>>

const NO_IDS: ReadonlySet<string> = new Set()

const deletedMessages = storedPreference<DeletedMessages>(
  'tarn:deleted-messages:v1',
  (storedValue, source) => {
    const threads = Object.entries(readValue(entries(list(id)), storedValue, source) ?? {})
    return new Map(threads.filter(([thread]) => thread).map(([thread, ids]) => [thread, new Set(ids)]))
  },
  new Map(),
  threads => Object.fromEntries([...threads].map(([thread, ids]) => [thread, [...ids]])),
)

export function getDeletedMessageIds(threadId: string): ReadonlySet<string> {
  return deletedMessages.get().get(threadId) ?? NO_IDS
}

export function deleteLocalMessage(threadId: string, messageId: string): void {
  const threads = deletedMessages.readLatest()
  const ids = threads.get(threadId) ?? NO_IDS
  if (!threadId || !messageId || ids.has(messageId)) return
  deletedMessages.set(new Map(threads).set(threadId, new Set([...ids, messageId])))
}

/** Shows all hidden messages of a thread again. */
export function clearThreadDeletedMessages(threadId: string): void {
  const remaining = new Map(deletedMessages.readLatest())
  if (!remaining.delete(threadId)) return
  if (remaining.size > 0) deletedMessages.set(remaining)
  else deletedMessages.reset()
}

/** Returns the same set until a message of this thread is hidden. */
export function useDeletedMessageIds(threadId: string): ReadonlySet<string> {
  const current = () => getDeletedMessageIds(threadId)
  return useSyncExternalStore(deletedMessages.subscribe, current, current)
}
