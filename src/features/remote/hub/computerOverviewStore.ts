// Facts that only the computer knows: whether its screen can be shown, what was done on it recently, and what Tarn
// suggests. The phone stores the last known facts, so they are available immediately and survive a failed request.
import type { Stop } from '@/tarn/clock'
import { ListenerSet } from '@/tarn/listeners'
import type { RunCommand } from '@/tarn/methods/command'
import {
  type ComputerHistoryEntry,
  type ComputerHistorySuggestion,
  type ComputerStatus,
  computerHistoryResponseShape,
  computerHistorySuggestionsResponseShape,
  computerStatusShape,
  isComputerControlReady,
} from '@/tarn/methods/remoteControlShapes'
import { oneOf, optional, or, record, type ShapeValidator } from '@/tarn/shapes/shapes'
import { structuralEqual } from '@/tarn/structuralEqual'

/** "idle": not requested yet. "disabled": the computer doesn't record its history. */
type HistoryState = 'idle' | 'ready' | 'disabled' | 'error'

interface ComputerOverview {
  status: ComputerStatus | null
  history: readonly ComputerHistoryEntry[]
  historyState: HistoryState
  suggestions: readonly ComputerHistorySuggestion[]
  /** True once the status is known, either from the computer or from the phone's storage. */
  loaded: boolean
}

interface OverviewStorage {
  read<Value>(name: string, shape: ShapeValidator<Value>): Value | null
  write(name: string, value: unknown): void
}

const MAX_HISTORY_ENTRIES = 10
const STORAGE_NAME = 'computer'
const EMPTY_OVERVIEW: ComputerOverview = {
  status: null,
  history: [],
  historyState: 'idle',
  suggestions: [],
  loaded: false,
}

const storedOverviewShape = record({
  status: optional(computerStatusShape),
  history: or(computerHistoryResponseShape, { entries: [] }),
  historyState: or<HistoryState>(oneOf('ready', 'disabled', 'error'), 'idle'),
  suggestions: or(computerHistorySuggestionsResponseShape, { suggestions: [] }),
})

export class ComputerOverviewStore {
  private state: ComputerOverview
  private readonly listeners = new ListenerSet()
  private readonly command: RunCommand
  private readonly storage: OverviewStorage
  private loadCount = 0

  constructor(command: RunCommand, storage: OverviewStorage) {
    this.command = command
    this.storage = storage
    const stored = storage.read(STORAGE_NAME, storedOverviewShape)
    this.state = stored?.status
      ? {
          status: stored.status,
          history: stored.history.entries,
          historyState: stored.historyState,
          suggestions: stored.suggestions.suggestions,
          loaded: true,
        }
      : EMPTY_OVERVIEW
  }

  readonly snapshot = (): ComputerOverview => this.state
  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  /** Resolves to false if the computer didn't return its status, so that the caller can try again. Never rejects. */
  async tryLoad(): Promise<boolean> {
    const loadNumber = ++this.loadCount
    const [status, history, suggestions] = await Promise.allSettled([
      this.command('computer.getStatus', {}),
      this.command('computerHistory.listHistory', { limit: MAX_HISTORY_ENTRIES }),
      this.command('computerHistory.listSuggestions', {}),
    ])
    const hasStatus = status.status === 'fulfilled'
    if (loadNumber !== this.loadCount) return hasStatus
    const before = this.state
    const [isHistoryDisabled, areSuggestionsDisabled] = [history, suggestions].map(
      result => result.status === 'rejected' && isHistoryDisabledError(result.reason),
    )
    this.setState({
      status: hasStatus ? status.value : before.status,
      history:
        history.status === 'fulfilled' ? history.value.entries : isHistoryDisabled ? [] : before.history,
      historyState:
        history.status === 'fulfilled'
          ? 'ready'
          : isHistoryDisabled
            ? 'disabled'
            : historyStateAfterError(before),
      suggestions:
        suggestions.status === 'fulfilled'
          ? suggestions.value.suggestions
          : areSuggestionsDisabled
            ? []
            : before.suggestions,
      loaded: before.loaded || hasStatus,
    })
    if (hasStatus) this.saveState()
    return hasStatus
  }

  /** True if screen control isn't ready, but could be enabled on the computer at any time. */
  get canEnableScreenControl(): boolean {
    const { status } = this.state
    return !isComputerControlReady(status) && status?.availability.kind !== 'unsupported-platform'
  }

  /** Requests only the computer's status. Never rejects. */
  async refreshStatus(): Promise<void> {
    const { loadCount } = this
    const status = await this.command('computer.getStatus', {}).catch(() => null)
    if (!status || loadCount !== this.loadCount) return
    this.setState({ ...this.state, status })
    this.saveState()
  }

  /** Unchanged parts stay the same objects, so that React doesn't render them again. */
  private setState(next: ComputerOverview): void {
    const reuseIfEqual = <Part>(previous: Part, current: Part) =>
      structuralEqual(previous, current) ? previous : current
    const { status, history, suggestions } = this.state
    const merged = {
      ...next,
      status: reuseIfEqual(status, next.status),
      history: reuseIfEqual(history, next.history),
      suggestions: reuseIfEqual(suggestions, next.suggestions),
    }
    if (structuralEqual(merged, this.state)) return
    this.state = merged
    this.listeners.notify()
  }

  private saveState(): void {
    const { status, history, historyState, suggestions } = this.state
    this.storage.write(STORAGE_NAME, {
      status,
      history: { entries: history },
      historyState,
      suggestions: { suggestions },
    })
  }
}

const historyStateAfterError = ({ history, historyState }: ComputerOverview): HistoryState =>
  history.length > 0 ? historyState : 'error'

/**
 * Whether a request failed because the computer doesn't record its history. The computer sends no error code for this,
 * so check the message.
 */
export function isHistoryDisabledError(failure: unknown): boolean {
  const message = failure instanceof Error ? failure.message : String(failure ?? '')
  return /disabled|off|not enabled|unsupported/i.test(message)
}
