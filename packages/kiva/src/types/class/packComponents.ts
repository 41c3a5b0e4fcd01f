// Folds a diagram that is too wide into rows of its connected parts.
import { translateLayout } from '../../layout/cluster/geometry.ts'
import type { LayoutLink, LayoutNode } from '../../layout/cluster/records.ts'

/**
 * Breaks a diagram into parts that no link or group connects, and stacks these parts in rows
 * within a width budget. `connectedParts` collects the members and the bounding box of each part,
 * from which `packClassComponents` plans all positions before it moves anything. The plan is
 * dropped if it saves no width. Rows are filled in the order of the parts, without sorting them by
 * size.
 */
interface Part {
  nodes: LayoutNode[]
  links: LayoutLink[]
  box: [left: number, top: number, right: number, bottom: number]
}

/** Moves nodes and links in place. Nothing happens, and nothing is returned, when that makes the diagram no narrower. */
export function packClassComponents(
  nodes: LayoutNode[],
  links: LayoutLink[],
  budget: number,
  gap: number,
): { width: number; height: number } | undefined {
  const parts = connectedParts(nodes, links)
  // Folding needs at least two parts, so an empty diagram also ends here.
  if (parts.length < 2) return undefined
  let [x, y, rowHeight, width] = [0, 0, 0, 0]
  const offsets = parts.map(({ box: [left, top, right, bottom] }) => {
    const [w, h] = [right - left, bottom - top]
    // A part moves to the next row if it doesn't fit after the previous ones. The first part of a
    // row stays even if it exceeds the budget, so the returned width can be larger than `budget`.
    if (x > 0 && x + w > budget) {
      y += rowHeight + gap
      x = 0
      rowHeight = 0
    }
    const offset = [x - left, y - top] as const
    width = Math.max(width, x + w)
    // The tallest part so far sets the height of the row. Heights of 80 and 120 with a gap of 20
    // put the next row at 140.
    rowHeight = Math.max(rowHeight, h)
    // The gap is added only after `width` was updated, so the total width has no gap at its right
    // end.
    x += w + gap
    return offset
  })
  const left = parts.reduce((least, { box }) => Math.min(least, box[0]), Number.POSITIVE_INFINITY)
  const right = parts.reduce((most, { box }) => Math.max(most, box[2]), Number.NEGATIVE_INFINITY)
  // Parts of 300 and 200 that lie 20 apart span 520. Stacked they need 300, so they move, but an
  // equal or larger width changes nothing.
  if (width >= right - left) return undefined
  parts.forEach((part, index) => {
    translateLayout(part.nodes, part.links, ...offsets[index]!)
  })
  return { width, height: y + rowHeight }
}

/** In the order of their first nodes. What stands in a group belongs with it. */
function connectedParts(nodes: LayoutNode[], links: LayoutLink[]): Part[] {
  // Every node starts as its own root. Joining links one root to another, so nodes belong together
  // exactly if `rootOf` returns the same index.
  const above = nodes.map((_, index) => index)
  const rootOf = (index: number) => {
    let at = index
    while (above[at] !== at) {
      above[at] = above[above[at]!]!
      at = above[at]!
    }
    return at
  }
  const join = (a: number, b: number) => {
    above[rootOf(a)] = rootOf(b)
  }
  nodes.forEach(({ parent }, index) => {
    // A negative parent means that the node stands in no group.
    if (parent >= 0) join(index, parent)
  })
  // Must be finished before `partOf` is called, because the roots serve as keys and may still
  // change until then.
  for (const { src, dst } of links) join(src, dst)

  const parts = new Map<number, Part>()
  const partOf = (index: number) => {
    const root = rootOf(index)
    let part = parts.get(root)
    if (!part) {
      // Starts with an inverted box, which any point or node then narrows down to real bounds.
      part = { nodes: [], links: [], box: [Infinity, Infinity, -Infinity, -Infinity] }
      parts.set(root, part)
    }
    return part
  }
  const include = ({ box }: Part, x: number, y: number, w = 0, h = 0) => {
    // A node at x = 50 with a width of 40 reaches from 30 to 70.
    box[0] = Math.min(box[0], x - w / 2)
    box[1] = Math.min(box[1], y - h / 2)
    box[2] = Math.max(box[2], x + w / 2)
    box[3] = Math.max(box[3], y + h / 2)
  }
  nodes.forEach((node, index) => {
    const part = partOf(index)
    part.nodes.push(node)
    include(part, node.x, node.y, node.w, node.h)
  })
  for (const link of links) {
    const { src, route, labelX, labelY, labelW, labelH } = link
    const part = partOf(src)
    part.links.push(link)
    // Steps over three values per point and reads x and y from the first two.
    for (let at = 0; at < route.length; at += 3) include(part, route[at]!, route[at + 1]!)
    // A link without label width adds no label box, so its label position can't stretch the part.
    if (labelW > 0) include(part, labelX, labelY, labelW, labelH)
  }
  // A map keeps insertion order, and nodes were added before links, so the parts follow their
  // first nodes.
  return [...parts.values()]
}
