// Fires the desktop's automations when they are due, and follows their runs in the chats that they open.
import { randomUUID } from 'node:crypto'
import type { AutomationTask } from '@tarn/shared/automations/task'
import type { Agents } from '../agent/agents.ts'
import type { Clock, Stop } from '../clock.ts'
import type { ProjectAgents } from '../companions/projectAgents.ts'
import type { Kept } from '../keep.ts'
import { Refusal } from '../service/refusal.ts'
import { emptyThread } from '../workspace/emptyThread.ts'
import type { DesktopProject, Thread } from '../workspace/records.ts'
import type { KeptThread, Workspace } from '../workspace/workspace.ts'
import { nextRun } from './nextRun.ts'
import type { AutomationEvent, Automations, Run } from './records.ts'
import type { Watches } from './watches.ts'

/** Makes a copy of a project on a new branch, and gives its path. */
export type CopyOf = (folder: string, branch: string) => Promise<string>

/** Timers can't wait longer than some weeks. */
const LONGEST_WAIT = 24 * 60 * 60_000
/** Until somebody takes up a run. */
const QUEUED_MS = 400
/**
 * Counts failures in a row. Any other end that passes through `finish` sets the count back to 0.
 */
const MOST_FAILURES = 3
/**
 * A summary has no line breaks, so this is also the number of runs remembered.
 */
const LINES_REMEMBERED = 5

/**
 * A run that waits for approval counts as active: it can be cancelled, and it holds back the
 * task's next run.
 */
const ACTIVE = ['pending', 'claimed', 'running', 'waiting-for-approval']
export const isActive = ({ status }: Run) => ACTIVE.includes(status)

/**
 * Keeps one timer for the earliest due time of all tasks. When it fires, due tasks get their next
 * time and a new run, which `work` takes up shortly after and sends to a chat. From then on `hear`
 * follows the chat until `finish` records the result. Runs and tasks live in the recorded state
 * and are replaced, not modified, so a method that has waited must look them up again.
 */
export class Scheduler {
  private readonly state: Kept<Automations, AutomationEvent>
  private readonly workspace: Workspace
  private readonly agents: Agents
  private readonly copyOf: CopyOf
  private readonly watches: Watches
  private readonly clock: Clock
  private readonly companions: ProjectAgents
  /**
   * Does nothing at first, so that `wait` can stop the timer without checking whether there is
   * one.
   */
  private stopTimer: Stop = () => {}
  /**
   * Once set, nothing more is recorded, even by work that is still waiting for a promise.
   */
  private closed = false

  constructor(
    state: Kept<Automations, AutomationEvent>,
    { workspace, agents, copyOf, watches, clock, companions }: SchedulerNeeds,
  ) {
    this.state = state
    this.workspace = workspace
    this.agents = agents
    this.copyOf = copyOf
    this.watches = watches
    this.clock = clock
    this.companions = companions
    // Nobody works on what was running when the desktop closed.
    for (const run of state.now.runs) {
      // Recording replaces the list of runs, so this loop goes on undisturbed over the old one. It
      // comes before any timer is set, because a leftover active run would make its task look
      // busy.
      if (isActive(run)) this.put({ ...run, status: 'interrupted', error: 'Tarn was closed.' })
    }
    // What was due meanwhile runs once, late; what repeats goes on with its next time.
    for (const task of state.now.definitions) {
      // A task without a next time is left alone, since parsing an empty string gives NaN, and NaN
      // is less than nothing. A one-time task keeps its past time, so the timer fires for it at
      // once.
      if (task.enabled && task.schedule.type !== 'once' && Date.parse(task.nextRunAt ?? '') < clock.now())
        this.plan(task)
    }
    state.follow(event => {
      // Any change to a task may move the earliest due time, including those that `plan` records
      // itself.
      if (event.type === 'definition-upserted' || event.type === 'definition-deleted') this.wait()
    })
    // A Tarnbot that was resumed takes up what waited for it.
    companions.kept.follow(() => this.wait())
    this.wait()
  }

  close(): void {
    this.closed = true
    this.stopTimer()
  }

  /** The task with its next time, as its schedule and switch stand now. */
  planned(task: AutomationTask): AutomationTask {
    // An archived task and a proposal that is still pending get no next time, even if they are
    // enabled.
    const runs = task.enabled && !task.archivedAt && task.proposalState !== 'pending'
    return { ...task, nextRunAt: runs ? nextRun(task.schedule, this.clock.now()) : null }
  }

