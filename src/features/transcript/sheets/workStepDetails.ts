// Collects the details that a step's sheet shows. Leaves out what another section already shows, except for a detail
// text that contains the command in another form, such as JSON.
import { fileTypeOf } from '@tarn/shared/fileTypes'
import { t } from '@/i18n'
import type { StructuredInputEntry, WorkStep } from '@/tarn/conversation/conversationTypes'
import { extensionOf } from '@/tarn/files/fileKind'
import { isDiffFileHeader } from '@/tarn/tools/lineDiff'
import { isNotFoundToolFailureText } from '@/tarn/words/shellCommandDescriptions'
import { isFailedReadStep } from '@/tarn/words/stepTexts'

export function resolveStepSheetTitle(step: WorkStep | undefined, fallback: string): string {
  if (!step) return fallback
  const { toolName, mcpServer, mcpTool, action, command } = step
  if (toolName) return toolName
  if (mcpTool) return mcpServer ? `${mcpServer} · ${mcpTool}` : mcpTool
  return action === 'run' && command ? t('Command') : fallback
}

export function stepStatusLabel(step: WorkStep | undefined): string | undefined {
  if (!step) return undefined
  if (step.running) return t('Running')
  if (step.failed) return t('Failed')
  if (step.declined) return t('Declined')
  return step.stopped ? t('Stopped') : t('Completed')
}

/** Formats a parsed argument as text. Returns undefined for an empty value. */
export function formatInputValue(toolArgument: unknown): string | undefined {
  if (toolArgument === null || toolArgument === undefined) return undefined
  if (typeof toolArgument === 'string') return toolArgument.trim() || undefined
  if (typeof toolArgument !== 'object') return String(toolArgument)
  const isPrimitiveList =
    Array.isArray(toolArgument) && toolArgument.length > 0 && toolArgument.every(isPrimitive)
  return isPrimitiveList ? toolArgument.join(', ') : JSON.stringify(toolArgument, null, 2)
}

const isPrimitive = (value: unknown) => ['string', 'number', 'boolean'].includes(typeof value)

/** The name of a tool and its arguments as JSON, for example `Read: {"path":"notes.md"}`. */
const NAMED_CALL = /^[\w.:-]+:\s*(\{[\s\S]*\})$/

/** Returns the arguments of the tool call. If the step doesn't contain them, they are parsed from `detailText`. */
export function extractStepInputFields(step: WorkStep, detailText: string): StructuredInputEntry[] {
  if (step.input?.length) return step.input
  const text = detailText.trim()
  const json = NAMED_CALL.exec(text)?.[1] ?? text
  if (!json.startsWith('{')) return []
  let parsed: unknown
  try {
    parsed = JSON.parse(json)
  } catch {
    return []
  }
  return Object.entries(parsed ?? {}).flatMap(([key, argument]) => {
    const value = key && !key.startsWith('_') ? formatInputValue(argument) : undefined
    return value === undefined ? [] : { key, value }
  })
}

/** Names of arguments that the section about the file already shows. */
const FILE_KEYS = [
  ...['file_path', 'filePath', 'path', 'notebook_path', 'old_string', 'new_string'],
  ...['oldText', 'newText', 'diff', 'patch', 'content'],
]

interface FilePath {
  path: string
  canOpen: boolean
}

export interface WorkStepDetails {
  description?: string
  /** The file that the step has read or changed. In `paths`, `canOpen` is false for folders and for missing files. */
  file?: { paths: FilePath[]; diff?: string; additions?: number; deletions?: number }
  command?: { text: string; exitCode?: number }
  input: StructuredInputEntry[]
  output?: { text?: string; exitCode?: number }
  url?: string
  /** Detail text that isn't part of any other field. */
  rest?: string
}

/** Without a step, the result only contains `fallbackText`, in the field `rest`. */
export function getWorkStepDetails(step: WorkStep | undefined, fallbackText = ''): WorkStepDetails {
  const detail = (step?.detail || fallbackText).trim()
  if (!step) return { input: [], ...(detail && { rest: detail }) }

  const { description, filePath, diff, additions, deletions, command, output, browserUrl } = step
  const hasLineCounts = additions !== undefined || deletions !== undefined
  const touchesFile = !!filePath || !!diff || hasLineCounts
  const exitCodeFields = step.exitCode ? { exitCode: step.exitCode } : {}

  const shownKeys = new Set<string>()
  if (description) shownKeys.add('description')
  if (command) for (const key of ['command', 'cmd', 'script']) shownKeys.add(key)
  if (touchesFile) for (const key of FILE_KEYS) shownKeys.add(key)
  const input = extractStepInputFields(step, detail).filter(({ key }) => !shownKeys.has(key))

  const isUrlShown = detail === browserUrl || input.some(({ value }) => value === browserUrl)
  const isDetailShown = input.length > 0 || [description, command, output, filePath].includes(detail)
  return {
    input,
    ...(description && { description }),
    ...(touchesFile && {
      file: {
        paths: pathsOf(step),
        ...(diff && { diff }),
        ...(hasLineCounts && { additions: additions ?? 0, deletions: deletions ?? 0 }),
      },
    }),
    ...(command && { command: { text: command, ...exitCodeFields } }),
    ...((output || (!command && step.exitCode)) && {
      output: { ...(output && { text: output }), ...(!command && exitCodeFields) },
    }),
    ...(browserUrl && !isUrlShown && { url: browserUrl }),
    ...(detail && !isDetailShown && { rest: detail }),
  }
}

function pathsOf(step: WorkStep): FilePath[] {
  const { edits, filePath } = step
  if (!edits) return filePath ? [{ path: filePath, canOpen: !isMissing(step) && !isFolder(step) }] : []
  return edits.map(({ path, kind }) => ({ path, canOpen: kind !== 'delete' && !isMissing(step) }))
}

/** Whether `filePath` is a folder that was searched. A path with a known file extension is a single file. */
const isFolder = ({ action, filePath = '' }: WorkStep): boolean =>
  action === 'search' && !fileTypeOf(extensionOf(filePath))

function isMissing(step: WorkStep): boolean {
  return isFailedReadStep(step) || (!!step.failed && isNotFoundToolFailureText(step.output, step.detail))
}

export type DiffLineKind = 'meta' | 'add' | 'del' | 'context'

/** Consecutive lines of the same kind, which are rendered as a single text. */
interface DiffLineGroup {
  kind: DiffLineKind
  text: string
}

export function groupDiffLinesByKind(diff: string): DiffLineGroup[] {
  const groups: DiffLineGroup[] = []
  const lines = diff.replace(/\r\n/g, '\n').split('\n')
  for (const [index, line] of lines.entries()) {
    const kind = isDiffFileHeader(lines, index) ? 'meta' : diffLineKind(line)
    const last = groups.at(-1)
    // Replace an empty line by a space, because it would have no height at the start or end of a text.
    const text = line || ' '
    if (last?.kind === kind) last.text += `\n${text}`
    else groups.push({ kind, text })
  }
  return groups
}

function diffLineKind(line: string): DiffLineKind {
  if (/^(?:diff --git|index |@@)/.test(line)) return 'meta'
  if (line.startsWith('+')) return 'add'
  return line.startsWith('-') ? 'del' : 'context'
}
