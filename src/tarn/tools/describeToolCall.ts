// Turns a report of a tool call, which looks different for each agent, into a uniform description.
import type { AgentActionKind, ToolCall, ToolDescriptor } from '../conversation/conversationTypes'
import { cleanPathToken, extractAbsolutePathsFromText, isAbsolutePath } from '../files/paths'
import type { ThreadActivity } from '../live/projectAndThreadRecords'
import { extractFileDiffDetails, type FileDiffDetails } from './fileChanges'
import { asText, isRecord, listOrEmpty, omitUndefined, recordOrEmpty, truncate } from './payloadValues'
import { toolRowBrandIcon, toolRowIcon } from './selectToolRowIcon'
import { analyzeShellCommand, type ShellAnalysis } from './shell/analyzeShellCommand'
import { joinCommandWords } from './shell/unwrapShellCommand'
import { agentActionForToolKind, normalizeRawAction } from './stepAction'
import { stepTarget, toolCallFallbackLabel } from './stepTarget'
import { extractStructuredInput } from './toolInput'
import { tarnToolIdentity } from './toolNames'
import { extractCommandOutput, stripTerminalEscapeCodes } from './toolOutput'
import { parseToolCallReport, type ToolCallReport } from './toolReport'

const MAX_TARGET_CHARS = 220
const MAX_DETAIL_CHARS = 4000
/** For these actions, the target text is built from the tool's name and its arguments. */
const ACTIONS_NAMED_AFTER_TOOL: ReadonlySet<AgentActionKind> = new Set(['browser', 'computer', 'app'])

/**
 * Describes a tool call from its latest report. Details that are missing in this report are taken from `previousCall`,
 * the description so far.
 */
export function extractToolDescriptor(activity: ThreadActivity, previousCall?: ToolCall): ToolDescriptor {
  const report = parseToolCallReport(activity, previousCall)
  const toolAction = actionOfTool(report, previousCall)
  const command = commandOf(report, toolAction, previousCall)
  const likelyAction = toolAction ?? (command || previousCall?.command ? 'run' : undefined)
  const changes = extractFileDiffDetails(
    report.payload,
    report.input,
    likelyAction ?? previousAction(previousCall),
  )
  const shellStep = classifyShellStep(
    report,
    resolveAction(report, likelyAction, changes, previousCall),
    command,
    previousCall,
  )
  const shownCommand = shellStep.analysis?.command ?? previousCall?.command
  const { output, exitCode } = extractCommandOutput(
    report.payload,
    knownCommandForms(report, command, shownCommand),
    report.detailLine || undefined,
  )

  const action = shellStep.action === 'image' && isVideo(report) ? 'video' : shellStep.action
  const url = report.firstArgument('url', 'href', 'uri') ?? previousCall?.browserUrl
  const reportedFilePath =
    report.firstArgument('file_path', 'filePath', 'path', 'notebook_path', 'filepath', 'filename') ??
    shellStep.analysis?.filePath ??
    changes.filePath ??
    singleLocation(report.data.locations)
  const filePath = reportedFilePath ?? previousCall?.filePath
  const keepsTarget =
    shellStep.isCarriedOver || (report.hasNoCallDetails && ACTIONS_NAMED_AFTER_TOOL.has(shellStep.action))
  // Ignore the title once the file is known, because some agents change the title while the call runs.
  const targetSource = previousCall?.filePath ? { ...report, title: undefined } : report
  const newTarget =
    keepsTarget && previousCall?.target
      ? undefined
      : stepTarget(targetSource, shellStep.action, shellStep.analysis, shownCommand, reportedFilePath, url)
  const target = newTarget ? truncate(newTarget, MAX_TARGET_CHARS) : previousCall?.target
  const tarnTool = tarnToolIdentity([
    report.toolName,
    report.mcpServer && report.mcpTool && `mcp__${report.mcpServer}__${report.mcpTool}`,
    report.mcpTool,
    previousCall?.tarnTool,
  ])
  const description = report.firstArgument('description')

  return omitUndefined<ToolDescriptor>({
    action,
    target,
    detail: detailOf(report, action, shownCommand, url, filePath) ?? previousCall?.detail,
    command: shownCommand,
    output: output ?? previousCall?.output,
    exitCode: exitCode ?? previousCall?.exitCode,
    filePath,
    diff: changes.diff ?? previousCall?.diff,
    additions: changes.additions ?? previousCall?.additions,
    deletions: changes.deletions ?? previousCall?.deletions,
    mcpServer: report.mcpServer,
    mcpTool: report.mcpTool,
    browserUrl: url,
    changedFiles: changes.files.length > 0 ? changes.files : (previousCall?.changedFiles ?? []),
    absolutePaths: absolutePathsOf(report, filePath, changes, output, previousCall),
    shellIntent: shellStep.analysis?.intent,
    labelHint: target ?? shownCommand ?? toolCallFallbackLabel(report),
    tarnTool,
    icon:
      (shellStep.isCarriedOver ? previousCall?.icon : undefined) ??
      iconOf(report, tarnTool, command) ??
      previousCall?.icon,
    toolName: report.toolName ?? previousCall?.toolName,
    description: description && description !== shownCommand ? description : previousCall?.description,
    input: extractStructuredInput(report.input) ?? previousCall?.input,
  })
}

