// Reads a whole conversation at once: after something was sent, and whenever following it fails.
import { windowStart } from '@/tarn/conversation/paging'
import { deliveryAfter, MISSING, TarnRpcError } from '@/tarn/link/failures'
import { applyFrames } from '@/tarn/turns/frames'
import { historyBefore } from './conversations'
import { countUserItems, stillPending } from './pendingTurn'
import type { WorkspaceCore } from './workspaceCore'

/** How many turns a chat opens with. */
export const TAIL = 3

/** Never fails: a failure is shown in the conversation. */
export async function refreshConversation(core: WorkspaceCore, id: string): Promise<void> {
  const isSame = core.notePairing()
  try {
    const read = await core.command('conversation.read', { conversationId: id })
    if (!isSame()) return
    const before = core.conversations.get(id)
    const { turns: held, pending } = before
    // As much as is on screen: a chat that grows by all its turns and shrinks again would jump under the reader.
    const start = windowStart(read.turns, { from: held?.[0]?.id, tail: TAIL })
    const fresh = read.turns.slice(start)
    const turns =
      applyFrames(held ?? [], [{ order: fresh.map(turn => turn.id), turns: fresh }])?.turns ?? fresh
    core.cachedShown.delete(id)
    if (core.startGrace.has(id) && countUserItems(turns) > 0) core.startGrace.delete(id)
    core.conversations.change(id, {
      turns,
      messages: read.messages,
      pending: stillPending(pending, turns),
      known: true,
      busy: read.busy,
      question: core.conversations.questionShown(id, read.question),
      usageLimit: read.usageLimit,
      windowOlder: start > 0,
      history: historyBefore(turns, before),
      error: null,
    })
    core.watches.get(id)?.tellAll()
  } catch (failure) {
    if (isSame()) showFailure(core, id, failure)
  }
}

/** Of a lost link the screen tells anyway, and only as long as it is lost; the chat is followed again after it. */
export function showFailure(core: WorkspaceCore, id: string, failure: unknown): void {
  const isMissing = failure instanceof TarnRpcError && failure.code === MISSING
  if (deliveryAfter(failure) !== 'refused' || (isMissing && isStartingUp(core, id))) return
  core.conversations.change(id, { error: failure instanceof Error ? failure.message : String(failure) })
}

/** A new chat is known to the phone a moment before the computer can tell of it. */
export function isStartingUp(
  { startGrace, clock }: Pick<WorkspaceCore, 'startGrace' | 'clock'>,
  id: string,
): boolean {
  return (startGrace.get(id) ?? 0) > clock.now()
}
