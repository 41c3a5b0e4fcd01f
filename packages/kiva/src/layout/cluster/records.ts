// What diagrams of nodes and links hand to `layoutClusters`. Lengths are pixels; x and y are centres.
export type LayoutDirection = 'TB' | 'BT' | 'LR' | 'RL'

/** 0 top, 1 right, 2 bottom, 3 left. */
export type NodeSide = 0 | 1 | 2 | 3

/** A node, or a group of nodes. */
export interface LayoutNode {
  /** A group's size comes from the layout. */
  w: number
  h: number
  /** Index of the group around it, -1 at the top level. */
  parent: number
  isGroup: boolean
  /** A group's own direction; that of its surroundings when absent. */
  dir: LayoutDirection | undefined
  /** A group's inner padding. The title's place belongs to `padTop`. */
  padX: number
  padTop: number
  padBottom: number
  minW: number
  /** Order of declaration. Ties go by index. */
  seq: number
  /** Width over which edges may end on a side; 0 keeps them where they are. */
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
    seq: 0,
    span: 0,
    x: 0,
    y: 0,
  }
}

export interface LayoutLink {
  /** Indices of its ends. */
  src: number
  dst: number
  /** Least distance in ranks, 1 when absent. */
  minlen?: number
  /** It points at its source, too. */
  hasSourceMarker?: boolean
  /** 0 for no label. */
  labelW: number
  labelH: number
  /** From the layout: x, y and axis of each point. Axis 0 bends along a vertical flow, 1 along a horizontal one. */
  route: number[]
  labelX: number
  labelY: number
}

export function newLayoutLink(src: number, dst: number): LayoutLink {
  return { src, dst, labelW: 0, labelH: 0, route: [], labelX: 0, labelY: 0 }
}
