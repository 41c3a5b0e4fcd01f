// Shares equal texts that a model or a graph would otherwise store once for each element.

/**
 * Returns a function that replaces a text by the first equal one. Even a short diagram can have thousands of nodes with
 * the same long class list.
 */
export function createStringPool(): (text: string) => string {
  const pool = new Map<string, string>()
  return text => {
    const first = pool.get(text)
    if (first === undefined) pool.set(text, text)
    return first ?? text
  }
}
