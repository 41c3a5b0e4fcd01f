// What holds of every diagram of boxes and lines, wherever the layout put them.

/** A box as it is drawn, around the middle that the layout gave it. */
export interface PlacedBox {
  w: number
  h: number
  box: { x: number; y: number; w: number; h: number; isGroup: boolean }
  node?: { id: string }
}

/** The size of a group is the layout's. */
function distanceFrom({ w, h, box }: PlacedBox, x: number, y: number): number {
  const [width, height] = box.isGroup ? [box.w, box.h] : [w, h]
  return Math.max(Math.abs(x - box.x) - width / 2, Math.abs(y - box.y) - height / 2)
}

/** Pairs of boxes that lie on each other. Groups may. */
export function findOverlaps(boxes: readonly PlacedBox[]): string[] {
  const shown = boxes.filter(({ box }) => !box.isGroup)
  return shown.flatMap((a, index) =>
    shown
      .slice(index + 1)
      .filter(({ w, h, box }) => distanceFrom({ ...a, w: a.w + w, h: a.h + h }, box.x, box.y) < -0.02)
      .map(b => `${a.node?.id} and ${b.node?.id}`),
  )
}

export type LineEnd = readonly [at: PlacedBox, x: number, y: number]

/** Lines that end in the air, or within their box. */
export function findLooseEnds(ends: readonly LineEnd[]): string[] {
  return ends
    .filter(([at, x, y]) => !(Math.abs(distanceFrom(at, x, y)) < 0.5))
    .map(([at, x, y]) => `${at.node?.id} at ${x},${y}`)
}
