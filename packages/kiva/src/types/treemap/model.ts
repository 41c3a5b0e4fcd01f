// Sections within sections, and values in them.
import type { DiagramTexts } from '../../reading/diagramTexts.ts'

export interface TreemapNode {
  name: string
  /** Only sections have them, perhaps none. */
  children?: TreemapNode[]
  /** Only leaves have one. NaN when no number was written. */
  value?: number
  classSelector?: string
  cssCompiledStyles?: string[]
}

export interface TreemapModel extends DiagramTexts {
  type: 'treemap'
  roots: TreemapNode[]
  classes: Map<string, string[]>
}

/** A line as written, with how far it stands to the right. */
export interface TreemapTextLine {
  level: number
  name: string
  value?: number
  classSelector?: string
}

/** A row belongs to the last section before it that stands further left. */
export function treemapRowsToTree(
  rows: readonly TreemapTextLine[],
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
