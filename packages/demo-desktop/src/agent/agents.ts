// The agents of all threads: they take messages, run one turn at a time, and stop when they are told to.
import { randomUUID } from 'node:crypto'
import type { Clock } from '../clock.ts'
import { Refusal } from '../service/refusal.ts'
import { emptyThread } from '../workspace/emptyThread.ts'
import type { Thread, ThreadMessage, ThreadSession, ThreadTurn, TurnState } from '../workspace/records.ts'
import type { KeptThread, Workspace } from '../workspace/workspace.ts'
import { lookIntoMentioned } from './mentioned.ts'
import { scriptFor } from './scripts.ts'
import { Interrupted, type Prompt, Steered, Turn, TurnFailed } from './turn.ts'

/**
 * Milliseconds between recording a turn as requested and recording it as running. The script
 * starts only after that.
 */
const START_MS = 250

/**
 * There is one of these per thread id. A non-null `turn` means the thread is busy, and prompts
 * join `queue` only while it is set.
 */
interface Agent {
  turn: Turn | null
  queue: Prompt[]
  /**
   * Each turn of the thread gets this same Set, so an entry added during one turn still holds in
   * the next.
   */
  allowed: Set<string>
  /** Called when it rests. */
  quiet: (() => void)[]
}

/** Who has others work elsewhere. */
interface Delegation {
  /** Null for the project that the chat itself is in. */
  projectFor(parentThreadId: string): string | null
  /** What it leaves out is as in the turn that asks for the work. */
  runsWith(parentThreadId: string): NonNullable<Prompt['runsWith']>
  /**
   * Called once the worker's thread exists in the workspace, but before its first prompt is sent.
   */
  began(parentThreadId: string, workerThreadId: string): void
}

export class Agents {
  /**
   * While this is null, workers stay in the parent's project and take their settings from the turn
   * that starts them.
   */
  delegation: Delegation | null = null
  private readonly workspace: Workspace
  private readonly clock: Clock
  private readonly attached: (id: string) => Buffer
  private readonly agents = new Map<string, Agent>()
  private closed = false

  constructor(workspace: Workspace, clock: Clock, attached: (id: string) => Buffer) {
    this.workspace = workspace
    this.attached = attached
    this.clock = clock
    // This has to come before the starts below: they record turns as requested, and `isRunning`
    // would take those for leftovers.
    for (const thread of workspace.allThreads()) if (isRunning(thread)) this.leaveInterrupted(thread.id)
    for (const { kept, text } of workspace.starts) {
      this.send(kept, { id: randomUUID(), text, attachments: [] }, false)
      // `run` sets `agent.turn` before its first await, so the turn already exists when `send`
      // returns.
      this.agentOf(kept.now.id).turn?.rush()
    }
  }

  /** Takes a user message. While a turn runs it steers that turn, or waits for its end. */
  send(
    kept: KeptThread,
    message: Pick<ThreadMessage, 'id' | 'text' | 'attachments' | 'mentions' | 'dispatchOrigin'> &
      Partial<Pick<ThreadMessage, 'createdAt'>>,
    steer: boolean,
    more: Pick<Prompt, 'script' | 'runsWith'> = {},
  ): void {
    const agent = this.agentOf(kept.now.id)
    const { id: messageId, createdAt: sentAt = this.workspace.at(), ...content } = message
    // No two come in the same moment, also where the clock of a test stands still.
    const before = Date.parse(kept.now.latestUserMessageAt ?? '')
    // If the previous message is dated .000 and this one .005, they are 5 ms apart and this one
    // becomes .001. Without a previous message `before` is NaN, the comparison is false and
    // `sentAt` stays.
    const isAtOnce = Math.abs(Date.parse(sentAt) - before) < 20
    const createdAt = isAtOnce ? new Date(before + 1).toISOString() : sentAt
    // The two dispatch fields are recorded only if a turn exists at this moment; spreading null
    // adds nothing.
    kept.record({
      type: 'thread.message-sent',
      payload: {
        messageId,
        role: 'user',
        ...content,
        turnId: null,
        streaming: false,
        ...(agent.turn && { dispatchMode: steer ? 'steer' : 'queue', startsNewTurn: !steer }),
        createdAt,
        updatedAt: createdAt,
      },
    })
    const { text, attachments, mentions } = message
    const prompt: Prompt = { text, attachments, ...(mentions && { mentions }), ...more }
    if (!agent.turn) void this.run(kept, agent, prompt)
    else if (steer) agent.turn.steer(prompt)
    else agent.queue.push(prompt)
  }

  interrupt(threadId: string): void {
    const agent = this.agentOf(threadId)
    // Without this, `run` would start the next queued prompt as soon as the stopped turn has
    // ended.
    agent.queue = []
    agent.turn?.stop()
  }

  /** Ends this turn alone: what waits behind it goes on. */
  stopTurn(threadId: string, turnId: string): void {
    const { turn } = this.agentOf(threadId)
    // The id is compared so that a request arriving late, when its turn is already over, doesn't
    // stop the one that followed.
    if (turn?.id === turnId) turn.stop()
  }

