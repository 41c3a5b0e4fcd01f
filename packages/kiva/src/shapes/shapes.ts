// The outlines that nodes are drawn in, by name. Names come from the diagram, so none is an error: what isn't
// known is a rectangle.
import { notYet } from '../contract/notYet.ts'
import type { Side } from '../layout/cluster/records.ts'

/** The table's name for any name that a diagram may use. */
export const canonicalShape: (name: string | undefined) => string = notYet('canonicalShape')
/** Whether a diagram may ask for this shape by name. */
export const isShapeName: (name: string) => boolean = notYet('isShapeName')
export const isAgentflowShapeName: (name: string) => boolean = notYet('isAgentflowShapeName')

export const shapeSize: (
  shape: string,
  labelWidth: number,
  labelHeight: number,
) => { w: number; h: number; dy: number } = notYet('shapeSize')
export const shapeInset: (shape: string, w: number, h: number, side: Side) => number = notYet('shapeInset')
export const drawShape: (
  shape: string,
  w: number,
  h: number,
  shapeAttrs: string,
  lineAttrs: string,
) => string = notYet('drawShape')
export const shapeShowsLabel: (shape: string) => boolean = notYet('shapeShowsLabel')
export const shapeHasOutline: (shape: string) => boolean = notYet('shapeHasOutline')

/** Moves the end of an edge, the point at `index` of its route, from a node's box onto its outline. */
export const insetPortOnShape: (
  route: number[],
  index: number,
  shape: { shape: string; w: number; h: number },
  box: { x: number; y: number; w: number; h: number; isGroup: boolean },
) => void = notYet('insetPortOnShape')
