// Generates ids for elements that only have a label.

/**
 * Returns a function that creates an id from a label: "Log in" → "Log_in". Labels in other scripts often result in the
 * same id, so a number is added to ids that are already used.
 */
export function createLabelToIdMapper(): (label: string) => string {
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
