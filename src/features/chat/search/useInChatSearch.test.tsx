// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import type { Turn, TurnItem } from '@/tarn/conversation/conversationTypes'
import { findInChatMatches } from './chatTextSearch'
import { type InChatSearchControls, useInChatSearch } from './useInChatSearch'

;(globalThis as { IS_REACT_ACT_ENVIRONMENT?: boolean }).IS_REACT_ACT_ENVIRONMENT = true

/**
 * The ids are built from the text, so equal replies in two turns share an item id, and only the
 * turn id tells them apart.
 */
const userMessage = (text: string): TurnItem => ({ type: 'user', id: `asked:${text}`, text, at: 0 })
const reply = (text: string): TurnItem => ({ type: 'text', id: `reply:${text}`, text, fileScope: {} })
/**
 * Must not be live: the search reads the prose entries of a finished header and treats a live one
 * as empty.
 */
const workHeader = (text: string): TurnItem => ({
  type: 'header',
  id: 'work',
  live: false,
  durationMs: 0,
  startedAt: 0,
  model: '',
  harness: '',
  entries: [{ type: 'prose', id: 'prose', text }],
})
const turn = (id: string, ...items: TurnItem[]): Turn => ({ id, items, copyText: '' })

// Each expected string holds the turn index, the item id and the start in the normalized text.
// Markdown marks don't count, so "on the way" starts at 4 in "Hm, on the way it's". In "aaaaa",
// "aa" is found at 0 and 2 but not at 1, because the search continues after the end of each match.
test.each([
  [' ', []],
  ['FOO', ['0 asked:a foo 2', '0 reply:**Foo**\n\nbar 0', '1 note 4']],
  ['foo bar', ['0 reply:**Foo**\n\nbar 0']],
  ['aa', ['2 asked:aaaaa 0', '2 asked:aaaaa 2']],
  ['it’s', ['2 work 15']],
  ['secret', []],
  ['on the way', ['2 work 4']],
])('finds %j at %j', (query, places) => {
  const turns = [
    turn('0', userMessage('a foo'), reply('**Foo**\n\nbar')),
    turn('1', { type: 'notice', id: 'note', text: 'Oh, foo', error: true }),
    turn(
      '2',
      userMessage('aaaaa'),
      { type: 'secret', id: 's', label: 'secret' },
      workHeader("*Hm,* on the way it's"),
    ),
  ]
  const matches = findInChatMatches(turns, query)
  expect(matches.map(({ turnIndex, itemId, start }) => `${turnIndex} ${itemId} ${start}`)).toEqual(places)
})

test.each([
  ['a line break', 'the old\nlamp', 'old lamp'],
  ['a wide space', '旧的　灯塔', '的　灯'],
])("finds two words on both sides of %s in the user's message and in replies", (_, text, query) => {
  // A reply that is still streaming skips the Markdown parser, so its whitespace is replaced on a
  // separate path.
  const streamedReply: TurnItem = { type: 'text', id: 'streamed', text, fileScope: {}, streaming: true }
  const matches = findInChatMatches([turn('t', userMessage(text), reply(text), streamedReply)], query)
  const start = text.indexOf(query[0]!)
  expect(matches.map(match => match.start)).toEqual([start, start, start])
})

const show = vi.fn()
/**
 * Replaced on every render. Read it again after each act, because older callbacks still use the
 * state of their own render.
 */
let search: InChatSearchControls

interface ChatProps {
  turns: Turn[]
  id?: string
  open?: boolean
}

function Chat({ turns, id: conversationId = 'chat', open = true }: ChatProps) {
  search = useInChatSearch({ conversationId, turns, open, scrollToOccurrence: show })
  return null
}

test("scrolls to each match once, and doesn't scroll while an agent adds text", () => {
  const host = createRoot(document.createElement('div'))
  const draw = (props: ChatProps) => act(() => host.render(<Chat {...props} />))
  const searchBarState = () => [search.bar.query, search.bar.matchIndex, search.bar.matchCount]
  const turns = [turn('0', userMessage('a')), turn('1', userMessage('b')), turn('2', reply('a'))]

  draw({ turns })
  act(() => search.bar.onChangeQuery('a'))
  // Going back from index 0 wraps around to the last of the two matches.
  act(() => search.bar.onPrev())
  expect(searchBarState()).toEqual(['a', 1, 2])
  expect(search.highlight).toEqual({ query: 'a', activeTurnId: '2', activeItemId: 'reply:a' })
  draw({ turns: [...turns, turn('3', reply('bcd'))] })
  act(() => search.bar.onNext())
  expect(show.mock.calls.map(([match]) => match.turnIndex)).toEqual([0, 2, 0])
  // The older turn adds two matches before the current one, so the index moves from 0 to 2 while
  // the match stays the same. The scroll key holds only the query and the step count, so nothing
  // scrolls.
  draw({ turns: [turn('older', userMessage('aa')), ...turns] })
  expect(searchBarState()).toEqual(['a', 2, 4])
  expect(show).toHaveBeenCalledTimes(3)

  draw({ turns, id: 'another' })
  expect(searchBarState()).toEqual(['', 0, 0])
  // Closing resets only a search that has a query, so one is entered first.
  act(() => search.bar.onChangeQuery('b'))
  draw({ turns, id: 'another', open: false })
  draw({ turns, id: 'another' })
  expect([...searchBarState(), search.highlight]).toEqual(['', 0, 0, null])
})

test("doesn't scroll to the oldest match when the last one moves into the agent's work log", () => {
  const host = createRoot(document.createElement('div'))
  const draw = (turns: Turn[]) => act(() => host.render(<Chat turns={turns} />))
  const turns = [turn('0', userMessage('a')), turn('1', reply('a'))]
  draw([...turns, turn('2', reply('a'))])
  act(() => search.bar.onChangeQuery('a'))
  act(() => search.bar.onPrev())
  expect(search.bar.matchIndex).toBe(2)
  show.mockClear()
  // The stored index is still 2, but only two matches remain, so it is clamped to 1.
  draw(turns)
  expect([search.bar.matchIndex, search.bar.matchCount]).toEqual([1, 2])
  expect(show).not.toHaveBeenCalled()
})
