// Stores the idempotency keys of paid edits until their outcome is known. If an edit is repeated with the same key,
// even after a restart of the app, it is paid for only once.
import { type ComputerStore, UNCONFIRMED_CHOICES } from '../../perComputerStorage'
import { list, number, record, text } from '../../shapes/shapes'
import { hashCacheKey } from '../hashCacheKey'
import type { MediaClient } from '../mediaClient'

const STORAGE_KEY = UNCONFIRMED_CHOICES.paidEditKeys
/** Older keys aren't used again, because users who repeat an edit on another day want a new result. */
const MAX_KEY_AGE_MS = 24 * 3_600_000

/** `wish` is a hash of the edit, so the stored data doesn't reveal what the user requested. */
const storedKeysShape = list(record({ wish: text, key: text, since: number }))

export class IdempotencyKeyStore {
  private readonly store: ComputerStore
  private readonly phone: MediaClient['phone']

  constructor(store: ComputerStore, phone: MediaClient['phone']) {
    this.store = store
    this.phone = phone
  }

  /** Returns the key of an edit. It is stored before any request uses it. */
  getOrCreateKey(serializedEdit: string): string {
    const hash = hashCacheKey(serializedEdit)
    const all = this.readStoredKeys()
    const existing = all.find(each => each.wish === hash)
    if (existing) return existing.key
    const key = this.phone.newId()
    this.store.write(STORAGE_KEY, [...all, { wish: hash, key, since: this.phone.clock.now() }])
    return key
  }

  /** Called when the outcome of the edit is known. */
  deleteKey(serializedEdit: string): void {
    const hash = hashCacheKey(serializedEdit)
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
