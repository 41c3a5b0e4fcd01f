// One turn of an agent. Scripts call its methods to reply and to use tools; the user can steer, answer or stop it.
import { randomUUID } from 'node:crypto'
import type { Clock } from '../clock.ts'
import type { DemoDisk } from '../machine/demoDisk.ts'
import type { DesktopWorkspace, ThreadStore } from '../workspace/desktopWorkspace.ts'
import type { AppMention, AttachmentReference, Thread, ThreadActivity } from '../workspace/workspaceTypes.ts'
import type { ScriptedReply } from './scriptedReply.ts'
import { formatToolCall, type ThreadActivityPayload, type ToolCall } from './toolCall.ts'

/** Delay between two words of a reply, about the pace of a fast agent. */
const WORD_DELAY_MS = 18

export type ApprovalDecision = 'accept' | 'acceptForSession' | 'decline'
export type AnswersByQuestionId = Record<string, string | string[] | null>

export interface AgentPrompt {
  /** Id of the user's message, if the prompt is one. */
  messageId?: string
  text: string
  attachments: AttachmentReference[]
  /** Apps that the agent should use. */
  mentions?: AppMention[]
  /** The script that the agent runs. By default, the script is chosen by the words of `text`. */
  script?: ScriptedReply
  /** Replaces the thread's settings for this turn only. */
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

/** Requests that "Approve for me" accepts without asking the user. Commands and tools can do harm outside the project. */
const ROUTINE_REQUEST_KINDS: readonly string[] = ['file-change', 'file-read']

/** Thrown in the running script when the turn is stopped. */
export class TurnStoppedError extends Error {}

/** Thrown in the running script when a message steers the turn. The script that matches the new message takes over. */
export class SupersededByPromptError extends Error {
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

export interface AgentTurnDependencies {
  threadStore: ThreadStore
  workspace: DesktopWorkspace
  disk: DemoDisk
  clock: Clock
  /** Kinds of requests that the user approved for the rest of the conversation. */
  approvedKinds: Set<string>
  /** Returns the content of an attachment. */
  readAttachment(id: string): Buffer
  /** Starts a worker: a new thread whose agent begins with this prompt. */
  startWorkerAgent(title: string, prompt: string): Thread
}

export class AgentTurn {
  readonly id = randomUUID()
  readonly dependencies: AgentTurnDependencies
  prompt: AgentPrompt
  /** Set if the message may not have reached the agent ("uncertain") or didn't reach it ("dead"). */
  deliveryProblem: 'uncertain' | 'dead' | null = null
  /** Whether the turn was told to stop. It may still need a while to end. */
  isStopped = false
  private isSkippingWaits = false
  private wake: (() => void) | null = null
  private steeringPrompt: AgentPrompt | null = null
  private readonly openRequests = new Map<string, (reply: unknown) => void>()
  private readonly stopTaskCallbacks = new Map<string, () => void>()
  private streamingMessage: { messageId: string; text: string; createdAt: string } | null = null

  constructor(dependencies: AgentTurnDependencies, prompt: AgentPrompt) {
    this.dependencies = dependencies
    this.prompt = prompt
  }

  get thread() {
    return this.dependencies.threadStore.current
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
      this.thread.worktreePath ??
      this.dependencies.workspace.findProject(this.thread.projectId)!.workspaceRoot
    )
  }

  // ── Called by scripts ────────────────────────────────────────────────────────────────────────────────

  /**
   * Waits, but throws immediately if the user stops or steers the turn. Scripts wait only through this method, so that
   * they can always be interrupted.
   */
  async wait(ms: number): Promise<void> {
    this.throwIfStoppedOrSuperseded()
    if (this.isSkippingWaits) return
    await new Promise<void>(resolve => {
      const stop = this.dependencies.clock.after(ms, resolve)
      this.wake = () => {
        stop()
        resolve()
      }
    })
    this.wake = null
    this.throwIfStoppedOrSuperseded()
  }

  /** Streams a message word by word. `delayFactor` multiplies the delay between two words. */
  async streamMessage(text: string, delayFactor = 1): Promise<void> {
    const createdAt = this.dependencies.workspace.currentIsoTime()
    this.streamingMessage = { messageId: randomUUID(), text: '', createdAt }
    for (const piece of text.match(/\s*\S+\s?/g) ?? []) {
      this.streamingMessage.text += piece
      this.recordAssistantMessage(piece, true)
      await this.wait(WORD_DELAY_MS * delayFactor)
    }
    this.endStreamedMessage()
  }

