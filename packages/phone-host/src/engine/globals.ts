// What React Native's own native side puts into the app's engine before the bundle runs.
import type { Host } from '../host.ts'
import { OLDER_VIEWS, olderViews } from '../views/olderViews.ts'
import type { Foreign } from './engine.ts'
import { scheduler } from './scheduler.ts'

/**
 * The functions installed here belong to the host, so each object or array that they return goes
 * through `give` first. The app then sees data with the prototypes of its own engine.
 */
export function installGlobals(host: Host): void {
  const { app, timers, complaints } = host
  const give = (value: unknown) => app.give(value)
  // Arguments after the delay are handed to the callback: `setTimeout(f, 10, 'a')` calls `f('a')`.
  const after = (run: (...args: unknown[]) => unknown, ms: number, ...args: unknown[]) =>
    timers.after(ms, () => run(...args))
  const clear = (id: number) => timers.clear(id)

  // Hands back the same error, so the caller notices nothing, while a warning logged within the
  // next second can name its stack.
  const noted = (error: Foreign) => {
    complaints.noteError(error)
    return error
  }
  const { Error: EngineError } = app.global
  // The proxy replaces both the global and `prototype.constructor`, so `error.constructor ===
  // Error` still holds in the app. Passing `type` on gives an instance of a subclass its own
  // prototype.
  EngineError.prototype.constructor = new Proxy(EngineError, {
    construct: (target, given, type) => noted(Reflect.construct(target, given, type)),
    apply: (target, self, given) => noted(Reflect.apply(target, self, given)),
  })

  Object.assign(app.global, {
    Error: EngineError.prototype.constructor,
    window: app.global,
    RN$Bridgeless: true,
    RN$isRuntimeReady: () => true,
    RN$hasHandledFatalException: () => false,
    RN$notifyOfFatalException: () => {},
    RN$inExceptionHandler: () => false,
    RN$useAlwaysAvailableJSErrorHandling: false,
    RN$handleException: (error: Foreign) => {
      complaints.addError('The app threw', error)
      return true
    },
    RN$registerExceptionListener: () => {},
    RN$registerCallableModule: (name: string, make: () => Foreign) => host.callable.set(name, make),
    // Without this answer the app brings a slower Promise of its own.
    HermesInternal: give({
      hasPromise: () => true,
      useEngineQueue: () => true,
      enablePromiseRejectionTracker: () => {},
      getRuntimeProperties: () => ({ 'OSS Release Version': '1.0.0' }),
    }),
    RN$LegacyInterop_UIManager_getConstants: () => give(olderViews(host.device.platform)),
    RN$LegacyInterop_UIManager_getConstantsForViewManager: (name: string) => give(OLDER_VIEWS[name] ?? null),
    RN$LegacyInterop_UIManager_getDefaultEventTypes: () =>
      give({ bubblingEventTypes: {}, directEventTypes: { topLayout: { registrationName: 'onLayout' } } }),
    nativePerformanceNow: () => performance.now(),
    nativeLoggingHook: (message: string, level: number) => {
      // Level 2 is worded as a warning and anything higher as a report; levels 0 and 1 are
      // dropped.
      if (level >= 2) complaints.addWarning(`The app ${level === 2 ? 'warns' : 'reports'}: ${message}`)
    },
    nativeRuntimeScheduler: give(scheduler(host)),
    setTimeout: after,
    setInterval: (run: (...args: unknown[]) => unknown, ms: number, ...args: unknown[]) =>
      timers.every(ms, () => run(...args)),
    clearTimeout: clear,
    clearInterval: clear,
    // The ids come from the same counter as those of timeouts and intervals, which is why one
    // `clear` serves all three.
    requestAnimationFrame: (run: (now: number) => void) => timers.after(16, () => run(performance.now())),
    cancelAnimationFrame: clear,
    TextEncoder: app.run('(encode => class TextEncoder { encode(text = "") { return encode(text) } })')(
      (text: string) => app.bytes(new TextEncoder().encode(text)),
    ),
    TextDecoder: app.run(
      '(decoder => class TextDecoder { constructor(encoding = "utf-8", options) { this.encoding = encoding; this.decode = decoder(encoding, options) } })',
    )((encoding: string, options?: TextDecoderOptions) => {
      // One decoder is kept for each `TextDecoder` of the app, so a character split over two calls
      // with `stream: true` is put together.
      const inner = new TextDecoder(encoding, { ...options })
      // A view of 4 bytes at offset 8 decodes bytes 8 to 11 of its buffer. An ArrayBuffer has no
      // `buffer`, so it is read itself, from offset 0.
      return (data?: Foreign, how?: TextDecodeOptions) =>
        inner.decode(data && new Uint8Array(data.buffer ?? data, data.byteOffset ?? 0, data.byteLength), {
          ...how,
        })
    }),
    btoa: (text: string) => btoa(text),
    atob: (text: string) => atob(text),
  })
}
