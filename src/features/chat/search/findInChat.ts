// Finds a text in what was said in a chat.
import { plainText } from '@/features/markdown/text/plainText'
import { asSearched } from '@/i18n/asSearched'
import type { DoneHeaderItem, Turn, TurnItem } from '@/tarn/conversation/types'
import { oncePer } from '@/tarn/once'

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
  const needle = asSearched(query.trim())
  if (needle === '') return []
  return turns.flatMap((turn, turnIndex) => matchesIn(turn, turnIndex, needle))
}

interface Searched {
  needle: string
  turnIndex: number
  matches: readonly InChatMatch[]
}

/** While an agent streams, the whole chat is searched again with every word: only its turn has changed. */
const searched = new WeakMap<Turn, Searched>()

function matchesIn(turn: Turn, turnIndex: number, needle: string): readonly InChatMatch[] {
  const known = searched.get(turn)
  if (known?.needle === needle && known.turnIndex === turnIndex) return known.matches
  const matches = turn.items.flatMap(item =>
    placesOf(needle, searchedText(item)).map(start => {
      return { turnIndex, turnId: turn.id, itemId: item.id, start, end: start + needle.length }
    }),
  )
  searched.set(turn, { needle, turnIndex, matches })
  return matches
}

export function placesOf(needle: string, text: string): number[] {
  const places: number[] = []
  for (let at = text.indexOf(needle); at >= 0; at = text.indexOf(needle, at + needle.length)) places.push(at)
  return places
}

/** Kept for each item, for the next letter of the query. */
const searchedText = oncePer((item: TurnItem): string => {
  if (item.type === 'text') {
    // To read all of its markdown anew for each word would hold up the next one.
    return asSearched(item.streaming ? item.text : plainText(item.text))
  }
  if (item.type === 'header' && !item.live) return saidAtWork(item)
  return item.type === 'user' || item.type === 'notice' ? asSearched(item.text) : ''
})

/** What the agent said between its steps stands in the chat like a reply. */
function saidAtWork({ entries }: DoneHeaderItem): string {
  const said = entries.flatMap(entry => (entry.type === 'prose' ? plainText(entry.text) : []))
  return asSearched(said.join('\n'))
}
