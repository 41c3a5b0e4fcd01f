// Starts the desktop's automations when they are due, and tracks their runs in the chats where they work.
import { randomUUID } from 'node:crypto'
import type { AutomationTask } from '@tarn/shared/automations/task'
import type { AgentRunner } from '../agent/agentRunner.ts'
import type { Clock, Stop } from '../clock.ts'
import type { ProjectAgentRegistry } from '../companions/projectAgentRegistry.ts'
import type { PersistentStateStore } from '../desktopStateStorage.ts'
import { RequestError } from '../service/requestError.ts'
import { createEmptyThread } from '../workspace/createEmptyThread.ts'
import type { DesktopWorkspace, ThreadStore } from '../workspace/desktopWorkspace.ts'
import { removeMarkdown } from '../workspace/removeMarkdown.ts'
import type { DesktopProject, Thread } from '../workspace/workspaceTypes.ts'
import type { AutomationSourceWatcher } from './automationSourceWatcher.ts'
import type { AutomationEvent, StoredAutomationRun, StoredAutomations } from './storedAutomations.ts'
import { nextRunIsoTime } from './taskSchedule.ts'

/** Creates a git worktree of the project on a new branch, and resolves to its path. */
export type CreateWorktree = (projectFolder: string, newBranch: string) => Promise<string>

/**
 * Maximum duration of a single timer. JavaScript's timers can't wait longer than 24.8 days, so longer waits use several
 * timers in a row.
 */
const MAX_TIMER_MS = 24 * 60 * 60_000
/** How long a new run stays "pending" before it starts. */
const START_DELAY_MS = 400
/** A task is disabled after this many failed runs in a row. */
const MAX_FAILURES = 3
/** A task's memory contains the summaries of its last successful runs, one line each. */
const MAX_MEMORY_LINES = 5

const ACTIVE_STATUSES = ['pending', 'claimed', 'running', 'waiting-for-approval']
export const isAutomationRunActive = ({ status }: StoredAutomationRun) => ACTIVE_STATUSES.includes(status)

export class AutomationScheduler {
  private readonly store: PersistentStateStore<StoredAutomations, AutomationEvent>
  private readonly workspace: DesktopWorkspace
  private readonly agents: AgentRunner
  private readonly createWorktree: CreateWorktree
  private readonly sourceWatcher: AutomationSourceWatcher
  private readonly clock: Clock
  private readonly projectAgents: ProjectAgentRegistry
  private stopTimer: Stop = () => {}
  private isClosed = false

  constructor(
    store: PersistentStateStore<StoredAutomations, AutomationEvent>,
    { workspace, agents, createWorktree, sourceWatcher, clock, projectAgents }: SchedulerDependencies,
  ) {
    this.store = store
    this.workspace = workspace
    this.agents = agents
    this.createWorktree = createWorktree
    this.sourceWatcher = sourceWatcher
    this.clock = clock
    this.projectAgents = projectAgents
    // Runs that were active when the desktop was closed are marked as interrupted, because no agent continues them.
    for (const run of store.current.runs) {
      if (isAutomationRunActive(run))
        this.saveRun({ ...run, status: 'interrupted', error: 'Tarn was closed.' })
    }
    // Repeating tasks skip the runs that they missed while the desktop was closed. A one-time task that was missed runs
    // now.
    for (const task of store.current.definitions) {
      if (task.enabled && task.schedule.type !== 'once' && Date.parse(task.nextRunAt ?? '') < clock.now())
        this.saveNextRunTime(task)
    }
    store.subscribe(event => {
      if (event.type === 'definition-upserted' || event.type === 'definition-deleted')
        this.scheduleNextDueTask()
    })
    // Pausing or resuming a Tarnbot changes which task is due next. When a Tarnbot is resumed, its overdue tasks run
    // immediately.
    projectAgents.store.subscribe(() => this.scheduleNextDueTask())
    this.scheduleNextDueTask()
  }

  stopScheduling(): void {
    this.isClosed = true
    this.stopTimer()
  }

