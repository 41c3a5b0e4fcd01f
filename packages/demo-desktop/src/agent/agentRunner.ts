// Runs the demo agents, one turn at a time per thread. A message that arrives during a turn either "steers" the agent
// immediately or waits in a queue.
import { randomUUID } from 'node:crypto'
import type { Clock } from '../clock.ts'
import { RequestError } from '../service/requestError.ts'
import { createEmptyThread } from '../workspace/createEmptyThread.ts'
import type { DesktopWorkspace, ThreadStore } from '../workspace/desktopWorkspace.ts'
import type {
  AgentTurnState,
  Thread,
  ThreadMessage,
  ThreadSession,
  ThreadTurn,
} from '../workspace/workspaceTypes.ts'
import {
  type AgentPrompt,
  AgentTurn,
  SupersededByPromptError,
  TurnFailedError,
  TurnStoppedError,
} from './agentTurn.ts'
import { findScriptedReply } from './scriptedReplies.ts'
import { simulateSearchesInMentionedApps } from './simulateSearchesInMentionedApps.ts'

const START_DELAY_MS = 250

interface ThreadAgent {
  turn: AgentTurn | null
  queue: AgentPrompt[]
  approvedKinds: Set<string>
  /** Called once when the agent becomes idle. */
  idleListeners: (() => void)[]
}

/** Decides in which project, and with which settings, the agent of a chat starts other agents (its "workers"). */
interface DelegationPolicy {
  /** Project for the next worker. Null means the project of the parent chat. */
  workerProjectId(parentThreadId: string): string | null
  /** Settings for new workers. A setting that is missing here is taken from the turn that starts the worker. */
  workerOverrides(parentThreadId: string): NonNullable<AgentPrompt['overrides']>
  onWorkerStarted(parentThreadId: string, workerThreadId: string): void
}

export class AgentRunner {
  delegation: DelegationPolicy | null = null
  private readonly workspace: DesktopWorkspace
  private readonly clock: Clock
  private readonly readAttachment: (id: string) => Buffer
  /** A plain desktop doesn't report why a turn was interrupted. */
  private readonly plain: boolean
  private readonly agents = new Map<string, ThreadAgent>()
  private isClosed = false

  constructor(
    workspace: DesktopWorkspace,
    clock: Clock,
    readAttachment: (id: string) => Buffer,
    plain: boolean,
  ) {
    this.workspace = workspace
    this.plain = plain
    this.readAttachment = readAttachment
    this.clock = clock
    for (const thread of workspace.allThreads()) if (isRunning(thread)) this.markTurnInterrupted(thread.id)
    // In some chats of a new desktop, an agent is already at work. So skip the delays of its first steps.
    for (const { threadStore, text } of workspace.initialPrompts) {
      this.send(threadStore, { id: randomUUID(), text, attachments: [] }, false)
      this.getOrCreateAgent(threadStore.current.id).turn?.skipScriptDelaysUntilQuestion()
    }
  }

  /**
   * Sends a user message to the thread's agent. While a turn is running, the message either steers that turn or waits
   * until it ends. A turn that is stopping can't be steered.
   */
  send(
    threadStore: ThreadStore,
    message: Pick<ThreadMessage, 'id' | 'text' | 'attachments' | 'mentions' | 'dispatchOrigin'> &
      Partial<Pick<ThreadMessage, 'createdAt'>>,
    steer: boolean,
    options: Pick<AgentPrompt, 'script' | 'overrides'> = {},
  ): void {
    const agent = this.getOrCreateAgent(threadStore.current.id)
    const { id: messageId, createdAt: sentAt = this.workspace.currentIsoTime(), ...content } = message
    // Messages must not share a timestamp, even if a test's clock stands still. So date a message that comes within 20
    // ms of the previous one 1 ms after it.
    const previousAt = Date.parse(threadStore.current.latestUserMessageAt ?? '')
    const isSameMoment = Math.abs(Date.parse(sentAt) - previousAt) < 20
    const createdAt = isSameMoment ? new Date(previousAt + 1).toISOString() : sentAt
    const steersTurn = steer && agent.turn !== null && !agent.turn.isStopped
    threadStore.record({
      type: 'thread.message-sent',
      payload: {
        messageId,
        role: 'user',
        ...content,
        turnId: null,
        streaming: false,
        ...(agent.turn && { dispatchMode: steersTurn ? 'steer' : 'queue', startsNewTurn: !steersTurn }),
        createdAt,
        updatedAt: createdAt,
      },
    })
    const { text, attachments, mentions } = message
    const prompt: AgentPrompt = { messageId, text, attachments, ...(mentions && { mentions }), ...options }
    if (!agent.turn) void this.runTurn(threadStore, agent, prompt)
    else if (steersTurn) agent.turn.steerWithPrompt(prompt)
    else agent.queue.push(prompt)
  }

