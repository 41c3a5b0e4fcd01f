// Reads one report of a tool call, in whatever shape its agent sends it, as one plain description.
import type { StepAction, ToolCall, ToolDescriptor } from '../conversation/types'
import { cleanPathToken, extractAbsolutePathsFromText, isAbsolutePath } from '../files/paths'
import type { ThreadActivity } from '../live/records'
import { actionOfKind, normalizeRawAction } from './actions'
import { extractFileDiffDetails, type FileDiffDetails } from './fileChanges'
import { tarnToolIdentity } from './identity'
import { asPrinted, extractCommandOutput } from './output'
import { clip, isRecord, listOf, recordOf, textOf, withoutAbsent } from './payload'
import { readReport, type ToolReport } from './report'
import { toolRowBrandIcon, toolRowIcon } from './rowIcons'
import { analyzeShellCommand, type ShellAnalysis } from './shell/analysis'
import { labelOf, targetOf } from './target'
import { extractStructuredInput } from './toolInput'

const TARGET_LENGTH = 220
const DETAIL_LENGTH = 4000
/** Their targets are worded from the tool and its arguments together. */
const NAMED_BY_TOOL: ReadonlySet<StepAction> = new Set(['browser', 'computer', 'app'])

/** `previous` is the call as its earlier reports left it: a later report that says less takes nothing away. */
export function extractToolDescriptor(activity: ThreadActivity, previous?: ToolCall): ToolDescriptor {
  const report = readReport(activity, previous)
  const known = knownAction(report, previous)
  const command = commandOf(report, known, previous)
  const named = known ?? (command || previous?.command ? 'run' : undefined)
  const changes = extractFileDiffDetails(report.payload, report.input, named ?? actionOf(previous))
  const shell = readShellStep(report, generalAction(report, named, changes, previous), command, previous)
  const shown = shell.analysis?.command ?? previous?.command
  const { output, exitCode } = extractCommandOutput(
    report.payload,
    knownForms(report, command, shown),
    report.detailLine || undefined,
  )

  const action = shell.action === 'image' && isVideo(report) ? 'video' : shell.action
  const url = report.argument('url', 'href', 'uri') ?? previous?.browserUrl
  const ownFilePath =
    report.argument('file_path', 'filePath', 'path', 'notebook_path', 'filepath', 'filename') ??
    shell.analysis?.filePath ??
    changes.filePath ??
    onlyLocation(report.data.locations)
  const filePath = ownFilePath ?? previous?.filePath
  const keepsTarget = shell.isRepeated || (report.isSilent && NAMED_BY_TOOL.has(shell.action))
  // Some titles change with the state of the call; a file that is known does not.
  const titled = previous?.filePath ? { ...report, title: undefined } : report
  const found =
    keepsTarget && previous?.target
      ? undefined
      : targetOf(titled, shell.action, shell.analysis, shown, ownFilePath, url)
  const target = found ? clip(found, TARGET_LENGTH) : previous?.target
  const tarnTool = tarnToolIdentity([
    report.toolName,
    report.mcpServer && report.mcpTool && `mcp__${report.mcpServer}__${report.mcpTool}`,
    report.mcpTool,
    previous?.tarnTool,
  ])
  const description = report.argument('description')

  return withoutAbsent<ToolDescriptor>({
    action,
    target,
    detail: detailOf(report, action, shown, url, filePath) ?? previous?.detail,
    command: shown,
    output: output ?? previous?.output,
    exitCode: exitCode ?? previous?.exitCode,
    filePath,
    diff: changes.diff ?? previous?.diff,
    additions: changes.additions ?? previous?.additions,
    deletions: changes.deletions ?? previous?.deletions,
    mcpServer: report.mcpServer,
    mcpTool: report.mcpTool,
    browserUrl: url,
    changedFiles: changes.files.length > 0 ? changes.files : (previous?.changedFiles ?? []),
    absolutePaths: absolutePathsOf(report, filePath, changes, output, previous),
    shellIntent: shell.analysis?.intent,
    labelHint: target ?? shown ?? labelOf(report),
    tarnTool,
    icon:
      (shell.isRepeated ? previous?.icon : undefined) ?? iconOf(report, tarnTool, command) ?? previous?.icon,
    toolName: report.toolName ?? previous?.toolName,
    description: description && description !== shown ? description : previous?.description,
    input: extractStructuredInput(report.input) ?? previous?.input,
  })
}

function actionOf(call: ToolCall | undefined): StepAction | undefined {
  return call?.action === 'event' ? undefined : call?.action
}

/** What the tool's name and type say, before its command and its changes are looked at. */
function knownAction(report: ToolReport, previous: ToolCall | undefined): StepAction | undefined {
  if (report.executed && 'search' in report.executed) return 'search'
  const { toolName, mcpServer, mcpTool, itemType, input, data } = report
  const action = normalizeRawAction(itemType, toolName ?? mcpTool ?? '', input, mcpServer)
  if (action && (action !== 'app' || mcpServer)) return action
  return actionOfKind(data.kind) ?? action ?? (report.isBare ? actionOf(previous) : undefined)
}

