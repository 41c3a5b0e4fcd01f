// Applies the changes of a watched conversation to its state, all at once. The changes come in frames, which the phone
// builds from the computer's events.
import type { OlderTurnsPage } from '@/tarn/adapter/conversations'
import type { Turn } from '@/tarn/conversation/conversationTypes'
import { applyFrames, type WatchFrame } from '@/tarn/turns/conversationUpdateFrames'
import { updateClockOffset } from '@/ui/time/computerClock'
import type { ConversationState } from './conversationStore'
import { stillPending } from './pendingMessages'
import type { SharedWorkspaceServices } from './sharedWorkspaceServices'

export type ConversationUpdateServices = Pick<
  SharedWorkspaceServices,
  'clock' | 'conversations' | 'startGrace' | 'turnCacheWriter'
>

/**
 * Applies the frames to a conversation. Returns false if they don't match the displayed turns. `areLive` is true if the
 * computer has just reported the changes as they happened.
 */
export function applyFramesToConversation(
  services: ConversationUpdateServices,
  conversationId: string,
  frames: WatchFrame[],
  areLive = false,
): boolean {
  const { conversations, startGrace } = services
  const before = conversations.getState(conversationId)
  const applied = applyFrames(before.turns ?? [], frames)
  if (!applied) return false

  const { turns, busy, usageLimit, archivedAt, questions, older, error } = applied
  if (areLive) {
    const at = lastReportAt(turns)
    if (at > lastReportAt(before.turns ?? [])) updateClockOffset(at, services.clock.now())
  }
  if (startGrace.has(conversationId) && turns.length > 0) startGrace.delete(conversationId)
  const question = questions.reduce<ConversationState['question']>(
    (_, each) => conversations.toDisplayedQuestion(conversationId, each),
    before.question,
  )
  conversations.updateState(conversationId, {
    turns,
    question,
    error: error === undefined || isStartingUp(services, conversationId) ? null : error,
    ...(busy !== undefined && { busy, known: true }),
    ...(busy === undefined && !before.busy && hasLiveTurn(frames) && { busy: true }),
    ...(usageLimit !== undefined && { usageLimit }),
    ...(archivedAt !== undefined && { archivedAt }),
    ...(older !== undefined && { windowOlder: older }),
    pending: stillPending(before.pending, turns),
    history: contiguousHistory(turns, before),
  })
  services.turnCacheWriter.cacheTurns(conversationId, turns)
  return true
}

/** Time of the last event in the running turn, or 0 if no turn is running. */
function lastReportAt(turns: readonly Turn[]): number {
  const header = turns.at(-1)?.items.find(item => item.type === 'header')
  return header?.live ? header.lastEventAt : 0
}

/**
 * Whether the newest turn is still running. If an agent keeps working after it was told to stop, it is shown as busy
 * again, so that the user can stop it again.
 */
function hasLiveTurn(frames: readonly WatchFrame[]): boolean {
  const newest = frames.at(-1)?.turns?.at(-1)
  return newest?.items.some(item => item.type === 'header' && item.live) ?? false
}

/** True for a new chat that the computer may not know yet. */
export function isStartingUp(
  { startGrace, clock }: Pick<SharedWorkspaceServices, 'startGrace' | 'clock'>,
  id: string,
): boolean {
  return (startGrace.get(id) ?? 0) > clock.now()
}

/**
 * Returns the older turns that were loaded before, if they still end where the latest turns begin. Otherwise returns
 * null: either the latest turns now include them, or there would be a gap.
 */
function contiguousHistory(
  turns: readonly Turn[],
  { turns: previousTurns, history }: ConversationState,
): OlderTurnsPage | null {
  return turns[0]?.id === previousTurns?.[0]?.id ? history : null
}
