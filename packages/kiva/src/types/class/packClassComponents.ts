// Arranges the connected parts of a class diagram in rows if the diagram is too wide.
import type { LayoutLink, LayoutNode } from '../../layout/cluster/clusterLayoutTypes.ts'
import { translateLayout } from '../../layout/cluster/layoutGeometry.ts'

/**
 * Finds the connected parts of a finished layout and places them from left to right, starting a
 * new row when the width limit would be exceeded. `findComponents` groups nodes and links and
 * computes the bounds of each part. `packClassComponents` turns these bounds into offsets, and
 * applies them only after it knows that the result is narrower. Nodes and links are changed in
 * place, so their coordinates must be final before the call.
 */
interface Component {
  nodes: LayoutNode[]
  links: LayoutLink[]
  bounds: [left: number, top: number, right: number, bottom: number]
}

/**
 * Moves the nodes and links, and returns the new size. If this wouldn't make the diagram narrower, changes nothing and
 * returns undefined.
 */
export function packClassComponents(
  nodes: LayoutNode[],
  links: LayoutLink[],
  maxWidth: number,
  gap: number,
): { width: number; height: number } | undefined {
  const components = findComponents(nodes, links)
  // A single component can't be rearranged, and an empty diagram has none.
  if (components.length < 2) return undefined
  let [x, y, rowHeight, width] = [0, 0, 0, 0]
  const offsets = components.map(({ bounds: [left, top, right, bottom] }) => {
    const [w, h] = [right - left, bottom - top]
    // With a limit of 400 and a gap of 20, widths of 300 and 200 need two rows, as 320 + 200
    // exceeds 400. The check for `x > 0` keeps a component that is wider than the limit from
    // leaving an empty row before it.
    if (x > 0 && x + w > maxWidth) {
      y += rowHeight + gap
      x = 0
      rowHeight = 0
    }
    // Offsets are relative to the component's current bounds, so its top left corner lands at (x,
    // y) wherever it was before.
    const offset = [x - left, y - top] as const
    width = Math.max(width, x + w)
    rowHeight = Math.max(rowHeight, h)
    x += w + gap
    return offset
  })
  const left = components.reduce((min, { bounds }) => Math.min(min, bounds[0]), Number.POSITIVE_INFINITY)
  const right = components.reduce((max, { bounds }) => Math.max(max, bounds[2]), Number.NEGATIVE_INFINITY)
  // Compares with the width that the components span now. Nothing has moved yet, so returning here
  // leaves the layout untouched.
  if (width >= right - left) return undefined
  components.forEach((component, index) => {
    translateLayout(component.nodes, component.links, ...offsets[index]!)
  })
  return { width, height: y + rowHeight }
}

/**
 * Returns the connected components, in the order of their first nodes. A group and its members belong to the same
 * component.
 */
function findComponents(nodes: LayoutNode[], links: LayoutLink[]): Component[] {
  // A union-find forest: each entry points towards the representative of its component, and a root
  // points to itself.
  const unionParents = nodes.map((_, index) => index)
  const rootOf = (index: number) => {
    let at = index
    while (unionParents[at] !== at) {
      // Shortens the path while walking up, which keeps later lookups fast.
      unionParents[at] = unionParents[unionParents[at]!]!
      at = unionParents[at]!
    }
    return at
  }
  const join = (a: number, b: number) => {
    unionParents[rootOf(a)] = rootOf(b)
  }
  nodes.forEach(({ parent }, index) => {
    if (parent >= 0) join(index, parent)
  })
  // Both ends must be valid node indexes. Unlike the parent above, they aren't checked.
  for (const { src, dst } of links) join(src, dst)

  const components = new Map<number, Component>()
  const componentOf = (index: number) => {
    const root = rootOf(index)
    let component = components.get(root)
    if (!component) {
      // Inverted infinite bounds, so that the first node replaces all four values.
      component = { nodes: [], links: [], bounds: [Infinity, Infinity, -Infinity, -Infinity] }
      components.set(root, component)
    }
    return component
  }
  const expandBounds = ({ bounds }: Component, x: number, y: number, w = 0, h = 0) => {
    // Coordinates are centers, so half the size is added on each side. Route points have no size
    // and count as they are.
    bounds[0] = Math.min(bounds[0], x - w / 2)
    bounds[1] = Math.min(bounds[1], y - h / 2)
    bounds[2] = Math.max(bounds[2], x + w / 2)
    bounds[3] = Math.max(bounds[3], y + h / 2)
  }
  nodes.forEach((node, index) => {
    const component = componentOf(index)
    component.nodes.push(node)
    expandBounds(component, node.x, node.y, node.w, node.h)
  })
  // Runs after the nodes, so that the map keeps the order of the first nodes. Either end of the
  // link would do, because both have been joined.
  for (const link of links) {
    const { src, route, labelX, labelY, labelW, labelH } = link
    const component = componentOf(src)
    component.links.push(link)
    // Each route point takes three entries, of which the first two are x and y. Curves outside the
    // nodes therefore count towards the bounds.
    for (let at = 0; at < route.length; at += 3) expandBounds(component, route[at]!, route[at + 1]!)
    if (labelW > 0) expandBounds(component, labelX, labelY, labelW, labelH)
  }
  return [...components.values()]
}
