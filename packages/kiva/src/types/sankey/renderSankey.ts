// Nodes in columns, and bands between them that are as thick as what flows.
import type { DiagramConfig, Drawing, RenderOptions } from '../../contract/options.ts'
import { seriesColor } from '../../drawing/colors.ts'
import { escapeXml } from '../../drawing/escape.ts'
import { contentWidthBudget } from '../../drawing/widths.ts'
import { decodeEntities } from '../../reading/entities.ts'
import { fitByShrinking } from '../../render/fitByShrinking.ts'
import { drawingBasics } from '../../svg/basics.ts'
import { frameUnderTitle, writeSvgRoot } from '../../svg/root.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import { layoutBoldLabel } from '../../text/layoutLabel.ts'
import { layoutSankey, type SankeyLayout, spreadColumns } from './layoutSankey.ts'
import type { SankeyModel } from './model.ts'
import {
  anchorOf,
  type Bounds,
  countOverlaps,
  type NodeLabel,
  nodeFinder,
  placeLabels,
} from './placeLabels.ts'
import { type SankeySettings, sankeySettings } from './settings.ts'
import { roundTo2, writeFlows } from './writeFlows.ts'

const LEAST_WIDTH = 160
/** Where nobody chose a width and names lie on each other, as between many columns, a diagram gets wider. */
const WIDER = [1.5, 2.25]
const TITLE_GAP = 12

export function renderSankey(model: SankeyModel, config: DiagramConfig, options: RenderOptions): Drawing {
  const settings = sankeySettings(config)
  const place = (width: number) => placeSankey(model, settings, options, width)
  const write = (placed: PlacedSankey) => writeSankey(model, settings, options, placed)
  if (settings.hasOwnWidth || (options.maxWidth ?? 0) > 0) {
    const least = Math.min(LEAST_WIDTH, settings.width)
    return fitByShrinking(options, settings.width, least, width => write(place(width)), { mayCompact: false })
  }
  let best = place(settings.width)
  const { layout } = best
  for (const factor of WIDER) {
    if (best.overlaps === 0) break
    const wider = placeSankey(model, settings, options, factor * settings.width, layout)
    if (wider.overlaps < best.overlaps) best = wider
  }
  spreadColumns(layout.columns, best)
  return write(best)
}

interface PlacedSankey {
  layout: SankeyLayout
  /** From the first column to the end of the last. */
  width: number
  /** One for each node. */
  labels: readonly NodeLabel[]
  /** Of the letters. */
  size: number
  nodeWidth: number
  bounds: Bounds
  /** How many labels lie on others. */
  overlaps: number
}

/** `known` is the layout of the same diagram in less width. */
function placeSankey(
  model: SankeyModel,
  settings: SankeySettings,
  options: RenderOptions,
  width: number,
  known?: SankeyLayout,
): PlacedSankey {
  const { measurer, fontSize } = drawingBasics(options)
  const { height, showValues, prefix, suffix } = settings
  const nodeWidth = Math.min(settings.nodeWidth, width)
  const leastSize = Math.round(0.625 * fontSize)
  const mostSize = Math.round(0.875 * fontSize * Math.min(1, width / settings.width))
  const sizeFor = (mostInColumn: number) =>
    Math.max(leastSize, Math.min(mostSize, Math.round(height / mostInColumn / 1.8)))
  const labelHeightFor = (most: number) => 1.15 * sizeFor(most)
  const layout = known ?? layoutSankey(model, { ...settings, width, nodeWidth, labelHeightFor })
  if (known) spreadColumns(known.columns, { width, nodeWidth })
  const { nodes, mostInColumn } = layout
  const size = sizeFor(mostInColumn)
  const largest = nodes.reduce((most, node) => (node.value > most.value ? node : most))
  const labels = nodes.map((node, index): NodeLabel => {
    const name = decodeEntities(model.nodes[index]!.id)
    const value = showValues ? prefix + roundTo2(node.value) + suffix : ''
    return {
      node,
      name,
      value,
      width: measurer.width(showValues ? `${name} ${value}` : name, size, 0),
      isRight: settings.isOutlined ? node.layer >= largest.layer : node.x < width / 2,
      y: node.y + node.height / 2,
    }
  })
  const bounds: Bounds = { left: 0, right: width, top: 0, bottom: height }
  placeLabels(labels, bounds, nodeWidth, size)
  return { layout, width, labels, size, nodeWidth, bounds, overlaps: countOverlaps(labels, nodeWidth, size) }
}

function writeSankey(
  model: SankeyModel,
  settings: SankeySettings,
  options: RenderOptions,
  { layout, labels, size, nodeWidth, bounds, overlaps }: PlacedSankey,
): Drawing {
  const { measurer, fontSize, padding } = drawingBasics(options)
  const names = labels.map(({ name }) => escapeXml(name))
  const writtenNodes = labels.map(({ node }, index) => {
    const high = Math.max(node.height, 1)
    const place = `x="${formatNumber(node.x)}" y="${formatNumber(node.y)}" width="${formatNumber(nodeWidth)}" height="${formatNumber(high)}" rx="${formatNumber(Math.min(2, high / 2))}"`
    return `<rect class="kiva-sankey-node" data-id="${names[index]}" ${place} fill="${seriesColor(index)}"${settings.nodeStyle(model.nodes[index]!.id)}/>`
  })
  const hitsNode = overlaps > 0 ? nodeFinder(labels, nodeWidth, size) : undefined
  const writtenLabels = labels.map((label, index) => {
    const name = names[index]!
    const value = escapeXml(label.value)
    const x = formatNumber(anchorOf(label, label.isRight, nodeWidth))
    const place = `x="${x}" y="${formatNumber(label.y + 0.35 * size)}" text-anchor="${label.isRight ? 'start' : 'end'}"`
    const halo = 'fill="none" stroke="var(--_bg)" stroke-width="3" stroke-linejoin="round"'
    const { showValues } = settings
    // A band that is thinner than the letters would strike the name out, and another node would cut it.
    const isOutlined = settings.isOutlined || label.node.height < size / 3 || hitsNode?.(label, label)
    const outline = isOutlined ? `<text ${place} ${halo}>${name}${showValues ? ` ${value}` : ''}</text>` : ''
    // Muted ink can't be read on every band; the text's own, a little fainter, can.
    const shownValue = showValues
      ? ` <tspan class="kiva-sankey-value" fill-opacity="0.75">${value}</tspan>`
      : ''
    return `<g class="kiva-label" data-id="${name}">${outline}<text ${place}>${name}${shownValue}</text></g>`
  })

  const title = layoutBoldLabel(model.title, measurer, fontSize, contentWidthBudget(options))
  const { width, height, x, y, heading } = frameUnderTitle(title, TITLE_GAP, padding, bounds)
  const content =
    heading +
    `<g transform="translate(${formatNumber(x)},${formatNumber(y)})">${writeFlows(model, names, layout.flows, settings, nodeWidth, options)}` +
    `<g class="kiva-sankey-nodes">${writtenNodes.join('')}</g>` +
    `<g class="kiva-labels" font-size="${size}">${writtenLabels.join('')}</g></g>`
  const svg = writeSvgRoot('sankey', width, height, fontSize, options, {}, content)
  return { svg, width, height, links: [] }
}
