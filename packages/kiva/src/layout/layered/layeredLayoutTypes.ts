// The flat graph that `layoutLayered` works on. It always runs from top to bottom. For other directions, callers swap
// widths and heights before the layout, and convert the positions afterwards.

/**
 * 0: a node or group. 1: a point where a long edge crosses a rank. 2: the label of an edge. 3 and 4: a point where an
 * edge reaches the upper (3) or lower (4) border of the group that is being laid out, also called a pinned end.
 *
 * The vertices of kind 1 and 2 are dummies, which the layout creates. All dummies of an edge form its chain.
 */
export type VertexKind = 0 | 1 | 2 | 3 | 4

export interface LayoutVertex {
  w: number
  h: number
  /** Callers use 0, 3 and 4. The layout creates the others. */
  kind: VertexKind
  /** -1 keeps the vertex at the left end of its rank, 1 at the right end. */
  pin: -1 | 0 | 1
  /** Sort key of a vertex of kind 3 or 4 among those on the same border; NaN for none. */
  hint: number
  /** Sort key for the initial order; NaN for none. */
  key: number
  /** Width over which the ends of edges may be spread at the top and at the bottom. 0 leaves them where they are. */
  span: number
  /** Set by the layout: the center, and the rank, counted from 0. */
  x: number
  y: number
  rank: number
}

export function newGraphNode(w: number, h: number): LayoutVertex {
  return { w, h, kind: 0, pin: 0, hint: Number.NaN, key: Number.NaN, span: 0, x: 0, y: 0, rank: 0 }
}

/** Whether the layout created the vertex to carry an edge across a rank. */
export function isChainKind(vertexKind: VertexKind): boolean {
  return vertexKind === 1 || vertexKind === 2
}

/** Connects two different vertices, but never two ends on the same border. */
export interface LayoutEdge {
  tail: number
  head: number
  /** Minimum length in ranks. Values below 1 count as 1. */
  minlen: number
  /** A `labelW` of 0 means no label. */
  labelW: number
  labelH: number
  /** Distances of both ends from the centers of their vertices. The layout may move an end unless it is fixed. */
  tailDx: number
  headDx: number
  tailFixed: boolean
  headFixed: boolean
  /** Kinds of markers at both ends, 0 for none. Edges with different markers never share an end. */
  tailMarker: number
  headMarker: number
  /** Set by the layout: true if the edge runs upward. */
  reversed: boolean
  /** Set by the layout: x and y of each point in turn, from tail to head. */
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
    tailMarker: 0,
    headMarker: 1,
    reversed: false,
    points: [],
    labelX: 0,
    labelY: 0,
  }
}

export interface LayoutOptions {
  /** Horizontal gap between two vertices of a rank. */
  nodeSep: number
  /** Horizontal gap next to edges that pass through a rank. */
  edgeSep: number
  /** Vertical gap between two ranks. */
  rankSep: number
  /** Vertical gap between the ends of edges on the border of a group and the closest rank. */
  portSep: number
  /** Draws edges as horizontal and vertical steps. */
  tracks?: boolean
  /** Draws edges as straight lines. */
  straight?: boolean
  /**
   * Gives edges that run far sideways separate heights (levels) if the drawing is crowded, or if edges would cross at a
   * shallow angle. Ignored if the layout spreads the ends of edges, because it then decides this itself.
   */
  levels?: boolean
  /** Set by the cluster layout if the whole drawing has many edges. */
  crowded?: boolean
  /** Length of an arrowhead. */
  headRoom?: number
  /**
   * Set if vertices keep the ends of their edges apart (see `span`). Parallel edges then run straight from end to end.
   * Otherwise they run `edgeSep` apart.
   */
  apart?: boolean
  /** `of` contains the group of each vertex, `parent` the group around each group. -1 means none. */
  groups?: { of: Int32Array; parent: Int32Array }
  /** Stops when the order and the x coordinates are known, and returns the number of crossings. */
  orderOnly?: boolean
}

/** 0 curved, 1 in steps, 2 straight. */
export type EdgeRouteStyle = 0 | 1 | 2

export function routeStyle(options: Pick<LayoutOptions, 'tracks' | 'straight'>): EdgeRouteStyle {
  if (options.tracks) return 1
  return options.straight ? 2 : 0
}

export interface LayeredResult {
  width: number
  height: number
  /**
   * Number of crossings in the final order (`crossings`) and in the initial order (`declared`). Only set with
   * `orderOnly`.
   */
  crossings?: number
  declared?: number
}

/**
 * The data that all layout steps share. Long edges are split into segments, each from one rank to the next, and the
 * layout creates vertices between them.
 */
export interface LayerGraph {
  /** Number of all vertices, and number of those from the caller, which come first. */
  n: number
  real: number
  maxRank: number
  /** Width, kind (see `VertexKind`) and rank of each vertex. */
  W: Float64Array
  KIND: Uint8Array
  RANK: Int32Array
  /**
   * For each segment, `EF` is its upper vertex and `ET` its lower one. `EFD` and `ETD` are the distances between the
   * segment's ends and the centers of these vertices.
   */
  EF: Int32Array
  ET: Int32Array
  EFD: Float64Array
  ETD: Float64Array
  /** The segments below vertex v: `succE` from `succStart[v]` up to `succStart[v + 1]`. */
  succStart: Int32Array
  succE: Int32Array
  /** The segments above vertex v: `predE` from `predStart[v]` up to `predStart[v + 1]`. */
  predStart: Int32Array
  predE: Int32Array
  /** The vertices of rank r from left to right: `order` from `layerStart[r]` up to `layerStart[r + 1]`. */
  layerStart: Int32Array
  order: Int32Array
  /** The position of each vertex in its rank. */
  pos: Int32Array
  /** Whether any segment ends away from the center of its vertex. */
  offsets: boolean
  /** 1 for a rank that is never reordered. */
  fixed: Uint8Array
  /**
   * `GRP` contains the group of each vertex, `groupParent` the group around each group. Only set if there are groups.
   */
  GRP?: Int32Array
  groupParent?: Int32Array
}
