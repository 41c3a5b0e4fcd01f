// Summarizes a group of tool calls in one line: "Read 2 files, ran 3 commands".
import { createMessageFormatter, type Language, type PlaceholderValues } from '@/i18n'
import {
  classifyToolCallSummaryCategory,
  type EntryFileKeysOptions,
  entryFileKeys,
  isFileChangeEntry,
  isFileSearchEntry,
  isSummarizableToolCallEntry,
  isWebSearchEntry,
  isWorkRunNarrationEntry,
  type ToolCallSummaryCategory,
  type ToolGroupEntry,
} from './classifyToolLogEntries'
import { extractToolArgumentField } from './parseToolArgumentSummary'

/**
 * `messageKeyOf` puts these keys together from the category and "one" or "many", so a category
 * that it doesn't treat specially needs both forms under its own name.
 */
export const TOOL_GROUP_MESSAGES = {
  'chat.toolGroup.separator': { en: ', ', zh: '，' },
  'chat.toolGroup.command.one': { en: 'Ran a command', zh: '运行了 1 条命令' },
  'chat.toolGroup.command.many': { en: 'Ran {count} commands', zh: '运行了 {count} 条命令' },
  'chat.toolGroup.edit.one': { en: 'Edited a file', zh: '编辑了 1 个文件' },
  'chat.toolGroup.edit.many': { en: 'Edited {count} files', zh: '编辑了 {count} 个文件' },
  'chat.toolGroup.read.one': { en: 'Read a file', zh: '读取了 1 个文件' },
  'chat.toolGroup.read.many': { en: 'Read {count} files', zh: '读取了 {count} 个文件' },
  'chat.toolGroup.search.code.one': { en: 'Searched code', zh: '搜索了 1 次代码' },
  'chat.toolGroup.search.code.many': { en: 'Searched code {count} times', zh: '搜索了 {count} 次代码' },
  'chat.toolGroup.search.files': { en: 'Searched for files', zh: '查找了文件' },
  'chat.toolGroup.search.web.one': { en: 'Searched the web', zh: '搜索了网页' },
  'chat.toolGroup.search.web.many': { en: 'Searched the web {count} times', zh: '搜索了 {count} 次网页' },
  'chat.toolGroup.agent.one': { en: 'Ran an agent', zh: '运行了 1 个智能体' },
  'chat.toolGroup.agent.many': { en: 'Ran {count} agents', zh: '运行了 {count} 个智能体' },
  'chat.toolGroup.message.one': { en: 'Messaged another chat', zh: '向另一个会话发送了消息' },
  'chat.toolGroup.message.many': {
    en: 'Messaged {count} other chats',
    zh: '向 {count} 个其他会话发送了消息',
  },
  'chat.toolGroup.tool.one': { en: 'Used a tool', zh: '使用了 1 个工具' },
  'chat.toolGroup.tool.many': { en: 'Used {count} tools', zh: '使用了 {count} 个工具' },
  'chat.toolGroup.other.sole.one': { en: 'Used a tool', zh: '使用了 1 个工具' },
  'chat.toolGroup.other.sole.many': { en: 'Used {count} tools', zh: '使用了 {count} 个工具' },
  'chat.toolGroup.other.part.one': { en: 'used a tool', zh: '使用了 1 个工具' },
  'chat.toolGroup.other.part.many': { en: 'used {count} tools', zh: '使用了 {count} 个工具' },
  'chat.toolGroup.rest.one': { en: 'and 1 more action', zh: '另外 1 个操作' },
  'chat.toolGroup.rest.many': { en: 'and {count} more actions', zh: '另外 {count} 个操作' },
  'chat.toolGroup.create.one': { en: 'Created a file', zh: '创建了 1 个文件' },
  'chat.toolGroup.create.many': { en: 'Created {count} files', zh: '创建了 {count} 个文件' },
  'chat.toolGroup.fetch.one': { en: 'Fetched a page', zh: '抓取了 1 个页面' },
  'chat.toolGroup.fetch.many': { en: 'Fetched {count} pages', zh: '抓取了 {count} 个页面' },
  'chat.toolGroup.failed': { en: '{count} failed', zh: '{count} 次失败' },
  'chat.toolGroup.viewChanges': { en: 'View changes', zh: '查看更改' },
} as const

