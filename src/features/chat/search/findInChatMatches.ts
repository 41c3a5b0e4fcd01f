// Finds a text in what was said in a chat.
import { plainText } from '@/features/markdown/text/plainText'
import { normalizeForSearch } from '@/i18n/normalizeForSearch'
import type { DoneTurnHeaderItem, Turn, TurnItem } from '@/tarn/conversation/types'
import { memoizePerObject } from '@/tarn/memoizePerObject'

/** One occurrence. The places are those in the text as it is searched. */
export interface InChatMatch {
  /** Among the turns that were searched. */
  turnIndex: number
  turnId: string
  itemId: string
  start: number
  end: number
}

/** Oldest first; occurrences never overlap. */
export function findInChatMatches(turns: readonly Turn[], query: string): InChatMatch[] {
  const needle = normalizeForSearch(query.trim())
  if (needle === '') return []
  return turns.flatMap((turn, turnIndex) => findMatchesInTurn(turn, turnIndex, needle))
}

interface CachedMatches {
  needle: string
  turnIndex: number
  matches: readonly InChatMatch[]
}

/** While an agent streams, the whole chat is searched again with every word: only its turn has changed. */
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

/** Kept for each item, for the next letter of the query. */
const searchableText = memoizePerObject((item: TurnItem): string => {
  if (item.type === 'text') {
    // To read all of its markdown anew for each word would hold up the next one.
    return normalizeForSearch(item.streaming ? item.text : plainText(item.text))
  }
  if (item.type === 'header' && !item.live) return proseText(item)
  return item.type === 'user' || item.type === 'notice' ? normalizeForSearch(item.text) : ''
})

/** What the agent said between its steps stands in the chat like a reply. */
function proseText({ entries }: DoneTurnHeaderItem): string {
  const texts = entries.flatMap(entry => (entry.type === 'prose' ? plainText(entry.text) : []))
  return normalizeForSearch(texts.join('\n'))
}
