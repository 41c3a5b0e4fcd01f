// Caches model catalogs: one for each project or chat that has requested one, and the latest catalog of each computer.
// The latest one is also stored, so that screens can show models before the computer responds.

import { addressPart } from '@tarn/shared/addressPart'
import type { ModelCatalog } from '@/tarn/models/modelCatalog'
import { modelCatalogShape } from '@/tarn/models/modelCatalogShape'
import { readJson } from '@/tarn/shapes/shapes'
import type { KeyValueStore } from '@/tarn/storageInterfaces'
import { structuralEqual } from '@/tarn/structuralEqual'
import { createListeners } from '@/ui/listeners'
import { noteOpenWork, openProbeNow } from '@/ui/perf/chatOpenTimingProbe'

interface ModelCatalogScope {
  /** Identifies the paired computer. */
  fingerprint?: string
  projectId: string
  chatId?: string | null
}

export const storedModelCatalogKey = (computerFingerprint: string) =>
  `tarn.mobile.${addressPart(computerFingerprint)}.modelCatalog`

/** Returns null if nothing is stored, or if the store can't be read. */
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
  /**
   * The catalog of each computer from when its lists last changed, by the computer's fingerprint. Null if none is
   * stored. Its `current` belongs to the chat or project for which it was loaded, and may be old.
   */
  private readonly latestCatalogs = new Map<string, ModelCatalog | null>()
  private readonly savedFingerprints = new Set<string>()
  private readonly requests = new Map<string, { revision: number; done: Promise<void> }>()
  private readonly listeners = createListeners()
  private readonly store: KeyValueStore

  constructor(store: KeyValueStore) {
    this.store = store
  }

  readonly subscribe = this.listeners.subscribe

  /** The computer's response for exactly this project and chat. */
  catalogFor(scope: ModelCatalogScope): ModelCatalog | undefined {
    return this.catalogs.get(keyOf(scope))
  }

  /**
   * The computer's catalog from when its lists last changed, for any project or chat. Read from the store only once.
   */
  latestCatalogOf(computerFingerprint: string | undefined): ModelCatalog | null {
    if (!computerFingerprint) return null
    const cached = this.latestCatalogs.get(computerFingerprint)
    if (cached !== undefined) return cached
    const stored = readStoredCatalog(this.store, computerFingerprint)
    this.latestCatalogs.set(computerFingerprint, stored)
    return stored
  }

  /**
   * Requests the current catalog. Calls for the same project, chat and `revision` share one request. `revision` changes
   * when the computer's models change.
   */
  refresh(scope: ModelCatalogScope, revision: number, request: () => Promise<ModelCatalog>): Promise<void> {
    const key = keyOf(scope)
    const running = this.requests.get(key)
    if (running?.revision === revision) return running.done
    const done = request()
      .then(catalog => this.storeCatalog(key, scope.fingerprint, catalog))
      .finally(() => {
        if (this.requests.get(key)?.done === done) this.requests.delete(key)
      })
    this.requests.set(key, { revision, done })
    return done
  }

  /** If the catalog hasn't changed, the previous object is kept, so that screens don't render again. */
  private storeCatalog(key: string, computerFingerprint: string | undefined, fetched: ModelCatalog): void {
    // While a chat opens, measure how long this takes.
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
    // The stored catalog may have been deleted, because the phone was unpaired in the meantime.
    if (last && hasSameLists(last, catalog) && this.isCatalogStored(computerFingerprint)) return
    this.latestCatalogs.set(computerFingerprint, catalog)
    this.savedFingerprints.add(computerFingerprint)
    try {
      this.store.set(storedModelCatalogKey(computerFingerprint), JSON.stringify(catalog))
    } catch {
      // If the catalog can't be stored, it is available only until the app is closed.
    }
  }

  private isCatalogStored(computerFingerprint: string): boolean {
    try {
      return this.store.get(storedModelCatalogKey(computerFingerprint)) !== null
    } catch {
      return false
    }
  }

  /** `keepDisk` keeps the stored catalogs, which the app shows after its next start. */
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
      // Ignore the error, so that the other catalogs are still removed.
    }
  }
}

/** The cheap comparisons come first, because they detect most changes. */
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
  const lists = (catalog: ModelCatalog) => [
    catalog.harnesses,
    catalog.models,
    catalog.runtimeModes,
    catalog.accounts,
    catalog.modelsByAccount,
    catalog.selectedAccounts,
  ]
  return one === other || (hasSameLengths(one, other) && structuralEqual(lists(one), lists(other)))
}

function hasSameLengths(one: ModelCatalog, other: ModelCatalog): boolean {
  return one.harnesses.length === other.harnesses.length && one.models.length === other.models.length
}
