// The key-value store of react-native-mmkv, in the phone's memory: what is set is there before the call returns.
import type { Foreign } from '../engine/engine.ts'
import type { Host } from '../host.ts'
import { ignores } from './ignores.ts'

export function mmkvModules(host: Host): Record<string, Foreign> {
  const { app, device } = host
  const object = (members: object) => Object.assign(new app.global.Object(), members)

  const storeOf = ({ id }: { id: string }) => {
    const held = device.stores.get(id) ?? new Map<string, unknown>()
    device.stores.set(id, held)
    const read = (type: string) => (key: string) =>
      typeof held.get(key) === type ? held.get(key) : undefined
    const store = object({
      id,
      isReadOnly: false,
      isEncrypted: false,
      set: (key: string, value: unknown) => {
        if (value === undefined || value === null || key === '')
          throw new app.global.Error(`A phone's store refuses the value ${value} under "${key}".`)
        held.set(key, value)
      },
      getBoolean: read('boolean'),
      getString: read('string'),
      getNumber: read('number'),
      getBuffer: read('object'),
      contains: (key: string) => held.has(key),
      remove: (key: string) => held.delete(key),
      getAllKeys: () => app.give([...held.keys()]),
      clearAll: () => held.clear(),
      addOnValueChangedListener: () => app.give({ remove: () => {} }),
      ...ignores('trim checkContentChanged'),
    })
    for (const name of ['length', 'size', 'byteSize'])
      Object.defineProperty(store, name, { get: () => held.size })
    return store
  }

  const factories: Record<string, () => object> = {
    MMKVFactory: () => ({
      defaultMMKVInstanceId: 'mmkv.default',
      initializeMMKV: () => {},
      createMMKV: storeOf,
      deleteMMKV: (id: string) => device.stores.delete(id),
      existsMMKV: (id: string) => device.stores.has(id),
    }),
    MMKVPlatformContext: () => ({
      getBaseDirectory: () => device.folder,
      getAppGroupDirectory: () => undefined,
    }),
  }
  return {
    install: () => {
      app.global.NitroModulesProxy = object({
        buildType: 'release',
        createHybridObject: (name: string) => object(factories[name]!()),
        hasHybridObject: (name: string) => name in factories,
        isHybridObject: () => true,
        hasNativeState: () => true,
        box: (value: unknown) => app.give({ unbox: () => value }),
        updateMemorySize: () => {},
      })
    },
  }
}
