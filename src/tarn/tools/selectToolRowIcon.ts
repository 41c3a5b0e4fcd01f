// Selects the icon beside a tool step, which shows at a glance what kind of tool ran.
import type { ToolRowIcon } from '../conversation/conversationTypes'
import { createMemo } from '../memo'
import { READ_TOOL_NAMES, SEARCH_TOOL_NAMES } from '../words/classifyToolLogEntries'
import { deriveTarnMcpToolTitle, resolveTarnBrowserToolName } from '../words/tarnToolTexts'
import { type CommandIconKind, resolveCommandVisualKind } from './shell/commandLineDisplay'
import { computerToolNameOf } from './toolNames'

export interface ToolRowInput {
  toolName?: string
  toolTitle?: string
  itemType?: string
  command?: string
  /** Used if there is no `command`. */
  rawCommand?: string
  /** What an approval request is about, such as "command" or "file-read". */
  requestKind?: string
  label?: string
}

const COMMAND_ICONS: Readonly<Record<CommandIconKind, ToolRowIcon>> = {
  read: 'file',
  search: 'search',
  git: 'github',
  github: 'github',
  terminal: 'terminal',
}

const REQUEST_ICONS: ReadonlyMap<string, ToolRowIcon> = new Map([
  ['file-read', 'file'],
  ['file-change', 'pencil'],
  ['tool', 'mcp'],
])

/** Icons for item types that take precedence over the tool's name. */
const ITEM_ICONS: ReadonlyMap<string, ToolRowIcon> = new Map([
  ['file_change', 'pencil'],
  ['image_generation', 'zap'],
  ['image_view', 'eye'],
])
/** Icons for item types that are used only if the tool's name has no icon. */
const FALLBACK_ITEM_ICONS: ReadonlyMap<string, ToolRowIcon> = new Map([
  ['web_search', 'web-search'],
  ['mcp_tool_call', 'skill-cube'],
  ['dynamic_tool_call', 'hammer'],
  ['collab_agent_tool_call', 'agent'],
])

/** Converts "commandExecution" to "command_execution", because agents write both. */
function toSnakeCase(itemType: string | undefined): string {
  return (itemType ?? '')
    .trim()
    .replace(/([a-z])(?=[A-Z])/g, '$1_')
    .toLowerCase()
}

const brandIconCache = createMemo<ToolRowIcon | null>(256)

/** The icon of the product or server that provides the tool; null if the tool has none. */
export function toolRowBrandIcon(row: ToolRowInput): ToolRowIcon | null {
  const key = [row.toolName, row.toolTitle, row.label, row.itemType].join('\n')
  return brandIconCache(key, () => brandIconOf(row))
}

function brandIconOf(row: ToolRowInput): ToolRowIcon | null {
  const { toolName, toolTitle, label } = row
  if (computerToolNameOf(toolName) || /^computer use:/i.test(toolTitle ?? '')) return 'computer-use'
  if (toolName?.trim().toLowerCase().startsWith('mcp__codex_apps__github')) return 'github'
  if (resolveTarnBrowserToolName([toolName, toolTitle, label])) return 'globe'
  if (deriveTarnMcpToolTitle({ toolName, title: toolTitle, fallbackLabel: label })) return 'tarn'
  return toSnakeCase(row.itemType) === 'mcp_tool_call' ? 'mcp' : null
}

export function toolRowIcon(row: ToolRowInput): ToolRowIcon | null {
  const itemType = toSnakeCase(row.itemType)
  if (row.requestKind === 'command') return commandRowIcon(row)
  const requestIcon = REQUEST_ICONS.get(row.requestKind ?? '')
  if (requestIcon) return requestIcon
  if (itemType === 'command_execution' || row.command) return commandRowIcon(row)
  const itemIcon = ITEM_ICONS.get(itemType)
  if (itemIcon) return itemIcon
  return iconOfToolName(row) ?? FALLBACK_ITEM_ICONS.get(itemType) ?? null
}

function commandRowIcon(row: ToolRowInput): ToolRowIcon | null {
  const command = row.command || row.rawCommand
  if (command) {
    const kind = resolveCommandVisualKind(command)
    return kind ? COMMAND_ICONS[kind] : null
  }
  return iconOfToolName(row) ?? 'terminal'
}

function iconOfToolName(row: ToolRowInput): ToolRowIcon | null {
  const word = toolIdentityWord(row)
  if (READ_TOOL_NAMES.has(word)) return 'file'
  // Web searches have an icon of their own.
  return word !== 'websearch' && SEARCH_TOOL_NAMES.has(word) ? 'search' : null
}

/** The tool's name, or else the first word of its title, reduced to lowercase letters. */
function toolIdentityWord(row: ToolRowInput): string {
  const isTitleUsable = toSnakeCase(row.itemType) !== 'web_search'
  const word = row.toolName || (isTitleUsable ? row.toolTitle?.trim().split(/\s/, 1)[0] : '')
  return (word ?? '').toLowerCase().replace(/[^a-z]/g, '')
}
