// The words of one browser, as one of its windows holds them. All are in memory, so that reads wait for nothing; what
// is written joins what other windows have written meanwhile.
import type { Join, Shelf, WordChanges, WordStore } from '../stores'

const lastWins: Join = (_, { own }) => own
const NOTHING: ReadonlySet<string> = new Set()

export class SharedWords implements WordStore {
  private readonly held = new Map<string, string>()
  private readonly listeners = new Set<(before: WordChanges) => void>()
  private readonly shelf: Shelf
  /** What was there before the writes that found no room. */
  private readonly unwritten = new Map<string, string | null>()
  private writes = 0
  private readonly lastWrites = new Map<string, number>()

  /** What comes late joins what was written meanwhile. */
  constructor(shelf: Shelf) {
    this.shelf = shelf
    if (shelf.found) this.take(shelf.found)
    else
      shelf.begun.then(
        found => this.take(found),
        () => {},
      )
    shelf.onTold(keys => void this.read(keys).catch(() => {}))
  }

  get = (key: string): string | null => this.held.get(key) ?? null
  keys = (): string[] => [...this.held.keys()]
  set = (key: string, text: string): void => void this.write(new Map([[key, text]]), lastWins).catch(() => {})
  remove = (key: string): void => void this.write(new Map([[key, null]]), lastWins).catch(() => {})

  async write(wanted: WordChanges, join: Join, claimed: ReadonlySet<string> = NOTHING): Promise<void> {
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
    const news = new Map<string, string | null>()
    const joined = (theirs: WordChanges): WordChanges => {
      const isTaken = [...claimed].some(key => changes.has(key) && theirs.get(key) !== before(key))
      const result = new Map<string, string | null>()
      for (const [key, own] of changes) {
        const [known, there = null] = [before(key), theirs.get(key)]
        const text = isTaken
          ? there
          : there === known
            ? own
            : join(key, { before: known, theirs: there, own })
        if (text !== own) news.set(key, text)
        if (text !== there) result.set(key, text)
      }
      return result
    }
    try {
      await this.shelf.write(changes, joined, claimed.size > 0)
    } catch (failure) {
      for (const key of changes.keys()) this.unwritten.set(key, before(key))
      throw failure
    }
    for (const key of changes.keys()) this.unwritten.delete(key)
    this.take(news, write)
  }

  onOther(listener: (before: WordChanges) => void): () => void {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }

  private async read(keys?: readonly string[]): Promise<void> {
    const { writes } = this
    const found = await this.shelf.read(keys)
    const gone = keys ? [] : this.keys().filter(key => !found.has(key))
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
