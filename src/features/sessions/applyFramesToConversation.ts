// Writes down how a conversation stands at the computer: frames of its watch, all of them in one change.
import type { OlderTurnsPage } from '@/tarn/adapter/conversations'
import type { Turn } from '@/tarn/conversation/types'
import { applyFrames, type WatchFrame } from '@/tarn/turns/conversationFrames'
import { updateClockOffset } from '@/ui/time/computerClock'
import type { ConversationState } from './conversationStore'
import { stillPending } from './pendingTurn'
import type { WorkspaceCore } from './workspaceCore'

export type ConversationFrameTarget = Pick<
  WorkspaceCore,
  'clock' | 'conversations' | 'syncedChats' | 'startGrace' | 'turnCacheWriter'
>

/** False when the frames don't fit what is on screen. */
export function applyFramesToConversation(
  core: ConversationFrameTarget,
  conversationId: string,
  frames: WatchFrame[],
): boolean {
  const { conversations, startGrace } = core
  const before = conversations.getState(conversationId)
  const applied = applyFrames(before.turns ?? [], frames)
  if (!applied) return false

  const { turns, busy, usageLimit, archived, questions, older, error } = applied
  // What a watch begins with may be old.
  if (core.syncedChats.has(conversationId)) {
    const at = lastReportAt(turns)
    if (at > lastReportAt(before.turns ?? [])) updateClockOffset(at, core.clock.now())
  }
  if (startGrace.has(conversationId) && turns.length > 0) startGrace.delete(conversationId)
  const question = questions.reduce<ConversationState['question']>(
    (_, each) => conversations.getDisplayedQuestion(conversationId, each),
    before.question,
  )
  conversations.updateState(conversationId, {
    turns,
    question,
    error: error === undefined || isStartingUp(core, conversationId) ? null : error,
    ...(busy !== undefined && { busy, known: true }),
    ...(busy === undefined && !before.busy && hasLiveTurn(frames) && { busy: true }),
    ...(usageLimit !== undefined && { usageLimit }),
    ...(archived !== undefined && { archived }),
    ...(older !== undefined && { windowOlder: older }),
    pending: stillPending(before.pending, turns),
    history: contiguousHistory(turns, before),
  })
  core.turnCacheWriter.cacheTurns(conversationId, turns)
  return true
}

/** When the turn that runs reported last; 0 when none runs. */
function lastReportAt(turns: readonly Turn[]): number {
  const header = turns.at(-1)?.items.find(item => item.type === 'header')
  return header?.live ? header.lastEventAt : 0
}

/** An agent that was told to stop looks idle. When it works on all the same, the user must get to stop it again. */
function hasLiveTurn(frames: readonly WatchFrame[]): boolean {
  const newest = frames.at(-1)?.turns?.at(-1)
  return newest?.items.some(item => item.type === 'header' && item.live) ?? false
}

/** A new chat is known to the phone a moment before the computer can tell of it. */
export function isStartingUp(
  { startGrace, clock }: Pick<WorkspaceCore, 'startGrace' | 'clock'>,
  id: string,
): boolean {
  return (startGrace.get(id) ?? 0) > clock.now()
}

/** Older pages end where the turns began. When these begin elsewhere now, there would be a gap between them. */
function contiguousHistory(
  turns: readonly Turn[],
  { turns: held, history }: ConversationState,
): OlderTurnsPage | null {
  return turns[0]?.id === held?.[0]?.id ? history : null
}
