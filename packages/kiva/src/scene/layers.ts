// The layers of a drawing, each written by itself.
import { writeCasings } from '../svg/regions.ts'

/** From the back to the front. */
export interface Layers {
  clusters?: string
  /** Under the edges, with a group of its own. */
  dividers?: string
  casings?: string
  edges?: string
  titles?: string
  labels?: string
  /** Over the edges, with a group of its own. */
  marks?: string
  nodes: string
  /** Lines above what they pass, and the names that they would cross. */
  passing?: string
  passed?: string
}

/** Nothing when the layer is empty. */
export function writeLayer(name: string, content = '', attrs = ''): string {
  return content && `<g class="kiva-${name}"${attrs}>${content}</g>`
}

const LINES = ' fill="none" stroke="var(--_l)" stroke-linecap="round"'

export function writeLayers(layers: Layers, labelSize: number): string[] {
  return [
    writeLayer('clusters', layers.clusters),
    layers.dividers ?? '',
    writeCasings(layers.casings ?? ''),
    writeLayer('edges', layers.edges, LINES),
    writeLayer('cluster-titles', layers.titles),
    writeLayer('edge-labels', layers.labels, ` font-size="${labelSize}"`),
    layers.marks ?? '',
    `<g class="kiva-nodes">${layers.nodes}</g>`,
    writeLayer('passing', layers.passing, LINES),
    writeLayer('passed', layers.passed),
  ]
}
