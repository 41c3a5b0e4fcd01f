// What a phone is told first of a thread: a snapshot from a moment ago and what was said since, as one that
// comes back after a short absence. States never change in place, so keeping an older one costs nothing.
import type { KeptThread } from './workspace.ts'

const LONGEST = 32

/** Phones apply these themselves; after any other event only a fresh snapshot tells them all. */
const replayable: ReadonlySet<string> = new Set(['thread.message-sent', 'thread.activity-appended'])

export function followForReplay(kept: KeptThread) {
  let start = { thread: kept.now, snapshotSequence: kept.sequence }
  let events: object[] = []
  kept.follow((event, thread, before, sequence) => {
    const asksForMore = before.pendingInteractions !== thread.pendingInteractions
    if (!replayable.has(event.type) || asksForMore || events.length === LONGEST) {
      start = { thread, snapshotSequence: sequence }
      events = []
    } else events.push({ ...event, sequence })
  })
  return () => [
    { kind: 'snapshot', snapshot: start },
    ...(events.length ? [{ kind: 'replay', events: [...events] }] : []),
  ]
}
