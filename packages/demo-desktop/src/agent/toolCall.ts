// Tool calls of an agent, and the format in which each agent program reports them. Phones must understand all of these
// formats.
import { unifiedDiff } from '../machine/unifiedDiff.ts'

export type ToolCall =
  | { do: 'run'; command: string; output: string; about?: string; exitCode?: number }
  | { do: 'read'; path: string; content: string }
  | { do: 'search'; pattern: string; in: string; found: string[] }
  /** An empty `before` creates the file. Paths are relative to the agent's working folder. */
  | { do: 'edit'; path: string; before: string; after: string }
  | { do: 'look up'; query: string; found: string }
  | { do: 'fetch'; url: string; content: string }
  | { do: 'use'; server: string; tool: string; input: Record<string, unknown>; output: string }
  | { do: 'delegate'; title: string; prompt: string; outcome: string }

export type ThreadActivityPayload = Record<string, unknown>

/** What the desktop records for a tool call: one activity when the call starts, and another one when it ends. */
export interface ToolCallActivity {
  /** One-line description that the desktop shows. */
  summary: string
  started: ThreadActivityPayload
  completed: ThreadActivityPayload
}

/**
 * Returns what a tool call looks like in the format of one agent program. `begin` is part of both activities, and `end`
 * only of the second one.
 */
type FormatToolCall = (
  id: string,
  cwd: string,
  work: ToolCall,
) => { begin: ThreadActivityPayload; end: ThreadActivityPayload }

export function reportToolCall(
  provider: string,
  id: string,
  cwd: string,
  toolCall: ToolCall,
): ToolCallActivity {
  const format = formatters.get(provider) ?? formatForClientProtocol
  const { begin, end } = format(id, cwd, toolCall)
  const failed = toolCall.do === 'run' && (toolCall.exitCode ?? 0) !== 0
  const shared = { itemType: itemTypes[toolCall.do], title: toolSummaries[toolCall.do] }
  return {
    summary: toolSummaries[toolCall.do],
    started: { ...shared, status: 'inProgress', ...begin },
    completed: { ...shared, status: failed ? 'failed' : 'completed', ...begin, ...end },
  }
}

const itemTypes: Record<ToolCall['do'], string> = {
  run: 'command_execution',
  read: 'dynamic_tool_call',
  search: 'dynamic_tool_call',
  edit: 'file_change',
  'look up': 'web_search',
  fetch: 'dynamic_tool_call',
  use: 'mcp_tool_call',
  delegate: 'collab_agent_tool_call',
}

const toolSummaries: Record<ToolCall['do'], string> = {
  run: 'Ran a command',
  read: 'Read file',
  search: 'Searched files',
  edit: 'Edited a file',
  'look up': 'Searched the web',
  fetch: 'Read a page',
  use: 'Used a tool',
  delegate: 'Started an agent',
}

/** Claude sends the tool's name and input when a call starts, and adds the result when the call ends. */
const formatForClaude: FormatToolCall = (id, cwd, work) => {
  const [toolName, input, output] = claudeToolCall(cwd, work)
  const data = { toolName, toolUseId: id, input }
  const failed = work.do === 'run' && (work.exitCode ?? 0) !== 0
  const text = failed ? `${output}\nExit code: ${work.exitCode}` : output
  return {
    begin: { detail: `${toolName}: ${JSON.stringify(input)}`, data },
    end: { data: { ...data, result: { content: [{ type: 'text', text }], isError: failed } } },
  }
}

/** Also used for other agent programs, because their tools are similar to Claude's. */
function claudeToolCall(
  cwd: string,
  work: ToolCall,
): [tool: string, input: ThreadActivityPayload, output: string] {
  switch (work.do) {
    case 'run':
      return [
        'Bash',
        { command: work.command, ...(work.about && { description: work.about }) },
        work.output || '(no output)',
      ]
    case 'read':
      return ['Read', { file_path: `${cwd}/${work.path}` }, work.content]
    case 'search':
      return ['Grep', { pattern: work.pattern, path: `${cwd}/${work.in}` }, work.found.join('\n')]
    case 'edit':
      return work.before
        ? ['Edit', { file_path: `${cwd}/${work.path}`, ...replacedText(work) }, 'The file was updated.']
        : ['Write', { file_path: `${cwd}/${work.path}`, content: work.after }, 'The file was created.']
    case 'look up':
      return ['WebSearch', { query: work.query }, work.found]
    case 'fetch':
      return ['WebFetch', { url: work.url, prompt: 'What does it say?' }, work.content]
    case 'use':
      return [`mcp__${work.server}__${work.tool}`, work.input, work.output]
    case 'delegate':
      return ['Task', { description: work.title, prompt: work.prompt }, work.outcome]
  }
}

/**
 * Returns the changed lines as input for Claude's editing tool: `old_string` is the text before the edit, and
 * `new_string` the text after it.
 */
function replacedText({ before, after }: { before: string; after: string }) {
  const old = before.split('\n')
  const now = after.split('\n')
  let start = 0
  while (start < old.length - 1 && start < now.length - 1 && old[start] === now[start]) start++
  let end = 0
  while (
    end < old.length - start - 1 &&
    end < now.length - start - 1 &&
    old.at(-1 - end) === now.at(-1 - end)
  ) {
    end++
  }
  // With an empty `old_string`, Claude's editing tool would create a new file. So include lines above the change until
  // there is some text.
  const hasText = () => old.slice(start, old.length - end).some(line => line.trim())
  while (start > 0 && !hasText()) start--
  const cut = (lines: string[]) => lines.slice(start, lines.length - end).join('\n')
  return { old_string: cut(old), new_string: cut(now) }
}

