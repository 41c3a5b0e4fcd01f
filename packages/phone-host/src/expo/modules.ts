// The native half of Expo: its classes, and each module that the build links, with exactly the functions of its
// Kotlin or Swift definition.
import { randomUUID } from 'node:crypto'
import type { Platform } from '../device.ts'
import type { Foreign } from '../engine/engine.ts'
import type { Host } from '../host.ts'
import { answersOf } from './answers.ts'
import { checkArguments } from './arguments.ts'
import type { FunctionDefinition, Members, ModuleDefinition } from './definitions.ts'

/**
 * Puts the global `expo` object into the app, with base classes that are evaluated inside the
 * app's own engine and modules that are built when the app first reads them. A module combines two
 * sources: its definition decides which members exist, and the host's answers decide what they do.
 * Calls pass through one wrapper, which checks the arguments, runs the answer and words a failure
 * as the platform would. Mismatches are collected in `complaints` while the app keeps running.
 * Built modules are cached, so listeners registered on one stay reachable.
 */
const CLASSES = `(() => {
  class EventEmitter {
    #listeners = new Map()
    addListener(name, listener) {
      if (typeof listener !== 'function') throw new TypeError('addListener needs a function')
      if (!this.#listeners.has(name)) this.#listeners.set(name, new Set())
      const set = this.#listeners.get(name).add(listener)
      if (set.size === 1) this.startObserving?.(name)
      return { remove: () => this.removeListener(name, listener) }
    }
    removeListener(name, listener) {
      const set = this.#listeners.get(name)
      if (set?.delete(listener) && set.size === 0) this.stopObserving?.(name)
    }
    removeAllListeners(name) { this.#listeners.delete(name) }
    emit(name, ...given) { for (const listener of [...(this.#listeners.get(name) ?? [])]) listener.call(this, ...given) }
    listenerCount(name) { return this.#listeners.get(name)?.size ?? 0 }
  }
  class NativeModule extends EventEmitter {}
  class SharedObject extends EventEmitter { release() {} }
  class SharedRef extends SharedObject {}
  return { EventEmitter, NativeModule, SharedObject, SharedRef }
})()`

/** The first parameter of a class's function is the object itself. */
const ITSELF =
  /^(\w+|\w+:\s*\w*(File|Directory|Task|Response|Request|Handle|Context|Image|Asset|Album|Query|Player|Picture|Watcher|Ref|State)\w*)$/

/** What the systems say of an address that can't be reached. */
const UNREACHED: Record<Platform, string> = {
  android: 'java.net.ConnectException: Failed to connect to the address',
  ios: 'Could not connect to the server.',
}

