// The native side of react-native-worklets. Worklets are functions that animate views in a second JavaScript engine.
// This class copies worklets and data between both engines, but all other functions stay in their own engine.
import type { SimulatedAppHost } from '../appHost.ts'
import type { NativeView } from '../views/view.ts'
import type { AppJsEngine, JsEngineValue } from './jsEngine.ts'

/** Recreates a value in the given engine. */
type Deserialize = (engine: AppJsEngine) => JsEngineValue

/** A value that can be passed between the engines. The app only has an empty object that stands for it. */
interface Serializable {
  /**
   * Builds the value for the engine that asks. It runs again at each read, unless the value was
   * created as retained.
   */
  deserialize: Deserialize
  /** Set for a function that isn't a worklet, and can therefore only run in its own engine. */
  origin?: { engine: AppJsEngine; fun: JsEngineValue }
  /**
   * Set for a synchronizable: a value that both engines can read and write. If `fixed` is true, the value is always a
   * number or boolean.
   */
  cell?: { value: object; fixed: unknown }
}

/**
 * A `tag` of -1 matches all views. `eventName` is either the bare name or the name with the view's
 * tag in front.
 */
interface EventHandler {
  worklet: object
  eventName: string
  tag: number
}

const FRAME_MS = 16
/** The library's id for the app's engine. The second engine has the id 2. */
const [APP_RUNTIME_ID] = [1, 2]

export class WorkletBridge {
  private readonly host: SimulatedAppHost
  /**
   * Keyed by the object that stands for the value in an engine. The weak keys let an entry go once
   * nothing refers to that object any more.
   */
  private readonly serializables = new WeakMap<object, Serializable>()
  private readonly eventHandlers = new Map<number, EventHandler>()
  private lastHandlerId = 0
  private frameCallbacks: ((now: number) => void)[] = []
  /**
   * Jobs that the second engine queued through `HermesInternal.enqueueJob`. They run only when the
   * host drains this list.
   */
  private microtasks: (() => void)[] = []

  constructor(host: SimulatedAppHost) {
    this.host = host
  }

  /** Adds the native module to the app's engine, and the globals to the second engine. */
  installWorkletGlobals(): void {
    const { app, ui, timers, problems } = this.host
    const nextFrame = (callback: (now: number) => void) => {
      // `push` returns the new length, so only the first request of a frame starts the timer:
      // three requests before the frame give one timer and three callbacks.
      if (this.frameCallbacks.push(callback) === 1) timers.after(FRAME_MS, () => this.runFrameCallbacks())
    }
    const uiSerializers = this.createValueSerializers(ui)
    Object.assign(app.global, {
      __RUNTIME_KIND: 1,
      __RUNTIME_NAME: 'RN',
      __workletsModuleProxy: app.copyIntoEngine(this.createWorkletsModuleProxy(app)),
    })
    Object.assign(ui.global, {
      __RUNTIME_KIND: 2,
      __RUNTIME_NAME: 'UI',
      _WORKLET: true,
      __DEV__: false,
      HermesInternal: ui.copyIntoEngine({ enqueueJob: (job: () => void) => void this.microtasks.push(job) }),
      __drainMicrotasks: () => this.drainMicrotasks(),
      _WORKLETS_BUNDLE_MODE_ENABLED: false,
      _log: () => {},
      _toString: String,
      _getAnimationTimestamp: () => performance.now(),
      // Only the id crosses over. The second engine keeps the callback and looks it up itself when
      // the time has come.
      _scheduleTimeoutCallback: (delay: number, id: number) =>
        timers.after(delay, () => ui.global.__runTimeoutCallback(id)),
      __nativeRequestAnimationFrame: nextFrame,
      requestAnimationFrame: nextFrame,
      performance: ui.copyIntoEngine({ now: () => performance.now() }),
      nativeLoggingHook: (message: string, level: number) => {
        if (level >= 2) problems.add(`A worklet reports: ${message}`)
      },
      ...Object.fromEntries(
        Object.entries(uiSerializers).map(([name, serializer]) => [`_${name}`, serializer]),
      ),
      // A value that already has an entry comes back as it is, so a synchronizable keeps its cell
      // when it is passed on.
      _createSerializableSynchronizable: (value: JsEngineValue) => this.toSerializable(ui, value),
      __workletsModuleProxy: ui.copyIntoEngine(this.createWorkletsModuleProxy(ui)),
    })
  }

