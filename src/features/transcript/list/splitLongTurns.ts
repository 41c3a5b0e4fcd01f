// Splits very long turns into parts, so that only the parts close to the reader are rendered. An agent that works all
// night can produce a turn with a thousand lines.
import type { Turn, TurnItem } from '@/tarn/conversation/conversationTypes'
import { memoizePerObject } from '@/tarn/memoizePerObject'
import { visibleWorkEntries } from '../steps/collapseToolCallsPreference'

/** Number of lines or other items in a part. They fill about one screen. */
const LINES_PER_PART = 12
/**
 * A turn with up to this many lines isn't split. Steps are grouped, so even a turn with hundreds of steps (`isLong`)
 * may have only a few lines.
 */
const MAX_UNSPLIT_LINES = 5 * LINES_PER_PART

interface TurnPart extends Turn {
  whole: Turn
}

/** Returns the complete turn that a part belongs to. Actions such as copy and retry apply to the complete turn. */
export const findCompleteTurn = (turn: Turn | TurnPart): Turn => ('whole' in turn ? turn.whole : turn)

/** Replaces each long turn by its parts. The last part has the turn's id, and its footer. */
export function splitLongTurns(
  turns: readonly Turn[],
  areCallsCollapsed: boolean,
  isTarnbotChat = false,
): readonly Turn[] {
  // Only read the content of long turns. The content of a turn is built when it is first read, which takes time.
  if (!turns.some(({ isLong }) => isLong)) return turns
  const split = areCallsCollapsed ? splitByCallGroups : splitByCalls
  return turns.flatMap(turn => (turn.isLong ? split(isTarnbotChat ? removeWorkSteps(turn) : turn) : turn))
}

/** Removes the steps from a turn, because Tarnbot chats don't show any. The texts between the steps become replies. */
export const removeWorkSteps = memoizePerObject((turn: Turn): Turn => {
  const { items, copyText } = turn
  const header = items.find(item => item.type === 'header')
  if (!header || header.live || header.entries.length === 0) return turn
  const { fileScope = {} } = items.find(item => item.type === 'text') ?? {}
  const visibleItems = items.flatMap((item): TurnItem | TurnItem[] => {
    if (item.type !== 'header') return item
    return item.entries.flatMap((entry): TurnItem[] => {
      // Skip a text that only repeats the error with which the turn failed.
      if (entry.type !== 'prose' || !copyText.includes(entry.text)) return []
      return [{ type: 'text', id: entry.id, text: entry.text, fileScope }]
    })
  })
  const headerIndex = items.findIndex(({ type }) => type === 'header' || type === 'text')
  const emptyHeader = { ...header, entries: [] }
  return {
    ...turn,
    items: [...visibleItems.slice(0, headerIndex), emptyHeader, ...visibleItems.slice(headerIndex)],
  }
})

const splitByCallGroups = memoizePerObject((turn: Turn) => splitTurn(turn, true))
const splitByCalls = memoizePerObject((turn: Turn) => splitTurn(turn, false))

function splitTurn(turn: Turn, areCallsCollapsed: boolean): readonly Turn[] {
  const lines = turn.items.flatMap(item => toLines(item, areCallsCollapsed))
  if (lines.length <= MAX_UNSPLIT_LINES) return [turn]
  const { id, stampAt, ...lastPartFields } = turn
  const parts: TurnPart[] = []
  // Start at the end of the turn. The last parts then stay the same when older lines are loaded.
  for (let end = lines.length; end > 0; ) {
    const start = end < 2 * LINES_PER_PART ? 0 : end - LINES_PER_PART
    const items = mergeHeaders(lines.slice(start, end))
    const part =
      parts.length === 0 ? { ...lastPartFields, id } : { id: `${id}:${parts.length}`, copyText: '' }
    parts.unshift({ ...part, items, whole: turn, ...(start === 0 && stampAt !== undefined && { stampAt }) })
    end = start
  }
  return parts
}

/**
 * Splits finished work into one item for each line. The last item keeps the original id, so that an open sheet with the
 * steps stays open.
 */
function toLines(item: TurnItem, areCallsCollapsed: boolean): readonly TurnItem[] {
  if (item.type !== 'header' || item.live || item.entries.length === 0) return [item]
  return visibleWorkEntries(item, areCallsCollapsed).map((entry, index, { length }) => ({
    ...item,
    id: index === length - 1 ? item.id : `${item.id}:${entry.id}`,
    entries: [entry],
  }))
}

function mergeHeaders(lines: readonly TurnItem[]): TurnItem[] {
  const items: TurnItem[] = []
  for (const line of lines) {
    const last = items.at(-1)
    if (last?.type === 'header' && line.type === 'header') {
      items[items.length - 1] = { ...line, entries: [...last.entries, ...line.entries] }
    } else items.push(line)
  }
  return items
}
