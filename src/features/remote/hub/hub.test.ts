/*
 * Covers the store of what the computer said about itself and the functions that put it into
 * words. The opening test drives three stores over one map, so that what one keeps the next finds,
 * while the fake computer's answers are swapped between steps. Those steps depend on their order.
 * The remaining tests need no store and check one function each.
 */
import { expect, test } from 'vitest'
import type { SessionSummary } from '@/tarn/adapter/records'
import { OUTDATED } from '@/tarn/methods/computerRecords'
import type { Command } from '@/tarn/methods/vocabulary'
import { ODD, type Shape } from '@/tarn/shapes/shapes'
import { ComputerFactsStore } from './computerFacts'
import { connectionBadgeKind, controlWords, formatTimeRange, recentChats, withIdea } from './hubWords'

const ready = {
  availability: { kind: 'available' },
  health: { status: 'ok', captureAvailable: true },
  capabilities: { input: true },
}

test('what the computer said last is there at once, and no lost answer takes it away', async () => {
  const kept = new Map<string, string>()
  const memory = {
    // A kept value is parsed anew at each read and must pass its shape, or the store is told there
    // is none.
    read<Value>(name: string, shape: Shape<Value>) {
      const value = shape(JSON.parse(kept.get(name) ?? 'null'))
      return value === ODD ? null : value
    },
    keep: (name: string, value: unknown) => void kept.set(name, JSON.stringify(value)),
  }
  // The fake command reads this table when it is called, so the test makes the computer fail or
  // recover by assigning to an entry.
  const answers: Record<string, unknown> = {
    'computer.getStatus': ready,
    'computerHistory.listHistory': {
      entries: [{ id: 'e', title: 'Charts', description: '', applications: [] }],
    },
    'computerHistory.listSuggestions': { suggestions: [] },
  }
  const command = (async (name: string) => {
    const answer = answers[name]
    if (answer instanceof Error || answer === undefined) throw answer ?? new Error('No answer')
    return answer
  }) as Command
  const first = new ComputerFactsStore(command, memory)
  expect(first.snapshot()).toMatchObject({ status: null, loaded: false })
  expect(await first.load()).toBe(true)

  const next = new ComputerFactsStore(command, memory)
  const before = next.snapshot()
  expect(before).toMatchObject({ status: ready, historyState: 'ready', loaded: true })
  answers['computer.getStatus'] = answers['computerHistory.listHistory'] = new Error('Timed out')
  expect(await next.load()).toBe(false)
  // The same object, not a copy: 'Timed out' doesn't read as a disabled history, so the entry and
  // its 'ready' state stay, and nothing that the listeners could draw has changed.
  expect(next.snapshot()).toBe(before)
  // Only the wording tells this failure from a timeout: "disabled" in the message empties the list
  // instead of keeping it. The status still fails, so the one from before is shown.
  answers['computerHistory.listHistory'] = new Error('Activity history is disabled.')
  await next.load()
  expect(next.snapshot()).toMatchObject({ status: ready, history: [], historyState: 'disabled' })

  // What its screen lacks may be allowed at any time, and is looked for alone.
  expect(next.mayBeAllowed).toBe(false)
  // Availability stays 'available' and only the capture is missing, so the screen isn't ready but
  // could become so. On an unsupported platform the answer would be false.
  answers['computer.getStatus'] = { ...ready, health: { status: 'ok', captureAvailable: false } }
  await next.look()
  expect(next.mayBeAllowed).toBe(true)
  answers['computer.getStatus'] = ready
  await next.look()
  // The new store asks nothing and reads only the map, so its status shows that looking also keeps
  // what it found.
  expect([next.mayBeAllowed, new ComputerFactsStore(command, memory).snapshot().status]).toEqual([
    false,
    ready,
  ])
})

test('what was done on another day says on which, and a time that is none costs only itself', () => {
  const at = (day: number, hour: number) => new Date(2026, 2, day, hour).getTime()
  const range = (startMs: number, endMs: number) => formatTimeRange({ startMs, endMs }, at(10, 9))
  const today = range(at(10, 7), at(10, 8))
  expect(today).toMatch(/^07.*–08/)
  // The same hours as in the range of today, so the two texts may differ only by the day in front.
  expect(range(at(9, 7), at(9, 8))).toBe(`Yesterday ${today}`)
  expect(range(at(9, 23), at(10, 1))).toMatch(/^Yesterday 11.*–01/)
  expect(range(at(6, 7), at(6, 8))).toBe(`Fri, Mar 6 ${today}`)
  expect(range(at(10, 7) * 1e6, at(10, 8))).toBe('')
})

// The row with health 'unavailable' can capture, so it passes by the capture text and ends at the
// general one. For guidance only its presence is compared, not its words.
test.each([
  [null, 'Checking computer status…', false],
  [ready, 'Screen control ready', false],
  [{ ...ready, availability: { kind: 'unsupported-platform' } }, 'Screen control not enabled', true],
  [OUTDATED, 'Screen control not enabled', true],
  [
    { ...ready, health: { status: 'unavailable', captureAvailable: true } },
    'Screen control not enabled',
    true,
  ],
  [{ ...ready, health: { status: 'ok', captureAvailable: false } }, 'Screen capture unavailable', true],
] as const)('%j reads "%s"', (status, state, guides) => {
  const words = controlWords(status)
  expect([words.state, words.guidance !== undefined]).toEqual([state, guides])
})

// The port and the brackets of an IPv6 address are cut off before the host is compared, so [::1]
// is matched as ::1.
test.each([
  ['http://localhost:4310', 'local'],
  ['http://[::1]:4310', 'local'],
  ['http://studio.local', 'lan'],
  ['http://172.20.1.2', 'lan'],
  ['http://172.32.1.2', 'custom'],
  ['not an address', 'custom'],
  [undefined, 'custom'],
])('%s is %s', (origin, kind) => {
  expect(connectionBadgeKind(origin)).toBe(kind)
})

test('an idea takes the place of the one chosen before it, and of no words of the user’s own', () => {
  // The log's prompt has line breaks, but it is inserted as one line. It is found again only
  // because the ideas are brought into that same form before the search.
  const [log, ferries] = [{ prompt: 'Write the log.\nOne line each.\n' }, { prompt: 'Watch the ferries.' }]
  const tides = { prompt: 'Write the log. One line each. Add the tides.' }
  const choose = (text: string, { prompt }: typeof log) => withIdea(text, prompt, [log, ferries, tides])
  expect(choose('', log)).toBe('Write the log. One line each.')
  expect(choose(choose('', log), ferries)).toBe('Watch the ferries.')
  expect(choose(choose('', tides), ferries)).toBe('Watch the ferries.')
  // Only the idea is cut out. "Tonight:" is left, trimmed and joined to the next idea by one
  // space.
  expect(choose(choose('Tonight:', log), ferries)).toBe('Tonight: Watch the ferries.')
})

test('chats that wait for the user come before those that work, and these before the others', () => {
  const chat = (id: string, updatedAt: number, more: object = {}) =>
    ({ id, updatedAt, ...more }) as SessionSummary
  // Ranks are 0, 1 and 2 in this order. 'both' is busy as well, but waiting is looked at first,
  // and rank outweighs its older time.
  const chats = [
    chat('idle', 9),
    chat('busy', 5, { busy: true }),
    chat('both', 1, { busy: true, waiting: 'question' }),
  ]
  expect(recentChats(chats).map(({ id }) => id)).toEqual(['both', 'busy', 'idle'])
})