/**
 * The shell command in this very report. To a file tool, "command" says what to do with the file. A detail line
 * is the command only as long as none is known: at the end it may be what the command printed.
 */
function commandOf(
  report: ToolReport,
  action: StepAction | undefined,
  previous: ToolCall | undefined,
): string | undefined {
  if (action === 'read' || action === 'edit' || action === 'write') return undefined
  const command = report.argument('command', 'cmd', 'script')
  const isKnown = previous?.command || previous?.input
  if (command || action !== 'run' || isKnown || report.detail.input) return command
  return report.detail.rest || undefined
}

/** Every form in which the command is known, so that its repetition is not taken for its output. */
function knownForms(report: ToolReport, command: string | undefined, shown: string | undefined): string[] {
  const forms = [shown, command].filter(form => form !== undefined)
  const { rest } = report.detail
  return shown && rest && analyzeShellCommand(rest).command === shown ? [...forms, rest] : forms
}

function generalAction(
  report: ToolReport,
  known: StepAction | undefined,
  changes: FileDiffDetails,
  previous: ToolCall | undefined,
): StepAction {
  const before = actionOf(previous) ?? 'tool'
  const saysNothing = known === undefined || known === 'tool'
  const isApp = report.mcpServer !== undefined || report.mcpTool !== undefined
  const action = saysNothing && changes.files.length > 0 ? 'edit' : (known ?? (isApp ? 'app' : before))
  const isVague = action === 'tool' || action === 'app'
  return isVague && report.isBare && before !== 'tool' ? before : action
}

interface ShellStep {
  action: StepAction
  analysis?: ShellAnalysis
  /** The command was told by an earlier report, which also said what it does. */
  isRepeated?: boolean
}

function readShellStep(
  report: ToolReport,
  action: StepAction,
  command: string | undefined,
  previous: ToolCall | undefined,
): ShellStep {
  if (action !== 'run') return { action }
  // The earlier command is kept on one line and cut short: read again, it could pass for a harmless one.
  if (!command && previous?.command) return { action: actionOf(previous) ?? action, isRepeated: true }
  const analysis = command ? analyzeShellCommand(command) : undefined
  if (analysis && analysis.action !== 'run') return { action: analysis.action, analysis }
  const picked = pickSafeCodexCommandAction(report, analysis)
  if (!picked) return { action, analysis }
  return { action: picked, analysis: analysis && { ...analysis, intent: picked } }
}

/** Some agents say themselves what a command does. They are believed unless it could change something. */
function pickSafeCodexCommandAction(
  { item, data, payload }: ToolReport,
  analysis: ShellAnalysis | undefined,
): 'read' | 'search' | undefined {
  if (analysis?.hasSideEffects) return undefined
  for (const { commandActions } of [item, data, payload]) {
    const first: unknown = Array.isArray(commandActions) ? commandActions[0] : undefined
    const type = isRecord(first) ? textOf(first.type)?.toLowerCase() : undefined
    if (type === 'read' || type === 'readfile') return 'read'
    if (type === 'listfiles' || type === 'search' || type === 'find') return 'search'
  }
  return undefined
}

/** Where a call works, for agents that tell it beside the arguments. */
function onlyLocation(locations: unknown): string | undefined {
  const [first, second] = listOf(locations)
  return second === undefined ? textOf(recordOf(first).path) : undefined
}

function isVideo({ data, input }: ToolReport): boolean {
  return (
    textOf(data.media) === 'video' ||
    data.kind === 'tarn.generated_video' ||
    input.media_type === 'video' ||
    input.type === 'video'
  )
}

function detailOf(
  report: ToolReport,
  action: StepAction,
  shown: string | undefined,
  url: string | undefined,
  filePath: string | undefined,
): string | undefined {
  const long =
    action === 'run'
      ? shown
      : action === 'fetch' || action === 'browser'
        ? url
        : action === 'read' || action === 'edit' || action === 'write'
          ? filePath
          : undefined
  return long ?? (report.detailLine ? clip(asPrinted(report.detailLine), DETAIL_LENGTH) : undefined)
}

function iconOf(report: ToolReport, tarnTool: string | undefined, command: string | undefined) {
  const { itemType, toolName, title } = report
  if (!itemType && !toolName && !command) return undefined
  const row = { toolName: tarnTool ?? toolName, toolTitle: title, itemType, command }
  return toolRowBrandIcon(row) ?? toolRowIcon(row)
}

function absolutePathsOf(
  report: ToolReport,
  filePath: string | undefined,
  changes: FileDiffDetails,
  output: string | undefined,
  previous: ToolCall | undefined,
): string[] {
  const paths = new Set(previous?.absolutePaths)
  const named = [
    filePath,
    changes.filePath,
    textOf(report.payload.cwd),
    textOf(report.data.cwd),
    textOf(report.item.cwd),
    textOf(report.data.path),
    ...changes.files.map(file => file.path),
  ]
  for (const path of named) if (path && isAbsolutePath(path)) paths.add(cleanPathToken(path))
  for (const text of [report.detailLine, output])
    for (const path of extractAbsolutePathsFromText(text)) paths.add(path)
  return [...paths]
}
