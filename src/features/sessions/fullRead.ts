// Reads a whole conversation at once, where no watch tells of it: after something was done in a chat that isn't on
// screen, and whenever following one fails.
import { saidFailure } from '@/i18n/failures/saidFailure'
import { windowStart } from '@/tarn/conversation/paging'
import { isLinkLost, MISSING, TarnRpcError } from '@/tarn/link/failures'
import { foldFrames, isStartingUp } from './foldFrames'
import type { WorkspaceCore } from './workspaceCore'

/** How many turns a chat opens with. */
export const TAIL = 3

/** Never fails: a failure is shown in the conversation. */
export async function refreshConversation(core: WorkspaceCore, id: string): Promise<void> {
  const { conversations, watches } = core
  if (watches.has(id)) return
  const isSame = core.notePairing()
  try {
    const read = await core.command('conversation.read', { conversationId: id })
    if (!isSame() || watches.has(id)) return
    const { messages, turns, ...state } = read
    // As much as is on screen: a chat that grows by all its turns and shrinks again would jump under the reader.
    const start = windowStart(turns, { from: conversations.get(id).turns?.[0]?.id, tail: TAIL })
    const shown = turns.slice(start)
    const order = shown.map(turn => turn.id)
    conversations.change(id, { messages })
    foldFrames(core, id, [{ order, turns: shown, older: start > 0, ...state }])
  } catch (failure) {
    if (isSame()) showFailure(core, id, failure)
  }
}

/** Of a lost link the screen tells anyway, and only as long as it is lost; the chat is followed again after it. */
function showFailure(core: WorkspaceCore, id: string, failure: unknown): void {
  const isMissing = failure instanceof TarnRpcError && failure.code === MISSING
  if (isLinkLost(failure) || (isMissing && isStartingUp(core, id))) return
  core.conversations.change(id, { error: saidFailure(failure) })
}
