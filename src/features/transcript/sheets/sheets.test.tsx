// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { FileOpener } from '@/features/markdown/markdownContexts'
import type { WorkStep } from '@/tarn/conversation/conversationTypes'
import { advanceTime, findButton, pageText, pressButton, renderRows, unmount } from '../testing/renderRows'
import { contextMeter } from './contextMeter'
import { SessionErrorSheet } from './SessionErrorSheet'
import { WorkStepContent } from './StepSheet'
import { TurnMetricsSheet } from './TurnMetricsSheet'
import {
  getWorkStepDetails,
  groupDiffLinesByKind,
  resolveStepSheetTitle,
  stepStatusLabel,
} from './workStepDetails'

// Checks the functions behind the sheets with plain values, and the sheets themselves by rendering
// them, pressing buttons and reading the text of the page. The rendering tests share one mounted
// tree within a test, so a second renderRows call shows how a component reacts to new props. Time
// is faked throughout, and advanceTime moves it on. The router's `push` is replaced by a stub, so
// no test navigates.
vi.mock('expo-router', () => ({ router: { push: vi.fn() } }))

beforeEach(() => vi.useFakeTimers())
// Unmounts while the fake timers are still installed, so that cleanup code clears its timers on
// the clock that created them.
afterEach(() => {
  unmount()
  vi.useRealTimers()
})

/**
 * Fills in the required fields. The action `tool` is neither `run` nor `search`, so it triggers no
 * special title and no folder check; `fields` comes last and can replace it.
 */
const step = (fields: Partial<WorkStep>): WorkStep => ({ id: 's', label: '', action: 'tool', ...fields })

// Each row has a name, the fields of the step and the complete details expected from it. In the
// first row, `command` has its own section, `_id` starts with an underscore and `note` is empty,
// which leaves `timeout`. In the row with `additions: 0`, the count is defined, so there is a file
// section without paths, and the deletions are filled in as 0.
test.each<[string, Partial<WorkStep>, object]>([
  [
    'arguments in the detail text',
    { detail: 'Bash: {"command":"ls","_id":1,"timeout":5,"note":""}', command: 'ls' },
    { command: { text: 'ls' }, input: [{ key: 'timeout', value: '5' }] },
  ],
  [
    'a detail text that is the same as the command',
    { detail: 'ls', command: 'ls' },
    { command: { text: 'ls' }, input: [] },
  ],
  [
    'no arguments except for the command',
    { detail: '{"command":"ls"}', command: 'ls' },
    { command: { text: 'ls' }, input: [], rest: '{"command":"ls"}' },
  ],
  [
    'arrays and objects as arguments',
    { detail: '{"a":[1,true,"x"],"b":[],"c":{"d":1},"e":null}' },
    {
      input: [
        { key: 'a', value: '1, true, x' },
        { key: 'b', value: '[]' },
        { key: 'c', value: '{\n  "d": 1\n}' },
      ],
    },
  ],
  [
    'a command that failed',
    { command: 'ls', exitCode: 2 },
    { command: { text: 'ls', exitCode: 2 }, input: [] },
  ],
  ['a successful command', { command: 'ls', exitCode: 0 }, { command: { text: 'ls' }, input: [] }],
  ['a failure without a command', { exitCode: 1 }, { output: { exitCode: 1 }, input: [] }],
  [
    'line counts without a file',
    { additions: 0 },
    { file: { paths: [], additions: 0, deletions: 0 }, input: [] },
  ],
  [
    'a file that could not be read',
    { action: 'read', filePath: '/a.ts', failed: true },
    { file: { paths: [{ path: '/a.ts', canOpen: false }] }, input: [] },
  ],
  [
    'a search through a folder',
    { action: 'search', filePath: '/tarn.app/src' },
    { file: { paths: [{ path: '/tarn.app/src', canOpen: false }] }, input: [] },
  ],
  [
    'a search through one file',
    { action: 'search', filePath: '/src/a.ts' },
    { file: { paths: [{ path: '/src/a.ts', canOpen: true }] }, input: [] },
  ],
  [
    'an edit of several files',
    { filePath: '/a.ts', edits: [{ path: '/a.ts' }, { path: '/b.ts', kind: 'delete' }] },
    {
      file: {
        paths: [
          { path: '/a.ts', canOpen: true },
          { path: '/b.ts', canOpen: false },
        ],
      },
      input: [],
    },
  ],
  [
    'a URL that is also an argument',
    { browserUrl: 'https://a.b', input: [{ key: 'url', value: 'https://a.b' }] },
    { input: [{ key: 'url', value: 'https://a.b' }] },
  ],
  ['a URL that is not an argument', { browserUrl: 'https://a.b' }, { url: 'https://a.b', input: [] }],
])("the details of a step don't repeat anything: %s", (_, fields, details) => {
  // Compares the whole object, so a section that repeats something fails the test just like one
  // that is lacking.
  expect(getWorkStepDetails(step(fields))).toEqual(details)
})

