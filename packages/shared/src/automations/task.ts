// Automations as the desktop keeps them: what an agent does by itself, when, and what came of it. Times are ISO-8601
// texts.

export interface AutomationTask {
  id: string
  /** Tarnbots are projects of the kind "group". */
  projectId: string
  name: string
  /** What every run is told. */
  prompt: string
  schedule: TaskSchedule
  /** Runs when something changes; the schedule then says how often it is looked at. */
  watch?: TaskWatch | null
  enabled: boolean
  /** Why the desktop switched it off: "failures", "max-iterations", "completion" or "schedule". */
  disabledReason?: string | null
  /** "approval-required", "auto" or "full-access". */
  runtimeMode: string
  /** "auto" (a copy of its own), "local" (the project's folder) or "worktree". */
  worktreeMode: string
  /** What the user agreed to: "full-access", "local-checkout". */
  acknowledgedRisks: string[]
  modelSelection: { provider: string; instanceId?: string; model: string; options?: ModelOptions }
  nextRunAt?: string | null
  /** "pending" for one that the desktop suggests, "dismissed" for one that the user declined. */
  proposalState?: string | null
  /** The desktop keeps it for a project itself. */
  managedByProject?: boolean
  archivedAt?: string | null
  createdAt: string
  updatedAt?: string
  /** The chat that it reports into, and the one that it was made from. */
  targetThreadId?: string | null
  sourceThreadId?: string | null
  iterationCount?: number
  /** 0 and absent mean no limit. */
  maxIterations?: number | null
  consecutiveFailureCount?: number
}

type ModelOptions = Readonly<Record<string, string | boolean>>

/**
 * "manual", "project-event", "once" (`runAt`), "interval" (`everySeconds`), "daily" and "weekdays" (`timeOfDay`),
 * "weekly" (`dayOfWeek` too) or "cron" (`expression`). The last four are read in `timezone`.
 */
export interface TaskSchedule {
  type: string
  runAt?: string
  everySeconds?: number
  /** "07:30" */
  timeOfDay?: string
  /** From 0 for Sunday to 6. */
  dayOfWeek?: number
  expression?: string
  timezone?: string
}

export interface TaskWatch {
  /** "on-change" */
  mode: string
  sources: WatchSource[]
  /** When a new reading counts as a change. */
  state?: WatchStateRule | null
  eventFilter?: {
    filter?: AutomationPredicate[] | null
    /** In plain words, when the watch fires, and how sure of it the reader has to be, from 0 to 1. */
    classify?: { fire: string; minConfidence?: number } | null
  } | null
}

export type WatchSource =
  | { type: 'folder'; path: string }
  | { type: 'web'; url: string; format?: string }
  | { type: 'github'; repository: string; pullRequest?: string | number | null; ciBranch?: string | null }
  | { type: 'tarn'; event: string; threadId?: string | null }
  | { type: 'mcp-tool'; connectorId: string; tool: string; description?: string | null }
  | { type: 'project-events' | 'project-event' }

export type PredicateValue = string | number | boolean | null

export interface AutomationPredicate {
  /** A path into a record, as "from.address". */
  field: string
  /** "eq", "ne", "in", "not_in", "contains", "gt", "gte", "lt", "lte", "exists" or "matches". */
  op: string
  value?: PredicateValue | PredicateValue[]
}

export type WatchStateRule =
  | { op: 'latest' }
  /** `keyField` is "id" by default. */
  | { op: 'new_items'; keyField?: string }
  /** Without `watch`, any field counts. */
  | { op: 'diff'; watch?: string[] }
  /**
   * Fires once `forTicks` readings in a row (1 by default) are past a limit; with `rearmAt` only once, until the
   * value came back there.
   */
  | { op: 'crossed'; field: string; below?: number; above?: number; rearmAt?: number; forTicks?: number }
  | { op: 'transition'; field: string; to: PredicateValue }
  | { op: 'stale'; timeField: string; olderThan: string }

export interface AutomationRun {
  id: string
  automationId: string
  /**
   * "pending", "claimed", "running", "waiting-for-approval", "succeeded", "failed", "cancelled", "interrupted" or
   * "skipped".
   */
  status: string
  /** "manual" when the user started it. */
  trigger: { type: string }
  threadId?: string | null
  /** Where the thread lives. */
  projectId: string
  error?: string | null
  result?: RunResult | null
  startedAt?: string | null
  scheduledFor?: string | null
  createdAt: string
}

export interface RunResult {
  unread?: boolean
  archivedAt?: string | null
  /** As "needs-attention". */
  outcome?: string | null
  /** As "error". */
  severity?: string | null
  summary?: string | null
  title?: string | null
}