  /** Passes an event of a view to the worklets that handle such events. */
  runEventHandlers(view: NativeView, type: string, payload: object): void {
    // `topScroll` becomes `onScroll`. For the view with tag 12, a handler matches if it was
    // registered for `onScroll` or for `12onScroll`, and if its own tag is 12 or -1.
    const name = type.replace(/^top/, 'on')
    const { ui } = this.host
    for (const { worklet, eventName, tag } of this.eventHandlers.values()) {
      if (tag !== -1 && tag !== view.tag) continue
      if (eventName !== name && eventName !== `${view.tag}${name}`) continue
      this.runAndDrainMicrotasks(`A worklet for ${name}`, () =>
        this.deserialize(worklet, ui)(
          performance.now(),
          ui.copyIntoEngine({ ...payload, eventName: name, target: view.tag }),
        ),
      )
    }
  }

  addEventHandler(worklet: object, eventName: string, tag: number): number {
    this.eventHandlers.set(++this.lastHandlerId, { worklet, eventName, tag })
    return this.lastHandlerId
  }

  removeEventHandler(id: number): void {
    this.eventHandlers.delete(id)
  }

  /**
   * Draining right after the work lets promise reactions of a worklet run before control returns
   * to the caller, as they would at the end of a task.
   */
  private runAndDrainMicrotasks(errorContext: string, work: () => unknown): void {
    this.host.runSafely(errorContext, work)
    this.drainMicrotasks()
  }

  private drainMicrotasks(): void {
    // Takes jobs from the front until the list is empty, so a job that another job queues still
    // runs in the same drain. A nested drain takes from the same list and therefore repeats
    // nothing.
    for (let job = this.microtasks.shift(); job; job = this.microtasks.shift())
      this.host.runSafely('A worklet', job)
  }

  private runFrameCallbacks(): void {
    // The list is replaced before any callback runs. A callback that asks for another frame lands
    // in the new list and starts the next timer; otherwise an endless animation would never leave
    // this loop.
    const due = this.frameCallbacks
    this.frameCallbacks = []
    // All callbacks of a frame get the same time, which keeps parallel animations in step.
    const now = performance.now()
    for (const callback of due) this.runAndDrainMicrotasks('A frame of an animation', () => callback(now))
  }

  private createSerializable(
    engine: AppJsEngine,
    deserialize: Deserialize,
    extraFields: Partial<Serializable> = {},
  ): JsEngineValue {
    // The engine gets only a marked, empty object. What it stands for stays on the host side, in
    // `serializables`.
    const reference = new engine.global.Object()
    reference.__serializableRef = true
    this.serializables.set(reference, { deserialize, ...extraFields })
    return reference
  }

  private deserialize(reference: object, engine: AppJsEngine): JsEngineValue {
    const serializableValue = this.serializables.get(reference)
    // Reached for anything without an entry, including numbers and strings: properties, items and
    // arguments must be made serializable before they get here.
    if (!serializableValue) throw new TypeError(`A worklet was given what can't travel: ${String(reference)}`)
    return serializableValue.deserialize(engine)
  }

  /**
   * If `shouldRetain` is true, the value is created only once in each engine, so that all reads return the same object.
   */
  private createRetainedSerializable(
    engine: AppJsEngine,
    shouldRetain: unknown,
    deserialize: Deserialize,
  ): JsEngineValue {
    // One value per engine and not one in total, because an object built for one engine has the
    // wrong prototypes in the other. Testing with `has` also keeps a result of null or undefined.
    const valueByEngine = new Map<AppJsEngine, JsEngineValue>()
    return this.createSerializable(engine, to => {
      if (shouldRetain !== true) return deserialize(to)
      if (!valueByEngine.has(to)) valueByEngine.set(to, deserialize(to))
      return valueByEngine.get(to)
    })
  }

