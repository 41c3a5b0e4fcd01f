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
export interface RecordedToolCall {
  /** One-line description that the desktop shows. */
  summary: string
  started: ThreadActivityPayload
  completed: ThreadActivityPayload
}

/**
 * Returns what a tool call looks like in the format of one agent program. `begin` is part of both activities, and `end`
 * only of the second one.
 */
type ToolCallFormatter = (
  id: string,
  cwd: string,
  toolCall: ToolCall,
) => { begin: ThreadActivityPayload; end: ThreadActivityPayload }

export function formatToolCall(
  provider: string,
  id: string,
  cwd: string,
  toolCall: ToolCall,
): RecordedToolCall {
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
const formatForClaude: ToolCallFormatter = (id, cwd, toolCall) => {
  const [toolName, input, output] = claudeToolCall(cwd, toolCall)
  const data = { toolName, toolUseId: id, input }
  const failed = toolCall.do === 'run' && (toolCall.exitCode ?? 0) !== 0
  const text = failed ? `${output}\nExit code: ${toolCall.exitCode}` : output
  return {
    begin: { detail: `${toolName}: ${JSON.stringify(input)}`, data },
    end: { data: { ...data, result: { content: [{ type: 'text', text }], isError: failed } } },
  }
}

/** Also used for other agent programs, because their tools are similar to Claude's. */
function claudeToolCall(
  cwd: string,
  toolCall: ToolCall,
): [tool: string, input: ThreadActivityPayload, output: string] {
  switch (toolCall.do) {
    case 'run':
      return [
        'Bash',
        { command: toolCall.command, ...(toolCall.about && { description: toolCall.about }) },
        toolCall.output || '(no output)',
      ]
    case 'read':
      return ['Read', { file_path: `${cwd}/${toolCall.path}` }, toolCall.content]
    case 'search':
      return ['Grep', { pattern: toolCall.pattern, path: `${cwd}/${toolCall.in}` }, toolCall.found.join('\n')]
    case 'edit':
      return toolCall.before
        ? [
            'Edit',
            { file_path: `${cwd}/${toolCall.path}`, ...createEditInput(toolCall) },
            'The file was updated.',
          ]
        : [
            'Write',
            { file_path: `${cwd}/${toolCall.path}`, content: toolCall.after },
            'The file was created.',
          ]
    case 'look up':
      return ['WebSearch', { query: toolCall.query }, toolCall.found]
    case 'fetch':
      return ['WebFetch', { url: toolCall.url, prompt: 'What does it say?' }, toolCall.content]
    case 'use':
      return [`mcp__${toolCall.server}__${toolCall.tool}`, toolCall.input, toolCall.output]
    case 'delegate':
      return ['Task', { description: toolCall.title, prompt: toolCall.prompt }, toolCall.outcome]
  }
}

/**
 * Returns the changed lines as input for Claude's editing tool: `old_string` is the text before the edit, and
 * `new_string` the text after it.
 */
function createEditInput({ before, after }: { before: string; after: string }) {
  const oldLines = before.split('\n')
  const newLines = after.split('\n')
  let start = 0
  while (start < oldLines.length - 1 && start < newLines.length - 1 && oldLines[start] === newLines[start])
    start++
  let end = 0
  while (
    end < oldLines.length - start - 1 &&
    end < newLines.length - start - 1 &&
    oldLines.at(-1 - end) === newLines.at(-1 - end)
  ) {
    end++
  }
  // With an empty `old_string`, Claude's editing tool would create a new file. So include lines above the change until
  // there is some text.
  const hasText = () => oldLines.slice(start, oldLines.length - end).some(line => line.trim())
  while (start > 0 && !hasText()) start--
  const cut = (lines: string[]) => lines.slice(start, lines.length - end).join('\n')
  return { old_string: cut(oldLines), new_string: cut(newLines) }
}

/**
 * Codex sends an `item` when a tool call starts. When the call ends, it sends the item again, with the output and exit
 * code.
 */
const formatForCodex: ToolCallFormatter = (id, cwd, toolCall) => {
  const reportItem = (fields: ThreadActivityPayload, resultFields: ThreadActivityPayload = {}) => ({
    begin: { data: { item: { id, ...fields, status: 'inProgress' } } },
    end: { data: { item: { id, ...fields, ...resultFields, status: 'completed' } } },
  })
  // Codex has no tools for reading and searching. It runs commands, and describes their purpose in `commandActions`.
  const reportCommand = (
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
    const { begin, end } = reportItem(fields, { aggregatedOutput: output, exitCode, durationMs: 840 })
    return { begin: { itemType: 'command_execution', ...begin }, end }
  }
  switch (toolCall.do) {
    case 'run':
      return reportCommand(toolCall.command, toolCall.output, toolCall.exitCode ?? 0, [
        { type: 'unknown', command: toolCall.command },
      ])
    case 'read':
      return reportCommand(`sed -n '1,200p' ${toolCall.path}`, toolCall.content, 0, [
        { type: 'read', path: toolCall.path },
      ])
    case 'search':
      return reportCommand(
        `rg -n ${shellQuote(toolCall.pattern)} ${toolCall.in}`,
        toolCall.found.join('\n'),
        0,
        [{ type: 'search', query: toolCall.pattern, path: toolCall.in }],
      )
    case 'edit': {
      const type = toolCall.before ? 'update' : 'add'
      const diff = unifiedDiff(toolCall.path, toolCall.before, toolCall.after)
      return reportItem({
        type: 'fileChange',
        changes: [{ path: `${cwd}/${toolCall.path}`, kind: { type }, diff }],
      })
    }
    case 'look up':
      return reportItem({ type: 'webSearch', query: toolCall.query })
    case 'fetch':
      return reportCommand(`curl -s ${toolCall.url}`, toolCall.content, 0, [{ type: 'unknown' }])
    case 'use':
      return reportItem(
        { type: 'mcpToolCall', server: toolCall.server, tool: toolCall.tool, arguments: toolCall.input },
        { result: { content: [{ type: 'text', text: toolCall.output }] } },
      )
    case 'delegate':
      return reportItem(
        {
          type: 'collabAgentToolCall',
          tool: 'spawn_agent',
          arguments: { title: toolCall.title, prompt: toolCall.prompt },
        },
        { result: { content: toolCall.outcome } },
      )
  }
}

/** Quotes text for a shell: in single quotes, or in double quotes if the text itself contains single quotes. */
const shellQuote = (text: string) =>
  text.includes("'") ? `"${text.replace(/[\\"$`]/g, character => `\\${character}`)}"` : `'${text}'`

