// What screens keep of a computer so that they open with it: lists, mostly. It goes with the pairing.
import { addressPart } from '@tarn/shared/addressPart'
import { readJson, type Shape } from './shapes/shapes'
import type { KeyValueStore } from './stores'

const PREFIX = 'seen/'

/** One for the whole app, over all paired computers. */
export class ComputerMemory {
  private readonly store: KeyValueStore
  private readonly timesForgotten = new Map<string, number>()

  constructor(store: KeyValueStore) {
    this.store = store
  }

  /** Of one computer, named by its fingerprint. What it writes after `forget` is refused. */
  of(computer: string): Remembered {
    const generation = this.timesForgotten.get(computer)
    return new Remembered(
      this.store,
      prefixOf(computer),
      () => this.timesForgotten.get(computer) === generation,
    )
  }

  /** Where it lies, for a choice that several windows change. */
  keyOf(computer: string, name: string): string {
    return prefixOf(computer) + name
  }

  /** For good: an answer that comes late can't bring it back. */
  forget(computer: string): void {
    this.timesForgotten.set(computer, (this.timesForgotten.get(computer) ?? 0) + 1)
    for (const key of this.store.keys()) {
      if (!key.startsWith(prefixOf(computer))) continue
      try {
        this.store.remove(key)
      } catch {
        // What can't be removed can't be written over either; the next sign-out tries again.
      }
    }
  }
}

/** No call here throws: without a store screens begin empty, nothing else. */
export class Remembered {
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

  keep(name: string, value: unknown): void {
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
