// The model catalogs that this phone has seen: one for each place that shows one, and of each computer the last,
// which outlives the app. Screens have something to show before the computer has answered.

import { addressPart } from '@tarn/shared/addressPart'
import type { ModelCatalog } from '@/tarn/models/modelCatalog'
import { modelCatalogShape } from '@/tarn/models/modelCatalogShape'
import { readJson } from '@/tarn/shapes/shapes'
import type { KeyValueStore } from '@/tarn/storageInterfaces'
import { structuralEqual } from '@/tarn/structuralEqual'
import { createListeners } from '@/ui/listeners'
import { noteOpenWork, openProbeNow } from '@/ui/perf/chatOpenTimeProbe'

interface ModelCatalogScope {
  /** Of the paired computer. */
  fingerprint?: string
  projectId: string
  chatId?: string | null
}

export const storedModelCatalogKey = (computerFingerprint: string) =>
  `tarn.mobile.${addressPart(computerFingerprint)}.modelCatalog`

/** Null when there is none, or the store fails. */
export function readStoredCatalog(store: KeyValueStore, computerFingerprint: string): ModelCatalog | null {
  try {
    return readJson(modelCatalogShape, store.get(storedModelCatalogKey(computerFingerprint)), 'kept models')
  } catch {
    return null
  }
}

const keyOf = ({ fingerprint, projectId, chatId }: ModelCatalogScope) =>
  [fingerprint, projectId, chatId ?? ''].join('\n')

export class ModelCatalogCache {
  private readonly catalogs = new Map<string, ModelCatalog>()
  /** By the computer's fingerprint; null where the store has none. */
  private readonly latestCatalogs = new Map<string, ModelCatalog | null>()
  private readonly savedFingerprints = new Set<string>()
  private readonly requests = new Map<string, { revision: number; done: Promise<void> }>()
  private readonly listeners = createListeners()
  private readonly store: KeyValueStore

  constructor(store: KeyValueStore) {
    this.store = store
  }

  readonly subscribe = this.listeners.subscribe

  /** What the computer answered for this very view. */
  catalogFor(scope: ModelCatalogScope): ModelCatalog | undefined {
    return this.catalogs.get(keyOf(scope))
  }

  /** The computer's last catalog, whatever it was asked for. Parsed once. */
  latestCatalogOf(computerFingerprint: string | undefined): ModelCatalog | null {
    if (!computerFingerprint) return null
    const known = this.latestCatalogs.get(computerFingerprint)
    if (known !== undefined) return known
    const stored = readStoredCatalog(this.store, computerFingerprint)
    this.latestCatalogs.set(computerFingerprint, stored)
    return stored
  }

  /** Views of the same place share one answer; after a change of the models they ask again together. */
  refresh(scope: ModelCatalogScope, revision: number, request: () => Promise<ModelCatalog>): Promise<void> {
    const key = keyOf(scope)
    const running = this.requests.get(key)
    if (running?.revision === revision) return running.done
    const done = request()
      .then(catalog => this.applyResponse(key, scope.fingerprint, catalog))
      .finally(() => {
        if (this.requests.get(key)?.done === done) this.requests.delete(key)
      })
    this.requests.set(key, { revision, done })
    return done
  }

  /** An unchanged catalog keeps the object that screens hold, so that nothing is drawn again. */
  private applyResponse(key: string, computerFingerprint: string | undefined, fetched: ModelCatalog): void {
    const start = openProbeNow()
    const before = this.catalogs.get(key)
    const unchanged = before !== undefined && isSameCatalog(before, fetched)
    const catalog = unchanged ? before : fetched
    if (!unchanged) this.catalogs.set(key, catalog)
    if (computerFingerprint && catalog.models.length > 0) this.saveLatestCatalog(computerFingerprint, catalog)
    if (start) noteOpenWork(unchanged ? 'catalog-eq' : 'catalog-upd', openProbeNow() - start)
    if (!unchanged) this.listeners.notify()
  }

  private saveLatestCatalog(computerFingerprint: string, catalog: ModelCatalog): void {
    const last = this.latestCatalogOf(computerFingerprint)
    if (last && hasSameLists(last, catalog)) return
    this.latestCatalogs.set(computerFingerprint, catalog)
    this.savedFingerprints.add(computerFingerprint)
    try {
      this.store.set(storedModelCatalogKey(computerFingerprint), JSON.stringify(catalog))
    } catch {
      // It then holds until the app ends.
    }
  }

  /** `keepDisk` leaves what the next start of the app begins with. */
  clear({ keepDisk = false } = {}): void {
    this.catalogs.clear()
    this.latestCatalogs.clear()
    if (!keepDisk) {
      for (const fingerprint of this.savedFingerprints) this.removeStoredCatalog(fingerprint)
      this.savedFingerprints.clear()
    }
    this.listeners.notify()
  }

  private removeStoredCatalog(computerFingerprint: string): void {
    try {
      this.store.remove(storedModelCatalogKey(computerFingerprint))
    } catch {
      // The others are removed all the same.
    }
  }
}

/** The cheap comparisons come first: most changes show there. */
function isSameCatalog(one: ModelCatalog, other: ModelCatalog): boolean {
  return (
    one === other ||
    (one.current.harness === other.current.harness &&
      one.current.model === other.current.model &&
      one.current.runtimeMode === other.current.runtimeMode &&
      one.current.interactionMode === other.current.interactionMode &&
      hasSameLengths(one, other) &&
      structuralEqual(one, other))
  )
}

function hasSameLists(one: ModelCatalog, other: ModelCatalog): boolean {
  const lists = ({ harnesses, models, runtimeModes, selectedAccounts }: ModelCatalog) => [
    harnesses,
    models,
    runtimeModes,
    selectedAccounts,
  ]
  return one === other || (hasSameLengths(one, other) && structuralEqual(lists(one), lists(other)))
}

function hasSameLengths(one: ModelCatalog, other: ModelCatalog): boolean {
  return one.harnesses.length === other.harnesses.length && one.models.length === other.models.length
}
