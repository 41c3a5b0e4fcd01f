// What the desktop knows: named states that change only by recorded events, are kept as files in the
// desktop's own folder, and share one log of everything that happened.
import { createHash } from 'node:crypto'
import { mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { Clock, Stop } from './clock.ts'

const SAVE_AFTER_MS = 400
const LOG_LENGTH = 5000

interface LoggedEvent {
  state: string
  sequence: number
  at: string
  event: unknown
}

type Listener<State, Event> = (event: Event, now: State, before: State, sequence: number) => void

export interface Kept<State, Event> {
  readonly now: State
  /** The number of the newest event that `now` contains. */
  readonly sequence: number
  record(event: Event): State
  follow(listener: Listener<State, Event>): Stop
}

interface Stored {
  name: string
  sequence: number
  state: unknown
}

export class Memory {
  readonly log: LoggedEvent[] = []
  /** How often anything changed in this run. */
  changes = 0
  private readonly folder: string
  private readonly clock: Clock
  private readonly stored = new Map<string, Stored>()
  private readonly unsaved = new Map<string, () => Stored>()
  /** An agent that is just being stopped may still change a thread that was deleted. */
  private readonly forgotten = new Set<string>()
  private closed = false
  private saving: ReturnType<typeof setTimeout> | null = null

  constructor(folder: string, clock: Clock) {
    this.folder = path.join(folder, 'state')
    this.clock = clock
    mkdirSync(this.folder, { recursive: true })
    for (const file of readdirSync(this.folder)) {
      if (!file.endsWith('.json')) continue
      const stored: Stored = JSON.parse(readFileSync(path.join(this.folder, file), 'utf8'))
      this.stored.set(stored.name, stored)
    }
  }

  /** Names of the states that an earlier run left behind. */
  names(prefix: string): string[] {
    return [...this.stored.keys()].filter(name => name.startsWith(prefix))
  }

  keep<State, Event>(
    name: string,
    start: () => State,
    apply: (state: State, event: Event) => State,
  ): Kept<State, Event> {
    const stored = this.stored.get(name)
    this.stored.delete(name)
    this.forgotten.delete(name)
    // The file was written by this same function; a change of a state's shape renames the state.
    let now = stored ? (stored.state as State) : start()
    let sequence = stored?.sequence ?? 0
    const listeners = new Set<Listener<State, Event>>()
    const save = () => this.saveLater(name, () => ({ name, sequence, state: now }))
    if (!stored) save()
    return {
      get now() {
        return now
      },
      get sequence() {
        return sequence
      },
      record: event => {
        const before = now
        now = apply(before, event)
        sequence++
        this.changes++
        const at = new Date(this.clock.now()).toISOString()
        this.log.push({ state: name, sequence, at, event })
        if (this.log.length > LOG_LENGTH * 2) this.log.splice(0, LOG_LENGTH)
        save()
        for (const listener of [...listeners]) listener(event, now, before, sequence)
        return now
      },
      follow(listener) {
        listeners.add(listener)
        return () => {
          listeners.delete(listener)
        }
      },
    }
  }

  /** A state whose only event is its new value. */
  value<State>(name: string, start: () => State): Kept<State, State> {
    return this.keep<State, State>(name, start, (_, next) => next)
  }

  forget(name: string): void {
    this.forgotten.add(name)
    this.unsaved.delete(name)
    this.stored.delete(name)
    rmSync(this.fileOf(name), { force: true })
  }

  save(): void {
    if (this.saving) clearTimeout(this.saving)
    this.saving = null
    for (const [name, read] of this.unsaved) {
      const file = this.fileOf(name)
      // A file that is replaced whole is never found half written after a crash.
      writeFileSync(`${file}.new`, JSON.stringify(read()))
      renameSync(`${file}.new`, file)
    }
    this.unsaved.clear()
  }

  /** Saves for the last time: what still happens in this run no longer reaches the disk. */
  close(): void {
    this.save()
    this.closed = true
  }

  private saveLater(name: string, read: () => Stored): void {
    if (this.closed || this.forgotten.has(name)) return
    this.unsaved.set(name, read)
    this.saving ??= setTimeout(() => {
      try {
        this.save()
      } catch (error) {
        // A full disk doesn't end the desktop: the next change tries again.
        console.error(error)
      }
    }, SAVE_AFTER_MS)
  }

  /** Names hold ids that phones choose, so they never become paths as they are. */
  private fileOf(name: string): string {
    const plain = name.replace(/[^a-z0-9-]+/gi, '-').slice(0, 60)
    const mark = createHash('sha256').update(name).digest('hex').slice(0, 12)
    return path.join(this.folder, `${plain}.${mark}.json`)
  }
}
