/*
 * Checks the choice of the opening position and of the first turns with hand-built turns, without
 * rendering anything. The lengths of the texts matter, because they determine the estimated
 * heights that the expected indexes and ids are based on. The remembered scroll positions live in
 * a map shared by the whole module. Only the last test writes to it; the others pass the
 * remembered position as an argument.
 */
import { expect, test } from 'vitest'
import type { Turn, TurnItem } from '@/tarn/conversation/conversationTypes'
import {
  estimateTurnWeight,
  getRememberedScrollPosition,
  initialTurnRange,
  initialVisibleTurnStart,
  rememberSessionScroll,
  resolveOpenMode,
  tailSignature,
} from './initialTranscriptScroll'

const userMessage = (id: string, length = 10): TurnItem => ({
  type: 'user',
  id,
  text: 'a'.repeat(length),
  at: 0,
})
const reply = (text: string): TurnItem => ({ type: 'text', id: 'r', text, fileScope: {} })
const turn = (id: string, ...items: TurnItem[]): Turn => ({ id, items, copyText: '' })
/** Each turn weighs about a third of a screen. */
const createTurns = (count: number) =>
  Array.from({ length: count }, (_, i) => turn(`t${i}`, userMessage(`m${i}`), reply('a'.repeat(20))))

const idleOptions = { busy: false, agent: false }

test('the weight of a turn estimates the height of its content', () => {
  // 1000 characters would add 400 points, but the text of a user message adds at most 180.
  expect(estimateTurnWeight(turn('t', userMessage('m', 1000)))).toBe(120 + 64 + 180)
  const both = '```\ncode\n```\n|a|'
  // The text contains a code fence and a line that starts with `|`, so both surcharges apply: 120
  // + 48 + 9 + 160 + 140 = 477.
  expect(estimateTurnWeight(turn('t', reply(both)))).toBe(120 + 48 + Math.ceil(both.length / 1.8) + 160 + 140)
})

// A turn from `createTurns` weighs 120 + 68 + 60 = 248, so turns 19, 18 and 17 add up to 744 and
// pass the 720 of one screen. In the busy case, each reply weighs 668. Two would fill the screen,
// but the search goes on to the question at index 12, and the total of 5532 stays below the
// maximum of 7200.
test.each([
  ['one screen at the end of a long chat', createTurns(20), idleOptions, 17],
  ['all turns of a short chat', createTurns(2), idleOptions, 0],
  [
    'all turns since the message that is being answered',
    [
      ...createTurns(12),
      turn('asked', userMessage('m')),
      ...Array.from({ length: 8 }, (_, i) => turn(`r${i}`, reply('a'.repeat(900)))),
    ],
    { busy: true, agent: false },
    12,
  ],
])('rendered first: %s', (_, turns, circumstances, start) => {
  expect(initialVisibleTurnStart(turns, circumstances)).toBe(start)
})

const REMEMBERED_SCROLL = { short: false, following: false, turnOffset: { turnId: 't40', offset: 30 } }

test('a chat that was left in the middle opens there, without rendering everything up to its end', () => {
  const turns = createTurns(2000)
  const remembered = { ...REMEMBERED_SCROLL, tailSig: 'older' }
  expect(resolveOpenMode(remembered, turns, idleOptions)).toEqual({
    to: REMEMBERED_SCROLL.turnOffset,
    instantShort: false,
  })
  // The offset is added to the screen height: 720 + 30 = 750. Three turns cover only 744, so a
  // fourth one, `t43`, is needed.
  expect(initialTurnRange(turns, REMEMBERED_SCROLL.turnOffset, idleOptions)).toEqual({
    from: 't40',
    to: 't43',
  })
  expect(resolveOpenMode(remembered, turns, { busy: true, agent: false }).to).toBe('end')
  expect(resolveOpenMode({ ...remembered, following: true }, turns, idleOptions).to).toBe('end')
  // `t40` doesn't exist among three turns, so the remembered position is dropped.
  expect(resolveOpenMode(remembered, createTurns(3), idleOptions).to).toBe('end')
})

test('a chat that fits on the screen appears instantly if nothing was added', () => {
  const turns = createTurns(2)
  const remembered = { short: true, following: true, turnOffset: null, tailSig: tailSignature(turns) }
  expect(resolveOpenMode(remembered, turns, idleOptions)).toEqual({ to: 'top', instantShort: true })
  // One more character is enough: the signature changes from `2:t1:2:30` to `2:t1:2:31`, although
  // the turn count, last id and item count are the same.
  const longer = [turns[0]!, turn('t1', userMessage('m1'), reply('a'.repeat(21)))]
  expect(resolveOpenMode(remembered, longer, idleOptions)).toEqual({ to: 'end', instantShort: false })
})

test('a chat with only agent messages opens at the top, except for Tarnbot chats', () => {
  const turns = [turn('a', reply('Hi')), turn('b', reply('There'))]
  expect(resolveOpenMode(undefined, turns, idleOptions).to).toBe('top')
  expect(resolveOpenMode(undefined, turns, { busy: false, agent: true }).to).toBe('end')
})

test('the scroll positions of the last 32 chats are remembered', () => {
  const remembered = { ...REMEMBERED_SCROLL, tailSig: '' }
  for (let i = 0; i < 32; i++) rememberSessionScroll(`s${i}`, remembered)
  // Saving `s0` again moves it to the end of the map's insertion order, which leaves `s1` as the
  // oldest entry. The next new chat exceeds the limit of 32 and evicts `s1`.
  rememberSessionScroll('s0', remembered)
  rememberSessionScroll('another', remembered)
  expect(getRememberedScrollPosition('s0')).toBe(remembered)
  expect(getRememberedScrollPosition('s1')).toBeUndefined()
})
