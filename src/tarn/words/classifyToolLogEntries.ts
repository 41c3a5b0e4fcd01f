// Classifies the entries of an agent's tool log: which ones a summary counts, in which category, and for which files.
import { memoizePerObject } from '@/tarn/memoizePerObject'
import { deriveCommandReadTargets, resolveCommandVisualKind } from '@/tarn/tools/shell/commandLineDisplay'
import { extractToolArgumentField } from './parseToolArgumentSummary'

/**
 * One entry of the tool log. `groupEntryOf` creates it from a tool call, and sets only some of these fields. An empty
 * text counts as missing.
 */
export interface ToolGroupEntry {
  label: string
  toolTitle?: string
  /** "tool" for a tool call, "error" for a failure, and other values for anything else. */
  tone?: string
  toolStatus?: 'running' | 'completed' | 'failed' | 'cancelled'
  activityKind?: string
  itemType?: string
  requestKind?: string
  toolName?: string
  command?: string
  rawCommand?: string
  /** The arguments of the call, as formatted by the desktop. */
  detail?: string
  preview?: string
  changedFiles?: readonly string[]
  /** The kind of change for each path: "add" for a file that the step created. */
  fileChangeKinds?: ReadonlyMap<string, string>
  toolDetails?: { files?: readonly string[] }
  // An entry with any of these fields is more than a plain tool call.
  tarnThreadCreation?: unknown
  automation?: unknown
  subagentAction?: unknown
  subagentRun?: unknown
  backgroundTask?: unknown
  codexNotice?: unknown
  subagents?: readonly unknown[]
}

export type ToolCallSummaryCategory =
  'edit' | 'read' | 'search' | 'command' | 'fetch' | 'agent' | 'message' | 'tool' | 'other'

export const READ_TOOL_NAMES: ReadonlySet<string> = new Set(
  'read reading readfile readfiles readtextfile view viewfile viewtextfile hashlineread'.split(' '),
)
export const SEARCH_TOOL_NAMES: ReadonlySet<string> = new Set(
  'grep glob websearch search searching searched find finding found findfiles searchfiles searchtool hashlinegrep'.split(
    ' ',
  ),
)
const FILE_SEARCH_TOOLS: ReadonlySet<string> = new Set(['glob', 'findfiles'])
const FETCH_TOOLS: ReadonlySet<string> = new Set(['webfetch', 'fetch', 'urlfetch', 'fetchurl', 'httpfetch'])
const REASONING_LABELS: ReadonlySet<string> = new Set([
  'reasoning',
  'reasoning update',
  'reasoning trace',
  'reasoning summary',
])

const onlyLetters = (text: string) => text.toLowerCase().replace(/[^a-z]/g, '')
const firstWord = (text: string | undefined) => text?.trim().split(/\s/, 1)[0] ?? ''
const commandOf = (entry: ToolGroupEntry) => entry.command || entry.rawCommand

/** Removes the status at the end of a label such as "Reasoning update completed". */
export function normalizeCompactToolLabel(labelWithStatusSuffix: string): string {
  return labelWithStatusSuffix
    .trimEnd()
    .replace(/\s(?:completed?|done|finished|success|succeeded|started|running)$/i, '')
    .trim()
}

export function isReasoningUpdateWorkEntry(entry: ToolGroupEntry): boolean {
  const label = normalizeCompactToolLabel(entry.toolTitle || entry.label)
  return REASONING_LABELS.has(label.toLowerCase().replace(/\s+/g, ' '))
}

/** Whether the entry is a note that the agent wrote while working, not a tool call. */
export function isWorkRunNarrationEntry(progressNoteOrToolCall: ToolGroupEntry): boolean {
  return (
    progressNoteOrToolCall.activityKind === 'tool.summary' ||
    (progressNoteOrToolCall.tone !== 'error' && isReasoningUpdateWorkEntry(progressNoteOrToolCall))
  )
}

/**
 * Whether a summary counts the entry as a tool call. The result is cached, because every new call in a turn checks all
 * earlier entries again.
 */
