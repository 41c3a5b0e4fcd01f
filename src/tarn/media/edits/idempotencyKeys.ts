// The keys of paid edits whose outcome isn't known. The service does a job once for each key, so the same wish goes
// out under the same one, also after the app was started anew in between.
import type { ComputerStore } from '../../computerStore'
import { list, number, record, text } from '../../shapes/shapes'
import { hashCacheKey } from '../hashCacheKey'
import type { MediaClient } from '../mediaClient'

const STORAGE_KEY = 'unfinishedEdits'
/** Whoever wishes the same on another day wants something new. */
const MAX_KEY_AGE_MS = 24 * 3_600_000

/** The wish itself can't be read from its name. */
const storedKeysShape = list(record({ wish: text, key: text, since: number }))

export class IdempotencyKeys {
  private readonly store: ComputerStore
  private readonly phone: MediaClient['phone']

  constructor(store: ComputerStore, phone: MediaClient['phone']) {
    this.store = store
    this.phone = phone
  }

  /** Kept before anything is asked under it. */
  getOrCreateKey(wish: string): string {
    const hash = hashCacheKey(wish)
    const all = this.readStoredKeys()
    const existing = all.find(each => each.wish === hash)
    if (existing) return existing.key
    const key = this.phone.newId()
    this.store.write(STORAGE_KEY, [...all, { wish: hash, key, since: this.phone.clock.now() }])
    return key
  }

  /** What became of it is known. */
  delete(editDescription: string): void {
    const hash = hashCacheKey(editDescription)
    this.store.write(
      STORAGE_KEY,
      this.readStoredKeys().filter(each => each.wish !== hash),
    )
  }

  private readStoredKeys() {
    const now = this.phone.clock.now()
    const all = this.store.read(STORAGE_KEY, storedKeysShape) ?? []
    return all.filter(({ since }) => Math.abs(now - since) < MAX_KEY_AGE_MS)
  }
}
