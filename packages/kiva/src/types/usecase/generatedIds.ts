// Ids for what only has a label.

/**
 * Every character but ASCII letters, digits and "_" becomes "_". Labels of other scripts would all have one id, so
 * those that come later get a number behind it.
 */
export function createGeneratedIds(): (label: string) => string {
  const idOf = new Map<string, string>()
  const taken = new Set<string>()
  const counts = new Map<string, number>()
  return label => {
    const known = idOf.get(label)
    if (known !== undefined) return known
    const plain = label.replace(/\W/g, '_')
    let id = plain
    let count = counts.get(plain) ?? 1
    while (taken.has(id)) id = `${plain}${++count}`
    counts.set(plain, count)
    taken.add(id)
    idOf.set(label, id)
    return id
  }
}
