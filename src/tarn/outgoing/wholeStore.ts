// Records that belong together change together. The app can be killed between any two writes; what was begun is
// then finished when the app starts again.
import type { KeyValueStore } from '../stores'

const JOURNAL = 'tarn.mobile.journal'

type Changes = Map<string, string | null>

export class WholeStore implements KeyValueStore {
  private readonly store: KeyValueStore
  private open: Changes | null = null

  constructor(store: KeyValueStore) {
    this.store = store
    this.finish()
  }

  /** Everything written by `work`, which must not wait for anything, counts as one write. */
  readonly together = <Result>(work: () => Result): Result => {
    if (this.open) return work()
    const changes: Changes = new Map()
    this.open = changes
    try {
      return work()
    } finally {
      this.open = null
      this.write(changes)
    }
  }

  get(key: string): string | null {
    const changed = this.open?.get(key)
    return changed === undefined ? this.store.get(key) : changed
  }

  set(key: string, text: string): void {
    this.together(() => this.open?.set(key, text))
  }

  remove(key: string): void {
    this.together(() => this.open?.set(key, null))
  }

  keys(): string[] {
    return this.store.keys()
  }

  private write(changes: Changes): void {
    if (changes.size > 1) attempt(() => this.store.set(JOURNAL, JSON.stringify([...changes])))
    this.apply(changes)
  }

  private finish(): void {
    attempt(() => {
      const begun = this.store.get(JOURNAL)
      if (begun !== null) this.apply(new Map(JSON.parse(begun)))
    })
  }

  private apply(changes: Changes): void {
    for (const [key, text] of changes) {
      attempt(() => (text === null ? this.store.remove(key) : this.store.set(key, text)))
    }
    if (changes.size > 1) attempt(() => this.store.remove(JOURNAL))
  }
}

/** A full store keeps what it has; the app goes on with what it holds in memory. */
function attempt(write: () => void): void {
  try {
    write()
  } catch {}
}