/**
 * Derived from the table, so a key that isn't in it is a type error.
 */
export type ToolGroupMessageKey = keyof typeof TOOL_GROUP_MESSAGES
export const toolGroupMessage = createMessageFormatter<ToolGroupMessageKey>(TOOL_GROUP_MESSAGES)

/** Groups with fewer rows than this have no summary. */
export const MIN_COLLAPSIBLE_TOOL_GROUP_SIZE = 2

export const MAX_TOOL_GROUP_SUMMARY_PARTS = 3

interface SummaryOptions extends EntryFileKeysOptions {
  /** Maximum number of parts in the line, including the one that combines the remaining calls. The default is 3. */
  maxParts?: number
}

/**
 * Holds numbers and flags but no words, so that the same parts can be worded in each language.
 */
export interface SummaryPart {
  category: ToolCallSummaryCategory
  /**
   * Different files or chats plus the calls that name none. For the `rest` part, it is the number
   * of calls.
   */
  count: number
  /** True for the part that combines everything that didn't fit into the line. */
  rest?: true
  /** `webSearch`: all searches were web searches. `fileSearch`: all were searches for file names. */
  webSearch?: true
  fileSearch?: true
  /** All edited files are new. */
  created?: true
}

export interface ToolCallSummary {
  /** The line in English; empty if all calls were failed reads or declined by the user. */
  label: string
  parts: SummaryPart[]
  /**
   * Includes failed reads, although these have no part in the line.
   */
  failedCount: number
  failedLabel: string | null
  /**
   * All tool calls, including those that the user declined. Narration isn't counted.
   */
  entryCount: number
  hasRunningEntry: boolean
  /**
   * Also `mixed` if no part is left, for example when all calls were declined.
   */
  iconCategory: ToolCallSummaryCategory | 'mixed'
  /**
   * The first tool call of the group, whatever its status.
   */
  iconEntry: ToolGroupEntry
}

export interface ToolGroupLine {
  label: string
  /** Text about failed calls, to append to the label. It starts with the language's own comma. */
  failed: string | null
}

/** Number of rows that the entry takes up when its group is expanded. */
export function workEntryRowCount(entry: ToolGroupEntry): number {
  // An edit of three files takes up three rows. One with a missing or empty list still takes up
  // one.
  return isFileChangeEntry(entry) ? Math.max(1, entry.changedFiles?.length ?? 0) : 1
}

/**
 * Null if the entry takes up one row; otherwise an English text such as "Edited 3 files".
 */
export function multiFileEditLabel(entry: ToolGroupEntry): string | null {
  const count = workEntryRowCount(entry)
  return count > 1 ? toolGroupMessage('en', 'chat.toolGroup.edit.many', { count }) : null
}

/** Null if the group is too small to be collapsed. */
export function summarizeToolCallGroup(
  entries: readonly ToolGroupEntry[],
  options?: SummaryOptions,
): ToolCallSummary | null {
  // Narration counts as a row because it takes up space in the group, but `summarizeToolCalls`
  // leaves it out of the line.
  let rows = 0
  for (const entry of entries)
    if (isSummarizableToolCallEntry(entry)) rows += workEntryRowCount(entry)
    else if (isWorkRunNarrationEntry(entry)) rows++
  return rows < MIN_COLLAPSIBLE_TOOL_GROUP_SIZE ? null : summarizeToolCalls(entries, options)
}

