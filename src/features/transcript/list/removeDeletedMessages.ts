// Removes the messages that the user has hidden on this phone.
import type { Turn, TurnItem } from '@/tarn/conversation/conversationTypes'

interface VisibleTurn {
  hidden: ReadonlySet<string>
  /** Time stamp of the hidden turns directly before this one, if any. */
  earlierStamp: number | undefined
  turn: Turn | null
}

/** Cached, so that an unchanged turn stays the same object. Otherwise, its row would render again. */
const visibleTurnCache = new WeakMap<Turn, VisibleTurn>()

export function removeDeletedMessages(turns: readonly Turn[], hidden: ReadonlySet<string>): readonly Turn[] {
  if (hidden.size === 0) return turns
  let earlierStamp: number | undefined
  return turns.flatMap(turn => {
    const visibleTurn = toVisibleTurn(turn, hidden, earlierStamp)
    earlierStamp = visibleTurn ? undefined : (turn.stampAt ?? earlierStamp)
    return visibleTurn ?? []
  })
}

/** Returns null if everything in the turn is hidden. The next visible turn then shows its time stamp. */
function toVisibleTurn(
  turn: Turn,
  hidden: ReadonlySet<string>,
  earlierStamp: number | undefined,
): Turn | null {
  const cached = visibleTurnCache.get(turn)
  if (cached?.hidden === hidden && cached.earlierStamp === earlierStamp) return cached.turn
  const items = removeHiddenItems(turn.items, hidden)
  const isUnchanged = items.length === turn.items.length && items.every((item, i) => item === turn.items[i])
  const remainingTurn = isUnchanged ? turn : items.length > 0 ? replaceItems(turn, items) : null
  const visibleTurn =
    remainingTurn && earlierStamp !== undefined && remainingTurn.stampAt === undefined
      ? { ...remainingTurn, stampAt: earlierStamp }
      : remainingTurn
  visibleTurnCache.set(turn, { hidden, earlierStamp, turn: visibleTurn })
  return visibleTurn
}

function removeHiddenItems(items: readonly TurnItem[], hidden: ReadonlySet<string>): TurnItem[] {
  const visibleItems = items.flatMap(item => removeHidden(item, hidden))
  // The files below the last reply may belong to earlier replies, too. Keep them while one of these is visible.
  if (visibleItems.some(({ type }) => type === 'text')) return visibleItems
  return visibleItems.filter(item => !hidden.has(messageIdOfFiles(item)))
}

/**
 * Also removes hidden texts from the agent's steps (`entries`). A text may have been a reply when the user hid it, and
 * have become a step later.
 */
function removeHidden(item: TurnItem, hidden: ReadonlySet<string>): TurnItem | [] {
  const isOwnFiles = item.type === 'files' && item.own
  if (hidden.has(item.id) || (isOwnFiles && hidden.has(messageIdOfFiles(item)))) return []
  if (item.type !== 'header' || !item.entries.some(({ id }) => hidden.has(id))) return item
  const entries = item.entries.filter(({ id }) => !hidden.has(id))
  return entries.length > 0 || item.live ? { ...item, entries } : []
}

/** Includes the texts between the agent's steps, because they are part of the reply. */
const agentTextsIn = (items: readonly TurnItem[]) =>
  items.flatMap(item => {
    if (item.type === 'text') return item.text
    return item.type === 'header'
      ? item.entries.flatMap(each => (each.type === 'prose' ? each.text : []))
      : []
  })

/**
 * Returns a copy of the turn with these items. Without any reply, the copy has no footer, because there is nothing to
 * copy or retry.
 */
function replaceItems(turn: Turn, items: TurnItem[]): Turn {
  const agentTexts = agentTextsIn(items)
  if (agentTexts.length === agentTextsIn(turn.items).length) return { ...turn, items }
  const footer = turn.footer && items.some(({ type }) => type === 'text')
  return { ...turn, items, copyText: agentTexts.join('\n\n'), footer }
}

/** Returns the id of the message or reply that these files are shown with. Empty for other items. */
const messageIdOfFiles = (item: TurnItem) => (item.type === 'files' ? item.id.replace(/:files$/, '') : '')
