// One turn of an agent: what a script can say and do in it, and how the person at the phone changes its course.
import { randomUUID } from 'node:crypto'
import type { Clock } from '../clock.ts'
import type { DemoDisk } from '../machine/demoDisk.ts'
import type { AppMention, AttachmentReference, Thread, ThreadActivity } from '../workspace/records.ts'
import type { ThreadStore, Workspace } from '../workspace/workspace.ts'
import type { AgentScript } from './agentScript.ts'
import { reportToolCall, type ThreadActivityPayload, type ToolCall } from './toolCall.ts'

/** A word of text every 18 ms: about the pace of a fast agent. */
const WORD_DELAY_MS = 18

export type ApprovalDecision = 'accept' | 'acceptForSession' | 'decline'
export type AnswersByQuestionId = Record<string, string | string[] | null>

export interface AgentPrompt {
  text: string
  attachments: AttachmentReference[]
  /** What the agent shall work with. */
  mentions?: AppMention[]
  /** What the agent does; found by the text when left out. */
  script?: AgentScript
  /** For this turn alone, in place of what its thread runs with. */
  overrides?: Partial<Pick<Thread, 'modelSelection' | 'runtimeMode'>>
}

export interface QuestionForUser {
  id?: string
  header: string
  question: string
  multiSelect?: boolean
  options: { label: string; description?: string }[]
}

interface ApprovalRequest {
  requestKind: 'command' | 'file-change' | 'file-read' | 'tool' | 'permissions'
  detail: string
  reason?: string
  filePaths?: string[]
  toolName?: string
  toolServerName?: string
  sessionApprovalAvailable?: boolean
}

export interface AgentTodoItem {
  task: string
  status: 'pending' | 'inProgress' | 'completed'
}

/** The turn was interrupted. */
export class TurnStoppedError extends Error {}

/** A message steered the running turn: the script ends and the one that the message asks for goes on. */
export class TurnRedirectedError extends Error {
  readonly prompt: AgentPrompt

  constructor(prompt: AgentPrompt) {
    super('steered')
    this.prompt = prompt
  }
}

export class TurnFailedError extends Error {
  readonly details: ThreadActivityPayload

  constructor(message: string, details: ThreadActivityPayload = {}) {
    super(message)
    this.details = details
  }
}

export interface AgentTurnContext {
  threadStore: ThreadStore
  workspace: Workspace
  disk: DemoDisk
  clock: Clock
  /** What the user allowed for the rest of the conversation. */
  approvedKinds: Set<string>
  /** What a message brought along. */
  readAttachment(id: string): Buffer
  /** Opens another thread whose agent starts with this prompt; resolves to its id. */
  startWorkerThread(title: string, prompt: string): Thread
}

export class AgentTurn {
  readonly id = randomUUID()
  readonly context: AgentTurnContext
  prompt: AgentPrompt
  /** Set while it is doubtful whether the message reached the agent at all. */
  deliveryProblem: 'uncertain' | 'dead' | null = null
  private isStopped = false
  private isSkippingWaits = false
  private wake: (() => void) | null = null
  private steeringPrompt: AgentPrompt | null = null
  private readonly openRequests = new Map<string, (reply: unknown) => void>()
  private readonly stopTaskCallbacks = new Map<string, () => void>()
  private streamingMessage: { messageId: string; text: string; createdAt: string } | null = null

  constructor(context: AgentTurnContext, prompt: AgentPrompt) {
    this.context = context
    this.prompt = prompt
  }

  get thread() {
    return this.context.threadStore.current
  }

  get modelSelection() {
    return this.prompt.overrides?.modelSelection ?? this.thread.modelSelection
  }

  get runtimeMode() {
    return this.prompt.overrides?.runtimeMode ?? this.thread.runtimeMode
  }

  /** The folder the agent works in. */
  get cwd(): string {
    return (
      this.thread.worktreePath ?? this.context.workspace.findProject(this.thread.projectId)!.workspaceRoot
    )
  }

  // ── What scripts do ──────────────────────────────────────────────────────────────────────────────────

  /** Every other step passes through here, so an interruption or a steering message is noticed at once. */
  async wait(ms: number): Promise<void> {
    this.throwIfStoppedOrRedirected()
    if (this.isSkippingWaits) return
    await new Promise<void>(resolve => {
      const stop = this.context.clock.after(ms, resolve)
      this.wake = () => {
        stop()
        resolve()
      }
    })
    this.wake = null
    this.throwIfStoppedOrRedirected()
  }

  /** Streams a message word by word; `delayFactor` stretches the time between two words. */
  async streamMessage(text: string, delayFactor = 1): Promise<void> {
    const createdAt = this.context.workspace.currentTimestamp()
    this.streamingMessage = { messageId: randomUUID(), text: '', createdAt }
    for (const piece of text.match(/\s*\S+\s?/g) ?? []) {
      this.streamingMessage.text += piece
      this.recordAssistantMessage(piece, true)
      await this.wait(WORD_DELAY_MS * delayFactor)
    }
    this.endStreamedMessage()
  }

  /** Ends the message that is being streamed with what was said so far. */
  endStreamedMessage(): void {
    if (!this.streamingMessage) return
    this.recordAssistantMessage(this.streamingMessage.text, false)
    this.streamingMessage = null
  }

  addThreadActivity(kind: string, summary: string, payload: ThreadActivityPayload = {}): ThreadActivity {
    const activity: ThreadActivity = {
      id: randomUUID(),
      kind,
      tone: kind.startsWith('tool.') ? 'tool' : /error|failed/.test(kind) ? 'error' : 'info',
      summary,
      payload,
      turnId: this.id,
      createdAt: this.context.workspace.currentTimestamp(),
    }
    this.context.threadStore.record({ type: 'thread.activity-appended', payload: { activity } })
    return activity
  }

