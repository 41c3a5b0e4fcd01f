/** Functions that a phone has and that change nothing which could be seen here. */
export const ignores = (names: string): Record<string, () => void> =>
  Object.fromEntries(
    names
      .trim()
      .split(/\s+/)
      .map(name => [name, () => {}]),
  )
