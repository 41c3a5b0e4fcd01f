// The second engine, on which views move, and how values travel between the two: closures are copied, functions
// that are no worklets are not.
import type { Host } from '../host.ts'
import type { Family } from '../views/view.ts'
import type { Engine, Foreign } from './engine.ts'

/** Makes a value anew in the engine that asks for it. */
type Read = (engine: Engine) => Foreign

/** What an object of an engine stands for on its way. */
interface Parcel {
  read: Read
  /** A function that can only be called where it came from. */
  home?: { engine: Engine; fun: Foreign }
  /** What both engines may read and write. */
  cell?: { value: object; fixed: unknown }
}

interface EventHandler {
  worklet: object
  eventName: string
  tag: number
}

const FRAME_MS = 16
/**
 * Only the first number gets a name: `engineOf` takes 1 for the app and any other id, 2 included,
 * for the second engine.
 */
const [APP_ID] = [1, 2]

export class Worklets {
  private readonly host: Host
  private readonly parcels = new WeakMap<object, Parcel>()
  private readonly eventHandlers = new Map<number, EventHandler>()
  private lastHandler = 0
  private frames: ((now: number) => void)[] = []
  private jobs: (() => void)[] = []

  constructor(host: Host) {
    this.host = host
  }

  /** Gives the app its end of the bridge, and the other engine its globals. */
  install(): void {
    const { app, ui, timers, complaints } = this.host
    const nextFrame = (callback: (now: number) => void) => {
      // `push` returns the new length, so only the first request sets a timer: three requests
      // before a frame give 1, 2 and 3, and one timer serves them all.
      if (this.frames.push(callback) === 1) timers.after(FRAME_MS, () => this.frame())
    }
    const onUI = this.makers(ui)
    Object.assign(app.global, {
      __RUNTIME_KIND: 1,
      __RUNTIME_NAME: 'RN',
      __workletsModuleProxy: app.give(this.bridge(app)),
    })
    Object.assign(ui.global, {
      __RUNTIME_KIND: 2,
      __RUNTIME_NAME: 'UI',
      _WORKLET: true,
      __DEV__: false,
      HermesInternal: ui.give({ enqueueJob: (job: () => void) => void this.jobs.push(job) }),
      __drainMicrotasks: () => this.drain(),
      _WORKLETS_BUNDLE_MODE_ENABLED: false,
      _log: () => {},
      _toString: String,
      _getAnimationTimestamp: () => performance.now(),
      // The global is looked up when the timer fires, not now, so it may be defined after
      // `install` has run.
      _scheduleTimeoutCallback: (delay: number, id: number) =>
        timers.after(delay, () => ui.global.__runTimeoutCallback(id)),
      __nativeRequestAnimationFrame: nextFrame,
      requestAnimationFrame: nextFrame,
      performance: ui.give({ now: () => performance.now() }),
      nativeLoggingHook: (message: string, level: number) => {
        if (level >= 2) complaints.add(`A worklet reports: ${message}`)
      },
      ...Object.fromEntries(Object.entries(onUI).map(([name, make]) => [`_${name}`, make])),
      _createSerializableSynchronizable: (value: Foreign) => this.copy(ui, value),
      __workletsModuleProxy: ui.give(this.bridge(ui)),
    })
  }

  /** Hands what happened to a view to the worklets that wait for it. */
  hear(family: Family, type: string, payload: object): void {
    // `topScroll` becomes `onScroll`; a type without that prefix stays as it is.
    const name = type.replace(/^top/, 'on')
    const { ui } = this.host
    for (const { worklet, eventName, tag } of this.eventHandlers.values()) {
      // A handler with tag -1 hears every view. The name may also carry the tag itself: for view
      // 7, both `onScroll` and `7onScroll` match.
      if (tag !== -1 && tag !== family.tag) continue
      if (eventName !== name && eventName !== `${family.tag}${name}`) continue
      this.run(`A worklet for ${name}`, () =>
        this.read(worklet, ui)(
          performance.now(),
          ui.give({ ...payload, eventName: name, target: family.tag }),
        ),
      )
    }
  }

  addEventHandler(worklet: object, eventName: string, tag: number): number {
    // Ids start at 1 and are not used again after a removal, as the counter only grows.
    this.eventHandlers.set(++this.lastHandler, { worklet, eventName, tag })
    return this.lastHandler
  }

