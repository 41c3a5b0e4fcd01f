// What screens keep of a computer so that they open with it: lists, mostly. It goes with the pairing.
import { addressPart } from '@tarn/shared/addressPart'
import { readJson, type Shape } from './shapes/shapes'
import type { KeyValueStore } from './storageInterfaces'

const PREFIX = 'seen/'

/** One for the whole app, over all paired computers. */
export class ComputerStores {
  private readonly store: KeyValueStore
  private readonly clearCounts = new Map<string, number>()

  constructor(store: KeyValueStore) {
    this.store = store
  }

  /** Of one computer, named by its fingerprint. What it writes after `clear` is refused. */
  of(computerFingerprint: string): ComputerStore {
    const generation = this.clearCounts.get(computerFingerprint)
    return new ComputerStore(
      this.store,
      prefixOf(computerFingerprint),
      () => this.clearCounts.get(computerFingerprint) === generation,
    )
  }

  /** Where it lies, for a choice that several windows change. */
  storageKeyOf(computerFingerprint: string, name: string): string {
    return prefixOf(computerFingerprint) + name
  }

  /** For good: an answer that comes late can't bring it back. */
  clear(computerFingerprint: string): void {
    this.clearCounts.set(computerFingerprint, (this.clearCounts.get(computerFingerprint) ?? 0) + 1)
    for (const key of this.store.keys()) {
      if (!key.startsWith(prefixOf(computerFingerprint))) continue
      try {
        this.store.remove(key)
      } catch {
        // What can't be removed can't be written over either; the next sign-out tries again.
      }
    }
  }
}

/** No call here throws: without a store screens begin empty, nothing else. */
export class ComputerStore {
  private readonly store: KeyValueStore
  private readonly prefix: string
  private readonly isWanted: () => boolean

  constructor(store: KeyValueStore, prefix: string, isWanted: () => boolean) {
    this.store = store
    this.prefix = prefix
    this.isWanted = isWanted
  }

  /** Null when nothing usable is there. */
  read<Value>(name: string, shape: Shape<Value>): Value | null {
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
      // A full store keeps what it had.
    }
  }
}

/** With an end of its own: one fingerprint may begin another. */
const prefixOf = (computer: string) => `${PREFIX}${addressPart(computer)}/`