  /** Returns the task with an updated `nextRunAt`, which is null if no run is planned. */
  withNextRunTime(task: AutomationTask): AutomationTask {
    const isScheduled = task.enabled && !task.archivedAt && task.proposalState !== 'pending'
    return { ...task, nextRunAt: isScheduled ? nextRunIsoTime(task.schedule, this.clock.now()) : null }
  }

  startRun(task: AutomationTask, trigger: string, changeSummary?: string): StoredAutomationRun {
    const at = this.workspace.currentIsoTime()
    const run: StoredAutomationRun = {
      id: randomUUID(),
      automationId: task.id,
      status: 'pending',
      trigger: { type: trigger },
      threadId: null,
      projectId: task.projectId,
      scheduledFor: trigger === 'manual' ? at : (task.nextRunAt ?? at),
      createdAt: at,
    }
    this.saveRun(run)
    this.clock.after(START_DELAY_MS, () => void this.executeRun(run, task, changeSummary))
    return run
  }

  cancelRun(run: StoredAutomationRun): StoredAutomationRun {
    if (!isAutomationRunActive(run))
      throw new RequestError('This run is already over.', { code: 'NOT_RUNNING' })
    const cancelled = { ...run, status: 'cancelled', finishedAt: this.workspace.currentIsoTime() }
    this.saveRun(cancelled)
    if (run.threadId && run.turnId) this.agents.stopTurn(run.threadId, run.turnId)
    return cancelled
  }

  // ---- Timer

  private scheduleNextDueTask(): void {
    this.stopTimer()
    const times = this.store.current.definitions.flatMap(({ nextRunAt, projectId }) =>
      nextRunAt && !this.projectAgents.isPausedOrArchived(projectId) ? [Date.parse(nextRunAt)] : [],
    )
    if (this.isClosed || times.length === 0) return
    const delayMs = Math.max(0, Math.min(...times) - this.clock.now())
    this.stopTimer = this.clock.after(Math.min(delayMs, MAX_TIMER_MS), () => this.runDueTasks())
  }

  private runDueTasks(): void {
    const now = this.clock.now()
    for (const task of this.store.current.definitions) {
      if (!task.nextRunAt || Date.parse(task.nextRunAt) > now) continue
      if (this.projectAgents.isPausedOrArchived(task.projectId)) continue
      const isBusy = this.store.current.runs.some(
        run => run.automationId === task.id && isAutomationRunActive(run),
      )
      this.saveNextRunTime(task)
      // A repeating task skips this run. A one-time task has no later one.
      if (isBusy && task.schedule.type !== 'once') continue
      if (task.watch) this.runIfWatchedSourceChanged(task)
      else this.startRun(task, 'schedule')
    }
    this.scheduleNextDueTask()
  }

  private saveNextRunTime(task: AutomationTask): void {
    const next = this.withNextRunTime(task)
    const isOver = next.nextRunAt === null && task.schedule.type !== 'manual'
    this.saveTask({ ...next, ...(isOver && { enabled: false, disabledReason: 'schedule' }) })
  }

  /**
   * Checks the sources that a task watches. Runs the task if a change passes its filter, and records any other change
   * as a skipped run.
   */
  private runIfWatchedSourceChanged(task: AutomationTask): void {
    const ownRuns = this.store.current.runs.filter(({ automationId }) => automationId === task.id)
    const ownTurnIds = new Set(ownRuns.flatMap(({ turnId }) => turnId ?? []))
    const check = this.sourceWatcher.check(task, this.store.current.watched[task.id], ownTurnIds)
    this.store.record({ type: 'watched', automationId: task.id, watched: check.nextState })
    if (check.outcome === 'nothing') return
    if (check.outcome === 'change') {
      this.startRun(task, 'watch', check.summary)
      return
    }
    const at = this.workspace.currentIsoTime()
    this.saveRun({
      id: randomUUID(),
      automationId: task.id,
      status: 'skipped',
      trigger: { type: 'watch' },
      projectId: task.projectId,
      result: { unread: false, summary: check.summary },
      startedAt: at,
      scheduledFor: at,
      createdAt: at,
    })
  }

  // ---- Runs

