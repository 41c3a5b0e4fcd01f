// Loads a complete conversation at once. Used when no watch reports the conversation's changes, for example after an
// action in a chat that isn't on screen.
import { detailedFailure } from '@/i18n/failures/detailedFailureText'
import { windowStart } from '@/tarn/conversation/paging'
import { isConnectionError, NOT_FOUND_CODE, TarnRpcError } from '@/tarn/link/requestErrors'
import { applyFramesToConversation, isStartingUp } from './applyFramesToConversation'
import type { SharedWorkspaceServices } from './sharedWorkspaceServices'

/** Number of turns with which a chat opens. */
export const INITIALLY_LOADED_TURN_COUNT = 3

/** Loads the conversation and shows it. Never rejects: a failure is shown in the conversation. */
export async function refreshConversation(services: SharedWorkspaceServices, id: string): Promise<void> {
  const { conversations, watches } = services
  if (watches.has(id)) return
  const isStillPaired = services.trackStillPaired()
  try {
    const conversation = await services.command('conversation.read', { conversationId: id })
    if (!isStillPaired() || watches.has(id)) return
    const { messages, turns, ...state } = conversation
    // Start with the first turn that is already displayed, so that the chat doesn't jump while the user reads.
    const start = windowStart(turns, {
      from: conversations.getState(id).turns?.[0]?.id,
      tail: INITIALLY_LOADED_TURN_COUNT,
    })
    const displayedTurns = turns.slice(start)
    const order = displayedTurns.map(turn => turn.id)
    conversations.updateState(id, { messages })
    applyFramesToConversation(services, id, [{ order, turns: displayedTurns, older: start > 0, ...state }])
  } catch (failure) {
    if (isStillPaired()) showFailure(services, id, failure)
  }
}

/** Shows the failure in the conversation. Ignores a lost connection, because the screen shows that itself. */
function showFailure(services: SharedWorkspaceServices, id: string, failure: unknown): void {
  const isMissing = failure instanceof TarnRpcError && failure.code === NOT_FOUND_CODE
  if (isConnectionError(failure) || (isMissing && isStartingUp(services, id))) return
  services.conversations.updateState(id, { error: detailedFailure(failure) })
}