export const isSummarizableToolCallEntry = memoizePerObject((entry: ToolGroupEntry): boolean => {
  const isToolCall =
    entry.tone === 'tool' ||
    (entry.tone === 'error' && entry.toolStatus === 'failed' && !!entry.activityKind?.startsWith('tool.'))
  return (
    isToolCall &&
    entry.activityKind !== 'tool.summary' &&
    !isReasoningUpdateWorkEntry(entry) &&
    !entry.tarnThreadCreation &&
    !entry.automation &&
    !entry.subagentAction &&
    !entry.subagentRun &&
    !entry.backgroundTask &&
    !entry.codexNotice &&
    !entry.subagents?.length &&
    entry.itemType !== 'image_generation'
  )
})

export function isFileChangeEntry(entry: ToolGroupEntry): boolean {
  return entry.requestKind === 'file-change' || entry.itemType === 'file_change'
}

function toolKeyOf(entry: ToolGroupEntry): string {
  return onlyLetters(entry.toolName || (commandOf(entry) ? '' : firstWord(entry.toolTitle)))
}

export function isWebSearchEntry(entry: ToolGroupEntry): boolean {
  return entry.itemType === 'web_search' || toolKeyOf(entry) === 'websearch'
}

export function isFileSearchEntry(entry: ToolGroupEntry): boolean {
  return FILE_SEARCH_TOOLS.has(toolKeyOf(entry))
}

/** The URL that was passed to a tool for fetching web pages. */
export function extractWebFetchUrl({ toolName, detail }: ToolGroupEntry): string | null {
  const key = onlyLetters(toolName ?? '')
  if (!FETCH_TOOLS.has(key) && !(key.includes('fetch') && /web|url|http/.test(key))) return null
  if (!detail) return null
  const url =
    extractToolArgumentField(detail, ['url', 'uri']) ??
    /https?:\/\/[^\s"'<>)\]}]+/i.exec(detail)?.[0].replace(/[.,;:!?]+$/, '')
  return url && /^https?:\/\//i.test(url) ? url : null
}

/** Returns the category in which a summary counts the call. The first rule that applies decides. */
export const classifyToolCallSummaryCategory = memoizePerObject(
  (entry: ToolGroupEntry): ToolCallSummaryCategory => {
    const { itemType, requestKind, toolName } = entry
    const key = toolKeyOf(entry)
    if (isFileChangeEntry(entry)) return 'edit'
    if (key.endsWith('tarnsendmessage') || key === 'sendmessage') return 'message'
    if (requestKind === 'file-read' || READ_TOOL_NAMES.has(key)) return 'read'
    if (itemType === 'web_search' || SEARCH_TOOL_NAMES.has(key)) return 'search'
    if (extractWebFetchUrl(entry)) return 'fetch'
    if (requestKind === 'tool') return 'tool'

    const command = commandOf(entry)
    if (command) {
      const kind = resolveCommandVisualKind(command)
      return kind === 'read' || kind === 'search' ? kind : 'command'
    }
    if (itemType === 'command_execution' || requestKind === 'command') {
      const title = firstWord(entry.toolTitle)
      if (title === 'Read' || title === 'Reading') return 'read'
      return /^(?:Search(?:ed|ing)|Found|Finding)$/.test(title) ? 'search' : 'command'
    }
    if (itemType === 'collab_agent_tool_call') return 'agent'
    return itemType === 'mcp_tool_call' || itemType === 'dynamic_tool_call' || toolName ? 'tool' : 'other'
  },
)

export interface EntryFileKeysOptions {
  /** Returns the text that identifies a command without file names. Default: the command itself. */
  commandTarget?: (command: string) => string
}

/**
 * Returns what an edit or a read was about, usually its files. Summaries count these texts and not the calls, so five
 * reads of one file count as one.
 */
export function entryFileKeys(
  entry: ToolGroupEntry,
  { commandTarget }: EntryFileKeysOptions = {},
): readonly string[] {
  if (entry.changedFiles?.length) return entry.changedFiles
  if (entry.toolDetails?.files?.length) return entry.toolDetails.files
  const command = commandOf(entry) ?? ''
  const readFiles = command && deriveCommandReadTargets(command)
  if (readFiles) return readFiles
  const subject =
    (commandTarget?.(command) ?? command).trim() || pathArgumentOf(entry.detail) || entry.preview?.trim()
  return subject ? [subject] : []
}

function pathArgumentOf(detail = ''): string | null {
  const names = ['file_path', 'filePath', 'path']
  return extractToolArgumentField(detail, names, { fallbackScan: 'whenUnparsed' })
}
