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
    const items = turn.items.filter(item => !hidden.has(item.id) && !hidden.has(sentWith(item)))
    const rest = items.length === turn.items.length ? turn : items.length > 0 ? withItems(turn, items) : null
    left.set(turn, { hidden, turn: rest })
    return rest ?? []
  })
}

const repliesIn = (items: readonly TurnItem[]) =>
  items.flatMap(item => (item.type === 'text' ? item.text : []))

/** Below an answer of which nothing is left, there is nothing to copy or to try again. */
function withItems(turn: Turn, items: TurnItem[]): Turn {
  const replies = repliesIn(items)
  // What was said between the steps belongs to an answer, too.
  if (replies.length === repliesIn(turn.items).length) return { ...turn, items }
  return { ...turn, items, copyText: replies.join('\n\n'), footer: turn.footer && replies.length > 0 }
}

/** The message with which the user sent these files: they are gone with it. */
const sentWith = (item: TurnItem) => (item.type === 'files' && item.own ? item.id.replace(/:files$/, '') : '')
