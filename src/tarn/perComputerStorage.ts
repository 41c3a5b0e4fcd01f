// Stores data about each paired computer, mostly lists, so that screens have something to show as soon as they open.
// The data is deleted when the user signs out or the computer removes the phone. Unless the user has signed out,
// `UNCONFIRMED_CHOICES` stay stored.
import { addressPart } from '@tarn/shared/addressPart'
import { readJson, type ShapeValidator } from './shapes/shapes'
import type { KeyValueStore } from './storageInterfaces'

const PREFIX = 'seen/'

/**
 * Names of the values that store what the user has decided or read on this phone, and the computer may not know. They
 * must also apply after the phone is paired with the same computer again.
 */
export const UNCONFIRMED_CHOICES = {
  chatRestrictions: 'choices for less',
  accessRevocations: 'rights taken back',
  stopRequests: 'stops',
  emergencyStopTime: 'emergencyStop',
  /** Without these keys, an edit that is repeated could be paid for twice. */
  paidEditKeys: 'unfinishedEdits',
  /** Without these ids, a repeated request could create a second item. */
  creationRequests: 'open requests',
  /** Without these marks, all messages of Tarnbots would count as read. */
  seenTarnbots: 'seenTarnbots',
} as const

/** The stores of all paired computers. The app has a single instance. */
export class ComputerStores {
  private readonly store: KeyValueStore
  private readonly clearCounts = new Map<string, number>()

  constructor(store: KeyValueStore) {
    this.store = store
  }

  /**
   * Returns the store of the computer with this fingerprint. Once `clear` is called, that store reads only null and
   * ignores all writes.
   */
  of(computerFingerprint: string): ComputerStore {
    const generation = this.clearCounts.get(computerFingerprint)
    return new ComputerStore(
      this.store,
      prefixOf(computerFingerprint),
      () => this.clearCounts.get(computerFingerprint) === generation,
    )
  }

  /** The storage key of a value, for callers that need to handle changes by other browser windows. */
  storageKeyOf(computerFingerprint: string, name: string): string {
    return prefixOf(computerFingerprint) + name
  }

  /**
   * Deletes everything that is stored about the computer, except the user's unconfirmed choices if `keepsChoices` is
   * true. Responses that arrive later are no longer stored.
   */
  clear(computerFingerprint: string, keepsChoices = false): void {
    const keptKeys = new Set(
      keepsChoices
        ? Object.values(UNCONFIRMED_CHOICES).map(name => this.storageKeyOf(computerFingerprint, name))
        : [],
    )
    this.clearCounts.set(computerFingerprint, (this.clearCounts.get(computerFingerprint) ?? 0) + 1)
    for (const key of this.store.keys()) {
      if (!key.startsWith(prefixOf(computerFingerprint)) || keptKeys.has(key)) continue
      try {
        this.store.remove(key)
      } catch {
        // Continue with the other keys. The next sign-out tries to delete this one again.
      }
    }
  }
}

/**
 * The stored data of one computer. The methods never throw. If storage fails, screens are empty when they open, but
 * nothing else breaks.
 */
export class ComputerStore {
  private readonly store: KeyValueStore
  private readonly prefix: string
  private readonly isWanted: () => boolean

  constructor(store: KeyValueStore, prefix: string, isWanted: () => boolean) {
    this.store = store
    this.prefix = prefix
    this.isWanted = isWanted
  }

  /** Returns null if nothing valid is stored. */
  read<Value>(name: string, shape: ShapeValidator<Value>): Value | null {
    try {
      return this.isWanted()
        ? readJson(shape, this.store.get(this.prefix + name), `remembered ${name}`)
        : null
    } catch {
      return null
    }
  }

  write(name: string, value: unknown): void {
    if (!this.isWanted()) return
    try {
      const text = JSON.stringify(value)
      if (this.store.get(this.prefix + name) !== text) this.store.set(this.prefix + name, text)
    } catch {
      // If the storage is full, the previous value stays.
    }
  }
}

/** Ends with a separator, because one fingerprint may be the beginning of another. */
const prefixOf = (computer: string) => `${PREFIX}${addressPart(computer)}/`
