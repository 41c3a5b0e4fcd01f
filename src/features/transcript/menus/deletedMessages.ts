// Messages that the user doesn't want to see on this phone any more. The computer keeps them and isn't told.
import { useSyncExternalStore } from 'react'
import { store } from '@/platform/store'
import { entries, id, list, readJson } from '@/tarn/shapes/shapes'
import { createListeners } from '@/ui/listeners'

const KEY = 'tarn:deleted-messages:v1'
const NONE: ReadonlySet<string> = new Set()

/** By the chat's thread. Each set is replaced when it changes, so that a transcript can compare it. */
let hidden: ReadonlyMap<string, ReadonlySet<string>> = read()
const listeners = createListeners()

function read(): ReadonlyMap<string, ReadonlySet<string>> {
  const threads = new Map<string, ReadonlySet<string>>()
  try {
    const stored = readJson(entries(list(id)), store.get(KEY), 'hidden messages') ?? {}
    for (const [threadId, ids] of Object.entries(stored)) {
      if (threadId && ids.length > 0) threads.set(threadId, new Set(ids))
    }
  } catch {
    // What can't be read hides nothing.
  }
  return threads
}

function change(threadId: string, ids: ReadonlySet<string>): void {
  const next = new Map(hidden)
  if (ids.size > 0) next.set(threadId, ids)
  else next.delete(threadId)
  hidden = next
  try {
    const stored = Object.fromEntries([...next].map(([thread, messages]) => [thread, [...messages]]))
    if (next.size > 0) store.set(KEY, JSON.stringify(stored))
    else store.remove(KEY)
  } catch {
    // The message then stays hidden until the app ends.
  }
  listeners.notify()
}

export function getDeletedMessageIds(threadId: string): ReadonlySet<string> {
  return hidden.get(threadId) ?? NONE
}

export function deleteLocalMessage(threadId: string, messageId: string): void {
  const ids = getDeletedMessageIds(threadId)
  if (threadId && messageId && !ids.has(messageId)) change(threadId, new Set([...ids, messageId]))
}

export function clearThreadDeletedMessages(threadId: string): void {
  if (hidden.has(threadId)) change(threadId, NONE)
}

/** The same set until a message of this chat is hidden. */
export function useDeletedMessageIds(threadId: string): ReadonlySet<string> {
  const current = () => getDeletedMessageIds(threadId)
  return useSyncExternalStore(listeners.subscribe, current, current)
}
