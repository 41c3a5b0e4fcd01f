// The flat graph that `layoutLayered` works on. It always runs from top to bottom; whoever wants another
// direction swaps sizes before and places after.

/**
 * 0 a vertex of the caller, 1 a point where a long edge crosses a rank, 2 an edge's label, 3 and 4 the end of an
 * edge on the upper and the lower border of the drawing.
 */
export type VertexKind = 0 | 1 | 2 | 3 | 4

export interface LayoutVertex {
  w: number
  h: number
  /** Callers use 0, 3 and 4. */
  kind: VertexKind
  /** -1 keeps it at the left end of its rank, 1 at the right end. */
  pin: -1 | 0 | 1
  /** Order of a vertex of kind 3 or 4 on its border; NaN for none. */
  hint: number
  /** Order to begin with; NaN for none. */
  key: number
  /** Width over which edges may end at the top and the bottom; 0 keeps them where they are. */
  span: number
  /** From the layout: the centre, and the rank from 0. */
  x: number
  y: number
  rank: number
}

export function newGraphNode(w: number, h: number): LayoutVertex {
  return { w, h, kind: 0, pin: 0, hint: Number.NaN, key: Number.NaN, span: 0, x: 0, y: 0, rank: 0 }
}

/** A place that the layout made to carry an edge across a rank. */
export function isChainKind(vertexKind: VertexKind): boolean {
  return vertexKind === 1 || vertexKind === 2
}

/** Joins two different vertices, and never two border ends of the same kind. */
export interface LayoutEdge {
  tail: number
  head: number
  /** Least distance in ranks; below 1 counts as 1. */
  minlen: number
  /** A `labelW` of 0 means no label. */
  labelW: number
  labelH: number
  /** How far from the centre of its vertex an end lies; the layout may spread ends that aren't fixed. */
  tailDx: number
  headDx: number
  tailFixed: boolean
  headFixed: boolean
  /** From the layout: the edge runs upward. */
  reversed: boolean
  /** From the layout: x and y of each point, from tail to head. */
  points: number[]
  labelX: number
  labelY: number
}

export function makeLayoutEdge(tail: number, head: number, minlen = 1): LayoutEdge {
  return {
    tail,
    head,
    minlen,
    labelW: 0,
    labelH: 0,
    tailDx: 0,
    headDx: 0,
    tailFixed: false,
    headFixed: false,
    reversed: false,
    points: [],
    labelX: 0,
    labelY: 0,
  }
}

export interface LayoutOptions {
  /** Gap between two nodes of a rank. */
  nodeSep: number
  /** Gap beside edges that cross a rank. */
  edgeSep: number
  /** Gap between two ranks. */
  rankSep: number
  /** Gap between a border of the drawing and its nearest rank. */
  portSep: number
  /** Edges run in steps. */
  tracks?: boolean
  /** Edges run straight. */
  straight?: boolean
  /** In a crowded drawing edges have levels of their own where they travel far, even if the caller spreads their ends. */
  levels?: boolean
  /** From the cluster layout: the whole drawing has many edges. */
  crowded?: boolean
  /** Length of an arrowhead. */
  headRoom?: number
  /** Bundles of long edges stay as far apart as they are. */
  apart?: boolean
  /** The group of each vertex and the group around each group, -1 for none. */
  groups?: { of: Int32Array; parent: Int32Array }
  /** Stops after ordering and x, and reports crossings. */
  orderOnly?: boolean
}

/** 0 curved, 1 in steps, 2 straight. */
export type RouteStyle = 0 | 1 | 2

export function routeStyle(options: Pick<LayoutOptions, 'tracks' | 'straight'>): RouteStyle {
  if (options.tracks) return 1
  return options.straight ? 2 : 0
}

export interface LayeredResult {
  width: number
  height: number
  /** Crossings of the final order and of the order to begin with; only with `orderOnly`. */
  crossings?: number
  declared?: number
}

/**
 * What every step of the layout shares, in typed arrays. An edge that crosses ranks is cut into segments, each from
 * its upper to its lower vertex on the next rank; the vertices between them are made for it.
 */
export interface LayerGraph {
  /** Vertices, and those of them that the caller gave; made ones follow. */
  n: number
  real: number
  maxRank: number
  /** Of each vertex: width, kind and rank. */
  W: Float64Array
  KIND: Uint8Array
  RANK: Int32Array
  /** Of each segment: its upper and lower vertex, and how far from their centres it ends. */
  EF: Int32Array
  ET: Int32Array
  EFD: Float64Array
  ETD: Float64Array
  /** The segments below vertex v: `succE` from `succStart[v]` up to `succStart[v + 1]`. */
  succStart: Int32Array
  succE: Int32Array
  /** The same for those above it. */
  predStart: Int32Array
  predE: Int32Array
  /** The vertices of rank r from left to right: `order` from `layerStart[r]` up to `layerStart[r + 1]`. */
  layerStart: Int32Array
  order: Int32Array
  /** The place of each vertex in its rank. */
  pos: Int32Array
  /** Whether any segment ends beside the centre of its vertex. */
  offsets: boolean
  /** 1 for a rank that is never reordered. */
  fixed: Uint8Array
  /** The group of each vertex and the group around each group, when there are groups. */
  GRP?: Int32Array
  groupParent?: Int32Array
}