  /** Does a piece of work as this thread's agent reports it; files that it edits really change. */
  async callTool(toolCall: ToolCall, durationMs = 400): Promise<void> {
    const { provider } = this.thread.modelSelection
    const report = reportToolCall(provider, randomUUID(), this.cwd, toolCall)
    this.addThreadActivity('tool.started', report.summary, report.started)
    await this.wait(durationMs)
    if (toolCall.do === 'edit') this.context.disk.write(`${this.cwd}/${toolCall.path}`, toolCall.after)
    this.addThreadActivity('tool.completed', report.summary, report.completed)
  }

  /** Changes a file; the text it is given is what the file holds now, or nothing. */
  async editFile(path: string, editText: (text: string) => string, durationMs?: number): Promise<void> {
    const file = `${this.cwd}/${path}`
    const before = this.context.disk.isFile(file) ? this.context.disk.readText(file) : ''
    await this.callTool({ do: 'edit', path, before, after: editText(before) }, durationMs)
  }

  /** A line of reasoning, as agents write it while they work. */
  addReasoning(thought: string): void {
    this.addThreadActivity('task.progress', 'Reasoning update', { detail: thought })
  }

  /** Something that runs beside the agent's words; resolves to how it ended. */
  async runBackgroundTask(description: string, durationMs: number): Promise<'completed' | 'stopped'> {
    const taskId = randomUUID()
    this.addThreadActivity('task.started', description, { taskId, description, taskType: 'shell' })
    this.addThreadActivity('runtime.warning', 'Background tasks changed', {
      nativeEventType: 'background_tasks_changed',
      message: 'Background tasks changed',
      data: { tasks: [{ task_id: taskId, task_type: 'shell', description }] },
    })
    let status: 'completed' | 'stopped' = 'completed'
    this.stopTaskCallbacks.set(taskId, () => {
      status = 'stopped'
      this.wake?.()
    })
    await this.wait(durationMs)
    this.stopTaskCallbacks.delete(taskId)
    this.addThreadActivity('task.completed', description, { taskId, status, description })
    return status
  }

  updateTodoList(tasks: AgentTodoItem[]): void {
    this.addThreadActivity('turn.tasks.updated', 'Tasks updated', { tasks })
  }

  async requestApproval(request: ApprovalRequest): Promise<ApprovalDecision> {
    if (this.runtimeMode === 'full-access' || this.context.approvedKinds.has(request.requestKind))
      return 'accept'
    const decision = await this.askUser<ApprovalDecision>('approval', 'Approval requested', {
      ...request,
    })
    if (decision === 'acceptForSession') this.context.approvedKinds.add(request.requestKind)
    return decision
  }

  askQuestions(questions: QuestionForUser[]): Promise<AnswersByQuestionId> {
    const numbered = questions.map((question, index) => ({ id: `question-${index + 1}`, ...question }))
    return this.askUser<AnswersByQuestionId>('user-input', 'Question asked', { questions: numbered })
  }

  // ── What the person at the phone does ────────────────────────────────────────────────────────────────

  /** Whether this turn was waiting for that request. */
  submitUserAnswer(requestId: string, answer: unknown): boolean {
    const settle = this.openRequests.get(requestId)
    this.openRequests.delete(requestId)
    settle?.(answer)
    return settle !== undefined
  }

  stopBackgroundTask(taskId: string): void {
    this.stopTaskCallbacks.get(taskId)?.()
  }

  /** Takes no time until the agent needs the person. */
  skipDelaysUntilUserRequest(): void {
    this.isSkippingWaits = true
    this.wake?.()
  }

  redirectWithMessage(prompt: AgentPrompt): void {
    this.steeringPrompt = prompt
    this.cancelDelayAndUserRequests()
  }

  stop(): void {
    this.isStopped = true
    this.cancelDelayAndUserRequests()
  }

  // ─────────────────────────────────────────────────────────────────────────────────────────────────────

  private async askUser<Reply>(
    kind: 'approval' | 'user-input',
    summary: string,
    fields: ThreadActivityPayload,
  ): Promise<Reply> {
    this.throwIfStoppedOrRedirected()
    this.isSkippingWaits = false
    const requestId = randomUUID()
    const reply = new Promise<Reply | null>(resolve => {
      // The answer comes from the thread's own command, which has read it.
      this.openRequests.set(requestId, answer => resolve(answer as Reply | null))
    })
    this.addThreadActivity(`${kind}.requested`, summary, {
      requestId,
      lifecycleGeneration: this.id,
      ...fields,
    })
    const answer = await reply
    const outcome = answer === null ? { cancelled: true } : { answer }
    this.addThreadActivity(`${kind}.resolved`, summary.replace(/\w+$/, 'answered'), { requestId, ...outcome })
    this.throwIfStoppedOrRedirected()
    return answer!
  }

  private cancelDelayAndUserRequests(): void {
    this.wake?.()
    for (const requestId of [...this.openRequests.keys()]) this.submitUserAnswer(requestId, null)
  }

  private throwIfStoppedOrRedirected(): void {
    if (this.isStopped) throw new TurnStoppedError()
    const prompt = this.steeringPrompt
    if (!prompt) return
    this.steeringPrompt = null
    throw new TurnRedirectedError(prompt)
  }

  private recordAssistantMessage(text: string, isStreaming: boolean): void {
    const { messageId, createdAt } = this.streamingMessage!
    this.context.threadStore.record({
      type: 'thread.message-sent',
      payload: {
        messageId,
        role: 'assistant',
        text,
        attachments: [],
        turnId: this.id,
        streaming: isStreaming,
        createdAt,
        updatedAt: this.context.workspace.currentTimestamp(),
      },
    })
  }
}
