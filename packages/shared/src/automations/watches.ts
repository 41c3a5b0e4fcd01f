// Keys and English descriptions of what automations watch. The descriptions are for logs and agents.
import type { AutomationPredicate, TaskWatch, WatchSource } from './task.ts'

/**
 * Returns a key that identifies a source, such as "folder:/notes". Undefined for a type of source that this version
 * doesn't know.
 */
export function watchSourceKey(source: WatchSource): string | undefined {
  switch (source.type) {
    case 'folder':
      return `folder:${source.path}`
    case 'web':
      return `web:${source.url}`
    case 'github': {
      // Both suffixes are optional, so pull request 12 and branch "main" of "Owner/Repo" give
      // "github:owner/repo#12@main".
      const pullRequest = source.pullRequest ? `#${source.pullRequest}` : ''
      const branch = source.ciBranch ? `@${source.ciBranch}` : ''
      // GitHub ignores case in repository names, so different spellings must share a key. Branch
      // names are case-sensitive and stay as they are.
      return `github:${source.repository.toLowerCase()}${pullRequest}${branch}`
    }
    case 'tarn':
      // Without a thread, the key covers the event as a whole and differs from the key of each
      // single thread.
      return `tarn:${source.event}${source.threadId ? `:${source.threadId}` : ''}`
    case 'mcp-tool':
      return `mcp:${source.connectorId}:${source.tool}`
    default:
      return undefined
  }
}

/** One line for logs and agents, always in English. */
export function describeWatchSource(source: WatchSource): string | undefined {
  switch (source.type) {
    case 'folder':
      return `Folder ${source.path}`
    case 'web': {
      // The URL constructor throws for an invalid address, so that is tested first, and such an
      // address is shown unchanged.
      const url = URL.canParse(source.url) ? new URL(source.url) : null
      return `Web ${url ? url.hostname + (url.pathname === '/' ? '' : url.pathname) : source.url}`
    }
    case 'github':
      return `GitHub ${source.repository}${source.pullRequest ? ` #${source.pullRequest}` : ''}`
    case 'tarn':
      return source.threadId ? `Tarn thread ${source.threadId}` : 'Tarn project threads'
    case 'mcp-tool':
      return source.description ?? `MCP ${source.connectorId}.${source.tool}`
    default:
      return undefined
  }
}

/**
 * Joins the sources with " + " and appends the kinds of event filter after " · ", if there are
 * any. An empty list of filter rules doesn't count as a filter. Returns null without a watch.
 */
export function summarizeAutomationWatch(
  watch: Pick<TaskWatch, 'sources' | 'eventFilter'> | null | undefined,
): string | null {
  if (!watch) return null
  const kinds = [
    watch.eventFilter?.filter?.length ? 'Filtered' : '',
    watch.eventFilter?.classify ? 'Smart Classifier' : '',
  ].filter(Boolean)
  // A source of unknown type becomes an empty text, but keeps its place between the separators.
  const sources = watch.sources.map(source => describeWatchSource(source) ?? '').join(' + ')
  return kinds.length ? `${sources} · ${kinds.join(' & ')}` : sources
}

export function formatPredicateCondition({ field, op, value }: AutomationPredicate): string {
  const text = value === undefined ? '' : Array.isArray(value) ? `[${value.join(', ')}]` : String(value)
  // As in the evaluation of conditions, only false asks for a missing field. An undefined value
  // means that the field has to exist.
  if (op === 'exists') return `${field} ${value === false ? 'missing' : 'exists'}`
  if (op === 'matches') return `${field} ~ /${text}/`
  return `${field} ${op === 'eq' ? '=' : op === 'ne' ? '!=' : op} ${text}`
}
