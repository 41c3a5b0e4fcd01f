/*
 * Checks how identifiers, payloads and pieces of code are resolved to a tool, and which label and
 * icons a step gets as a result. Most tests call the functions of `toolNames` directly, while the
 * last table goes through the two icon functions with whole rows. Labels are compared word for
 * word, so a changed wording in the tables behind them fails here. The language setting is shared
 * by all tests and is put back to English after each one.
 */
import { afterEach, expect, test } from 'vitest'
import { setLanguageSetting } from '@/i18n'
import { type ToolRowInput, toolRowBrandIcon, toolRowIcon } from './selectToolRowIcon'
import {
  detectOpenCodeExecuteCall,
  findMcpServerToolPair,
  humanizeToolIdentifier,
  isBrowserTool,
  isComputerTool,
  localizedTarnOrComputerLabel,
  splitMcpIdentifier,
  tarnToolIdentity,
} from './toolNames'

// Runs even after a failed test, so the switch to Chinese in the label test can't leak into later
// ones.
afterEach(() => {
  setLanguageSetting('en')
})

test('finds the MCP server and tool of a call, but not in deeply nested data', () => {
  const call = { server: 'github', tool: 'search_code' }
  // The outer "x" has no server beside it, so it is ignored and the search goes on into
  // `data.item`.
  expect(findMcpServerToolPair({ tool: 'x', data: { item: call } })).toEqual(call)
  expect(findMcpServerToolPair({ data: [{ result: call }] })).toEqual(call)
  // The pair sits at depth 5, one more than `MAX_DEPTH` allows; with one `data` less it would be
  // found.
  const deep = { data: { data: { data: { data: { data: call } } } } }
  expect(findMcpServerToolPair(deep)).toBeUndefined()
})

// The server ends at the first "__" after it, so "b__c" stays whole as the tool, while the label
// keeps only the last part, "c". In "mcp____x" the server is empty, so the whole text counts as
// the tool.
test.each([
  ['mcp__a__b__c', 'a', 'b__c', 'c'],
  ['mcp__github__createIssue', 'github', 'createIssue', 'create issue'],
  ['fs:read_file', 'fs', 'read_file', 'read file'],
  ['mcp____x', undefined, 'mcp____x', 'x'],
  ['plain_tool', undefined, 'plain_tool', 'plain tool'],
])('the MCP server of %s is %s', (identifier, server, tool, label) => {
  expect(splitMcpIdentifier(identifier)).toEqual(server ? { server, tool } : { tool })
  expect(humanizeToolIdentifier(identifier)).toBe(label)
})

// Repeated calls of one tool count once, two different tools give no result, and `JSON` is skipped
// as a built-in object. `tarn.searchTools(…)` counts both as a tool call and as a search, so
// neither result applies.
test.each([
  ['github.create_issue({ title })', { tool: 'mcp__github__create_issue' }],
  ['const a = tarn.read_thread (1); JSON.parse(a)', { tool: 'read_thread' }],
  ['a.b(); a.b()', { tool: 'mcp__a__b' }],
  ['a.b(); a.c()', undefined],
  ["searchTools('make a slide')", { search: 'make a slide' }],
  ["tarn.searchTools('make a slide')", undefined],
])('finds the only tool call, if any, in the code %s', (code, call) => {
  // The code may lie in `data.input` or in `data.state.input`, and the case of "execute" doesn't
  // matter. The same code under another tool name is ignored.
  expect(detectOpenCodeExecuteCall({ data: { input: { code } } }, 'execute')).toEqual(call)
  expect(detectOpenCodeExecuteCall({ data: { state: { input: { code } } } }, 'Execute')).toEqual(call)
  expect(detectOpenCodeExecuteCall({ data: { input: { code } } }, 'bash')).toBeUndefined()
})

