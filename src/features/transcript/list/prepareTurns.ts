// Takes how turns ended out of their items: it is told once, under the turn. Old errors that say nothing new go.

import { getLanguage, t } from '@/i18n'
import { sessionErrorContent } from '@/i18n/failures/sessionErrorContent'
import { isTransientProcessShutdownError } from '@/i18n/failures/signs'
import type { NoticeItem, OutcomeItem, Turn, TurnItem } from '@/tarn/conversation/types'
import { isSaidByUser } from '@/tarn/conversation/userText'
import { errorOutcomeSentence, interruptedText, retryLabel, stoppedText } from '@/tarn/words/turnOutcome'
import type { TurnOverlay } from '../cards/TurnOutcomeOverlay'
import { wholeTurn } from './longTurns'

interface PreparedTurns {
  /** The given list itself when there was nothing to take out. */
  turns: readonly Turn[]
  /** What stands under a turn, by the turn's id. */
  overlays: ReadonlyMap<string, TurnOverlay>
}

interface Prepared {
  turn: Turn
  overlay?: TurnOverlay
}

const NO_OVERLAYS: ReadonlyMap<string, TurnOverlay> = new Map()

/** `isTail` when the last of them is the conversation's last one. */
export function prepareTurnsForDisplay(turns: readonly Turn[], isTail: boolean, now: number): PreparedTurns {
  const told = new Set<string>()
  const prepared = new Map<number, Prepared>()
  for (let i = turns.length - 1; i >= 0; i--) {
    const turn = turns[i]!
    const trouble = troubleOf(turn)
    if (!trouble) continue
    const newest = isTail && i === turns.length - 1
    const sentence = sentenceOf(trouble, now)
    const hidden = !trouble.outcome && !newest && saysNothingNew(trouble, sentence, told)
    if (sentence !== null && !hidden) told.add(sentence)
    prepared.set(i, prepare(turn, trouble, { sentence, hidden, newest }))
  }
  if (prepared.size === 0) return { turns, overlays: NO_OVERLAYS }
  const overlays = new Map<string, TurnOverlay>()
  for (const { turn, overlay } of prepared.values()) if (overlay) overlays.set(turn.id, overlay)
  return { turns: turns.map((turn, i) => prepared.get(i)?.turn ?? turn), overlays }
}

// ---- What is wrong with a turn

interface Trouble {
  outcome?: OutcomeItem
  notice?: NoticeItem
  answered: boolean
}

/** Asked for every turn on every streamed word: looking through the items once has to do. */
const troubles = new WeakMap<Turn, Trouble | null>()

function troubleOf(turn: Turn): Trouble | null {
  const known = troubles.get(turn)
  if (known !== undefined) return known
  const outcome = turn.items.findLast((item): item is OutcomeItem => item.type === 'outcome')
  const notice = turn.items.findLast((item): item is NoticeItem => item.type === 'notice' && !!item.error)
  const answered = turn.items.some(item => item.type === 'text' && item.text.trim() !== '')
  const trouble = outcome || notice ? { outcome, notice, answered } : null
  troubles.set(turn, trouble)
  return trouble
}

/** Null for a turn that the user stopped: that is no error. */
function sentenceOf({ outcome, notice }: Trouble, now: number): string | null {
  if (outcome) return outcome.state === 'stopped' ? null : errorOutcomeSentence(outcome, now)
  return notice ? sessionErrorContent(notice.text).message : null
}

function saysNothingNew({ notice, answered }: Trouble, sentence: string | null, told: ReadonlySet<string>) {
  if (sentence !== null && told.has(sentence)) return true
  const agentLeft = notice !== undefined && isTransientProcessShutdownError(notice.text)
  return agentLeft && (answered || told.size > 0)
}

// ---- The turn without it

interface Telling {
  sentence: string | null
  hidden: boolean
  newest: boolean
}

/** The same objects for the same turn: others would draw its row again on every streamed word. */
const kept = new WeakMap<Turn, Prepared & { key: string }>()

function prepare(turn: Turn, trouble: Trouble, telling: Telling): Prepared {
  const { sentence, hidden, newest } = telling
  const key = [getLanguage(), hidden, newest, sentence].join('\n')
  const known = kept.get(turn)
  if (known?.key === key) return known
  const items = turn.items.filter(item => item.type !== 'outcome' && !(item.type === 'notice' && item.error))
  const overlay = hidden ? undefined : overlayOf(trouble, sentence, newest)
  if (overlay && 'stopped' in overlay && trouble.outcome) addStopped(items, turn, trouble.outcome)
  const prepared = { key, turn: { ...turn, items }, overlay }
  kept.set(turn, prepared)
  return prepared
}

function overlayOf({ outcome, notice }: Trouble, sentence: string | null, newest: boolean): TurnOverlay {
  if (!outcome) {
    const label = t('Retry')
    return {
      error: { sentence: sentence ?? '', ...(newest && { retry: 'continue' }), retryLabel: label, notice },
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
      notice: notice ?? explained(outcome, sentence),
    },
  }
}

/** Why it failed, unless the sentence says all of it. */
function explained({ id, detail }: OutcomeItem, sentence: string | null): NoticeItem | undefined {
  const text = detail?.trim()
  return text && text !== sentence ? { type: 'notice', id, text, error: true } : undefined
}

/** Right after what the user had said, or where the work was cut off when that is far above. */
function addStopped(items: TurnItem[], turn: Turn, { id, byUser }: OutcomeItem): void {
  const header = items.find(item => item.type === 'header')
  const workedMs = (header && 'durationMs' in header && header.durationMs) || turn.durationMs
  const said = items.findLastIndex(isSaidByUser)
  const text = byUser ? stoppedText(workedMs) : interruptedText(workedMs)
  items.splice(wholeTurn(turn) !== turn && said < 0 ? items.length : said + 1, 0, {
    type: 'notice',
    id: `${id}:stopped-header`,
    text,
  })
}