  isBusy(threadId: string): boolean {
    // Remains true while a stopped turn is still ending, until `run` clears `agent.turn`.
    return this.agentOf(threadId).turn !== null
  }

  /** Resolves once nothing runs in the thread any more. */
  quiet(threadId: string): Promise<void> {
    const agent = this.agentOf(threadId)
    return new Promise(resolve => {
      // `run` calls these only when it finds no further prompt, so the promise also outlasts
      // queued messages: with two waiting, it resolves after both have had their turns.
      if (agent.turn) agent.quiet.push(resolve)
      else resolve()
    })
  }

  stopTask(threadId: string, taskId: string): void {
    this.agentOf(threadId).turn?.stopTask(taskId)
  }

  /** Makes room in the agent's memory, as a turn of its own. */
  compact(kept: KeptThread): void {
    const agent = this.agentOf(kept.now.id)
    if (agent.turn) throw new Refusal('Wait until the agent has finished.', { code: 'BUSY' })
    // The prompt carries no script, so `follow` picks one by the text "compact". No user message
    // is recorded for it.
    void this.run(kept, agent, { text: 'compact', attachments: [] })
  }

  /** How the messages fare that did not reach the agent. */
  undelivered(threadId: string): ('uncertain' | 'dead')[] {
    const delivery = this.agentOf(threadId).turn?.delivery
    return delivery ? [delivery] : []
  }

  answer(threadId: string, requestId: string, reply: unknown): boolean {
    return this.agentOf(threadId).turn?.answer(requestId, reply) ?? false
  }

  close(): void {
    // Must be set before the turns are stopped, because `run` reads it when a stopped turn throws.
    this.closed = true
    for (const agent of this.agents.values()) agent.turn?.stop()
  }

  private agentOf(threadId: string): Agent {
    let agent = this.agents.get(threadId)
    if (!agent) {
      agent = { turn: null, queue: [], allowed: new Set(), quiet: [] }
      this.agents.set(threadId, agent)
    }
    return agent
  }

  /**
   * Takes one turn from requested to its end, then starts the next queued prompt itself. Callers
   * must make sure that `agent.turn` is null, and they don't await the result.
   */
  private async run(kept: KeptThread, agent: Agent, prompt: Prompt): Promise<void> {
    const turn = new Turn(
      {
        kept,
        workspace: this.workspace,
        disk: this.workspace.disk,
        clock: this.clock,
        allowed: agent.allowed,
        attached: this.attached,
        // The callback may name `turn` inside its own initializer because it reads the variable
        // only when called, after the assignment.
        delegate: (title, text) => this.delegate(turn, title, text),
      },
      prompt,
    )
    agent.turn = turn
    // The base for all three turn events. Only `startedAt` is changed on it later; the other
    // states are set on copies, so its own `state` stays "requested".
    const record: ThreadTurn = {
      turnId: turn.id,
      state: 'requested',
      requestedAt: this.workspace.at(),
      startedAt: null,
      completedAt: null,
    }
    kept.record({ type: 'thread.turn-changed', payload: { turn: record } })
    this.session(kept, { status: 'starting', activeTurnId: null })
    let end: { state: TurnState; error?: string } = { state: 'completed' }
    try {
      // A message that steers during this delay merely replaces the prompt, so no script runs for
      // the older text. Any other error ends the turn below.
      await turn.wait(START_MS).catch(error => {
        if (!(error instanceof Steered)) throw error
        turn.prompt = error.prompt
      })
      record.startedAt = this.workspace.at()
      kept.record({ type: 'thread.turn-changed', payload: { turn: { ...record, state: 'running' } } })
      this.session(kept, { status: 'running', activeTurnId: turn.id })
      const { provider, model } = turn.modelSelection
      turn.activity('turn.started', 'Turn started', { provider, model })
      await this.follow(turn)
    } catch (error) {
      // After closing, nothing more is recorded about the turn. Its thread still counts as
      // running, which is what the constructor looks for when it reads such threads.
      if (this.closed) return
      end = endOf(error)
      turn.fallSilent()
      // Such a failure leaves two activities: this one, and "turn.completed" with the state
      // "error" below. Other errors leave just the second.
      if (error instanceof TurnFailed) {
        turn.activity('runtime.error', error.message, { message: error.message, ...error.info })
      }
    }
    const { state, error } = end
    if (state === 'interrupted') turn.activity('turn.aborted', 'Turn stopped')
    else turn.activity('turn.completed', 'Turn completed', { state, ...(error && { errorMessage: error }) })
    const completedAt = this.workspace.at()
    // Phones read the thread again when the session rests; the turn must have ended by then.
    kept.record({ type: 'thread.turn-changed', payload: { turn: { ...record, state, completedAt } } })
    // Cleared before the session is recorded, so that `isBusy` is already false for whoever reacts
    // to that record.
    agent.turn = null
    const next = agent.queue.shift()
    const status = state === 'interrupted' ? 'interrupted' : 'ready'
    this.session(kept, { status, activeTurnId: null, lastError: error ?? null })
    // An interrupted turn also hands over to the next prompt. `splice(0)` empties the list while
    // returning it, so each waiting caller is resolved once.
    if (next) void this.run(kept, agent, next)
    else for (const resolve of agent.quiet.splice(0)) resolve()
  }

