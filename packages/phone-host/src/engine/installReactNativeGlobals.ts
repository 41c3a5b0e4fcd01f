// Installs the globals that React Native's native code adds to the app's engine before the bundle runs.
import type { SimulatedAppHost } from '../appHost.ts'
import { LEGACY_VIEW_CONFIGS, legacyViewManagerConstants } from '../views/legacyViews.ts'
import { createReactScheduler } from './createReactScheduler.ts'
import type { JsEngineValue } from './jsEngine.ts'

/**
 * Data returned to the app passes through `copyIntoEngine`, while the functions themselves stay
 * host functions. The proxy for `Error` has to be in place before app code runs, because errors
 * created earlier are not recorded.
 */
export function installReactNativeGlobals(host: SimulatedAppHost): void {
  const { app, timers, problems } = host
  const copyIntoEngine = (value: unknown) => app.copyIntoEngine(value)
  // The registry calls its callback without arguments, so the extra ones given to `setTimeout` are
  // kept in this closure and passed on when it fires.
  const startTimeout = (run: (...args: unknown[]) => unknown, ms: number, ...args: unknown[]) =>
    timers.after(ms, () => run(...args))
  const clearTimer = (id: number) => timers.clear(id)

  // Must return the error it was given, because the result of both proxy traps is what the app
  // receives.
  const recordError = (error: JsEngineValue) => {
    problems.rememberLastError(error)
    return error
  }
  const { Error: EngineError } = app.global
  // Two traps are needed because `new Error('x')` and `Error('x')` both create an error. Built-in
  // subclasses such as `TypeError` don't call this constructor when they are created directly, so
  // those errors are not recorded.
  EngineError.prototype.constructor = new Proxy(EngineError, {
    construct: (target, args, type) => recordError(Reflect.construct(target, args, type)),
    apply: (target, self, args) => recordError(Reflect.apply(target, self, args)),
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
    RN$handleException: (error: JsEngineValue) => {
      problems.addError('The app threw', error)
      return true
    },
    RN$registerExceptionListener: () => {},
    RN$registerCallableModule: (name: string, loadModule: () => JsEngineValue) =>
      host.callableModules.set(name, loadModule),
    // Without `hasPromise`, React Native replaces the engine's Promise with a slower polyfill.
    HermesInternal: copyIntoEngine({
      hasPromise: () => true,
      useEngineQueue: () => true,
      enablePromiseRejectionTracker: () => {},
      getRuntimeProperties: () => ({ 'OSS Release Version': '1.0.0' }),
    }),
    RN$LegacyInterop_UIManager_getConstants: () =>
      copyIntoEngine(legacyViewManagerConstants(host.device.platform)),
    // A name without an entry yields null instead of undefined.
    RN$LegacyInterop_UIManager_getConstantsForViewManager: (name: string) =>
      copyIntoEngine(LEGACY_VIEW_CONFIGS[name] ?? null),
    RN$LegacyInterop_UIManager_getDefaultEventTypes: () =>
      copyIntoEngine({
        bubblingEventTypes: {},
        directEventTypes: { topLayout: { registrationName: 'onLayout' } },
      }),
    nativePerformanceNow: () => performance.now(),
    nativeLoggingHook: (message: string, level: number) => {
      // Only levels from 2 up are logged as problems: 2 gives "The app warns", 3 gives "The app
      // reports". An error created less than a second before is appended with its stack.
      if (level >= 2) problems.addWarning(`The app ${level === 2 ? 'warns' : 'reports'}: ${message}`)
    },
    nativeRuntimeScheduler: copyIntoEngine(createReactScheduler(host)),
    setTimeout: startTimeout,
    setInterval: (run: (...args: unknown[]) => unknown, ms: number, ...args: unknown[]) =>
      timers.every(ms, () => run(...args)),
    clearTimeout: clearTimer,
    clearInterval: clearTimer,
    // Waits 16 ms, about one frame at 60 frames per second. The callback receives the time at
    // which it runs, on the same clock as `nativePerformanceNow`.
    requestAnimationFrame: (run: (now: number) => void) => timers.after(16, () => run(performance.now())),
    cancelAnimationFrame: clearTimer,
    TextEncoder: app.evaluateCode(
      '(encode => class TextEncoder { encode(text = "") { return encode(text) } })',
    )((text: string) => app.copyBytesIntoEngine(new TextEncoder().encode(text))),
    TextDecoder: app.evaluateCode(
      '(decoder => class TextDecoder { constructor(encoding = "utf-8", options) { this.encoding = encoding; this.decode = decoder(encoding, options) } })',
    )((encoding: string, options?: TextDecoderOptions) => {
      // Created once per app-side decoder and not per call, since a streaming decode keeps
      // unfinished bytes between calls.
      const inner = new TextDecoder(encoding, { ...options })
      // Offset and length matter for views: without them, a small view would decode the whole
      // buffer behind it. Without data, `decode` gets undefined and flushes what a stream left
      // over.
      return (data?: JsEngineValue, decodeOptions?: TextDecodeOptions) =>
        inner.decode(data && new Uint8Array(data.buffer ?? data, data.byteOffset ?? 0, data.byteLength), {
          ...decodeOptions,
        })
    }),
    btoa: (text: string) => btoa(text),
    atob: (text: string) => atob(text),
  })
}
