// Which tool a call really ran: the MCP server and tool behind an identifier, a tool that drives the computer
// or the browser, the tool that a piece of code called, or one of the desktop's own.
import { getLanguage } from '@/i18n'
import { siteName } from '@/i18n/names'
import { memoOf } from '../memo'
import { BROWSER_TOOL_TITLE_TABLE } from '../words/browserTools'
import { TARN_COMPUTER_TOOL_PRESENTATIONS } from '../words/computerTools'
import { type ToolStatus, tarnToolLabel } from '../words/ownTools'
import { clip, firstText, isRecord, type PayloadRecord, rawTextOf, recordOf, textOf } from './payload'

interface McpIdentifier {
  server?: string
  tool: string
}

/** "computer_click" and its like. */
export const COMPUTER_TOOL_NAMES: ReadonlySet<string> = new Set(
  [...TARN_COMPUTER_TOOL_PRESENTATIONS.keys()].map(name => name.replace(/^tarn_/, '')),
)

const DEEPEST = 4
const PAIR_FIELDS = [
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

export function findMcpServerToolPair(value: unknown, depth = 0): Required<McpIdentifier> | undefined {
  if (depth > DEEPEST || typeof value !== 'object' || value === null) return undefined
  if (isRecord(value)) {
    const server = firstText(value.server, value.mcpServer)
    const tool = server && firstText(value.tool, value.mcpTool)
    if (server && tool) return { server, tool }
  }
  for (const field of isRecord(value) ? PAIR_FIELDS : Object.keys(value)) {
    const pair = findMcpServerToolPair((value as PayloadRecord)[field], depth + 1)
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

/** The name in `names`, all of which begin with `opening`, that ends the identifier. */
function nameAtEnd(
  identifier: string,
  opening: string,
  names: { has(name: string): boolean },
): string | null {
  const at = identifier.lastIndexOf(opening)
  if (at < 0 || (at > 0 && identifier[at - 1] !== '_')) return null
  const name = identifier.slice(at)
  return names.has(name) ? name : null
}

/** "mcp__tarn__computer_click" is "computer_click". */
export function computerToolNameOf(name: string | undefined): string | null {
  if (!name) return null
  const identifier = name
    .trim()
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '_')
  return nameAtEnd(identifier, 'computer_', COMPUTER_TOOL_NAMES)
}

/** "computer" for an agent's own tool that does everything on the screen. */
export function isComputerTool(name: string): string | null {
  const known = computerToolNameOf(name)
  if (known) return known
  return /^(?:computer(?:_\d+)?|bash_computer)$/i.test(name.trim()) ? 'computer' : null
}

export function isBrowserTool(name: string, mcpServer?: string): string | null {
  const tool = name.trim().toLowerCase().replace(/-/g, '_')
  const known = nameAtEnd(tool, 'browser_', BROWSER_TOOL_TITLE_TABLE)
  if (known) return known
  if (tool === 'html_preview' || tool === 'html_render') return tool
  const server = mcpServer?.trim().toLowerCase() ?? ''
  return /^(?:playwright|puppeteer|browser)$|chrome/.test(server) ? tool || null : null
}

const LONGEST_CODE = 20_000
const LANGUAGE_OBJECTS = new Set(['Math', 'JSON', 'Object', 'Array', 'console'])

export type ExecuteCall = { tool: string } | { search: string }

/** Some agents call their tools from a piece of code. One call in it is as good as the call itself. */
export function detectOpenCodeExecuteCall(
  payload: PayloadRecord,
  toolName: string | undefined,
): ExecuteCall | undefined {
  if (toolName?.toLowerCase() !== 'execute') return undefined
  const data = recordOf(payload.data)
  const input = isRecord(data.input) ? data.input : recordOf(recordOf(data.state).input)
  const code = rawTextOf(input.code)
  if (!code || code.length > LONGEST_CODE) return undefined

  const tools = new Set<string>()
  for (const { index, 1: member } of code.matchAll(/\.([a-z]\w*)\s*\(/gi)) {
    const object = objectBefore(code, index)
    if (!object || LANGUAGE_OBJECTS.has(object)) continue
    tools.add(object === 'tarn' ? `${member}` : `mcp__${object}__${member}`)
  }
  const searches = [...code.matchAll(/\bsearchTools?\s*\(\s*['"]([^'"]+)['"]/gi)]
  const [tool] = tools
  if (tool && tools.size === 1 && searches.length === 0) return { tool }
  const search = tools.size === 0 && searches.length === 1 ? textOf(searches[0]?.[1]) : undefined
  return search ? { search } : undefined
}

/** The name that ends right before the dot at `end`. */
function objectBefore(code: string, end: number): string | undefined {
  let start = end
  while (start > 0 && /[\w-]/.test(code.charAt(start - 1))) start--
  return /\b[a-z][\w-]*$/i.exec(code.slice(start, end))?.[0]
}

const CONTEXT_LENGTH = 48
const URL_LENGTH = 60

/** What a finished step of a computer tool, a browser tool or one of the desktop's own tools is called. */
export function localizedTarnOrComputerLabel(toolName: string, input: PayloadRecord): string | undefined {
  const computerTool = isComputerTool(toolName)
  if (computerTool) {
    const heading = computerTool !== 'computer' && tarnToolStepLabel(`tarn_${computerTool}`, 'completed')
    if (!heading) return humanizeToolIdentifier(toolName)
    const context = firstText(input.app_name, input.app, input.window_title, input.text, input.url)
    return context ? `${heading} (${clip(context, CONTEXT_LENGTH)})` : heading
  }
  const browserTool = isBrowserTool(toolName)
  if (browserTool) {
    const url = textOf(input.url)
    if (url) return siteOf(url) ?? clip(url, URL_LENGTH)
    const title = textOf(input.title)
    if (title) return clip(title, URL_LENGTH)
  }
  return tarnToolStepLabel(browserTool ?? toolName, 'completed')
}

/** Without "www.", with its port; absent for "file:///tmp/a.txt". */
export function siteOf(url: string): string | undefined {
  return siteName(url)?.replace(/^www\./, '')
}

/** The heading of one of the desktop's own tools; absent for every other tool. */
export function tarnToolStepLabel(toolName: string, status: ToolStatus): string | undefined {
  return tarnToolLabel({ toolName, status, locale: getLanguage() }) ?? undefined
}

/** The first candidate that is one of the desktop's own tools, in the form under which it is worded. */
export function tarnToolIdentity(candidates: readonly (string | undefined)[]): string | undefined {
  for (const candidate of candidates) {
    const name = candidate && ownToolNames(candidate, () => ownToolName(candidate))
    if (name) return name
  }
  return undefined
}

/** An agent has few tools and calls them often. */
const ownToolNames = memoOf<string | null>(256)

function ownToolName(candidate: string): string | null {
  const computerTool = isComputerTool(candidate)
  const name = computerTool && computerTool !== 'computer' ? `tarn_${computerTool}` : candidate
  return tarnToolLabel({ toolName: name, locale: 'en' }) === null ? null : name
}
