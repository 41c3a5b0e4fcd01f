// The browser's local storage. In Node, where the tests run, the data is only in memory.
import type { KeyValueStore } from './store'

export type { KeyValueStore }

const PREFIX = 'tarn:'

function createBrowserStore(storage: Storage): KeyValueStore {
  return {
    get: key => storage.getItem(PREFIX + key),
    set: (key, text) => storage.setItem(PREFIX + key, text),
    remove: key => storage.removeItem(PREFIX + key),
    keys: () =>
      Array.from({ length: storage.length }, (_, i) => storage.key(i) ?? '')
        .filter(key => key.startsWith(PREFIX))
        .map(key => key.slice(PREFIX.length)),
  }
}

export function createMemoryStore(): KeyValueStore {
  const texts = new Map<string, string>()
  return {
    get: key => texts.get(key) ?? null,
    set: (key, text) => {
      texts.set(key, text)
    },
    remove: key => {
      texts.delete(key)
    },
    keys: () => [...texts.keys()],
  }
}

function getLocalStorage(): Storage | null {
  try {
    return typeof window === 'undefined' ? null : window.localStorage
  } catch {
    return null
  }
}

const storage = getLocalStorage()

/**
 * False in browsers that don't let pages store anything. The app still works there, but loses its data when it is
 * closed.
 */
export const isStorageAllowed = storage !== null
export const appKeyValueStore: KeyValueStore = storage ? createBrowserStore(storage) : createMemoryStore()