  removeEventHandler(id: number): void {
    this.eventHandlers.delete(id)
  }

  /**
   * Draining afterwards lets the jobs that the work has queued run before control goes back to the
   * host.
   */
  private run(where: string, work: () => unknown): void {
    this.host.guard(where, work)
    this.drain()
  }

  private drain(): void {
    // The queue is looked at again after each job, so jobs queued by a running job still run in
    // this same pass, in the order they came.
    for (let job = this.jobs.shift(); job; job = this.jobs.shift()) this.host.guard('A worklet', job)
  }

  private frame(): void {
    // The list is swapped before any callback runs. An animation asks for its next frame from
    // within its callback; that request must land in an empty list to set a new timer, and in the
    // old list this loop would reach it at once and never end.
    const due = this.frames
    this.frames = []
    const now = performance.now()
    for (const callback of due) this.run('A frame of an animation', () => callback(now))
  }

  /**
   * The object handed out carries nothing but a mark; how to read it stays on the host's side in
   * `parcels`. It is made with the engine's own `Object`, so that it belongs to the engine that
   * holds it.
   */
  private parcel(engine: Engine, read: Read, more: Partial<Parcel> = {}): Foreign {
    const name = new engine.global.Object()
    name.__serializableRef = true
    this.parcels.set(name, { read, ...more })
    return name
  }

  private read(name: object, engine: Engine): Foreign {
    const parcel = this.parcels.get(name)
    // Primitives end up here too, since a `WeakMap` finds nothing for them: even a number has to
    // be wrapped by `parcel` before it can be read.
    if (!parcel) throw new TypeError(`A worklet was given what can't travel: ${String(name)}`)
    return parcel.read(engine)
  }

  /** What is kept is made once in each engine, so that both sides go on with the same object. */
  private kept(engine: Engine, isKept: unknown, make: Read): Foreign {
    // One entry per engine, filled on first read. Unless `isKept` is exactly `true`, the map stays
    // empty and each read makes another value. `has` is asked rather than the value, so that a
    // falsy result is kept as well.
    const made = new Map<Engine, Foreign>()
    return this.parcel(engine, to => {
      if (isKept !== true) return make(to)
      if (!made.has(to)) made.set(to, make(to))
      return made.get(to)
    })
  }

  private copy(from: Engine, value: Foreign): Foreign {
    if (typeof value !== 'function' && (value === null || typeof value !== 'object'))
      return this.parcel(from, () => value)
    // This has to come before the test for functions: a guard made by `functionOf` is a function
    // with a parcel of its own, and wrapping it again would lose the engine it came from.
    if (this.parcels.has(value)) return value
    if (typeof value === 'function') return this.functionOf(from, value)
    const make = this.makers(from)
    if (Array.isArray(value)) return make.createSerializableArray(value.map(item => this.copy(from, item)))
    // Works from the inside out: `{ a: 1 }` first becomes `{ a: <parcel of 1> }`, and `readAll`
    // turns that back into `{ a: 1 }` on arrival. Only own enumerable string keys are taken, so
    // the prototype does not travel.
    const inner = Object.fromEntries(Object.entries(value).map(([key, item]) => [key, this.copy(from, item)]))
    return make.createSerializableObject(inner, false, value)
  }

  /** In the other engine there is only a guard that throws when it is called. */
  private functionOf(from: Engine, fun: Foreign): Foreign {
    const name = this.parcel(
      from,
      to => {
        // Back in its own engine the function is itself again, not a copy, so its identity
        // survives the round trip.
        if (to === from) return fun
        const guard = new Proxy(to.global.__remoteFunctionUnpacker(fun.name), {
          apply: () => {
            const place = this.host.complaints.placeOf(fun)
            throw new to.global.Error(`A worklet calls ${fun.name} of ${place}, which is no worklet.`)
          },
        })
        // The guard shares the parcel of the name it was read from. That is how `scheduleOnRN`
        // finds the real function behind a guard, and how a guard that is sent back turns into the
        // original.
        this.parcels.set(guard, this.parcels.get(name)!)
        return guard
      },
      { home: { engine: from, fun } },
    )
    return name
  }

