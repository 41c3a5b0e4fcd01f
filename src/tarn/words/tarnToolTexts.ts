// Creates the headings for calls of the desktop's own tools, such as "Tarn is creating a task", from the identifier
// that the agent sent. Supports English and Chinese.
import type { Language } from '@/i18n'
import { BROWSER_HISTORY_TITLES, CHINESE_BROWSER_TOOL_TITLES } from './browserToolTitles'
import type { ToolPresentation } from './buildToolHeadings'
import { COMPUTER_TOOL_HEADINGS } from './computerToolHeadings'
import { TARN_TOOL_HEADINGS, UNBRANDED_TOOL_HEADINGS } from './tarnToolHeadings'

export type ToolCallStatus = 'running' | 'completed' | 'failed' | 'cancelled'
type ToolNameCandidate = string | null | undefined

const BROWSER_TOOL_HEADINGS = new Map(
  [...BROWSER_HISTORY_TITLES].map(([tool, title]) => [
    `tarn_${tool}`,
    { running: title, completed: title, failed: title },
  ]),
)

/**
 * Headings of all tools that the desktop provides to agents, by tool name. Tools of the Tarn Apps server are in
 * `tarnAppsToolLabels.ts`.
 */
export const TARN_MCP_TOOL_PRESENTATIONS: ReadonlyMap<string, ToolPresentation> = new Map([
  ...TARN_TOOL_HEADINGS.en,
  ...UNBRANDED_TOOL_HEADINGS.en,
  ...BROWSER_TOOL_HEADINGS,
  ...COMPUTER_TOOL_HEADINGS.en,
])

const TOOL_BY_HEADING = new Map<string, string>()
for (const [tool, { running, completed, failed }] of TARN_MCP_TOOL_PRESENTATIONS)
  for (const heading of [running, completed, failed]) {
    const key = normalizeTarnMcpIdentifier(heading)
    if (!TOOL_BY_HEADING.has(key)) TOOL_BY_HEADING.set(key, tool)
  }

const CHINESE_HEADINGS = new Map(CHINESE_BROWSER_TOOL_TITLES)
for (const { en, zh } of [TARN_TOOL_HEADINGS, UNBRANDED_TOOL_HEADINGS, COMPUTER_TOOL_HEADINGS])
  for (const [tool, headings] of en) {
    const chinese = zh.get(tool)
    if (!chinese) continue
    CHINESE_HEADINGS.set(headings.running, chinese.running)
    CHINESE_HEADINGS.set(headings.completed, chinese.completed)
    CHINESE_HEADINGS.set(headings.failed, chinese.failed)
    if (en !== UNBRANDED_TOOL_HEADINGS.en)
      CHINESE_HEADINGS.set(stoppedHeading(headings.running), `已停止${removePrefix(chinese.running, '正在')}`)
  }

function removePrefix(text: string, prefix: string): string | null {
  return text.startsWith(prefix) ? text.slice(prefix.length) : null
}

function stoppedHeading(running: string): string {
  const action = removePrefix(running, 'Tarn is ')
  return action === null ? `Cancelled ${running}` : `Tarn stopped ${action}`
}

/**
 * Converts identifiers such as "mcp__tarn__create_task" and "Tarn.create-task" to lowercase words with single
 * underscores.
 */
export function normalizeTarnMcpIdentifier(toolNameOrTitle: string): string {
  return toolNameOrTitle
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '_')
    .replace(/^_|_$/g, '')
}

// Some agents add the server's name to a tool that already has it, sometimes twice.
function aliasTarnPrefix(identifier: string): string {
  return identifier.replace(/^(?:tarn_){1,2}(?=tarn_)/, '')
}

const APPS_SERVER_PREFIX = /^(?:mcp_)?tarn_apps(?:_|$)/
const UNBRANDED_TOOL = /^(?:(?:mcp_)?tarn_)?(html_render|html_preview|visual_guide|place_photos)(?:_|$)/

function extractTarnMcpToolName(identifier: string): string | null {
  if (APPS_SERVER_PREFIX.test(identifier)) return null
  const unbranded = UNBRANDED_TOOL.exec(identifier)
  if (unbranded?.[1]) return unbranded[1]
  if (BROWSER_HISTORY_TITLES.has(identifier)) return `tarn_${identifier}`
  const afterServer = removePrefix(identifier, 'mcp_tarn_')
  if (afterServer !== null) return afterServer.startsWith('tarn_') ? afterServer : `tarn_${afterServer}`
  return identifier.startsWith('tarn_') ? identifier.replace(/^tarn_(?=tarn_)/, '') : null
}

// Creates a readable heading for a tool that this version doesn't know, for example from a newer desktop.
function fallbackTarnMcpToolPresentation(tool: string): ToolPresentation {
  const phrase =
    tool
      .replace(/^tarn_/, '')
      .replace(/_+/g, ' ')
      .trim() || 'an action'
  return {
    running: `Tarn is handling ${phrase}`,
    completed: `Tarn handled ${phrase}`,
    failed: `Tarn couldn't handle ${phrase}`,
  }
}

