/*
 * Checks how a run of tool calls becomes one line of text, how a single call gets its category,
 * and how arguments are read back from the text of a call. Small builders make the log entries.
 * `line` summarizes them and then words the result in one language, so most expectations cover
 * counting and wording together. The table and the last test check the classifier and the argument
 * parser on their own.
 */
import { describe, expect, it, test } from 'vitest'
import {
  classifyToolCallSummaryCategory,
  extractWebFetchUrl,
  isWorkRunNarrationEntry,
  type ToolGroupEntry,
} from './classifyToolLogEntries'
import { extractToolArgumentField, parseToolArgumentSummary } from './parseToolArgumentSummary'
import { summarizeToolCallGroup, summarizeToolCalls, toolCallGroupLine } from './toolGroupSummaries'

const call = (more: Partial<ToolGroupEntry>): ToolGroupEntry => ({ label: '', tone: 'tool', ...more })
/**
 * The detail has the form "name: JSON", which the argument parser splits again.
 */
const tool = (toolName: string, args: object = {}, more: Partial<ToolGroupEntry> = {}) =>
  call({ toolName, detail: `${toolName}: ${JSON.stringify(args)}`, ...more })
const read = (path: string, more: Partial<ToolGroupEntry> = {}) => tool('Read', { file_path: path }, more)
const run = (command: string, more: Partial<ToolGroupEntry> = {}) =>
  call({ itemType: 'command_execution', command, ...more })
/**
 * All paths get the same kind of change; with "add" the files count as created.
 */
const edit = (paths: string[], kind = 'update') =>
  call({
    itemType: 'file_change',
    changedFiles: paths,
    fileChangeKinds: new Map(paths.map(path => [path, kind])),
  })

/**
 * Without any tool call the summary is null, which passes through here and becomes undefined in
 * `english`.
 */
const line = (language: 'en' | 'zh', ...entries: ToolGroupEntry[]) => {
  const summary = summarizeToolCalls(entries)
  return summary && toolCallGroupLine(summary, language)
}
const english = (...entries: ToolGroupEntry[]) => line('en', ...entries)?.label

describe('the summary of a group', () => {
  it('counts each file and chat once, and distinguishes searches of code, files and the web', () => {
    expect(english(...['a', 'a', 'a', 'a', 'a'].map(path => read(path)))).toBe('Read a file')
    expect(english(read('a'), read('b'), read('b'), read('c'))).toBe('Read 3 files')
    expect(english(tool('WebSearch'), call({ itemType: 'web_search' }))).toBe('Searched the web 2 times')
    // This wording has no number, however many searches there were.
    expect(english(tool('Glob'), tool('find-files'))).toBe('Searched for files')
    // One of two searches is for file names, so neither special wording fits and the one for code
    // is used.
    expect(english(tool('Grep'), tool('Glob'))).toBe('Searched code 2 times')
    const message = (args: object) => tool('mcp__tarn__tarn_send_message', args)
    // Both spellings of the field name the chat "t", which counts once. The call without a chat
    // counts as another one, which makes 2.
    expect(english(message({ threadId: 't' }), message({ thread_id: 't' }), message({}))).toBe(
      'Messaged 2 other chats',
    )
  })

  it('shows two parts and combines the others', () => {
    // Four categories for three places: reads and commands are shown, and the search and the edit
    // become "2 more actions". The failed command still counts among the 3 commands.
    const log = [
      ...['a', 'b', 'a', 'b', 'b'].map(path => read(path)),
      run('npm test'),
      run('npm run build'),
      tool('Grep'),
      edit(['c']),
      run('npm run deploy', { toolStatus: 'failed' }),
    ]
    expect(line('en', ...log)).toEqual({
      label: 'Read 2 files, ran 3 commands, and 2 more actions',
      failed: ', 1 failed',
    })
    expect(line('zh', ...log)).toEqual({
      label: '读取了 2 个文件，运行了 3 条命令，另外 2 个操作',
      failed: '，1 次失败',
    })
  })

  it('puts unknown tools last', () => {
    // The unknown tool comes first in the log but last in the line.
    expect(english(call({}), run('npm test'))).toBe('Ran a command, used a tool')
    expect(english(call({}))).toBe('Used a tool')
  })

  it('leaves out reads that failed', () => {
    const failed = read('a', { toolStatus: 'failed' })
    // Failed reads give the line no part, but they are still counted as failed.
    expect(line('en', failed, failed)).toEqual({ label: '', failed: ', 2 failed' })
  })

  it('leaves out calls that the user declined', () => {
    const declined = run('rm -rf /', { toolStatus: 'cancelled' })
    expect(english(declined, run('npm test'))).toBe('Ran a command')
    // Declined calls are neither counted nor failed, yet the summary exists because they are tool
    // calls.
    expect(line('en', declined, declined)).toEqual({ label: '', failed: null })
  })

  it('exists only for groups, and only for tool calls', () => {
    const thought = call({ label: 'Reasoning update completed' })
    // One entry with one file takes up one row, which is too few. With three files it takes up
    // three, so a single entry is enough.
    expect(summarizeToolCallGroup([edit(['a'])])).toBeNull()
    expect(summarizeToolCallGroup([edit(['a', 'b', 'c'])])?.label).toBe('Edited 3 files')
    expect(summarizeToolCallGroup([edit(['a', 'b', 'c'], 'add')])?.label).toBe('Created 3 files')
    // The thought adds the second row that the group needs, but no words.
    expect(summarizeToolCallGroup([edit(['a']), thought])?.label).toBe('Edited a file')
    // There are enough rows here, but no tool call to summarize.
    expect(summarizeToolCallGroup([thought, thought])).toBeNull()
    expect(isWorkRunNarrationEntry({ ...thought, tone: 'error' })).toBe(false)
    expect(
      english(thought, call({ itemType: 'image_generation' }), call({ subagentAction: true })),
    ).toBeUndefined()
  })
})

