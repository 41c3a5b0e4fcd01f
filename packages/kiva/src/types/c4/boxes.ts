// What the layout of a C4 diagram places.
import type { LabelBlock } from '../../text/label.ts'
import type { C4Boundary, C4Shape } from './records.ts'

/** Names of `shapes/shapeTable.ts`. */
export type C4ShapeForm = 'person' | 'rect' | 'cyl' | 'h-cyl'

/** x and y are its top left corner. */
export interface C4Box {
  form: C4ShapeForm
  x: number
  y: number
  w: number
  h: number
}

/** x is that from left to right. */
export type Axis = 'x' | 'y'

/** Left, right, top and bottom. */
export type BoxSide = 0 | 1 | 2 | 3

export const perpendicularAxis = (axis: Axis): Axis => (axis === 'x' ? 'y' : 'x')
export const sizeAlongAxis = ({ w, h }: C4Box, axis: Axis) => (axis === 'x' ? w : h)
export const endAlongAxis = (box: C4Box, axis: Axis) => box[axis] + sizeAlongAxis(box, axis)
export const centerAlongAxis = (box: C4Box, axis: Axis) => box[axis] + sizeAlongAxis(box, axis) / 2
/** The side across an axis, the one further along it when `isFarSide`. */
export const boxSideOnAxis = (axis: Axis, isFarSide: boolean) =>
  ((axis === 'x' ? 0 : 2) + (isFarSide ? 1 : 0)) as BoxSide

export interface C4ElementBox extends C4Box {
  shape: C4Shape
  /** What it is, its name, its technology and its description, one under the other. */
  labels: readonly LabelBlock[]
  /** Of all four, with the gap above the description. */
  textH: number
}

export interface C4BoundaryBox extends C4Box {
  boundary: C4Boundary
  kids: C4BoundaryBox[]
  nodes: C4ElementBox[]
  /** Its name, type and description; none for the root. */
  labels: readonly LabelBlock[]
  /** The room for them above what the boundary holds. */
  head: number
  headW: number
}

export interface C4Layout {
  /** The root first, then its children, then theirs. */
  order: C4BoundaryBox[]
  /** The root has none here: no relation can end on it. */
  boxes: Map<C4Shape | C4Boundary, C4Box>
}
