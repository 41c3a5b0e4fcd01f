// Writes down how a conversation stands at the computer: frames of its watch, all of them in one change.
import type { OlderTurns } from '@/tarn/adapter/conversations'
import type { Turn } from '@/tarn/conversation/types'
import { applyFrames, type WatchFrame } from '@/tarn/turns/frames'
import { noteHeard } from '@/ui/time/computerClock'
import type { ConversationState } from './conversations'
import { stillPending } from './pendingTurn'
import type { WorkspaceCore } from './workspaceCore'

export type FoldingCore = Pick<
  WorkspaceCore,
  'clock' | 'conversations' | 'current' | 'startGrace' | 'keeping'
>

/** False when the frames don't fit what is on screen. */
export function foldFrames(core: FoldingCore, id: string, frames: WatchFrame[]): boolean {
  const { conversations, startGrace } = core
  const before = conversations.get(id)
  const applied = applyFrames(before.turns ?? [], frames)
  if (!applied) return false

  const { turns, busy, usageLimit, archived, questions, older, error } = applied
  // What a watch begins with may be old.
  if (core.current.has(id)) {
    const at = heardAt(turns)
    if (at > heardAt(before.turns ?? [])) noteHeard(at, core.clock.now())
  }
  if (startGrace.has(id) && turns.length > 0) startGrace.delete(id)
  const question = questions.reduce<ConversationState['question']>(
    (_, each) => conversations.questionShown(id, each),
    before.question,
  )
  conversations.change(id, {
    turns,
    question,
    error: error === undefined || isStartingUp(core, id) ? null : error,
    ...(busy !== undefined && { busy, known: true }),
    ...(busy === undefined && !before.busy && goesOn(frames) && { busy: true }),
    ...(usageLimit !== undefined && { usageLimit }),
    ...(archived !== undefined && { archived }),
    ...(older !== undefined && { windowOlder: older }),
    pending: stillPending(before.pending, turns),
    history: historyBefore(turns, before),
  })
  core.keeping.remember(id, turns)
  return true
}

/** When the turn that runs reported last; 0 when none runs. */
function heardAt(turns: readonly Turn[]): number {
  const header = turns.at(-1)?.items.find(item => item.type === 'header')
  return header?.live ? header.lastEventAt : 0
}

/** An agent that was told to stop looks idle. When it works on all the same, the user must get to stop it again. */
function goesOn(frames: readonly WatchFrame[]): boolean {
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
function historyBefore(
  turns: readonly Turn[],
  { turns: held, history }: ConversationState,
): OlderTurns | null {
  return turns[0]?.id === held?.[0]?.id ? history : null
}
