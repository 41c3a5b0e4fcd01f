// The layers of a drawing, each written by itself.
import { writeCasings } from '../svg/regions.ts'

/** From the back to the front. */
export interface DrawingLayers {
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
export function wrapLayerInSvgGroup(layerName: string, content = '', attrs = ''): string {
  return content && `<g class="kiva-${layerName}"${attrs}>${content}</g>`
}

const LINE_ATTRS = ' fill="none" stroke="var(--_l)" stroke-linecap="round"'

export function layersToSvg(layers: DrawingLayers, labelSize: number): string[] {
  return [
    wrapLayerInSvgGroup('clusters', layers.clusters),
    layers.dividers ?? '',
    writeCasings(layers.casings ?? ''),
    wrapLayerInSvgGroup('edges', layers.edges, LINE_ATTRS),
    wrapLayerInSvgGroup('cluster-titles', layers.titles),
    wrapLayerInSvgGroup('edge-labels', layers.labels, ` font-size="${labelSize}"`),
    layers.marks ?? '',
    `<g class="kiva-nodes">${layers.nodes}</g>`,
    wrapLayerInSvgGroup('passing', layers.passing, LINE_ATTRS),
    wrapLayerInSvgGroup('passed', layers.passed),
  ]
}
