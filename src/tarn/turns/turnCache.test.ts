/*
 * Runs the turn cache against a store held in memory that can be made to fail or fill up. Tests
 * write turns through one cache object and then read through a fresh one on the same store, which
 * separates what was stored from what was merely in memory. The count of writes shows when the
 * cache skipped the store. Each test gets an empty store, so limits and failures set in one don't
 * reach the next. The last test covers the building of turns from plain messages.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import type { Turn } from '../conversation/conversationTypes'
import type { KeyValueStore } from '../storageInterfaces'
import { TurnCache, turnsFromMessages } from './turnCache'

const DESKTOP = 'http://desk:1'
const turn = (id: string): Turn => ({ id, items: [], copyText: id })

/**
 * Both ways of failing throw before anything changes, so after a failed write the old text is
 * still there, as the cache expects when it makes room and tries again.
 */
class MemoryStore implements KeyValueStore {
  readonly texts = new Map<string, string>()
  writes = 0
  fails = false
  maxLength = Number.POSITIVE_INFINITY
  get = (key: string) => this.texts.get(key) ?? null
  remove = (key: string) => void this.texts.delete(key)
  keys = () => [...this.texts.keys()]
  set(key: string, text: string): void {
    // The old text under the same key is left out because the new one replaces it. Only texts
    // count towards `maxLength`, not keys.
    const otherTexts = [...this.texts].flatMap(([otherKey, other]) => (otherKey === key ? [] : other))
    if (this.fails || otherTexts.join('').length + text.length > this.maxLength)
      throw new Error('no room left')
    this.writes++
    this.texts.set(key, text)
  }
}

let store: MemoryStore
/**
 * A new `TurnCache` starts with empty memory, so whatever it returns must come from the store.
 */
const restarted = () => new TurnCache(store).forDesktop(DESKTOP)

beforeEach(() => {
  store = new MemoryStore()
})

// Pending turns are filtered out before the last three are taken. The other way round, `pending:5`
// would use up a place and only 3 and 4 would be stored.
test("the last three turns survive a restart, except those that haven't been sent yet", () => {
  restarted().writeCachedTurns('c', ['1', '2', '3', '4', 'pending:5'].map(turn))
  expect(restarted().readCachedTurns('c')).toEqual(['2', '3', '4'].map(turn))
  expect(restarted().readCachedTurns('other')).toBeNull()
})

// The limit is 200,000 characters of JSON. In the first case 270,000 is too much, and dropping the
// oldest turn leaves about 120,000. In the second, the last turn alone is over the limit, but the
// newest is stored whatever its length.
test.each([
  [
    [150_000, 60_000, 60_000],
    ['2', '3'],
  ],
  [[10, 10, 300_000], ['3']],
])('stores fewer turns if they are long: %j characters', (lengths, storedIds) => {
  const turns = lengths.map((length, i) => ({ ...turn(`${i + 1}`), copyText: 'x'.repeat(length) }))
  const cache = restarted()
  cache.writeCachedTurns('c', turns)
  // Memory holds all three turns; only the stored text is shortened.
  expect(cache.readCachedTurns('c')).toEqual(turns)
  expect(
    restarted()
      .readCachedTurns('c')
      ?.map(({ id }) => id),
  ).toEqual(storedIds)
})

test('writes nothing if the turns are already stored, or if there are none to store', () => {
  const turns = restarted()
  turns.writeCachedTurns('c', [turn('pending:1')])
  expect(store.writes).toBe(0)
  turns.writeCachedTurns('c', [turn('1')])
  // One call writes both the record and the index, so the count is compared with itself and not
  // with 1.
  const { writes } = store
  turns.writeCachedTurns('c', [turn('1')])
  expect(store.writes).toBe(writes)
  const later = restarted()
  // This read puts the stored text into memory. Without it, the new cache wouldn't know what the
  // store contains and would write the same turns again.
  later.readCachedTurns('c')
  later.writeCachedTurns('c', [turn('1')])
  expect(store.writes).toBe(writes)
})

test('keeps the twelve conversations that were written last', () => {
  const ids = Array.from({ length: 12 }, (_, i) => `c${i}`)
  const turns = restarted()
  for (const id of ids) turns.writeCachedTurns(id, [turn('1')])
  turns.writeCachedTurns('c0', [turn('2')])
  turns.writeCachedTurns('new', [turn('1')])
  const index = JSON.parse(store.get(`tarn.mobile.${DESKTOP}.turns`) ?? '')
  // Writing `c0` again moved it to the front, which left `c1` as the oldest. `new` made thirteen,
  // so `c1` was dropped.
  expect(index).toEqual(['new', 'c0', ...ids.slice(2).reverse()])
  expect(restarted().readCachedTurns('c1')).toBeNull()
  // Twelve records and the index.
  expect(store.keys()).toHaveLength(13)
  // The same turns are still in memory, but deleting the record also cleared its known text, so
  // they are written again.
  turns.writeCachedTurns('c1', [turn('1')])
  expect(restarted().readCachedTurns('c1')).toEqual([turn('1')])
})

