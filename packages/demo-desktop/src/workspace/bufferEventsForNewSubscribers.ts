// Tracks what a phone receives first when it subscribes to a thread: an older snapshot, followed by all events since
// then, as after a short interruption.
import type { ThreadStore } from './desktopWorkspace.ts'

const MAX_REPLAYED_EVENTS = 32

/** Phones can apply these events themselves. After any other event, they need a new snapshot. */
const REPLAYABLE_EVENTS: ReadonlySet<string> = new Set(['thread.message-sent', 'thread.activity-appended'])

export function bufferEventsForNewSubscribers(threadStore: ThreadStore) {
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
