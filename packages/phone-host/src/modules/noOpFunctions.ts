/**
 * Creates a function that does nothing for each name in a list such as "addListener removeListeners". Used for native
 * functions whose effect on a phone isn't visible here.
 */
export const createNoOpFunctions = (spaceSeparatedNames: string): Record<string, () => void> =>
  Object.fromEntries(
    spaceSeparatedNames
      .trim()
      .split(/\s+/)
      .map(name => [name, () => {}]),
  )