  interruptAndClearQueue(threadId: string): void {
    const agent = this.getOrCreateAgent(threadId)
    agent.queue = []
    agent.turn?.stop()
  }

  /** Stops only this turn. The agent then continues with the next queued message. */
  stopTurn(threadId: string, turnId: string): void {
    const { turn } = this.getOrCreateAgent(threadId)
    if (turn?.id === turnId) turn.stop()
  }

  isBusy(threadId: string): boolean {
    return this.getOrCreateAgent(threadId).turn !== null
  }

  /** Resolves when the thread's agent is idle. */
  waitUntilIdle(threadId: string): Promise<void> {
    const agent = this.getOrCreateAgent(threadId)
    return new Promise(resolve => {
      if (agent.turn) agent.idleListeners.push(resolve)
      else resolve()
    })
  }

  stopBackgroundTask(threadId: string, taskId: string): void {
    this.getOrCreateAgent(threadId).turn?.stopBackgroundTask(taskId)
  }

  /** Compacts the conversation. This runs as a turn of its own, so the agent must be idle. */
  compactThread(threadStore: ThreadStore): void {
    const agent = this.getOrCreateAgent(threadStore.current.id)
    if (agent.turn) throw new RequestError('Wait until the agent has finished.', { code: 'BUSY' })
    void this.runTurn(threadStore, agent, { text: 'compact', attachments: [] })
  }

  /** Returns "uncertain" for a message that may not have reached the agent, and "dead" for one that didn't reach it. */
  findDeliveryProblems(threadId: string): ('uncertain' | 'dead')[] {
    const delivery = this.getOrCreateAgent(threadId).turn?.deliveryProblem
    return delivery ? [delivery] : []
  }

  submitUserAnswer(threadId: string, requestId: string, answer: unknown): boolean {
    return this.getOrCreateAgent(threadId).turn?.submitUserAnswer(requestId, answer) ?? false
  }

  stopAllAgents(): void {
    this.isClosed = true
    for (const agent of this.agents.values()) agent.turn?.stop()
  }

  private getOrCreateAgent(threadId: string): ThreadAgent {
    let agent = this.agents.get(threadId)
    if (!agent) {
      agent = { turn: null, queue: [], approvedKinds: new Set(), idleListeners: [] }
      this.agents.set(threadId, agent)
    }
    return agent
  }

  private async runTurn(threadStore: ThreadStore, agent: ThreadAgent, prompt: AgentPrompt): Promise<void> {
    const turn = new AgentTurn(
      {
        threadStore,
        workspace: this.workspace,
        disk: this.workspace.disk,
        clock: this.clock,
        approvedKinds: agent.approvedKinds,
        readAttachment: this.readAttachment,
        startWorkerAgent: (title, text) => this.startWorkerAgent(turn, title, text),
      },
      prompt,
    )
    agent.turn = turn
    const turnRecord: ThreadTurn = {
      turnId: turn.id,
      state: 'requested',
      requestedAt: this.workspace.currentIsoTime(),
      startedAt: null,
      completedAt: null,
    }
    threadStore.record({ type: 'thread.turn-changed', payload: { turn: turnRecord } })
    this.updateThreadSession(threadStore, { status: 'starting', activeTurnId: null })
    let outcome: { state: AgentTurnState; error?: string } = { state: 'completed' }
    try {
      await turn.wait(START_DELAY_MS).catch(error => {
        if (!(error instanceof SupersededByPromptError)) throw error
        turn.prompt = error.prompt
      })
      turnRecord.startedAt = this.workspace.currentIsoTime()
      threadStore.record({
        type: 'thread.turn-changed',
        payload: { turn: { ...turnRecord, state: 'running' } },
      })
      this.updateThreadSession(threadStore, { status: 'running', activeTurnId: turn.id })
      const { provider, model } = turn.modelSelection
      const payload = { provider, model, messageId: prompt.messageId ?? null }
      turn.addThreadActivity('turn.started', 'Turn started', payload)
      await this.runScriptedReplies(turn)
    } catch (error) {
      if (this.isClosed) return
      outcome = turnOutcome(error)
      turn.endStreamedMessage()
      if (error instanceof TurnFailedError) {
        turn.addThreadActivity('runtime.error', error.message, { message: error.message, ...error.details })
      }
    }
    const { state, error } = outcome
    if (state !== 'interrupted')
      turn.addThreadActivity('turn.completed', 'Turn completed', {
        state,
        ...(error && { errorMessage: error }),
      })
    else if (!this.plain) turn.addThreadActivity('turn.aborted', 'Turn stopped')
    const completedAt = this.workspace.currentIsoTime()
    // Phones load the thread again when the session becomes idle, so the end of the turn must be recorded first.
    threadStore.record({
      type: 'thread.turn-changed',
      payload: { turn: { ...turnRecord, state, completedAt } },
    })
    agent.turn = null
    const next = agent.queue.shift()
    const status = state === 'interrupted' ? 'interrupted' : 'ready'
    this.updateThreadSession(threadStore, { status, activeTurnId: null, lastError: error ?? null })
    if (next) void this.runTurn(threadStore, agent, next)
    else for (const resolve of agent.idleListeners.splice(0)) resolve()
  }

