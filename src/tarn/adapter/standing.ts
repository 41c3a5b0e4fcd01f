// Who waits for the user. Every list, mark and line asks here: whoever can't go on without them is never "working",
// however busy the computer calls it.

import type { Thread } from '../live/records'
import type { SessionSummary, Tarnbot, TarnbotRoom, Wish } from './records'

/** "waiting" can't go on without the user. */
export type Standing = 'waiting' | 'working' | 'idle'

/** Null for a chat that wants nothing of the user. */
export function wishOf({
  hasPendingApprovals,
  hasPendingUserInput,
}: Pick<Thread, 'hasPendingApprovals' | 'hasPendingUserInput'>): Wish | null {
  return hasPendingApprovals ? 'approval' : hasPendingUserInput ? 'question' : null
}

const standing = (waits: boolean, works: boolean): Standing =>
  waits ? 'waiting' : works ? 'working' : 'idle'

export const chatStanding = ({ waiting, busy }: Pick<SessionSummary, 'waiting' | 'busy'>): Standing =>
  standing(waiting !== undefined, busy)

export const tarnbotStanding = ({ status }: Pick<Tarnbot, 'status'>): Standing =>
  standing(status === 'needs-you', status === 'working')

/** One member that waits is enough, whatever the others do. */
export const roomStanding = ({ waiting, working }: Pick<TarnbotRoom, 'waiting' | 'working'>): Standing =>
  standing(waiting, working)

export const hubStanding = ({ needsYouCount, working }: { needsYouCount: number; working: boolean }) =>
  standing(needsYouCount > 0, working)
