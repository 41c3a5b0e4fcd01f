/*
 * Checks how `applyFrames` merges frames into a list of turns, and when it gives up and returns
 * null. The tests share `currentTurns`, so no edit may change its objects in place. Where `toBe`
 * is used, the identity of the object matters and not just its content.
 */
import { describe, expect, test } from 'vitest'
import type { Turn } from '../conversation/conversationTypes'
import { applyFrames, type WatchFrame } from './conversationUpdateFrames'
import type { PathEdit } from './jsonPathEdits'

const turn = (id: string, text = 'Hello'): Turn => ({
  id,
  items: [{ type: 'text', id: `${id}-text`, text, fileScope: {} }],
  copyText: text,
})
const currentTurns = [turn('a'), turn('b')]
/**
 * `applyFrames` compares orders by reference, so passing this same array again can skip the lookup
 * by id.
 */
const order = ['a', 'b']

describe('returns the same list if nothing has changed', () => {
  // The clone has equal content but new objects, so only a deep comparison can keep the old turns.
  test.each<[string, WatchFrame[]]>([
    ['no frames', []],
    ['frames without turns', [{ older: true }]],
    ['the same turns again', [{ order, turns: structuredClone(currentTurns) }]],
  ])('%s', (_, frames) => {
    expect(applyFrames(currentTurns, frames)?.turns).toBe(currentTurns)
  })
})

test('adds, changes and removes turns, and keeps all other objects', () => {
  // `a` is dropped because the order lacks it, `b` is found by id at its new index, and `c` comes
  // from the frame.
  const applied = applyFrames(currentTurns, [{ order: ['b', 'c'], turns: [turn('c')] }])
  expect(applied?.turns).toEqual([turn('b'), turn('c')])
  expect(applied?.turns[0]).toBe(currentTurns[1])
})

test('returns the last value of each field, but all questions', () => {
  const question = { requestId: 'q', questions: [] }
  // Later frames don't mention `usageLimit`, so its null from the first frame remains in the
  // result.
  const frames: WatchFrame[] = [
    { busy: true, question, usageLimit: null },
    { busy: false },
    { question: null },
  ]
  expect(applyFrames(currentTurns, frames)).toEqual({
    turns: currentTurns,
    busy: false,
    usageLimit: null,
    questions: [question, null],
  })
})

test('an error remains until a frame without an error arrives', () => {
  const change: WatchFrame = { order: ['a'] }
  // The frame with the error is skipped as a whole, so its `busy` is missing from the result,
  // while the earlier change stays applied.
  expect(applyFrames(currentTurns, [change, { error: 'Lost', busy: true }])).toEqual({
    turns: [currentTurns[0]],
    questions: [],
    error: 'Lost',
  })
  expect(applyFrames(currentTurns, [{ error: 'Lost' }, change])).not.toHaveProperty('error')
})

describe('a patched turn', () => {
  const patched = (...edits: PathEdit[]) =>
    applyFrames(currentTurns, [{ order, patches: [{ id: 'a', edits }] }])?.turns[0] ?? null

  test('changes only along the path of the edit', () => {
    // Edits run in sequence, each on the result of the one before. `from` has to equal the current
    // length, 5 for "Hello", and index 1 is just past the only item, so it adds one.
    const after = patched(
      { path: ['items', 0, 'text'], append: '!', from: 5 },
      { path: ['items', 1], value: { type: 'notice', id: 'n', text: 'Done' } },
      { path: ['footer'], value: true },
    )
    expect(after).toMatchObject({ footer: true, items: [{ text: 'Hello!' }, { id: 'n' }] })
    expect(currentTurns[0]).toEqual(turn('a'))
    expect(patched({ path: ['items', 0], remove: true })?.items).toEqual([])
    expect(patched({ path: ['copyText'], remove: true })).not.toHaveProperty('copyText')
  })

  // One rejected edit makes the whole result null, which tells the caller to start over. The edit
  // of `id` is caught at the end, when the patched turn is compared with the id in the patch.
  test.each<[string, PathEdit]>([
    ['a text of another length', { path: ['items', 0, 'text'], append: '!', from: 4 }],
    ['no text at all', { path: ['items'], append: '!', from: 1 }],
    ['an index after the end', { path: ['items', 2], value: {} }],
    ['a new index without a value', { path: ['items', 1] }],
    ['a field name in a list', { path: ['items', 'length'], value: 0 }],
    ['an index in a record', { path: [0], value: 0 }],
    ['an inherited field', { path: ['constructor', 'name'], value: 'x' }],
    ['another id', { path: ['id'], value: 'z' }],
  ])('is rejected because of %s', (_, edit) => {
    expect(patched(edit)).toBeNull()
  })
})

test('rejects frames about unknown turns', () => {
  // An id in the order without a turn leaves a gap, which makes the list incomplete. A patch for
  // an id outside the order fails even without edits.
  expect(applyFrames(currentTurns, [{ order: ['a', 'z'] }])).toBeNull()
  expect(applyFrames(currentTurns, [{ order, patches: [{ id: 'z', edits: [] }] }])).toBeNull()
})
