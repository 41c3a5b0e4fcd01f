// @vitest-environment happy-dom
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { HighlightedCode } from './HighlightedCode'
import {
  HighlightedText,
  InChatItemContext,
  SearchHighlightContext,
  splitSearchMatches,
} from './searchHighlight'

// Square brackets in the third column stand for matches. These never overlap, as each search
// resumes where the last match ended: in "aaaaa", "aa" is found at 0 and 2, which leaves one "a".
test.each([
  ['', 'a', ''],
  ['Foo food', ' foo ', '[Foo] [foo]d'],
  ['aaaaa', 'aa', '[aa][aa]a'],
  ['plain', ' ', 'plain'],
  ['the old\nlamp', 'old lamp', 'the [old\nlamp]'],
  ['It’s “on”', 'it\'s "on"', '[It’s “on”]'],
  ['🏮 İstanbul “灯塔”', '"灯塔"', '🏮 İstanbul [“灯塔”]'],
])('the matches in %j for the query %j are %j', (text, query, marked) => {
  const pieces = splitSearchMatches(text, query)
  // Joining all pieces also shows that no character is lost or changed, such as the line break
  // that a space matched.
  expect(pieces.map(piece => (piece.matched ? `[${piece.text}]` : piece.text)).join('')).toBe(marked)
})

test('in code, quotation marks match each other whatever their style', () => {
  const draw = (query: string) =>
    renderToStaticMarkup(
      <SearchHighlightContext value={{ query }}>
        <HighlightedCode text="say('on')" lines={null} />
      </SearchHighlightContext>,
    )
  expect(draw('‘ON’')).toContain('data-testid="in-chat-match"')
  // The bare id, without its closing quote, rules out the active variant too.
  expect(draw('‘off’')).not.toContain('in-chat-match')
})

test('matches in the message of the current search result are highlighted more strongly', () => {
  const draw = (itemId: string) =>
    renderToStaticMarkup(
      <SearchHighlightContext value={{ query: 'x', activeTurnId: 't', activeItemId: 'i' }}>
        <InChatItemContext value={{ turnId: 't', itemId }}>
          <HighlightedText text="a x b" />
        </InChatItemContext>
      </SearchHighlightContext>,
    )
  expect(draw('i')).toContain('data-testid="in-chat-match-active"')
  // The closing quote matters here: without it, the active id would pass as well, since it begins
  // the same.
  expect(draw('other')).toContain('data-testid="in-chat-match"')
  // Without a search context there are no pieces, so the text is drawn with no wrapper.
  expect(renderToStaticMarkup(<HighlightedText text="a x b" />)).toBe('a x b')
})
