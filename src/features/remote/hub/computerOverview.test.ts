/*
 * Runs the computer's store and the functions that word its status, times, address, suggestions
 * and chats. The first test is one long sequence: a fake command answers from a table that the
 * test changes, a map acts as the phone's storage, and each new store over that map acts as a
 * restart. Its steps build on each other, so moving one changes what the later ones start from.
 * The other tests call pure functions and share no changing state.
 */
import { expect, test } from 'vitest'
import type { SessionSummary } from '@/tarn/adapter/workspaceCatalog'
import type { RunCommand } from '@/tarn/methods/command'
import { OUTDATED_DESKTOP_APP_STATUS } from '@/tarn/methods/remoteControlShapes'
import { INVALID, type ShapeValidator } from '@/tarn/shapes/shapes'
import { ComputerOverviewStore } from './computerOverviewStore'
import {
  connectionBadgeKind,
  describeScreenControlStatus,
  formatTimeRange,
  mostUrgentRecentChats,
  replaceSuggestion,
} from './computerStatusTexts'

/**
 * The baseline that counts as ready. Other cases spread it and change one part, so a different
 * result can only come from that part.
 */
const READY_STATUS = {
  availability: { kind: 'available' },
  health: { status: 'ok', captureAvailable: true },
  capabilities: { input: true },
}

test('restores the last facts from storage and keeps them if a request fails', async () => {
  const stored = new Map<string, string>()
  const storage = {
    // Values pass through JSON text, so a second store gets new objects and can't pass by sharing
    // references with the first. A name that wasn't written yet parses as null.
    read<Value>(name: string, shape: ShapeValidator<Value>) {
      const value = shape(JSON.parse(stored.get(name) ?? 'null'))
      return value === INVALID ? null : value
    },
    write: (name: string, value: unknown) => void stored.set(name, JSON.stringify(value)),
  }
  const responses: Record<string, unknown> = {
    'computer.getStatus': READY_STATUS,
    'computerHistory.listHistory': {
      entries: [{ id: 'e', title: 'Charts', description: '', applications: [] }],
    },
    'computerHistory.listSuggestions': {
      suggestions: [{ id: 's', title: 'Log', explanation: '', prompt: 'Write the log', kind: 'skill' }],
    },
  }
  // The answer is looked up at each call, so replacing an entry in the table changes the next
  // request. An Error or a missing entry becomes a rejected promise.
  const command = (async (name: string) => {
    const answer = responses[name]
    if (answer instanceof Error || answer === undefined) throw answer ?? new Error('No answer')
    return answer
  }) as RunCommand
  const first = new ComputerOverviewStore(command, storage)
  expect(first.snapshot()).toMatchObject({ status: null, loaded: false })
  expect(await first.tryLoad()).toBe(true)

  const restarted = new ComputerOverviewStore(command, storage)
  const before = restarted.snapshot()
  expect(before).toMatchObject({ status: READY_STATUS, historyState: 'ready', loaded: true })
  responses['computer.getStatus'] = responses['computerHistory.listHistory'] = new Error('Timed out')
  expect(await restarted.tryLoad()).toBe(false)
  // Checks identity, not only equality. A timeout keeps the stored entry and its 'ready' state,
  // and equal suggestions are swapped for the old array, so the store keeps its whole state object
  // and notifies nobody.
  expect(restarted.snapshot()).toBe(before)
  const disabled = new Error('Activity history is disabled.')
  // The status request still times out here, so this load also resolves to false and saves
  // nothing. The emptied lists stay in memory until a later status request writes them.
  responses['computerHistory.listHistory'] = responses['computerHistory.listSuggestions'] = disabled
  await restarted.tryLoad()
  expect(restarted.snapshot()).toMatchObject({
    status: READY_STATUS,
    history: [],
    historyState: 'disabled',
    suggestions: [],
  })

  // The status can also be requested alone, because screen capture can be enabled on the computer at any time.
  expect(restarted.canEnableScreenControl).toBe(false)
  responses['computer.getStatus'] = { ...READY_STATUS, health: { status: 'ok', captureAvailable: false } }
  await restarted.refreshStatus()
  expect(restarted.canEnableScreenControl).toBe(true)
  responses['computer.getStatus'] = READY_STATUS
  await restarted.refreshStatus()
  expect([
    restarted.canEnableScreenControl,
    new ComputerOverviewStore(command, storage).snapshot().status,
  ]).toEqual([false, READY_STATUS])
})

