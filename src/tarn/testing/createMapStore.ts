// A store for tests that writes to a map. The map keeps its content when the test restarts the app.
import type { KeyValueStore } from '../storageInterfaces'

export function createMapStore(texts: Map<string, string>): KeyValueStore {
  return {
    get: key => texts.get(key) ?? null,
    set: (key, value) => void texts.set(key, value),
    remove: key => void texts.delete(key),
    keys: () => [...texts.keys()],
  }
}
