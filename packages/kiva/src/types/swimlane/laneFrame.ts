// The positions that a layout pass has computed, measured across and along the swimlanes. Converts them to screen
// coordinates and back, whether lanes are columns or rows.
import type { SwimlaneGraph } from './swimlaneGraph.ts'

export interface LaneAxisCoordinates {
  across: number
  along: number
}

interface SwimlaneLayout {
  /** Height of the title bars, or their width if lanes are rows. It is the same for all lanes. */
  titleDepth: number
  /** Length of the lanes, including their titles. */
  length: number
  /**
   * Where each lane starts, followed by the end of the last one: [0, 100, 250] for two lanes that are 100 and 150 wide.
   */
  laneStarts: readonly number[]
  /** For each lane, the space between its borders and its items. */
  paddings: readonly number[]
  /** The center of each item. */
  itemPositions: readonly LaneAxisCoordinates[]
}

/** Whether edges run up or to the left, towards the titles of the lanes. */
export const isFlowUpOrLeft = ({ direction }: SwimlaneGraph) => direction === 'BT' || direction === 'RL'

export class LaneFrame implements SwimlaneLayout {
  readonly titleDepth: number
  readonly length: number
  readonly laneStarts: readonly number[]
  readonly paddings: readonly number[]
  readonly itemPositions: readonly LaneAxisCoordinates[]
  private readonly graph: SwimlaneGraph
  private readonly isMirrored: boolean

  constructor(
    graph: SwimlaneGraph,
    { titleDepth, length, laneStarts, paddings, itemPositions }: SwimlaneLayout,
  ) {
    this.graph = graph
    this.isMirrored = isFlowUpOrLeft(graph)
    this.titleDepth = titleDepth
    this.length = length
    this.laneStarts = laneStarts
    this.paddings = paddings
    this.itemPositions = itemPositions
  }

  get totalLaneWidth(): number {
    return this.laneStarts.at(-1)!
  }

  /**
   * Mirrors the position if edges run up or to the left. Titles always stay at the top or left, so only the part after
   * them is mirrored.
   */
  private mirrorIfFlowReversed(positionAlongLane: number): number {
    return this.isMirrored ? this.titleDepth + this.length - positionAlongLane : positionAlongLane
  }

  toScreenPosition(across: number, along: number): [x: number, y: number] {
    return this.graph.isHorizontal
      ? [this.mirrorIfFlowReversed(along), across]
      : [across, this.mirrorIfFlowReversed(along)]
  }

  toLaneAxisCoordinates(x: number, y: number): LaneAxisCoordinates {
    return this.graph.isHorizontal
      ? { across: y, along: this.mirrorIfFlowReversed(x) }
      : { across: x, along: this.mirrorIfFlowReversed(y) }
  }

  drawingSize(): { width: number; height: number } {
    const [width, height] = this.graph.isHorizontal
      ? [this.length, this.totalLaneWidth]
      : [this.totalLaneWidth, this.length]
    return { width, height }
  }

  applyPositionsToNodes(): void {
    const { nodes, items, lanes, isHorizontal } = this.graph
    items.forEach(({ node }, index) => {
      const { across, along } = this.itemPositions[index]!
      const [x, y] = this.toScreenPosition(across, along)
      Object.assign(nodes[node]!, { x, y })
    })
    let start = 0
    lanes.forEach((node, lane) => {
      // A lane that is listed several times starts at its first part. Its last part sets the final size.
      if (node !== lanes[lane - 1]) start = this.laneStarts[lane]!
      const end = this.laneStarts[lane + 1]!
      const [middle, breadth] = [(start + end) / 2, end - start]
      const box = isHorizontal
        ? { x: this.length / 2, y: middle, w: this.length, h: breadth }
        : { x: middle, y: this.length / 2, w: breadth, h: this.length }
      Object.assign(nodes[node]!, box, { padTop: this.titleDepth })
    })
  }
}
