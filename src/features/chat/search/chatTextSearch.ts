// Finds text in the messages of a chat.
import { plainText } from '@/features/markdown/text/plainText'
import { normalizeForSearch } from '@/i18n/normalizeForSearch'
import type { DoneTurnHeaderItem, Turn, TurnItem } from '@/tarn/conversation/conversationTypes'
import { memoizePerObject } from '@/tarn/memoizePerObject'

/** One occurrence of the query. `start` and `end` are positions in the normalized text of the item. */
export interface InChatMatch {
  /** Index in the list of searched turns. */
  turnIndex: number
  turnId: string
  itemId: string
  start: number
  end: number
}

/** Returns the matches from oldest to newest. They never overlap. */
export function findInChatMatches(turns: readonly Turn[], query: string): InChatMatch[] {
  // Chinese keyboards insert wide spaces.
  const needle = normalizeForSearch(query.trim().replace(/\s/g, ' '))
  if (needle === '') return []
  return turns.flatMap((turn, turnIndex) => findMatchesInTurn(turn, turnIndex, needle))
}

interface CachedMatches {
  needle: string
  turnIndex: number
  matches: readonly InChatMatch[]
}

/**
 * Caches the matches of each turn. While an agent streams its reply, every update repeats the search, but only one turn
 * has changed.
 */
const matchCache = new WeakMap<Turn, CachedMatches>()

function findMatchesInTurn(turn: Turn, turnIndex: number, needle: string): readonly InChatMatch[] {
  const cached = matchCache.get(turn)
  if (cached?.needle === needle && cached.turnIndex === turnIndex) return cached.matches
  const matches = turn.items.flatMap(item =>
    findAllIndexes(needle, searchableText(item)).map(start => {
      return { turnIndex, turnId: turn.id, itemId: item.id, start, end: start + needle.length }
    }),
  )
  matchCache.set(turn, { needle, turnIndex, matches })
  return matches
}

export function findAllIndexes(needle: string, text: string): number[] {
  const indexes: number[] = []
  for (let at = text.indexOf(needle); at >= 0; at = text.indexOf(needle, at + needle.length)) indexes.push(at)
  return indexes
}

/** Memoized, because the search runs again for every character that the user types. */
const searchableText = memoizePerObject((item: TurnItem): string => {
  if (item.type === 'text') {
    // Don't parse Markdown that is still streaming, because it would have to be parsed again after every update.
    return normalizeForSearch(item.streaming ? item.text.replace(/\s/g, ' ') : plainText(item.text))
  }
  if (item.type === 'header' && !item.live) return proseText(item)
  return item.type === 'user' || item.type === 'notice'
    ? normalizeForSearch(item.text.replace(/\s/g, ' '))
    : ''
})

/**
 * Returns the text that the agent has written between its steps. This text is shown like a reply, so the search
 * includes it.
 */
function proseText({ entries }: DoneTurnHeaderItem): string {
  const texts = entries.flatMap(entry => (entry.type === 'prose' ? plainText(entry.text) : []))
  return normalizeForSearch(texts.join('\n'))
}
