// Holds the place of a function that others already build against.

/** A function of the right type that fails when it is called. Whoever writes the real one removes this call. */
export function notYet<F extends (...args: never[]) => unknown>(name: string): F {
  const missing = (): never => {
    throw new Error(`${name} isn't built yet.`)
  }
  return missing as unknown as F
}
