// Runs steps that depend on the results of other steps.

/**
 * Runs each step after all steps that it depends on. Returns the steps that never ran, because they are part of a cycle
 * or depend on one.
 */
export function runInDependencyOrder(
  count: number,
  dependenciesOf: (step: number) => readonly number[],
  run: (step: number) => void,
): number[] {
  const missingCounts = new Uint32Array(count)
  const dependents: number[][] = Array.from({ length: count }, () => [])
  const ready: number[] = []
  for (let step = 0; step < count; step++) {
    const dependencies = dependenciesOf(step)
    missingCounts[step] = dependencies.length
    for (const dependency of dependencies) dependents[dependency]!.push(step)
    if (dependencies.length === 0) ready.push(step)
  }
  for (let at = 0; at < ready.length; at++) {
    const step = ready[at]!
    run(step)
    for (const next of dependents[step]!) if (--missingCounts[next]! === 0) ready.push(next)
  }
  return Array.from(missingCounts.keys()).filter(step => missingCounts[step]! > 0)
}
