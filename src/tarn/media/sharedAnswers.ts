// Answers that many views want at once and again later: asked for once, and kept until newer ones need the room.
// An answer may hold on to something, such as a file, which is let go of when the answer leaves.
import type { Stop } from '../clock'
import { Listeners } from '../listeners'

/** A failure is told to those who wait for it. The next one who asks starts afresh. */
export type Answer<Value> = { value: Value } | { failure: unknown }

interface Entry<Value> {
  readonly promise: Promise<Value>
  answer: Answer<Value> | null
}

export class SharedAnswers<Value> {
  private readonly entries = new Map<string, Entry<Value>>()
  private readonly views = new Map<string, number>()
  private readonly listeners = new Listeners()
  private readonly limit: number
  private readonly letGo: (value: Value) => void

  /** What is being viewed is never too old, so that there can be more than `limit` for a while. */
  constructor(limit: number, letGo: (value: Value) => void = () => {}) {
    this.limit = limit
    this.letGo = letGo
  }

  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  /** Null while nothing is known. */
  answer(key: string): Answer<Value> | null {
    return this.entries.get(key)?.answer ?? null
  }

  get(key: string, ask: () => Promise<Value>): Promise<Value> {
    const known = this.entries.get(key)
    if (known && !(known.answer && 'failure' in known.answer)) return known.promise
    const entry: Entry<Value> = { promise: ask(), answer: null }
    this.keep(key, entry)
    entry.promise.then(
      value => this.settle(key, entry, { value }),
      failure => this.settle(key, entry, { failure }),
    )
    return entry.promise
  }

  /** Asks, and keeps the answer until the stop is called. */
  view(key: string, ask: () => Promise<Value>): Stop {
    this.views.set(key, (this.views.get(key) ?? 0) + 1)
    this.get(key, ask).catch(() => {})
    return () => {
      const left = (this.views.get(key) ?? 1) - 1
      if (left > 0) this.views.set(key, left)
      else this.views.delete(key)
      this.makeRoom()
    }
  }

  /** What is known without asking takes the place of whatever was there. */
  put(key: string, value: Value): void {
    this.forget(key)
    this.keep(key, { promise: Promise.resolve(value), answer: { value } })
  }

  /** The next one who asks gets a new answer. */
  forget(key: string): void {
    const entry = this.entries.get(key)
    this.entries.delete(key)
    if (entry?.answer && 'value' in entry.answer) this.letGo(entry.answer.value)
  }

  forgetAll(): void {
    for (const key of [...this.entries.keys()]) this.forget(key)
  }

  private keep(key: string, entry: Entry<Value>): void {
    // A map keeps the place of a key that it has.
    this.entries.delete(key)
    this.entries.set(key, entry)
    this.makeRoom()
    this.listeners.tell()
  }

  private settle(key: string, entry: Entry<Value>, answer: Answer<Value>): void {
    entry.answer = answer
    if (this.entries.get(key) === entry) this.listeners.tell()
    else if ('value' in answer) this.letGo(answer.value)
  }

  private makeRoom(): void {
    let tooMany = this.entries.size - this.limit
    if (tooMany <= 0) return
    for (const key of [...this.entries.keys()].slice(0, -1)) {
      if (tooMany <= 0) return
      if (this.views.has(key)) continue
      this.forget(key)
      tooMany--
    }
  }
}
