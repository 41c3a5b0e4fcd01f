/*
 * Checks how errors and stops are taken out of turns and become overlays, using small hand-built
 * turns. `turn` builds the input, `prepareTurns` passes it on as a list that ends with the last
 * turn of the conversation, and `overlaySentences` reduces the result to one value per turn for
 * the table of cases. Prepared turns are cached by turn object, so the test for a stable object
 * passes the same turn twice.
 */
import { expect, test } from 'vitest'
import type { Turn, TurnItem, TurnOutcomeItem } from '@/tarn/conversation/conversationTypes'
import { prepareTurnsForDisplay } from './prepareTurns'

const OVERLOADED = 'Overloaded'
const EXITED = 'claude code process exited'
const REMOVED = 'This thread uses a removed provider account.'

let count = 0
/**
 * Each call returns a new object with a new id, so no turn finds the cached result of another one,
 * and `overlays` can be read by id.
 */
const turn = (...items: TurnItem[]): Turn => ({ id: `t${++count}`, items, copyText: '' })
const userMessage: TurnItem = { type: 'user', id: 'm', text: 'Go', at: 0 }
const files: TurnItem = { type: 'files', id: 'm:files', files: [], own: true }
const reply: TurnItem = { type: 'text', id: 'r', text: 'Done', fileScope: {} }
const error = (text: string): TurnItem => ({ type: 'notice', id: `e:${text}`, text, error: true })
const createOutcome = (state: TurnOutcomeItem['state'], fields: Partial<TurnOutcomeItem> = {}): TurnItem => ({
  type: 'outcome',
  id: 'o',
  turnId: 'desktop',
  state,
  ...fields,
})

const prepareTurns = (turns: readonly Turn[]) => prepareTurnsForDisplay(turns, true, 0)
/**
 * Gives, for each turn in order, the error sentence, 'stopped', or undefined if there is no
 * overlay.
 */
const overlaySentences = (turns: Turn[]) => {
  const { overlays } = prepareTurns(turns)
  return turns.map(({ id }) => {
    const overlay = overlays.get(id)
    return overlay && 'error' in overlay ? overlay.error.sentence : overlay && 'stopped'
  })
}
const BUSY = 'The service is busy right now.'

test('turns without problems are returned unchanged', () => {
  const turns = [turn(userMessage, reply), turn(userMessage)]
  expect(prepareTurns(turns).turns).toBe(turns)
})

test('a failed turn stays the same object until something in it changes', () => {
  const failed = turn(userMessage, createOutcome('failed'))
  // Another turn follows, so `failed` isn't the newest in either call. If it came last in one of
  // them, `canContinue` would differ, the cache key would change, and a new object would be
  // returned.
  const first = prepareTurns([failed, turn(userMessage)]).turns[0]
  expect(first?.items).toEqual([userMessage])
  expect(prepareTurns([failed, turn(userMessage), turn(userMessage)]).turns[0]).toBe(first)
})

// Turns are examined from newest to oldest, so the later turn decides whether the earlier one says
// anything new. In the first case, the second turn records the busy sentence as shown. The first
// turn then finds it there and is hidden.
test.each<[string, Turn[], unknown[]]>([
  [
    'only the newer of two identical errors is shown',
    [turn(error(OVERLOADED)), turn(error(OVERLOADED))],
    [undefined, BUSY],
  ],
  [
    'an older failure stays visible if it came as an outcome',
    [turn(createOutcome('busy-service')), turn(error(OVERLOADED))],
    [BUSY, BUSY],
  ],
  [
    'an agent process that exited after its reply is not reported',
    [turn(userMessage, reply, error(EXITED)), turn(userMessage, reply)],
    [undefined, undefined],
  ],
  [
    'an agent process that exited without a reply is reported',
    [turn(error(EXITED)), turn(userMessage)],
    [expect.stringContaining('agent'), undefined],
  ],
  [
    'an agent process that exited without a reply is not reported if a newer turn has failed',
    [turn(error(EXITED)), turn(error(OVERLOADED))],
    [undefined, BUSY],
  ],
  ['the newest error is always shown', [turn(reply, error(EXITED))], [expect.stringContaining('agent')]],
  [
    'an error in a stopped turn does not hide an older error',
    [turn(error(OVERLOADED)), turn(createOutcome('stopped'), error(OVERLOADED))],
    [BUSY, 'stopped'],
  ],
])('%s', (_, turns, expected) => {
  expect(overlaySentences(turns)).toEqual(expected)
  // Hidden errors must be gone from the items too, not just those that got an overlay.
  for (const { items } of prepareTurns(turns).turns) {
    expect(items.some(item => item.type === 'outcome' || (item.type === 'notice' && item.error))).toBe(false)
  }
})

test("the notice about a stopped turn is placed between the user's message and the reply", () => {
  const work = { type: 'header', id: 'h', live: false, durationMs: 120_000 } as TurnItem
  const stopped = turn(
    files,
    userMessage,
    work,
    reply,
    createOutcome('stopped', { retry: 'continue', byUser: true }),
  )
  const { turns, overlays } = prepareTurns([stopped])
  // The user's message is at index 1, behind its files, so the notice goes in at index 2. Its 2m
  // come from the header's 120,000 ms.
  expect(turns[0]?.items.map(item => (item.type === 'notice' ? item.text : item.type))).toEqual([
    'files',
    'user',
    'You stopped after 2m',
    'header',
    'text',
  ])
  expect(overlays.get(stopped.id)).toEqual({ stopped: { turnId: 'desktop', retry: 'continue' } })
})

test('the reason for a failure is available, and only the last turn of the chat can be retried', () => {
  const old = turn(error(OVERLOADED))
  // This `retry` comes from the outcome itself. The detail becomes the notice because it differs
  // from the sentence.
  const last = turn(createOutcome('failed', { detail: REMOVED, retry: 'continue' }))
  const { overlays } = prepareTurns([old, last])
  expect(overlays.get(old.id)).toMatchObject({ error: { notice: error(OVERLOADED) } })
  expect(overlays.get(old.id)).not.toHaveProperty('error.retry')
  expect(overlays.get(last.id)).toMatchObject({
    error: { turnId: 'desktop', retry: 'continue', notice: { text: REMOVED } },
  })
  const plain = turn(createOutcome('failed', { detail: 'Disk full' }))
  expect(prepareTurns([plain]).overlays.get(plain.id)).toMatchObject({
    error: { notice: { text: 'Disk full' } },
  })
})

test('an agent that keeps working after an error is not asked to continue', () => {
  const work = (live: boolean) => ({ type: 'header', id: 'h', live }) as TurnItem
  // The live header makes the turn count as running, so `canContinue` is false although the turn
  // is the newest.
  const running = turn(userMessage, work(true), error(OVERLOADED))
  expect(prepareTurns([running]).overlays.get(running.id)).toMatchObject({ error: { sentence: BUSY } })
  expect(prepareTurns([running]).overlays.get(running.id)).not.toHaveProperty('error.retry')
  const stopped = turn(userMessage, work(false), error(OVERLOADED))
  expect(prepareTurns([stopped]).overlays.get(stopped.id)).toHaveProperty('error.retry', 'continue')
})
