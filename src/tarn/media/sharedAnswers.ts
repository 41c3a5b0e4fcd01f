// Answers that many views want at once and again later: asked for once, and kept until newer ones need the room.
// An answer may hold on to something, such as a file, which is let go of when the answer leaves.
import type { Stop } from '../clock'
import { Listeners } from '../listeners'

/** A failure is told to those who wait for it. The next one who asks starts afresh. */
export type Answer<Value> = { value: Value } | { failure: unknown }

interface Entry<Value> {
  readonly promise: Promise<Value>
  answer: Answer<Value> | null
  /** Who has named it since it was asked for. */
  readonly namedBy: Set<string>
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
    const entry: Entry<Value> = { promise: ask(), answer: null, namedBy: new Set() }
    this.keep(key, entry)
    entry.promise.then(
      value => this.settle(key, entry, { value }),
      failure => this.settle(key, entry, { failure }),
    )
    return entry.promise
  }

  /**
   * Asks, and keeps the answer until the stop is called. What `namedBy` names for the first time may have changed since
   * the last one did: it is asked for again, and the old answer stays until the new one is there.
   */
  view(key: string, ask: () => Promise<Value>, namedBy = ''): Stop {
    this.views.set(key, (this.views.get(key) ?? 0) + 1)
    const known = this.entries.get(key)
    if (known?.answer && 'value' in known.answer && namedBy && !known.namedBy.has(namedBy))
      this.renew(key, known, ask, namedBy)
    this.get(key, ask).catch(() => {})
    this.entries.get(key)?.namedBy.add(namedBy)
    return () => {
      const left = (this.views.get(key) ?? 1) - 1
      if (left > 0) this.views.set(key, left)
      else this.views.delete(key)
      this.makeRoom()
    }
  }

  private renew(key: string, known: Entry<Value>, ask: () => Promise<Value>, namedBy: string): void {
    const promise = ask()
    promise.then(
      value => {
        if (this.entries.get(key) !== known) return this.letGo(value)
        if (known.answer && 'value' in known.answer) this.letGo(known.answer.value)
        this.keep(key, { promise, answer: { value }, namedBy: known.namedBy })
      },
      // Whoever looks next asks again.
      () => known.namedBy.delete(namedBy),
    )
  }

  /** What is known without asking takes the place of whatever was there. */
  put(key: string, value: Value): void {
    this.forget(key)
    this.keep(key, { promise: Promise.resolve(value), answer: { value }, namedBy: new Set() })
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