  /** Runs the script that the prompt asks for; a steering message ends it and brings its own. */
  private async follow(turn: Turn): Promise<void> {
    for (;;) {
      try {
        // Inside the loop, so that the apps mentioned in a steering message get their turn too.
        await lookIntoMentioned(turn)
        await (turn.prompt.script ?? scriptFor(turn.prompt.text)).run(turn)
        return
      } catch (error) {
        if (!(error instanceof Steered)) throw error
        turn.fallSilent()
        turn.prompt = error.prompt
      }
    }
  }

  private session(kept: KeptThread, session: Omit<ThreadSession, 'updatedAt'>): void {
    const updatedAt = this.workspace.at()
    kept.record({ type: 'thread.session-set', payload: { session: { ...session, updatedAt } } })
  }

  private delegate(turn: Turn, title: string, text: string): Thread {
    const parent = turn.thread
    // The fallbacks come from the turn and not from the thread, since a prompt can bring settings
    // of its own through `runsWith`.
    const { modelSelection = turn.modelSelection, runtimeMode = turn.runtimeMode } =
      this.delegation?.runsWith(parent.id) ?? {}
    const { projectId, branch, worktreePath } = parent
    const common = { runtimeMode, begunInTurnId: turn.id }
    const elsewhere = this.delegation?.projectFor(parent.id)
    const start = { id: randomUUID(), projectId, title, modelSelection, at: this.workspace.at() }
    // Branch and worktree are passed on only within the same project, where the worker then shares
    // the parent's. In another project it keeps what `emptyThread` gives it.
    const thread: Thread = elsewhere
      ? { ...emptyThread({ ...start, projectId: elsewhere }), ...common }
      : { ...emptyThread(start), ...common, branch, worktreePath }
    const kept = this.workspace.addThread(thread)
    this.delegation?.began(parent.id, thread.id)
    // A new thread has no turn, so the worker starts at once. The parent gets the thread back
    // without waiting for the worker to finish.
    this.send(kept, { id: randomUUID(), text, attachments: [], dispatchOrigin: 'agent' }, false)
    return thread
  }

  /** A turn that was running when the desktop closed has no agent any more. */
  private leaveInterrupted(threadId: string): void {
    const kept = this.workspace.thread(threadId)!
    const { latestTurn, pendingInteractions, activities } = kept.now
    const at = this.workspace.at()
    const note = (kind: string, summary: string, payload: Record<string, unknown>) =>
      kept.record({
        type: 'thread.activity-appended',
        payload: {
          activity: {
            id: randomUUID(),
            kind,
            tone: 'info',
            summary,
            payload,
            turnId: latestTurn?.turnId ?? null,
            createdAt: at,
          },
        },
      })
    // No turn is left to take an answer, so each open request is recorded as cancelled; a pending
    // "approval" yields "approval.resolved".
    for (const { requestId, kind, status } of pendingInteractions) {
      if (status === 'pending') note(`${kind}.resolved`, 'No longer needed', { requestId, cancelled: true })
    }
    for (const message of kept.now.messages) {
      if (!message.streaming) continue
      // The event calls the id `messageId`. Everything else is repeated, so the message keeps the
      // text it had so far.
      const { id: messageId, ...rest } = message
      kept.record({
        type: 'thread.message-sent',
        payload: { messageId, ...rest, streaming: false, updatedAt: at },
      })
    }
    if (activities.length) note('turn.aborted', 'Tarn was closed', {})
    if (latestTurn) {
      const turn: ThreadTurn = { ...latestTurn, state: 'interrupted', completedAt: at }
      kept.record({ type: 'thread.turn-changed', payload: { turn } })
    }
    this.session(kept, { status: 'interrupted', activeTurnId: null })
  }
}

function isRunning({ session, latestTurn }: Thread): boolean {
  // Both records are checked because `run` writes the turn before the session. A close between the
  // two can leave a requested turn without a starting session, or an ended turn whose session
  // still says running.
  const busy = session?.status === 'starting' || session?.status === 'running'
  return busy || ['requested', 'starting', 'running'].includes(latestTurn?.state ?? '')
}

function endOf(error: unknown): { state: TurnState; error?: string } {
  if (error instanceof Interrupted) return { state: 'interrupted' }
  // A `TurnFailed` is already shown in the thread as "runtime.error", so only unexpected errors go
  // to the console.
  if (!(error instanceof TurnFailed)) console.error(error)
  return { state: 'error', error: error instanceof Error ? error.message : String(error) }
}
