/*
 * Covers how a turn with much work is cut into parts, which part keeps its id, time stamp and
 * footer, and how the steps are dropped in Tarnbot chats. The fixtures are finished turns, mostly
 * made of numbered prose lines. The headers of the resulting parts are flattened again, so that
 * missing, repeated or reordered entries show up in the comparison.
 */
import { expect, test } from 'vitest'
import type { Turn, TurnHeaderItem, TurnItem, WorkEntry } from '@/tarn/conversation/conversationTypes'
import { createLazyTurn } from '@/tarn/conversation/createLazyTurn'
import { findCompleteTurn, removeWorkSteps, splitLongTurns } from './splitLongTurns'

const prose = (at: number): WorkEntry => ({ type: 'prose', id: `p${at}`, text: `Line ${at}` })
const userItems: TurnItem[] = [
  { type: 'files', id: 'm:files', files: [], own: true },
  { type: 'user', id: 'm', text: 'Watch the lamp all night', at: 0 },
]
const replyItem: TurnItem = { type: 'text', id: 'r', text: 'It is morning', fileScope: {} }

/**
 * `live` must be false, because running work is left in one piece. `isLong` is set however few
 * entries there are, so the line count behind that flag is tested too. The user items and the
 * reply also count as lines: 1000 entries make 1003.
 */
function createLongTurn(entries: WorkEntry[]): Turn {
  const work: TurnHeaderItem = {
    type: 'header',
    id: 'h',
    live: false,
    durationMs: 0,
    startedAt: 0,
    model: '',
    harness: '',
    entries,
  }
  return {
    id: 'night',
    items: [...userItems, work, replyItem],
    copyText: 'It is morning',
    footer: true,
    stampAt: 1,
    isLong: true,
  }
}
const proseLines = (count: number) => Array.from({ length: count }, (_, at) => prose(at))
const entriesOf = (turns: readonly Turn[]) =>
  turns.flatMap(({ items }) => items.flatMap(item => (item.type === 'header' ? item.entries : [])))

test('a turn with a thousand lines is split into parts that contain everything exactly once', () => {
  const longTurn = createLongTurn(proseLines(1000))
  const before: Turn = { id: 'before', items: [replyItem], copyText: '' }
  const turns = splitLongTurns([before, longTurn], true)
  const parts = turns.slice(1)
  expect(turns[0]).toBe(before)
  expect(new Set(turns.map(({ id }) => id)).size).toBe(turns.length)
  // Parts of 12 lines are cut from the end until fewer than 24 remain, and those stay together. Of
  // 1003 lines, 19 are left for the first part: two user items and 17 entries.
  expect(Math.max(...parts.map(part => entriesOf([part]).length))).toBeLessThan(40)
  expect(entriesOf(parts)).toEqual(proseLines(1000))
  expect(parts.every(part => findCompleteTurn(part) === longTurn)).toBe(true)
  expect(parts[0]).toMatchObject({ stampAt: 1, items: [...userItems, { type: 'header' }] })
  expect(parts.at(-1)).toMatchObject({ id: 'night', footer: true, copyText: 'It is morning' })
  // Only the last line of the work keeps the header's id, and merged headers take the id of the
  // later one.
  expect(parts.at(-1)?.items[0]?.id).toBe('h')
  expect(parts.filter(part => part.footer || part.items.includes(replyItem))).toHaveLength(1)
  // The same objects must be returned again. Otherwise, each streamed word further down would render all parts again.
  expect(splitLongTurns([before, longTurn], true)[5]).toBe(turns[5])
})

test("loading older lines doesn't change the ids of the parts below", () => {
  const short = splitLongTurns([createLongTurn(proseLines(200))], true)
  const long = splitLongTurns([createLongTurn([...proseLines(1000), ...proseLines(200)])], true)
  // Parts are numbered from the end, so `night:1` holds the same lines in both. The topmost part
  // is left out: it takes the remaining 23 of 203 lines, while the longer turn has 12 under that
  // id.
  for (const part of short.slice(1)) {
    const same = long.find(({ id }) => id === part.id)
    expect(same && entriesOf([same])).toEqual(entriesOf([part]))
  }
})

test("each tool call counts as a line if the user doesn't want them collapsed", () => {
  const steps = Array.from({ length: 1000 }, (_, at) => ({ id: `s${at}`, label: '', action: 'run' as const }))
  const turn = createLongTurn([{ type: 'phase', id: 'run', kind: 'run', title: '', steps }])
  expect(splitLongTurns([turn], true)).toEqual([turn])
  expect(entriesOf(splitLongTurns([turn], false))).toHaveLength(1000)
  expect(splitLongTurns([turn], false).length).toBeGreaterThan(20)
})

test("an ordinary turn isn't split, and its content isn't read", () => {
  // Makes 43 lines with the other items, which is within the limit of 60 despite `isLong`.
  const few = createLongTurn(proseLines(40))
  expect(splitLongTurns([few], true)).toEqual([few])
  const unreadTurn = createLazyTurn({ id: 'unread' }, () => {
    throw new Error('It was looked into.')
  })
  // Without a long turn beside it, the list would be returned before single turns are considered.
  expect(splitLongTurns([unreadTurn, createLongTurn(proseLines(1000))], true)[0]).toBe(unreadTurn)
})

test('a Tarnbot’s long turn starts with its name, followed by all texts and none of the steps', () => {
  const step: WorkEntry = { type: 'phase', id: 'run', kind: 'run', title: 'Ran a command', steps: [] }
  const copyText = proseLines(300)
    .map(line => (line.type === 'prose' ? line.text : ''))
    .join('\n\n')
  const failure: WorkEntry = { type: 'prose', id: 'echo', text: 'API Error: 529' }
  // Only prose that occurs in `copyText` becomes a reply, so the phase and the error text both
  // disappear.
  const longTurn = { ...createLongTurn([...proseLines(300), step, failure]), copyText }
  const parts = splitLongTurns([longTurn], true, true)
  expect(parts.length).toBeGreaterThan(10)
  const items = parts.flatMap(part => removeWorkSteps(part).items)
  expect(items.map(({ id }) => id)).toEqual([
    'm:files',
    'm',
    'h',
    ...proseLines(300).map(({ id }) => id),
    'r',
  ])
  expect(entriesOf(parts)).toEqual([])
  const short = { ...createLongTurn([prose(1), step]), copyText }
  expect(splitLongTurns([short], true, true)).toHaveLength(1)
  expect(removeWorkSteps(short).items.map(({ id }) => id)).toEqual(['m:files', 'm', 'h', 'p1', 'r'])
  // The name also comes before an interim reply.
  const [files, message, work] = short.items
  // The empty header is inserted at the first header or text, here index 2, although the work
  // follows that reply.
  const turnWithTwoReplies = {
    ...short,
    items: [files!, message!, replyItem, work!, { ...replyItem, id: 'last' }],
  }
  expect(removeWorkSteps(turnWithTwoReplies).items.map(({ id }) => id)).toEqual([
    'm:files',
    'm',
    'h',
    'r',
    'p1',
    'last',
  ])
})
