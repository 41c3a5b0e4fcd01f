// Keeps one copy of a text that a model or a graph puts together again for each of its elements.

/** A short text may give thousands of nodes the same long classes. */
export function createStringPool(): (text: string) => string {
  const known = new Map<string, string>()
  return text => {
    const first = known.get(text)
    if (first === undefined) known.set(text, text)
    return first ?? text
  }
}