/**
 * Returns the headings of the first candidate that is a tool's name or heading. With `requireHtmlToolIdentity`, only
 * the first candidate is a real name. The others are titles, which must not make another tool look like one of the
 * desktop's own.
 */
export function resolveTarnMcpToolPresentation(
  candidates: readonly ToolNameCandidate[],
  { requireHtmlToolIdentity = false } = {},
): ToolPresentation | null {
  for (const [index, candidate] of candidates.entries()) {
    if (!candidate) continue
    const isTitleOnly = requireHtmlToolIdentity && index > 0
    const identifier = aliasTarnPrefix(normalizeTarnMcpIdentifier(candidate))

    const toolWithHeading = TOOL_BY_HEADING.get(identifier)
    if (toolWithHeading && !(isTitleOnly && toolWithHeading.startsWith('html_')))
      return TARN_MCP_TOOL_PRESENTATIONS.get(toolWithHeading) ?? null

    const extracted = extractTarnMcpToolName(identifier)
    const tool = extracted === null ? null : aliasTarnPrefix(extracted)
    const presentation = tool === null ? undefined : TARN_MCP_TOOL_PRESENTATIONS.get(tool)
    if (presentation && isTitleOnly) continue
    if (presentation) return presentation

    if (/\s/.test(candidate.trim())) continue
    const fallbackHeading = /^tarn_(?:is_handling|handled|couldn_t_handle)_(.+)/.exec(identifier)
    if (fallbackHeading) return fallbackTarnMcpToolPresentation(`tarn_${fallbackHeading[1]}`)
    if (tool !== null) return fallbackTarnMcpToolPresentation(tool)
  }
  return null
}

interface ToolCallNames {
  toolName?: string | null
  title?: string | null
  fallbackLabel?: string | null
  status?: string | null
}

/**
 * Returns the English heading of a call. Null if the tool isn't one of the desktop's own, undefined if the status is
 * unknown.
 */
export function deriveTarnMcpToolTitle({
  toolName,
  title,
  fallbackLabel,
  status,
}: ToolCallNames): string | null | undefined {
  const presentation = resolveTarnMcpToolPresentation([toolName, title, fallbackLabel], {
    requireHtmlToolIdentity: toolName != null,
  })
  if (!presentation) return null
  switch (status ?? 'completed') {
    case 'running':
      return presentation.running
    case 'completed':
      return presentation.completed
    case 'failed':
      return presentation.failed
    case 'cancelled':
      return stoppedHeading(presentation.running)
  }
}

/** Null if the tool isn't one of the desktop's own, or if the status is unknown. */
export function tarnToolLabel(call: {
  toolName?: string | null
  status?: string | null
  locale: Language
}): string | null {
  const heading = deriveTarnMcpToolTitle({ toolName: call.toolName, status: call.status }) ?? null
  return heading && { en: heading, zh: localizeTarnToolHeading(heading) ?? heading }[call.locale]
}

export function localizeTarnToolHeading(heading: string): string | undefined {
  const chinese = CHINESE_HEADINGS.get(heading)
  if (chinese) return chinese
  if (/^Tarn is handling ./.test(heading)) return '正在使用 Tarn 工具'
  if (/^Tarn handled ./.test(heading)) return '已使用 Tarn 工具'
  if (/^Tarn couldn't handle ./.test(heading)) return 'Tarn 工具未完成'
  return undefined
}

/** Returns the browser tool that one of the names or titles refers to, for example "tarn_browser_click". */
export function resolveTarnBrowserToolName(toolNamesAndTitles: readonly ToolNameCandidate[]): string | null {
  for (const candidate of toolNamesAndTitles) {
    if (!candidate) continue
    const identifier = normalizeTarnMcpIdentifier(candidate)
    const tool = extractTarnMcpToolName(identifier) ?? TOOL_BY_HEADING.get(identifier) ?? identifier
    if (BROWSER_TOOL_HEADINGS.has(tool)) return tool
  }
  return null
}

/** Returns what the tool will do, for the title of an approval request: "creating a task", "创建任务". */
export function tarnToolApprovalAction(toolAwaitingApproval: string, locale: Language): string | null {
  const running = TARN_MCP_TOOL_PRESENTATIONS.get(
    aliasTarnPrefix(normalizeTarnMcpIdentifier(toolAwaitingApproval)),
  )?.running
  const action = removePrefix(running ?? '', 'Tarn is ')
  if (!running || action === null) return action
  return { en: action, zh: removePrefix(CHINESE_HEADINGS.get(running) ?? '', '正在') }[locale]
}

const createToolCheck = (tools: ReadonlySet<string>) => (toolName: ToolNameCandidate) =>
  !!toolName && tools.has(extractTarnMcpToolName(aliasTarnPrefix(normalizeTarnMcpIdentifier(toolName))) ?? '')

/** Whether the call waits for the user to enter a secret. */
export const isTarnUserAnswerToolCall = createToolCheck(new Set(['tarn_request_secret']))

/** Whether the call starts generating images or videos, or checks the progress. */
export const isTarnMediaJobToolCall = createToolCheck(new Set(['tarn_media_generate', 'tarn_media_get']))
