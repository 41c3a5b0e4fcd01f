// Runs steps that need the results of others.

/**
 * Each step runs when all that it needs have run; among those that could, in their own order. Returns the steps that
 * never could, because they wait in a circle or for one that does.
 */
export function inOrderOfNeed(
  count: number,
  needsOf: (step: number) => readonly number[],
  run: (step: number) => void,
): number[] {
  const missing = new Uint32Array(count)
  const waiting: number[][] = Array.from({ length: count }, () => [])
  const ready: number[] = []
  for (let step = 0; step < count; step++) {
    const needs = needsOf(step)
    missing[step] = needs.length
    for (const need of needs) waiting[need]!.push(step)
    if (needs.length === 0) ready.push(step)
  }
  for (let at = 0; at < ready.length; at++) {
    const step = ready[at]!
    run(step)
    for (const next of waiting[step]!) if (--missing[next]! === 0) ready.push(next)
  }
  return Array.from(missing.keys()).filter(step => missing[step]! > 0)
}
