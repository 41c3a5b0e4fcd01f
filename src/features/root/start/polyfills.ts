// Adds features that older JavaScript engines on phones lack. Must be loaded before the rest of the app.
type ArrayConstructorLike = { prototype: object }

export function installPolyfills(ArrayType: ArrayConstructorLike = Array): void {
  if ('toSorted' in ArrayType.prototype) return
  Object.defineProperty(ArrayType.prototype, 'toSorted', {
    writable: true,
    configurable: true,
    enumerable: false,
    value: function toSorted<T>(this: ArrayLike<T>, compare?: (a: T, b: T) => number): T[] {
      return Array.from(this).sort(compare)
    },
  })
}

export function installRandom(globalObject: { crypto?: unknown } = globalThis): void {
  const existingCrypto = globalObject.crypto as Partial<Crypto> | undefined
  if (typeof existingCrypto?.getRandomValues === 'function') return
  try {
    const source = require('expo-crypto') as typeof import('expo-crypto')
    const crypto = existingCrypto ?? {}
    crypto.getRandomValues = source.getRandomValues as unknown as Crypto['getRandomValues']
    if (!existingCrypto) globalObject.crypto = crypto
  } catch {
    // Code that needs random values will then throw an error of its own.
  }
}

installPolyfills()
installRandom()