  /** Both engines call these, the second one by names with a line before them. */
  private makers(engine: Engine) {
    const plain = (value?: unknown) => this.parcel(engine, () => value)
    // Each property must already be a parcel, as `read` throws for anything else. The result is
    // built with the target's `Object`.
    const readAll = (to: Engine, properties: object) => {
      const made = new to.global.Object()
      for (const [key, value] of Object.entries(properties)) made[key] = this.read(value, to)
      return made
    }
    return {
      createSerializableNull: () => plain(null),
      createSerializableUndefined: () => plain(),
      createSerializableBoolean: plain,
      createSerializableNumber: plain,
      createSerializableString: plain,
      createSerializableBigInt: plain,
      createSerializableHostObject: plain,
      createSerializableArray: (items: Foreign, isKept?: unknown) => {
        // The list is copied right away, so later changes to the caller's array don't show in what
        // is read from it.
        const list = Array.from<object>(items)
        return this.kept(engine, isKept, to =>
          to.global.Array.from(list, (item: object) => this.read(item, to)),
        )
      },
      createSerializableObject: (properties: object, isKept?: unknown, source?: object) =>
        this.kept(engine, isKept, to => {
          const made = readAll(to, properties)
          // Only `copy` passes a source. Each object made from it is then tied to the original in
          // `views`.
          if (source) this.host.views.alias(made, source)
          return made
        }),
      // The properties are read first, and the target engine's own unpacker then builds the value
      // from them.
      createSerializableWorklet: (properties: object, isKept?: unknown) =>
        this.kept(engine, isKept, to => to.global.__valueUnpacker(readAll(to, properties))),
    }
  }

