// Folds a fresh record of a thread into the held one. What stayed the same keeps its object: nothing that was
// built from it has to be built again.
import { structuralEqual } from '../structuralEqual'
import type { Thread, ThreadActivity, ThreadMessage } from './records'

/** The held record itself when the fresh one says nothing new. */
export function mergeSnapshot(held: Thread | null, fresh: Thread): Thread {
  if (!held) return fresh
  const messages = mergeList(held.messages, fresh.messages, sameMessage)
  const activities = mergeList(held.activities, fresh.activities, structuralEqual)
  if (messages === held.messages && activities === held.activities && sameHeader(held, fresh)) return held
  return { ...fresh, messages, activities }
}

/** The fresh record as it is, made of the held messages and activities wherever they are equal. */
export function withHeldParts(held: Thread | null, fresh: Thread): Thread {
  if (!held) return fresh
  return {
    ...fresh,
    messages: mergeList(held.messages, fresh.messages, structuralEqual),
    activities: mergeList(held.activities, fresh.activities, structuralEqual),
  }
}

/** The held list itself when the fresh one has the same elements in the same places. */
function mergeList<Item extends ThreadMessage | ThreadActivity>(
  held: Item[] | undefined,
  fresh: Item[] | undefined,
  same: (held: Item, fresh: Item) => boolean,
): Item[] {
  if (!held) return fresh ?? []
  const heldById = new Map(held.map(item => [item.id, item]))
  const merged = (fresh ?? []).map(item => {
    const known = heldById.get(item.id)
    return known && same(known, item) ? known : item
  })
  const unchanged = merged.length === held.length && merged.every((item, place) => item === held[place])
  return unchanged ? held : merged
}

/** A few cheap fields: this runs over every message whenever an open thread is read again. */
function sameMessage(held: ThreadMessage, fresh: ThreadMessage): boolean {
  return (
    held.text === fresh.text &&
    held.streaming === fresh.streaming &&
    held.turnId === fresh.turnId &&
    // Events never tell who sent a message for the user; only the fresh record does.
    held.dispatchOrigin === fresh.dispatchOrigin &&
    (held.attachments?.length ?? 0) === (fresh.attachments?.length ?? 0)
  )
}

const PLAIN_HEADER = [
  'title',
  'updatedAt',
  'runtimeMode',
  'interactionMode',
  'branch',
  'worktreePath',
  'hasPendingApprovals',
  'hasPendingUserInput',
] as const satisfies readonly (keyof Thread)[]

const DEEP_HEADER = [
  'latestTurn',
  'session',
  'modelSelection',
  'pendingInteractions',
] as const satisfies readonly (keyof Thread)[]

function sameHeader(held: Thread, fresh: Thread): boolean {
  return (
    PLAIN_HEADER.every(field => held[field] === fresh[field]) &&
    DEEP_HEADER.every(field => structuralEqual(held[field], fresh[field]))
  )
}
