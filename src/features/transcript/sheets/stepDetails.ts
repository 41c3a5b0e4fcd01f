// What the sheet of one step has to tell, and what would only repeat itself there.
import { fileTypeOf } from '@tarn/shared/fileTypes'
import { t } from '@/i18n'
import type { StructuredInputEntry, WorkStep } from '@/tarn/conversation/types'
import { extensionOf } from '@/tarn/files/kinds'
import { namesFile } from '@/tarn/tools/lineDiff'
import { isNotFoundToolFailureText } from '@/tarn/words/commands'
import { isFailedReadStep } from '@/tarn/words/steps'

/**
 * Reduces a step to plain data for display: a title, a status, a set of optional sections and the
 * runs of a diff. stepDetails does the main work. It gets the arguments from
 * extractStepInputFields, then drops the arguments, the URL and the detail text that another
 * section already tells. diffRuns works separately on the diff text. Apart from looking up
 * translations, the functions depend on their arguments and leave the step unchanged.
 */
export function resolveStepSheetTitle(step: WorkStep | undefined, fallback: string): string {
  if (!step) return fallback
  const { toolName, mcpServer, mcpTool, action, command } = step
  if (toolName) return toolName
  if (mcpTool) return mcpServer ? `${mcpServer} · ${mcpTool}` : mcpTool
  return action === 'run' && command ? t('Command') : fallback
}

/**
 * The order matters if several flags are set: a step that is running and has failed is shown as
 * running. A step without any flag counts as completed.
 */
export function stepStatusLabel(step: WorkStep | undefined): string | undefined {
  if (!step) return undefined
  if (step.running) return t('Running')
  if (step.failed) return t('Failed')
  if (step.declined) return t('Declined')
  return step.stopped ? t('Stopped') : t('Completed')
}

/** A parsed argument as text; absent for one that says nothing. */
export function formatInputValue(value: unknown): string | undefined {
  if (value === null || value === undefined) return undefined
  if (typeof value === 'string') return value.trim() || undefined
  if (typeof value !== 'object') return String(value)
  // Only a list of plain values is joined: `[1, true, "x"]` becomes `1, true, x`. An empty list
  // would become an empty text, so it goes to JSON and shows as `[]`, as do lists that contain
  // objects or null.
  const isPlainList = Array.isArray(value) && value.length > 0 && value.every(isPlain)
  return isPlainList ? value.join(', ') : JSON.stringify(value, null, 2)
}

const isPlain = (value: unknown) => ['string', 'number', 'boolean'].includes(typeof value)

/**
 * Captures the JSON object after a name and a colon, as in `Bash: {"command":"ls"}`. The object
 * may span several lines but has to end the text.
 */
const NAMED_CALL = /^[\w.:-]+:\s*(\{[\s\S]*\})$/

/** The arguments of the call, as reported or read out of its detail. */
export function extractStepInputFields(step: WorkStep, detail: string): StructuredInputEntry[] {
  // Reported arguments are returned as they are; the filter for underscores and empty values below
  // applies to parsed ones.
  if (step.input?.length) return step.input
  const text = detail.trim()
  const json = NAMED_CALL.exec(text)?.[1] ?? text
  // Ordinary text and JSON lists stop here, so only something that looks like an object is parsed.
  if (!json.startsWith('{')) return []
  let parsed: unknown
  try {
    parsed = JSON.parse(json)
  } catch {
    // Text in braces needn't be JSON; a shell group such as `{ ls; }` also starts with one. It
    // yields no arguments instead of an error.
    return []
  }
  return Object.entries(parsed ?? {}).flatMap(([key, argument]) => {
    // Drops keys that are empty or start with an underscore, and values without content.
    const value = key && !key.startsWith('_') ? formatInputValue(argument) : undefined
    return value === undefined ? [] : { key, value }
  })
}

const FILE_KEYS = [
  ...['file_path', 'filePath', 'path', 'notebook_path', 'old_string', 'new_string'],
  ...['oldText', 'newText', 'diff', 'patch', 'content'],
]

interface FilePath {
  path: string
  canOpen: boolean
}

export interface StepDetails {
  description?: string
  /** The paths that can't be opened are folders, or no longer there. */
  file?: { paths: FilePath[]; diff?: string; additions?: number; deletions?: number }
  command?: { text: string; exitCode?: number }
  input: StructuredInputEntry[]
  output?: { text?: string; exitCode?: number }
  url?: string
  /** What no other part says. */
  rest?: string
}

