// A sample tool call of each agent, as the reports that the agent sends from start to end. `src/tarn/tools` reads all
// these formats.
import type { ThreadActivity } from '../live/projectAndThreadRecords'

/**
 * Deliberately loose, since each agent nests its fields differently. The compiler therefore only
 * checks that a report is an object with string keys; a misspelled field inside a sample goes
 * unnoticed.
 */
type Payload = Record<string, unknown>

/**
 * One hunk without file headers, because the samples that use it, `codexPatch` and `piEdit`, give
 * the path in a field beside it. The counts in the header must match the body: two context lines
 * plus the removed one make 3 old lines, and the same two plus the added one make 3 new lines.
 * Whoever adds a line here has to raise the counts too.
 */
const DIFF = '@@ -7,3 +7,3 @@\n export function greet() {\n-  return "hi"\n+  return "hello"\n }'

/**
 * The order within each list matters, because `reportActivities` derives kind, ID and time from
 * the position. Reports of one list belong to the same call and must repeat its ID, which sits in
 * a different place for different agents: `data.item.id`, `toolCallId`, `callID` or `callId`.
 * Sometimes that ID is the only link: the second report of `claudeMcp` has neither an item type
 * nor a tool name, just `toolu_02Ab` and the failed result. `satisfies` checks the lists yet keeps
 * their exact names, which a plain `Record<string, Payload[]>` annotation would widen to any
 * string.
 */
export const AGENT_REPORTS = {
  codexCommand: [
    {
      itemType: 'command_execution',
      title: 'Ran a command',
      detail: "/bin/zsh -lc 'rg -n greet src'",
      status: 'inProgress',
      data: {
        item: {
          type: 'commandExecution',
          id: 'call_J7f2',
          command: "/bin/zsh -lc 'rg -n greet src'",
          cwd: '/Users/me/shop',
          commandActions: [{ type: 'search', query: 'greet', path: 'src' }],
        },
      },
    },
    {
      itemType: 'command_execution',
      title: 'Ran a command',
      detail: "/bin/zsh -lc 'rg -n greet src'",
      status: 'completed',
      data: {
        item: {
          type: 'commandExecution',
          id: 'call_J7f2',
          command: "/bin/zsh -lc 'rg -n greet src'",
          aggregatedOutput: 'src/greet.ts:7:export function greet() {\n',
          exitCode: 0,
        },
      },
    },
  ],
  codexPatch: [
    {
      itemType: 'file_change',
      title: 'File change',
      status: 'completed',
      data: {
        item: {
          type: 'fileChange',
          id: 'call_p1',
          changes: [{ path: '/Users/me/shop/src/greet.ts', kind: { type: 'update' }, diff: DIFF }],
        },
      },
    },
  ],
  // For a new file, Codex sends the text instead of a diff.
  codexNewFile: [
    {
      itemType: 'file_change',
      title: 'File change',
      status: 'completed',
      data: {
        item: {
          type: 'fileChange',
          id: 'call_p2',
          changes: [{ path: '/Users/me/shop/src/bye.ts', kind: { type: 'add' }, diff: 'one\n\ntwo\n' }],
        },
      },
    },
  ],
  claudeEdit: [
    {
      itemType: 'file_change',
      title: 'File change',
      detail: 'Edit: {"file_path":"/Users/me/shop/src/greet.ts"}',
      data: {
        toolName: 'Edit',
        toolCallId: 'toolu_01Qx',
        input: { file_path: '/Users/me/shop/src/greet.ts', old_string: '"hi"', new_string: '"hello"' },
      },
    },
    {
      itemType: 'file_change',
      status: 'completed',
      data: {
        toolName: 'Edit',
        toolCallId: 'toolu_01Qx',
        input: { file_path: '/Users/me/shop/src/greet.ts', old_string: '"hi"', new_string: '"hello"' },
        result: { content: 'The file /Users/me/shop/src/greet.ts has been updated.' },
      },
    },
  ],
  claudeMultiEdit: [
    {
      itemType: 'file_change',
      data: {
        toolName: 'MultiEdit',
        toolCallId: 'toolu_03Cd',
        input: {
          file_path: '/Users/me/shop/src/greet.ts',
          edits: [
            { old_string: '"hi"', new_string: '"hello"' },
            { old_string: 'a', new_string: 'b\nc' },
          ],
        },
      },
    },
  ],
  claudeMcp: [
    {
      itemType: 'mcp_tool_call',
      title: 'MCP tool call',
      data: {
        toolName: 'mcp__linear__createIssue',
        toolCallId: 'toolu_02Ab',
        input: { title: 'Say hello', labels: ['shop', 'words'] },
      },
    },
    { status: 'failed', data: { toolCallId: 'toolu_02Ab', result: { isError: true, content: 'No access' } } },
  ],
  opencodeBash: [
    {
      itemType: 'command_execution',
      data: {
        toolCallId: 'prt_1',
        toolName: 'bash',
        state: { status: 'running', input: { command: 'npm test', description: 'Run the tests' } },
        input: { command: 'npm test', description: 'Run the tests' },
      },
    },
    {
      itemType: 'command_execution',
      status: 'completed',
      data: { toolCallId: 'prt_1', toolName: 'bash', output: '12 passed\n\nExit code: 0' },
    },
  ],
  opencodePatch: [
    {
      itemType: 'file_change',
      title: 'apply_patch',
      data: {
        callID: 'prt_3',
        tool: 'apply_patch',
        input: {
          patchText:
            '*** Begin Patch\n*** Update File: src/greet.ts\n@@\n-  return "hi"\n+  return "hello"\n*** Add File: src/bye.ts\n+bye\n*** End Patch',
        },
      },
    },
  ],
  opencodeExecute: [
    {
      itemType: 'dynamic_tool_call',
      data: {
        toolCallId: 'prt_2',
        toolName: 'execute',
        state: { input: { code: 'return await github.list_issues({ repo: "shop" })' } },
      },
    },
  ],
  // The next agents use the same protocol: one call, then updates that contain only what is new.
  cursorRead: [
    {
      title: 'Read File',
      data: { toolCallId: 'tool_9', kind: 'read', rawInput: { toolName: 'read_file', path: 'src/greet.ts' } },
    },
    {
      data: { toolCallId: 'tool_9', rawOutput: { content: 'export function greet() {' } },
      status: 'completed',
    },
  ],
  geminiEdit: [
    { title: 'Edit `src/greet.ts`', data: { toolCallId: 'replace-3', kind: 'edit' } },
    {
      title: 'Edit `src/greet.ts`',
      status: 'completed',
      data: {
        toolCallId: 'replace-3',
        kind: 'edit',
        content: [{ type: 'diff', path: '/Users/me/shop/src/greet.ts', oldText: '"hi"', newText: '"hello"' }],
      },
    },
  ],
  geminiShell: [
    {
      title: 'cat package.json && npm ls',
      data: {
        toolCallId: 'run_shell_command-17',
        rawInput: { _toolName: 'run_shell_command', command: 'cat package.json\nnpm ls', directory: 'web' },
      },
    },
    { data: { toolCallId: 'run_shell_command-17', rawOutput: 'shop@1.0.0' }, status: 'completed' },
  ],
  grokSearch: [
    {
      itemType: 'web_search',
      title: 'Web search',
      data: { toolCallId: 'g1', toolName: 'web_search', arguments: '{"query":"hello in Welsh"}' },
    },
  ],
  antigravityWrite: [
    {
      detail: 'write_to_file: {"path":"notes/hello.md","content":"# Hello\\n\\nWelcome."}',
      data: { toolCallId: 'a1' },
    },
  ],
  piEdit: [
    {
      itemType: 'file_change',
      data: {
        toolCallId: 'pi_3',
        toolName: 'edit',
        args: { path: 'src/greet.ts', edits: [{ oldText: '"hi"', newText: '"hello"' }] },
        partialResult: { output: 'Editing' },
      },
    },
    {
      itemType: 'file_change',
      status: 'completed',
      data: {
        toolCallId: 'pi_3',
        toolName: 'edit',
        result: {
          content: [{ type: 'text', text: 'Edited src/greet.ts' }],
          details: { path: 'src/greet.ts', diff: DIFF },
        },
      },
    },
  ],
  devinEditor: [
    {
      itemType: 'dynamic_tool_call',
      data: {
        toolCallId: 'd1',
        toolName: 'str_replace_based_edit_tool',
        params: { command: 'view', path: '/home/ubuntu/shop/README.md' },
      },
    },
  ],
  hermesFetch: [
    { data: { callId: 'h1', tool: 'fetch_url', params: { url: 'https://www.example.org/hello?lang=cy' } } },
  ],
  ownTool: [
    {
      itemType: 'mcp_tool_call',
      data: {
        item: {
          id: 'm1',
          type: 'mcpToolCall',
          server: 'tarn',
          tool: 'create_task',
          arguments: { title: 'Greet' },
        },
      },
    },
  ],
} satisfies Record<string, Payload[]>

