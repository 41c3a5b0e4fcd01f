// Loads a complete conversation at once. Used when no watch (a live connection to the conversation) reports changes,
// for example after an action in a chat that isn't on screen.
import { detailedFailure } from '@/i18n/failures/detailedFailure'
import { windowStart } from '@/tarn/conversation/paging'
import { isConnectionError, NOT_FOUND_CODE, TarnRpcError } from '@/tarn/link/failures'
import { applyFramesToConversation, isStartingUp } from './applyFramesToConversation'
import type { WorkspaceCore } from './workspaceCore'

/** Number of turns with which a chat opens. */
export const INITIALLY_LOADED_TURN_COUNT = 3

/** Loads the conversation and shows it. Never rejects: a failure is shown in the conversation. */
export async function refreshConversation(core: WorkspaceCore, id: string): Promise<void> {
  const { conversations, watches } = core
  if (watches.has(id)) return
  const isSamePairing = core.trackSamePairing()
  try {
    const read = await core.command('conversation.read', { conversationId: id })
    if (!isSamePairing() || watches.has(id)) return
    const { messages, turns, ...state } = read
    // Show only as many turns as are already displayed, so that the chat doesn't jump while the user reads.
    const start = windowStart(turns, {
      from: conversations.getState(id).turns?.[0]?.id,
      tail: INITIALLY_LOADED_TURN_COUNT,
    })
    const shown = turns.slice(start)
    const order = shown.map(turn => turn.id)
    conversations.updateState(id, { messages })
    applyFramesToConversation(core, id, [{ order, turns: shown, older: start > 0, ...state }])
  } catch (failure) {
    if (isSamePairing()) showFailure(core, id, failure)
  }
}

/** Shows the failure in the conversation. Ignores a lost connection, because the screen shows that itself. */
function showFailure(core: WorkspaceCore, id: string, failure: unknown): void {
  const isMissing = failure instanceof TarnRpcError && failure.code === NOT_FOUND_CODE
  if (isConnectionError(failure) || (isMissing && isStartingUp(core, id))) return
  core.conversations.updateState(id, { error: detailedFailure(failure) })
}