// An object instead of a list, text that isn't JSON, and a list whose item isn't a turn.
test.each(['{"a":1}', 'half a te', '[7]'])('removes damaged text: %s', text => {
  const key = `tarn.mobile.${DESKTOP}.turns.c`
  store.set(key, text)
  expect(restarted().readCachedTurns('c')).toBeNull()
  expect(store.get(key)).toBeNull()
})

test("returns turns that couldn't be stored, and stores them the next time", () => {
  const turns = restarted()
  store.fails = true
  turns.writeCachedTurns('c', [turn('1')])
  expect(turns.readCachedTurns('c')).toEqual([turn('1')])
  store.fails = false
  turns.writeCachedTurns('c', [turn('1')])
  expect(restarted().readCachedTurns('c')).toEqual([turn('1')])
})

test('if the store is full, deletes the turns of earlier desktops and then those of the oldest conversations', () => {
  const longTurn = (length: number) => [{ ...turn('1'), copyText: 'x'.repeat(length) }]
  const cache = new TurnCache(store)
  cache.forDesktop('earlier').writeCachedTurns('e', longTurn(1000))
  const turns = cache.forDesktop(DESKTOP)
  for (const id of ['a', 'b', 'c']) turns.writeCachedTurns(id, longTurn(1000))
  // The result follows the order of this list, not of the store. Index keys end in `.turns` and
  // match none of the ids.
  const cachedIds = () =>
    ['e', 'a', 'b', 'c', 'd'].filter(id => store.keys().some(key => key.endsWith(`.${id}`)))
  store.maxLength = [...store.texts.values()].join('').length
  // Deleting `e` frees 1000 characters and the JSON around them. Using 900 here leaves room for
  // the index, which grows by the id `d`.
  turns.writeCachedTurns('d', longTurn(900))
  expect(cachedIds()).toEqual(['a', 'b', 'c', 'd'])
  // The room needed is counted for the whole new text, so `a` alone isn't enough and `b` goes too.
  // The old text of `d` is skipped, since it is about to be replaced.
  turns.writeCachedTurns('d', longTurn(2000))
  expect(cachedIds()).toEqual(['c', 'd'])
  turns.writeCachedTurns('a', longTurn(1000))
  expect(cachedIds()).toEqual(['a', 'c', 'd'])
})

// In the first case, rewriting a stored record as a trial throws before anything is deleted. In
// the second, `a` and `b` together would free about 2000 of the 4000 characters needed, so both
// stay.
test.each([
  ['the store refuses every write', { fails: true }, 1000],
  ['the new turns would still be too long', { maxLength: 3000 }, 4000],
])('keeps the stored turns of other conversations if %s', (_, storeState, length) => {
  const turns = restarted()
  for (const id of ['a', 'b']) turns.writeCachedTurns(id, [{ ...turn('1'), copyText: 'x'.repeat(1000) }])
  Object.assign(store, storeState)
  turns.writeCachedTurns('c', [{ ...turn('1'), copyText: 'x'.repeat(length) }])
  expect(['a', 'b', 'c'].map(id => restarted().readCachedTurns(id)?.length)).toEqual([1, 1, undefined])
})

test('returns turns from memory before they are stored', () => {
  const turns = restarted()
  turns.readCachedTurns('c')
  turns.tryCacheTurnsInMemory('c', [turn('1')])
  expect(turns.readCachedTurns('c')).toEqual([turn('1')])
  expect(store.writes).toBe(0)
})

describe('a desktop that was signed out', () => {
  test('leaves nothing behind, even if a screen writes late', () => {
    const cache = new TurnCache(store)
    // This address begins with the whole of the other one, so clearing must match the key up to
    // the dot after `.turns`, not just the address.
    const other = cache.forDesktop('http://desk:10')
    const turns = cache.forDesktop(DESKTOP)
    turns.writeCachedTurns('c', [turn('1')])
    other.writeCachedTurns('c', [turn('1')])
    cache.tryClearDesktopTurns(DESKTOP)
    // This object was made before the clearing, so its write is dropped, in memory as well.
    turns.writeCachedTurns('c', [turn('2')])
    expect(cache.forDesktop(DESKTOP).readCachedTurns('c')).toBeNull()
    expect(store.keys().every(key => key.includes('desk:10.'))).toBe(true)
    expect(other.readCachedTurns('c')).toEqual([turn('1')])
  })

  test('is cached again after a new pairing', () => {
    const cache = new TurnCache(store)
    cache.tryClearDesktopTurns(DESKTOP)
    cache.forDesktop(DESKTOP).writeCachedTurns('c', [turn('1')])
    expect(restarted().readCachedTurns('c')).toEqual([turn('1')])
  })
})

// The first message has no turn to join, so it starts one although it is the assistant's. Text of
// the user isn't part of `copyText`.
test('creates turns from messages; each begins with a message of the user', () => {
  const message = (id: string, role: string) => ({ id, role, text: id })
  const turns = turnsFromMessages([
    message('a', 'assistant'),
    message('u', 'user'),
    message('b', 'assistant'),
    message('c', 'assistant'),
    message('v', 'user'),
  ])
  expect(turns.map(({ id, items }) => [id, ...items.map(item => `${item.type} ${item.id}`)])).toEqual([
    ['a', 'text a'],
    ['u', 'user u', 'text b', 'text c'],
    ['v', 'user v'],
  ])
  expect(turns[1]?.copyText).toBe('b\n\nc')
})
