// Checks that apply to every diagram of boxes and lines, whatever its layout.

/** A box with its visible size. The layout's `box` has the same center, but may be larger. */
export interface PlacedBox {
  w: number
  h: number
  box: { x: number; y: number; w: number; h: number; isGroup: boolean }
  node?: { id: string }
}

/**
 * Distance of a point from the border of a box, negative inside the box. For groups, the size from the layout counts.
 */
function distanceFrom({ w, h, box }: PlacedBox, x: number, y: number): number {
  const [width, height] = box.isGroup ? [box.w, box.h] : [w, h]
  return Math.max(Math.abs(x - box.x) - width / 2, Math.abs(y - box.y) - height / 2)
}

/** Returns the pairs of boxes that overlap. Groups don't count, because they contain other boxes. */
export function findOverlaps(boxes: readonly PlacedBox[]): string[] {
  const nonGroups = boxes.filter(({ box }) => !box.isGroup)
  return nonGroups.flatMap((a, index) =>
    nonGroups
      .slice(index + 1)
      .filter(({ w, h, box }) => distanceFrom({ ...a, w: a.w + w, h: a.h + h }, box.x, box.y) < -0.02)
      .map(b => `${a.node?.id} and ${b.node?.id}`),
  )
}

export type LineEnd = readonly [at: PlacedBox, x: number, y: number]

/** Returns the ends of lines that aren't on the border of their box. */
export function findLooseEnds(ends: readonly LineEnd[]): string[] {
  return ends
    .filter(([at, x, y]) => !(Math.abs(distanceFrom(at, x, y)) < 0.5))
    .map(([at, x, y]) => `${at.node?.id} at ${x},${y}`)
}
