// The short object of a step: the file it read, the host it fetched, what it searched for.
import type { StepAction } from '../conversation/types'
import { compactPath } from '../files/paths'
import { isTarnAppsServer, tarnAppsToolAction } from '../words/appsServer'
import { isGenericPlaceholder } from './actions'
import { humanizeToolIdentifier, localizedTarnOrComputerLabel, siteOf, tarnToolStepLabel } from './identity'
import { clip } from './payload'
import type { ToolReport } from './report'
import type { ShellAnalysis } from './shell/analysis'

const TITLE_LENGTH = 80
/**
 * Limits titles as well in browser and computer steps, which get less room than the other titles.
 */
const URL_LENGTH = 60

/** The title, else the summary, when it says more than which tool it was. */
function titleOf(
  { title, summary, toolName }: ToolReport,
  length: number,
  orSummary = false,
): string | undefined {
  // The order matters: the summary is looked at only after the title was rejected as missing,
  // equal to the tool name or a generic placeholder.
  for (const text of orSummary ? [title, summary] : [title])
    if (text && text !== toolName && !isGenericPlaceholder(text)) return clip(text, length)
  return undefined
}

/**
 * Each action has its own chain of sources, and the first usable one wins. Callers must expect
 * undefined when a chain runs dry.
 */
export function targetOf(
  report: ToolReport,
  action: StepAction,
  analysis: ShellAnalysis | undefined,
  shown: string | undefined,
  filePath: string | undefined,
  url: string | undefined,
): string | undefined {
  const { argument, input, executed } = report
  // The MCP tool stands in only if `toolName` is null or undefined. An empty `toolName` is kept
  // and switches off the label lookups below, which test `identity` first.
  const identity = report.toolName ?? report.mcpTool
  const file = filePath && compactPath(filePath)
  switch (action) {
    case 'read':
    case 'edit':
    case 'write':
      return analysis?.target || file || namedInTitle(report)
    case 'run':
      // Only the shown command is clipped here; a target from the analysis is returned at its full
      // length.
      return analysis?.target || (shown && clip(shown, TITLE_LENGTH)) || namedInTitle(report)
    case 'search':
      // The parentheses around the last alternative are required, since JavaScript rejects `??`
      // and `||` mixed without them. Inside, `||` lets an empty analysis target give way to the
      // file.
      return (
        (executed && 'search' in executed ? executed.search : undefined) ??
        argument('pattern', 'query', 'q', 'regex', 'glob') ??
        (analysis?.target || file)
      )
    case 'web':
      return argument('query', 'q', 'pattern', 'search_query')
    case 'fetch':
      // Without a URL there is no target, and the title isn't consulted. If `siteOf` finds no
      // site, the clipped URL is shown instead.
      return url && (siteOf(url) ?? clip(url, URL_LENGTH))
    case 'browser':
      return (
        (identity && localizedTarnOrComputerLabel(identity, input)) ||
        (url && clip(url, URL_LENGTH)) ||
        titleOf(report, URL_LENGTH)
      )
    case 'computer':
      // Unlike in a browser step, a URL is not tried between the label and the title.
      return (identity && localizedTarnOrComputerLabel(identity, input)) || titleOf(report, URL_LENGTH)
    case 'skill':
      return argument('skill', 'name', 'skillName')
    case 'agent':
    case 'task':
    case 'plan':
      return argument('description', 'title', 'prompt', 'goal', 'task') ?? titleOf(report, TITLE_LENGTH)
    case 'app':
      // `appTarget` is undefined without an MCP tool, or if the apps server's action has no
      // wording. Only then do the title and the summary count.
      return appTarget(report) ?? titleOf(report, TITLE_LENGTH, true)
    default:
      return titleOf(report, TITLE_LENGTH, true)
  }
}

/** The file or command that a title names: "Edit `src/a.ts`". */
function namedInTitle(report: ToolReport): string | undefined {
  // "Edit `src/a.ts`" gives "src/a.ts". A title without backticks, or with nothing between them,
  // is used whole, clipped to 80 characters.
  return /`([^`]+)`/.exec(report.title ?? '')?.[1] ?? titleOf(report, TITLE_LENGTH)
}

function appTarget({ mcpServer, mcpTool, input }: ToolReport): string | undefined {
  if (!mcpTool) return undefined
  // Tools of this server are worded by `tarnAppsToolAction` alone; the return keeps them from
  // reaching the general labels below.
  if (isTarnAppsServer(mcpServer)) return tarnAppsToolAction(mcpTool)
  return (
    localizedTarnOrComputerLabel(mcpTool, input) ??
    (mcpServer && tarnToolStepLabel(`mcp__${mcpServer}__${mcpTool}`, 'completed')) ??
    humanizeToolIdentifier(mcpTool)
  )
}

/** For a step without a target. */
export function labelOf(report: ToolReport): string | undefined {
  // Server "github" and tool "search_code" give "github · search_code"; with only one of them,
  // that name stands alone.
  const tool = [report.mcpServer, report.mcpTool].filter(Boolean).join(' · ')
  // The infinite length leaves the title or summary uncut, unlike in `targetOf`.
  return tool || titleOf(report, Number.POSITIVE_INFINITY, true)
}
