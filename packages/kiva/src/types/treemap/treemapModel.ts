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

/** Builds the tree. The parent of a row is the last section before it that is less indented. */
export function treemapRowsToTree(
  rows: readonly TreemapSourceRow[],
  classes: ReadonlyMap<string, string[]>,
): TreemapNode[] {
  const roots: TreemapNode[] = []
  const openSections: { level: number; children: TreemapNode[] }[] = []
  for (const { level, name, value, classSelector } of rows) {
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
