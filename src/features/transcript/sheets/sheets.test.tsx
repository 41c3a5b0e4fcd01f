// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { FileOpener } from '@/features/markdown/markdownContexts'
import type { WorkStep } from '@/tarn/conversation/types'
import { advanceTime, findButton, pageText, pressButton, renderRows, unmount } from '../testing/renderRows'
import { contextMeter } from './contextMeter'
import { SessionErrorSheet } from './SessionErrorSheet'
import { WorkStepContent } from './StepSheet'
import {
  getWorkStepDetails,
  groupDiffLinesByKind,
  resolveStepSheetTitle,
  stepStatusLabel,
} from './stepDetails'
import { TurnMetricsSheet } from './TurnMetricsSheet'

vi.mock('expo-router', () => ({ router: { push: vi.fn() } }))

beforeEach(() => vi.useFakeTimers())
afterEach(() => {
  unmount()
  vi.useRealTimers()
})

const step = (fields: Partial<WorkStep>): WorkStep => ({ id: 's', label: '', action: 'tool', ...fields })

test.each<[string, Partial<WorkStep>, object]>([
  [
    'arguments in its detail',
    { detail: 'Bash: {"command":"ls","_id":1,"timeout":5,"note":""}', command: 'ls' },
    { command: { text: 'ls' }, input: [{ key: 'timeout', value: '5' }] },
  ],
  [
    'a detail that its command repeats',
    { detail: 'ls', command: 'ls' },
    { command: { text: 'ls' }, input: [] },
  ],
  [
    'nothing left of its arguments',
    { detail: '{"command":"ls"}', command: 'ls' },
    { command: { text: 'ls' }, input: [], rest: '{"command":"ls"}' },
  ],
  [
    'lists and records among its arguments',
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
  ['a command that went well', { command: 'ls', exitCode: 0 }, { command: { text: 'ls' }, input: [] }],
  ['a failure without a command', { exitCode: 1 }, { output: { exitCode: 1 }, input: [] }],
  ['counts without a file', { additions: 0 }, { file: { paths: [], additions: 0, deletions: 0 }, input: [] }],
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
    'an address that its arguments name',
    { browserUrl: 'https://a.b', input: [{ key: 'url', value: 'https://a.b' }] },
    { input: [{ key: 'url', value: 'https://a.b' }] },
  ],
  ['an address of its own', { browserUrl: 'https://a.b' }, { url: 'https://a.b', input: [] }],
])('a step tells everything once: %s', (_, fields, details) => {
  expect(getWorkStepDetails(step(fields))).toEqual(details)
})

test('a step is named by its tool and how it went', () => {
  expect(resolveStepSheetTitle(step({ mcpServer: 'linear', mcpTool: 'create' }), 'x')).toBe('linear · create')
  expect(resolveStepSheetTitle(step({ action: 'run', command: 'ls' }), 'x')).toBe('Command')
  expect(resolveStepSheetTitle(step({}), 'x')).toBe('x')
  expect(
    [{ running: true, failed: true }, { failed: true }, { declined: true }, { stopped: true }, {}].map(
      fields => stepStatusLabel(step(fields as Partial<WorkStep>)),
    ),
  ).toEqual(['Running', 'Failed', 'Declined', 'Stopped', 'Completed'])
})

test('the lines of a diff are told apart by how they begin', () => {
  expect(groupDiffLinesByKind('--- a\n+++ b\r\n@@ 1\n--- old\n+new\n+\n\nsame')).toEqual([
    { kind: 'meta', text: '--- a\n+++ b\n@@ 1' },
    { kind: 'del', text: '--- old' },
    { kind: 'add', text: '+new\n+' },
    { kind: 'context', text: ' \nsame' },
  ])
})

test('a file opens over the chat, after the sheet was told to close', async () => {
  const calls: string[] = []
  const content = <WorkStepContent step={step({ filePath: '/a.ts' })} onClose={() => calls.push('close')} />
  await renderRows(<FileOpener value={path => calls.push(path)}>{content}</FileOpener>)
  await pressButton('Open file')
  expect(calls).toEqual(['close', '/a.ts'])
  await renderRows(content)
  expect(findButton('Open file')).toBeUndefined()
})

test('the context window counts what the agent reported, else what was sent to the model', () => {
  const metrics = {
    inputTokens: 12_300,
    outputTokens: 3450,
    cacheReadTokens: 148_000,
    cacheWriteTokens: 2000,
  }
  const meter = (window: object) => contextMeter(metrics, window, 'en')
  expect(meter({ contextWindowTokens: 200_000 })).toEqual({ usedPercent: 81, subtitle: '162.3K/200K tokens' })
  expect(meter({ contextUsedPercent: 120, contextWindowTokens: 0 })).toEqual({
    usedPercent: 100,
    subtitle: '165.8K tokens',
  })
  expect(meter({ contextWindowTokens: 0 })).toBeNull()
})

test('the numbers of a turn begin with their first page each time', async () => {
  const dismiss = vi.fn()
  const sheet = (isPresented: boolean) => (
    <TurnMetricsSheet
      isPresented={isPresented}
      onDismiss={dismiss}
      metrics={{ inputTokens: 1234 }}
      elapsedMs={0}
    />
  )
  await renderRows(sheet(true))
  expect(pageText()).toBe('Turn metricsDuration1sTokens1.2K')
  await pressButton('Tokens: 1.2K')
  expect(pageText()).toBe('TokensInput1,234')
  // Beside the sheet, as a drag would.
  await pressButton('Close')
  expect(dismiss).toHaveBeenCalledOnce()
  await renderRows(sheet(false))
  await advanceTime(1000)
  await renderRows(sheet(true))
  expect(pageText()).toContain('Turn metrics')
})

test('what the computer said of an error stays open for that error only', async () => {
  const sheet = (message: string, isPresented = true) => (
    <SessionErrorSheet message={message} isPresented={isPresented} onDismiss={() => {}} />
  )
  await renderRows(sheet('exit code 7'))
  await pressButton('Show details')
  expect(pageText()).toContain('exit code 7')
  await renderRows(sheet('exit code 7', false))
  await advanceTime(1000)
  await renderRows(sheet('exit code 7'))
  expect(pageText()).toContain('exit code 7')
  await renderRows(sheet('exit code 8'))
  expect(pageText()).not.toContain('exit code 8')
  await renderRows(sheet('uses a removed provider account'))
  expect(pageText()).toContain('Switch accounts')
  expect(findButton('Show details')).toBeUndefined()
})
