// Stores the desktop's data as named states, one file each. States change only through events, which are also added to
// a common log.
import { createHash } from 'node:crypto'
import { mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { Clock, Stop } from './clock.ts'

const STATE_SAVE_DELAY_MS = 400
const MIN_LOG_LENGTH = 5000

interface LoggedEvent {
  stateName: string
  sequence: number
  at: string
  event: unknown
}

type Listener<State, Event> = (event: Event, current: State, previous: State, sequence: number) => void

export interface PersistentStateStore<State, ChangeEvent> {
  readonly current: State
  /** Number of the latest event that the current state includes. */
  readonly sequence: number
  record(event: ChangeEvent): State
  subscribe(listener: Listener<State, ChangeEvent>): Stop
}

interface StoredState {
  name: string
  sequence: number
  state: unknown
}

export class DesktopStateStorage {
  readonly log: LoggedEvent[] = []
  /** Number of changes since the desktop was opened. */
  changeCount = 0
  private readonly folder: string
  private readonly clock: Clock
  private readonly stored = new Map<string, StoredState>()
  private readonly unsavedStates = new Map<string, () => StoredState>()
  /**
   * Names of deleted states, which must not be saved again. An agent that is being stopped may still change a thread
   * that was deleted.
   */
  private readonly deletedNames = new Set<string>()
  private isClosed = false
  private saveTimer: ReturnType<typeof setTimeout> | null = null

  constructor(folder: string, clock: Clock) {
    this.folder = path.join(folder, 'state')
    this.clock = clock
    mkdirSync(this.folder, { recursive: true })
    for (const file of readdirSync(this.folder)) {
      if (!file.endsWith('.json')) continue
      const stored: StoredState = JSON.parse(readFileSync(path.join(this.folder, file), 'utf8'))
      this.stored.set(stored.name, stored)
    }
  }

  /** Names of stored states that haven't been opened in this run. */
  unopenedStoreNames(prefix: string): string[] {
    return [...this.stored.keys()].filter(name => name.startsWith(prefix))
  }

  openStore<State, Event>(
    name: string,
    createInitial: () => State,
    apply: (state: State, event: Event) => State,
  ): PersistentStateStore<State, Event> {
    const stored = this.stored.get(name)
    this.stored.delete(name)
    this.deletedNames.delete(name)
    // Stored states aren't validated. So if you change the shape of a state, give the state a new name.
    let current = stored ? (stored.state as State) : createInitial()
    let sequence = stored?.sequence ?? 0
    const listeners = new Set<Listener<State, Event>>()
    const markUnsaved = () => this.scheduleSave(name, () => ({ name, sequence, state: current }))
    if (!stored) markUnsaved()
    return {
      get current() {
        return current
      },
      get sequence() {
        return sequence
      },
      record: event => {
        const previous = current
        current = apply(previous, event)
        sequence++
        this.changeCount++
        const at = new Date(this.clock.now()).toISOString()
        this.log.push({ stateName: name, sequence, at, event })
        if (this.log.length > MIN_LOG_LENGTH * 2) this.log.splice(0, MIN_LOG_LENGTH)
        markUnsaved()
        for (const listener of [...listeners]) listener(event, current, previous, sequence)
        return current
      },
      subscribe(listener) {
        listeners.add(listener)
        return () => {
          listeners.delete(listener)
        }
      },
    }
  }

  /** Opens a state without separate events: recording a value replaces the state. */
  openValueStore<State>(name: string, createInitial: () => State): PersistentStateStore<State, State> {
    return this.openStore<State, State>(name, createInitial, (_, next) => next)
  }

  deleteStore(name: string): void {
    this.deletedNames.add(name)
    this.unsavedStates.delete(name)
    this.stored.delete(name)
    rmSync(this.stateFilePath(name), { force: true })
  }

  saveChangedStores(): void {
    if (this.saveTimer) clearTimeout(this.saveTimer)
    this.saveTimer = null
    for (const [name, getState] of this.unsavedStates) {
      const file = this.stateFilePath(name)
      // Replace the complete file, so that a crash never leaves a half-written one.
      writeFileSync(`${file}.new`, JSON.stringify(getState()))
      renameSync(`${file}.new`, file)
    }
    this.unsavedStates.clear()
  }

  /** Saves for the last time. Later changes in this run are not written to the disk. */
  close(): void {
    this.saveChangedStores()
    this.isClosed = true
  }

  private scheduleSave(name: string, getState: () => StoredState): void {
    if (this.isClosed || this.deletedNames.has(name)) return
    this.unsavedStates.set(name, getState)
    this.saveTimer ??= setTimeout(() => {
      try {
        this.saveChangedStores()
      } catch (error) {
        // A full disk must not stop the desktop. The next change tries to save again.
        console.error(error)
      }
    }, STATE_SAVE_DELAY_MS)
  }

  /**
   * State names contain ids that phones choose, so they may be unsafe as paths. Replaces special characters, and adds a
   * hash to keep file names unique.
   */
  private stateFilePath(name: string): string {
    const readableName = name.replace(/[^a-z0-9-]+/gi, '-').slice(0, 60)
    const hash = createHash('sha256').update(name).digest('hex').slice(0, 12)
    return path.join(this.folder, `${readableName}.${hash}.json`)
  }
}
