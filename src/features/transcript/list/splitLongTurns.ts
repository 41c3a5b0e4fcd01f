// A night's work may be one turn of a thousand lines. Such a turn is drawn as several, around the reader like all others.
import type { Turn, TurnItem } from '@/tarn/conversation/types'
import { memoizePerObject } from '@/tarn/memoizePerObject'
import { visibleWorkEntries } from '../steps/collapsedToolCalls'

/** So many lines of work or other items share a part: about a screen. */
const LINES_PER_PART = 12
/** A turn of long work may still show few lines, and then stays whole. */
const MAX_UNSPLIT_LINES = 5 * LINES_PER_PART

interface TurnPart extends Turn {
  whole: Turn
}

/** What can be done with a turn is about all of it. */
export const findCompleteTurn = (turn: Turn | TurnPart): Turn => ('whole' in turn ? turn.whole : turn)

/** The last part keeps the turn's id, and what stands under the turn. */
export function splitLongTurns(
  turns: readonly Turn[],
  hasCollapsedCalls: boolean,
  isTarnbotChat = false,
): readonly Turn[] {
  // No other turn is looked into: a long chat opens at its end.
  if (!turns.some(({ isLong }) => isLong)) return turns
  const split = hasCollapsedCalls ? splitByRuns : splitByCalls
  return turns.flatMap(turn => (turn.isLong ? split(isTarnbotChat ? removeWorkSteps(turn) : turn) : turn))
}

/** A Tarnbot's steps aren't shown. All that it said between them is a reply, below its name. */
export const removeWorkSteps = memoizePerObject((turn: Turn): Turn => {
  const { items, copyText } = turn
  const header = items.find(item => item.type === 'header')
  if (!header || header.live || header.entries.length === 0) return turn
  const { fileScope = {} } = items.find(item => item.type === 'text') ?? {}
  const visibleItems = items.flatMap((item): TurnItem | TurnItem[] => {
    if (item.type !== 'header') return item
    return item.entries.flatMap((entry): TurnItem[] => {
      // What only repeats the error that the turn failed with is no reply.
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

const splitByRuns = memoizePerObject((turn: Turn) => splitTurn(turn, true))
const splitByCalls = memoizePerObject((turn: Turn) => splitTurn(turn, false))

function splitTurn(turn: Turn, hasCollapsedCalls: boolean): readonly Turn[] {
  const lines = turn.items.flatMap(item => toLines(item, hasCollapsedCalls))
  if (lines.length <= MAX_UNSPLIT_LINES) return [turn]
  const { id, stampAt, ...lastPartFields } = turn
  const parts: TurnPart[] = []
  // Counted from the end: older lines that are loaded later leave the parts below as they are.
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

/** Finished work as one item for each of its lines. The last one keeps its name: the steps may still be read there. */
function toLines(item: TurnItem, hasCollapsedCalls: boolean): readonly TurnItem[] {
  if (item.type !== 'header' || item.live || item.entries.length === 0) return [item]
  return visibleWorkEntries(item, hasCollapsedCalls).map((entry, index, { length }) => ({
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
