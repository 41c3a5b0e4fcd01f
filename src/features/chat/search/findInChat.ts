// Finds a text in what was said in a chat.
import { plainText } from '@/features/markdown/text/plainText'
import type { Turn, TurnItem } from '@/tarn/conversation/types'
import { oncePer } from '@/tarn/once'

/** One occurrence. The places are those in the searched text, in lower case. */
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
  const needle = query.trim().toLowerCase()
  if (needle === '') return []
  return turns.flatMap(({ id: turnId, items }, turnIndex) =>
    items.flatMap(item =>
      placesOf(needle, searchedText(item)).map(start => {
        return { turnIndex, turnId, itemId: item.id, start, end: start + needle.length }
      }),
    ),
  )
}

function placesOf(needle: string, text: string): number[] {
  const places: number[] = []
  for (let at = text.indexOf(needle); at >= 0; at = text.indexOf(needle, at + needle.length)) places.push(at)
  return places
}

/** Kept for each item: while an agent streams, the whole chat is searched again with every word. */
const searchedText = oncePer((item: TurnItem): string => {
  if (item.type === 'text') return plainText(item.text).toLowerCase()
  return item.type === 'user' || item.type === 'notice' ? item.text.toLowerCase() : ''
})
