import { beforeEach, describe, expect, it, test, vi } from 'vitest'
import type { WorkEntry, WorkStep } from '@/tarn/conversation/conversationTypes'
import { type CollapsedTurnWork, foldLabel, groupConsecutiveReadSteps } from './collapsedWorkTexts'
import { foldIcon, stepIcon } from './stepAndGroupIcons'
import { commandStepParts, failedStepLabel, isFailedReadStep, stepRowParts, stepText } from './stepTexts'

const language = vi.hoisted(() => ({ now: 'en' }))
vi.mock('@/i18n', async original => ({
  ...(await original<typeof import('@/i18n')>()),
  getLanguage: () => language.now,
}))
beforeEach(() => {
  language.now = 'en'
})

const step = (action: WorkStep['action'], more: Partial<WorkStep> = {}): WorkStep => ({
  id: 's',
  label: '',
  action,
  ...more,
})
const phase = (...steps: WorkStep[]): WorkEntry => ({ type: 'phase', id: 'p', kind: 'run', title: '', steps })

test.each<[WorkStep, string]>([
  [step('run', { declined: true, command: 'rm -rf /' }), "Not run: you didn't allow it"],
  [step('agent', { message: { sender: ' Ada ', body: 'hi', at: 0 } }), 'Received message from Ada'],
  [
    step('browser', { tarnLabel: 'Open browser tab', browserUrl: 'https://www.x.org/a' }),
    'Open browser tab · x.org',
  ],
  [step('read', { target: 'READ_FILE', filePath: '/p/src/a.ts' }), 'Read a.ts'],
  [step('read', { target: 'src/' }), 'Read src'],
  [step('read', { target: 'read file' }), 'Read a file'],
  [step('read', { failed: true, target: 'a.md', output: 'ENOENT' }), "Couldn't find a.md"],
  [step('run', { failed: true, command: 'cat a.md b.md' }), "Couldn't read a.md, b.md"],
  [step('run', { command: 'rg TODO src' }), 'Searched for TODO in src'],
  [step('run', { target: 'git -C /repo --no-pager log' }), 'Reviewed git history'],
  [step('run', { target: 'python3 -c "print(1)"' }), 'Ran python script'],
  [step('run', { target: 'x'.repeat(100) }), `Ran ${'x'.repeat(71)}…`],
  [step('fetch', { browserUrl: 'https://www.example.org/page?q=1' }), 'Read a page on example.org'],
  [step('fetch', { browserUrl: 'example.org/page' }), 'Read a page on example.org/page'],
  [step('agent', { target: 'Check the tests', running: true }), 'Check the tests Working'],
  [step('agent', { target: 'Check the tests', stopped: true }), 'Check the tests Stopped'],
  [step('edit', { filePath: '/p/a.ts', failed: true }), "Couldn't edit a.ts"],
  [step('edit', { edits: [{ path: 'a.ts', kind: 'delete' }], filePath: 'a.ts' }), 'Deleted a.ts'],
  [step('edit', { edits: [{ path: 'src/a.ts', kind: 'add' }, { path: 'b.ts' }] }), 'Edited a.ts, b.ts'],
  [step('search', { toolName: 'LS', target: 'src' }), 'Listed src'],
  [step('search', { toolName: 'mcp__fs__list_directory', target: '.' }), 'Listed this folder'],
  [step('fetch', { target: 'example.org', failed: true }), "Couldn't read example.org"],
  [step('app', { toolName: 'ToolSearch' }), 'Used an app: tool search'],
  [step('app', { toolName: 'AskUserQuestion' }), 'Asked you a question'],
  [step('app', { mcpServer: 'github', mcpTool: 'create_issue' }), 'Used an app: github · create_issue'],
  [step('app', { mcpServer: 'tarn_apps', mcpTool: 'GMAIL_SEND_EMAIL' }), 'Tarn Apps: Gmail send email'],
  [step('task', { target: 'Watch the tide' }), 'Background task: Watch the tide'],
  [step('task', { toolName: 'TodoWrite' }), 'Updated plan'],
  [step('event', { target: 'context-compaction' }), 'Made room in the conversation'],
  [step('event'), 'Something changed in the conversation'],
  [step('tool', { label: 'Deploy preview' }), 'Deploy preview'],
  [step('tool'), 'Used a tool'],
])('describes %j as "%s"', (work, sentence) => expect(stepText(work)).toBe(sentence))

test.each<[WorkStep, object]>([
  [step('edit', { running: true, filePath: '/p/a.ts' }), { verb: 'Editing', object: 'a.ts', mono: true }],
  [
    step('run', { command: 'npm test', description: 'Run the tests' }),
    { verb: 'Ran', object: 'Run the tests' },
  ],
  [step('run', { command: 'npm test' }), { verb: 'Ran', object: 'npm test', mono: true }],
  [step('run', { command: 'rg TODO', description: 'Look' }), { verb: 'Searched', object: 'for TODO' }],
  [step('search', { target: 'TODO', running: true }), { verb: 'Searching', object: 'TODO' }],
  [step('read', { failed: true }), { verb: "Couldn't read file" }],
  [step('look'), { verb: 'Looked at an image' }],
])('the row of %j is %j', (work, row) => expect(stepRowParts(work)).toEqual(row))

