// A night's work may be one turn of a thousand lines. Such a turn is drawn as several, around the reader like all others.
import type { Turn, TurnItem } from '@/tarn/conversation/types'
import { oncePer } from '@/tarn/once'
import { linesOfWork } from '../steps/collapsedToolCalls'

/** So many lines of work or other items share a part: about a screen. */
const PART = 12
/** A turn of long work may still show few lines, and then stays whole. */
const WHOLE = 5 * PART

interface TurnPart extends Turn {
  whole: Turn
}

/** What can be done with a turn is about all of it. */
export const wholeTurn = (turn: Turn | TurnPart): Turn => ('whole' in turn ? turn.whole : turn)

/** The last part keeps the turn's id, and what stands under the turn. */
export function inParts(turns: readonly Turn[], collapsed: boolean, ofTarnbot = false): readonly Turn[] {
  // No other turn is looked into: a long chat opens at its end.
  if (!turns.some(({ isLong }) => isLong)) return turns
  const partsIn = collapsed ? partsInRuns : partsInCalls
  return turns.flatMap(turn => (turn.isLong ? partsIn(ofTarnbot ? withoutSteps(turn) : turn) : turn))
}

/** A Tarnbot's steps aren't shown. All that it said between them is a reply, below its name. */
export const withoutSteps = oncePer((turn: Turn): Turn => {
  const { items, copyText } = turn
  const work = items.find(item => item.type === 'header')
  if (!work || work.live || work.entries.length === 0) return turn
  const { fileScope = {} } = items.find(item => item.type === 'text') ?? {}
  const said = items.flatMap((item): TurnItem | TurnItem[] => {
    if (item.type !== 'header') return item
    return item.entries.flatMap((entry): TurnItem[] => {
      // What only repeats the error that the turn failed with is no reply.
      if (entry.type !== 'prose' || !copyText.includes(entry.text)) return []
      return [{ type: 'text', id: entry.id, text: entry.text, fileScope }]
    })
  })
  const begin = items.findIndex(({ type }) => type === 'header' || type === 'text')
  const name = { ...work, entries: [] }
  return { ...turn, items: [...said.slice(0, begin), name, ...said.slice(begin)] }
})

const partsInRuns = oncePer((turn: Turn) => partsOf(turn, true))
const partsInCalls = oncePer((turn: Turn) => partsOf(turn, false))

function partsOf(turn: Turn, collapsed: boolean): readonly Turn[] {
  const lines = turn.items.flatMap(item => linesOf(item, collapsed))
  if (lines.length <= WHOLE) return [turn]
  const { id, stampAt, ...told } = turn
  const parts: TurnPart[] = []
  // Counted from the end: older lines that are loaded later leave the parts below as they are.
  for (let end = lines.length; end > 0; ) {
    const start = end < 2 * PART ? 0 : end - PART
    const items = joined(lines.slice(start, end))
    const part = parts.length === 0 ? { ...told, id } : { id: `${id}:${parts.length}`, copyText: '' }
    parts.unshift({ ...part, items, whole: turn, ...(start === 0 && stampAt !== undefined && { stampAt }) })
    end = start
  }
  return parts
}

/** Finished work as one item for each of its lines. The last one keeps its name: the steps may still be read there. */
function linesOf(item: TurnItem, collapsed: boolean): readonly TurnItem[] {
  if (item.type !== 'header' || item.live || item.entries.length === 0) return [item]
  return linesOfWork(item, collapsed).map((entry, at, { length }) => ({
    ...item,
    id: at === length - 1 ? item.id : `${item.id}:${entry.id}`,
    entries: [entry],
  }))
}

function joined(lines: readonly TurnItem[]): TurnItem[] {
  const items: TurnItem[] = []
  for (const line of lines) {
    const last = items.at(-1)
    if (last?.type === 'header' && line.type === 'header') {
      items[items.length - 1] = { ...line, entries: [...last.entries, ...line.entries] }
    } else items.push(line)
  }
  return items
}
