// Reads a whole conversation at once: after something was sent, and whenever following it fails.
import { t } from '@/i18n'
import { windowStart } from '@/tarn/conversation/paging'
import { applyFrames } from '@/tarn/turns/frames'
import { countUserItems, hasArrived } from './pendingTurn'
import type { WorkspaceCore } from './workspaceCore'

/** How many turns a chat opens with. */
export const TAIL = 3

const STARTING_UP = 'This workspace item is no longer available'

/** Never fails: a failure is shown in the conversation. */
export async function refreshConversation(core: WorkspaceCore, id: string): Promise<void> {
  const isSame = core.notePairing()
  try {
    const read = await core.command('conversation.read', { conversationId: id })
    if (!isSame()) return
    const { turns: held, pending, history } = core.conversations.get(id)
    // As much as is on screen: a chat that grows by all its turns and shrinks again would jump under the reader.
    const start = windowStart(read.turns, { from: held?.[0]?.id, tail: TAIL })
    const fresh = read.turns.slice(start)
    const turns =
      applyFrames(held ?? [], [{ order: fresh.map(turn => turn.id), turns: fresh }])?.turns ?? fresh
    core.cachedShown.delete(id)
    if (countUserItems(turns) > 0) core.startGrace.delete(id)
    core.conversations.change(id, {
      turns,
      messages: read.messages,
      pending: pending && hasArrived(pending, turns) ? null : pending,
      known: true,
      busy: read.busy,
      question: core.conversations.questionShown(id, read.question),
      usageLimit: read.usageLimit,
      windowOlder: start > 0,
      history: turns[0]?.id === held?.[0]?.id ? history : null,
      error: null,
    })
  } catch (failure) {
    const error = failureText(failure)
    if (isSame() && !isStartingUp(core, id, error)) core.conversations.change(id, { error })
  }
}

/** A new chat is known to the phone a moment before the computer can tell of it. */
export function isStartingUp(
  { startGrace, clock }: Pick<WorkspaceCore, 'startGrace' | 'clock'>,
  id: string,
  error: string,
): boolean {
  return (startGrace.get(id) ?? 0) > clock.now() && error === t(STARTING_UP)
}

export function failureText(failure: unknown): string {
  return failure instanceof Error ? failure.message : String(failure)
}
