// Types for the parsed statements of a Wardley map. Positions are written as visibility and evolution, in this order.
import type { DiagramTexts } from '../../reading/diagramTexts.ts'
import type { SourcingStrategy } from './wardleyModel.ts'

export type WardleyMapCoordinates = readonly [visibility: number, evolution: number]
export type MapLabelOffset = readonly [x: number, y: number]

export interface WardleyElementStatement {
  name: string
  at: WardleyMapCoordinates
}

export interface WardleyComponentStatement extends WardleyElementStatement {
  label?: MapLabelOffset
  strategy?: SourcingStrategy
  inertia: boolean
}

export interface WardleyPipelineStatement {
  parent: string
  components: { name: string; evolution: number; label?: MapLabelOffset }[]
}

export interface WardleyLinkStatement {
  from: string
  to: string
  /** Symbols after the names, which specify the direction of the flow: "+>", "+<" or "+<>". */
  fromPort?: string
  toPort?: string
  arrow?: string
  label?: string
}

export interface EvolutionStage {
  name: string
  boundary?: number
  secondName?: string
}

export interface ParsedWardleyMap {
  texts: DiagramTexts
  size?: { width: number; height: number }
  stages?: EvolutionStage[]
  anchors: WardleyElementStatement[]
  components: WardleyComponentStatement[]
  links: WardleyLinkStatement[]
  evolves: { name: string; target: number }[]
  pipelines: WardleyPipelineStatement[]
  notes: WardleyElementStatement[]
  annotationBoxes: WardleyMapCoordinates[]
  annotations: { number: number; at: WardleyMapCoordinates; text: string }[]
  accelerators: WardleyElementStatement[]
  deaccelerators: WardleyElementStatement[]
}
