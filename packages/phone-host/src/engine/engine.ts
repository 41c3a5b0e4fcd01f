// One JavaScript engine of the phone: a context of its own, with the globals that Hermes has and no others.
import vm from 'node:vm'

// What comes from the app's engine has the types that the app's own sources say; nothing here can check them.
// biome-ignore lint/suspicious/noExplicitAny: see above
export type Foreign = any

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

export class Engine {
  readonly global: Foreign
  private readonly context = vm.createContext({})

  constructor() {
    this.global = this.run('globalThis')
    this.global.global = this.global
    for (const [owner, names] of Object.entries(NOT_IN_HERMES))
      for (const name of names.split(' ')) delete this.run(owner)[name]
  }

  run(code: string, filename = 'host'): Foreign {
    return this.start(new vm.Script(code, { filename }))
  }

  start(script: vm.Script): Foreign {
    return script.runInContext(this.context)
  }

  /**
   * Our plain data as plain data of this engine, everything else as it is. Whatever the app gets goes through here:
   * its libraries compare prototypes, and an object of another engine would not be plain to them.
   */
  give(value: unknown): Foreign {
    if (value === null || typeof value !== 'object') return value
    const own = this.global
    if (Array.isArray(value))
      return value instanceof own.Array ? value : own.Array.from(value, (item: unknown) => this.give(item))
    if (value instanceof ArrayBuffer) return this.bytes(new Uint8Array(value)).buffer
    if (value instanceof Uint8Array) return this.bytes(value)
    if (value instanceof Promise) return this.promise(value)
    if (value instanceof Error)
      return Object.assign(new own.Error(value.message), 'code' in value ? { code: value.code } : {})
    if (Object.getPrototypeOf(value) !== Object.prototype) return value
    const copy = new own.Object()
    for (const [key, inner] of Object.entries(value)) copy[key] = this.give(inner)
    return copy
  }

  bytes(source: Uint8Array): Foreign {
    const copy = new this.global.Uint8Array(source.length)
    copy.set(source)
    return copy
  }

  private promise(work: Promise<unknown>): Foreign {
    return new this.global.Promise((resolve: (value: Foreign) => void, reject: (error: Foreign) => void) =>
      work.then(
        value => resolve(this.give(value)),
        error => reject(this.give(error)),
      ),
    )
  }
}
