// Removes errors and stops from the turns, and creates the overlay that is shown below each of these turns instead.
// Older errors that tell the user nothing new are left out.

import { getLanguage, t } from '@/i18n'
import { isTransientProcessShutdownError } from '@/i18n/failures/knownFailureMessages'
import { sessionErrorContent } from '@/i18n/failures/sessionErrorContent'
import type {
  ConversationNoticeItem,
  Turn,
  TurnItem,
  TurnOutcomeItem,
} from '@/tarn/conversation/conversationTypes'
import { isTurnRunning } from '@/tarn/conversation/isTurnRunning'
import { isFromUser } from '@/tarn/conversation/userMessageDisplay'
import {
  errorOutcomeSentence,
  retryLabel,
  stoppedText,
  turnInterruptedText,
} from '@/tarn/words/turnStatusTexts'
import type { TurnOverlay } from '../cards/TurnOutcomeOverlay'
import { findCompleteTurn } from './splitLongTurns'

interface PreparedTurns {
  /** The original array if nothing has changed. */
  turns: readonly Turn[]
  /** What is shown below each turn, by turn id. */
  overlays: ReadonlyMap<string, TurnOverlay>
}

interface PreparedTurn {
  turn: Turn
  overlay?: TurnOverlay
}

const NO_OVERLAYS: ReadonlyMap<string, TurnOverlay> = new Map()

/** `includesLastTurn` is true if `turns` ends with the last turn of the conversation. */
export function prepareTurnsForDisplay(
  turns: readonly Turn[],
  includesLastTurn: boolean,
  now: number,
): PreparedTurns {
  const shownSentences = new Set<string>()
  const prepared = new Map<number, PreparedTurn>()
  for (let i = turns.length - 1; i >= 0; i--) {
    const turn = turns[i]!
    const problem = findProblem(turn)
    if (!problem) continue
    const isNewest = includesLastTurn && i === turns.length - 1
    const sentence = problemSentence(problem, now)
    const isHidden = !problem.outcome && !isNewest && isRedundant(problem, sentence, shownSentences)
    if (sentence !== null && !isHidden) shownSentences.add(sentence)
    const canContinue = isNewest && !isTurnRunning(turn)
    prepared.set(i, prepareTurn(turn, problem, { sentence, isHidden, canContinue }))
  }
  if (prepared.size === 0) return { turns, overlays: NO_OVERLAYS }
  const overlays = new Map<string, TurnOverlay>()
  for (const { turn, overlay } of prepared.values()) if (overlay) overlays.set(turn.id, overlay)
  return { turns: turns.map((turn, i) => prepared.get(i)?.turn ?? turn), overlays }
}

// ---- Finding the problem of a turn

interface TurnProblem {
  outcome?: TurnOutcomeItem
  notice?: ConversationNoticeItem
  hasReplyText: boolean
}

/** Cached, because every streamed word prepares all turns again. */
const problemCache = new WeakMap<Turn, TurnProblem | null>()

function findProblem(turn: Turn): TurnProblem | null {
  const cached = problemCache.get(turn)
  if (cached !== undefined) return cached
  const outcome = turn.items.findLast((item): item is TurnOutcomeItem => item.type === 'outcome')
  const notice = turn.items.findLast(
    (item): item is ConversationNoticeItem => item.type === 'notice' && !!item.error,
  )
  const hasReplyText = turn.items.some(item => item.type === 'text' && item.text.trim() !== '')
  const problem = outcome || notice ? { outcome, notice, hasReplyText } : null
  problemCache.set(turn, problem)
  return problem
}

/** Null for a stopped turn, because that isn't an error. */
function problemSentence({ outcome, notice }: TurnProblem, now: number): string | null {
  if (outcome) return outcome.state === 'stopped' ? null : errorOutcomeSentence(outcome, now)
  return notice ? sessionErrorContent(notice.text).message : null
}

function isRedundant(
  { notice, hasReplyText }: TurnProblem,
  sentence: string | null,
  shownSentences: ReadonlySet<string>,
) {
  if (sentence !== null && shownSentences.has(sentence)) return true
  const hasAgentExited = notice !== undefined && isTransientProcessShutdownError(notice.text)
  return hasAgentExited && (hasReplyText || shownSentences.size > 0)
}

// ---- Removing the problem from the turn

interface ProblemDisplay {
  sentence: string | null
  isHidden: boolean
  /** Whether the user can ask the agent to continue after an error without an outcome. */
  canContinue: boolean
}

/**
 * Cached, so that an unchanged turn stays the same object. Otherwise, its row would render again with every streamed
 * word.
 */
const preparedTurnCache = new WeakMap<Turn, PreparedTurn & { key: string }>()

function prepareTurn(turn: Turn, problem: TurnProblem, display: ProblemDisplay): PreparedTurn {
  const { sentence, isHidden, canContinue } = display
  const key = [getLanguage(), isHidden, canContinue, sentence].join('\n')
  const cached = preparedTurnCache.get(turn)
  if (cached?.key === key) return cached
  const items = turn.items.filter(item => item.type !== 'outcome' && !(item.type === 'notice' && item.error))
  const overlay = isHidden ? undefined : createOverlay(problem, sentence, canContinue)
  if (overlay && 'stopped' in overlay && problem.outcome) insertStoppedNotice(items, turn, problem.outcome)
  const prepared = { key, turn: { ...turn, items }, overlay }
  preparedTurnCache.set(turn, prepared)
  return prepared
}

function createOverlay(
  { outcome, notice }: TurnProblem,
  sentence: string | null,
  canContinue: boolean,
): TurnOverlay {
  if (!outcome) {
    const label = t('Retry')
    return {
      error: {
        sentence: sentence ?? '',
        ...(canContinue && { retry: 'continue' }),
        retryLabel: label,
        notice,
      },
    }
  }
  const { turnId, retry, state } = outcome
  if (state === 'stopped') return { stopped: { turnId, retry } }
  return {
    error: {
      sentence: sentence ?? '',
      turnId,
      retry,
      retryLabel: retryLabel(state),
      notice: notice ?? createDetailsNotice(outcome, sentence),
    },
  }
}

/** Returns a notice with the reason for the failure, unless `sentence` already says the same. */
function createDetailsNotice(
  { id, detail }: TurnOutcomeItem,
  sentence: string | null,
): ConversationNoticeItem | undefined {
  const text = detail?.trim()
  return text && text !== sentence ? { type: 'notice', id, text, error: true } : undefined
}

/**
 * Adds the notice that the turn was stopped, right after the user's message. A long turn is split into parts. If the
 * message is in another part, the notice is added at the end.
 */
function insertStoppedNotice(items: TurnItem[], turn: Turn, { id, byUser }: TurnOutcomeItem): void {
  const header = items.find(item => item.type === 'header')
  const workedMs = (header && 'durationMs' in header && header.durationMs) || turn.durationMs
  const lastUserIndex = items.findLastIndex(isFromUser)
  const text = byUser ? stoppedText(workedMs) : turnInterruptedText(workedMs)
  items.splice(findCompleteTurn(turn) !== turn && lastUserIndex < 0 ? items.length : lastUserIndex + 1, 0, {
    type: 'notice',
    id: `${id}:stopped-header`,
    text,
  })
}
