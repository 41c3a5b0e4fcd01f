// One JavaScript engine of the phone: a context of its own, with the globals that Hermes has and no others.
import vm from 'node:vm'

// What comes from the app's engine has the types that the app's own sources say; nothing here can check them.
// biome-ignore lint/suspicious/noExplicitAny: see above
export type AppEngineValue = any

/** What Node.js knows and Hermes does not. An app that needs one of these works in a browser and breaks on a phone. */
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
  readonly global: AppEngineValue
  private readonly context = vm.createContext({})

  constructor() {
    this.global = this.evaluateCode('globalThis')
    this.global.global = this.global
    for (const [owner, names] of Object.entries(NOT_IN_HERMES))
      for (const name of names.split(' ')) delete this.evaluateCode(owner)[name]
  }

  evaluateCode(code: string, filename = 'host'): AppEngineValue {
    return this.runScript(new vm.Script(code, { filename }))
  }

  runScript(script: vm.Script): AppEngineValue {
    return script.runInContext(this.context)
  }

  /**
   * Our plain data as plain data of this engine, everything else as it is. Whatever the app gets goes through here:
   * its libraries compare prototypes, and an object of another engine would not be plain to them.
   */
  copyIntoEngine(value: unknown): AppEngineValue {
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

  copyBytesIntoEngine(source: Uint8Array): AppEngineValue {
    const copy = new this.global.Uint8Array(source.length)
    copy.set(source)
    return copy
  }

  private wrapPromiseForEngine(work: Promise<unknown>): AppEngineValue {
    return new this.global.Promise(
      (resolve: (value: AppEngineValue) => void, reject: (error: AppEngineValue) => void) =>
        work.then(
          value => resolve(this.copyIntoEngine(value)),
          error => reject(this.copyIntoEngine(error)),
        ),
    )
  }
}
