// The outlines that nodes are drawn in, by canonical name. Names come from the diagram, so none is an error: what
// isn't known is a rectangle.
import type { NodeSide } from '../layout/cluster/records.ts'
import { rectShape } from './boxes.ts'
import type { ShapeSize } from './shapeEntry.ts'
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
  side: NodeSide,
  offsetFromMiddle = 0,
): number {
  return shapeTable.get(shape)?.inset?.(w, h, side, offsetFromMiddle) ?? 0
}

/** The part of a side over which edges may end. `isVerticalSide` when they meet the left and right sides. */
export function edgeAttachmentLength(shape: string, w: number, h: number, isVerticalSide: boolean): number {
  return shapeTable.get(shape)?.span?.(w, h, isVerticalSide) ?? 0
}

export function shapeShowsLabel(shape: string): boolean {
  return !shapeTable.get(shape)?.noLabel
}

export function shapeHasOutline(shape: string): boolean {
  return !shapeTable.get(shape)?.bare
}

/** Moves the end of an edge, the point at `index` of its route, from a node's box onto its outline. */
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
