// The words of one browser, as one of its windows holds them. All are in memory, so that reads wait for nothing; what
// is written joins what other windows have written meanwhile.
import type { Claims, Join, Shelf, WordChanges, WordStore } from '../stores'

const NOTHING: Claims = new Map()
const isWhole = ([, words]: readonly [string, string | null]) => words === null

/** What this window took for the latest, and what it made of it. */
interface Write {
  readonly changes: readonly { key: string; before: string | null; own: string | null }[]
  readonly claims: readonly (readonly [key: string, words: string | null])[]
}

export class SharedWords implements WordStore {
  private readonly held = new Map<string, string>()
  private readonly listeners = new Set<(before: WordChanges) => void>()
  private readonly shelf: Shelf
  /** What was there before the writes that found no room. */
  private readonly unwritten = new Map<string, string | null>()
  private writes = 0
  private readonly lastWrites = new Map<string, number>()
  /** What isn't on the disk yet. */
  private readonly underWay = new Set<Write>()
  /** What the page before had begun to write is on the disk, and is known here. */
  private finished: Promise<unknown> = Promise.resolve()
  /** Without another one, the later of two writes wins. */
  private join: Join = (_, { own }) => own

  /** What comes late joins what was written meanwhile. */
  constructor(shelf: Shelf) {
    this.shelf = shelf
    const begin = (found: WordChanges) => {
      this.take(found)
      this.finished = this.finishLeft().catch(() => {})
    }
    if (shelf.found) begin(shelf.found)
    else shelf.begun.then(begin, () => begin(NOTHING))
    shelf.onTold(() => void this.read().catch(() => {}))
  }

  get = (key: string): string | null => this.held.get(key) ?? null
  keys = (): string[] => [...this.held.keys()]
  set = (key: string, text: string): void => void this.write(new Map([[key, text]])).catch(() => {})
  remove = (key: string): void => void this.write(new Map([[key, null]])).catch(() => {})

  joinWith(join: Join): void {
    this.join = join
  }

  async write(wanted: WordChanges, claims = NOTHING): Promise<void> {
    // Most drafts that are emptied were never written down.
    const isNothing = (key: string) => this.get(key) === null && !this.lastWrites.has(key)
    const changes = new Map([...wanted].filter(([key, text]) => text !== null || !isNothing(key)))
    if (changes.size === 0) return
    const write = ++this.writes
    const held = new Map([...changes.keys()].map(key => [key, this.get(key)]))
    const before = (key: string) => (this.unwritten.has(key) ? this.unwritten : held).get(key) ?? null
    for (const [key, text] of changes) {
      this.lastWrites.set(key, write)
      this.hold(key, text)
    }
    try {
      const known = [...changes].map(([key, own]) => ({ key, before: before(key), own }))
      const news = await this.bring({ changes: known, claims: [...claims] })
      for (const key of changes.keys()) this.unwritten.delete(key)
      this.take(news, write)
      await this.finished
    } catch (failure) {
      for (const key of changes.keys()) this.unwritten.set(key, before(key))
      throw failure
    }
  }

  /** To the disk, joined with what other windows have written there. Gives what became another text by that. */
  private async bring(write: Write): Promise<WordChanges> {
    const { changes, claims } = write
    const news = new Map<string, string | null>()
    const joined = (theirs: WordChanges): WordChanges => {
      const moved = claims.flatMap(([key, words]) => {
        const { before } = changes.find(each => each.key === key) ?? {}
        const there = theirs.get(key) ?? null
        return before === undefined || before === there ? [] : { key, words, before, theirs: there }
      })
      const isTaken = moved.some(({ words }) => words === null)
      const result = new Map<string, string | null>()
      for (const { key, before, own } of changes) {
        const there = theirs.get(key) ?? null
        const isLatest = there === before && moved.length === 0
        const text = isTaken ? there : isLatest ? own : this.join(key, { before, theirs: there, own }, moved)
        if (text !== own) news.set(key, text)
        if (text !== there) result.set(key, text)
      }
      return result
    }
    this.underWay.add(write)
    this.leave()
    try {
      const own = new Map(changes.map(each => [each.key, each.own]))
      await this.shelf.write(own, joined, claims.some(isWhole))
    } finally {
      this.underWay.delete(write)
      this.leave()
    }
    return news
  }

  private leave(): void {
    this.shelf.leave(this.underWay.size > 0 ? JSON.stringify([...this.underWay]) : '')
  }

  /** The page that was in this window before may have been closed while it wrote. */
  private async finishLeft(): Promise<void> {
    const { left } = this.shelf
    if (!left) return
    const writes: Write[] = JSON.parse(left)
    const isDone = Promise.all(writes.map(write => this.bring(write)))
    // Until then a field would offer again what was sent from it. Half of a write would show words in two places.
    const shown = new Map<string, string | null>()
    const now = (key: string) => (shown.has(key) ? shown.get(key) : this.get(key))
    for (const { changes } of writes) {
      if (changes.some(({ key, before }) => now(key) !== before)) continue
      for (const { key, own } of changes) shown.set(key, own)
    }
    this.take(shown)
    await isDone
    await this.read()
  }

  onOther(listener: (before: WordChanges) => void): () => void {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }

  /** All of it: with a part, a message could be here that its draft, written together with it, still holds. */
  private async read(): Promise<void> {
    const { writes } = this
    const found = await this.shelf.read()
    const gone = this.keys().filter(key => !found.has(key))
    this.take(new Map([...found, ...gone.map(key => [key, null] as const)]), writes)
  }

  /** What this window wrote since the given write is newer than what was read. */
  private take(found: WordChanges, since = Number.POSITIVE_INFINITY): void {
    const before = new Map<string, string | null>()
    for (const [key, text] of found) {
      const held = this.get(key)
      if (text === held || (this.lastWrites.get(key) ?? 0) > since) continue
      before.set(key, held)
      this.hold(key, text)
    }
    if (before.size > 0) for (const listener of [...this.listeners]) listener(before)
  }

  private hold(key: string, text: string | null): void {
    if (text === null) this.held.delete(key)
    else this.held.set(key, text)
  }
}
