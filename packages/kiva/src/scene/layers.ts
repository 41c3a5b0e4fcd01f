// Puts the layers of a drawing in the right order.
import { writeCasings } from '../svg/edgeAndTitleContrast.ts'

/** The SVG of each layer, from back to front. */
export interface DrawingLayers {
  clusters?: string
  /** Drawn below the edges. Includes its own group element. */
  dividers?: string
  casings?: string
  edges?: string
  titles?: string
  labels?: string
  /** Drawn above the edges. Includes its own group element. */
  marks?: string
  nodes: string
  /**
   * `passing` contains edges that are drawn on top of boxes. `passed` repeats the names that these edges would cross
   * out.
   */
  passing?: string
  passed?: string
}

/** Returns an empty string if the layer is empty. */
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
