// The model of a Wardley map. Positions are percentages: x is the evolution, measured from the left, and y is the
// visibility, measured from the bottom.
import { KivaError } from '../../contract/diagramError.ts'
import type { DiagramTexts } from '../../reading/diagramTexts.ts'

export type SourcingStrategy = 'build' | 'buy' | 'outsource' | 'market'
export type LinkFlowDirection = 'forward' | 'backward' | 'bidirectional'

export interface MapPoint {
  x: number
  y: number
}

export interface WardleyNode extends MapPoint {
  id: string
  label: string
  className: 'anchor' | 'component' | 'pipeline-component'
  labelOffsetX?: number | undefined
  labelOffsetY?: number | undefined
  /** Whether the component resists change. This is shown by a bar next to the component. */
  inertia?: boolean
  sourceStrategy?: SourcingStrategy | undefined
  isPipelineParent?: true
  inPipeline?: true
}

export interface WardleyLink {
  source: string
  target: string
  dashed: boolean
  label?: string
  flow?: LinkFlowDirection
}

export interface WardleyEvolutionTrend {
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
  coordinates: MapPoint[]
  text: string
}

export interface NamedMapPoint extends MapPoint {
  name: string
}

export interface WardleyModel extends DiagramTexts {
  type: 'wardley'
  nodes: WardleyNode[]
  links: WardleyLink[]
  trends: WardleyEvolutionTrend[]
  pipelines: WardleyPipeline[]
  annotations: WardleyAnnotation[]
  annotationsBox?: MapPoint
  notes: (MapPoint & { text: string })[]
  accelerators: NamedMapPoint[]
  deaccelerators: NamedMapPoint[]
  axes: { stages?: string[]; stageBoundaries?: number[] }
  size?: { width: number; height: number }
}

export function wardleySemanticError(message: string): KivaError {
  return new KivaError(message, 'semantic', { type: 'wardley' })
}

/**
 * Collects the nodes while the model is built. A name can be declared twice, and links can refer to nodes by their
 * labels.
 */
export class WardleyNodeRegistry {
  private readonly nodes = new Map<string, WardleyNode>()
  private idByLabel?: Map<string, string> | undefined

  /**
   * A second declaration overrides the first one. The label keeps its offset, unless the new declaration contains
   * another one.
   */
  add(node: WardleyNode): void {
    const existing = this.nodes.get(node.id)
    this.nodes.set(node.id, {
      ...existing,
      ...node,
      labelOffsetX: node.labelOffsetX ?? existing?.labelOffsetX,
      labelOffsetY: node.labelOffsetY ?? existing?.labelOffsetY,
    })
    this.idByLabel = undefined
  }

  get(id: string): WardleyNode | undefined {
    return this.nodes.get(id)
  }

  /**
   * Returns the id of the node that has this id or label, or the name itself if there is no such node. Links to unknown
   * nodes aren't drawn.
   */
  resolveNodeId(name: string): string {
    if (this.nodes.has(name)) return name
    if (!this.idByLabel) {
      this.idByLabel = new Map()
      for (const { id, label } of this.nodes.values())
        if (!this.idByLabel.has(label)) this.idByLabel.set(label, id)
    }
    return this.idByLabel.get(name) ?? name
  }

  allNodes(): WardleyNode[] {
    return [...this.nodes.values()]
  }
}