  private toSerializable(from: AppJsEngine, value: JsEngineValue): JsEngineValue {
    // Primitives need no copy for the other engine, so the same value is returned everywhere.
    if (typeof value !== 'function' && (value === null || typeof value !== 'object'))
      return this.createSerializable(from, () => value)
    // Has to come before the function and object cases. A reference would otherwise be wrapped a
    // second time as a plain object, and a proxy for a remote function would lose its origin.
    if (this.serializables.has(value)) return value
    if (typeof value === 'function') return this.toSerializableFunction(from, value)
    const serializers = this.createValueSerializers(from)
    if (Array.isArray(value))
      return serializers.createSerializableArray(value.map(item => this.toSerializable(from, item)))
    // Works from the inside out: for `{ a: 1, b: [2] }`, the 1, the 2 and the array each become a
    // reference before the object does.
    const inner = Object.fromEntries(
      Object.entries(value).map(([key, item]) => [key, this.toSerializable(from, item)]),
    )
    return serializers.createSerializableObject(inner, false, value)
  }

  /** In the other engine, the function is replaced with a proxy that throws when it is called. */
  private toSerializableFunction(from: AppJsEngine, fun: JsEngineValue): JsEngineValue {
    const reference = this.createSerializable(
      from,
      to => {
        // Back in its own engine, the function is the original one again, with the same identity.
        if (to === from) return fun
        const remoteFunction = new Proxy(to.global.__remoteFunctionUnpacker(fun.name), {
          apply: () => {
            // Looked up only when the call happens, since finding the position opens an inspector
            // session.
            const sourceLocation = this.host.problems.sourceLocationOf(fun)
            throw new to.global.Error(
              `A worklet calls ${fun.name} of ${sourceLocation}, which is no worklet.`,
            )
          },
        })
        // The proxy shares the entry of the reference. If a worklet sends it back,
        // `toSerializable` recognizes it, and `scheduleOnRN` finds the original function through
        // `origin`.
        this.serializables.set(remoteFunction, this.serializables.get(reference)!)
        return remoteFunction
      },
      { origin: { engine: from, fun } },
    )
    return reference
  }

  /**
   * Creates the functions that make values serializable, for the JavaScript code of both engines. In the second engine,
   * their names start with an underscore.
   */
  private createValueSerializers(engine: AppJsEngine) {
    // Hands the very same value to both engines, without a copy.
    const plain = (value?: unknown) => this.createSerializable(engine, () => value)
    // Each property value must be a reference, and is rebuilt in the target engine under the same
    // key.
    const deserializeAll = (to: AppJsEngine, properties: object) => {
      const copy = new to.global.Object()
      for (const [key, value] of Object.entries(properties)) copy[key] = this.deserialize(value, to)
      return copy
    }
    return {
      createSerializableNull: () => plain(null),
      createSerializableUndefined: () => plain(),
      createSerializableBoolean: plain,
      createSerializableNumber: plain,
      createSerializableString: plain,
      createSerializableBigInt: plain,
      createSerializableHostObject: plain,
      createSerializableArray: (items: JsEngineValue, shouldRetain?: unknown) => {
        // The items are copied now, so later changes to the caller's array don't reach the value.
        const list = Array.from<object>(items)
        return this.createRetainedSerializable(engine, shouldRetain, to =>
          to.global.Array.from(list, (item: object) => this.deserialize(item, to)),
        )
      },
      createSerializableObject: (properties: object, shouldRetain?: unknown, source?: object) =>
        this.createRetainedSerializable(engine, shouldRetain, to => {
          const copy = deserializeAll(to, properties)
          // `source` is passed only by `toSerializable`. It links the copy to the object it was
          // made from, so that the views can relate the two.
          if (source) this.host.views.registerNodeHandleCopy(copy, source)
          return copy
        }),
      createSerializableWorklet: (properties: object, shouldRetain?: unknown) =>
        this.createRetainedSerializable(engine, shouldRetain, to =>
          to.global.__valueUnpacker(deserializeAll(to, properties)),
        ),
    }
  }

