// Decides which threads can appear in the phone's lists.
import type { Thread } from '../live/projectAndThreadRecords'

type ThreadListingFields = Pick<
  Thread,
  'spaceItem' | 'listedAfterFirstSend' | 'latestTurn' | 'latestUserMessageAt' | 'canvasEditedAt'
>

export function chatThreadIsListed(thread: ThreadListingFields): boolean {
  if (thread.spaceItem != null) return false
  if (thread.listedAfterFirstSend !== true) return true
  return Boolean(thread.latestTurn || thread.latestUserMessageAt || thread.canvasEditedAt)
}

/** Whether this is a side chat, or a thread that an agent has started. Lists show neither. */
export const isSideThread = (thread: Thread): boolean =>
  Boolean(thread.parentThreadId || thread.subagentAgentId || thread.sidechatSourceThreadId)