/** Null if no entry is a tool call. */
export function summarizeToolCalls(
  entries: readonly ToolGroupEntry[],
  options?: SummaryOptions,
): ToolCallSummary | null {
  const calls = entries.filter(isSummarizableToolCallEntry)
  const [iconEntry] = calls
  if (!iconEntry) return null
  // Counted from the calls and not from the parts, which lack the failed reads.
  const failedCount = calls.filter(call => call.toolStatus === 'failed').length
  const parts = summaryParts(calls, options)
  const [only] = parts
  return {
    label: upperFirst(parts.map(part => summaryPartPhrase(part, parts.length === 1)).join(', ')),
    parts,
    failedCount,
    failedLabel:
      failedCount > 0 ? toolGroupMessage('en', 'chat.toolGroup.failed', { count: failedCount }) : null,
    entryCount: calls.length,
    hasRunningEntry: calls.some(call => call.toolStatus === 'running'),
    iconCategory: only && parts.length === 1 ? only.category : 'mixed',
    iconEntry,
  }
}

/** Totals for the calls of one category. */
interface Tally {
  /**
   * Used only for the part that combines the rest, where repeated calls count each time.
   */
  calls: number
  /** Number of calls that name no file or chat. The others are counted by the different names in `named`. */
  unnamed: number
  /**
   * A set, so five reads of one file count as one file.
   */
  named: Set<string>
  webSearches: number
  fileSearches: number
  /**
   * Starts as true, and the first edit that isn't purely of new files makes it false for good.
   */
  createdOnly: boolean
}

/**
 * A map keeps the order of insertion, so the parts follow the order in which their categories
 * first occur in the log.
 */
function summaryParts(calls: readonly ToolGroupEntry[], options?: SummaryOptions): SummaryPart[] {
  const { maxParts = MAX_TOOL_GROUP_SUMMARY_PARTS } = options ?? {}
  const tallies = new Map<ToolCallSummaryCategory, Tally>()
  for (const call of calls) {
    const category = classifyToolCallSummaryCategory(call)
    // Skipped before the tally is created, so a category with only skipped calls leaves no part
    // with a count of 0.
    if (call.toolStatus === 'cancelled' || (category === 'read' && call.toolStatus === 'failed')) continue
    const tally = tallies.get(category) ?? {
      calls: 0,
      unnamed: 0,
      named: new Set(),
      webSearches: 0,
      fileSearches: 0,
      createdOnly: true,
    }
    tallies.set(category, tally)
    addToTally(tally, category, call, options)
  }

  const parts = [...tallies].map(([category, tally]) => toSummaryPart(category, tally))
  // The sort is stable: it moves `other` to the end and keeps the order of the remaining parts.
  parts.sort((a, b) => Number(a.category === 'other') - Number(b.category === 'other'))
  if (parts.length <= maxParts) return parts
  // One place is kept for the combined part. With four parts and a maximum of 3, two are shown and
  // two are combined.
  const shown = parts.slice(0, maxParts - 1)
  const rest = parts.slice(maxParts - 1)
  // Adds up calls, as files, chats and searches have no common unit. Five reads of one file are
  // five actions here, though they would be "Read a file" as a part of their own.
  const remainingCalls = rest.reduce((sum, { category }) => sum + (tallies.get(category)?.calls ?? 0), 0)
  return [...shown, { category: 'other', count: remainingCalls, rest: true }]
}

function addToTally(
  tally: Tally,
  category: ToolCallSummaryCategory,
  call: ToolGroupEntry,
  options?: EntryFileKeysOptions,
): void {
  const names = namesOf(category, call, options)
  tally.calls++
  // A call counts either here or by its names, not both. An edit of three files adds three names.
  if (names.length === 0) tally.unnamed++
  for (const name of names) tally.named.add(name)
  // An edit without known files can't be shown to be a creation, so it also clears the flag.
  if (category === 'edit')
    tally.createdOnly &&= names.length > 0 && names.every(path => call.fileChangeKinds?.get(path) === 'add')
  if (category === 'search') {
    // A search counts as one kind at most, and a web search takes precedence.
    if (isWebSearchEntry(call)) tally.webSearches++
    else if (isFileSearchEntry(call)) tally.fileSearches++
  }
}