  private async executeRun(
    run: StoredAutomationRun,
    task: AutomationTask,
    changeSummary?: string,
  ): Promise<void> {
    if (this.isClosed || !this.isRunStillActive(run.id)) return
    const project = this.workspace.findProject(task.projectId)
    if (!project) {
      this.finishRun(run.id, { status: 'failed', error: 'Its project is no longer there.' })
      return
    }
    this.saveTask({
      ...this.findLatestTaskVersion(task),
      iterationCount: (this.findLatestTaskVersion(task).iterationCount ?? 0) + 1,
    })
    this.updateRun(run.id, { status: 'claimed', startedAt: this.workspace.currentIsoTime() })
    const { name: title, modelSelection } = task
    const runtimeMode = task.runtimeMode as Thread['runtimeMode']
    // The user can start a task manually while its Tarnbot is paused. Only a pause that begins after this point stops
    // the run.
    const wasAvailable = !this.projectAgents.isPausedOrArchived(project.id)
    const agentChat = this.findProjectAgentChat(project.id)
    const worktree = agentChat ? {} : await this.createRunWorktree(task, project, run.id)
    if (this.isClosed || !this.isRunStillActive(run.id)) return
    if (!worktree) {
      this.finishRun(run.id, { status: 'failed', error: 'Its project couldn’t be copied.' })
      return
    }
    const threadId = agentChat?.current.id ?? randomUUID()
    const start = {
      id: threadId,
      projectId: project.id,
      title,
      modelSelection,
      at: this.workspace.currentIsoTime(),
    }
    const chat =
      agentChat ?? this.workspace.addThread({ ...createEmptyThread(start), runtimeMode, ...worktree })
    this.updateRun(run.id, { threadId })
    // Several runs may be waiting for this chat, and another one may have started first. So check again after each
    // wait.
    while (this.agents.isBusy(threadId)) await this.agents.waitUntilIdle(threadId)
    if (this.isClosed || !this.isRunStillActive(run.id)) return
    if (wasAvailable && this.projectAgents.isPausedOrArchived(project.id)) {
      this.finishRun(run.id, { status: 'interrupted', error: `${project.title} was paused.` })
      return
    }
    const stop = chat.subscribe(({ type }, thread) => {
      if (type === 'thread.session-set' || type === 'thread.activity-appended') {
        if (this.updateOrFinishRun(run.id, thread)) stop()
      }
    })
    const text = changeSummary ? `${task.prompt}\n\n${changeSummary}` : task.prompt
    const message = { id: randomUUID(), text, attachments: [], dispatchOrigin: 'automation' as const }
    this.agents.send(chat, message, false, { overrides: { modelSelection, runtimeMode } })
    this.updateRun(run.id, { turnId: chat.current.latestTurn?.turnId })
  }

  /**
   * Returns the user's chat with the project's Tarnbot or coordinator. Tasks run there, so that the user can answer the
   * agent's requests.
   */
  private findProjectAgentChat(projectId: string): ThreadStore | undefined {
    const agent = this.projectAgents.find(projectId)
    return agent && this.workspace.findThreadStore(agent.coordinatorThreadId)
  }

  /**
   * Creates a git worktree for the run, unless the task works in the project's own folder. If that fails, for example
   * because the folder has no repository, returns null for a task that must not work there.
   */
  private async createRunWorktree(
    { worktreeMode }: AutomationTask,
    { workspaceRoot }: DesktopProject,
    runId: string,
  ) {
    if (worktreeMode === 'local') return {}
    const branch = `tarn/${runId.slice(0, 8)}`
    const worktreePath = await this.createWorktree(workspaceRoot, branch).catch(() => null)
    if (worktreePath) return { worktreePath, branch }
    return worktreeMode === 'worktree' ? null : {}
  }

  /** Updates the run from the state of its chat. Returns true when the run is over. */
  private updateOrFinishRun(runId: string, thread: Thread): boolean {
    const run = this.store.current.runs.find(({ id }) => id === runId)
    if (!run || !isAutomationRunActive(run)) return true
    const { session, latestTurn } = thread
    if (session?.status === 'running') {
      const isWaitingForUser = thread.hasPendingApprovals || thread.hasPendingUserInput
      this.updateRun(runId, { status: isWaitingForUser ? 'waiting-for-approval' : 'running' })
      return false
    }
    if (session?.status === 'starting' || !latestTurn?.completedAt) return false
    if (latestTurn.state === 'completed') this.finishRun(runId, { status: 'succeeded' }, thread)
    else if (latestTurn.state === 'interrupted') this.finishRun(runId, { status: 'interrupted' }, thread)
    else this.finishRun(runId, { status: 'failed', error: session?.lastError ?? 'The agent failed.' }, thread)
    return true
  }

