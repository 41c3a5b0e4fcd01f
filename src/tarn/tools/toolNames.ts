// Identifies the tool that a call really ran: the MCP server and tool behind an identifier, a computer or browser tool,
// a tool called from code, or one of the desktop's own tools.
import { getLanguage } from '@/i18n'
import { siteNameOfUrl } from '@/i18n/names'
import { createMemo } from '../memo'
import { BROWSER_TOOL_TITLE_TABLE } from '../words/browserToolTitles'
import { TARN_COMPUTER_TOOL_PRESENTATIONS } from '../words/computerToolHeadings'
import { type ToolCallStatus, tarnToolLabel } from '../words/tarnToolTexts'
import {
  asText,
  asTextUntrimmed,
  firstNonBlankText,
  isRecord,
  recordOrEmpty,
  truncate,
  type UnknownRecord,
} from './payloadValues'

interface McpIdentifier {
  server?: string
  tool: string
}

/** Names such as "computer_click", without the prefix "tarn_". */
export const COMPUTER_TOOL_NAMES: ReadonlySet<string> = new Set(
  [...TARN_COMPUTER_TOOL_PRESENTATIONS.keys()].map(name => name.replace(/^tarn_/, '')),
)

const MAX_DEPTH = 4
const SEARCHED_FIELDS = [
  'item',
  'data',
  'event',
  'payload',
  'result',
  'input',
  'call',
  'invocation',
  'source',
] as const

export function findMcpServerToolPair(toolPayload: unknown, depth = 0): Required<McpIdentifier> | undefined {
  if (depth > MAX_DEPTH || typeof toolPayload !== 'object' || toolPayload === null) return undefined
  if (isRecord(toolPayload)) {
    const server = firstNonBlankText(toolPayload.server, toolPayload.mcpServer)
    const tool = server && firstNonBlankText(toolPayload.tool, toolPayload.mcpTool)
    if (server && tool) return { server, tool }
  }
  for (const field of isRecord(toolPayload) ? SEARCHED_FIELDS : Object.keys(toolPayload)) {
    const pair = findMcpServerToolPair((toolPayload as UnknownRecord)[field], depth + 1)
    if (pair) return pair
  }
  return undefined
}

/** Splits "mcp__github__search_code" and "fs:read_file". Any other identifier is a tool without a server. */
export function splitMcpIdentifier(identifier: string): McpIdentifier {
  const name = identifier.trim()
  const [, server, tool] = /^mcp__(?!__)(.+?)__(.+)$/s.exec(name) ?? /^([\w.-]+):([\w.-]+)$/.exec(name) ?? []
  return server && tool ? { server, tool } : { tool: name }
}

/** "mcp__github__createIssue" becomes "create issue". */
export function humanizeToolIdentifier(identifier: string): string {
  const last = identifier
    .split(/__|[./:]/)
    .filter(Boolean)
    .at(-1)
  return (last ?? identifier)
    .replace(/([a-z])(?=[A-Z])/g, '$1 ')
    .replace(/[_-]+/g, ' ')
    .trim()
    .toLowerCase()
}

/** Returns the name from `names` with which the identifier ends. All names begin with `prefix`. */
function findNameAtEnd(
  identifier: string,
  prefix: string,
  names: { has(name: string): boolean },
): string | null {
  const start = identifier.lastIndexOf(prefix)
  if (start < 0 || (start > 0 && identifier[start - 1] !== '_')) return null
  const name = identifier.slice(start)
  return names.has(name) ? name : null
}

/** Returns "computer_click" for "mcp__tarn__computer_click", and null for other tools. */
export function computerToolNameOf(toolIdentifier: string | undefined): string | null {
  if (!toolIdentifier) return null
  const identifier = toolIdentifier
    .trim()
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '_')
  return findNameAtEnd(identifier, 'computer_', COMPUTER_TOOL_NAMES)
}

/** Returns the name of a computer tool, or "computer" for the general computer tool that some agents have built in. */
export function isComputerTool(toolIdentifier: string): string | null {
  const toolName = computerToolNameOf(toolIdentifier)
  if (toolName) return toolName
  return /^(?:computer(?:_\d+)?|bash_computer)$/i.test(toolIdentifier.trim()) ? 'computer' : null
}

/**
 * Returns the name of a browser tool, and null for other tools. Every tool of a browser's MCP server is a browser tool.
 */
export function isBrowserTool(toolIdentifier: string, mcpServer?: string): string | null {
  const tool = toolIdentifier.trim().toLowerCase().replace(/-/g, '_')
  const toolName = findNameAtEnd(tool, 'browser_', BROWSER_TOOL_TITLE_TABLE)
  if (toolName) return toolName
  if (tool === 'html_preview' || tool === 'html_render') return tool
  const server = mcpServer?.trim().toLowerCase() ?? ''
  return /^(?:playwright|puppeteer|browser)$|chrome/.test(server) ? tool || null : null
}

