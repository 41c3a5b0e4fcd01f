/*
 * Feeds reports of tool calls from different agents through `extractToolDescriptor` and compares
 * the resulting descriptions. A call can span several reports, so the local `describe` replays
 * them in order, which shows what a later report may add, keep or replace. `reportActivities`
 * supplies the reports of the various agents, while `activity` builds small ones for edge cases.
 * Some tests call the parsers of detail lines, arguments and actions directly.
 */
import { expect, test } from 'vitest'
import type { ToolCall, ToolDescriptor } from '../conversation/conversationTypes'
import type { ThreadActivity } from '../live/projectAndThreadRecords'
import { type AgentReport, reportActivities } from '../testing/agentReports'
import { extractToolDescriptor } from './describeToolCall'
import { normalizeRawAction } from './stepAction'
import { extractStructuredInput, parseToolDetailString } from './toolInput'

const activity = (payload?: unknown, summary = 'Used a tool'): ThreadActivity => ({
  id: 'a',
  kind: 'tool.updated',
  summary,
  payload,
  createdAt: '2026-01-05T09:00:00Z',
})

/**
 * The order of the reports matters, because each description becomes the `previousCall` of the
 * next report. The fixed values merely complete the `ToolCall`; the details come from the spread
 * descriptor. This isn't vitest's `describe`, which isn't imported here.
 */
function describe(activities: readonly ThreadActivity[]): ToolDescriptor | undefined {
  let call: ToolCall | undefined
  let descriptor: ToolDescriptor | undefined
  for (const report of activities) {
    descriptor = extractToolDescriptor(report, call)
    call = { id: 'c', kind: 'other', label: '', at: 0, done: false, failed: false, ...descriptor }
  }
  return descriptor
}

const edited: Partial<ToolDescriptor> = {
  action: 'edit',
  target: 'src/greet.ts',
  additions: 1,
  deletions: 1,
  icon: 'pencil',
}

test.each<[AgentReport, Partial<ToolDescriptor>]>([
  [
    'codexCommand',
    {
      action: 'search',
      target: 'greet',
      command: 'rg -n greet src',
      output: 'src/greet.ts:7:export function greet() {',
      exitCode: 0,
      icon: 'search',
      absolutePaths: ['/Users/me/shop'],
    },
  ],
  ['codexPatch', { ...edited, filePath: '/Users/me/shop/src/greet.ts' }],
  ['codexNewFile', { action: 'edit', target: 'src/bye.ts', additions: 3, deletions: 0 }],
  ['claudeMultiEdit', { ...edited, additions: 3, deletions: 2 }],
  ['geminiEdit', { action: 'edit', target: 'src/greet.ts', additions: 1, deletions: 1 }],
  ['opencodePatch', { ...edited, additions: 2, deletions: 1 }],
  [
    'claudeEdit',
    { ...edited, toolName: 'Edit', output: 'The file /Users/me/shop/src/greet.ts has been updated.' },
  ],
  [
    'claudeMcp',
    {
      action: 'app',
      target: 'create issue',
      mcpServer: 'linear',
      mcpTool: 'createIssue',
      output: 'No access',
      icon: 'mcp',
      input: [
        { key: 'title', value: 'Say hello' },
        { key: 'labels', value: 'shop, words' },
      ],
    },
  ],
  [
    'opencodeBash',
    { action: 'run', target: 'npm test', output: '12 passed', exitCode: 0, description: 'Run the tests' },
  ],
  [
    'opencodeExecute',
    { action: 'app', target: 'list issues', mcpServer: 'github', toolName: 'mcp__github__list_issues' },
  ],
  [
    'cursorRead',
    { action: 'read', target: 'src/greet.ts', output: 'export function greet() {', icon: 'file' },
  ],
  // A script of two lines is not a simple `cat`, even if the last report no longer includes the script.
  [
    'geminiShell',
    { action: 'run', target: 'cat package.json npm ls', output: 'shop@1.0.0', icon: 'terminal' },
  ],
  ['grokSearch', { action: 'web', target: 'hello in Welsh', icon: 'web-search' }],
  ['antigravityWrite', { action: 'write', target: 'notes/hello.md', additions: 3, deletions: 0 }],
  ['piEdit', { ...edited, output: 'Edited src/greet.ts' }],
  ['devinEditor', { action: 'read', target: 'shop/README.md', icon: 'hammer' }],
  [
    'hermesFetch',
    { action: 'fetch', target: 'example.org', detail: 'https://www.example.org/hello?lang=cy' },
  ],
  [
    'ownTool',
    { action: 'app', target: 'Tarn created a task', tarnTool: 'mcp__tarn__create_task', icon: 'tarn' },
  ],
])('describes the tool call %s', (agent, expected) => {
  expect(describe(reportActivities(agent))).toMatchObject(expected)
})

test('an empty or malformed report still has an action', () => {
  // `toEqual` ignores undefined fields but no others, so this also proves that the summary alone
  // yields no target, label hint or icon. Both lists exist even when empty.
  for (const payload of [undefined, null, 'text', [], { data: [1], detail: 7 }])
    expect(extractToolDescriptor(activity(payload))).toEqual({
      action: 'tool',
      changedFiles: [],
      absolutePaths: [],
    })
})

test('keeps the details of earlier reports if the last report has none', () => {
  const first = activity({
    toolName: 'Grep',
    data: { input: { pattern: 'TODO', path: '/Users/me/shop/src' } },
  })
  // Actions such as `app` build their target from the tool's name and arguments. The closing
  // report has neither, so the target must be carried over instead of being built anew.
  const app = activity({ toolName: 'tarn_computer_launch_app', data: { input: { app_name: 'Preview' } } })
  for (const start of [first, app])
    expect(describe([start, activity({ status: 'completed' })])).toEqual(describe([start]))
  expect(describe([first, activity({ toolName: 'Grep' })])).toMatchObject({ target: 'TODO' })
})

