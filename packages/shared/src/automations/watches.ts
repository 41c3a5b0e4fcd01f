// What a task can watch, and when a new reading of it counts as a change.

/** What a record's field may hold and a rule may name. */
export type WatchValue = string | number | boolean | null

export type WatchSource =
  | { type: 'folder'; path: string }
  | { type: 'web'; url: string; format?: string }
  | { type: 'github'; repository: string; pullRequest?: number | string | null; ciBranch?: string | null }
  | { type: 'tarn'; event: string; threadId?: string | null }
  | { type: 'mcp-tool'; connectorId: string; tool: string; description?: string | null }

export type PredicateOperator =
  'eq' | 'ne' | 'in' | 'not_in' | 'contains' | 'gt' | 'gte' | 'lt' | 'lte' | 'exists' | 'matches'

export interface AutomationPredicate {
  /** A path into a record, as "from.address". */
  field: string
  op: PredicateOperator
  value?: WatchValue | readonly WatchValue[]
}

export type WatchStateRule =
  | { op: 'latest' }
  /** `keyField` is "id" by default. */
  | { op: 'new_items'; keyField?: string }
  /** Without `watch`, the whole record. */
  | { op: 'diff'; watch?: readonly string[] }
  /** Fires once `forTicks` readings in a row (1 by default) are past a limit; with `rearmAt`, only once until the value came back there. */
  | { op: 'crossed'; field: string; below?: number; above?: number; rearmAt?: number; forTicks?: number }
  | { op: 'transition'; field: string; to: WatchValue }
  | { op: 'stale'; timeField: string; olderThan: string }

export interface WatchEventFilter {
  filter?: readonly AutomationPredicate[]
  /** In plain words, and how sure the model has to be, from 0 to 1. */
  classify?: { fire: string; minConfidence?: number }
}

/** The parts of a watch that decide and are put into words. */
export interface WatchRules {
  sources: readonly WatchSource[]
  state?: WatchStateRule
  eventFilter?: WatchEventFilter
}

/** The same for two sources that name the same thing. Nothing for a source of a newer kind. */
export function watchSourceKey(source: WatchSource): string | undefined {
  switch (source.type) {
    case 'folder':
      return `folder:${source.path}`
    case 'web':
      return `web:${source.url}`
    case 'github': {
      const pullRequest = source.pullRequest ? `#${source.pullRequest}` : ''
      const branch = source.ciBranch ? `@${source.ciBranch}` : ''
      return `github:${source.repository.toLowerCase()}${pullRequest}${branch}`
    }
    case 'tarn':
      return `tarn:${source.event}${source.threadId ? `:${source.threadId}` : ''}`
    case 'mcp-tool':
      return `mcp:${source.connectorId}:${source.tool}`
  }
}

/** One line for logs and agents; always English. */
export function describeWatchSource(source: WatchSource): string | undefined {
  switch (source.type) {
    case 'folder':
      return `Folder ${source.path}`
    case 'web': {
      const url = URL.canParse(source.url) ? new URL(source.url) : null
      return `Web ${url ? url.hostname + (url.pathname === '/' ? '' : url.pathname) : source.url}`
    }
    case 'github':
      return `GitHub ${source.repository}${source.pullRequest ? ` #${source.pullRequest}` : ''}`
    case 'tarn':
      return source.threadId ? `Tarn thread ${source.threadId}` : 'Tarn project threads'
    case 'mcp-tool':
      return source.description ?? `MCP ${source.connectorId}.${source.tool}`
  }
}

export function summarizeAutomationWatch(watch: WatchRules | null | undefined): string | null {
  if (!watch) return null
  const kinds = [
    watch.eventFilter?.filter?.length ? 'Filtered' : '',
    watch.eventFilter?.classify ? 'Smart Classifier' : '',
  ].filter(Boolean)
  const sources = watch.sources.map(source => describeWatchSource(source) ?? '').join(' + ')
  return kinds.length ? `${sources} · ${kinds.join(' & ')}` : sources
}

export function formatPredicateCondition({ field, op, value }: AutomationPredicate): string {
  const text = value === undefined ? '' : Array.isArray(value) ? `[${value.join(', ')}]` : String(value)
  if (op === 'exists') return `${field} ${value === false ? 'missing' : 'exists'}`
  if (op === 'matches') return `${field} ~ /${text}/`
  return `${field} ${op === 'eq' ? '=' : op === 'ne' ? '!=' : op} ${text}`
}
