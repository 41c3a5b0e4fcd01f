// A store that lies in a map, for tests: what stands there outlives the app of a test.
import type { KeyValueStore } from '../storageInterfaces'

export function createMapStore(texts: Map<string, string>): KeyValueStore {
  return {
    get: key => texts.get(key) ?? null,
    set: (key, value) => void texts.set(key, value),
    remove: key => void texts.delete(key),
    keys: () => [...texts.keys()],
  }
}
