// The state of the search in an open chat: the query, the current match, and the steps to the next and the previous
// match.
import { useEffect, useState } from 'react'
import type { SearchQueryAndCurrentMatch } from '@/features/markdown/search/searchHighlight'
import type { Turn } from '@/tarn/conversation/conversationTypes'
import { useStableCallback } from '@/ui/useStableCallback'
import { findInChatMatches, type InChatMatch } from './chatTextSearch'
import type { InChatSearchBarProps } from './InChatSearchBar'
import { matchToOccurrence, type SearchOccurrence } from './searchOccurrencePosition'

/** Space for the search bar above the first turn of the transcript. */
export const IN_CHAT_SEARCH_TOP_PADDING = 52

interface InChatSearchOptions {
  conversationId: string
  /** Must be the turns that the list shows, because matches refer to their indexes. */
  turns: readonly Turn[]
  open: boolean
  scrollToOccurrence: (match: InChatMatch, occurrence: SearchOccurrence) => void
}

export interface InChatSearchControls {
  bar: Omit<InChatSearchBarProps, 'onClose'>
  /** For `SearchHighlightContext`. */
  highlight: SearchQueryAndCurrentMatch | null
}

interface SearchState {
  conversationId: string
  query: string
  matchIndex: number
  /** The first turn that was loaded when `matchIndex` was set. Older turns may have been loaded since. */
  firstTurnId?: string
  /**
   * Increases whenever the user goes to the next or previous match. The chat then scrolls again, even if there is only
   * one match.
   */
  steps: number
}

export function useInChatSearch({
  conversationId,
  turns,
  open,
  scrollToOccurrence,
}: InChatSearchOptions): InChatSearchControls {
  const [lastSearch, setSearch] = useState<SearchState>({
    conversationId,
    query: '',
    matchIndex: 0,
    steps: 0,
  })
  const isObsolete = lastSearch.query !== '' && (!open || lastSearch.conversationId !== conversationId)
  const search = isObsolete ? { conversationId, query: '', matchIndex: 0, steps: 0 } : lastSearch
  if (isObsolete) setSearch(search)

  const { query, matchIndex, firstTurnId, steps } = search
  const matches = open ? findInChatMatches(turns, query) : []
  const count = matches.length
  // Older turns may have been loaded since `matchIndex` was set. Add the number of their matches, so that the current
  // match stays the same. Matches can also disappear while an agent works.
  const firstTurn = turns.findIndex(({ id }) => id === firstTurnId)
  const olderCount = matches.filter(({ turnIndex }) => turnIndex < firstTurn).length
  const current = Math.max(0, Math.min(matchIndex + olderCount, count - 1))
  const match = matches[current]

  const scrollToMatch = useStableCallback(() => {
    if (match) scrollToOccurrence(match, matchToOccurrence(match, matches, query))
  })
  // Scroll only when the user searches or steps, not when an agent changes the chat. The user may be reading.
  const scrollKey = match && JSON.stringify([query, steps])
  useEffect(() => {
    if (scrollKey) scrollToMatch()
  }, [scrollKey, scrollToMatch])

  const updateSearch = (next: Pick<SearchState, 'query' | 'matchIndex' | 'steps'>) =>
    setSearch({ conversationId, firstTurnId: turns[0]?.id, ...next })
  const step = (by: number) =>
    updateSearch({ query, matchIndex: wrapIndex(current + by, count), steps: steps + 1 })
  return {
    bar: {
      query,
      matchIndex: current,
      matchCount: count,
      onChangeQuery: text => updateSearch({ query: text, matchIndex: 0, steps }),
      onNext: () => step(1),
      onPrev: () => step(-1),
    },
    highlight:
      open && query.trim() !== ''
        ? { query, ...(match && { activeTurnId: match.turnId, activeItemId: match.itemId }) }
        : null,
  }
}

/** Wraps around: after the last match comes the first one, and before the first one the last. */
function wrapIndex(index: number, count: number): number {
  return count === 0 ? 0 : ((index % count) + count) % count
}
