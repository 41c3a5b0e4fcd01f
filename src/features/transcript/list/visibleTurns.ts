// Leaves out the messages that the user deleted on this phone.
import type { Turn, TurnItem } from '@/tarn/conversation/types'

interface Left {
  hidden: ReadonlySet<string>
  turn: Turn | null
}

/** What was left of a turn stays the same object: another one would draw its row again. */
const left = new WeakMap<Turn, Left>()

export function withoutDeleted(turns: readonly Turn[], hidden: ReadonlySet<string>): readonly Turn[] {
  if (hidden.size === 0) return turns
  return turns.flatMap(turn => {
    const known = left.get(turn)
    if (known?.hidden === hidden) return known.turn ?? []
    const items = turn.items.flatMap(item => shownOf(item, hidden))
    const isWhole = items.length === turn.items.length && items.every((item, i) => item === turn.items[i])
    const rest = isWhole ? turn : items.length > 0 ? withItems(turn, items) : null
    left.set(turn, { hidden, turn: rest })
    return rest ?? []
  })
}

/** What was an answer when it was hidden may stand among the work by now. */
function shownOf(item: TurnItem, hidden: ReadonlySet<string>): TurnItem | [] {
  if (hidden.has(item.id) || hidden.has(sentWith(item))) return []
  if (item.type !== 'header' || !item.entries.some(({ id }) => hidden.has(id))) return item
  const entries = item.entries.filter(({ id }) => !hidden.has(id))
  return entries.length > 0 || item.live ? { ...item, entries } : []
}

/** What was said between the steps belongs to an answer, too. */
const saidIn = (items: readonly TurnItem[]) =>
  items.flatMap(item => {
    if (item.type === 'text') return item.text
    return item.type === 'header'
      ? item.entries.flatMap(each => (each.type === 'prose' ? each.text : []))
      : []
  })

/** Below an answer of which nothing is left, there is nothing to copy or to try again. */
function withItems(turn: Turn, items: TurnItem[]): Turn {
  const said = saidIn(items)
  if (said.length === saidIn(turn.items).length) return { ...turn, items }
  const footer = turn.footer && items.some(({ type }) => type === 'text')
  return { ...turn, items, copyText: said.join('\n\n'), footer }
}

/** The message with which the user sent these files: they are gone with it. */
const sentWith = (item: TurnItem) => (item.type === 'files' && item.own ? item.id.replace(/:files$/, '') : '')
