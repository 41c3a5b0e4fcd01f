// Gives older phone engines what the app takes for granted. Loaded before anything else of the app.
type AnyArray = { prototype: object }

export function installPolyfills(ArrayType: AnyArray = Array): void {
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

export function installRandom(target: { crypto?: unknown } = globalThis): void {
  const present = target.crypto as Partial<Crypto> | undefined
  if (typeof present?.getRandomValues === 'function') return
  try {
    const source = require('expo-crypto') as typeof import('expo-crypto')
    const crypto = present ?? {}
    crypto.getRandomValues = source.getRandomValues as unknown as Crypto['getRandomValues']
    if (!present) target.crypto = crypto
  } catch {
    // Whoever needs randomness then fails at the point of use, with its own words.
  }
}

installPolyfills()
installRandom()