test('a step is labeled with its tool and its status', () => {
  expect(resolveStepSheetTitle(step({ mcpServer: 'linear', mcpTool: 'create' }), 'x')).toBe('linear · create')
  expect(resolveStepSheetTitle(step({ action: 'run', command: 'ls' }), 'x')).toBe('Command')
  expect(resolveStepSheetTitle(step({}), 'x')).toBe('x')
  // The first entry is both running and failed, which pins down the order of the checks: running
  // wins. The last entry has no flag and counts as completed.
  expect(
    [{ running: true, failed: true }, { failed: true }, { declined: true }, { stopped: true }, {}].map(
      fields => stepStatusLabel(step(fields as Partial<WorkStep>)),
    ),
  ).toEqual(['Running', 'Failed', 'Declined', 'Stopped', 'Completed'])
})

test('the lines of a diff are grouped by their first characters', () => {
  // `--- a` belongs to the file header because `+++ b` follows it, whereas the later `--- old` is
  // a deleted line whose own text starts with dashes. The input also mixes both kinds of line
  // endings, and its empty line comes back as a space.
  expect(groupDiffLinesByKind('--- a\n+++ b\r\n@@ 1\n--- old\n+new\n+\n\nsame')).toEqual([
    { kind: 'meta', text: '--- a\n+++ b\n@@ 1' },
    { kind: 'del', text: '--- old' },
    { kind: 'add', text: '+new\n+' },
    { kind: 'context', text: ' \nsame' },
  ])
})

test('a file opens over the chat after the sheet has been asked to close', async () => {
  // Both callbacks write to the same list, so that their order can be checked and not just the
  // fact that they were called.
  const calls: string[] = []
  const content = <WorkStepContent step={step({ filePath: '/a.ts' })} onClose={() => calls.push('close')} />
  await renderRows(<FileOpener value={path => calls.push(path)}>{content}</FileOpener>)
  await pressButton('Open file')
  expect(calls).toEqual(['close', '/a.ts'])
  // The same content without a FileOpener around it has no button.
  await renderRows(content)
  expect(findButton('Open file')).toBeUndefined()
})

test('the context window shows the usage that the agent reported, or else the tokens that were sent to the model', () => {
  const metrics = {
    inputTokens: 12_300,
    outputTokens: 3450,
    cacheReadTokens: 148_000,
    cacheWriteTokens: 2000,
  }
  const meter = (window: object) => contextMeter(metrics, window, 'en')
  // 12,300 + 148,000 + 2,000 = 162,300 tokens were sent, which is 81.15% of 200,000. The 3,450
  // output tokens aren't included.
  expect(meter({ contextWindowTokens: 200_000 })).toEqual({ usedPercent: 81, subtitle: '162.3K/200K tokens' })
  // The reported 120 is limited to 100. Because the window size is unknown, the subtitle shows the
  // total with the output, 165,750 tokens, rounded to 165.8K.
  expect(meter({ contextUsedPercent: 120, contextWindowTokens: 0 })).toEqual({
    usedPercent: 100,
    subtitle: '165.8K tokens',
  })
  expect(meter({ contextWindowTokens: 0 })).toBeNull()
})

test('the metrics of a turn always open on the first page', async () => {
  const dismiss = vi.fn()
  // Renders the same component with another `isPresented`, so its state is kept between the calls.
  const sheet = (isPresented: boolean) => (
    <TurnMetricsSheet
      isPresented={isPresented}
      onDismiss={dismiss}
      metrics={{ inputTokens: 1234 }}
      elapsedMs={0}
    />
  )
  await renderRows(sheet(true))
  // There is no context section, because neither a window size nor a percentage is passed. A
  // duration of 0 ms is shown as 1s.
  expect(pageText()).toBe('Turn metricsDuration1sTokens1.2K')
  await pressButton('Tokens: 1.2K')
  expect(pageText()).toBe('TokensInput1,234')
  // Presses the area outside of the sheet, which closes the sheet like a drag.
  await pressButton('Close')
  expect(dismiss).toHaveBeenCalledOnce()
  await renderRows(sheet(false))
  // Runs the timers that closing may have started before the sheet is presented again.
  await advanceTime(1000)
  await renderRows(sheet(true))
  // Would show the tokens page if closing didn't reset the page, since the component has stayed
  // mounted.
  expect(pageText()).toContain('Turn metrics')
})

test('the original error message only stays expanded for the same error', async () => {
  const sheet = (message: string, isPresented = true) => (
    <SessionErrorSheet message={message} isPresented={isPresented} onDismiss={() => {}} />
  )
  await renderRows(sheet('exit code 7'))
  await pressButton('Show details')
  expect(pageText()).toContain('exit code 7')
  await renderRows(sheet('exit code 7', false))
  await advanceTime(1000)
  await renderRows(sheet('exit code 7'))
  // Closing and reopening with the same message keeps the details expanded.
  expect(pageText()).toContain('exit code 7')
  // The message changes while the sheet is open, which has to collapse the details.
  await renderRows(sheet('exit code 8'))
  expect(pageText()).not.toContain('exit code 8')
  // This message is recognized and gets an action of its own, without a button for the details.
  await renderRows(sheet('uses a removed provider account'))
  expect(pageText()).toContain('Switch accounts')
  expect(findButton('Show details')).toBeUndefined()
})
