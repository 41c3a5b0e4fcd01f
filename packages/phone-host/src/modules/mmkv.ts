// An in-memory version of react-native-mmkv, the app's key-value store. Values are stored before the call returns.

import type { SimulatedAppHost } from '../appHost.ts'
import type { JsEngineValue } from '../engine/jsEngine.ts'
import { createNoOpFunctions } from './noOpFunctions.ts'

/** Creates the native module through which react-native-mmkv opens its stores. */
export function createNitroModule(host: SimulatedAppHost): Record<string, JsEngineValue> {
  const { app, device } = host
  // Gives the object the engine's own prototype. The members are assigned as they are, without the
  // wrapper that other native modules get, so functions that return arrays or objects have to copy
  // them into the engine.
  const createObject = (members: object) => Object.assign(new app.global.Object(), members)

  const openStore = ({ id }: { id: string }) => {
    // The entries live on the device. Opening the same id again finds the earlier values, and two
    // open stores with one id share their entries.
    const entries = device.mmkvStores.get(id) ?? new Map<string, unknown>()
    device.mmkvStores.set(id, entries)
    // A value of another type reads as undefined: after `set('count', 5)`, getString('count')
    // gives undefined and getNumber('count') gives 5.
    const createGetter = (type: string) => (key: string) =>
      typeof entries.get(key) === type ? entries.get(key) : undefined
    const store = createObject({
      id,
      isReadOnly: false,
      isEncrypted: false,
      // Throws the engine's own Error, so that `instanceof Error` holds in the app's code.
      set: (key: string, value: unknown) => {
        if (value === undefined || value === null || key === '')
          throw new app.global.Error(`A phone's store refuses the value ${value} under "${key}".`)
        entries.set(key, value)
      },
      getBoolean: createGetter('boolean'),
      getString: createGetter('string'),
      getNumber: createGetter('number'),
      getBuffer: createGetter('object'),
      contains: (key: string) => entries.has(key),
      remove: (key: string) => entries.delete(key),
      getAllKeys: () => app.copyIntoEngine([...entries.keys()]),
      clearAll: () => entries.clear(),
      addOnValueChangedListener: () => app.copyIntoEngine({ remove: () => {} }),
      ...createNoOpFunctions('trim checkContentChanged'),
    })
    // Defined as getters because a value assigned in createObject would stay at the count from
    // when the store was opened.
    for (const name of ['length', 'size', 'byteSize'])
      Object.defineProperty(store, name, { get: () => entries.size })
    return store
  }

  const factories: Record<string, () => object> = {
    MMKVFactory: () => ({
      defaultMMKVInstanceId: 'mmkv.default',
      initializeMMKV: () => {},
      createMMKV: openStore,
      deleteMMKV: (id: string) => device.mmkvStores.delete(id),
      existsMMKV: (id: string) => device.mmkvStores.has(id),
    }),
    MMKVPlatformContext: () => ({
      getBaseDirectory: () => device.folder,
      getAppGroupDirectory: () => undefined,
    }),
  }
  return {
    // The app finds NitroModulesProxy on its global object only after it has called this function.
    install: () => {
      app.global.NitroModulesProxy = createObject({
        buildType: 'release',
        createHybridObject: (name: string) => createObject(factories[name]!()),
        hasHybridObject: (name: string) => name in factories,
        isHybridObject: () => true,
        hasNativeState: () => true,
        box: (value: unknown) => app.copyIntoEngine({ unbox: () => value }),
        updateMemorySize: () => {},
      })
    },
  }
}
