// Bounding boxes of texts, and how much they overlap.

export interface BoundingBox {
  left: number
  top: number
  right: number
  bottom: number
}

export function boxAroundCenter(
  centerX: number,
  centerY: number,
  halfWidth: number,
  halfHeight: number,
): BoundingBox {
  return {
    left: centerX - halfWidth,
    top: centerY - halfHeight,
    right: centerX + halfWidth,
    bottom: centerY + halfHeight,
  }
}

/**
 * Adds the overlap with each box separately, so a place that two of the `others` cover counts
 * twice.
 */
export function totalOverlapArea(box: BoundingBox, others: readonly BoundingBox[]): number {
  let area = 0
  for (const other of others) {
    const width = Math.min(box.right, other.right) - Math.max(box.left, other.left)
    const height = Math.min(box.bottom, other.bottom) - Math.max(box.top, other.top)
    // Both need the check: for boxes apart in both directions, the product of two negative numbers
    // would be positive.
    if (width > 0 && height > 0) area += width * height
  }
  return area
}
