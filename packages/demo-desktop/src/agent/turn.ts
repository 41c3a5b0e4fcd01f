// One turn of an agent: what a script can say and do in it, and how the person at the phone changes its course.
import { randomUUID } from 'node:crypto'
import type { Clock } from '../clock.ts'
import type { Disk } from '../machine/disk.ts'
import type { AppMention, AttachmentRef, Thread, ThreadActivity } from '../workspace/records.ts'
import type { KeptThread, Workspace } from '../workspace/workspace.ts'
import type { Script } from './script.ts'
import { type Payload, reportOf, type Work } from './work.ts'

/** A word of text every 18 ms: about the pace of a fast agent. */
const WORD_MS = 18

export type Decision = 'accept' | 'acceptForSession' | 'decline'
export type Answers = Record<string, string | string[] | null>

export interface Prompt {
  text: string
  attachments: AttachmentRef[]
  /** What the agent shall work with. */
  mentions?: AppMention[]
  /** What the agent does; found by the text when left out. */
  script?: Script
  /** For this turn alone, in place of what its thread runs with. */
  runsWith?: Partial<Pick<Thread, 'modelSelection' | 'runtimeMode'>>
}

export interface Question {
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

export interface Task {
  task: string
  status: 'pending' | 'inProgress' | 'completed'
}

/** The turn was interrupted. */
export class Interrupted extends Error {}

/** A message steered the running turn: the script ends and the one that the message asks for goes on. */
export class Steered extends Error {
  readonly prompt: Prompt

  constructor(prompt: Prompt) {
    super('steered')
    this.prompt = prompt
  }
}

export class TurnFailed extends Error {
  readonly info: Payload

  constructor(message: string, info: Payload = {}) {
    super(message)
    this.info = info
  }
}

export interface TurnPlace {
  kept: KeptThread
  workspace: Workspace
  disk: Disk
  clock: Clock
  /** What the user allowed for the rest of the conversation. */
  allowed: Set<string>
  /** What a message brought along. */
  attached(id: string): Buffer
  /** Opens another thread whose agent starts with this prompt; resolves to its id. */
  delegate(title: string, prompt: string): Thread
}

export class Turn {
  readonly id = randomUUID()
  readonly place: TurnPlace
  prompt: Prompt
  /** Set while it is doubtful whether the message reached the agent at all. */
  delivery: 'uncertain' | 'dead' | null = null
  private over = false
  private rushing = false
  private wake: (() => void) | null = null
  private steering: Prompt | null = null
  private readonly waiting = new Map<string, (reply: unknown) => void>()
  private readonly tasks = new Map<string, () => void>()
  private speaking: { messageId: string; text: string; createdAt: string } | null = null

  constructor(place: TurnPlace, prompt: Prompt) {
    this.place = place
    this.prompt = prompt
  }

  get thread() {
    return this.place.kept.now
  }

  get modelSelection() {
    return this.prompt.runsWith?.modelSelection ?? this.thread.modelSelection
  }

  get runtimeMode() {
    return this.prompt.runsWith?.runtimeMode ?? this.thread.runtimeMode
  }

  /** The folder the agent works in. */
  get cwd(): string {
    return this.thread.worktreePath ?? this.place.workspace.project(this.thread.projectId)!.workspaceRoot
  }

  // ── What scripts do ──────────────────────────────────────────────────────────────────────────────────

  /** Every other step passes through here, so an interruption or a steering message is noticed at once. */
  async wait(ms: number): Promise<void> {
    this.check()
    if (this.rushing) return
    await new Promise<void>(resolve => {
      const stop = this.place.clock.after(ms, resolve)
      this.wake = () => {
        stop()
        resolve()
      }
    })
    this.wake = null
    this.check()
  }

  /** Streams a message word by word; `pace` stretches the time between two words. */
  async say(text: string, pace = 1): Promise<void> {
    const createdAt = this.place.workspace.at()
    this.speaking = { messageId: randomUUID(), text: '', createdAt }
    for (const piece of text.match(/\s*\S+\s?/g) ?? []) {
      this.speaking.text += piece
      this.message(piece, true)
      await this.wait(WORD_MS * pace)
    }
    this.fallSilent()
  }

  /** Ends the message that is being streamed with what was said so far. */
  fallSilent(): void {
    if (!this.speaking) return
    this.message(this.speaking.text, false)
    this.speaking = null
  }

  activity(kind: string, summary: string, payload: Payload = {}): ThreadActivity {
    const activity: ThreadActivity = {
      id: randomUUID(),
      kind,
      tone: kind.startsWith('tool.') ? 'tool' : /error|failed/.test(kind) ? 'error' : 'info',
      summary,
      payload,
      turnId: this.id,
      createdAt: this.place.workspace.at(),
    }
    this.place.kept.record({ type: 'thread.activity-appended', payload: { activity } })
    return activity
  }

