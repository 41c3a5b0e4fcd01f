/** Prints the middle of several ratios, and whether it keeps its limit, if it has one. */
export function report(name: string, ratios: readonly number[], atMost = Number.POSITIVE_INFINITY): boolean {
  const ratio = ratios.toSorted((a, b) => a - b)[ratios.length >> 1] ?? Number.NaN
  const holds = ratio <= atMost
  const verdict = atMost < Number.POSITIVE_INFINITY ? ` (at most ${atMost}) ${holds ? 'ok' : 'TOO SLOW'}` : ''
  console.log(`${name}: ${ratio.toFixed(ratio < 0.1 ? 3 : 2)}${verdict}`)
  return holds
}
