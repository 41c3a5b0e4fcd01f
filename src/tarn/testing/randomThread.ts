// Applies random but plausible events to a thread: turns of several agents, messages during a turn, background work,
// failures and questions to the user. The same seed produces the same events.
import type {
  PendingInteraction,
  Thread,
  ThreadActivity,
  ThreadMessage,
} from '../live/projectAndThreadRecords'
import { applyEvent } from '../live/threadEvents'
import { AGENT_REPORTS } from './agentReports'
import { sampleActivity, sampleMessage, sampleThread } from './sampleThreads'

/**
 * Each entry holds the reports of one call in the order in which `work` sends them. The lists are
 * shared between calls, so they must not be changed.
 */
const CALLS: readonly (readonly object[])[] = Object.values(AGENT_REPORTS)
/**
 * Splitting at spaces keeps each path and the Markdown link whole. `streamWord` adds the space or
 * paragraph break again.
 */
const WORDS =
  'the shop says hello in /Users/me/shop/src/greet.ts and writes out/hello.mp4 or C:\\shop\\a.md; see [plan](notes/plan.md).'.split(
    ' ',
  )

/**
 * Call `step` repeatedly and read `thread` after each call. Every random choice draws from the one
 * seed, so adding, removing or reordering a draw changes all later events of that seed.
 */
export class RandomThread {
  thread: Thread = sampleThread({ messages: [], activities: [] })
  /**
   * A fixed start instead of the real time, so that timestamps are also the same in each run.
   */
  now = Date.UTC(2026, 0, 5, 9)
  private seed: number
  private count = 0
  /**
   * Can still name a turn that has ended, because `endTurn` does not always clear it.
   */
  private turnId: string | null = null
  /**
   * Calls that still have reports to send. `reports` holds just the remaining ones.
   */
  private openCalls: { id: string; reports: readonly object[] }[] = []

  constructor(seed: number) {
    this.seed = seed
  }

