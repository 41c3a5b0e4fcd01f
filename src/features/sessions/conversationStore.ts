// What the phone knows of each conversation, in one record that is replaced when something in it changed. Screens
// get two views of it, which stay the same objects as long as nothing in them changed.
import { extractVisiblePromptContent, type VisiblePromptContent } from '@/tarn/adapter/answerQuestion'
import type { OlderTurnsPage, TextOnlyMessage } from '@/tarn/adapter/conversations'
import type { Stop } from '@/tarn/clock'
import type { QuestionPrompt, Turn, UsageLimit } from '@/tarn/conversation/types'
import { Listeners } from '@/tarn/listeners'
import { sameList } from '@/tarn/sameItems'
import { structuralEqual } from '@/tarn/structuralEqual'
import { type PendingEntry, stillPending } from './pendingTurn'
import type { ConversationStatus, ConversationTurns, DisplayedQuestion } from './useWorkspace'

export interface ConversationState {
  /** Null when nothing is known, not even from an earlier day. */
  readonly turns: readonly Turn[] | null
  readonly messages: TextOnlyMessage[]
  /** What was just sent, oldest first. */
  readonly pending: readonly PendingEntry[]
  /** Pages before `turns`. */
  readonly history: OlderTurnsPage | null
  /** There are turns before `turns`. */
  readonly windowOlder: boolean
  /** The computer has told how it stands. */
  readonly known: boolean
  readonly busy: boolean
  readonly error: string | null
  readonly question: DisplayedQuestion | null
  readonly usageLimit: UsageLimit | null
  readonly archived: boolean
}

const MAX_CHATS_IN_MEMORY = 8

const INITIAL_STATE: ConversationState = {
  turns: null,
  messages: [],
  pending: [],
  history: null,
  windowOlder: false,
  known: false,
  busy: false,
  error: null,
  question: null,
  usageLimit: null,
  archived: false,
}

interface ConversationSnapshots {
  state: ConversationState
  status: ConversationStatus
  turns: ConversationTurns
}

/** A question that was asked: under one request, another text is another question. */
interface AskedQuestion {
  requestId: string
  wording: VisiblePromptContent
  displayId: number
  isAnswered: boolean
}

export class ConversationStore {
  private readonly states = new Map<string, ConversationState>()
  private readonly views = new Map<string, ConversationSnapshots>()
  private readonly askedQuestions = new Map<string, AskedQuestion>()
  private lastDisplayId = 0
  private readonly listeners = new Listeners()
  private readonly readCachedTurns: (conversationId: string) => readonly Turn[] | null
  private readonly loadOlder: (conversationId: string) => Promise<void>

  constructor(
    readCachedTurns: (conversationId: string) => readonly Turn[] | null,
    loadOlder: (conversationId: string) => Promise<void>,
  ) {
    this.readCachedTurns = readCachedTurns
    this.loadOlder = loadOlder
  }

  subscribe(listener: () => void): Stop {
    return this.listeners.add(listener)
  }

  getState(id: string): ConversationState {
    return this.states.get(id) ?? INITIAL_STATE
  }

  /** Everything that is told at once redraws at once. */
  updateState(conversationId: string, change: Partial<ConversationState>): void {
    const before = this.getState(conversationId)
    const after = { ...before, ...change }
    if (hasSameFields(before, after)) return
    this.states.set(conversationId, after)
    this.listeners.notify()
  }

  /**
   * The user opens it. Of chats that were opened longest ago only the kept turns remain: each one holds on to all
   * that its agent ever did.
   */
  markOpened(conversationId: string): void {
    const state = this.getState(conversationId)
    this.states.delete(conversationId)
    this.states.set(conversationId, state)
    for (const [other, { pending }] of this.states) {
      if (this.states.size <= MAX_CHATS_IN_MEMORY) return
      if (pending.length > 0) continue
      this.states.delete(other)
      this.views.delete(other)
    }
  }

  // ---- Views

  status(id: string): ConversationStatus {
    return this.getConversationSnapshots(id).status
  }

  turns(id: string): ConversationTurns {
    return this.getConversationSnapshots(id).turns
  }

  private getConversationSnapshots(id: string): ConversationSnapshots {
    const state = this.getState(id)
    const previous = this.views.get(id)
    if (previous?.state === state) return previous
    const { known, busy, error, question, usageLimit, archived, messages, history, windowOlder } = state
    const views: ConversationSnapshots = {
      state,
      status: reuseIfSame(previous?.status, { known, busy, error, question, usageLimit, archived }),
      turns: reuseIfSame(previous?.turns, {
        messages,
        turns: sameList(previous?.turns.turns, this.getDisplayedTurns(id, state)),
        hasOlder: history ? history.older : windowOlder,
        loadOlder: previous?.turns.loadOlder ?? (() => this.loadOlder(id)),
      }),
    }
    this.views.set(id, views)
    return views
  }

  /** Before the computer has told anything, the chat opens with what was kept of it. */
  private getDisplayedTurns(id: string, { turns, history, pending }: ConversationState): readonly Turn[] {
    const base = turns ?? this.readCachedTurns(id) ?? []
    const older = history?.turns.length ? withoutTurns(history.turns, base) : []
    const list = older.length > 0 ? [...older, ...base] : base
    // Older pages don't count: the message would have vanished for everyone who looked back before he wrote.
    const sent = stillPending(pending, base)
    return sent.length > 0 ? [...list, ...sent.map(({ turn }) => turn)] : list
  }

  // ---- Questions

  /** The question as it is shown: an answered one stays away while the computer still reports it. */
  getDisplayedQuestion(conversationId: string, question: QuestionPrompt | null): DisplayedQuestion | null {
    if (!question) {
      this.askedQuestions.delete(conversationId)
      return null
    }
    const { requestId } = question
    const wording = extractVisiblePromptContent(question)
    let asked = this.askedQuestions.get(conversationId)
    if (asked?.requestId !== requestId || !structuralEqual(asked.wording, wording)) {
      asked = { requestId, wording, displayId: ++this.lastDisplayId, isAnswered: false }
      this.askedQuestions.set(conversationId, asked)
    }
    // Where others wait behind it, its card leads on to them.
    if (asked.isAnswered && !question.queue) return null
    const held = this.getState(conversationId).question
    const shown = { ...question, displayId: asked.displayId }
    return structuralEqual(held, shown) ? held : shown
  }

  /** Call the result once the answer has arrived: it hides the question, unless it was asked anew meanwhile. */
  createQuestionAnsweredCallback(conversationId: string, requestId: string): () => void {
    const asked = this.askedQuestions.get(conversationId)
    return () => {
      if (asked?.requestId !== requestId || this.askedQuestions.get(conversationId) !== asked) return
      asked.isAnswered = true
      const { question } = this.getState(conversationId)
      if (question?.requestId === requestId)
        this.updateState(conversationId, { question: this.getDisplayedQuestion(conversationId, question) })
    }
  }
}

function reuseIfSame<View extends object>(previous: View | undefined, fresh: View): View {
  return previous && hasSameFields(previous, fresh) ? previous : fresh
}

function hasSameFields<Fields extends object>(one: Fields, other: Fields): boolean {
  return Object.keys(other).every(field => Reflect.get(one, field) === Reflect.get(other, field))
}

function withoutTurns(turns: readonly Turn[], others: readonly Turn[]): Turn[] {
  const known = new Set(others.map(({ id }) => id))
  return turns.filter(({ id }) => !known.has(id))
}
