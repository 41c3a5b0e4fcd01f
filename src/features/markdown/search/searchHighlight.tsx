// Highlights the matches of the search within a chat.
import { createContext, type ReactNode, use } from 'react'
import type { StyleProp, TextStyle } from 'react-native'
import { normalizeForSearch } from '@/i18n/normalizeForSearch'
import { renderTextInChunks } from '@/ui/text/renderTextInChunks'
import { Text } from '@/ui/text/Text'
import { themedStyles, weights, withAlpha } from '@/ui/theme/theme'

export interface SearchQueryAndCurrentMatch {
  /** As the user typed it. */
  query: string
  /** Turn and item id of the message with the current match. Both are absent if there is no match. */
  activeTurnId?: string
  activeItemId?: string
}

/** Null while the user isn't searching. */
export const SearchHighlightContext = createContext<SearchQueryAndCurrentMatch | null>(null)

/** The message that is being rendered. */
export const InChatItemContext = createContext<{ turnId: string; itemId: string } | null>(null)

/** Whether the current match is in the message that is being rendered. */
export function useIsCurrentSearchResult(): boolean {
  const search = use(SearchHighlightContext)
  const item = use(InChatItemContext)
  return item !== null && item.turnId === search?.activeTurnId && item.itemId === search.activeItemId
}

interface SearchPiece {
  text: string
  matched: boolean
}

/** Splits the text into matches of the query and the text between them. A space in the query also matches a line break. */
export function splitSearchMatches(text: string, query: string): SearchPiece[] {
  if (text === '') return []
  const needle = normalizeForSearch(query.trim().replace(/\s/g, ' '))
  if (needle === '') return [{ text, matched: false }]
  const searched = normalizeForSearch(text.replace(/\s/g, ' '))
  const pieces: SearchPiece[] = []
  let end = 0
  for (let at = searched.indexOf(needle); at >= 0; at = searched.indexOf(needle, end)) {
    if (at > end) pieces.push({ text: text.slice(end, at), matched: false })
    end = at + needle.length
    pieces.push({ text: text.slice(at, end), matched: true })
  }
  if (end < text.length) pieces.push({ text: text.slice(end), matched: false })
  return pieces
}

interface HighlightedTextProps {
  text: string
  matchStyle?: StyleProp<TextStyle>
  activeStyle?: StyleProp<TextStyle>
}

export function HighlightedText({ text, ...matchStyles }: HighlightedTextProps) {
  const search = use(SearchHighlightContext)
  const pieces = search ? splitSearchMatches(text, search.query) : []
  if (!pieces.some(piece => piece.matched)) return renderTextInChunks(text)
  return pieces.map((piece, i) =>
    piece.matched ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: pieces have no id
      <HighlightedSearchMatch key={i} {...matchStyles}>
        {piece.text}
      </HighlightedSearchMatch>
    ) : (
      renderTextInChunks(piece.text)
    ),
  )
}

interface HighlightedSearchMatchProps extends Omit<HighlightedTextProps, 'text'> {
  children: ReactNode
}

export function HighlightedSearchMatch({ children, matchStyle, activeStyle }: HighlightedSearchMatchProps) {
  const styles = useStyles()
  const active = useIsCurrentSearchResult()
  return (
    <Text
      testID={active ? 'in-chat-match-active' : 'in-chat-match'}
      style={[styles.match, matchStyle, active && [styles.active, activeStyle]]}
    >
      {children}
    </Text>
  )
}

const useStyles = themedStyles(({ warning, accent, ink }) => ({
  match: { backgroundColor: withAlpha(warning, 0.28), color: ink, borderRadius: 3 },
  active: { backgroundColor: withAlpha(accent, 0.32), fontWeight: weights.medium },
}))
