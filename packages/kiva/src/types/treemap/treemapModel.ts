// The nested sections of a treemap, and the leaves with their values.
import type { DiagramTexts } from '../../reading/diagramTexts.ts'

export interface TreemapNode {
  name: string
  /** Only sections have children. The list may be empty. */
  children?: TreemapNode[]
  /** Only leaves have a value. It is NaN if the text contains no valid number. */
  value?: number
  classSelector?: string
  cssCompiledStyles?: string[]
}

export interface TreemapModel extends DiagramTexts {
  type: 'treemap'
  roots: TreemapNode[]
  classes: Map<string, string[]>
}

/** A line of the text. `level` is the number of characters by which it is indented. */
export interface TreemapSourceRow {
  level: number
  name: string
  value?: number
  classSelector?: string
}

/** Totals may differ from the sum of their parts by this share, because of rounding. */
const MAX_ROUNDING_ERROR = 0.02

/** Returns the rows whose value is the sum of the rows below them that are indented further. */
function findTotals(rows: readonly TreemapSourceRow[]): Set<TreemapSourceRow> {
  const totals = new Set<TreemapSourceRow>()
  /** The rows after the current one that aren't part of another row, the nearest last. */
  const following: { level: number; value: number }[] = []
  for (const row of rows.toReversed()) {
    let sum = 0
    while (following.length > 0 && following.at(-1)!.level > row.level) sum += following.pop()!.value
    const { level, value = sum } = row
    if (sum > 0 && Math.abs(sum - value) <= MAX_ROUNDING_ERROR * sum) totals.add(row)
    following.push({ level, value })
  }
  return totals
}

/**
 * Builds the tree. The parent of a row is the last section before it that is less indented. A total is a section, too,
 * because its value would otherwise count twice.
 */
export function treemapRowsToTree(
  rows: readonly TreemapSourceRow[],
  classes: ReadonlyMap<string, string[]>,
): TreemapNode[] {
  const roots: TreemapNode[] = []
  const openSections: { level: number; children: TreemapNode[] }[] = []
  const totals = findTotals(rows)
  for (const row of rows) {
    const { level, name, classSelector } = row
    const value = totals.has(row) ? undefined : row.value
    const styles = classes.get(classSelector ?? '')
    const node: TreemapNode = {
      name,
      ...(value !== undefined && { value }),
      ...(classSelector !== undefined && { classSelector }),
      ...(styles && { cssCompiledStyles: styles }),
    }
    while (openSections.length > 0 && openSections.at(-1)!.level >= level) openSections.pop()
    const siblings = openSections.at(-1)?.children ?? roots
    siblings.push(node)
    if (value !== undefined) continue
    node.children = []
    openSections.push({ level, children: node.children })
  }
  return roots
}
