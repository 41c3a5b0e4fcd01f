// Leaves out the messages that the user deleted on this phone.
import type { Turn, TurnItem } from '@/tarn/conversation/types'

interface VisibleTurn {
  hidden: ReadonlySet<string>
  turn: Turn | null
}

/** What was left of a turn stays the same object: another one would draw its row again. */
const visibleTurnCache = new WeakMap<Turn, VisibleTurn>()

export function removeDeletedMessages(turns: readonly Turn[], hidden: ReadonlySet<string>): readonly Turn[] {
  if (hidden.size === 0) return turns
  return turns.flatMap(turn => {
    const cached = visibleTurnCache.get(turn)
    if (cached?.hidden === hidden) return cached.turn ?? []
    const items = turn.items.flatMap(item => removeHidden(item, hidden))
    const isUnchanged = items.length === turn.items.length && items.every((item, i) => item === turn.items[i])
    const visibleTurn = isUnchanged ? turn : items.length > 0 ? replaceItems(turn, items) : null
    visibleTurnCache.set(turn, { hidden, turn: visibleTurn })
    return visibleTurn ?? []
  })
}

/** What was an answer when it was hidden may stand among the work by now. */
function removeHidden(item: TurnItem, hidden: ReadonlySet<string>): TurnItem | [] {
  if (hidden.has(item.id) || hidden.has(messageIdOfFiles(item))) return []
  if (item.type !== 'header' || !item.entries.some(({ id }) => hidden.has(id))) return item
  const entries = item.entries.filter(({ id }) => !hidden.has(id))
  return entries.length > 0 || item.live ? { ...item, entries } : []
}

/** What was said between the steps belongs to an answer, too. */
const agentTextsIn = (items: readonly TurnItem[]) =>
  items.flatMap(item => {
    if (item.type === 'text') return item.text
    return item.type === 'header'
      ? item.entries.flatMap(each => (each.type === 'prose' ? each.text : []))
      : []
  })

/** Below an answer of which nothing is left, there is nothing to copy or to try again. */
function replaceItems(turn: Turn, items: TurnItem[]): Turn {
  const agentTexts = agentTextsIn(items)
  if (agentTexts.length === agentTextsIn(turn.items).length) return { ...turn, items }
  const footer = turn.footer && items.some(({ type }) => type === 'text')
  return { ...turn, items, copyText: agentTexts.join('\n\n'), footer }
}

/** The message with which the user sent these files: they are gone with it. */
const messageIdOfFiles = (item: TurnItem) =>
  item.type === 'files' && item.own ? item.id.replace(/:files$/, '') : ''
