// Who waits for the user. Every list, mark and line asks here: whoever can't go on without them is never "working",
// however busy the computer calls it.

import type { Thread } from '../live/records'
import type { SessionSummary, Tarnbot, TarnbotRoom, UserRequest } from './records'

/** "waiting" can't go on without the user. */
export type ActivityStatus = 'waiting' | 'working' | 'idle'

/** Null for a chat that wants nothing of the user. */
export function userRequestOf({
  hasPendingApprovals,
  hasPendingUserInput,
}: Pick<Thread, 'hasPendingApprovals' | 'hasPendingUserInput'>): UserRequest | null {
  return hasPendingApprovals ? 'approval' : hasPendingUserInput ? 'question' : null
}

const toStatus = (isWaiting: boolean, isWorking: boolean): ActivityStatus =>
  isWaiting ? 'waiting' : isWorking ? 'working' : 'idle'

export const chatActivity = ({ waiting, busy }: Pick<SessionSummary, 'waiting' | 'busy'>): ActivityStatus =>
  toStatus(waiting !== undefined, busy)

export const tarnbotActivityStatus = ({ status }: Pick<Tarnbot, 'status'>): ActivityStatus =>
  toStatus(status === 'needs-you', status === 'working')

/** One member that waits is enough, whatever the others do. */
export const roomActivity = ({
  waiting,
  working,
}: Pick<TarnbotRoom, 'waiting' | 'working'>): ActivityStatus => toStatus(waiting, working)

export const hubActivityStatus = ({ needsYouCount, working }: { needsYouCount: number; working: boolean }) =>
  toStatus(needsYouCount > 0, working)