test('a time range shows its day unless that is today, and is empty for invalid times', () => {
  const at = (day: number, hour: number) => new Date(2026, 2, day, hour).getTime()
  const range = (startMs: number, endMs: number) => formatTimeRange({ startMs, endMs }, at(10, 9))
  const today = range(at(10, 7), at(10, 8))
  expect(today).toMatch(/^07.*–08/)
  expect(range(at(9, 7), at(9, 8))).toBe(`Yesterday ${today}`)
  // The day is taken from the start alone, so a range across midnight names only the day it began.
  expect(range(at(9, 23), at(10, 1))).toMatch(/^Yesterday 11.*–01/)
  expect(range(at(6, 7), at(6, 8))).toBe(`Fri, Mar 6 ${today}`)
  // About 1.77e12 ms times 1e6 is 1.77e18, far beyond the 8.64e15 that a Date can hold.
  expect(range(at(10, 7) * 1e6, at(10, 8))).toBe('')
})

test.each([
  [null, 'Checking computer status…', false],
  [READY_STATUS, 'Screen control ready', false],
  [{ ...READY_STATUS, availability: { kind: 'unsupported-platform' } }, 'Screen control not enabled', true],
  [OUTDATED_DESKTOP_APP_STATUS, 'Screen control not enabled', true],
  [
    { ...READY_STATUS, health: { status: 'unavailable', captureAvailable: true } },
    'Screen control not enabled',
    true,
  ],
  [
    { ...READY_STATUS, health: { status: 'ok', captureAvailable: false } },
    'Screen capture unavailable',
    true,
  ],
] as const)('the status %j shows "%s"', (status, state, hasGuidance) => {
  const texts = describeScreenControlStatus(status)
  expect([texts.state, texts.guidance !== undefined]).toEqual([state, hasGuidance])
})

// 172.20 lies inside the private range 172.16 to 172.31 and 172.32 just outside it. Without an
// http or https prefix no host is found, which counts as custom.
test.each([
  ['http://localhost:4310', 'local'],
  ['http://[::1]:4310', 'local'],
  ['http://studio.local', 'lan'],
  ['http://172.20.1.2', 'lan'],
  ['http://172.32.1.2', 'custom'],
  ['not an address', 'custom'],
  [undefined, 'custom'],
])('the address %s has the badge "%s"', (origin, kind) => {
  expect(connectionBadgeKind(origin)).toBe(kind)
})

test('a suggestion replaces the one inserted before it, but none of the user’s own text', () => {
  const [log, ferries] = [{ prompt: 'Write the log.\nOne line each.\n' }, { prompt: 'Watch the ferries.' }]
  const tides = { prompt: 'Write the log. One line each. Add the tides.' }
  const insert = (text: string, { prompt }: typeof log) =>
    replaceSuggestion(text, prompt, [log, ferries, tides])
  expect(insert('', log)).toBe('Write the log. One line each.')
  expect(insert(insert('', log), ferries)).toBe('Watch the ferries.')
  // The text now contains both the log and the tides prompt. Removing the shorter one first would
  // leave "Add the tides." behind.
  expect(insert(insert('', tides), ferries)).toBe('Watch the ferries.')
  expect(insert(insert('Tonight:', log), ferries)).toBe('Tonight: Watch the ferries.')
})

test('chats that wait for the user come first, then running chats, then the others', () => {
  const chat = (id: string, updatedAt: number, more: object = {}) =>
    ({ id, updatedAt, ...more }) as SessionSummary
  // The times run against the urgency: sorted by time alone, the order would be the exact reverse.
  const chats = [
    chat('idle', 9),
    chat('busy', 5, { busy: true }),
    chat('both', 1, { busy: true, waiting: 'question' }),
  ]
  expect(mostUrgentRecentChats(chats).map(({ id }) => id)).toEqual(['both', 'busy', 'idle'])
})
