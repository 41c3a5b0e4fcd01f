// Merges a new copy of a thread into the current one. Unchanged parts stay the same objects, so that nothing derived
// from them has to be computed again.
import { structuralEqual } from '../structuralEqual'
import type { Thread, ThreadActivity, ThreadMessage } from './projectAndThreadRecords'

/** Returns the current thread if the new copy contains nothing new. */
export function mergeSnapshot(currentThread: Thread | null, newThread: Thread): Thread {
  if (!currentThread) return newThread
  const messages = mergeList(currentThread.messages, newThread.messages, isSameMessage)
  const activities = mergeList(currentThread.activities, newThread.activities, structuralEqual)
  if (
    messages === currentThread.messages &&
    activities === currentThread.activities &&
    hasSameMetadata(currentThread, newThread)
  )
    return currentThread
  return { ...newThread, messages, activities }
}

/** Returns the new copy, but with the current messages and activities where they are equal. */
export function reuseEqualMessagesAndActivities(currentThread: Thread | null, newThread: Thread): Thread {
  if (!currentThread) return newThread
  return {
    ...newThread,
    messages: mergeList(currentThread.messages, newThread.messages, structuralEqual),
    activities: mergeList(currentThread.activities, newThread.activities, structuralEqual),
  }
}

/**
 * Adds who sent a message on the user's behalf, from a copy of the thread that may be older. Returns the current list
 * if that adds nothing.
 */
export function addDispatchOrigins(
  current: ThreadMessage[] | undefined,
  older: readonly ThreadMessage[] | undefined,
): ThreadMessage[] | undefined {
  const olderById = new Map(older?.map(message => [message.id, message]))
  let hasChanged = false
  const messages = current?.map(message => {
    const { text, dispatchOrigin } = olderById.get(message.id) ?? {}
    // An edited message may keep its id, but the user has sent it.
    if (message.dispatchOrigin || !dispatchOrigin || text !== message.text) return message
    hasChanged = true
    return { ...message, dispatchOrigin }
  })
  return hasChanged ? messages : current
}

/** Returns the current list if the new one has equal items in the same order. */
function mergeList<Item extends ThreadMessage | ThreadActivity>(
  current: Item[] | undefined,
  fresh: Item[] | undefined,
  isSame: (current: Item, fresh: Item) => boolean,
): Item[] {
  if (!current) return fresh ?? []
  const currentById = new Map(current.map(item => [item.id, item]))
  const merged = (fresh ?? []).map(item => {
    const existing = currentById.get(item.id)
    return existing && isSame(existing, item) ? existing : item
  })
  const unchanged = merged.length === current.length && merged.every((item, index) => item === current[index])
  return unchanged ? current : merged
}

/** Compares only a few fields, because this runs for every message whenever an open thread is read again. */
function isSameMessage(current: ThreadMessage, fresh: ThreadMessage): boolean {
  return (
    current.text === fresh.text &&
    current.streaming === fresh.streaming &&
    current.turnId === fresh.turnId &&
    // Events may not say who sent a message on the user's behalf. A new copy of the thread does.
    current.dispatchOrigin === fresh.dispatchOrigin &&
    (current.attachments?.length ?? 0) === (fresh.attachments?.length ?? 0)
  )
}

const PRIMITIVE_METADATA_FIELDS = [
  'title',
  'updatedAt',
  'runtimeMode',
  'interactionMode',
  'branch',
  'worktreePath',
  'hasPendingApprovals',
  'hasPendingUserInput',
] as const satisfies readonly (keyof Thread)[]

const OBJECT_METADATA_FIELDS = [
  'latestTurn',
  'session',
  'modelSelection',
  'pendingInteractions',
] as const satisfies readonly (keyof Thread)[]

function hasSameMetadata(current: Thread, fresh: Thread): boolean {
  return (
    PRIMITIVE_METADATA_FIELDS.every(field => current[field] === fresh[field]) &&
    OBJECT_METADATA_FIELDS.every(field => structuralEqual(current[field], fresh[field]))
  )
}
