/** Functions that a phone has and that change nothing which could be seen here. */
export const createNoOpFunctions = (spaceSeparatedNames: string): Record<string, () => void> =>
  Object.fromEntries(
    spaceSeparatedNames
      .trim()
      .split(/\s+/)
      .map(name => [name, () => {}]),
  )
