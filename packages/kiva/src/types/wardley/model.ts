// What stands on a wardley map. Positions are percentages: x is the evolution, from the left, and y the visibility,
// from the bottom.
import { KivaError } from '../../contract/error.ts'
import type { OwnTexts } from '../../reading/ownTexts.ts'

export type Strategy = 'build' | 'buy' | 'outsource' | 'market'
export type Flow = 'forward' | 'backward' | 'bidirectional'

export interface Point {
  x: number
  y: number
}

export interface WardleyNode extends Point {
  id: string
  label: string
  className: 'anchor' | 'component' | 'pipeline-component'
  labelOffsetX?: number | undefined
  labelOffsetY?: number | undefined
  inertia?: boolean
  sourceStrategy?: Strategy | undefined
  isPipelineParent?: true
  inPipeline?: true
}

export interface WardleyLink {
  source: string
  target: string
  dashed: boolean
  label?: string
  flow?: Flow
}

export interface WardleyTrend {
  nodeId: string
  targetX: number
  targetY: number
}

export interface WardleyPipeline {
  nodeId: string
  componentIds: string[]
}

interface WardleyAnnotation {
  number: number
  coordinates: Point[]
  text: string
}

export interface NamedPoint extends Point {
  name: string
}

export interface WardleyModel extends OwnTexts {
  type: 'wardley'
  nodes: WardleyNode[]
  links: WardleyLink[]
  trends: WardleyTrend[]
  pipelines: WardleyPipeline[]
  annotations: WardleyAnnotation[]
  annotationsBox?: Point
  notes: (Point & { text: string })[]
  accelerators: NamedPoint[]
  deaccelerators: NamedPoint[]
  axes: { stages?: string[]; stageBoundaries?: number[] }
  size?: { width: number; height: number }
}

export function wardleyError(message: string): KivaError {
  return new KivaError(message, 'semantic', { type: 'wardley' })
}

/** The nodes of a map while it is built: names may be declared twice, and links may use a label for an id. */
export class WardleyNodes {
  private readonly nodes = new Map<string, WardleyNode>()
  private ids?: Map<string, string> | undefined

  /** A second declaration moves the node, and keeps what it doesn't say of the label. */
  add(node: WardleyNode): void {
    const old = this.nodes.get(node.id)
    this.nodes.set(node.id, {
      ...old,
      ...node,
      labelOffsetX: node.labelOffsetX ?? old?.labelOffsetX,
      labelOffsetY: node.labelOffsetY ?? old?.labelOffsetY,
    })
    this.ids = undefined
  }

  get(id: string): WardleyNode | undefined {
    return this.nodes.get(id)
  }

  /** The name itself where nothing is called so: such a link isn't drawn. */
  resolveNodeId(name: string): string {
    if (this.nodes.has(name)) return name
    if (!this.ids) {
      this.ids = new Map()
      for (const { id, label } of this.nodes.values()) if (!this.ids.has(label)) this.ids.set(label, id)
    }
    return this.ids.get(name) ?? name
  }

  list(): WardleyNode[] {
    return [...this.nodes.values()]
  }
}