  /**
   * `engine` is the one whose code calls the module: new references are created in it, and values
   * that it reads are rebuilt for it. Each engine therefore needs a proxy of its own.
   */
  private createWorkletsModuleProxy(engine: AppJsEngine): object {
    const { app, ui } = this.host
    const engineOf = (id: number) => (id === APP_RUNTIME_ID ? app : ui)
    // The work waits for a later turn of the event loop, so the caller finishes its current code
    // first.
    const scheduleWork = (work: () => unknown) =>
      setImmediate(() => this.runAndDrainMicrotasks('A worklet', work))
    // Precondition: the reference belongs to a synchronizable, because other entries have no cell.
    const cellOf = (reference: object) => this.serializables.get(reference)!.cell!
    const readCell = (reference: object) => {
      const { value, fixed } = cellOf(reference)
      // A fixed value is stored as it is. Any other is stored as a reference, and is rebuilt for
      // the calling engine at each read.
      return fixed ? value : this.deserialize(value, engine)
    }
    const writeCell = (reference: object, value: object) => {
      // All references to a synchronizable share one cell object, so replacing its value is
      // visible in both engines at once.
      cellOf(reference).value = value
    }
    return {
      ...this.createValueSerializers(engine),
      loadUnpackersWithCode: (...parts: string[]) => {
        // The parts come in groups of three, of which the code and the file name are used. Six
        // parts give the steps 0 and 3; an incomplete group at the end is skipped. The code must
        // evaluate to a function, which is called at once.
        for (let i = 0; i < parts.length - 2; i += 3) ui.evaluateCode(parts[i]!, parts[i + 1])()
      },
      createSerializableTurboModuleLike: (_: object, proto: object) =>
        this.createSerializable(engine, () => proto),
      // Each read makes new bytes, so writing to one copy doesn't change another.
      createSerializableArrayBuffer: (value: ArrayBuffer) =>
        this.createSerializable(engine, to => to.copyBytesIntoEngine(new Uint8Array(value)).buffer),
      createSerializableMap: (keys: object[], values: object[]) =>
        this.createSerializable(engine, to => {
          const map = new to.global.Map()
          // `keys` and `values` run in parallel: the key at index i belongs to the value at index
          // i.
          for (const [i, key] of keys.entries())
            map.set(this.deserialize(key, to), this.deserialize(values[i]!, to))
          return map
        }),
      createSerializableSet: (values: object[]) =>
        this.createSerializable(
          engine,
          to => new to.global.Set(values.map(value => this.deserialize(value, to))),
        ),
      createSerializableRegExp: (pattern: string, flags: string) =>
        this.createSerializable(engine, to => new to.global.RegExp(pattern, flags)),
      // The stack is overwritten so that the error shows where it first arose and not where it was
      // rebuilt.
      createSerializableError: (name: string, message: string, stack: string) =>
        this.createSerializable(engine, to => Object.assign(new to.global.Error(message), { name, stack })),
      createSerializableNonWorkletFunction: (fun: JsEngineValue) => this.toSerializableFunction(engine, fun),
      createSerializableLEGACY: (value: JsEngineValue) => this.toSerializable(engine, value),
      createCustomSerializable: (data: object, type: number) =>
        this.createSerializable(engine, to =>
          to.global.__customSerializableUnpacker(this.deserialize(data, to), type),
        ),
      // The three functions are rebuilt for the second engine, where each call replaces the entry
      // of this type. The app's side gets an empty entry, and keeps one that is already there.
      registerCustomSerializable: (determine: object, pack: object, unpack: object, type: number) => {
        app.global.__customSerializationRegistry ??= new app.global.Array()
        app.global.__customSerializationRegistry[type] ??= app.copyIntoEngine({})
        ui.global.__customSerializationRegistry ??= new ui.global.Array()
        ui.global.__customSerializationRegistry[type] = Object.assign(ui.copyIntoEngine({}), {
          determine: this.deserialize(determine, ui),
          pack: this.deserialize(pack, ui),
          unpack: this.deserialize(unpack, ui),
        })
      },
      createShareable: (
        owner: number,
        initial: object,
        _sync: boolean,
        decorateHost: object,
        decorateGuest: object,
      ) => {
        let hostValue: JsEngineValue
        const reference = this.createSerializable(engine, to => {
          if (to === ui) {
            // Created at the first read in the second engine and then reused, so all worklets
            // there work on the same object.
            hostValue ??= ui.global.__shareableHostUnpacker(
              this.deserialize(initial, ui),
              this.deserialize(decorateHost, ui),
            )
            return hostValue
          }
          // The visitor is a reference of the guest's engine with the same deserializer. Sent back
          // to the second engine, it leads to the one `hostValue`.
          const visitor = this.createSerializable(to, this.serializables.get(reference)!.deserialize)
          return to.global.__shareableGuestUnpacker(owner, visitor, this.deserialize(decorateGuest, to))
        })
        return reference
      },
      createSynchronizable: (value: object, fixed: unknown) => {
        const cell = { value, fixed }
        // Refers to itself, so the unpacked object can travel on. Each new reference carries the
        // same `cell`, and thus the same current value.
        const deserialize: Deserialize = to =>
          to.global.__synchronizableUnpacker(this.createSerializable(to, deserialize, { cell }), fixed)
        return this.createSerializable(engine, deserialize, { cell })
      },
      synchronizableGetDirty: readCell,
      synchronizableGetBlocking: readCell,
      synchronizableSetDirty: writeCell,
      synchronizableSetBlocking: writeCell,
      // Both engines run on one thread, so no other code can come between the synchronous steps of
      // a lock holder.
      synchronizableLock: () => {},
      synchronizableUnlock: () => {},
      scheduleOnUI: (worklets: object, argumentLists: object) =>
        scheduleWork(() => {
          // Worklet i gets argument list i, or no arguments if there is none. All of them run in
          // order in one turn, and the microtasks are drained after the last.
          const lists = this.deserialize(argumentLists, ui)
          for (const [i, fun] of this.deserialize(worklets, ui).entries()) fun(...(lists[i] ?? []))
        }),
      runOnUISync: (work: object) => {
        // Runs at once and drains the microtasks before it returns, so the caller sees their
        // effects. A result that isn't a reference is returned unchanged.
        const result = this.deserialize(work, ui)()
        this.drainMicrotasks()
        return this.serializables.has(result) ? this.deserialize(result, engine) : result
      },
      scheduleOnRN: (fun: JsEngineValue, args?: object) => {
        // A function of the app arrives as a proxy or reference, and its origin leads to the
        // original. Without an origin, the function is called directly if the app is the caller.
        const origin = this.serializables.get(fun)?.origin
        if (!origin && engine === ui)
          throw new ui.global.Error(`A worklet calls ${fun.name}, which was made in a worklet, in the app.`)
        // Read before `setImmediate`, so the call gets the arguments as they are now, even if a
        // synchronizable or shareable changes before it runs.
        const list = args === undefined ? [] : this.deserialize(args, app)
        setImmediate(() => this.host.runSafely('A call from a worklet', () => (origin?.fun ?? fun)(...list)))
      },
      scheduleOnRuntimeWithId: (id: number, work: object) =>
        scheduleWork(() => this.deserialize(work, engineOf(id))()),
      runOnRuntimeSyncWithId: (id: number, work: object) =>
        this.deserialize(this.deserialize(work, engineOf(id))(), engine),
      handlePromise: (settle: JsEngineValue, value: object) => {
        // With an origin, the value is rebuilt for the app and the original function is called in
        // a later turn. Otherwise `settle` belongs to the calling engine and runs immediately.
        const origin = this.serializables.get(settle)?.origin
        const result = this.deserialize(value, origin ? app : engine)
        if (origin)
          setImmediate(() => this.host.runSafely('A promise of a worklet', () => origin.fun(result)))
        else settle(result)
      },
      reportFatalErrorOnJS: (message: string, stack: string) =>
        this.host.problems.add(`A worklet threw: ${message}\n${stack}`),
      getStaticFeatureFlag: () => false,
      setDynamicFeatureFlag: () => {},
      getCurrentThreadId: () => (engine === app ? 'app' : 'ui'),
      getUIRuntimeHolder: () => new engine.global.Object(),
      getUISchedulerHolder: () => new engine.global.Object(),
    }
  }
}
