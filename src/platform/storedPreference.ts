// A preference of the user. It is stored on this phone under one key, and survives updates of the app.
//
// const density = storedPreference('density', parseOneOf('roomy', 'tight'), 'roomy')
// const [value, setValue] = usePreference(density)
import { useSyncExternalStore } from 'react'
import { currentBrowserWindow } from './currentBrowserWindow'
import { appKeyValueStore } from './store'

interface StoredPreference<Value> {
  /** Returns the same object until the value changes. */
  get(): Value
  /**
   * Reads the value from the store again. Call this before you change a part of the value, because another browser
   * window may have changed it.
   */
  readLatest(): Value
  set(next: Value): void
  /** Deletes the stored value, so that the default applies, even if a later version changes the default. */
  reset(): void
  subscribe(listener: () => void): () => void
}

/**
 * Converts a stored value, which may be from an earlier version. Returns null if it is unusable. `storedValue` is the
 * parsed JSON, or the text itself if it isn't JSON. `source` identifies the preference in developer messages.
 */
type ParsePreference<Value> = (storedValue: unknown, source: string) => Value | null

/**
 * Functions that check whether another window has changed a preference. There is one for each preference that was read.
 */
const refreshCallbacks: (() => void)[] = []

function refreshAll(): void {
  for (const refresh of refreshCallbacks) refresh()
}

/** For a preference whose value is one of these words. */
export function parseOneOf<const Word extends string>(
  ...allowedValues: readonly Word[]
): ParsePreference<Word> {
  return storedValue => allowedValues.find(word => word === storedValue) ?? null
}

/**
 * The value is read when it is first needed. `serialize` converts values that JSON can't represent. If storing fails,
 * the value is kept until the app is closed.
 */
export function storedPreference<Value>(
  key: string,
  parse: ParsePreference<Value>,
  fallback: NoInfer<Value>,
  serialize: (value: Value) => unknown = value => value,
): StoredPreference<Value> {
  const listeners = new Set<{ notify: () => void }>()
  /** The current value, and the stored text at the time when it was read or set. */
  let cached: { value: Value; text: string | null } | undefined

  function readText(): string | null {
    try {
      return appKeyValueStore.get(key)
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
    for (const { notify } of [...listeners]) notify()
  }

  function update(value: Value, write: () => void): void {
    try {
      write()
    } catch {
      // Ignore the failure. The value is kept until the app is closed.
    }
    cacheValue(value, readText())
    notifyListeners()
  }

  function cacheValue(value: Value, text: string | null): void {
    if (!cached && refreshCallbacks.push(refresh) === 1) currentBrowserWindow.onStorageChange(refreshAll)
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
      const serialized = serialize(next)
      update(next, () =>
        appKeyValueStore.set(key, typeof serialized === 'string' ? serialized : JSON.stringify(serialized)),
      )
    },
    reset: () => update(fallback, () => appKeyValueStore.remove(key)),
    subscribe(listener) {
      const entry = { notify: listener }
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

/** Returns a function that returns the preference of one owner, usually a computer. */
export function storedPreferenceByOwner<Value>(
  prefix: string,
  parse: ParsePreference<Value>,
  fallback: NoInfer<Value>,
): (owner: string) => StoredPreference<Value> {
  const preferences = new Map<string, StoredPreference<Value>>()
  return owner => {
    const existing = preferences.get(owner)
    if (existing) return existing
    const preference = storedPreference<Value>(
      prefix + owner,
      storedValue => parse(storedValue, prefix),
      fallback,
    )
    preferences.set(owner, preference)
    return preference
  }
}

export function usePreference<Value>(
  preference: StoredPreference<Value>,
): readonly [Value, (next: Value) => void] {
  return [useSyncExternalStore(preference.subscribe, preference.get, preference.get), preference.set]
}