  /**
   * Returns the run while it is still pending. The work starts 400 ms later, and cancelling before
   * then prevents it. A late run keeps the time it was meant for: due at 10:00 and fired at 10:05,
   * it has 10:00 in `scheduledFor` and 10:05 in `createdAt`.
   */
  run(task: AutomationTask, trigger: string, cause?: string): Run {
    const at = this.workspace.at()
    const run: Run = {
      id: randomUUID(),
      automationId: task.id,
      status: 'pending',
      trigger: { type: trigger },
      threadId: null,
      projectId: task.projectId,
      scheduledFor: trigger === 'manual' ? at : (task.nextRunAt ?? at),
      createdAt: at,
    }
    this.put(run)
    this.clock.after(QUEUED_MS, () => void this.work(run, task, cause))
    return run
  }

  cancel(run: Run): Run {
    if (!isActive(run)) throw new Refusal('This run is already over.', { code: 'NOT_RUNNING' })
    const cancelled = { ...run, status: 'cancelled', finishedAt: this.workspace.at() }
    // Recorded before the turn is stopped, so that `hear` finds the run over and doesn't replace
    // 'cancelled' with 'interrupted'.
    this.put(cancelled)
    // Without a turn id the run hasn't sent its message yet. A turn that is in progress in the
    // chat then belongs to somebody else.
    if (run.threadId && run.turnId) this.agents.stopTurn(run.threadId, run.turnId)
    return cancelled
  }

  // ---- Time

  private wait(): void {
    this.stopTimer()
    // Tasks of resting projects are left out. `fire` skips them, so their past times would
    // otherwise restart the timer with no delay, over and over.
    const times = this.state.now.definitions.flatMap(({ nextRunAt, projectId }) =>
      nextRunAt && !this.companions.isResting(projectId) ? [Date.parse(nextRunAt)] : [],
    )
    if (this.closed || times.length === 0) return
    // A time that has already passed gives 0, not a negative wait.
    const ahead = Math.max(0, Math.min(...times) - this.clock.now())
    // For a task due in 30 days, the timer fires after one day, finds nothing due and waits again.
    this.stopTimer = this.clock.after(Math.min(ahead, LONGEST_WAIT), () => this.fire())
  }

  private fire(): void {
    const now = this.clock.now()
    // The loop goes over the tasks as they were at the start, so `task` still has the old due time
    // after `plan` has recorded the new one.
    for (const task of this.state.now.definitions) {
      if (!task.nextRunAt || Date.parse(task.nextRunAt) > now) continue
      if (this.companions.isResting(task.projectId)) continue
      const isBusy = this.state.now.runs.some(run => run.automationId === task.id && isActive(run))
      // Comes before the check for a busy task, because a time left in the past would fire again
      // immediately. What falls due during an active run is passed over, not queued.
      this.plan(task)
      if (isBusy) continue
      if (task.watch) this.look(task)
      else this.run(task, 'schedule')
    }
    // Needed even though changes restart the timer: if nothing was due, nothing has changed.
    this.wait()
  }

  private plan(task: AutomationTask): void {
    const next = this.planned(task)
    // A manual task has no next time either, but it stays enabled.
    const isOver = next.nextRunAt === null && task.schedule.type !== 'manual'
    this.change({ ...next, ...(isOver && { enabled: false, disabledReason: 'schedule' }) })
  }

  /** A task that watches runs only when something changed that matters to it. */
  private look(task: AutomationTask): void {
    const own = this.state.now.runs.filter(({ automationId }) => automationId === task.id)
    // The watch is told which turns came from this task, so that it can leave them out and the
    // task doesn't trigger itself.
    const turns = new Set(own.flatMap(({ turnId }) => turnId ?? []))
    const seen = this.watches.look(task, this.state.now.watched[task.id], turns)
    // Recorded whatever was found, so that the next check compares with this one and doesn't
    // report the same change again.
    this.state.record({ type: 'watched', automationId: task.id, watched: seen.next })
    if (seen.found === 'nothing') return
    if (seen.found === 'change') {
      this.run(task, 'watch', seen.summary)
      return
    }
    const at = this.workspace.at()
    // This run is over from the start. It shows that a change was noticed but didn't matter, and
    // isn't marked as unread.
    this.put({
      id: randomUUID(),
      automationId: task.id,
      status: 'skipped',
      trigger: { type: 'watch' },
      projectId: task.projectId,
      result: { unread: false, summary: seen.summary },
      startedAt: at,
      scheduledFor: at,
      createdAt: at,
    })
  }

