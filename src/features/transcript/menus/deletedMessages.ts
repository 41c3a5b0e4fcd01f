// Messages that the user doesn't want to see on this phone any more. The computer keeps them and isn't told.
import { useSyncExternalStore } from 'react'
import { keptChoice } from '@/platform/keptChoice'
import { entries, id, list, read } from '@/tarn/shapes/shapes'

/** By the chat's thread. Each set is replaced when it changes, so that a transcript can compare it. */
type Hidden = ReadonlyMap<string, ReadonlySet<string>>

const NONE: ReadonlySet<string> = new Set()

const hidden = keptChoice<Hidden>(
  'tarn:deleted-messages:v1',
  (kept, source) => {
    const threads = Object.entries(read(entries(list(id)), kept, source) ?? {})
    return new Map(threads.filter(([thread]) => thread).map(([thread, ids]) => [thread, new Set(ids)]))
  },
  new Map(),
  threads => Object.fromEntries([...threads].map(([thread, ids]) => [thread, [...ids]])),
)

export function getDeletedMessageIds(threadId: string): ReadonlySet<string> {
  return hidden.get().get(threadId) ?? NONE
}

export function deleteLocalMessage(threadId: string, messageId: string): void {
  const threads = hidden.latest()
  const ids = threads.get(threadId) ?? NONE
  if (!threadId || !messageId || ids.has(messageId)) return
  hidden.set(new Map(threads).set(threadId, new Set([...ids, messageId])))
}

export function clearThreadDeletedMessages(threadId: string): void {
  const others = new Map(hidden.latest())
  if (!others.delete(threadId)) return
  if (others.size > 0) hidden.set(others)
  else hidden.forget()
}

/** The same set until a message of this chat is hidden. */
export function useDeletedMessageIds(threadId: string): ReadonlySet<string> {
  const current = () => getDeletedMessageIds(threadId)
  return useSyncExternalStore(hidden.subscribe, current, current)
}
