/*
 * Checks the status line of a running turn: its state, the time worked and the latest meaningful
 * activity. Small builders create a turn header with its entries, oldest first, and `after`
 * formats it at a chosen moment, so the real clock plays no part. The formatter searches the
 * entries from the end, so the order of the arguments decides which title is expected.
 */
import { expect, test } from 'vitest'
import type { LiveTurnHeaderItem, WorkEntry, WorkStep } from '@/tarn/conversation/conversationTypes'
import { formatLiveStatusLine } from './liveStatus'

const START = 1_000_000

/**
 * The default label "Thinking…" is a placeholder that the formatter skips, so a turn without
 * entries shows no activity unless a test sets another label.
 */
function working(fields: Partial<LiveTurnHeaderItem>, ...entries: WorkEntry[]): LiveTurnHeaderItem {
  return {
    type: 'header',
    id: 'header',
    live: true,
    startedAt: START,
    lastEventAt: START,
    workedMs: 0,
    model: '',
    harness: 'claude',
    label: 'Thinking…',
    entries,
    ...fields,
  }
}

const phase = (...steps: Partial<WorkStep>[]): WorkEntry => ({
  type: 'phase',
  id: 'phase',
  kind: 'run',
  title: '',
  steps: steps.map((step, i) => ({ id: String(i), label: '', action: 'run', ...step })),
})
const narration = (line: string): WorkEntry => ({ type: 'narration', id: line, line })
/**
 * `ms` counts from START, which is also the default `lastEventAt`, so it equals the elapsed time
 * as long as `workedMs` is 0.
 */
const after = (item: LiveTurnHeaderItem, ms: number) => formatLiveStatusLine(item, START + ms)

test('shows the current activity, and after the first second also the elapsed time', () => {
  const busy = working({}, narration('Looking around'), phase({ label: 'Running the tests', running: true }))
  expect(after(busy, 999)).toBe('Working… · Running the tests')
  expect(after(busy, 125_000)).toBe('Working… · 2m 5s · Running the tests')
  expect(after(working({}), 5000)).toBe('Working… · 5s')
})

// The verb is added only when label and target are equal, which the test ensures by copying the
// target into the label. A description replaces verb and target, and an agent step keeps its
// label.
test.each<[Partial<WorkStep>, string]>([
  [{ action: 'read', target: 'src/lamp.ts' }, 'Reading lamp.ts'],
  [{ action: 'search', target: 'sensor-5' }, 'Searching sensor-5'],
  [{ action: 'run', target: 'npm test', command: 'npm test' }, 'Running npm test'],
  [{ action: 'run', target: 'npm test', command: 'npm test', description: 'Run the tests' }, 'Run the tests'],
  [{ action: 'image', target: 'Generated an image' }, 'making an image'],
  [{ action: 'agent', target: 'Check the fog horn' }, 'Check the fog horn'],
])('adds the verb to a running step whose label only names its target: %j', (step, activity) => {
  const item = working({}, phase({ ...step, label: step.target, running: true }))
  expect(after(item, 0)).toBe(`Working… · ${activity}`)
})

test('the elapsed time stops while the agent waits for the user', () => {
  const steps = phase({ label: 'Deleting the branch', running: true })
  const awaitingApproval = (workedMs: number) =>
    working({ waitingFor: 'approval', workedMs }, narration('Cleaning up'), steps)
  // The 90 seconds of waiting don't count, only `workedMs` does. The running step isn't named
  // while an approval is pending, so the older narration is shown.
  expect(after(awaitingApproval(400), 90_000)).toBe('Awaiting approval · Worked for 1s · Cleaning up')
  expect(after(awaitingApproval(0), 90_000)).toBe('Awaiting approval · Cleaning up')
  // The label may name the step that needs the approval, so it isn't used as a fallback here.
  const waits = working({ waitingFor: 'approval', label: 'src/lamp.ts' }, steps)
  expect(after(waits, 90_000)).toBe('Awaiting approval')
  expect(after(working({ waitingFor: 'question' }, steps), 90_000)).toBe('Waiting for your answer')
  // 5 s worked before plus 2 s since the last event make 7 s.
  const resumed = working({ lastEventAt: START + 90_000, workedMs: 5000 })
  expect(after(resumed, 92_000)).toBe('Working… · 7s')
})

// Each row puts the skipped text where it would otherwise win. Whitespace is collapsed before the
// comparison with the placeholders. A `taskId` alone doesn't hide a step: the agent step has one
// too, but only "run" steps count as background commands.
test.each<[string, LiveTurnHeaderItem, string]>([
  [
    'a thought without content',
    working({}, phase({ action: 'think', target: 'Thinking…' }, { label: 'Reading list.ts', running: true })),
    'Reading list.ts',
  ],
  [
    'a placeholder with extra spaces',
    working({}, narration('First look'), narration('  thought \n it through ')),
    'First look',
  ],
  [
    'a call that the user declined',
    working({ label: 'Retrying' }, phase({ label: 'rm', running: true, declined: true })),
    'Retrying',
  ],
  [
    'a command in the background',
    working(
      {},
      phase({ action: 'agent', taskId: 'a', label: 'Check the fog horn', running: true }),
      phase({ taskId: 'b', label: 'npm run dev', running: true }),
    ),
    'Check the fog horn',
  ],
])('shows the latest meaningful text and skips %s', (_, item, title) => {
  expect(after(item, 0)).toBe(`Working… · ${title}`)
})
