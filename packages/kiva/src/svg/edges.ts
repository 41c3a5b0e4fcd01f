// Draws the routes of a layout: paths, markers, labels and loops.
import { notYet } from '../contract/notYet.ts'
import type { IconResolver } from '../contract/options.ts'
import type { LayoutLink, Side } from '../layout/cluster/records.ts'
import type { LabelBlock } from '../text/label.ts'

export interface EdgePath {
  /** Path data, and the same path as numbers: each command's code, how many numbers follow, then those. */
  d: string
  tokens: number[]
  /** Where the markers stand and the direction in which they point. */
  sx: number
  sy: number
  sdx: number
  sdy: number
  ex: number
  ey: number
  edx: number
  edy: number
}

/** A clearance is the straight run before a marker; 6 more than the inset when absent. */
export const buildEdgePath: (
  route: readonly number[],
  curve: string | undefined,
  startInset: number,
  endInset: number,
  startClearance?: number,
  endClearance?: number,
) => EdgePath = notYet('buildEdgePath')

/** The longest marker on each side of a node, so that all edges there begin their bends at one distance. */
export interface MarkerInsets {
  add(node: number, side: Side | -1, marker: string): void
  of(node: number, side: Side | -1): number
}

export const createMarkerInsets: () => MarkerInsets = notYet('createMarkerInsets')

/** How much of an edge a marker takes. */
export const markerLength: (marker: string | undefined) => number = notYet('markerLength')

/** (dx, dy) is the unit direction in which the marker points. `fill` and `stroke` are written as they are. */
export const writeMarker: (
  marker: string | undefined,
  x: number,
  y: number,
  dx: number,
  dy: number,
  fill: string,
  stroke?: string,
) => string = notYet('writeMarker')

/** The `loop`-th edge from a node to itself. Writes the place of its label into `edge`. */
export const routeSelfLoop: (
  centre: { x: number; y: number },
  width: number,
  height: number,
  loop: number,
  sideways: boolean,
  reach: number,
  endInset: number,
  edge: LayoutLink,
) => Omit<EdgePath, 'tokens'> = notYet('routeSelfLoop')

export const writeEdgeLabel: (
  edgeId: string,
  label: LabelBlock,
  x: number,
  y: number,
  textAttrs: string,
  icons?: IconResolver,
) => string = notYet('writeEdgeLabel')
