// Which tool a call really ran: the MCP server and tool behind an identifier, a tool that drives the computer
// or the browser, the tool that a piece of code called, or one of the desktop's own.
import { getLanguage } from '@/i18n'
import { siteNameOfUrl } from '@/i18n/names'
import { createMemo } from '../memo'
import { BROWSER_TOOL_TITLE_TABLE } from '../words/browserTools'
import { TARN_COMPUTER_TOOL_PRESENTATIONS } from '../words/computerTools'
import { type ToolCallStatus, tarnToolLabel } from '../words/tarnTools'
import {
  asRecord,
  asText,
  asUntrimmedText,
  firstNonBlankText,
  isRecord,
  type PayloadRecord,
  truncate,
} from './payloadValues'

interface McpIdentifier {
  server?: string
  tool: string
}

/** "computer_click" and its like. */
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
    const pair = findMcpServerToolPair((toolPayload as PayloadRecord)[field], depth + 1)
    if (pair) return pair
  }
  return undefined
}

/** "mcp__github__search_code" and "fs:read_file"; anything else is a tool without a server. */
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

/** The name in `names`, all of which begin with `prefix`, that ends the identifier. */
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

/** "mcp__tarn__computer_click" is "computer_click". */
export function computerToolNameOf(toolIdentifier: string | undefined): string | null {
  if (!toolIdentifier) return null
  const identifier = toolIdentifier
    .trim()
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '_')
  return findNameAtEnd(identifier, 'computer_', COMPUTER_TOOL_NAMES)
}

/** "computer" for an agent's own tool that does everything on the screen. */
export function isComputerTool(toolIdentifier: string): string | null {
  const known = computerToolNameOf(toolIdentifier)
  if (known) return known
  return /^(?:computer(?:_\d+)?|bash_computer)$/i.test(toolIdentifier.trim()) ? 'computer' : null
}

export function isBrowserTool(toolIdentifier: string, mcpServer?: string): string | null {
  const tool = toolIdentifier.trim().toLowerCase().replace(/-/g, '_')
  const known = findNameAtEnd(tool, 'browser_', BROWSER_TOOL_TITLE_TABLE)
  if (known) return known
  if (tool === 'html_preview' || tool === 'html_render') return tool
  const server = mcpServer?.trim().toLowerCase() ?? ''
  return /^(?:playwright|puppeteer|browser)$|chrome/.test(server) ? tool || null : null
}

const MAX_CODE_CHARS = 20_000
const BUILT_IN_OBJECTS = new Set(['Math', 'JSON', 'Object', 'Array', 'console'])

export type ToolCalledFromCode = { tool: string } | { search: string }

/** Some agents call their tools from a piece of code. One call in it is as good as the call itself. */
export function detectOpenCodeExecuteCall(
  payload: PayloadRecord,
  toolName: string | undefined,
): ToolCalledFromCode | undefined {
  if (toolName?.toLowerCase() !== 'execute') return undefined
  const data = asRecord(payload.data)
  const input = isRecord(data.input) ? data.input : asRecord(asRecord(data.state).input)
  const code = asUntrimmedText(input.code)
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

/** The name that ends right before the dot at `end`. */
function objectBefore(code: string, end: number): string | undefined {
  let start = end
  while (start > 0 && /[\w-]/.test(code.charAt(start - 1))) start--
  return /\b[a-z][\w-]*$/i.exec(code.slice(start, end))?.[0]
}

const MAX_CONTEXT_CHARS = 48
const MAX_URL_CHARS = 60

/** What a finished step of a computer tool, a browser tool or one of the desktop's own tools is called. */
export function localizedTarnOrComputerLabel(toolName: string, input: PayloadRecord): string | undefined {
  const computerTool = isComputerTool(toolName)
  if (computerTool) {
    const heading = computerTool !== 'computer' && tarnToolStepLabel(`tarn_${computerTool}`, 'completed')
    if (!heading) return humanizeToolIdentifier(toolName)
    const context = firstNonBlankText(input.app_name, input.app, input.window_title, input.text, input.url)
    return context ? `${heading} (${truncate(context, MAX_CONTEXT_CHARS)})` : heading
  }
  const browserTool = isBrowserTool(toolName)
  if (browserTool) {
    const url = asText(input.url)
    if (url) return hostWithoutWww(url) ?? truncate(url, MAX_URL_CHARS)
    const title = asText(input.title)
    if (title) return truncate(title, MAX_URL_CHARS)
  }
  return tarnToolStepLabel(browserTool ?? toolName, 'completed')
}

/** Without "www.", with its port; absent for "file:///tmp/a.txt". */
export function hostWithoutWww(url: string): string | undefined {
  return siteNameOfUrl(url)?.replace(/^www\./, '')
}

/** The heading of one of the desktop's own tools; absent for every other tool. */
export function tarnToolStepLabel(toolName: string, status: ToolCallStatus): string | undefined {
  return tarnToolLabel({ toolName, status, locale: getLanguage() }) ?? undefined
}

/** The first candidate that is one of the desktop's own tools, in the form under which it is worded. */
export function tarnToolIdentity(possibleToolNames: readonly (string | undefined)[]): string | undefined {
  for (const candidate of possibleToolNames) {
    const name = candidate && tarnToolNameCache(candidate, () => findTarnToolName(candidate))
    if (name) return name
  }
  return undefined
}

/** An agent has few tools and calls them often. */
const tarnToolNameCache = createMemo<string | null>(256)

function findTarnToolName(candidate: string): string | null {
  const computerTool = isComputerTool(candidate)
  const name = computerTool && computerTool !== 'computer' ? `tarn_${computerTool}` : candidate
  return tarnToolLabel({ toolName: name, locale: 'en' }) === null ? null : name
}