/**
 * Names by which repeated calls are counted once. Categories other than edits, reads and messages
 * have none, so each of their calls counts.
 */
function namesOf(
  category: ToolCallSummaryCategory,
  call: ToolGroupEntry,
  options?: EntryFileKeysOptions,
): readonly string[] {
  if (category === 'edit' || category === 'read') return entryFileKeys(call, options)
  if (category !== 'message' || !call.detail) return []
  const keys = ['threadId', 'thread_id', 'to', 'session_id']
  // Fields nested deeper are searched for only if the arguments can't be parsed, so that an
  // unrelated inner "to" isn't taken for the chat.
  const chat = extractToolArgumentField(call.detail, keys, { fallbackScan: 'whenUnparsed' })
  return chat ? [chat] : []
}

function toSummaryPart(category: ToolCallSummaryCategory, tally: Tally): SummaryPart {
  // Two messages to chat "t" and one without a chat give 1 + 1 = 2.
  const total = tally.unnamed + tally.named.size
  const part: SummaryPart = { category, count: total }
  // Searches have no names, so the total is the number of search calls. The flags are therefore
  // set only if all of them were of that kind.
  if (category === 'search' && tally.webSearches === total) part.webSearch = true
  if (category === 'search' && tally.fileSearches === total) part.fileSearch = true
  if (category === 'edit' && tally.createdOnly) part.created = true
  return part
}

function messageKeyOf(part: SummaryPart, isSole: boolean): ToolGroupMessageKey {
  const pluralForm = part.count === 1 ? 'one' : 'many'
  // Must come before the switch: this part has the category `other` too and would otherwise read
  // "used 2 tools".
  if (part.rest) return `chat.toolGroup.rest.${pluralForm}`
  switch (part.category) {
    case 'edit':
      return `chat.toolGroup.${part.created ? 'create' : 'edit'}.${pluralForm}`
    case 'search':
      if (part.fileSearch) return 'chat.toolGroup.search.files'
      return `chat.toolGroup.search.${part.webSearch ? 'web' : 'code'}.${pluralForm}`
    case 'other':
      return `chat.toolGroup.other.${isSole ? 'sole' : 'part'}.${pluralForm}`
    default:
      return `chat.toolGroup.${part.category}.${pluralForm}`
  }
}

const upperFirst = (text: string) => text.charAt(0).toUpperCase() + text.slice(1)
const lowerFirst = (text: string) => text.charAt(0).toLowerCase() + text.slice(1)

/**
 * Makes each phrase lowercase so that it can stand mid-sentence; `summarizeToolCalls` then
 * capitalizes the whole line: "Ran a command, used a tool".
 */
function summaryPartPhrase(part: SummaryPart, isSole: boolean): string {
  return lowerFirst(toolGroupMessage('en', messageKeyOf(part, isSole), { count: part.count }))
}

/** Joins the parts in the language of `translate`, without the number of failed calls. */
export function formatToolCallGroupSummary(
  { parts }: ToolCallSummary,
  translate: (key: ToolGroupMessageKey, values: PlaceholderValues) => string,
): string {
  return parts
    .map(part => translate(messageKeyOf(part, parts.length === 1), { count: part.count }))
    .join(translate('chat.toolGroup.separator', {}))
}

/**
 * The English label is ready in the summary, while the Chinese one is worded from the parts. The
 * text about failures is kept apart from the label and is null if there were none.
 */
export function toolCallGroupLine(summary: ToolCallSummary, language: Language): ToolGroupLine {
  const translate = (key: ToolGroupMessageKey, values?: PlaceholderValues) =>
    toolGroupMessage(language, key, values)
  const failed = translate('chat.toolGroup.failed', { count: summary.failedCount })
  return {
    label: { en: summary.label, zh: formatToolCallGroupSummary(summary, translate) }[language],
    failed: summary.failedCount > 0 ? translate('chat.toolGroup.separator') + failed : null,
  }
}
