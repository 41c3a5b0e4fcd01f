// What the phone knows of each conversation. Screens read it through `status` and `turns`, which return the same
// objects until their content changes.
import { extractQuestionWording, type QuestionWording } from '@/tarn/adapter/answerQuestion'
import type { OlderTurnsPage, TextOnlyMessage } from '@/tarn/adapter/conversations'
import type { Stop } from '@/tarn/clock'
import type { QuestionPrompt, Turn, UsageLimit } from '@/tarn/conversation/conversationTypes'
import { ListenerSet } from '@/tarn/listeners'
import { sameList } from '@/tarn/reuseUnchangedItems'
import { structuralEqual } from '@/tarn/structuralEqual'
import { type PendingEntry, stillPending } from './pendingMessages'
import type { ConversationStatus, DisplayedQuestion, PaginatedTurns } from './useWorkspace'

export interface ConversationState {
  /** Null until turns were loaded, from the computer or from the cache. */
  readonly turns: readonly Turn[] | null
  readonly messages: TextOnlyMessage[]
  /** Messages that were just sent, oldest first. */
  readonly pending: readonly PendingEntry[]
  /** Older turns that were loaded page by page. Displayed before `turns`. */
  readonly history: OlderTurnsPage | null
  /** True if the conversation has turns before `turns`. */
  readonly windowOlder: boolean
  /** True once the computer has reported the state of the conversation. */
  readonly known: boolean
  readonly busy: boolean
  readonly error: string | null
  readonly question: DisplayedQuestion | null
  readonly usageLimit: UsageLimit | null
  readonly archivedAt: string | null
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
  archivedAt: null,
}

interface ConversationSnapshot {
  state: ConversationState
  status: ConversationStatus
  turns: PaginatedTurns
}

/** The last question that an agent asked. A different text is a new question, even with the same request id. */
interface LatestQuestion {
  requestId: string
  wording: QuestionWording
  displayId: number
  isAnswered: boolean
}

export class ConversationStore {
  private readonly states = new Map<string, ConversationState>()
  private readonly snapshots = new Map<string, ConversationSnapshot>()
  private readonly latestQuestions = new Map<string, LatestQuestion>()
  private lastDisplayId = 0
  private readonly listeners = new ListenerSet()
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

  notifyListeners(): void {
    this.listeners.notify()
  }

  getState(id: string): ConversationState {
    return this.states.get(id) ?? INITIAL_STATE
  }

  /**
   * Changes the state of a conversation. Pass all changes of one event in one call, so that they are rendered together.
   */
  updateState(conversationId: string, change: Partial<ConversationState>): void {
    const before = this.getState(conversationId)
    const after = { ...before, ...change }
    if (hasSameFields(before, after)) return
    this.states.set(conversationId, after)
    this.listeners.notify()
  }

  /**
   * Call when the user opens the conversation. To save memory, this drops the states of the conversations that were
   * opened longest ago. Their cached turns remain.
   */
  markOpened(conversationId: string): void {
    const state = this.getState(conversationId)
    this.states.delete(conversationId)
    this.states.set(conversationId, state)
    for (const [other, { pending }] of this.states) {
      if (this.states.size <= MAX_CHATS_IN_MEMORY) return
      if (pending.length > 0) continue
      this.states.delete(other)
      this.snapshots.delete(other)
    }
  }

  // ---- Snapshots

  status(id: string): ConversationStatus {
    return this.getConversationSnapshot(id).status
  }

  turns(id: string): PaginatedTurns {
    return this.getConversationSnapshot(id).turns
  }

  private getConversationSnapshot(id: string): ConversationSnapshot {
    const state = this.getState(id)
    const previous = this.snapshots.get(id)
    if (previous?.state === state) return previous
    const { known, busy, error, question, usageLimit, archivedAt, messages, history, windowOlder } = state
    const snapshot: ConversationSnapshot = {
      state,
      status: reuseIfSame(previous?.status, { known, busy, error, question, usageLimit, archivedAt }),
      turns: reuseIfSame(previous?.turns, {
        messages,
        turns: sameList(previous?.turns.turns, this.getDisplayedTurns(id, state)),
        hasOlder: history ? history.older : windowOlder,
        loadOlder: previous?.turns.loadOlder ?? (() => this.loadOlder(id)),
      }),
    }
    this.snapshots.set(id, snapshot)
    return snapshot
  }

  /**
   * Returns the turns to display: older pages, then the latest turns or the cached ones, then messages that were just
   * sent.
   */
  private getDisplayedTurns(id: string, { turns, history, pending }: ConversationState): readonly Turn[] {
    const base = turns ?? this.readCachedTurns(id) ?? []
    const older = history?.turns.length ? withoutTurns(history.turns, base) : []
    const list = older.length > 0 ? [...older, ...base] : base
    // Compare only with `base`: older pages can't contain a message that was just sent.
    const pendingEntries = stillPending(pending, base)
    return pendingEntries.length > 0 ? [...list, ...pendingEntries.map(({ turn }) => turn)] : list
  }

  // ---- Questions

  /**
   * Returns the question to display, or null. An answered question stays hidden while the computer still reports it.
   */
  toDisplayedQuestion(conversationId: string, question: QuestionPrompt | null): DisplayedQuestion | null {
    if (!question) {
      this.latestQuestions.delete(conversationId)
      return null
    }
    const { requestId } = question
    const wording = extractQuestionWording(question)
    const previous = this.getState(conversationId).question
    let latest = this.latestQuestions.get(conversationId)
    if (latest?.requestId !== requestId || !structuralEqual(latest.wording, wording)) {
      // A question that has already waited behind another one keeps its card. The user may be typing an answer.
      const hasWaited = previous?.queue?.some(
        each => each.requestId === requestId && structuralEqual(extractQuestionWording(each), wording),
      )
      const displayId = latest && hasWaited ? latest.displayId : ++this.lastDisplayId
      latest = { requestId, wording, displayId, isAnswered: false }
      this.latestQuestions.set(conversationId, latest)
    }
    // Keep the card of an answered question if other questions are waiting, because the card leads to the next one.
    if (latest.isAnswered && !question.queue) return null
    const displayed = { ...question, displayId: latest.displayId }
    return structuralEqual(previous, displayed) ? previous : displayed
  }

  /**
   * Returns a function to call once the computer has the answer. It hides the question, unless a new one was asked
   * meanwhile.
   */
  createQuestionAnsweredCallback(conversationId: string, requestId: string): () => void {
    const latest = this.latestQuestions.get(conversationId)
    return () => {
      if (latest?.requestId !== requestId || this.latestQuestions.get(conversationId) !== latest) return
      latest.isAnswered = true
      const { question } = this.getState(conversationId)
      if (question?.requestId === requestId)
        this.updateState(conversationId, { question: this.toDisplayedQuestion(conversationId, question) })
    }
  }
}

function reuseIfSame<View extends object>(previous: View | undefined, fresh: View): View {
  return previous && hasSameFields(previous, fresh) ? previous : fresh
}

function hasSameFields<Fields extends object>(one: Fields, other: Fields): boolean {
  return Object.keys(other).every(field => Reflect.get(one, field) === Reflect.get(other, field))
}

function withoutTurns(turns: readonly Turn[], turnsToRemove: readonly Turn[]): Turn[] {
  const idsToRemove = new Set(turnsToRemove.map(({ id }) => id))
  return turns.filter(({ id }) => !idsToRemove.has(id))
}