function previousAction(call: ToolCall | undefined): AgentActionKind | undefined {
  return call?.action === 'event' ? undefined : call?.action
}

/** The action that the tool's name and type imply, regardless of its command and file changes. */
function actionOfTool(report: ToolCallReport, previous: ToolCall | undefined): AgentActionKind | undefined {
  if (report.executedCall && 'search' in report.executedCall) return 'search'
  const { toolName, mcpServer, mcpTool, itemType, input, data } = report
  const action = normalizeRawAction(itemType, toolName ?? mcpTool ?? '', input, mcpServer)
  if (action && (action !== 'app' || mcpServer)) return action
  return (
    agentActionForToolKind(data.kind) ??
    action ??
    (report.isToolMissing ? previousAction(previous) : undefined)
  )
}

/**
 * Returns the shell command in this report. The detail line counts as the command only until one is known, because it
 * may contain the output later. File tools have no shell command.
 */
function commandOf(
  report: ToolCallReport,
  action: AgentActionKind | undefined,
  previous: ToolCall | undefined,
): string | undefined {
  if (action === 'read' || action === 'edit' || action === 'write') return undefined
  const command = report.firstArgument('command', 'cmd', 'script') ?? listedCommandOf(report)
  const hasEarlierInput = previous?.command || previous?.input
  if (command || action !== 'run' || hasEarlierInput || report.detail.input) return command
  return report.detail.rest || undefined
}

/** Some agents send the command as a list of words: `["bash", "-lc", "npm test"]`. */
function listedCommandOf({ input, data, item }: ToolCallReport): string | undefined {
  const words = [input.command, input.cmd, data.command, item.command].find(Array.isArray)
  return joinCommandWords(words) || undefined
}

/** All known forms of the command. If one of them is repeated in a report, it isn't mistaken for output. */
function knownCommandForms(
  report: ToolCallReport,
  command: string | undefined,
  shownCommand: string | undefined,
): string[] {
  const forms = [shownCommand, command].filter(form => form !== undefined)
  const { rest } = report.detail
  return shownCommand && rest && analyzeShellCommand(rest).command === shownCommand ? [...forms, rest] : forms
}

/**
 * Returns the action of a call. If this report doesn't name the tool and its action is vague, a specific action from an
 * earlier report is kept.
 */
function resolveAction(
  report: ToolCallReport,
  knownAction: AgentActionKind | undefined,
  changes: FileDiffDetails,
  previous: ToolCall | undefined,
): AgentActionKind {
  const earlierAction = previousAction(previous) ?? 'tool'
  const isUnknown = knownAction === undefined || knownAction === 'tool'
  const isApp = report.mcpServer !== undefined || report.mcpTool !== undefined
  const action =
    isUnknown && changes.files.length > 0 ? 'edit' : (knownAction ?? (isApp ? 'app' : earlierAction))
  const isVague = action === 'tool' || action === 'app'
  return isVague && report.isToolMissing && earlierAction !== 'tool' ? earlierAction : action
}

