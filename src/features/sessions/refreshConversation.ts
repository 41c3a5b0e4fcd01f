// Reads a whole conversation at once, where no watch tells of it: after something was done in a chat that isn't on
// screen, and whenever following one fails.
import { detailedFailure } from '@/i18n/failures/detailedFailure'
import { windowStart } from '@/tarn/conversation/paging'
import { isConnectionError, NOT_FOUND_CODE, TarnRpcError } from '@/tarn/link/failures'
import { applyFramesToConversation, isStartingUp } from './applyFramesToConversation'
import type { WorkspaceCore } from './workspaceCore'

/** How many turns a chat opens with. */
export const INITIALLY_LOADED_TURN_COUNT = 3

/** Never fails: a failure is shown in the conversation. */
export async function refreshConversation(core: WorkspaceCore, id: string): Promise<void> {
  const { conversations, watches } = core
  if (watches.has(id)) return
  const isSamePairing = core.trackSamePairing()
  try {
    const read = await core.command('conversation.read', { conversationId: id })
    if (!isSamePairing() || watches.has(id)) return
    const { messages, turns, ...state } = read
    // As much as is on screen: a chat that grows by all its turns and shrinks again would jump under the reader.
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

/** Of a lost link the screen tells anyway, and only as long as it is lost; the chat is followed again after it. */
function showFailure(core: WorkspaceCore, id: string, failure: unknown): void {
  const isMissing = failure instanceof TarnRpcError && failure.code === NOT_FOUND_CODE
  if (isConnectionError(failure) || (isMissing && isStartingUp(core, id))) return
  core.conversations.updateState(id, { error: detailedFailure(failure) })
}