/**
 * Taken from the keys above, so a new sample can be requested as soon as it is added, and a
 * misspelled name doesn't compile.
 */
export type AgentReport = keyof typeof AGENT_REPORTS

/**
 * Wraps each report of a sample in an activity, in the same order. Payloads are passed on by
 * reference, so a caller that changes one changes the sample for every later call. All samples
 * share one turn and the same start time, and repeated calls for one name give the same IDs.
 */
export function reportActivities(name: AgentReport): ThreadActivity[] {
  // Widens the sample's exact type to plain payloads, so that the callback below handles all
  // samples alike.
  const reports: readonly Payload[] = AGENT_REPORTS[name]
  return reports.map((payload, index) => {
    // Matters only from the second report on, because the first is checked before it. A list of
    // one, such as `codexPatch`, thus yields just `tool.started`, even though its payload says
    // `completed`. Two reports yield `tool.started` and `tool.completed`; with three, the middle
    // one would be `tool.updated`.
    const isLast = index === reports.length - 1
    // The kind follows from the position alone, not from the payload's status: the failed second
    // report of `claudeMcp` still becomes `tool.completed`. IDs join name and position, as in
    // `codexCommand-0` and `codexCommand-1`, so those of different samples don't collide. The
    // position also serves as the seconds of a fixed UTC time, giving 09:00:00 and then 09:00:01,
    // so the result depends on neither the clock nor the time zone, and sorting by time keeps the
    // order of the reports.
    return {
      id: `${name}-${index}`,
      kind: index === 0 ? 'tool.started' : isLast ? 'tool.completed' : 'tool.updated',
      summary: 'Used a tool',
      payload,
      turnId: 'turn-1',
      createdAt: new Date(Date.UTC(2026, 0, 5, 9, 0, index)).toISOString(),
    }
  })
}