  // ---- Work

  private async work(run: Run, task: AutomationTask, cause?: string): Promise<void> {
    // The run may have been cancelled while it was queued. The same check follows each wait below.
    if (this.closed || !this.isStillOn(run.id)) return
    const project = this.workspace.project(task.projectId)
    if (!project) {
      this.finish(run.id, { status: 'failed', error: 'Its project is no longer there.' })
      return
    }
    // `task` is a copy from before the wait, and from `fire` it still has the old due time.
    // Recording it would bring that time back, so the count is added to the current task.
    this.change({ ...this.current(task), iterationCount: (this.current(task).iterationCount ?? 0) + 1 })
    this.update(run.id, { status: 'claimed', startedAt: this.workspace.at() })
    const { name: title, modelSelection } = task
    const runtimeMode = task.runtimeMode as Thread['runtimeMode']
    // By hand it runs in one that is paused, too.
    const couldWork = !this.companions.isResting(project.id)
    const ownChat = this.chatOfAgent(project.id)
    const place = ownChat ? {} : await this.placeOf(task, project, run.id)
    if (this.closed || !this.isStillOn(run.id)) return
    const threadId = ownChat?.now.id ?? randomUUID()
    const start = { id: threadId, projectId: project.id, title, modelSelection, at: this.workspace.at() }
    // An existing chat keeps its own runtime mode. The task's mode goes along with the message
    // instead.
    const chat = ownChat ?? this.workspace.addThread({ ...emptyThread(start), runtimeMode, ...place })
    this.update(run.id, { threadId })
    // Others may wait for the same moment.
    while (this.agents.isBusy(threadId)) await this.agents.quiet(threadId)
    if (this.closed || !this.isStillOn(run.id)) return
    // Applies only if the project was paused during the wait. A run that was started by hand in a
    // paused project goes on.
    if (couldWork && this.companions.isResting(project.id)) {
      this.finish(run.id, { status: 'interrupted', error: `${project.title} was paused.` })
      return
    }
    // Follows the chat before sending, so that no event of the new turn is missed.
    const stop = chat.follow(({ type }, thread) => {
      if (type === 'thread.session-set' || type === 'thread.activity-appended') {
        if (this.hear(run.id, thread)) stop()
      }
    })
    // For a watch, the summary of the change follows the prompt after a blank line.
    const text = cause ? `${task.prompt}\n\n${cause}` : task.prompt
    const message = { id: randomUUID(), text, attachments: [], dispatchOrigin: 'automation' as const }
    this.agents.send(chat, message, false, { runsWith: { modelSelection, runtimeMode } })
    // `cancel` needs the turn to stop it, `look` to ignore it.
    this.update(run.id, { turnId: chat.now.latestTurn?.turnId })
  }

  /** Whoever has a chat with the user works there, where the user can answer. */
  private chatOfAgent(projectId: string): KeptThread | undefined {
    // A project without such an agent gives undefined, and the run then opens a new chat.
    const agent = this.companions.find(projectId)
    return agent && this.workspace.thread(agent.coordinatorThreadId)
  }

  /** A copy of its own where there is a repository to copy. */
  private async placeOf({ worktreeMode }: AutomationTask, { workspaceRoot }: DesktopProject, runId: string) {
    if (worktreeMode === 'local') return {}
    // The first eight characters of the run's id keep the branches of different runs apart, as in
    // tarn/3f2a91c4.
    const branch = `tarn/${runId.slice(0, 8)}`
    const worktreePath = await this.copyOf(workspaceRoot, branch).catch(() => null)
    return worktreePath ? { worktreePath, branch } : {}
  }

  /** How the run stands in its chat. True once it is over. */
  private hear(runId: string, thread: Thread): boolean {
    const run = this.state.now.runs.find(({ id }) => id === runId)
    // A run that was cancelled or removed also ends the subscription.
    if (!run || !isActive(run)) return true
    const { session, latestTurn } = thread
    if (session?.status === 'running') {
      const waits = thread.hasPendingApprovals || thread.hasPendingUserInput
      this.update(runId, { status: waits ? 'waiting-for-approval' : 'running' })
      return false
    }
    // The turn hasn't ended yet, so the run keeps its status and goes on listening.
    if (session?.status === 'starting' || !latestTurn?.completedAt) return false
    if (latestTurn.state === 'completed') this.finish(runId, { status: 'succeeded' }, thread)
    else if (latestTurn.state === 'interrupted') this.finish(runId, { status: 'interrupted' }, thread)
    else this.finish(runId, { status: 'failed', error: session?.lastError ?? 'The agent failed.' }, thread)
    return true
  }

