// Leaves out the messages that the user deleted on this phone.
import type { Turn } from '@/tarn/conversation/types'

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
    const items = turn.items.filter(({ id }) => !hidden.has(id))
    const rest = items.length === turn.items.length ? turn : items.length > 0 ? { ...turn, items } : null
    left.set(turn, { hidden, turn: rest })
    return rest ?? []
  })
}
