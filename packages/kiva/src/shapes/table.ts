// How each shape is measured and drawn. The rows of a family stand in a file of their own.
import type { Side } from '../layout/cluster/records.ts'

export interface ShapeEntry {
  /** The outline around a label, and how far below the shape's centre the label's centre lies. */
  size(labelWidth: number, labelHeight: number): { w: number; h: number; dy: number }
  /** The part of a side over which edges may end. `vertical` when they meet the left and right sides. */
  span?(w: number, h: number, vertical: boolean): number
  /** How far inside its box the outline lies, `offset` away from the side's middle. */
  inset?(w: number, h: number, side: Side, offset: number): number
  /** The outline around (0, 0). */
  draw(w: number, h: number, shapeAttrs: string, lineAttrs: string): string
  /** No outline of its own. */
  bare?: true
  noLabel?: true
}

/** By canonical name, see `canonicalShape`. */
export const shapeTable: ReadonlyMap<string, ShapeEntry> = new Map()
