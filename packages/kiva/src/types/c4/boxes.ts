// The boxes that the layout of a C4 diagram places.
import type { LabelBlock } from '../../text/measuredLabel.ts'
import type { C4Boundary, C4Shape } from './c4ModelTypes.ts'

/** Names of shapes in `shapes/shapeTable.ts`. */
export type C4BoxShape = 'person' | 'rect' | 'cyl' | 'h-cyl'

/** `x` and `y` are the top left corner. */
export interface C4Box {
  form: C4BoxShape
  x: number
  y: number
  w: number
  h: number
}

/** "x" is the horizontal axis, "y" the vertical one. */
export type Axis = 'x' | 'y'

/** Left, right, top and bottom. */
export type LeftRightTopBottomIndex = 0 | 1 | 2 | 3

export const perpendicularAxis = (axis: Axis): Axis => (axis === 'x' ? 'y' : 'x')
export const sizeAlongAxis = ({ w, h }: C4Box, axis: Axis) => (axis === 'x' ? w : h)
export const endAlongAxis = (box: C4Box, axis: Axis) => box[axis] + sizeAlongAxis(box, axis)
export const centerAlongAxis = (box: C4Box, axis: Axis) => box[axis] + sizeAlongAxis(box, axis) / 2
/**
 * Returns the left or top side of a box, depending on the axis. If `isFarSide` is set, returns the right or bottom
 * side.
 */
export const boxSideIndexOnAxis = (axis: Axis, isFarSide: boolean) =>
  ((axis === 'x' ? 0 : 2) + (isFarSide ? 1 : 0)) as LeftRightTopBottomIndex

export interface C4ElementBox extends C4Box {
  shape: C4Shape
  /** Kind, name, technology and description, from top to bottom. */
  labels: readonly LabelBlock[]
  /** Height of all labels, including the gap above the description. */
  textH: number
}

export interface C4BoundaryBox extends C4Box {
  boundary: C4Boundary
  kids: C4BoundaryBox[]
  nodes: C4ElementBox[]
  /** Name, type and description. Empty for the root. */
  labels: readonly LabelBlock[]
  /** Size of the area for the labels, which is above the content of the boundary. */
  head: number
  headW: number
}

export interface C4Layout {
  /** All boundaries, level by level: the root first, then its children. */
  order: C4BoundaryBox[]
  /** The boxes of elements and boundaries. The root is missing, because no relation can end there. */
  boxes: Map<C4Shape | C4Boundary, C4Box>
}