/**
 * Codex sends an `item` when a tool call starts. When the call ends, it sends the item again, with the output and exit
 * code.
 */
const formatForCodex: FormatToolCall = (id, cwd, work) => {
  const item = (fields: ThreadActivityPayload, done: ThreadActivityPayload = {}) => ({
    begin: { data: { item: { id, ...fields, status: 'inProgress' } } },
    end: { data: { item: { id, ...fields, ...done, status: 'completed' } } },
  })
  // Codex has no tools for reading and searching. It runs commands, and describes their purpose in `commandActions`.
  const command = (
    line: string,
    output: string,
    exitCode: number,
    commandActions: ThreadActivityPayload[],
  ) => {
    const fields = {
      type: 'commandExecution',
      command: `/bin/bash -lc ${shellQuote(line)}`,
      cwd,
      commandActions,
    }
    const { begin, end } = item(fields, { aggregatedOutput: output, exitCode, durationMs: 840 })
    return { begin: { itemType: 'command_execution', ...begin }, end }
  }
  switch (work.do) {
    case 'run':
      return command(work.command, work.output, work.exitCode ?? 0, [
        { type: 'unknown', command: work.command },
      ])
    case 'read':
      return command(`sed -n '1,200p' ${work.path}`, work.content, 0, [{ type: 'read', path: work.path }])
    case 'search':
      return command(`rg -n ${shellQuote(work.pattern)} ${work.in}`, work.found.join('\n'), 0, [
        { type: 'search', query: work.pattern, path: work.in },
      ])
    case 'edit': {
      const type = work.before ? 'update' : 'add'
      const diff = unifiedDiff(work.path, work.before, work.after)
      return item({ type: 'fileChange', changes: [{ path: `${cwd}/${work.path}`, kind: { type }, diff }] })
    }
    case 'look up':
      return item({ type: 'webSearch', query: work.query })
    case 'fetch':
      return command(`curl -s ${work.url}`, work.content, 0, [{ type: 'unknown' }])
    case 'use':
      return item(
        { type: 'mcpToolCall', server: work.server, tool: work.tool, arguments: work.input },
        { result: { content: [{ type: 'text', text: work.output }] } },
      )
    case 'delegate':
      return item(
        {
          type: 'collabAgentToolCall',
          tool: 'spawn_agent',
          arguments: { title: work.title, prompt: work.prompt },
        },
        { result: { content: work.outcome } },
      )
  }
}

/** Quotes text for a shell: in single quotes, or in double quotes if the text itself contains single quotes. */
const shellQuote = (text: string) =>
  text.includes("'") ? `"${text.replace(/[\\"$`]/g, character => `\\${character}`)}"` : `'${text}'`

/** OpenCode writes tool names in lower case, and reports the status of a call in a `state` object. */
const formatForOpenCode: FormatToolCall = (id, cwd, work) => {
  const [claudeTool, input, output] = claudeToolCall(cwd, work)
  const tool = claudeTool.toLowerCase()
  const data = { callID: id, tool, input, state: { status: 'running', input } }
  const exit = work.do === 'run' ? (work.exitCode ?? 0) : undefined
  const diff = work.do === 'edit' ? unifiedDiff(work.path, work.before, work.after) : undefined
  return {
    begin: { data },
    end: {
      data: {
        ...data,
        state: { status: 'completed', input },
        output,
        ...(exit !== undefined && { exitCode: exit }),
        ...(diff && { filePath: input.file_path, diff }),
      },
    },
  }
}

/**
 * Pi sends the tool's arguments when a call starts. When the call ends, it adds the diff of an edit, or the output of
 * any other tool.
 */
const formatForPi: FormatToolCall = (id, cwd, work) => {
  const [claudeTool, args, output] = claudeToolCall(cwd, work)
  const toolName = claudeTool.toLowerCase()
  const details = work.do === 'edit' ? { diff: unifiedDiff(work.path, work.before, work.after) } : { output }
  const exit = work.do === 'run' ? { exitCode: work.exitCode ?? 0 } : {}
  return {
    begin: { toolName, data: { toolCallId: id, toolName, args } },
    end: {
      data: {
        toolCallId: id,
        toolName,
        args,
        result: { content: [{ type: 'text', text: output }], details, ...exit },
      },
    },
  }
}

/** The format of all other agents. Their common protocol calls a tool's input `rawInput` and its output `rawOutput`. */
const formatForClientProtocol: FormatToolCall = (id, cwd, work) => {
  const [claudeTool, input, output] = claudeToolCall(cwd, work)
  const data = {
    toolCallId: id,
    kind: work.do,
    rawInput: { _toolName: claudeTool.toLowerCase(), ...input, cwd },
  }
  const rawOutput =
    work.do === 'run' ? { exitCode: work.exitCode ?? 0, stdout: output, stderr: '' } : { content: output }
  return { begin: { data }, end: { data: { ...data, rawOutput } } }
}

const formatters: ReadonlyMap<string, FormatToolCall> = new Map([
  ['claudeAgent', formatForClaude],
  ['codex', formatForCodex],
  ['opencode', formatForOpenCode],
  ['pi', formatForPi],
  ['omp', formatForPi],
])