  /** Ends the message that is being streamed, with the text so far. */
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
      createdAt: this.dependencies.workspace.currentIsoTime(),
    }
    this.dependencies.threadStore.record({ type: 'thread.activity-appended', payload: { activity } })
    return activity
  }

  /** Reports a tool call in the format of the turn's agent. Only edits are real: they change the file. */
  async simulateToolCall(toolCall: ToolCall, simulatedDurationMs = 400): Promise<void> {
    const { provider } = this.modelSelection
    const report = formatToolCall(provider, randomUUID(), this.cwd, toolCall)
    this.addThreadActivity('tool.started', report.summary, report.started)
    await this.wait(simulatedDurationMs)
    if (toolCall.do === 'edit') this.dependencies.disk.write(`${this.cwd}/${toolCall.path}`, toolCall.after)
    this.addThreadActivity('tool.completed', report.summary, report.completed)
  }

  /**
   * Edits a file. `editText` gets the current text ("" for a new file) and returns the new text. Does nothing if both are
   * equal.
   */
  async editFile(
    path: string,
    editText: (text: string) => string,
    simulatedDurationMs?: number,
  ): Promise<void> {
    const file = `${this.cwd}/${path}`
    const before = this.dependencies.disk.isFile(file) ? this.dependencies.disk.readText(file) : ''
    const after = editText(before)
    if (after !== before)
      await this.simulateToolCall({ do: 'edit', path, before, after }, simulatedDurationMs)
  }

  /** Records one line of the agent's reasoning, like the updates that real agents send while they work. */
  addReasoning(thought: string): void {
    this.addThreadActivity('task.progress', 'Reasoning update', { detail: thought })
  }

  /**
   * Simulates a background task, and waits until it ends. Resolves to "stopped" if the user stops the task before
   * `simulatedDurationMs` have passed.
   */
  async runBackgroundTask(
    description: string,
    simulatedDurationMs: number,
  ): Promise<'completed' | 'stopped'> {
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
    try {
      await this.wait(simulatedDurationMs)
    } catch (error) {
      status = 'stopped'
      throw error
    } finally {
      this.stopTaskCallbacks.delete(taskId)
      this.addThreadActivity('task.completed', description, { taskId, status, description })
    }
    return status
  }

  updateTodoList(tasks: AgentTodoItem[]): void {
    this.addThreadActivity('turn.tasks.updated', 'Tasks updated', { tasks })
  }

  async requestApproval(request: ApprovalRequest): Promise<ApprovalDecision> {
    const { requestKind } = request
    const isAllowedByMode =
      this.runtimeMode === 'full-access' ||
      (this.runtimeMode === 'auto' && ROUTINE_REQUEST_KINDS.includes(requestKind))
    if (isAllowedByMode || this.dependencies.approvedKinds.has(requestKind)) return 'accept'
    const decision = await this.askUser<ApprovalDecision>('approval', 'Approval requested', {
      ...request,
    })
    if (decision === 'acceptForSession') this.dependencies.approvedKinds.add(requestKind)
    return decision
  }

  askQuestions(questions: QuestionForUser[]): Promise<AnswersByQuestionId> {
    const numbered = questions.map((question, index) => ({ id: `question-${index + 1}`, ...question }))
    return this.askUser<AnswersByQuestionId>('user-input', 'Question asked', { questions: numbered })
  }

  // ── Called by the agent runner ───────────────────────────────────────────────────────────────────────

  /**
   * Passes the user's answer to the script. Returns false if the script isn't waiting for an answer to this request.
   */
  submitUserAnswer(requestId: string, answer: unknown): boolean {
    const settle = this.openRequests.get(requestId)
    this.openRequests.delete(requestId)
    settle?.(answer)
    return settle !== undefined
  }

  stopBackgroundTask(taskId: string): void {
    this.stopTaskCallbacks.get(taskId)?.()
  }

  /** Skips all delays of the running script, until the agent needs an answer from the user. */
  skipScriptDelaysUntilQuestion(): void {
    this.isSkippingWaits = true
    this.wake?.()
  }

  steerWithPrompt(prompt: AgentPrompt): void {
    this.steeringPrompt = prompt
    this.cancelPendingQuestionsAndDelays()
  }

  stop(): void {
    this.isStopped = true
    this.cancelPendingQuestionsAndDelays()
  }

  // ─────────────────────────────────────────────────────────────────────────────────────────────────────

  private async askUser<Answer>(
    kind: 'approval' | 'user-input',
    summary: string,
    fields: ThreadActivityPayload,
  ): Promise<Answer> {
    this.throwIfStoppedOrSuperseded()
    this.isSkippingWaits = false
    const requestId = randomUUID()
    const answerPromise = new Promise<Answer | null>(resolve => {
      // The command handler has already validated the answer, so the cast is safe.
      this.openRequests.set(requestId, answer => resolve(answer as Answer | null))
    })
    this.addThreadActivity(`${kind}.requested`, summary, {
      requestId,
      lifecycleGeneration: this.id,
      ...fields,
    })
    const answer = await answerPromise
    const outcome = answer === null ? { cancelled: true } : { answer }
    this.addThreadActivity(`${kind}.resolved`, summary.replace(/\w+$/, 'answered'), { requestId, ...outcome })
    this.throwIfStoppedOrSuperseded()
    return answer!
  }

  private cancelPendingQuestionsAndDelays(): void {
    this.wake?.()
    for (const requestId of [...this.openRequests.keys()]) this.submitUserAnswer(requestId, null)
  }

  private throwIfStoppedOrSuperseded(): void {
    if (this.isStopped) throw new TurnStoppedError()
    const prompt = this.steeringPrompt
    if (!prompt) return
    this.steeringPrompt = null
    throw new SupersededByPromptError(prompt)
  }

  private recordAssistantMessage(text: string, isStreaming: boolean): void {
    const { messageId, createdAt } = this.streamingMessage!
    this.dependencies.threadStore.record({
      type: 'thread.message-sent',
      payload: {
        messageId,
        role: 'assistant',
        text,
        attachments: [],
        turnId: this.id,
        streaming: isStreaming,
        createdAt,
        updatedAt: this.dependencies.workspace.currentIsoTime(),
      },
    })
  }
}
