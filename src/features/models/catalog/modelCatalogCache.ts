// The model catalogs that this phone has seen: one for each place that shows one, and of each computer the last,
// which outlives the app. Screens have something to show before the computer has answered.

import { addressPart } from '@tarn/shared/addressPart'
import { keptCatalog } from '@/tarn/models/keptCatalog'
import type { ModelCatalog } from '@/tarn/models/modelCatalog'
import { readJson } from '@/tarn/shapes/shapes'
import type { KeyValueStore } from '@/tarn/stores'
import { structuralEqual } from '@/tarn/structuralEqual'
import { createListeners } from '@/ui/listeners'
import { noteOpenWork, openProbeNow } from '@/ui/perf/openProbe'

interface CatalogView {
  /** Of the paired computer. */
  fingerprint?: string
  projectId: string
  chatId?: string | null
}

export const storedCatalogKey = (fingerprint: string) =>
  `tarn.mobile.${addressPart(fingerprint)}.modelCatalog`

/** Null when there is none, or the store fails. */
export function readStoredCatalog(store: KeyValueStore, fingerprint: string): ModelCatalog | null {
  try {
    return readJson(keptCatalog, store.get(storedCatalogKey(fingerprint)), 'kept models')
  } catch {
    return null
  }
}

const keyOf = ({ fingerprint, projectId, chatId }: CatalogView) =>
  [fingerprint, projectId, chatId ?? ''].join('\n')

export class ModelCatalogCache {
  private readonly seen = new Map<string, ModelCatalog>()
  /** By the computer's fingerprint; null where the store has none. */
  private readonly copies = new Map<string, ModelCatalog | null>()
  private readonly written = new Set<string>()
  private readonly reads = new Map<string, { revision: number; done: Promise<void> }>()
  private readonly listeners = createListeners()
  private readonly store: KeyValueStore

  constructor(store: KeyValueStore) {
    this.store = store
  }

  readonly subscribe = this.listeners.subscribe

  /** What the computer answered for this very view. */
  seenIn(view: CatalogView): ModelCatalog | undefined {
    return this.seen.get(keyOf(view))
  }

  /** The computer's last catalog, whatever it was asked for. Parsed once. */
  lastOf(fingerprint: string | undefined): ModelCatalog | null {
    if (!fingerprint) return null
    const known = this.copies.get(fingerprint)
    if (known !== undefined) return known
    const stored = readStoredCatalog(this.store, fingerprint)
    this.copies.set(fingerprint, stored)
    return stored
  }

  /** Views of the same place share one answer; after a change of the models they ask again together. */
  refresh(view: CatalogView, revision: number, ask: () => Promise<ModelCatalog>): Promise<void> {
    const key = keyOf(view)
    const running = this.reads.get(key)
    if (running?.revision === revision) return running.done
    const done = ask()
      .then(catalog => this.accept(key, view.fingerprint, catalog))
      .finally(() => {
        if (this.reads.get(key)?.done === done) this.reads.delete(key)
      })
    this.reads.set(key, { revision, done })
    return done
  }

  /** An unchanged catalog keeps the object that screens hold, so that nothing is drawn again. */
  private accept(key: string, fingerprint: string | undefined, fetched: ModelCatalog): void {
    const start = openProbeNow()
    const before = this.seen.get(key)
    const unchanged = before !== undefined && sameCatalog(before, fetched)
    const catalog = unchanged ? before : fetched
    if (!unchanged) this.seen.set(key, catalog)
    if (fingerprint && catalog.models.length > 0) this.keep(fingerprint, catalog)
    if (start) noteOpenWork(unchanged ? 'catalog-eq' : 'catalog-upd', openProbeNow() - start)
    if (!unchanged) this.listeners.notify()
  }

  private keep(fingerprint: string, catalog: ModelCatalog): void {
    const last = this.lastOf(fingerprint)
    if (last && sameLists(last, catalog)) return
    this.copies.set(fingerprint, catalog)
    this.written.add(fingerprint)
    try {
      this.store.set(storedCatalogKey(fingerprint), JSON.stringify(catalog))
    } catch {
      // It then holds until the app ends.
    }
  }

  /** `keepDisk` leaves what the next start of the app begins with. */
  clear({ keepDisk = false } = {}): void {
    this.seen.clear()
    this.copies.clear()
    if (!keepDisk) {
      for (const fingerprint of this.written) this.removeStored(fingerprint)
      this.written.clear()
    }
    this.listeners.notify()
  }

  private removeStored(fingerprint: string): void {
    try {
      this.store.remove(storedCatalogKey(fingerprint))
    } catch {
      // The others are removed all the same.
    }
  }
}

/** The cheap comparisons come first: most changes show there. */
function sameCatalog(one: ModelCatalog, other: ModelCatalog): boolean {
  return (
    one === other ||
    (one.current.harness === other.current.harness &&
      one.current.model === other.current.model &&
      one.current.runtimeMode === other.current.runtimeMode &&
      one.current.interactionMode === other.current.interactionMode &&
      sameLengths(one, other) &&
      structuralEqual(one, other))
  )
}

function sameLists(one: ModelCatalog, other: ModelCatalog): boolean {
  const lists = ({ harnesses, models, runtimeModes, selectedAccounts }: ModelCatalog) => [
    harnesses,
    models,
    runtimeModes,
    selectedAccounts,
  ]
  return one === other || (sameLengths(one, other) && structuralEqual(lists(one), lists(other)))
}

function sameLengths(one: ModelCatalog, other: ModelCatalog): boolean {
  return one.harnesses.length === other.harnesses.length && one.models.length === other.models.length
}
