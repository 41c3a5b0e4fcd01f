// Stores the last turns of recent conversations on the phone, so that a chat can show them as soon as it opens.
import type { Turn } from '../conversation/conversationTypes'
import { list, readJson, text } from '../shapes/shapes'
import type { KeyValueStore } from '../storageInterfaces'
import { turnsShape } from './turnShape'

const MAX_TURNS = 3
const MAX_CONVERSATIONS = 12
const MAX_MEMORY_ENTRIES = 32
/** Above this size, fewer turns of a conversation are stored, because browsers limit the size of the complete store. */
const MAX_STORED_CHARS = 200_000
/** Prefix of the ids of turns that the phone creates to show a message before the desktop's turn arrives. */
const PENDING_PREFIX = 'pending:'

interface CachedTurnsEntry {
  /** Null if nothing is stored. */
  turns: Turn[] | null
  /** The text that the store is known to contain. */
  raw: string | null
}

/** Runs `work` and records how long it took. */
export type MeasureDuration = <Result>(label: string, work: () => Result) => Result

/** The app has one instance, for all paired desktops. */
export class TurnCache {
  private readonly memory = new Map<string, CachedTurnsEntry>()
  private readonly timesClearedByDesktop = new Map<string, number>()
  private readonly store: KeyValueStore
  private readonly measure: MeasureDuration

  constructor(store: KeyValueStore, measure: MeasureDuration = (_, work) => work()) {
    this.store = store
    this.measure = measure
  }

  /** Returns the cache of one desktop. After `tryClearDesktopTurns`, this object no longer writes anything. */
  forDesktop(desktopFingerprint: string): PerDesktopTurnCache {
    const timesClearedBefore = this.timesCleared(desktopFingerprint)
    return new PerDesktopTurnCache(desktopFingerprint, this.store, this.memory, this.measure, () => {
      return this.timesCleared(desktopFingerprint) === timesClearedBefore
    })
  }

  /**
   * Deletes all stored turns of a desktop. A screen that closes later can't write them back. Returns false if the store
   * failed to delete something.
   */
  tryClearDesktopTurns(desktopFingerprint: string): boolean {
    this.timesClearedByDesktop.set(desktopFingerprint, this.timesCleared(desktopFingerprint) + 1)
    const prefix = indexKey(desktopFingerprint)
    for (const key of this.memory.keys()) if (key.startsWith(`${prefix}.`)) this.memory.delete(key)
    const storedKeys = this.store.keys().filter(key => key === prefix || key.startsWith(`${prefix}.`))
    return storedKeys.filter(key => !tryRemove(this.store, key)).length === 0
  }

  /**
   * Deletes all cached turns, to free space for data that can't be loaded again. Chats that are opened from now on are
   * cached as before.
   */
  clearAll(): void {
    this.memory.clear()
    for (const key of this.store.keys()) if (TURNS_KEY.test(key)) tryRemove(this.store, key)
  }

  private timesCleared(desktopFingerprint: string): number {
    return this.timesClearedByDesktop.get(desktopFingerprint) ?? 0
  }
}

/** No method throws. If the store fails, chats open without their cached turns, and nothing else happens. */
export class PerDesktopTurnCache {
  private readonly desktopFingerprint: string
  private readonly store: KeyValueStore
  private readonly memory: Map<string, CachedTurnsEntry>
  private readonly measure: MeasureDuration
  /** Returns false once the desktop's turns have been deleted. Nothing may be written after that. */
  private readonly isWanted: () => boolean

  constructor(
    desktopFingerprint: string,
    store: KeyValueStore,
    memory: Map<string, CachedTurnsEntry>,
    measure: MeasureDuration,
    isWanted: () => boolean,
  ) {
    this.desktopFingerprint = desktopFingerprint
    this.store = store
    this.memory = memory
    this.measure = measure
    this.isWanted = isWanted
  }

  /** Null if nothing is cached. */
  readCachedTurns(conversationId: string): Turn[] | null {
    const key = recordKey(this.desktopFingerprint, conversationId)
    const cached = this.memory.get(key)
    if (cached) return cached.turns
    const entry = this.measure('cache-sync', () => this.readStoredTurns(key))
    if (this.memory.size >= MAX_MEMORY_ENTRIES) this.memory.delete(this.memory.keys().next().value ?? key)
    this.memory.set(key, entry)
    return entry.turns
  }

  /** Makes the turns available in memory without storing them yet. Returns false if there is nothing to store. */
  tryCacheTurnsInMemory(conversationId: string, turns: readonly Turn[]): boolean {
    const storableTurns = turnsToStore(turns)
    if (storableTurns.length === 0 || !this.isWanted()) return false
    const key = recordKey(this.desktopFingerprint, conversationId)
    this.memory.set(key, { turns: storableTurns, raw: this.memory.get(key)?.raw ?? null })
    return true
  }

