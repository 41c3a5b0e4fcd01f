// Prints the middle of several ratios, and whether it keeps its limit.
export function report(name: string, ratios: readonly number[], atMost: number): boolean {
  const ratio = ratios.toSorted((a, b) => a - b)[ratios.length >> 1] ?? Number.NaN
  const holds = ratio <= atMost
  console.log(`${name}: ${ratio.toFixed(2)} (at most ${atMost}) ${holds ? 'ok' : 'TOO SLOW'}`)
  return holds
}