  /**
   * Runs the script that matches the prompt. If a new message steers the turn, the script that matches the new message
   * takes over.
   */
  private async runScriptedReplies(turn: AgentTurn): Promise<void> {
    for (;;) {
      try {
        await simulateSearchesInMentionedApps(turn)
        await (turn.prompt.script ?? findScriptedReply(turn.prompt.text)).run(turn)
        return
      } catch (error) {
        if (!(error instanceof SupersededByPromptError)) throw error
        turn.endStreamedMessage()
        turn.prompt = error.prompt
        turn.deliveryProblem = null
      }
    }
  }

  private updateThreadSession(threadStore: ThreadStore, session: Omit<ThreadSession, 'updatedAt'>): void {
    const updatedAt = this.workspace.currentIsoTime()
    threadStore.record({ type: 'thread.session-set', payload: { session: { ...session, updatedAt } } })
  }

  private startWorkerAgent(parentTurn: AgentTurn, title: string, prompt: string): Thread {
    const parent = parentTurn.thread
    const { modelSelection = parentTurn.modelSelection, runtimeMode = parentTurn.runtimeMode } =
      this.delegation?.workerOverrides(parent.id) ?? {}
    const { projectId, branch, worktreePath } = parent
    const shared = { runtimeMode, begunInTurnId: parentTurn.id }
    const otherProjectId = this.delegation?.workerProjectId(parent.id)
    const start = {
      id: randomUUID(),
      projectId,
      title,
      modelSelection,
      at: this.workspace.currentIsoTime(),
    }
    const thread: Thread = otherProjectId
      ? { ...createEmptyThread({ ...start, projectId: otherProjectId }), ...shared }
      : { ...createEmptyThread(start), ...shared, branch, worktreePath }
    const threadStore = this.workspace.addThread(thread)
    this.delegation?.onWorkerStarted(parent.id, thread.id)
    this.send(
      threadStore,
      { id: randomUUID(), text: prompt, attachments: [], dispatchOrigin: 'agent' },
      false,
    )
    return thread
  }

  /**
   * Marks the thread's running turn as interrupted. Called when the desktop opens, because closing the desktop ended
   * the agent.
   */
  private markTurnInterrupted(threadId: string): void {
    const threadStore = this.workspace.findThreadStore(threadId)!
    const { latestTurn, pendingInteractions, activities } = threadStore.current
    const at = this.workspace.currentIsoTime()
    const recordActivity = (kind: string, summary: string, payload: Record<string, unknown>) =>
      threadStore.record({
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
    for (const { requestId, kind, status } of pendingInteractions) {
      if (status === 'pending')
        recordActivity(`${kind}.resolved`, 'No longer needed', { requestId, cancelled: true })
    }
    for (const message of threadStore.current.messages) {
      if (!message.streaming) continue
      const { id: messageId, ...rest } = message
      threadStore.record({
        type: 'thread.message-sent',
        payload: { messageId, ...rest, streaming: false, updatedAt: at },
      })
    }
    if (activities.length && !this.plain) recordActivity('turn.aborted', 'Tarn was closed', {})
    if (latestTurn) {
      const turn: ThreadTurn = { ...latestTurn, state: 'interrupted', completedAt: at }
      threadStore.record({ type: 'thread.turn-changed', payload: { turn } })
    }
    this.updateThreadSession(threadStore, { status: 'interrupted', activeTurnId: null })
  }
}

function isRunning({ session, latestTurn }: Thread): boolean {
  const busy = session?.status === 'starting' || session?.status === 'running'
  return busy || ['requested', 'starting', 'running'].includes(latestTurn?.state ?? '')
}

function turnOutcome(error: unknown): { state: AgentTurnState; error?: string } {
  if (error instanceof TurnStoppedError) return { state: 'interrupted' }
  if (!(error instanceof TurnFailedError)) console.error(error)
  return { state: 'error', error: error instanceof Error ? error.message : String(error) }
}
