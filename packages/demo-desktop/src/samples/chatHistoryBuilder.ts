// Builds sample chats with a history, as if they had taken place before the desktop was first opened.
import { formatToolCall, type ThreadActivityPayload, type ToolCall } from '../agent/toolCall.ts'
import { createEmptyThread } from '../workspace/createEmptyThread.ts'
import type {
  AgentTurnState,
  AttachmentReference,
  ModelSelection,
  Thread,
  ThreadSummary,
  ThreadTurn,
} from '../workspace/workspaceTypes.ts'

const SECOND = 1000

/**
 * `at` is the start of the chat in epoch milliseconds. The history runs forward from there, so a
 * long chat needs a start far enough in the past to end before the present.
 */
export interface ChatHistoryOptions {
  id: string
  projectId: string
  title: string
  cwd: string
  model: ModelSelection
  at: number
}

/**
 * Keeps a clock of its own instead of reading the real one. Each method stamps its entries with
 * that clock and moves it on, so the order of the calls is the order of the history, and the same
 * calls give the same ids and times.
 */
export class ChatHistoryBuilder {
  private readonly options: ChatHistoryOptions
  private readonly messages: Thread['messages'] = []
  private readonly activities: Thread['activities'] = []
  private timeMs: number
  private count = 0
  /**
   * Stays set after the turn has ended, until the next user message replaces it. A reply added in
   * between therefore still carries the id of the ended turn.
   */
  private turn: ThreadTurn | null = null

  constructor(options: ChatHistoryOptions) {
    this.options = options
    this.timeMs = options.at
  }

  /** Starts a turn with a message from the user. */
  addUserMessage(text: string, attachments: AttachmentReference[] = []): this {
    // Must come first, so that the closing activity and the pause after a turn lie before the new
    // message.
    this.endTurn()
    const requestedAt = this.currentIsoTime()
    this.messages.push({
      id: this.nextId('message'),
      role: 'user',
      text,
      attachments,
      turnId: null,
      streaming: false,
      createdAt: requestedAt,
      updatedAt: requestedAt,
    })
    // The turn starts a second after it was requested. The message above has no turn id because
    // the turn doesn't exist until now.
    this.advanceTime(1)
    const turnId = this.nextId('turn')
    this.turn = {
      turnId,
      state: 'running',
      requestedAt,
      startedAt: this.currentIsoTime(),
      completedAt: null,
    }
    return this.addThreadActivity('turn.started', 'Turn started', { provider: this.options.model.provider })
  }

  addReply(text: string): this {
    const createdAt = this.currentIsoTime()
    // Longer replies take longer to write: 600 characters take 1 + 3 = 4 seconds, which separates
    // `createdAt` from `updatedAt`.
    this.advanceTime(1 + text.length / 200)
    this.messages.push({
      id: this.nextId('message'),
      role: 'assistant',
      text,
      attachments: [],
      turnId: this.turn?.turnId ?? null,
      streaming: false,
      createdAt,
      updatedAt: this.currentIsoTime(),
    })
    return this
  }

  /**
   * One report, and so one call id, covers both activities of a call. With the half second that
   * each activity adds, a command takes 7 seconds and any other tool 3.
   */
  addToolCalls(...toolCalls: ToolCall[]): this {
    for (const toolCall of toolCalls) {
      const report = formatToolCall(
        this.options.model.provider,
        this.nextId('call'),
        this.options.cwd,
        toolCall,
      )
      this.addThreadActivity('tool.started', report.summary, report.started)
      this.advanceTime(toolCall.do === 'run' ? 6 : 2)
      this.addThreadActivity('tool.completed', report.summary, report.completed)
    }
    return this
  }

  addReasoning(detail: string): this {
    return this.addThreadActivity('task.progress', 'Reasoning update', { detail })
  }

  /** Adds an approval or a question, with the user's answer. */
  addAnsweredRequest(kind: 'approval' | 'user-input', request: ThreadActivityPayload, answer: unknown): this {
    // The same id goes into both activities, which is what links the answer to its request.
    const requestId = this.nextId('request')
    this.addThreadActivity(`${kind}.requested`, 'Asked', { requestId, ...request })
    this.advanceTime(20)
    return this.addThreadActivity(`${kind}.resolved`, 'Answered', { requestId, answer })
  }

  addThreadActivity(kind: string, summary: string, payload: ThreadActivityPayload = {}): this {
    this.activities.push({
      id: this.nextId('activity'),
      kind,
      tone: kind.startsWith('tool.') ? 'tool' : 'info',
      summary,
      payload,
      turnId: this.turn?.turnId ?? null,
      createdAt: this.currentIsoTime(),
    })
    this.advanceTime(0.5)
    return this
  }

  /** Ends the running turn. Without this call, the next `addUserMessage` ends it as completed. */
  endTurn(state: AgentTurnState = 'completed', errorMessage?: string): this {
    // Ending twice does nothing, so `addUserMessage` and `buildThread` can call this without
    // checking, and a state set earlier is kept.
    if (!this.turn || this.turn.completedAt) return this
    if (state === 'interrupted') this.addThreadActivity('turn.aborted', 'Turn stopped')
    else
      this.addThreadActivity('turn.completed', 'Turn completed', {
        state,
        ...(errorMessage && { errorMessage }),
      })
    // Set only after the closing activity was added, so `completedAt` is half a second later than
    // that activity.
    this.turn = { ...this.turn, state, completedAt: this.currentIsoTime() }
    this.advanceTime(90)
    return this
  }

  /**
   * Ends a turn that is still running, so a built thread has no active turn. `overrides` win over
   * all computed fields. The message and activity lists are handed over without copying, so later
   * calls on this builder would still change them.
   */
  buildThread(overrides: Partial<ThreadSummary> = {}): Thread {
    this.endTurn()
    const { id, projectId, title, model, at } = this.options
    const createdAt = new Date(at).toISOString()
    const updatedAt = this.turn?.completedAt ?? createdAt
    const status = this.turn?.state === 'interrupted' ? 'interrupted' : 'ready'
    return {
      ...createEmptyThread({ id, projectId, title, modelSelection: model, at: createdAt }),
      latestTurn: this.turn,
      session: { status, activeTurnId: null, updatedAt },
      updatedAt,
      latestUserMessageAt: this.messages.findLast(message => message.role === 'user')?.createdAt ?? null,
      messages: this.messages,
      activities: this.activities,
      ...overrides,
    }
  }

  private currentIsoTime(): string {
    return new Date(this.timeMs).toISOString()
  }

  private advanceTime(seconds: number): void {
    // Rounding keeps the clock in whole milliseconds when a caller passes a fraction.
    this.timeMs += Math.round(seconds * SECOND)
  }

  private nextId(kind: string): string {
    // One counter serves all kinds, so a chat `a` begins with `a-message-1`, `a-turn-2` and
    // `a-activity-3`. An added or moved call shifts all later ids.
    return `${this.options.id}-${kind}-${++this.count}`
  }
}