  /** Does a piece of work as this thread's agent reports it; files that it edits really change. */
  async work(work: Work, ms = 400): Promise<void> {
    const { provider } = this.thread.modelSelection
    const report = reportOf(provider, randomUUID(), this.cwd, work)
    this.activity('tool.started', report.summary, report.started)
    await this.wait(ms)
    if (work.do === 'edit') this.place.disk.write(`${this.cwd}/${work.path}`, work.after)
    this.activity('tool.completed', report.summary, report.completed)
  }

  /** Changes a file; the text it is given is what the file holds now, or nothing. */
  async edit(path: string, change: (text: string) => string, ms?: number): Promise<void> {
    const file = `${this.cwd}/${path}`
    const before = this.place.disk.isFile(file) ? this.place.disk.text(file) : ''
    await this.work({ do: 'edit', path, before, after: change(before) }, ms)
  }

  /** A line of reasoning, as agents write it while they work. */
  think(thought: string): void {
    this.activity('task.progress', 'Reasoning update', { detail: thought })
  }

  /** Something that runs beside the agent's words; resolves to how it ended. */
  async task(description: string, ms: number): Promise<'completed' | 'stopped'> {
    const taskId = randomUUID()
    this.activity('task.started', description, { taskId, description, taskType: 'shell' })
    this.activity('runtime.warning', 'Background tasks changed', {
      nativeEventType: 'background_tasks_changed',
      message: 'Background tasks changed',
      data: { tasks: [{ task_id: taskId, task_type: 'shell', description }] },
    })
    let status: 'completed' | 'stopped' = 'completed'
    this.tasks.set(taskId, () => {
      status = 'stopped'
      this.wake?.()
    })
    await this.wait(ms)
    this.tasks.delete(taskId)
    this.activity('task.completed', description, { taskId, status, description })
    return status
  }

  plan(tasks: Task[]): void {
    this.activity('turn.tasks.updated', 'Tasks updated', { tasks })
  }

  async approve(request: ApprovalRequest): Promise<Decision> {
    if (this.runtimeMode === 'full-access' || this.place.allowed.has(request.requestKind)) return 'accept'
    const decision = await this.ask<Decision>('approval', 'Approval requested', { ...request })
    if (decision === 'acceptForSession') this.place.allowed.add(request.requestKind)
    return decision
  }

  question(questions: Question[]): Promise<Answers> {
    const numbered = questions.map((question, index) => ({ id: `question-${index + 1}`, ...question }))
    return this.ask<Answers>('user-input', 'Question asked', { questions: numbered })
  }

  // ── What the person at the phone does ────────────────────────────────────────────────────────────────

  /** Whether this turn was waiting for that request. */
  answer(requestId: string, reply: unknown): boolean {
    const settle = this.waiting.get(requestId)
    this.waiting.delete(requestId)
    settle?.(reply)
    return settle !== undefined
  }

  stopTask(taskId: string): void {
    this.tasks.get(taskId)?.()
  }

  /** Takes no time until the agent needs the person. */
  rush(): void {
    this.rushing = true
    this.wake?.()
  }

  steer(prompt: Prompt): void {
    this.steering = prompt
    this.goOn()
  }

  stop(): void {
    this.over = true
    this.goOn()
  }

  // ─────────────────────────────────────────────────────────────────────────────────────────────────────

  private async ask<Reply>(
    what: 'approval' | 'user-input',
    summary: string,
    fields: Payload,
  ): Promise<Reply> {
    this.check()
    this.rushing = false
    const requestId = randomUUID()
    const reply = new Promise<Reply | null>(resolve => {
      // The answer comes from the thread's own command, which has read it.
      this.waiting.set(requestId, answer => resolve(answer as Reply | null))
    })
    this.activity(`${what}.requested`, summary, { requestId, lifecycleGeneration: this.id, ...fields })
    const answer = await reply
    const outcome = answer === null ? { cancelled: true } : { answer }
    this.activity(`${what}.resolved`, summary.replace(/\w+$/, 'answered'), { requestId, ...outcome })
    this.check()
    return answer!
  }

  private goOn(): void {
    this.wake?.()
    for (const requestId of [...this.waiting.keys()]) this.answer(requestId, null)
  }

  private check(): void {
    if (this.over) throw new Interrupted()
    const prompt = this.steering
    if (!prompt) return
    this.steering = null
    throw new Steered(prompt)
  }

  private message(text: string, streaming: boolean): void {
    const { messageId, createdAt } = this.speaking!
    this.place.kept.record({
      type: 'thread.message-sent',
      payload: {
        messageId,
        role: 'assistant',
        text,
        attachments: [],
        turnId: this.id,
        streaming,
        createdAt,
        updatedAt: this.place.workspace.at(),
      },
    })
  }
}
