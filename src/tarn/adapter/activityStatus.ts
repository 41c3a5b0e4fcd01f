// Activity status of chats, Tarnbots, group chats (rooms) and coordinated projects (hubs). Whatever waits for the user
// is never shown as "working", even if the computer reports it as busy. Projects are an exception: they only show
// whether any of their chats is busy.

import type { Thread } from '../live/projectAndThreadRecords'
import type { SessionSummary, Tarnbot, TarnbotRoom, UserRequest } from './workspaceCatalog'

/** "waiting" means that the work can't continue without the user. */
export type ActivityStatus = 'waiting' | 'working' | 'idle'

/** What a chat needs from the user; null if it needs nothing. */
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

/** A room waits for the user as soon as one of its members does. */
export const roomActivity = ({
  waiting,
  working,
}: Pick<TarnbotRoom, 'waiting' | 'working'>): ActivityStatus => toStatus(waiting, working)

export const hubActivityStatus = ({ needsYouCount, working }: { needsYouCount: number; working: boolean }) =>
  toStatus(needsYouCount > 0, working)