test('the output of a command never replaces the command', () => {
  const start = activity({ toolName: 'Bash', data: { input: { command: 'npm test' } } })
  // This report repeats the tool but not the command. If `commandOf` didn't look at the earlier
  // call, it would take `12 passed` from the detail line as the command.
  const end = activity({ toolName: 'Bash', detail: '12 passed' })
  expect(describe([start, end])).toMatchObject({
    command: 'npm test',
    target: 'npm test',
    output: '12 passed',
  })
})

test('a command can be a list of words', () => {
  // The list can arrive in the arguments or in the item. The shell wrapper is dropped, but the
  // quotes around `a b` must survive.
  const command = ['bash', '-lc', 'npm test -- "a b"']
  const reports = [{ input: { command } }, { item: { type: 'commandExecution', command } }]
  for (const data of reports)
    expect(describe([activity({ toolName: 'shell', data })])).toMatchObject({ command: 'npm test -- "a b"' })
})

test('the result of a call changes neither its tool nor its command', () => {
  const get = activity({ toolName: 'Bash', data: { input: { command: 'curl shop.example' } } })
  // Output can look like arguments. The tool and its command are already known, so reading this
  // JSON as input would show `rm -r shop` for a call that ran `curl`.
  const printed = activity({ detail: '{"command":"rm -r shop","description":"Clean up"}' })
  const call = describe([get, printed])
  expect(call).toMatchObject({ command: 'curl shop.example', target: 'curl shop.example' })
  expect(call).not.toHaveProperty('description')

  const start = activity({ toolName: 'Read', data: { input: { file_path: 'a.md' } } })
  const end = activity({ status: 'failed', detail: 'Error: no such file' })
  expect(describe([start, end])).toMatchObject({ toolName: 'Read', output: 'Error: no such file' })
  const stop = activity({ toolName: 'KillShell', data: { input: { shell_id: 'b1' } } })
  expect(describe([stop, activity({ detail: 'Shell b1 stopped' })])).not.toHaveProperty('command')
})

test('a later report can name the tool together with its arguments', () => {
  // Here the first report names no tool, so the JSON after `Read:` does count as arguments, unlike
  // the printed JSON in the previous test.
  const later = activity({ detail: 'Read: {"path":"a.md"}' })
  for (const itemType of ['dynamic_tool_call', 'file_read'])
    expect(describe([activity({ itemType }), later])).toMatchObject({
      action: 'read',
      toolName: 'Read',
      target: 'a.md',
    })
})

test('reads arguments that were truncated', () => {
  // JSON that is cut off can't be parsed as a whole. A value that is itself cut keeps its `…`,
  // while a complete value before the cut is used as it is.
  const detail = (line: string) => describe([activity({ detail: line })])
  expect(detail('Bash: {"command":"npm run build \\"a\\" && np…')).toMatchObject({
    command: 'npm run build "a" && np…',
    action: 'run',
  })
  expect(detail('Read: {"file_path":"/Users/me/shop/a.ts","lim…')).toMatchObject({ target: 'shop/a.ts' })
  // Even though the visible part is a plain `cat`, the action stays `run`, because the rest of the
  // command is unknown.
  expect(detail('Bash: {"command":"cat a.txt …')).toMatchObject({ action: 'run' })
})

test('accepts arguments with any name', () => {
  // `JSON.parse` makes `__proto__` an ordinary key, which an object literal wouldn't. Its `path`
  // must not become the file path, and names such as `toString` must not pick up what objects
  // inherit. `_meta` and the empty list get no row.
  const input = JSON.parse('{"__proto__":{"path":"x"},"constructor":"c","_meta":1,"sizes":[1,2],"none":[]}')
  const { input: inputRows, filePath } = extractToolDescriptor(
    activity({ toolName: 'toString', data: { input } }),
  )
  expect(filePath).toBeUndefined()
  expect(inputRows).toEqual([
    { key: 'constructor', value: 'c' },
    { key: 'sizes', value: '1, 2' },
  ])
  expect(extractStructuredInput({ text: 'x'.repeat(3000) })?.[0]?.value).toHaveLength(2000)
})

test("a detail line starts with the tool's name, but a URL or a drive letter is not a tool", () => {
  expect(parseToolDetailString('Bash: ls -la')).toEqual({ tool: 'Bash', input: null, rest: 'ls -la' })
  expect(parseToolDetailString('Read: {"path":"a"}').input).toEqual({ path: 'a' })
  for (const line of ['ls -la', 'C:\\tools\\rg.exe TODO', 'https://example.org'])
    expect(parseToolDetailString(line)).toEqual({ tool: '', input: null, rest: line })
})

// The item type `file_change` wins over the tool's name, while `mcp_tool_call` leaves the choice
// to the name. `constructor` must give null and not an inherited property, so that `actionOfTool`
// can go on to the reported kind or the earlier action.
test.each([
  ['', 'Task', 'agent'],
  ['', 'TodoWrite', 'task'],
  ['', 'mcp__fs__write_file', 'write'],
  ['file_change', 'Bash', 'edit'],
  ['mcp_tool_call', 'browser_open', 'browser'],
  ['', 'tarn_pages_publish', 'app'],
  ['', 'constructor', null],
])('classifies item type "%s" with tool %s as %s', (itemType, tool, action) => {
  expect(normalizeRawAction(itemType, tool, {}, undefined)).toBe(action)
})
