// The nodes and links that diagrams pass to `layoutClusters`. Lengths are in pixels; x and y are centers.
import type { LineMarkers } from '../routes.ts'

export type LayoutDirection = 'TB' | 'BT' | 'LR' | 'RL'

/** 0 top, 1 right, 2 bottom, 3 left. */
export type ClockwiseSideIndex = 0 | 1 | 2 | 3

/** A node, or a group of nodes. */
export interface LayoutNode {
  /** Width and height. For a group, the layout sets them. */
  w: number
  h: number
  /** Index of the surrounding group, -1 at the top level. */
  parent: number
  isGroup: boolean
  /** Direction of a group's content. Default: the direction of its surroundings. */
  dir: LayoutDirection | undefined
  /** Inner padding of a group. `padTop` includes the room for its title. */
  padX: number
  padTop: number
  padBottom: number
  minW: number
  /** Space next to a group for its loops, on both sides. Nodes that aren't groups include this space in their size. */
  loopSpace: number
  /** Sort key, such as the order of declaration. Nodes with equal keys are sorted by index. */
  seq: number
  /** Width over which the layout may spread the ends of links on one side. 0 leaves them in the middle. */
  span: number
  x: number
  y: number
}

export function newLayoutNode(w: number, h: number): LayoutNode {
  return {
    w,
    h,
    parent: -1,
    isGroup: false,
    dir: undefined,
    padX: 0,
    padTop: 0,
    padBottom: 0,
    minW: 0,
    loopSpace: 0,
    seq: 0,
    span: 0,
    x: 0,
    y: 0,
  }
}

export interface LayoutLink {
  /** Indices of the nodes that the link connects. */
  src: number
  dst: number
  /** Minimum distance between the two nodes, counted in ranks (rows of the layout). 1 if absent. */
  minlen?: number
  /** Links with different markers never share an end. Default: only an arrowhead at the target. */
  markers?: LineMarkers
  /** Size of the label. `labelW` is 0 if there is none. */
  labelW: number
  labelH: number
  /**
   * Set by the layout: the points as `[x, y, axis, x, y, axis, …]`. A line that bends on its way to a point starts and
   * ends vertically if the axis is 0, horizontally if it is 1.
   */
  route: number[]
  labelX: number
  labelY: number
}

export function newLayoutLink(src: number, dst: number): LayoutLink {
  return { src, dst, labelW: 0, labelH: 0, route: [], labelX: 0, labelY: 0 }
}