/** Without a step there is only the text. */
export function stepDetails(step: WorkStep | undefined, text = ''): StepDetails {
  const detail = (step?.detail || text).trim()
  if (!step) return { input: [], ...(detail && { rest: detail }) }

  const { description, filePath, diff, additions, deletions, command, output, browserUrl } = step
  // Compared with undefined because 0 is a valid count. If one count is known, the other is filled
  // in as 0.
  const counts = additions !== undefined || deletions !== undefined
  const touchesFile = !!filePath || !!diff || counts
  // Empty for exit code 0 as well as for no exit code, so success is not mentioned.
  const failure = step.exitCode ? { exitCode: step.exitCode } : {}

  // Collects the argument names whose values have a section of their own. It must be complete
  // before `input` is filtered.
  const told = new Set<string>()
  if (description) told.add('description')
  if (command) for (const key of ['command', 'cmd', 'script']) told.add(key)
  if (touchesFile) for (const key of FILE_KEYS) told.add(key)
  const input = extractStepInputFields(step, detail).filter(({ key }) => !told.has(key))

  const isUrlTold = detail === browserUrl || input.some(({ value }) => value === browserUrl)
  // Any argument that is left counts as telling the detail text. If all were filtered out, the
  // text stays and becomes `rest`, unless it equals one of the listed fields.
  const isDetailTold = input.length > 0 || [description, command, output, filePath].includes(detail)
  // The conditional spreads leave absent parts out entirely instead of setting them to undefined.
  // An exit code goes with the command if there is one, and otherwise creates an output section,
  // even without any output text.
  return {
    input,
    ...(description && { description }),
    ...(touchesFile && {
      file: {
        paths: pathsOf(step),
        ...(diff && { diff }),
        ...(counts && { additions: additions ?? 0, deletions: deletions ?? 0 }),
      },
    }),
    ...(command && { command: { text: command, ...failure } }),
    ...((output || (!command && step.exitCode)) && {
      output: { ...(output && { text: output }), ...(!command && failure) },
    }),
    ...(browserUrl && !isUrlTold && { url: browserUrl }),
    ...(detail && !isDetailTold && { rest: detail }),
  }
}

/**
 * The list of edits takes precedence over `filePath`, even if it is empty. A deleted file is
 * listed but can't be opened.
 */
function pathsOf(step: WorkStep): FilePath[] {
  const { edits, filePath } = step
  if (!edits) return filePath ? [{ path: filePath, canOpen: !isMissing(step) && !isFolder(step) }] : []
  return edits.map(({ path, kind }) => ({ path, canOpen: kind !== 'delete' && !isMissing(step) }))
}

/** Searches look through folders, and seldom through a single file: its name tells. */
const isFolder = ({ action, filePath = '' }: WorkStep): boolean =>
  action === 'search' && !fileTypeOf(extensionOf(filePath))

function isMissing(step: WorkStep): boolean {
  return isFailedReadStep(step) || (!!step.failed && isNotFoundToolFailureText(step.output, step.detail))
}

export type DiffLineKind = 'meta' | 'add' | 'del' | 'context'

/** Neighbouring lines of one kind, to be drawn as one text. */
interface DiffRun {
  kind: DiffLineKind
  text: string
}

export function diffRuns(diff: string): DiffRun[] {
  const runs: DiffRun[] = []
  const lines = diff.replace(/\r\n/g, '\n').split('\n')
  for (const [at, line] of lines.entries()) {
    // File headers have to be recognized first, because `--- a` and `+++ b` would otherwise count
    // as a deleted and an added line. The check needs all lines, not just the current one.
    const kind = namesFile(lines, at) ? 'meta' : diffLineKind(line)
    const last = runs.at(-1)
    // An empty line at either end of a text would have no height.
    const text = line || ' '
    // Extends the last run in place, so two neighbouring runs never have the same kind.
    if (last?.kind === kind) last.text += `\n${text}`
    else runs.push({ kind, text })
  }
  return runs
}

function diffLineKind(line: string): DiffLineKind {
  if (/^(?:diff --git|index |@@)/.test(line)) return 'meta'
  if (line.startsWith('+')) return 'add'
  return line.startsWith('-') ? 'del' : 'context'
}