// The near misses matter: a leading `cd` is skipped, the title must start with a capital "Read",
// and a fetch needs a full URL. "constructor" is a property that plain objects inherit, so a
// careless lookup would find it.
test.each<[ToolGroupEntry, string]>([
  [run('cat notes.md'), 'read'],
  [run('cd app && rg -n TODO src'), 'search'],
  [run('npm test'), 'command'],
  [call({ itemType: 'command_execution', toolName: 'Bash', toolTitle: 'Read notes.md' }), 'read'],
  [call({ itemType: 'command_execution', toolName: 'Bash', toolTitle: 'read notes.md' }), 'command'],
  [tool('WebFetch', { url: 'https://x.org/a' }), 'fetch'],
  [tool('WebFetch', { url: 'x.org/a' }), 'tool'],
  [call({ itemType: 'collab_agent_tool_call' }), 'agent'],
  [call({ itemType: 'mcp_tool_call', toolName: 'constructor' }), 'tool'],
  [call({ requestKind: 'file-read' }), 'read'],
])('%j counts as %s', (entry, category) => expect(classifyToolCallSummaryCategory(entry)).toBe(category))

test('reads the arguments of a call from the line that summarizes them', () => {
  expect(parseToolArgumentSummary('Read: {"path": "a"}')).toEqual({ toolName: 'Read', args: { path: 'a' } })
  expect(parseToolArgumentSummary('see {"path": "a"}')).toEqual({ toolName: null, args: { path: 'a' } })
  expect(parseToolArgumentSummary('} no {')).toBeNull()
  const nested = 'x: {"options": {"path": " a b "}}'
  expect(extractToolArgumentField(nested, ['path'])).toBe('a b')
  // This JSON can be parsed, so with `whenUnparsed` the nested field isn't searched for. The "…"
  // in the next case breaks the JSON, and the scan finds the path.
  expect(extractToolArgumentField(nested, ['path'], { fallbackScan: 'whenUnparsed' })).toBeNull()
  expect(extractToolArgumentField('x: {"path": "a", …}', ['path'], { fallbackScan: 'whenUnparsed' })).toBe(
    'a',
  )
  expect(extractWebFetchUrl(call({ toolName: 'fetch', detail: 'see https://x.org/a, then' }))).toBe(
    'https://x.org/a',
  )
})
