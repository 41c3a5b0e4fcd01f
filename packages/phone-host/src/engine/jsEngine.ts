// A JavaScript engine of the simulated phone: a separate Node.js context that has only the globals of Hermes.
import vm from 'node:vm'

// A value from the app's engine. Its type is declared in the app's own sources, so the phone host can't check it.
// biome-ignore lint/suspicious/noExplicitAny: values from the app's engine can have any type.
export type JsEngineValue = any

/**
 * Globals that Node.js has and Hermes doesn't. An app that uses one of these works in a browser, but fails on a phone.
 */
const NOT_IN_HERMES: Record<string, string> = {
  globalThis:
    'WebAssembly SharedArrayBuffer Atomics Iterator Float16Array DisposableStack AsyncDisposableStack SuppressedError',
  Intl: 'PluralRules ListFormat RelativeTimeFormat Segmenter DisplayNames Locale DurationFormat',
  Array: 'fromAsync',
  Object: 'groupBy',
  Map: 'groupBy',
  Promise: 'try withResolvers',
  RegExp: 'escape',
  Uint8Array: 'fromBase64 fromHex',
  'Set.prototype': 'union intersection difference symmetricDifference isSubsetOf isSupersetOf isDisjointFrom',
  'String.prototype': 'isWellFormed toWellFormed',
  'ArrayBuffer.prototype': 'transfer transferToFixedLength resize',
  'Uint8Array.prototype': 'toBase64 toHex',
}

export class AppJsEngine {
  readonly global: JsEngineValue
  private readonly context = vm.createContext({})

  constructor() {
    this.global = this.evaluateCode('globalThis')
    this.global.global = this.global
    for (const [owner, names] of Object.entries(NOT_IN_HERMES))
      for (const name of names.split(' ')) delete this.evaluateCode(owner)[name]
  }

  evaluateCode(code: string, filename = 'host'): JsEngineValue {
    return this.runScript(new vm.Script(code, { filename }))
  }

  runScript(script: vm.Script): JsEngineValue {
    return script.runInContext(this.context)
  }

  /**
   * Copies plain data, errors and promises into this engine, and returns everything else unchanged. Every value that
   * the app receives must pass through here, because libraries don't recognize plain objects from another engine.
   */
  copyIntoEngine(value: unknown): JsEngineValue {
    if (value === null || typeof value !== 'object') return value
    const engineGlobal = this.global
    if (Array.isArray(value))
      return value instanceof engineGlobal.Array
        ? value
        : engineGlobal.Array.from(value, (item: unknown) => this.copyIntoEngine(item))
    if (value instanceof ArrayBuffer) return this.copyBytesIntoEngine(new Uint8Array(value)).buffer
    if (value instanceof Uint8Array) return this.copyBytesIntoEngine(value)
    if (value instanceof Promise) return this.wrapPromiseForEngine(value)
    if (value instanceof Error)
      return Object.assign(new engineGlobal.Error(value.message), 'code' in value ? { code: value.code } : {})
    if (Object.getPrototypeOf(value) !== Object.prototype) return value
    const copy = new engineGlobal.Object()
    for (const [key, inner] of Object.entries(value)) copy[key] = this.copyIntoEngine(inner)
    return copy
  }

  copyBytesIntoEngine(source: Uint8Array): JsEngineValue {
    const copy = new this.global.Uint8Array(source.length)
    copy.set(source)
    return copy
  }

  private wrapPromiseForEngine(work: Promise<unknown>): JsEngineValue {
    return new this.global.Promise(
      (resolve: (value: JsEngineValue) => void, reject: (error: JsEngineValue) => void) =>
        work.then(
          value => resolve(this.copyIntoEngine(value)),
          error => reject(this.copyIntoEngine(error)),
        ),
    )
  }
}