  private finish(runId: string, end: Pick<Run, 'status' | 'error'>, thread?: Thread): void {
    const ended = thread?.latestTurn?.turnId
    // Takes the last reply of the turn that ended, because the chat may hold replies from other
    // turns.
    const said =
      thread?.messages.findLast(({ role, turnId }) => role === 'assistant' && turnId === ended)?.text ?? ''
    const summary = plainStart(said)
    // The result is null if the desktop has closed or the run is gone. The task then stays as it
    // is.
    const run = this.update(runId, { ...end, result: { unread: true, title: thread?.title, summary } })
    const task = run && this.state.now.definitions.find(({ id }) => id === run.automationId)
    if (!task) return
    if (end.status === 'succeeded' && summary) this.remember(task, summary)
    // Two failures, an interruption and another failure give a count of 1, not 3.
    const failures = end.status === 'failed' ? (task.consecutiveFailureCount ?? 0) + 1 : 0
    // `work` has already counted this run, so a limit of 5 is reached when the fifth run ends. A
    // limit of 0 or none means no limit.
    const isWorn = Boolean(task.maxIterations && (task.iterationCount ?? 0) >= task.maxIterations)
    const reason = failures >= MOST_FAILURES ? 'failures' : isWorn ? 'max-iterations' : null
    // A task that is already disabled keeps its earlier reason.
    this.change({
      ...task,
      consecutiveFailureCount: failures,
      ...(reason && task.enabled && { enabled: false, disabledReason: reason, nextRunAt: null }),
    })
  }

  private remember(task: AutomationTask, summary: string): void {
    // Splitting an empty memory gives one empty line, which the filter removes.
    const lines = (this.state.now.memories[task.id] ?? '').split('\n').filter(Boolean)
    const line = `${this.workspace.at().slice(0, 10)}: ${summary}`
    // With five lines stored, a sixth pushes out the oldest.
    const memory = [...lines, line].slice(-LINES_REMEMBERED).join('\n')
    this.state.record({ type: 'remembered', automationId: task.id, memory })
  }

  // ---- Records

  private current(task: AutomationTask): AutomationTask {
    // If the task was deleted, the caller gets its own copy back, and `change` then ignores it.
    return this.state.now.definitions.find(({ id }) => id === task.id) ?? task
  }

  private isStillOn(runId: string): boolean {
    return this.state.now.runs.some(run => run.id === runId && isActive(run))
  }

  private change(task: AutomationTask): void {
    // Without this check, recording a change to a deleted task would add it again.
    const isThere = this.state.now.definitions.some(({ id }) => id === task.id)
    if (!this.closed && isThere) this.state.record({ type: 'definition-upserted', definition: task })
  }

  private update(runId: string, change: Partial<Run>): Run | null {
    const run = this.state.now.runs.find(({ id }) => id === runId)
    if (!run || this.closed) return null
    const changed = { ...run, ...change }
    // Chats report many events that leave the status as it was, and those record nothing. Objects
    // are compared by identity, so a new `result` always counts as a change.
    const isNews = (Object.keys(change) as (keyof Run)[]).some(name => run[name] !== changed[name])
    if (isNews) this.put(changed)
    return changed
  }

  private put(run: Run): void {
    if (!this.closed) this.state.record({ type: 'run-upserted', run })
  }
}

interface SchedulerNeeds {
  workspace: Workspace
  agents: Agents
  copyOf: CopyOf
  watches: Watches
  clock: Clock
  companions: ProjectAgents
}

const SUMMARY_LENGTH = 160

/** The first paragraph of a reply without its marks. */
function plainStart(reply: string): string {
  // A blank line ends the first paragraph. An empty reply gives an empty summary, which `finish`
  // doesn't remember.
  const [start = ''] = reply.trim().split(/\n\s*\n/)
  const plain = start
    .replace(/[*_`#>]/g, '')
    .replace(/\s+/g, ' ')
    .trim()
  // The ellipsis counts towards the limit: 200 characters become 159 and the ellipsis, 160 in all.
  return plain.length > SUMMARY_LENGTH ? `${plain.slice(0, SUMMARY_LENGTH - 1)}…` : plain
}