/** OpenCode writes tool names in lower case, and reports the status of a call in a `state` object. */
const formatForOpenCode: ToolCallFormatter = (id, cwd, toolCall) => {
  const [claudeTool, input, output] = claudeToolCall(cwd, toolCall)
  const tool = claudeTool.toLowerCase()
  const data = { callID: id, tool, input, state: { status: 'running', input } }
  const exit = toolCall.do === 'run' ? (toolCall.exitCode ?? 0) : undefined
  const diff =
    toolCall.do === 'edit' ? unifiedDiff(toolCall.path, toolCall.before, toolCall.after) : undefined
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
const formatForPi: ToolCallFormatter = (id, cwd, toolCall) => {
  const [claudeTool, args, output] = claudeToolCall(cwd, toolCall)
  const toolName = claudeTool.toLowerCase()
  const details =
    toolCall.do === 'edit'
      ? { diff: unifiedDiff(toolCall.path, toolCall.before, toolCall.after) }
      : { output }
  const exit = toolCall.do === 'run' ? { exitCode: toolCall.exitCode ?? 0 } : {}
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
const formatForClientProtocol: ToolCallFormatter = (id, cwd, toolCall) => {
  const [claudeTool, input, output] = claudeToolCall(cwd, toolCall)
  const data = {
    toolCallId: id,
    kind: toolCall.do,
    rawInput: { _toolName: claudeTool.toLowerCase(), ...input, cwd },
  }
  const rawOutput =
    toolCall.do === 'run'
      ? { exitCode: toolCall.exitCode ?? 0, stdout: output, stderr: '' }
      : { content: output }
  return { begin: { data }, end: { data: { ...data, rawOutput } } }
}

const formatters: ReadonlyMap<string, ToolCallFormatter> = new Map([
  ['claudeAgent', formatForClaude],
  ['codex', formatForCodex],
  ['opencode', formatForOpenCode],
  ['pi', formatForPi],
  ['omp', formatForPi],
])