  private finishRun(
    runId: string,
    outcome: Pick<StoredAutomationRun, 'status' | 'error'>,
    thread?: Thread,
  ): void {
    const endedTurnId = thread?.latestTurn?.turnId
    const reply =
      thread?.messages.findLast(({ role, turnId }) => role === 'assistant' && turnId === endedTurnId)?.text ??
      ''
    const summary = summarizeReply(reply)
    const run = this.updateRun(runId, { ...outcome, result: { unread: true, title: thread?.title, summary } })
    const task = run && this.store.current.definitions.find(({ id }) => id === run.automationId)
    if (!task) return
    if (outcome.status === 'succeeded' && summary) this.addToTaskMemory(task, summary)
    const failures = outcome.status === 'failed' ? (task.consecutiveFailureCount ?? 0) + 1 : 0
    const hasReachedMaxRuns = Boolean(task.maxIterations && (task.iterationCount ?? 0) >= task.maxIterations)
    const reason = failures >= MAX_FAILURES ? 'failures' : hasReachedMaxRuns ? 'max-iterations' : null
    this.saveTask({
      ...task,
      consecutiveFailureCount: failures,
      ...(reason && task.enabled && { enabled: false, disabledReason: reason, nextRunAt: null }),
    })
  }

  private addToTaskMemory(task: AutomationTask, summary: string): void {
    const lines = (this.store.current.memories[task.id] ?? '').split('\n').filter(Boolean)
    const line = `${this.workspace.currentIsoTime().slice(0, 10)}: ${summary}`
    const memory = [...lines, line].slice(-MAX_MEMORY_LINES).join('\n')
    this.store.record({ type: 'remembered', automationId: task.id, memory })
  }

  // ---- Stored state

  private findLatestTaskVersion(task: AutomationTask): AutomationTask {
    return this.store.current.definitions.find(({ id }) => id === task.id) ?? task
  }

  private isRunStillActive(runId: string): boolean {
    return this.store.current.runs.some(run => run.id === runId && isAutomationRunActive(run))
  }

  private saveTask(task: AutomationTask): void {
    const exists = this.store.current.definitions.some(({ id }) => id === task.id)
    if (!this.isClosed && exists) this.store.record({ type: 'definition-upserted', definition: task })
  }

  private updateRun(runId: string, change: Partial<StoredAutomationRun>): StoredAutomationRun | null {
    const run = this.store.current.runs.find(({ id }) => id === runId)
    if (!run || this.isClosed) return null
    const changed = { ...run, ...change }
    const hasChanged = (Object.keys(change) as (keyof StoredAutomationRun)[]).some(
      name => run[name] !== changed[name],
    )
    if (hasChanged) this.saveRun(changed)
    return changed
  }

  private saveRun(run: StoredAutomationRun): void {
    if (!this.isClosed) this.store.record({ type: 'run-upserted', run })
  }
}

interface SchedulerDependencies {
  workspace: DesktopWorkspace
  agents: AgentRunner
  createWorktree: CreateWorktree
  sourceWatcher: AutomationSourceWatcher
  clock: Clock
  projectAgents: ProjectAgentRegistry
}

const MAX_SUMMARY_LENGTH = 160

/** Returns the first paragraph of a reply, shortened and without Markdown characters. */
function summarizeReply(reply: string): string {
  const [firstParagraph = ''] = reply.trim().split(/\n\s*\n/)
  const plainText = removeMarkdown(firstParagraph).replace(/\s+/g, ' ').trim()
  const characters = [...plainText]
  return characters.length > MAX_SUMMARY_LENGTH
    ? `${characters.slice(0, MAX_SUMMARY_LENGTH - 1).join('')}…`
    : plainText
}
