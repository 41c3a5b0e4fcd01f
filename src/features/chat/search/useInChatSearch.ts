// The search in an open chat: what is looked for, which occurrence it stands at, and the way from one to the next.
import { useEffect, useState } from 'react'
import type { SearchHighlight } from '@/features/markdown/search/searchHighlight'
import type { Turn } from '@/tarn/conversation/types'
import { useStableCallback } from '@/ui/useStableCallback'
import { findInChatMatches, type InChatMatch } from './findInChatMatches'
import type { InChatSearchBarProps } from './InChatSearchBar'
import { matchToOccurrence, type SearchOccurrence } from './occurrencePosition'

/** Room that a transcript leaves above its first turn for the bar. */
export const IN_CHAT_SEARCH_BAR_SPACE = 52

interface InChatSearchOptions {
  conversationId: string
  /** As the list shows them: places are counted in it. */
  turns: readonly Turn[]
  open: boolean
  scrollToOccurrence: (match: InChatMatch, occurrence: SearchOccurrence) => void
}

export interface InChatSearch {
  bar: Omit<InChatSearchBarProps, 'onClose'>
  /** For `SearchHighlightContext`. */
  highlight: SearchHighlight | null
}

interface SearchState {
  conversationId: string
  query: string
  matchIndex: number
  /** The first turn when that index was counted: older ones may have come before it. */
  firstTurnId?: string
  /** Rises with every step: one that leads back to the same place scrolls there too. */
  steps: number
}

export function useInChatSearch({
  conversationId,
  turns,
  open,
  scrollToOccurrence,
}: InChatSearchOptions): InChatSearch {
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
  // Who reads at an occurrence stays there when the turns before it have been loaded.
  const firstTurn = turns.findIndex(({ id }) => id === firstTurnId)
  const current = wrapIndex(
    matchIndex + matches.filter(({ turnIndex }) => turnIndex < firstTurn).length,
    count,
  )
  const match = matches[current]

  const scrollToMatch = useStableCallback(() => {
    if (match) scrollToOccurrence(match, matchToOccurrence(match, matches, query))
  })
  // Only for another occurrence, not for every word that an agent adds meanwhile: the user reads there.
  const scrollKey = match && JSON.stringify([match.turnId, match.itemId, query, steps])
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

/** Past the last comes the first, before the first the last. */
function wrapIndex(index: number, count: number): number {
  return count === 0 ? 0 : ((index % count) + count) % count
}