  private bridge(engine: Engine): object {
    const { app, ui } = this.host
    const engineOf = (id: number) => (id === APP_ID ? app : ui)
    // The work waits until the current call into the host has returned, so the caller goes on
    // before it starts.
    const later = (work: () => unknown) => setImmediate(() => this.run('A worklet', work))
    const cellOf = (name: object) => this.parcels.get(name)!.cell!
    const readCell = (name: object) => {
      // A fixed cell holds the plain value; any other holds a parcel, which is made anew in the
      // engine that asks.
      const { value, fixed } = cellOf(name)
      return fixed ? value : this.read(value, engine)
    }
    // The shared cell is changed in place, so each name that points to it sees the new value. For
    // a cell that isn't fixed, the new value must be a parcel, or the next `readCell` throws.
    const writeCell = (name: object, value: object) => {
      cellOf(name).value = value
    }
    return {
      ...this.makers(engine),
      // The strings come in threes, of which the first two are used: six strings give two runs, at
      // 0 and 3. What `ui.run` returns is called at once.
      loadUnpackersWithCode: (...parts: string[]) => {
        for (let i = 0; i < parts.length - 2; i += 3) ui.run(parts[i]!, parts[i + 1])()
      },
      createSerializableTurboModuleLike: (_: object, proto: object) => this.parcel(engine, () => proto),
      createSerializableArrayBuffer: (value: ArrayBuffer) =>
        this.parcel(engine, to => to.bytes(new Uint8Array(value)).buffer),
      createSerializableMap: (keys: object[], values: object[]) =>
        this.parcel(engine, to => {
          // Keys and values are paired by index, so both lists need the same length.
          const map = new to.global.Map()
          for (const [i, key] of keys.entries()) map.set(this.read(key, to), this.read(values[i]!, to))
          return map
        }),
      createSerializableSet: (values: object[]) =>
        this.parcel(engine, to => new to.global.Set(values.map(value => this.read(value, to)))),
      createSerializableRegExp: (pattern: string, flags: string) =>
        this.parcel(engine, to => new to.global.RegExp(pattern, flags)),
      // Name and stack are written over those of the new error, so it still tells where it was
      // first thrown.
      createSerializableError: (name: string, message: string, stack: string) =>
        this.parcel(engine, to => Object.assign(new to.global.Error(message), { name, stack })),
      createSerializableNonWorkletFunction: (fun: Foreign) => this.functionOf(engine, fun),
      createSerializableLEGACY: (value: Foreign) => this.copy(engine, value),
      createCustomSerializable: (data: object, type: number) =>
        this.parcel(engine, to => to.global.__customSerializableUnpacker(this.read(data, to), type)),
      registerCustomSerializable: (determine: object, pack: object, unpack: object, type: number) => {
        // In the app an existing entry for the type is left alone, while the one in the second
        // engine is replaced each time.
        app.global.__customSerializationRegistry ??= new app.global.Array()
        app.global.__customSerializationRegistry[type] ??= app.give({})
        ui.global.__customSerializationRegistry ??= new ui.global.Array()
        ui.global.__customSerializationRegistry[type] = Object.assign(ui.give({}), {
          determine: this.read(determine, ui),
          pack: this.read(pack, ui),
          unpack: this.read(unpack, ui),
        })
      },
      createShareable: (owner: number, initial: object, _sync: boolean, own: object, guest: object) => {
        let held: Foreign
        // The second engine holds the one real value, made on its first read and then reused. The
        // app gets a guest on each read, with a visitor that leads back to the held value when
        // read in the second engine.
        const name = this.parcel(engine, to => {
          if (to === ui) {
            held ??= ui.global.__shareableHostUnpacker(this.read(initial, ui), this.read(own, ui))
            return held
          }
          const visitor = this.parcel(to, this.parcels.get(name)!.read)
          return to.global.__shareableGuestUnpacker(owner, visitor, this.read(guest, to))
        })
        return name
      },
      createSynchronizable: (value: object, fixed: unknown) => {
        const cell = { value, fixed }
        // `read` hands itself on: each engine gets a new name, but all of them share one `cell`
        // object, which is what makes a write on one side visible on the other.
        const read: Read = to => to.global.__synchronizableUnpacker(this.parcel(to, read, { cell }), fixed)
        return this.parcel(engine, read, { cell })
      },
      synchronizableGetDirty: readCell,
      synchronizableGetBlocking: readCell,
      synchronizableSetDirty: writeCell,
      synchronizableSetBlocking: writeCell,
      synchronizableLock: () => {},
      synchronizableUnlock: () => {},
      scheduleOnUI: (worklets: object, given: object) =>
        later(() => {
          // Both parcels hold lists that belong together by index: the third function gets the
          // third list, or no arguments if there is none.
          const lists = this.read(given, ui)
          for (const [i, fun] of this.read(worklets, ui).entries()) fun(...(lists[i] ?? []))
        }),
      runOnUISync: (work: object) => {
        // Called directly and not through `run`, so an error goes to the waiting caller. Queued
        // jobs are finished before the result is handed back.
        const result = this.read(work, ui)()
        this.drain()
        return this.parcels.has(result) ? this.read(result, engine) : result
      },
      scheduleOnRN: (fun: Foreign, given?: object) => {
        const home = this.parcels.get(fun)?.home
        if (!home && engine === ui)
          throw new ui.global.Error(`A worklet calls ${fun.name}, which was made in a worklet, in the app.`)
        // The arguments are read now and the call comes later, so what the worklet changes in
        // between has no effect on them.
        const list = given === undefined ? [] : this.read(given, app)
        setImmediate(() => this.host.guard('A call from a worklet', () => (home?.fun ?? fun)(...list)))
      },
      scheduleOnRuntimeWithId: (id: number, work: object) => later(() => this.read(work, engineOf(id))()),
      // Here the result must itself be a parcel, as it is read into the calling engine without a
      // test.
      runOnRuntimeSyncWithId: (id: number, work: object) =>
        this.read(this.read(work, engineOf(id))(), engine),
      handlePromise: (settle: Foreign, value: object) => {
        // A `settle` that has a home belongs to another call stack: its value is read for the app
        // and the original is called later. Without one it is settled at once, in the engine that
        // asked.
        const home = this.parcels.get(settle)?.home
        const result = this.read(value, home ? app : engine)
        if (home) setImmediate(() => this.host.guard('A promise of a worklet', () => home.fun(result)))
        else settle(result)
      },
      reportFatalErrorOnJS: (message: string, stack: string) =>
        this.host.complaints.add(`A worklet threw: ${message}\n${stack}`),
      getStaticFeatureFlag: () => false,
      setDynamicFeatureFlag: () => {},
      getCurrentThreadId: () => (engine === app ? 'app' : 'ui'),
      getUIRuntimeHolder: () => new engine.global.Object(),
      getUISchedulerHolder: () => new engine.global.Object(),
    }
  }
}