export function installExpo(host: Host, definitions: Record<string, ModuleDefinition>): void {
  const { app, device, complaints } = host
  const classes = app.run(CLASSES)
  // Modules by name. The app must get the same object at every read, because an emitter keeps its
  // listeners in the instance.
  const made = new Map<string, Foreign>()
  // `moduleOf` reads `answers`, which has no value until this call returns. The lookup may
  // therefore be stored by `answersOf` but not used for a defined module while it runs.
  const answers = answersOf(host, name => moduleOf(name))

  /** In words about the call, as Expo does. */
  const wrapped = (name: string, failure: unknown) => {
    // For `ExpoCrypto.digestString`, Android names the function in full and iOS says just
    // `digestString`.
    const call =
      device.platform === 'android'
        ? `Call to function '${name}' has been rejected.`
        : `Calling the '${name.split('.').at(-1)}' function has failed`
    // Something thrown without a message, such as a plain string, is turned into text.
    const { message = String(failure), code } = failure as { message?: string; code?: string }
    // "fetch failed" is what Node's fetch says when no connection is made, which a phone would
    // never say.
    const cause = message === 'fetch failed' ? UNREACHED[device.platform] : message
    // `Object.assign` skips `false`, so the error has a `code` property only if the failure had
    // one.
    return Object.assign(new Error(`${call}\n→ Caused by: ${cause}`), code !== undefined && { code })
  }

  // Wraps one answer for the app. It returns a `function` and not an arrow, because methods of
  // shared objects need the `this` of the call.
  const callable = (
    types: ModuleDefinition['types'],
    name: string,
    definition: FunctionDefinition,
    answer: Foreign,
    isMethod = false,
  ) =>
    function call(this: Foreign, ...given: Foreign[]): Foreign {
      // The source of a method can list the object as its first parameter, as in "file:
      // FileSystemFile", although the app doesn't pass it. Adding `this` lines the arguments up
      // with `takes`. The answer itself still gets `given` alone.
      const all = isMethod && ITSELF.test(definition.takes[0] ?? '') ? [this, ...given] : given
      // A refused argument is recorded, and the call goes on to the answer.
      checkArguments(types, name, definition, all, what => complaints.add(`A phone refuses: ${what}.`))
      // Reported when the function is called, not when the module is built, so functions that the
      // app leaves alone cause no complaint. The call then yields undefined.
      if (!answer) complaints.add(`The phone host has no answer for ${name}.`)
      // The inner async function also turns an answer that throws immediately into a rejection, so
      // the app has just one kind of failure to handle.
      if (definition.isAsync)
        return app.give(
          (async () => answer?.apply(this, given))().catch(failure => Promise.reject(wrapped(name, failure))),
        )
      try {
        return app.give(answer?.apply(this, given))
      } catch (failure) {
        throw app.give(wrapped(name, failure))
      }
    }

  // Creates a class that the app can instantiate or extend. Its constructor passes nothing to the
  // base class and then lets the answer's `construct`, if there is one, set up the new object.
  const classOf = (module: ModuleDefinition, name: string, { functions, values }: Members, own: Foreign) => {
    const type = app.run(
      '(base => construct => class extends base { constructor(...given) { super(); construct(this, given) } })',
    )(classes.SharedObject)((self: Foreign, given: Foreign[]) => own.construct?.(self, ...given))
    // A class's `name` is read-only, so a plain assignment would throw.
    Object.defineProperty(type, 'name', { value: name })
    for (const [method, definition] of Object.entries(functions))
      (definition.isStatic ? type : type.prototype)[method] = callable(
        module.types,
        `${name}.${method}`,
        definition,
        own[method],
        true,
      )
    // A value without a reader gets no property at all and reads as undefined, without a
    // complaint.
    for (const value of values) {
      const read = own.get?.[value]
      if (read)
        Object.defineProperty(type.prototype, value, {
          get(this: Foreign) {
            return app.give(read(this))
          },
        })
    }
    return type
  }

  // Returns undefined for a name without a definition, so the app can test whether an optional
  // module exists.
  function moduleOf(name: string): Foreign {
    if (made.has(name)) return made.get(name)
    const definition = definitions[name]
    if (!definition) return undefined
    const own = answers[name] ?? {}
    const module = new classes.NativeModule()
    // Stored before its members are added, so a lookup during the building finds this object and
    // doesn't start a second one.
    made.set(name, module)
    for (const [key, each] of Object.entries(definition.functions))
      module[key] = callable(definition.types, `${name}.${key}`, each, own[key])
    // Makes the name exist even if there is no constant for it. The next loop overwrites it where
    // there is one, so the two must stay in this order.
    for (const key of definition.values) module[key] = undefined
    for (const [key, value] of Object.entries(own.constants ?? {})) module[key] = app.give(value)
    for (const [key, members] of Object.entries(definition.classes))
      module[key] = classOf(definition, key, members, own[key] ?? {})
    module.ViewPrototypes = app.give(
      Object.fromEntries(
        Object.entries(definition.views).flatMap(([view, { functions }]) => {
          // Functions of views are given no answer, so calling one leads to a complaint.
          const methods = Object.entries(functions).map(([key, each]) => [
            key,
            callable(definition.types, `${view}.${key}`, each, undefined),
          ])
          return [name, `${name}_${view}`].map(key => [key, Object.fromEntries(methods)])
        }),
      ),
    )
    return module
  }

  app.global.expo = Object.assign(new app.global.Object(), classes, {
    modules: new Proxy(new app.global.Object(), {
      // Symbols, which engines look up on their own, don't count as module names.
      get: (_, name) => (typeof name === 'string' ? moduleOf(name) : undefined),
      // Answers from the definitions, without building the module.
      has: (_, name) => name in definitions,
    }),
    uuidv4: () => randomUUID(),
    getViewConfig: (module: string, view?: string) => {
      const views = definitions[module]?.views ?? {}
      // Without a view name, the first view of the definition is meant.
      const found = view ? views[view] : Object.values(views)[0]
      if (!found) {
        complaints.add(`The app draws ${module} ${view ?? ''}, which no native module defines.`)
        return null
      }
      // Turns "onLoad" into "topOnLoad", the name under which the event is sent to the view.
      const eventOf = (event: string) => `top${event[0]!.toUpperCase()}${event.slice(1)}`
      return app.give({
        validAttributes: Object.fromEntries(found.props.map(prop => [prop, true])),
        directEventTypes: Object.fromEntries(
          found.events.map(event => [eventOf(event), { registrationName: event }]),
        ),
      })
    },
    installOnUIRuntime: () => {},
    cacheDir: device.address('cache'),
    documentsDir: device.address('documents'),
  })
}
