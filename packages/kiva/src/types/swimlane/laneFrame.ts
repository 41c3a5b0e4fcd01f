// The places of one pass, and the way from them to the screen and back.
import type { LaneGraph } from './laneGraph.ts'

export interface FramePlace {
  across: number
  along: number
}

interface FrameSizes {
  /** Depth of the titles, which all lanes share. */
  band: number
  /** Of the lanes, titles included. */
  length: number
  /** Where each lane begins, and the last one ends. */
  starts: readonly number[]
  paddings: readonly number[]
  /** Centres, by item. */
  places: readonly FramePlace[]
}

/** The flow runs up or to the left, toward the titles of the lanes. */
export const isMirrored = ({ direction }: LaneGraph) => direction === 'BT' || direction === 'RL'

export class LaneFrame implements FrameSizes {
  readonly band: number
  readonly length: number
  readonly starts: readonly number[]
  readonly paddings: readonly number[]
  readonly places: readonly FramePlace[]
  private readonly graph: LaneGraph
  private readonly isMirrored: boolean

  constructor(graph: LaneGraph, { band, length, starts, paddings, places }: FrameSizes) {
    this.graph = graph
    this.isMirrored = isMirrored(graph)
    this.band = band
    this.length = length
    this.starts = starts
    this.paddings = paddings
    this.places = places
  }

  get breadth(): number {
    return this.starts.at(-1)!
  }

  /** Titles stay at the top or left, also where the flow runs the other way. */
  private turned(along: number): number {
    return this.isMirrored ? this.band + this.length - along : along
  }

  toScreen(across: number, along: number): [x: number, y: number] {
    return this.graph.isLevel ? [this.turned(along), across] : [across, this.turned(along)]
  }

  toFrame(x: number, y: number): FramePlace {
    return this.graph.isLevel ? { across: y, along: this.turned(x) } : { across: x, along: this.turned(y) }
  }

  screenSize(): { width: number; height: number } {
    const [width, height] = this.graph.isLevel ? [this.length, this.breadth] : [this.breadth, this.length]
    return { width, height }
  }

  placeNodes(): void {
    const { nodes, items, lanes, isLevel } = this.graph
    items.forEach(({ node }, index) => {
      const { across, along } = this.places[index]!
      const [x, y] = this.toScreen(across, along)
      Object.assign(nodes[node]!, { x, y })
    })
    let start = 0
    lanes.forEach((node, lane) => {
      if (node !== lanes[lane - 1]) start = this.starts[lane]!
      const end = this.starts[lane + 1]!
      const [middle, breadth] = [(start + end) / 2, end - start]
      const box = isLevel
        ? { x: this.length / 2, y: middle, w: this.length, h: breadth }
        : { x: middle, y: this.length / 2, w: breadth, h: this.length }
      Object.assign(nodes[node]!, box, { padTop: this.band })
    })
  }
}
