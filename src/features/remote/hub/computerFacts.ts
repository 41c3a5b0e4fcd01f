// What only the computer knows of itself: whether its screen can be shown, what was done there lately, and what Tarn
// would make of it. It is there at once from the last time; a question without an answer takes nothing away.
import type { Stop } from '@/tarn/clock'
import { Listeners } from '@/tarn/listeners'
import {
  type ComputerHistoryEntry,
  type ComputerHistorySuggestion,
  type ComputerStatus,
  computerHistory,
  computerStatus,
  computerSuggestions,
  isComputerControlReady,
} from '@/tarn/methods/computerRecords'
import type { Command } from '@/tarn/methods/vocabulary'
import { oneOf, optional, or, record, type Shape } from '@/tarn/shapes/shapes'
import { structuralEqual } from '@/tarn/structuralEqual'

/** "idle": nobody has asked yet. "disabled": the computer keeps no history. */
type HistoryState = 'idle' | 'ready' | 'disabled' | 'error'

interface ComputerFacts {
  status: ComputerStatus | null
  history: readonly ComputerHistoryEntry[]
  historyState: HistoryState
  suggestions: readonly ComputerHistorySuggestion[]
  /** Since the phone was paired, an answer came or the last one was found. */
  loaded: boolean
}

interface FactsMemory {
  read<Value>(name: string, shape: Shape<Value>): Value | null
  keep(name: string, value: unknown): void
}

const ENTRIES = 10
const KEPT_AS = 'computer'
const NOTHING: ComputerFacts = {
  status: null,
  history: [],
  historyState: 'idle',
  suggestions: [],
  loaded: false,
}

const keptFacts = record({
  status: optional(computerStatus),
  history: or(computerHistory, { entries: [] }),
  historyState: or<HistoryState>(oneOf('ready', 'disabled', 'error'), 'idle'),
  suggestions: or(computerSuggestions, { suggestions: [] }),
})

export class ComputerFactsStore {
  private now: ComputerFacts
  private readonly listeners = new Listeners()
  private readonly command: Command
  private readonly memory: FactsMemory
  private loads = 0

  constructor(command: Command, memory: FactsMemory) {
    this.command = command
    this.memory = memory
    const kept = memory.read(KEPT_AS, keptFacts)
    this.now = kept?.status
      ? {
          status: kept.status,
          history: kept.history.entries,
          historyState: kept.historyState,
          suggestions: kept.suggestions.suggestions,
          loaded: true,
        }
      : NOTHING
  }

  readonly snapshot = (): ComputerFacts => this.now
  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  /** Never rejects. False when the computer did not say how its screen is: it is to be asked again. */
  async load(): Promise<boolean> {
    const load = ++this.loads
    const [status, history, suggestions] = await Promise.allSettled([
      this.command('computer.getStatus', {}),
      this.command('computerHistory.listHistory', { limit: ENTRIES }),
      this.command('computerHistory.listSuggestions', {}),
    ])
    const hasAnswered = status.status === 'fulfilled'
    if (load !== this.loads) return hasAnswered
    const before = this.now
    const isOff = history.status === 'rejected' && isHistoryDisabledError(history.reason)
    this.tell({
      status: hasAnswered ? status.value : before.status,
      history: history.status === 'fulfilled' ? history.value.entries : isOff ? [] : before.history,
      historyState: history.status === 'fulfilled' ? 'ready' : isOff ? 'disabled' : keptState(before),
      suggestions: suggestions.status === 'fulfilled' ? suggestions.value.suggestions : before.suggestions,
      loaded: before.loaded || hasAnswered,
    })
    if (hasAnswered) this.keep()
    return hasAnswered
  }

  /** Somebody may be turning on at the computer what its screen lacks. */
  get mayBeAllowed(): boolean {
    const { status } = this.now
    return !isComputerControlReady(status) && status?.availability.kind !== 'unsupported-platform'
  }

  /** Asks how the screen is, and nothing else. Never rejects. */
  async look(): Promise<void> {
    const { loads } = this
    const status = await this.command('computer.getStatus', {}).catch(() => null)
    if (!status || loads !== this.loads) return
    this.tell({ ...this.now, status })
    this.keep()
  }

  /** What says the same as before stays the same object, so that nothing is drawn again. */
  private tell(next: ComputerFacts): void {
    const still = <Part>(was: Part, is: Part) => (structuralEqual(was, is) ? was : is)
    const { status, history, suggestions } = this.now
    const told = {
      ...next,
      status: still(status, next.status),
      history: still(history, next.history),
      suggestions: still(suggestions, next.suggestions),
    }
    if (structuralEqual(told, this.now)) return
    this.now = told
    this.listeners.tell()
  }

  private keep(): void {
    const { status, history, historyState, suggestions } = this.now
    this.memory.keep(KEPT_AS, {
      status,
      history: { entries: history },
      historyState,
      suggestions: { suggestions },
    })
  }
}

const keptState = ({ history, historyState }: ComputerFacts): HistoryState =>
  history.length > 0 ? historyState : 'error'

/** The computer says so in words only. */
export function isHistoryDisabledError(failure: unknown): boolean {
  const message = failure instanceof Error ? failure.message : String(failure ?? '')
  return /disabled|off|not enabled|unsupported/i.test(message)
}
