// What the phone knows of each conversation, in one record that is replaced when something in it changed. Screens
// get two views of it, which stay the same objects as long as nothing in them changed.
import { type Wording, wordingOf } from '@/tarn/adapter/answers'
import type { OlderTurns, PlainMessage } from '@/tarn/adapter/conversations'
import type { Stop } from '@/tarn/clock'
import type { QuestionPrompt, Turn, UsageLimit } from '@/tarn/conversation/types'
import { Listeners } from '@/tarn/listeners'
import { heldList } from '@/tarn/sameItems'
import { structuralEqual } from '@/tarn/structuralEqual'
import { type PendingEntry, stillPending } from './pendingTurn'
import type { ConversationStatus, ConversationTurns, ShownQuestion } from './useWorkspace'

export interface ConversationState {
  /** Null when nothing is known, not even from an earlier day. */
  readonly turns: readonly Turn[] | null
  readonly messages: PlainMessage[]
  /** What was just sent, oldest first. */
  readonly pending: readonly PendingEntry[]
  /** Pages before `turns`. */
  readonly history: OlderTurns | null
  /** There are turns before `turns`. */
  readonly windowOlder: boolean
  /** The computer has told how it stands. */
  readonly known: boolean
  readonly busy: boolean
  readonly error: string | null
  readonly question: ShownQuestion | null
  readonly usageLimit: UsageLimit | null
  readonly archived: boolean
}

const CHATS_IN_MEMORY = 8

const NOTHING_KNOWN: ConversationState = {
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

interface Views {
  of: ConversationState
  status: ConversationStatus
  turns: ConversationTurns
}

/** A question that was asked: under one request, another text is another question. */
interface Asked {
  requestId: string
  wording: Wording
  displayId: number
  answered: boolean
}

export class Conversations {
  private readonly states = new Map<string, ConversationState>()
  private readonly views = new Map<string, Views>()
  private readonly asked = new Map<string, Asked>()
  private questions = 0
  private readonly listeners = new Listeners()
  private readonly cachedTurns: (conversationId: string) => readonly Turn[] | null
  private readonly loadOlder: (conversationId: string) => Promise<void>

  constructor(
    cachedTurns: (conversationId: string) => readonly Turn[] | null,
    loadOlder: (conversationId: string) => Promise<void>,
  ) {
    this.cachedTurns = cachedTurns
    this.loadOlder = loadOlder
  }

  subscribe(listener: () => void): Stop {
    return this.listeners.add(listener)
  }

  get(id: string): ConversationState {
    return this.states.get(id) ?? NOTHING_KNOWN
  }

  /** Everything that is told at once redraws at once. */
  change(id: string, change: Partial<ConversationState>): void {
    const before = this.get(id)
    const after = { ...before, ...change }
    if (sameFields(before, after)) return
    this.states.set(id, after)
    this.listeners.tell()
  }

  /**
   * The user opens it. Of chats that were opened longest ago only the kept turns remain: each one holds on to all
   * that its agent ever did.
   */
  open(id: string): void {
    const state = this.get(id)
    this.states.delete(id)
    this.states.set(id, state)
    for (const [other, { pending }] of this.states) {
      if (this.states.size <= CHATS_IN_MEMORY) return
      if (pending.length > 0) continue
      this.states.delete(other)
      this.views.delete(other)
    }
  }

  // ---- Views

  status(id: string): ConversationStatus {
    return this.viewsOf(id).status
  }

  turns(id: string): ConversationTurns {
    return this.viewsOf(id).turns
  }

  private viewsOf(id: string): Views {
    const of = this.get(id)
    const held = this.views.get(id)
    if (held?.of === of) return held
    const { known, busy, error, question, usageLimit, archived, messages, history, windowOlder } = of
    const views: Views = {
      of,
      status: heldRecord(held?.status, { known, busy, error, question, usageLimit, archived }),
      turns: heldRecord(held?.turns, {
        messages,
        turns: heldList(held?.turns.turns, this.displayed(id, of)),
        hasOlder: history ? history.older : windowOlder,
        loadOlder: held?.turns.loadOlder ?? (() => this.loadOlder(id)),
      }),
    }
    this.views.set(id, views)
    return views
  }

  /** Before the computer has told anything, the chat opens with what was kept of it. */
  private displayed(id: string, { turns, history, pending }: ConversationState): readonly Turn[] {
    const base = turns ?? this.cachedTurns(id) ?? []
    const older = history?.turns.length ? withoutThose(history.turns, base) : []
    const list = older.length > 0 ? [...older, ...base] : base
    // Older pages don't count: the message would have vanished for everyone who looked back before he wrote.
    const sent = stillPending(pending, base)
    return sent.length > 0 ? [...list, ...sent.map(({ turn }) => turn)] : list
  }

  // ---- Questions

  /** The question as it is shown: an answered one stays away while the computer still reports it. */
  questionShown(id: string, question: QuestionPrompt | null): ShownQuestion | null {
    if (!question) {
      this.asked.delete(id)
      return null
    }
    const { requestId } = question
    const wording = wordingOf(question)
    let asked = this.asked.get(id)
    if (asked?.requestId !== requestId || !structuralEqual(asked.wording, wording)) {
      asked = { requestId, wording, displayId: ++this.questions, answered: false }
      this.asked.set(id, asked)
    }
    // Where others wait behind it, its card leads on to them.
    if (asked.answered && !question.queue) return null
    const held = this.get(id).question
    const shown = { ...question, displayId: asked.displayId }
    return structuralEqual(held, shown) ? held : shown
  }

  /** Call the result once the answer has arrived: it hides the question, unless it was asked anew meanwhile. */
  answering(id: string, requestId: string): () => void {
    const asked = this.asked.get(id)
    return () => {
      if (asked?.requestId !== requestId || this.asked.get(id) !== asked) return
      asked.answered = true
      const { question } = this.get(id)
      if (question?.requestId === requestId) this.change(id, { question: this.questionShown(id, question) })
    }
  }
}

function heldRecord<View extends object>(held: View | undefined, fresh: View): View {
  return held && sameFields(held, fresh) ? held : fresh
}

function sameFields<Fields extends object>(one: Fields, other: Fields): boolean {
  return Object.keys(other).every(field => Reflect.get(one, field) === Reflect.get(other, field))
}

function withoutThose(turns: readonly Turn[], others: readonly Turn[]): Turn[] {
  const known = new Set(others.map(({ id }) => id))
  return turns.filter(({ id }) => !known.has(id))
}