test('shows rows in Chinese if the app is in Chinese', () => {
  language.now = 'zh'
  expect(stepRowParts(step('read', { filePath: '/p/a.ts', running: true })).verb).toBe('正在读取')
  expect(stepText(step('agent', { message: { sender: ' ', body: 'hi', at: 0 } }))).toBe('已收到消息')
  expect(stepText(step('edit', { filePath: 'a.ts', failed: true }))).toBe('无法编辑 a.ts')
  expect(stepText(step('app', { mcpServer: 'tarn_apps', mcpTool: 'COMPOSIO_SEARCH_TOOLS' }))).toBe(
    'Tarn 应用：查找可用操作',
  )
})

test('only commands that are shown literally have a prefix', () => {
  expect(commandStepParts(step('run', { target: 'make all' }))).toEqual({
    prefix: 'Ran ',
    command: 'make all',
  })
  expect(commandStepParts(step('run', { command: 'make all' }))).toEqual({
    prefix: 'Ran ',
    command: 'make all',
  })
  for (const other of [
    { target: 'git log' },
    { target: 'bash' },
    { command: 'cat a' },
    { command: 'a', declined: true as const },
  ])
    expect(commandStepParts(step('run', other))).toBeUndefined()
})

test('a failed read counts as failed unless the user declined it', () => {
  expect(isFailedReadStep(step('read', { failed: true }))).toBe(true)
  expect(isFailedReadStep(step('read', { failed: true, declined: true }))).toBe(false)
  expect(isFailedReadStep(step('edit', { failed: true }))).toBe(false)
})

test('a failed step says so exactly once', () => {
  const textOf = (row: WorkStep) => [stepText(row), failedStepLabel(row)].filter(Boolean).join(' · ')
  expect(textOf(step('edit', { failed: true }))).toBe('Edited a file · Failed')
  expect(textOf(step('edit', { failed: true, filePath: 'a.ts' }))).toBe("Couldn't edit a.ts")
  expect(textOf(step('fetch', { failed: true }))).toBe('Read a web page · Failed')
  expect(textOf(step('fetch', { failed: true, target: 'x.org' }))).toBe("Couldn't read x.org")
})

describe('the summary line of a turn', () => {
  const label = (more: Partial<CollapsedTurnWork>) => foldLabel({ live: true, entries: [], ...more })
  const runs = phase(step('read'), step('run'), step('run'), step('think'), step('run'))

  it('says what a running turn does or waits for', () => {
    expect(label({ entries: [runs] })).toBe('Working… · running 3 commands')
    expect(label({ entries: [runs], elapsedMs: 65_000 })).toBe('Worked for 1m 5s · running 3 commands')
    expect(label({ entries: [runs], waitingFor: 'question' })).toBe('Waiting for your answer')
    expect(label({})).toBe('Thinking…')
    const narration: WorkEntry = { type: 'narration', id: 'n', line: 'Checking the tests' }
    expect(label({ entries: [narration], waitingFor: 'approval' })).toBe(
      'Awaiting approval · Checking the tests',
    )
  })

  it('summarizes a finished turn', () => {
    expect(label({ live: false, summaryLine: 'Read 2 files', elapsedMs: 5000 })).toBe('Read 2 files')
    expect(label({ live: false, elapsedMs: 5000 })).toBe('Worked for 5s')
    expect(label({ live: false })).toBe('Done')
  })

  it('has an icon that fits all steps', () => {
    const icon = (...steps: WorkStep[]) => foldIcon({ live: false, entries: [phase(...steps)] })
    expect(icon(step('edit'), step('write'))).toBe('edit')
    expect(icon(step('run'), step('read'))).toBe('wrench')
    expect(icon(step('app', { icon: 'github' }), step('app'))).toBe('mcp')
    expect(icon(step('think'))).toBe('bookOpen')
    expect(stepIcon(step('app', { icon: 'tarn' }))).toBe('tarn')
  })
})

test('groups three or more consecutive finished reads into one row', () => {
  const readStep = (id: string, more: Partial<WorkStep> = {}) => step('read', { id, ...more })
  const rows = groupConsecutiveReadSteps([
    readStep('a'),
    readStep('b', { failed: true }),
    readStep('c'),
    readStep('d', { running: true }),
    readStep('e'),
    readStep('f'),
  ])
  expect(rows.map(row => (row.kind === 'step' ? row.step.id : `${row.id} ${row.failedCount}`))).toEqual([
    'read-group:a 1',
    'd',
    'e',
    'f',
  ])
})