  writeCachedTurns(conversationId: string, turns: readonly Turn[]): void {
    if (!this.tryCacheTurnsInMemory(conversationId, turns)) return
    const key = recordKey(this.desktopFingerprint, conversationId)
    const entry = this.memory.get(key)
    if (!entry?.turns) return
    const raw = serializeNewestTurns(entry.turns)
    if (entry.raw === raw) return
    const write = () => {
      this.store.set(key, raw)
      this.moveToFrontOfIndex(conversationId)
    }
    this.measure('cache-write', () => {
      try {
        try {
          write()
        } catch {
          this.deleteOldestTurns(key, raw.length)
          write()
        }
        entry.raw = raw
      } catch {
        entry.raw = null
      }
    })
  }

  /**
   * Called if the store is full. Deletes the turns of other conversations until `length` characters are free: first
   * those of earlier desktops, then the oldest ones. Deletes nothing if that wouldn't be enough.
   */
  private deleteOldestTurns(keyToWrite: string, length: number): void {
    const indexedKeys = this.readIndex().map(id => recordKey(this.desktopFingerprint, id))
    const otherKeys = this.store.keys().filter(key => RECORD_KEY.test(key) && !indexedKeys.includes(key))
    const keysToDelete: string[] = []
    let missingLength = length
    for (const key of [...otherKeys, ...indexedKeys.reverse()]) {
      const stored = key === keyToWrite ? null : this.store.get(key)
      if (stored === null) continue
      // Throws if the store refuses every write, not only those that need more space.
      if (keysToDelete.length === 0) this.store.set(key, stored)
      keysToDelete.push(key)
      missingLength -= stored.length
      if (missingLength <= 0) break
    }
    if (missingLength <= 0) for (const each of keysToDelete) this.deleteStoredTurns(each)
  }

  private deleteStoredTurns(key: string): void {
    tryRemove(this.store, key)
    const cached = this.memory.get(key)
    // The turns remain in memory while the app is running. They are stored again when the chat is opened.
    if (cached) cached.raw = null
  }

  private readStoredTurns(storageKey: string): CachedTurnsEntry {
    try {
      const raw = this.store.get(storageKey)
      if (raw === null) return { turns: null, raw: null }
      const turns = readJson(turnsShape, raw, 'kept turns')
      if (turns?.length) return { turns, raw }
    } catch {
      // A record that can't be read is removed like a damaged one.
    }
    tryRemove(this.store, storageKey)
    return { turns: null, raw: null }
  }

  /**
   * Moves a conversation to the start of the index, and deletes the turns of the oldest ones. The index is read each
   * time, because other windows write it, too.
   */
  private moveToFrontOfIndex(conversationId: string): void {
    const index = [conversationId, ...this.readIndex().filter(id => id !== conversationId)]
    this.store.set(indexKey(this.desktopFingerprint), JSON.stringify(index.slice(0, MAX_CONVERSATIONS)))
    for (const id of index.slice(MAX_CONVERSATIONS))
      this.deleteStoredTurns(recordKey(this.desktopFingerprint, id))
  }

  /** Ids of the conversations whose turns are stored. The one that was written last comes first. */
  private readIndex(): string[] {
    const stored = this.store.get(indexKey(this.desktopFingerprint))
    return readJson(list(text), stored, 'kept turns index') ?? []
  }
}

function tryRemove(store: KeyValueStore, key: string): boolean {
  try {
    store.remove(key)
    return true
  } catch {
    return false
  }
}

function recordKey(desktopFingerprint: string, conversationId: string): string {
  return `${indexKey(desktopFingerprint)}.${conversationId}`
}

const TURNS_KEY = /^tarn\.mobile\..+\.turns(\.|$)/
const RECORD_KEY = /^tarn\.mobile\..+\.turns\./

function indexKey(desktopFingerprint: string): string {
  return `tarn.mobile.${desktopFingerprint}.turns`
}

function turnsToStore(turns: readonly Turn[]): Turn[] {
  return turns.filter(({ id }) => !id.startsWith(PENDING_PREFIX)).slice(-MAX_TURNS)
}

/** Leaves out the oldest turns until the text is within the limit. The newest turn is always included. */
function serializeNewestTurns(turns: readonly Turn[]): string {
  const json = JSON.stringify(turns)
  return json.length > MAX_STORED_CHARS && turns.length > 1 ? serializeNewestTurns(turns.slice(1)) : json
}

export interface PlainTextMessage {
  id: string
  role: string
  text: string
}

/** Creates turns from plain messages, for conversations that have no turns. The app doesn't need this yet. */
export function turnsFromMessages(plainMessages: readonly PlainTextMessage[]): Turn[] {
  const turns: Turn[] = []
  for (const { id, role, text } of plainMessages) {
    const isUser = role === 'user'
    const last = turns.at(-1)
    const turn = isUser || !last ? { id, items: [], copyText: '' } : last
    if (turn !== last) turns.push(turn)
    if (isUser) turn.items.push({ type: 'user', id, text, at: 0 })
    else {
      turn.items.push({ type: 'text', id, text, fileScope: {} })
      turn.copyText = turn.copyText ? `${turn.copyText}\n\n${text}` : text
    }
  }
  return turns
}
