// The phone's key-value store. Reads are synchronous so that the first frame already shows saved state.
import { createMMKV } from 'react-native-mmkv'

export interface KeyValueStore {
  get(key: string): string | null
  set(key: string, text: string): void
  remove(key: string): void
  keys(): string[]
}

export function openKeyValueStore(id: string): KeyValueStore {
  const mmkv = createMMKV({ id })
  return {
    get: key => mmkv.getString(key) ?? null,
    set: (key, text) => mmkv.set(key, text),
    remove: key => {
      mmkv.remove(key)
    },
    keys: () => mmkv.getAllKeys(),
  }
}

export const appKeyValueStore = openKeyValueStore('tarn')
