// What was picked for a chat while the app runs, and what of it the computer has accepted. A refused pick goes
// back to the last accepted state.
import type { RuntimeMode } from '@/tarn/agentProviders'
import { createListeners } from '@/ui/listeners'
import type { NamedPick } from './defaultModels'

export interface SessionChoice {
  model: NamedPick | null
  access: RuntimeMode | null
  /** The provider account chosen for each harness. */
  accounts: ReadonlyMap<string, string>
}

const EMPTY: SessionChoice = { model: null, access: null, accounts: new Map() }

/** What the computer says of the same things; undefined where it says nothing. */
export interface ComputerWord {
  model?: string
  access?: string
}

interface Entry {
  shown: SessionChoice
  accepted: SessionChoice
  /** The computer's word from before each pick. */
  from?: ComputerWord
  /** The newest pick of each field. Two may be the same in all they say. */
  newest?: Partial<Record<keyof SessionChoice, object>>
}

const NOWHERE = '\u0000'

/** Chats without a project or a computer share one marker, whoever asks. */
export function choiceKey(fingerprint?: string, projectId?: string, chatId?: string | null): string {
  return [fingerprint ?? NOWHERE, projectId ?? NOWHERE, chatId ?? ''].join('\n')
}

export class ChoiceStore {
  private readonly entries = new Map<string, Entry>()
  private readonly inFlight = new Map<string, Promise<void>>()
  private readonly listeners = createListeners()

  readonly subscribe = this.listeners.subscribe

  read(key: string): SessionChoice {
    return this.entries.get(key)?.shown ?? EMPTY
  }

  /**
   * What to show of a chat that the computer knows. A pick gives way as soon as the computer says something else than
   * before it: the pick itself, or what somebody chose there later.
   */
  readOver(key: string, chatId: string, word: ComputerWord): SessionChoice {
    const entry = this.entries.get(key)
    if (!entry?.from || this.inFlight.has(chatId)) return this.read(key)
    const { shown, from } = entry
    const hasNewModel = shown.model !== null && from.model !== word.model
    const hasNewAccess = shown.access !== null && from.access !== word.access
    if (!hasNewModel && !hasNewAccess) return shown
    const left = { ...shown, ...(hasNewModel && { model: null }), ...(hasNewAccess && { access: null }) }
    this.entries.set(key, { ...entry, shown: left, accepted: left })
    return left
  }

  /** A choice that no computer has to accept. */
  keep(key: string, change: Partial<SessionChoice>): void {
    const shown = { ...this.read(key), ...change }
    this.entries.set(key, { shown, accepted: shown })
    this.listeners.notify()
  }

  /** Shows a choice at once and takes it back when the computer refuses it, unless a newer one replaced it. */
  async offer(
    key: string,
    chatId: string,
    change: Partial<SessionChoice>,
    send: () => Promise<void>,
    word: ComputerWord = {},
  ): Promise<void> {
    const before = this.entries.get(key) ?? { shown: EMPTY, accepted: EMPTY }
    const from = {
      ...before.from,
      ...(change.model && { model: word.model }),
      ...(change.access && { access: word.access }),
    }
    const picked = Object.fromEntries(Object.keys(change).map(field => [field, change]))
    const newest = { ...before.newest, ...picked }
    this.entries.set(key, { ...before, shown: { ...before.shown, ...change }, from, newest })
    this.listeners.notify()

    const settled = send().then(
      () => this.settle(key, change, true),
      error => {
        this.settle(key, change, false)
        throw error
      },
    )
    const quiet = settled.catch(() => {})
    this.inFlight.set(chatId, quiet)
    try {
      await settled
    } finally {
      if (this.inFlight.get(chatId) === quiet) this.inFlight.delete(chatId)
      this.listeners.notify()
    }
  }

  private settle(key: string, change: Partial<SessionChoice>, accepted: boolean): void {
    const entry = this.entries.get(key)
    // The chat was left meanwhile.
    if (!entry) return
    if (accepted) {
      this.entries.set(key, { ...entry, accepted: { ...entry.accepted, ...change } })
      return
    }
    const fields = Object.keys(change) as (keyof SessionChoice)[]
    const taken = fields.filter(field => entry.newest?.[field] === change)
    if (taken.length === 0) return
    const back = Object.fromEntries(taken.map(field => [field, entry.accepted[field]]))
    this.entries.set(key, { ...entry, shown: { ...entry.shown, ...back } })
    this.listeners.notify()
  }

  /** Completes once the latest pick for a chat is settled, whichever way. */
  flush(chatId: string): Promise<void> {
    return this.inFlight.get(chatId) ?? Promise.resolve()
  }

  /** The same chat will begin in another place: what was chosen for it holds there. */
  move(from: string, to: string): void {
    const entry = this.entries.get(from)
    if (!entry) return
    this.entries.set(to, entry)
    this.listeners.notify()
  }

  forget(key: string): void {
    this.entries.delete(key)
  }
}

export const choices = new ChoiceStore()
