// Boxes that texts take, and what they cover of each other.

export interface Box {
  left: number
  top: number
  right: number
  bottom: number
}

export function boxAround(x: number, y: number, halfWidth: number, halfHeight: number): Box {
  return { left: x - halfWidth, top: y - halfHeight, right: x + halfWidth, bottom: y + halfHeight }
}

export function coveredArea(box: Box, others: readonly Box[]): number {
  let area = 0
  for (const other of others) {
    const width = Math.min(box.right, other.right) - Math.max(box.left, other.left)
    const height = Math.min(box.bottom, other.bottom) - Math.max(box.top, other.top)
    if (width > 0 && height > 0) area += width * height
  }
  return area
}