const MAX_CODE_CHARS = 20_000
const BUILT_IN_OBJECTS = new Set(['Math', 'JSON', 'Object', 'Array', 'console'])

export type ToolCallOrToolSearch = { tool: string } | { search: string }

/**
 * Finds the tool that a step calls from code, as some agents do. If the code uses exactly one tool, the step is shown
 * as a call of that tool.
 */
export function detectOpenCodeExecuteCall(
  payload: UnknownRecord,
  toolName: string | undefined,
): ToolCallOrToolSearch | undefined {
  if (toolName?.toLowerCase() !== 'execute') return undefined
  const data = recordOrEmpty(payload.data)
  const input = isRecord(data.input) ? data.input : recordOrEmpty(recordOrEmpty(data.state).input)
  const code = asTextUntrimmed(input.code)
  if (!code || code.length > MAX_CODE_CHARS) return undefined

  const tools = new Set<string>()
  for (const { index, 1: member } of code.matchAll(/\.([a-z]\w*)\s*\(/gi)) {
    const object = objectBefore(code, index)
    if (!object || BUILT_IN_OBJECTS.has(object)) continue
    tools.add(object === 'tarn' ? `${member}` : `mcp__${object}__${member}`)
  }
  const searches = [...code.matchAll(/\bsearchTools?\s*\(\s*['"]([^'"]+)['"]/gi)]
  const [tool] = tools
  if (tool && tools.size === 1 && searches.length === 0) return { tool }
  const search = tools.size === 0 && searches.length === 1 ? asText(searches[0]?.[1]) : undefined
  return search ? { search } : undefined
}

/** Returns the name before the dot at `end`: "github" for the dot in "github.search()". */
function objectBefore(code: string, end: number): string | undefined {
  let start = end
  while (start > 0 && /[\w-]/.test(code.charAt(start - 1))) start--
  return /\b[a-z][\w-]*$/i.exec(code.slice(start, end))?.[0]
}

const MAX_CONTEXT_CHARS = 48
const MAX_URL_CHARS = 60

/** Label for a finished step with a computer tool, a browser tool or one of the desktop's own tools. */
export function localizedTarnOrComputerLabel(toolName: string, toolInput: UnknownRecord): string | undefined {
  const computerTool = isComputerTool(toolName)
  if (computerTool) {
    const heading = computerTool !== 'computer' && tarnToolStepLabel(`tarn_${computerTool}`, 'completed')
    if (!heading) return humanizeToolIdentifier(toolName)
    const context = firstNonBlankText(
      toolInput.app_name,
      toolInput.app,
      toolInput.window_title,
      toolInput.text,
      toolInput.url,
    )
    return context ? `${heading} (${truncate(context, MAX_CONTEXT_CHARS)})` : heading
  }
  const browserTool = isBrowserTool(toolName)
  if (browserTool) {
    const url = asText(toolInput.url)
    if (url) return hostWithoutWww(url) ?? truncate(url, MAX_URL_CHARS)
    const title = asText(toolInput.title)
    if (title) return truncate(title, MAX_URL_CHARS)
  }
  return tarnToolStepLabel(browserTool ?? toolName, 'completed')
}

/** Host and port of a URL without "www."; undefined for URLs without a host, such as "file:///tmp/a.txt". */
export function hostWithoutWww(url: string): string | undefined {
  return siteNameOfUrl(url)?.replace(/^www\./, '')
}

/** Heading for one of the desktop's own tools; undefined for all other tools. */
export function tarnToolStepLabel(toolName: string, status: ToolCallStatus): string | undefined {
  return tarnToolLabel({ toolName, status, locale: getLanguage() }) ?? undefined
}

/** Returns the first candidate that is one of the desktop's own tools, in a form that `tarnToolLabel` accepts. */
export function tarnToolIdentity(possibleToolNames: readonly (string | undefined)[]): string | undefined {
  for (const candidate of possibleToolNames) {
    const name = candidate && tarnToolNameCache(candidate, () => findTarnToolName(candidate))
    if (name) return name
  }
  return undefined
}

/** Cached, because agents have few tools and call them often. */
const tarnToolNameCache = createMemo<string | null>(256)

function findTarnToolName(candidate: string): string | null {
  const computerTool = isComputerTool(candidate)
  const name = computerTool && computerTool !== 'computer' ? `tarn_${computerTool}` : candidate
  return tarnToolLabel({ toolName: name, locale: 'en' }) === null ? null : name
}
