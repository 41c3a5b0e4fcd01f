// What a phone is told first of a thread: a snapshot from a moment ago and what was said since, as one that
// comes back after a short absence. States never change in place, so keeping an older one costs nothing.
import type { ThreadStore } from './workspace.ts'

const MAX_REPLAYED_EVENTS = 32

/** Phones apply these themselves; after any other event only a fresh snapshot tells them all. */
const REPLAYABLE_EVENTS: ReadonlySet<string> = new Set(['thread.message-sent', 'thread.activity-appended'])

export function trackInitialThreadEvents(threadStore: ThreadStore) {
  let start = { thread: threadStore.current, snapshotSequence: threadStore.sequence }
  let events: object[] = []
  threadStore.subscribe((event, thread, before, sequence) => {
    const hasNewInteractions = before.pendingInteractions !== thread.pendingInteractions
    if (!REPLAYABLE_EVENTS.has(event.type) || hasNewInteractions || events.length === MAX_REPLAYED_EVENTS) {
      start = { thread, snapshotSequence: sequence }
      events = []
    } else events.push({ ...event, sequence })
  })
  return () => [
    { kind: 'snapshot', snapshot: start },
    ...(events.length ? [{ kind: 'replay', events: [...events] }] : []),
  ]
}
