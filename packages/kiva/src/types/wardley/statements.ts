// The statements of a map as they are written: every position is a visibility and an evolution.
import type { OwnTexts } from '../../reading/ownTexts.ts'
import type { Strategy } from './model.ts'

/**
 * Vertical position first, the reverse of the usual x and y: `[0.9, 0.1]` is near the top and on
 * the left.
 */
export type Pair = readonly [visibility: number, evolution: number]
export type LabelOffset = readonly [x: number, y: number]

export interface Placed {
  name: string
  at: Pair
}

export interface WrittenComponent extends Placed {
  label?: LabelOffset
  strategy?: Strategy
  inertia: boolean
}

export interface WrittenPipeline {
  parent: string
  /**
   * Only the evolution is written here, as in `component Wind [0.3]`; there is no visibility of
   * its own.
   */
  components: { name: string; evolution: number; label?: LabelOffset }[]
}

export interface WrittenLink {
  from: string
  to: string
  fromPort?: string
  toPort?: string
  arrow?: string
  label?: string
}

export interface Stage {
  name: string
  boundary?: number
  secondName?: string
}

export interface WardleyStatements {
  texts: OwnTexts
  size?: { width: number; height: number }
  stages?: Stage[]
  anchors: Placed[]
  components: WrittenComponent[]
  links: WrittenLink[]
  /**
   * The target is an evolution only, so evolving is a horizontal move.
   */
  evolves: { name: string; target: number }[]
  pipelines: WrittenPipeline[]
  notes: Placed[]
  annotationBoxes: Pair[]
  annotations: { number: number; at: Pair; text: string }[]
  accelerators: Placed[]
  deaccelerators: Placed[]
}
