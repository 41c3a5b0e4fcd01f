// Folds a fresh record of a thread into the held one. What stayed the same keeps its object: nothing that was
// built from it has to be built again.
import { structuralEqual } from '../structuralEqual'
import type { Thread, ThreadActivity, ThreadMessage } from './records'

/** The held record itself when the fresh one says nothing new. */
export function mergeSnapshot(currentThread: Thread | null, newThread: Thread): Thread {
  if (!currentThread) return newThread
  const messages = mergeList(currentThread.messages, newThread.messages, isSameMessage)
  const activities = mergeList(currentThread.activities, newThread.activities, structuralEqual)
  if (
    messages === currentThread.messages &&
    activities === currentThread.activities &&
    isSameHeader(currentThread, newThread)
  )
    return currentThread
  return { ...newThread, messages, activities }
}

/** The fresh record as it is, made of the held messages and activities wherever they are equal. */
export function reuseEqualMessagesAndActivities(currentThread: Thread | null, newThread: Thread): Thread {
  if (!currentThread) return newThread
  return {
    ...newThread,
    messages: mergeList(currentThread.messages, newThread.messages, structuralEqual),
    activities: mergeList(currentThread.activities, newThread.activities, structuralEqual),
  }
}

/** The held list itself when the fresh one has the same elements in the same places. */
function mergeList<Item extends ThreadMessage | ThreadActivity>(
  current: Item[] | undefined,
  fresh: Item[] | undefined,
  isSame: (held: Item, fresh: Item) => boolean,
): Item[] {
  if (!current) return fresh ?? []
  const currentById = new Map(current.map(item => [item.id, item]))
  const merged = (fresh ?? []).map(item => {
    const known = currentById.get(item.id)
    return known && isSame(known, item) ? known : item
  })
  const unchanged = merged.length === current.length && merged.every((item, place) => item === current[place])
  return unchanged ? current : merged
}

/** A few cheap fields: this runs over every message whenever an open thread is read again. */
function isSameMessage(current: ThreadMessage, fresh: ThreadMessage): boolean {
  return (
    current.text === fresh.text &&
    current.streaming === fresh.streaming &&
    current.turnId === fresh.turnId &&
    // Events never tell who sent a message for the user; only the fresh record does.
    current.dispatchOrigin === fresh.dispatchOrigin &&
    (current.attachments?.length ?? 0) === (fresh.attachments?.length ?? 0)
  )
}

const PRIMITIVE_HEADER_FIELDS = [
  'title',
  'updatedAt',
  'runtimeMode',
  'interactionMode',
  'branch',
  'worktreePath',
  'hasPendingApprovals',
  'hasPendingUserInput',
] as const satisfies readonly (keyof Thread)[]

const OBJECT_HEADER_FIELDS = [
  'latestTurn',
  'session',
  'modelSelection',
  'pendingInteractions',
] as const satisfies readonly (keyof Thread)[]

function isSameHeader(current: Thread, fresh: Thread): boolean {
  return (
    PRIMITIVE_HEADER_FIELDS.every(field => current[field] === fresh[field]) &&
    OBJECT_HEADER_FIELDS.every(field => structuralEqual(current[field], fresh[field]))
  )
}
