// Measures and draws the outlines of nodes by canonical shape name. Unknown names come from the text of a diagram, so
// they aren't errors: these nodes are drawn as rectangles.
import type { ClockwiseSideIndex } from '../layout/cluster/clusterLayoutTypes.ts'
import { rectShape } from './boxNodeShapes.ts'
import type { ShapeSize } from './shapeGeometry.ts'
import { shapeTable } from './shapeTable.ts'

export function shapeSize(shape: string, labelWidth: number, labelHeight: number): ShapeSize {
  return (shapeTable.get(shape) ?? rectShape).size(labelWidth, labelHeight)
}

export function drawShape(
  shape: string,
  w: number,
  h: number,
  shapeAttrs: string,
  lineAttrs: string,
): string {
  return (shapeTable.get(shape) ?? rectShape).draw(w, h, shapeAttrs, lineAttrs)
}

export function shapeInset(
  shape: string,
  w: number,
  h: number,
  side: ClockwiseSideIndex,
  offsetFromMiddle = 0,
): number {
  return shapeTable.get(shape)?.inset?.(w, h, side, offsetFromMiddle) ?? 0
}

/**
 * Returns the length along which edges can be attached to a side, in pixels. `isVerticalSide` is true for the left and
 * right sides.
 */
export function connectableSideLength(shape: string, w: number, h: number, isVerticalSide: boolean): number {
  return shapeTable.get(shape)?.span?.(w, h, isVerticalSide) ?? 0
}

export function shapeShowsLabel(shape: string): boolean {
  return !shapeTable.get(shape)?.noLabel
}

export function shapeHasOutline(shape: string): boolean {
  return !shapeTable.get(shape)?.bare
}

/**
 * Moves the end of an edge from the node's layout box to the node's outline. `route[index]` is the x coordinate of that
 * end.
 */
export function insetPortOnShape(
  route: number[],
  index: number,
  { shape, w, h }: { shape: string; w: number; h: number },
  box: { x: number; y: number; w: number; h: number; isGroup: boolean },
): void {
  if (box.isGroup) return
  const dx = route[index]! - box.x
  const dy = route[index + 1]! - box.y
  if (Math.abs(Math.abs(dy) - box.h / 2) < 0.5) {
    const inward = shapeInset(shape, w, h, dy < 0 ? 0 : 2, dx) + (box.h - h) / 2
    route[index + 1]! += dy < 0 ? inward : -inward
  } else if (Math.abs(Math.abs(dx) - box.w / 2) < 0.5) {
    const inward = shapeInset(shape, w, h, dx < 0 ? 3 : 1, dy) + (box.w - w) / 2
    route[index]! += dx < 0 ? inward : -inward
  }
}
