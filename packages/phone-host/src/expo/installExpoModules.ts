// The native part of Expo: its base classes, and each native module of the build with exactly the functions that its
// Kotlin or Swift source defines.
import { randomUUID } from 'node:crypto'
import type { SimulatedAppHost } from '../appHost.ts'
import type { JsEngineValue } from '../engine/jsEngine.ts'
import type { PhonePlatform } from '../simulatedPhone.ts'
import { checkArguments } from './checkArguments.ts'
import { createModuleImplementations } from './moduleImplementations.ts'
import type {
  ExpoFunctionDefinition,
  ExpoModuleDefinition,
  ExpoModuleMembers,
} from './readModuleDefinitions.ts'

/**
 * Kept as source text because the classes have to be created inside the app's engine.
 * `startObserving` runs when an event gets its first listener and `stopObserving` when its last
 * one is removed. `emit` goes through a copy of the listeners, so one may remove itself while it
 * is being called.
 */
const BASE_CLASSES_SOURCE = `(() => {
  class EventEmitter {
    #listeners = new Map()
    addListener(eventName, listener) {
      if (typeof listener !== 'function') throw new TypeError('addListener needs a function')
      if (!this.#listeners.has(eventName)) this.#listeners.set(eventName, new Set())
      const listeners = this.#listeners.get(eventName).add(listener)
      if (listeners.size === 1) this.startObserving?.(eventName)
      return { remove: () => this.removeListener(eventName, listener) }
    }
    removeListener(eventName, listener) {
      const listeners = this.#listeners.get(eventName)
      if (listeners?.delete(listener) && listeners.size === 0) this.stopObserving?.(eventName)
    }
    removeAllListeners(eventName) { this.#listeners.delete(eventName) }
    emit(eventName, ...args) {
      for (const listener of [...(this.#listeners.get(eventName) ?? [])]) listener.call(this, ...args)
    }
    listenerCount(eventName) { return this.#listeners.get(eventName)?.size ?? 0 }
  }
  class NativeModule extends EventEmitter {}
  class SharedObject extends EventEmitter { release() {} }
  class SharedRef extends SharedObject {}
  return { EventEmitter, NativeModule, SharedObject, SharedRef }
})()`

/** Matches a first parameter that stands for the object whose method is called. The app doesn't pass that parameter. */
const SELF_PARAMETER =
  /^(\w+|\w+:\s*\w*(File|Directory|Task|Response|Request|Handle|Context|Image|Asset|Album|Query|Player|Picture|Watcher|Ref|State)\w*)$/

/** Error messages of both systems for a server that can't be reached. */
const CONNECTION_ERRORS: Record<PhonePlatform, string> = {
  android: 'java.net.ConnectException: Failed to connect to the address',
  ios: 'Could not connect to the server.',
}

/**
 * Puts the `expo` object into the app's global scope. The definitions decide which modules,
 * functions, classes and views exist; the implementations only supply behavior. A module is built
 * when the app first asks for it, and each call into it passes through `createFunction`, which
 * checks arguments, runs the implementation and moves results and errors into the engine.
 */
