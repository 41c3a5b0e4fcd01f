// Determines the short target of a step: the file that was read, the host that a page came from, or the text that was
// searched for.
import type { AgentActionKind } from '../conversation/conversationTypes'
import { compactPath } from '../files/paths'
import { isTarnAppsServer, tarnAppsToolAction } from '../words/tarnAppsToolLabels'
import { truncate } from './payloadValues'
import type { ShellAnalysis } from './shell/analyzeShellCommand'
import { isGenericPlaceholder } from './stepAction'
import {
  hostWithoutWww,
  humanizeToolIdentifier,
  localizedTarnOrComputerLabel,
  tarnToolStepLabel,
} from './toolNames'
import type { ToolCallReport } from './toolReport'

/**
 * Also caps the command shown for a "run" step, not only titles.
 */
const MAX_TITLE_CHARS = 80
const MAX_URL_CHARS = 60

/** Returns the title, or else the summary if that is allowed. Texts that only name the tool are skipped. */
function titleOf(
  { title, summary, toolName }: ToolCallReport,
  maxLength: number,
  canUseSummary = false,
): string | undefined {
  // A title that only repeats the tool name is passed over, so title "bash" with tool name "bash"
  // yields the summary if `canUseSummary` is set, and undefined otherwise.
  for (const text of canUseSummary ? [title, summary] : [title])
    if (text && text !== toolName && !isGenericPlaceholder(text)) return truncate(text, maxLength)
  return undefined
}

/**
 * Picks the target by action, trying the most specific source first. The result is undefined if no
 * source has a usable text; `toolCallFallbackLabel` supplies a label for that case.
 */
export function stepTarget(
  report: ToolCallReport,
  action: AgentActionKind,
  analysis: ShellAnalysis | undefined,
  shownCommand: string | undefined,
  filePath: string | undefined,
  url: string | undefined,
): string | undefined {
  const { firstArgument, input, executedCall } = report
  const toolIdentifier = report.toolName ?? report.mcpTool
  const file = filePath && compactPath(filePath)
  switch (action) {
    case 'read':
    case 'edit':
    case 'write':
      // `||` rather than `??`, so that an empty target or path also falls through to the title.
      return analysis?.target || file || subjectInTitle(report)
    case 'run':
      return (
        analysis?.target ||
        (shownCommand && truncate(shownCommand, MAX_TITLE_CHARS)) ||
        subjectInTitle(report)
      )
    case 'search':
      // `executedCall` holds either a tool or a search, hence the `in` check before `search` is
      // read. The text searched for goes before the place searched, so a file is shown only if no
      // pattern is known.
      return (
        (executedCall && 'search' in executedCall ? executedCall.search : undefined) ??
        firstArgument('pattern', 'query', 'q', 'regex', 'glob') ??
        (analysis?.target || file)
      )
    case 'web':
      return firstArgument('query', 'q', 'pattern', 'search_query')
    case 'fetch':
      return url && (hostWithoutWww(url) ?? truncate(url, MAX_URL_CHARS))
    case 'browser':
      // The label is looked up without the MCP server, so a tool that only its server marks as a
      // browser tool, such as "click", isn't recognized as one here. The URL and the title cover
      // such steps.
      return (
        (toolIdentifier && localizedTarnOrComputerLabel(toolIdentifier, input)) ||
        (url && truncate(url, MAX_URL_CHARS)) ||
        titleOf(report, MAX_URL_CHARS)
      )
    case 'computer':
      return (
        (toolIdentifier && localizedTarnOrComputerLabel(toolIdentifier, input)) ||
        titleOf(report, MAX_URL_CHARS)
      )
    case 'skill':
      return firstArgument('skill', 'name', 'skillName')
    case 'agent':
    case 'task':
    case 'plan':
      return (
        firstArgument('description', 'title', 'prompt', 'goal', 'task') ?? titleOf(report, MAX_TITLE_CHARS)
      )
    case 'app':
      return appTarget(report) ?? titleOf(report, MAX_TITLE_CHARS, true)
    default:
      return titleOf(report, MAX_TITLE_CHARS, true)
  }
}

/** Returns the file or command in a title such as "Edit `src/a.ts`", or else the title itself. */
function subjectInTitle(report: ToolCallReport): string | undefined {
  // The first text between backticks counts and isn't shortened; only the fallback to the whole
  // title is.
  return /`([^`]+)`/.exec(report.title ?? '')?.[1] ?? titleOf(report, MAX_TITLE_CHARS)
}

function appTarget({ mcpServer, mcpTool, input }: ToolCallReport): string | undefined {
  if (!mcpTool) return undefined
  if (isTarnAppsServer(mcpServer)) return tarnAppsToolAction(mcpTool)
  // The full identifier is rebuilt because the desktop's own tools are also recognized in the form
  // "mcp__tarn__create_task". `humanizeToolIdentifier` comes last because it returns a text for
  // every name: "createIssue" becomes "create issue".
  return (
    localizedTarnOrComputerLabel(mcpTool, input) ??
    (mcpServer && tarnToolStepLabel(`mcp__${mcpServer}__${mcpTool}`, 'completed')) ??
    humanizeToolIdentifier(mcpTool)
  )
}

/** Label for a step without a target. */
export function toolCallFallbackLabel(report: ToolCallReport): string | undefined {
  // Missing parts are dropped before joining, so a tool without a server has no stray separator.
  // If both are missing, the empty string makes `||` move on to the title.
  const tool = [report.mcpServer, report.mcpTool].filter(Boolean).join(' · ')
  return tool || titleOf(report, Number.POSITIVE_INFINITY, true)
}
