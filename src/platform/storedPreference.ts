// What the user chose and this phone keeps, through updates too: one value under one key.
//
//   const density = keptChoice('density', oneOf('roomy', 'tight'), 'roomy')
//   const [now, choose] = useKept(density)
import { useSyncExternalStore } from 'react'
import { browserWindowSync } from './otherBrowserWindows'
import { store } from './store'

interface StoredPreference<Value> {
  /** The same object until it changes. */
  get(): Value
  /** For whoever changes a part of it: what another window of the browser has just written stays. */
  readLatest(): Value
  set(next: Value): void
  /** Back to the default, whatever that is in later versions. */
  reset(): void
  subscribe(listener: () => void): () => void
}

/** Makes the choice of what was kept, in this version or an earlier one: JSON, or else the text itself. Null when
 * nothing usable is there. `source` names it to developers. */
type ParsePreference<Value> = (kept: unknown, source: string) => Value | null

/** Of every choice that was read: each looks whether another window has changed it. */
const refreshCallbacks: (() => void)[] = []

function refreshAll(): void {
  for (const read of refreshCallbacks) read()
}

/** A choice between words, which are kept as they are. */
export function parseOneOf<const Word extends string>(
  ...allowedValues: readonly Word[]
): ParsePreference<Word> {
  return kept => allowedValues.find(word => word === kept) ?? null
}

/**
 * It is read when somebody first asks for it. `serialize` gives what is kept of a value that JSON can't hold.
 * A store that is full or forbidden costs nothing but the next start: the choice then holds until the app ends.
 */
export function storedPreference<Value>(
  key: string,
  parse: ParsePreference<Value>,
  fallback: NoInfer<Value>,
  serialize: (value: Value) => unknown = value => value,
): StoredPreference<Value> {
  const listeners = new Set<{ tell: () => void }>()
  /** With the text that was stored when it was read or set. */
  let cached: { value: Value; text: string | null } | undefined

  function readText(): string | null {
    try {
      return store.get(key)
    } catch {
      return null
    }
  }

  function parseText(text: string | null): Value {
    try {
      return (text === null ? null : parse(parseJsonOrText(text), key)) ?? fallback
    } catch {
      return fallback
    }
  }

  function notifyListeners(): void {
    for (const { tell } of [...listeners]) tell()
  }

  function update(value: Value, write: () => void): void {
    try {
      write()
    } catch {
      // It holds until the app ends.
    }
    cacheValue(value, readText())
    notifyListeners()
  }

  function cacheValue(value: Value, text: string | null): void {
    if (!cached && refreshCallbacks.push(refresh) === 1) browserWindowSync.onStorageChange(refreshAll)
    cached = { value, text }
  }

  const get = () => (cached ? cached.value : refresh())

  function refresh(): Value {
    const text = readText()
    if (cached?.text === text) return cached.value
    const hadValue = cached !== undefined
    cacheValue(parseText(text), text)
    if (hadValue) notifyListeners()
    return get()
  }

  return {
    get,
    readLatest: refresh,
    set(next) {
      const kept = serialize(next)
      update(next, () => store.set(key, typeof kept === 'string' ? kept : JSON.stringify(kept)))
    },
    reset: () => update(fallback, () => store.remove(key)),
    subscribe(listener) {
      const entry = { tell: listener }
      listeners.add(entry)
      return () => {
        listeners.delete(entry)
      }
    },
  }
}

function parseJsonOrText(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

/** The same choice for each of several owners, computers mostly: `storedPreferenceByOwner('colour.', …)(computerId)`. */
export function storedPreferenceByOwner<Value>(
  prefix: string,
  parse: ParsePreference<Value>,
  fallback: NoInfer<Value>,
): (owner: string) => StoredPreference<Value> {
  const preferences = new Map<string, StoredPreference<Value>>()
  return owner => {
    const known = preferences.get(owner)
    if (known) return known
    const preference = storedPreference<Value>(prefix + owner, kept => parse(kept, prefix), fallback)
    preferences.set(owner, preference)
    return preference
  }
}

export function usePreference<Value>(
  preference: StoredPreference<Value>,
): readonly [Value, (next: Value) => void] {
  return [useSyncExternalStore(preference.subscribe, preference.get, preference.get), preference.set]
}
