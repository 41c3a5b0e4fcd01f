/** Prints the median of the values, and returns whether it is within the limit. */
export function reportMedian(
  name: string,
  values: readonly number[],
  max = Number.POSITIVE_INFINITY,
): boolean {
  const median = values.toSorted((a, b) => a - b)[values.length >> 1] ?? Number.NaN
  const isWithinLimit = median <= max
  const verdict =
    max < Number.POSITIVE_INFINITY ? ` (at most ${max}) ${isWithinLimit ? 'ok' : 'TOO SLOW'}` : ''
  console.log(`${name}: ${median.toFixed(median < 0.1 ? 3 : 2)}${verdict}`)
  return isWithinLimit
}
