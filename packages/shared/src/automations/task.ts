// Automations as the desktop stores them: what an agent does by itself, when it runs, and with what result. Times are
// ISO 8601 strings.

export interface AutomationTask {
  id: string
  /** Id of a project or a Tarnbot. A Tarnbot is a project of the kind "group". */
  projectId: string
  name: string
  /** The message that every run sends to the agent. */
  prompt: string
  schedule: TaskSchedule
  /** If set, the automation runs when something changes. The schedule determines how often to check for changes. */
  watch?: TaskWatch | null
  enabled: boolean
  /** Why the desktop disabled the automation: "failures", "max-iterations", "completion" or "schedule". */
  disabledReason?: string | null
  /** "approval-required", "auto" or "full-access". */
  runtimeMode: string
  /**
   * Where the agent works: "worktree" (always in its own copy of the project), "local" (in the project's folder) or
   * "auto" (in its own copy, or in the project's folder if the project doesn't use Git).
   */
  worktreeMode: string
  /** Risks that the user has accepted: "full-access", "local-checkout". */
  acknowledgedRisks: string[]
  modelSelection: { provider: string; instanceId?: string; model: string; options?: ModelOptions }
  nextRunAt?: string | null
  /** "pending" if the desktop suggests the automation, "dismissed" if the user declined the suggestion. */
  proposalState?: string | null
  /** Whether the desktop created the automation for a project, and manages it. */
  managedByProject?: boolean
  archivedAt?: string | null
  createdAt: string
  updatedAt?: string
  /**
   * `targetThreadId` is the chat that receives the results, `sourceThreadId` the chat from which the automation was
   * created.
   */
  targetThreadId?: string | null
  sourceThreadId?: string | null
  iterationCount?: number
  /** There is no limit if this is 0 or missing. */
  maxIterations?: number | null
  consecutiveFailureCount?: number
}

type ModelOptions = Readonly<Record<string, string | boolean>>

/**
 * The type of a schedule determines which fields it has: "manual", "project-event", "once" (`runAt`), "interval"
 * (`everySeconds`), "daily" and "weekdays" (`timeOfDay`), "weekly" (`timeOfDay` and `dayOfWeek`) or "cron"
 * (`expression`). The last four use the time zone in `timezone`.
 */
export interface TaskSchedule {
  type: string
  runAt?: string
  everySeconds?: number
  /** "07:30" */
  timeOfDay?: string
  /** 0 is Sunday, 6 is Saturday. */
  dayOfWeek?: number
  expression?: string
  timezone?: string
}

export interface TaskWatch {
  /** "on-change" */
  mode: string
  sources: WatchSource[]
  /** Decides whether a new reading of the sources counts as a change. */
  state?: WatchStateRule | null
  eventFilter?: {
    filter?: AutomationPredicate[] | null
    /**
     * `fire` describes in plain words when the automation should run. `minConfidence` is how certain the classifier
     * must be, from 0 to 1.
     */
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
  /** Path of a field in the record, for example "from.address". */
  field: string
  /** "eq", "ne", "in", "not_in", "contains", "gt", "gte", "lt", "lte", "exists" or "matches". */
  op: string
  value?: PredicateValue | PredicateValue[]
}

export type WatchStateRule =
  | { op: 'latest' }
  /** `keyField` defaults to "id". */
  | { op: 'new_items'; keyField?: string }
  /** If `watch` is missing, a change in any field counts. */
  | { op: 'diff'; watch?: string[] }
  /**
   * Runs the automation when the value has been below `below` or above `above` for `forTicks` readings in a row (1 by
   * default). With `rearmAt`, it only runs again after the value has returned to `rearmAt`.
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
  /** "manual" if the user started the run. */
  trigger: { type: string }
  threadId?: string | null
  /** The project that contains the thread. */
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
  /** For example "needs-attention". */
  outcome?: string | null
  /** For example "error". */
  severity?: string | null
  summary?: string | null
  title?: string | null
}
