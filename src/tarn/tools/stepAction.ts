// Classifies tool calls into kinds of steps, by the names that agents give their tools.
import type { AgentActionKind } from '../conversation/conversationTypes'
import { asText, type UnknownRecord } from './payloadValues'
import { isBrowserTool, isComputerTool, splitMcpIdentifier } from './toolNames'

type ActionRows = readonly (readonly [AgentActionKind, string])[]

const actionsByName = (rows: ActionRows): ReadonlyMap<string, AgentActionKind> =>
  new Map(rows.flatMap(([action, words]) => words.split(/\s+/).map(word => [word, action] as const)))

const ACTION_BY_ITEM_TYPE = actionsByName([
  ['run', 'command_execution commandExecution'],
  ['edit', 'file_change fileChange'],
  ['read', 'file_read fileRead'],
  ['web', 'web_search webSearch'],
  ['image', 'image_generation imageGeneration'],
  ['look', 'image_view imageView'],
  ['think', 'reasoning'],
  ['agent', 'collab_agent_tool_call collabAgentToolCall'],
])

const ACTION_BY_TOOL = actionsByName([
  [
    'run',
    `bash bashoutput killshell shell exec exec_command write_stdin run_command run_shell_command shell_command
    execute_command terminal powershell pwsh cmd`,
  ],
  ['web', 'websearch web_search google_search search_web tavily_search exa_search perplexity_search'],
  ['fetch', 'webfetch web_fetch fetch_url fetch http_request read_url_content curl_url'],
  [
    'read',
    `read read_file readfile view_file viewfile notebookread notebook_read readmanyfiles open_file file_read
    read_text_file fs_read tarn_read_thread tarn_read_thread_activity tarn_read_thread_events
    tarn_read_thread_runtime_events tarn_project_read_document tarn_project_list_documents tarn_project_recall`,
  ],
  [
    'search',
    `grep glob ls search grep_search find_by_name find_files list_dir list_directory search_files search_code
    ripgrep list_files codebase_search search_tool searchfiles findfiles`,
  ],
  [
    'write',
    `write write_file writefile create_file write_to_file save_file write_text_file writetextfile notebookwrite
    tarn_project_write_document`,
  ],
  [
    'edit',
    `edit multiedit notebookedit applypatch apply_patch edit_file editfile str_replace replace_file_content
    multi_replace_file_content patch_file update_file modify_file replace`,
  ],
  [
    'agent',
    `task agent subagent spawn_agent delegate create_subagent sendmessage tarn_create_thread tarn_create_threads
    tarn_wait_for_thread tarn_wait_for_threads tarn_send_message`,
  ],
  [
    'task',
    `todowrite todo_write taskcreate taskupdate tasklist taskget taskoutput taskstop task_create task_update
    tarn_create_task tarn_read_task tarn_wait_for_task tarn_create_todo tarn_list_todos tarn_update_todo
    tarn_create_kanban_task`,
  ],
  ['skill', 'skill load_skill use_skill run_skill read_skill activate_skill'],
  [
    'plan',
    'enterplanmode exitplanmode enter_plan_mode exit_plan_mode update_plan create_plan plan tarn_plan',
  ],
  ['image', 'generate_image create_image image_gen'],
  ['video', 'generate_video create_video video_gen'],
  ['look', 'view_image inspect_image'],
  ['think', 'think sequentialthinking'],
])

/**
 * Actions by tool name, only for tools that are built into agents. On an MCP server, a tool with such a common name may
 * do something else.
 */
const ACTION_BY_BUILT_IN_TOOL = actionsByName([
  ['search', 'find list'],
  ['edit', 'patch'],
  ['fetch', 'web_extract'],
  ['task', 'todo todoread todo_read'],
  ['agent', 'delegate_task'],
])

/** Tool kinds of the Agent Client Protocol, which several agents use. */
const ACTION_BY_TOOL_KIND = actionsByName([
  ['read', 'read'],
  ['edit', 'edit'],
  ['run', 'execute'],
  ['search', 'search'],
  ['fetch', 'fetch'],
])

/** Used for tool calls whose name doesn't tell what they do. */
export function agentActionForToolKind(toolKind: unknown): AgentActionKind | undefined {
  return typeof toolKind === 'string' ? ACTION_BY_TOOL_KIND.get(toolKind) : undefined
}

const APP_ITEM_TYPE = /^(?:mcp_tool_call|mcpToolCall|dynamic_tool_call|dynamicToolCall)$/

/**
 * Returns the kind of step for a tool call, or null if nothing matches. The item type decides first, then the tool's
 * name.
 */
export function normalizeRawAction(
  itemType: string,
  toolName: string,
  input: UnknownRecord,
  mcpServer: string | undefined,
): AgentActionKind | null {
  const byItem = ACTION_BY_ITEM_TYPE.get(itemType.trim())
  if (byItem) return byItem
  if (isComputerTool(toolName)) return 'computer'
  if (isBrowserTool(toolName, mcpServer)) return 'browser'
  const fullName = toolName.trim().toLowerCase()
  if (fullName === 'str_replace_editor' || fullName === 'str_replace_based_edit_tool')
    return editorAction(asText(input.command))
  const byTool = ACTION_BY_TOOL.get(splitMcpIdentifier(toolName).tool.toLowerCase())
  if (byTool) return byTool
  const byBuiltInTool = mcpServer ? undefined : ACTION_BY_BUILT_IN_TOOL.get(fullName)
  if (byBuiltInTool) return byBuiltInTool
  return APP_ITEM_TYPE.test(itemType.trim()) || mcpServer || /^(?:mcp__|tarn_)/.test(fullName) ? 'app' : null
}

/**
 * Returns the action of the tool that views, creates and edits files. The tool's `command` argument says which of these
 * it does.
 */
function editorAction(command: string | undefined): AgentActionKind {
  const word = command?.toLowerCase()
  if (word === 'view') return 'read'
  return word === 'create' ? 'write' : 'edit'
}

const PLACEHOLDER_TITLES: ReadonlySet<string> = new Set([
  'tool',
  'tool call',
  'mcp tool call',
  'dynamic tool call',
  'file change',
  'app',
  'used a tool',
  'used an app',
  'use a tool',
  'use an app',
  'mcp tool',
  'dynamic tool',
  'ran a command',
  'command',
  'read',
  'reading',
  'read file',
  'read a file',
  'read_file',
  'view',
  'view file',
  'view_file',
  'edit',
  'editing',
  'edited',
  'edited a file',
  'edit_file',
  'write',
  'writing',
  'written',
  'created',
  'created a file',
  'write_file',
  'search',
  'searching',
  'searched',
  'grep',
  'glob',
  'find',
  'ls',
  'bash',
  'shell',
  'exec',
  'run',
  'running',
  '读取',
  '正在读取',
  '读取文件',
  '读取了一个文件',
  '编辑',
  '正在编辑',
  '编辑了一个文件',
  '新建',
  '搜索',
  '查找',
  '运行',
  '查看',
  '用了一个应用',
  '用了一个工具',
  '运行了一条命令',
  '调用工具',
])

/** Whether a title or summary says nothing about the step, or is JSON instead of text. */
export function isGenericPlaceholder(stepTitle: string | undefined): boolean {
  const normalized = stepTitle?.trim().toLowerCase()
  return !normalized || PLACEHOLDER_TITLES.has(normalized) || /^[[{]\s*["[{\]}]/.test(normalized)
}