  /** The Mulberry32 random number generator. */
  private random(): number {
    // `| 0` keeps the state a 32-bit integer. Without it, the sum would grow beyond that range.
    this.seed = (this.seed + 0x6d2b79f5) | 0
    let mixed = Math.imul(this.seed ^ (this.seed >>> 15), 1 | this.seed)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    // `>>> 0` makes the number unsigned, so the result is at least 0 and always below 1.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }

  /**
   * Returns a whole number from 0 to `limit - 1`, or 0 if `limit` is 0. With a limit of 5, a draw
   * of 0.5 gives 2.
   */
  private randomBelow(limit: number): number {
    return Math.floor(this.random() * limit)
  }

  private chance(share: number): boolean {
    return this.random() < share
  }

  /**
   * A value that is listed twice is twice as likely. An empty list gives undefined in spite of the
   * return type, which `refetch` checks for.
   */
  private pick<Value>(values: readonly Value[]): Value {
    return values[this.randomBelow(values.length)]!
  }

  /**
   * All names share one counter, so `turn-7` is never followed by `call-7`.
   */
  private nextId(name: string): string {
    return `${name}-${++this.count}`
  }

  private time(): string {
    // Some events arrive late.
    return new Date(this.now - (this.chance(0.03) ? this.randomBelow(90_000) : 0)).toISOString()
  }

  /** Applies one more random event. */
  step(): void {
    // One step in fifty can skip up to three hours. The others take less than four seconds.
    this.now += this.chance(0.02) ? this.randomBelow(3 * 3_600_000) : this.randomBelow(4000)
    // The shares add up to 1. If they added up to less, some steps would pick no event. A picked
    // event may still do nothing, for example `work` without a turn.
    const events: [share: number, happen: () => void][] = [
      [0.34, () => this.streamWord()],
      [0.3, () => this.work()],
      [0.08, () => this.startTurn()],
      [0.06, () => this.endTurn()],
      [0.04, () => this.steer()],
      [0.05, () => this.ask()],
      [0.04, () => this.answer()],
      [0.04, () => this.fail()],
      [0.03, () => this.background()],
      [0.02, () => this.refetch()],
    ]
    // Subtracts share after share until the number drops below zero. A draw of 0.7 becomes 0.36,
    // then 0.06, then -0.02, which picks `startTurn`.
    let at = this.random()
    for (const [share, happen] of events) {
      at -= share
      if (at >= 0) continue
      happen()
      return
    }
  }

  /**
   * `fields` come last, so a given id replaces the new one. That is how `streamWord` continues a
   * message.
   */
  private send(fields: Partial<ThreadMessage>): void {
    const { id: messageId, ...message } = sampleMessage({
      id: this.nextId('message'),
      createdAt: this.time(),
      updatedAt: this.time(),
      ...fields,
    })
    this.thread = applyEvent(this.thread, { type: 'thread.message-sent', payload: { messageId, ...message } })
  }

  /**
   * `fields` can replace the turn, and even the id and time when `refetch` repeats an activity.
   */
  private append(kind: string, payload?: object, fields: Partial<ThreadActivity> = {}): void {
    const id = this.nextId('activity')
    const activity = sampleActivity({
      id,
      kind,
      payload,
      turnId: this.turnId,
      createdAt: this.time(),
      ...fields,
    })
    this.thread = applyEvent(this.thread, { type: 'thread.activity-appended', payload: { activity } })
  }

  /**
   * Reads `turnId`, so `startTurn` has to set that first.
   */
  private setSession(status: string): void {
    this.thread = {
      ...this.thread,
      session: { status, activeTurnId: status === 'running' ? this.turnId : null },
    }
  }

  private streamWord(): void {
    const last = this.thread.messages?.at(-1)
    const text = `${this.pick(WORDS)}${this.chance(0.1) ? '.\n\n' : ' '}`
    // A growing message continues even after its turn has ended, and keeps its own turn id.
    const isGrowing = last?.role === 'assistant' && last.streaming
    if (isGrowing) this.send({ id: last.id, text, streaming: this.chance(0.9), turnId: last.turnId })
    else if (this.turnId) this.send({ text, streaming: true, turnId: this.chance(0.95) ? this.turnId : null })
  }

  private work(): void {
    if (!this.turnId) return
    if (this.chance(0.1)) {
      this.appendNote()
      return
    }
    // Starting new calls while others are open mixes the reports of several calls.
    if (this.openCalls.length === 0 || this.chance(0.4))
      this.openCalls.push({ id: this.nextId('call'), reports: this.pick(CALLS) })
    const call = this.pick(this.openCalls)
    const [report, ...reports] = call.reports
    // `toolCallId` comes last to replace a recorded one. Otherwise, two calls made from the same
    // reports would share an id.
    const data = { ...(report && 'data' in report && (report.data as object)), toolCallId: call.id }
    // The last report completes the call. Earlier ones pick their kind at random, so three reports
    // may give updated, started, completed.
    const kind = reports.length === 0 ? 'tool.completed' : this.pick(['tool.started', 'tool.updated'])
    this.append(kind, { ...report, data }, { summary: this.pick(['Used a tool', 'Checked the shop']) })
    this.openCalls = this.openCalls.filter(open => open !== call)
    if (reports.length > 0) this.openCalls.push({ id: call.id, reports })
  }

  private appendNote(): void {
    // `background` uses the same five ids, so events can meet on one task, or concern a task that
    // never started.
    const taskId = `task-${this.randomBelow(5)}`
    const call = this.openCalls[0]?.id
    // The list holds functions so that just the picked one runs. The others append nothing and
    // draw no random numbers.
    this.pick([
      () => this.append('task.started', { taskId, toolUseId: call, description: 'Look around' }),
      () =>
        this.append(
          'task.progress',
          { taskId, detail: '**Reading the shop**' },
          { summary: 'Reasoning update' },
        ),
      () => this.append('task.updated', { taskId, status: this.pick(['running', 'killed']) }),
      () =>
        this.append('turn.tasks.updated', {
          tasks: [{ task: 'Greet', status: this.pick(['completed', 'pending']) }],
        }),
      () => this.append('context-compaction'),
      () =>
        this.append('context-window.updated', {
          usedTokens: this.randomBelow(200),
          maxTokens: 200,
          inputTokens: 9,
        }),
      () => this.append('runtime.warning', { willRetry: this.chance(0.8), message: 'Reconnecting... 2/5' }),
      () => this.append('tarn-visual.shown', { visualId: this.nextId('visual'), title: 'Sales' }),
      () => this.append('secret.requested', { requestId: this.nextId('secret'), label: 'Key' }),
    ])()
  }

  private startTurn(): void {
    this.turnId = this.nextId('turn')
    // Open calls of the previous turn are dropped and never complete.
    this.openCalls = []
    if (this.chance(0.9))
      this.send({ role: 'user', text: 'Say hello', turnId: this.chance(0.5) ? this.turnId : null })
    const provider = this.pick(['codex', 'codex', 'claudeAgent', undefined])
    if (this.chance(0.8)) this.append('turn.started', { provider })
    const requestedAt = this.time()
    this.thread = { ...this.thread, latestTurn: { turnId: this.turnId, state: 'running', requestedAt } }
    this.setSession('running')
  }

  private endTurn(): void {
    const { latestTurn } = this.thread
    if (!latestTurn || !this.turnId) return
    const state = this.pick(['completed', 'completed', 'interrupted', 'error'])
    if (state === 'interrupted') this.append('turn.aborted')
    else if (this.chance(0.7))
      this.append('turn.completed', { errorMessage: state === 'error' ? 'Overloaded' : null })
    this.thread = { ...this.thread, latestTurn: { ...latestTurn, state, completedAt: this.time() } }
    this.setSession(this.pick(['ready', 'ready', 'stopped']))
    // If the id stays, later work still belongs to the ended turn, which can then end again.
    if (this.chance(0.8)) this.turnId = null
  }

  private steer(): void {
    const isQueued = this.chance(0.5)
    const delivery = {
      startsNewTurn: isQueued,
      ...(isQueued && this.chance(0.7) && { dispatchMode: 'queue' as const }),
    }
    this.send({ role: 'user', text: 'And wave', turnId: null, attachments: [], ...delivery })
  }

  private ask(): void {
    const requestId = this.nextId('request')
    const question = { question: 'Which one?', options: [{ label: 'Red' }] }
    if (this.chance(0.5)) this.append('user-input.requested', { requestId, questions: [question] })
    else this.append('approval.requested', { requestId, requestKind: 'command', detail: 'npm test' })
    // Half of the requests appear only as activities, so the two records can disagree.
    if (this.chance(0.5))
      this.setPending([...(this.thread.pendingInteractions ?? []), { requestId, status: 'pending' }])
  }

  private answer(): void {
    // Finds the latest request of any kind, including secrets, even if it was already answered.
    const request = this.thread.activities?.findLast(({ kind }) => kind.endsWith('.requested'))
    if (!request) return
    this.append(request.kind.replace('requested', 'resolved'), { ...(request.payload as object) })
    // Clears all pending requests, not just the answered one.
    if (this.chance(0.5)) this.setPending([])
  }

  private setPending(pendingInteractions: PendingInteraction[]): void {
    this.thread = { ...this.thread, pendingInteractions }
  }

  private fail(): void {
    const kind = this.pick([
      'runtime.error',
      'turn.failed',
      'provider.turn.start.failed',
      'account.rate-limited',
    ])
    const message = this.pick(['Too many requests, retry after 30', 'No network', 'Reconnecting...'])
    // The failure may belong to no turn. It does not end the running turn either.
    const turnId = this.chance(0.6) ? this.turnId : null
    this.append(kind, { message, status: this.pick(['rejected', 'fine']) }, { turnId })
  }

  private background(): void {
    const tasks = [{ task_id: `task-${this.randomBelow(5)}`, task_type: 'shell' }]
    if (this.chance(0.5))
      this.append('runtime.warning', { nativeEventType: 'background_tasks_changed', data: { tasks } })
    else this.append('task.completed', { taskId: tasks[0]?.task_id, status: 'completed' })
  }

  /** A new copy from the desktop may differ in any way. */
  private refetch(): void {
    const { messages = [], activities = [] } = this.thread
    this.pick([
      () => {
        // Same content in new lists, which a comparison by identity takes for a change.
        this.thread = { ...this.thread, messages: [...messages], activities: [...activities] }
      },
      () => {
        // If there are no activities, the index is 0 and the list stays empty.
        const droppedIndex = this.randomBelow(activities.length)
        this.thread = { ...this.thread, activities: activities.filter((_, at) => at !== droppedIndex) }
      },
      () => {
        const changedIndex = this.randomBelow(messages.length)
        const changed = messages.map((message, at) =>
          at === changedIndex ? { ...message, turnId: this.turnId } : message,
        )
        this.thread = { ...this.thread, messages: changed }
      },
      () => {
        // Sends an existing activity again with its old id.
        const repeatedActivity = this.pick(activities)
        if (repeatedActivity)
          this.append(repeatedActivity.kind, repeatedActivity.payload as object, repeatedActivity)
      },
      () => {
        this.thread = { ...this.thread, modelSelection: { provider: 'codex', model: this.nextId('model') } }
      },
    ])()
  }
}
