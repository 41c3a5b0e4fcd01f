// Ids for what only has a label.

/**
 * Every character but ASCII letters, digits and "_" becomes "_". Labels of other scripts would all have one id, so
 * those that come later get a number behind it.
 */
export function createIdFromLabelGenerator(): (label: string) => string {
  const idByLabel = new Map<string, string>()
  const usedIds = new Set<string>()
  const counts = new Map<string, number>()
  return label => {
    const existing = idByLabel.get(label)
    if (existing !== undefined) return existing
    const baseId = label.replace(/\W/g, '_')
    let id = baseId
    let count = counts.get(baseId) ?? 1
    while (usedIds.has(id)) id = `${baseId}${++count}`
    counts.set(baseId, count)
    usedIds.add(id)
    idByLabel.set(label, id)
    return id
  }
}
