// Writes the history of a chat that took place before this desktop was opened.
import { type Payload, reportOf, type Work } from '../agent/work.ts'
import { emptyThread } from '../workspace/emptyThread.ts'
import type {
  AttachmentRef,
  ModelSelection,
  Thread,
  ThreadSummary,
  ThreadTurn,
  TurnState,
} from '../workspace/records.ts'

const SECOND = 1000

/**
 * `cwd` and the model's provider shape the tool reports, while the other fields describe the
 * thread. `id` also prefixes every id made here, so two chats need different ones.
 */
export interface ChronicleStart {
  id: string
  projectId: string
  title: string
  cwd: string
  model: ModelSelection
  at: number
}

/**
 * Records a chat by moving a simulated clock: entries take the current `time`, then `pass` moves
 * it forward. Most methods return `this`, so a history reads as a chain that `thread` finishes.
 */
export class Chronicle {
  private readonly start: ChronicleStart
  private readonly messages: Thread['messages'] = []
  private readonly activities: Thread['activities'] = []
  private time: number
  private count = 0
  /**
   * Null only before the first `asked`. Entries added that early get a null `turnId`.
   */
  private turn: ThreadTurn | null = null

  constructor(start: ChronicleStart) {
    this.start = start
    this.time = start.at
  }

  /** Opens a turn with what the person wrote. */
  asked(text: string, attachments: AttachmentRef[] = []): this {
    // Closes the previous turn as completed and lets 90 seconds pass; for the first message there
    // is no turn and nothing happens.
    this.end()
    const requestedAt = this.at()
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
    this.pass(1)
    const turnId = this.nextId('turn')
    // The state stays "running" until `end` replaces this object. `requestedAt` equals the time of
    // the message, and `startedAt` is one second later.
    this.turn = { turnId, state: 'running', requestedAt, startedAt: this.at(), completedAt: null }
    return this.happened('turn.started', 'Turn started', { provider: this.start.model.provider })
  }

  said(text: string): this {
    const createdAt = this.at()
    // The time to write grows by 5 milliseconds per character, so 100 characters take 1.5 seconds.
    // An empty text still takes one second.
    this.pass(1 + text.length / 200)
    this.messages.push({
      id: this.nextId('message'),
      role: 'assistant',
      text,
      attachments: [],
      turnId: this.turn?.turnId ?? null,
      streaming: false,
      createdAt,
      updatedAt: this.at(),
    })
    return this
  }

  did(...works: Work[]): this {
    for (const work of works) {
      // The report is made once for each piece of work, so its start and its end share one call
      // id.
      const report = reportOf(this.start.model.provider, this.nextId('call'), this.start.cwd, work)
      this.happened('tool.started', report.summary, report.started)
      // Commands are given 6 seconds, other work 2. `happened` adds half a second after each of
      // the two activities.
      this.pass(work.do === 'run' ? 6 : 2)
      this.happened('tool.completed', report.summary, report.completed)
    }
    return this
  }

  thought(detail: string): this {
    return this.happened('task.progress', 'Reasoning update', { detail })
  }

  /** An approval or a question, and the answer it got. */
  consented(kind: 'approval' | 'user-input', request: Payload, answer: unknown): this {
    // Created up front because the request and the answer have to carry the same id. The person
    // takes 20.5 seconds to answer: 20 here and the half second from `happened`.
    const requestId = this.nextId('request')
    this.happened(`${kind}.requested`, 'Asked', { requestId, ...request })
    this.pass(20)
    return this.happened(`${kind}.resolved`, 'Answered', { requestId, answer })
  }

  happened(kind: string, summary: string, payload: Payload = {}): this {
    this.activities.push({
      id: this.nextId('activity'),
      kind,
      tone: kind.startsWith('tool.') ? 'tool' : 'info',
      summary,
      payload,
      turnId: this.turn?.turnId ?? null,
      createdAt: this.at(),
    })
    // Keeps two activities in a row from having the same timestamp, so that sorting by time
    // preserves their order.
    this.pass(0.5)
    return this
  }

  /** Ends the running turn; the next `asked` ends it as completed. */
  end(state: TurnState = 'completed', errorMessage?: string): this {
    // Without a turn, or with one that has ended, nothing is recorded and no time passes. That is
    // why `end('interrupted')` followed by `thread()` stays interrupted.
    if (!this.turn || this.turn.completedAt) return this
    // An interrupted turn gets an activity of another kind, which carries neither the state nor an
    // error message.
    if (state === 'interrupted') this.happened('turn.aborted', 'Turn stopped')
    else this.happened('turn.completed', 'Turn completed', { state, ...(errorMessage && { errorMessage }) })
    this.turn = { ...this.turn, state, completedAt: this.at() }
    this.pass(90)
    return this
  }

  /**
   * Without any turn, `updatedAt` falls back to the start of the chat and the status is "ready".
   * Only an interrupted last turn changes the status; a turn that ended in another state also
   * gives "ready". `more` is applied last and can replace any of this.
   */
  thread(more: Partial<ThreadSummary> = {}): Thread {
    this.end()
    const { id, projectId, title, model, at } = this.start
    const createdAt = new Date(at).toISOString()
    const updatedAt = this.turn?.completedAt ?? createdAt
    const status = this.turn?.state === 'interrupted' ? 'interrupted' : 'ready'
    return {
      ...emptyThread({ id, projectId, title, modelSelection: model, at: createdAt }),
      latestTurn: this.turn,
      session: { status, activeTurnId: null, updatedAt },
      updatedAt,
      latestUserMessageAt: this.messages.findLast(message => message.role === 'user')?.createdAt ?? null,
      messages: this.messages,
      activities: this.activities,
      ...more,
    }
  }

  private at(): string {
    return new Date(this.time).toISOString()
  }

  private pass(seconds: number): void {
    this.time += Math.round(seconds * SECOND)
  }

  private nextId(what: string): string {
    // The count goes up before it is used, so numbers start at 1, and no number occurs twice even
    // across different kinds.
    return `${this.start.id}-${what}-${++this.count}`
  }
}