export function installExpoModules(
  host: SimulatedAppHost,
  definitions: Record<string, ExpoModuleDefinition>,
): void {
  const { app, device, problems } = host
  const classes = app.evaluateCode(BASE_CLASSES_SOURCE)
  const createdModules = new Map<string, JsEngineValue>()
  const implementations = createModuleImplementations(host, name => getModule(name))

  /** Adds the name of the failed function to the error message, as Expo does. */
  const wrapError = (name: string, failure: unknown) => {
    // For `FileSystem.info`, Android names the function in full, while iOS uses only the part
    // after the last dot, `info`.
    const call =
      device.platform === 'android'
        ? `Call to function '${name}' has been rejected.`
        : `Calling the '${name.split('.').at(-1)}' function has failed`
    // A thrown value without a message, such as a string, is shown as text.
    const { message = String(failure), code } = failure as { message?: string; code?: string }
    // Node's `fetch` reports an unreachable server as "fetch failed", which an app never sees on a
    // phone, so the platform's own wording takes its place.
    const cause = message === 'fetch failed' ? CONNECTION_ERRORS[device.platform] : message
    // The code is added only if there was one; `Object.assign` ignores the `false` that is left
    // otherwise.
    return Object.assign(new Error(`${call}\n→ Caused by: ${cause}`), code !== undefined && { code })
  }

  const createFunction = (
    types: ExpoModuleDefinition['types'],
    name: string,
    definition: ExpoFunctionDefinition,
    implementation: JsEngineValue,
    isMethod = false,
  ) =>
    function call(this: JsEngineValue, ...args: JsEngineValue[]): JsEngineValue {
      // A definition that starts with `file: FileSystemFile` counts the object itself as a
      // parameter, so `this` is put in front for the check. The implementation below still gets
      // only what the app passed.
      const all = isMethod && SELF_PARAMETER.test(definition.takes[0] ?? '') ? [this, ...args] : args
      checkArguments(types, name, definition, all, what => problems.add(`A phone refuses: ${what}.`))
      // A function that is defined but not implemented is noted as a problem and then gives
      // undefined, so the app runs on.
      if (!implementation) problems.add(`The phone host has no answer for ${name}.`)
      if (definition.isAsync)
        return app.copyIntoEngine(
          (async () => implementation?.apply(this, args))().catch(failure =>
            Promise.reject(wrapError(name, failure)),
          ),
        )
      try {
        return app.copyIntoEngine(implementation?.apply(this, args))
      } catch (failure) {
        // Errors of synchronous functions take the same way into the engine as results do.
        throw app.copyIntoEngine(wrapError(name, failure))
      }
    }

  const createClass = (
    module: ExpoModuleDefinition,
    name: string,
    { functions, values }: ExpoModuleMembers,
    implementation: JsEngineValue,
  ) => {
    // The class is made by code that runs in the engine, so that it can extend the engine's
    // `SharedObject`. `super()` has to come first, because `construct` then stores its values on
    // the finished object.
    const type = app.evaluateCode(
      '(base => construct => class extends base { constructor(...args) { super(); construct(this, args) } })',
    )(classes.SharedObject)((self: JsEngineValue, args: JsEngineValue[]) =>
      implementation.construct?.(self, ...args),
    )
    // The evaluated class has no name of its own.
    Object.defineProperty(type, 'name', { value: name })
    for (const [method, definition] of Object.entries(functions))
      (definition.isStatic ? type : type.prototype)[method] = createFunction(
        module.types,
        `${name}.${method}`,
        definition,
        implementation[method],
        true,
      )
    for (const value of values) {
      const getter = implementation.get?.[value]
      // A value without a getter is simply left undefined on the object.
      if (getter)
        Object.defineProperty(type.prototype, value, {
          // The getter receives the object as an argument, not as `this`, which is how the `get`
          // entries are written.
          get(this: JsEngineValue) {
            return app.copyIntoEngine(getter(this))
          },
        })
    }
    return type
  }

  function getModule(name: string): JsEngineValue {
    if (createdModules.has(name)) return createdModules.get(name)
    const definition = definitions[name]
    // An unknown name gives undefined, so the app can test whether a module exists.
    if (!definition) return undefined
    const implementation = implementations[name] ?? {}
    const module = new classes.NativeModule()
    // Stored before it is filled, so that asking for the same module meanwhile returns this object
    // and doesn't build a second one.
    createdModules.set(name, module)
    for (const [key, each] of Object.entries(definition.functions))
      module[key] = createFunction(definition.types, `${name}.${key}`, each, implementation[key])
    // Declares the values first, so that the key exists even without a constant. The constants
    // must come after this, or they would be erased.
    for (const key of definition.values) module[key] = undefined
    for (const [key, value] of Object.entries(implementation.constants ?? {}))
      module[key] = app.copyIntoEngine(value)
    // Without an implementation the class still exists, and its methods report the missing answer
    // when called.
    for (const [key, members] of Object.entries(definition.classes))
      module[key] = createClass(definition, key, members, implementation[key] ?? {})
    module.ViewPrototypes = app.copyIntoEngine(
      Object.fromEntries(
        Object.entries(definition.views).flatMap(([view, { functions }]) => {
          const methods = Object.entries(functions).map(([key, each]) => [
            key,
            createFunction(definition.types, `${view}.${key}`, each, undefined),
          ])
          // The methods are found both under the module's name and under module and view: view
          // `Map` of module `Maps` is listed as `Maps` and `Maps_Map`. They have no
          // implementation, so calling one adds a problem.
          return [name, `${name}_${view}`].map(key => [key, Object.fromEntries(methods)])
        }),
      ),
    )
    return module
  }

  app.global.expo = Object.assign(new app.global.Object(), classes, {
    modules: new Proxy(new app.global.Object(), {
      // Building happens here, on first access. Symbols, which engines look up on their own, are
      // no module names.
      get: (_, name) => (typeof name === 'string' ? getModule(name) : undefined),
      // Answers from the definitions, so testing for a module doesn't build it.
      has: (_, name) => name in definitions,
    }),
    uuidv4: () => randomUUID(),
    getViewConfig: (module: string, view?: string) => {
      const views = definitions[module]?.views ?? {}
      // Without a view name, the first view of the module is taken.
      const viewDefinition = view ? views[view] : Object.values(views)[0]
      if (!viewDefinition) {
        problems.add(`The app draws ${module} ${view ?? ''}, which no native module defines.`)
        return null
      }
      // Only the first letter changes: `onLoad` becomes `topOnLoad`, while `registrationName`
      // keeps `onLoad`.
      const eventOf = (event: string) => `top${event[0]!.toUpperCase()}${event.slice(1)}`
      return app.copyIntoEngine({
        validAttributes: Object.fromEntries(viewDefinition.props.map(prop => [prop, true])),
        directEventTypes: Object.fromEntries(
          viewDefinition.events.map(event => [eventOf(event), { registrationName: event }]),
        ),
      })
    },
    installOnUIRuntime: () => {},
    cacheDir: device.folderUrl('cache'),
    documentsDir: device.folderUrl('documents'),
  })
}