test('recognizes computer and browser tools by all their names', () => {
  expect(isComputerTool('mcp__tarn__computer_click')).toBe('computer_click')
  expect(isComputerTool('Tarn.Computer-Click')).toBe('computer_click')
  expect(isComputerTool('Computer')).toBe('computer')
  // "computer_" must start the identifier or follow an underscore; here it follows an "r".
  expect(isComputerTool('supercomputer_click')).toBeNull()
  expect(isBrowserTool('mcp__tarn__browser-open')).toBe('browser_open')
  // The server alone makes "click" a browser tool, because its name contains "chrome".
  expect(isBrowserTool('click', 'chrome-devtools')).toBe('click')
  expect(isBrowserTool('click', 'github')).toBeNull()
})

test('labels of computer and browser steps name the app or page', () => {
  const app = (app_name: string) => localizedTarnOrComputerLabel('tarn_computer_launch_app', { app_name })
  expect(app('Preview')).toBe('Tarn opened an app (Preview)')
  // The limit of 48 characters includes the ellipsis, which leaves 47 for the name.
  expect(app('x'.repeat(60))).toBe(`Tarn opened an app (${'x'.repeat(47)}…)`)
  expect(localizedTarnOrComputerLabel('computer', {})).toBe('computer')
  const page = (url: string) => localizedTarnOrComputerLabel('browser_open', { url })
  expect(page('https://www.example.org:80/a?b')).toBe('example.org:80')
  expect(page('file:///tmp/a.txt')).toBe('file:///tmp/a.txt')
  setLanguageSetting('zh')
  // Must come last in this test, since the expectations above are in English.
  expect(localizedTarnOrComputerLabel('tarn_computer_click', {})).toBe('已点击屏幕')
})

test("distinguishes the desktop's own tools from others", () => {
  expect(tarnToolIdentity([undefined, 'bash', 'mcp__tarn__create_task'])).toBe('mcp__tarn__create_task')
  // The result is the form that has a wording, not the candidate as it was passed in.
  expect(tarnToolIdentity(['computer-click'])).toBe('tarn_computer_click')
  // "toString" exists on every ordinary object, so a plain property lookup in a table of names
  // would find it by mistake.
  expect(tarnToolIdentity(['toString', 'mcp__github__create_issue'])).toBeUndefined()
})

test.each<[ToolRowInput, string | null, string | null]>([
  [{ toolName: 'mcp__tarn__computer_screenshot' }, 'computer-use', null],
  [{ toolTitle: 'Computer Use: click' }, 'computer-use', null],
  [{ toolName: 'mcp__codex_apps__github_search', itemType: 'mcp_tool_call' }, 'github', 'skill-cube'],
  [{ toolName: 'browser_open' }, 'globe', null],
  [{ toolName: 'mcp__tarn__create_task' }, 'tarn', null],
  [{ toolName: 'mcp__x__y', itemType: 'mcpToolCall' }, 'mcp', 'skill-cube'],
  [{ itemType: 'webSearch', toolTitle: 'Search the web' }, null, 'web-search'],
  [{ toolName: 'hashline_read' }, null, 'file'],
  [{ toolName: 'find-files' }, null, 'search'],
  [{ itemType: 'fileChange', toolName: 'Read' }, null, 'pencil'],
  [{ itemType: 'imageGeneration' }, null, 'zap'],
  [{ itemType: 'dynamicToolCall' }, null, 'hammer'],
  [{ itemType: 'collabAgentToolCall' }, null, 'agent'],
  [{ command: 'git push' }, null, 'github'],
  [{ command: 'rg TODO | head' }, null, 'search'],
  [{ itemType: 'command_execution', rawCommand: 'cat a' }, null, 'file'],
  [{ requestKind: 'command' }, null, 'terminal'],
  [{}, null, null],
])('%j has the brand icon %s and the icon %s', (row, brand, icon) => {
  expect([toolRowBrandIcon(row), toolRowIcon(row)]).toEqual([brand, icon])
})