interface ShellStep {
  action: AgentActionKind
  analysis?: ShellAnalysis
  /** The command was in an earlier report, and its classification still applies. */
  isCarriedOver?: boolean
}

function classifyShellStep(
  report: ToolCallReport,
  action: AgentActionKind,
  command: string | undefined,
  previous: ToolCall | undefined,
): ShellStep {
  if (action !== 'run') return { action }
  // Don't analyze the earlier command again. It is stored truncated and without its shell, so a command that changes
  // something could look harmless.
  if (!command && previous?.command)
    return { action: previousAction(previous) ?? action, isCarriedOver: true }
  const analysis = command ? analyzeShellCommand(command) : undefined
  if (analysis && analysis.action !== 'run') return { action: analysis.action, analysis }
  const reportedAction = pickSafeCodexCommandAction(report, analysis)
  if (!reportedAction) return { action, analysis }
  return { action: reportedAction, analysis: analysis && { ...analysis, intent: reportedAction } }
}

/** Some agents report what a command does. Ignore their report if the command might change something. */
function pickSafeCodexCommandAction(
  { item, data, payload }: ToolCallReport,
  analysis: ShellAnalysis | undefined,
): 'read' | 'search' | undefined {
  if (analysis?.hasSideEffects) return undefined
  for (const { commandActions } of [item, data, payload]) {
    const first: unknown = Array.isArray(commandActions) ? commandActions[0] : undefined
    const type = isRecord(first) ? asText(first.type)?.toLowerCase() : undefined
    if (type === 'read' || type === 'readfile') return 'read'
    if (type === 'listfiles' || type === 'search' || type === 'find') return 'search'
  }
  return undefined
}

/**
 * Path of the file that a call works on, for agents that send it outside of the arguments. Undefined if there are
 * several files.
 */
function singleLocation(locations: unknown): string | undefined {
  const [first, second] = listOrEmpty(locations)
  return second === undefined ? asText(recordOrEmpty(first).path) : undefined
}

function isVideo({ data, input }: ToolCallReport): boolean {
  return (
    asText(data.media) === 'video' ||
    data.kind === 'tarn.generated_video' ||
    input.media_type === 'video' ||
    input.type === 'video'
  )
}

function detailOf(
  report: ToolCallReport,
  action: AgentActionKind,
  shownCommand: string | undefined,
  url: string | undefined,
  filePath: string | undefined,
): string | undefined {
  const fullTarget =
    action === 'run'
      ? shownCommand
      : action === 'fetch' || action === 'browser'
        ? url
        : action === 'read' || action === 'edit' || action === 'write'
          ? filePath
          : undefined
  return (
    fullTarget ??
    (report.detailLine ? truncate(stripTerminalEscapeCodes(report.detailLine), MAX_DETAIL_CHARS) : undefined)
  )
}

function iconOf(report: ToolCallReport, tarnTool: string | undefined, command: string | undefined) {
  const { itemType, toolName, title } = report
  if (!itemType && !toolName && !command) return undefined
  const row = { toolName: tarnTool ?? toolName, toolTitle: title, itemType, command }
  return toolRowBrandIcon(row) ?? toolRowIcon(row)
}

function absolutePathsOf(
  report: ToolCallReport,
  filePath: string | undefined,
  changes: FileDiffDetails,
  output: string | undefined,
  previous: ToolCall | undefined,
): string[] {
  const paths = new Set(previous?.absolutePaths)
  const reportedPaths = [
    filePath,
    changes.filePath,
    asText(report.payload.cwd),
    asText(report.data.cwd),
    asText(report.item.cwd),
    asText(report.data.path),
    ...changes.files.map(file => file.path),
  ]
  for (const path of reportedPaths) if (path && isAbsolutePath(path)) paths.add(cleanPathToken(path))
  for (const text of [report.detailLine, output])
    for (const path of extractAbsolutePathsFromText(text)) paths.add(path)
  return [...paths]
}
