// Nodes in columns, and bands between them that are as thick as what flows.
import type { DiagramConfig, Drawing, RenderOptions } from '../../contract/options.ts'
import { seriesColor } from '../../drawing/colors.ts'
import { decodeAndEscape, escapeXml } from '../../drawing/escape.ts'
import { contentWidthBudget } from '../../drawing/widths.ts'
import { decodeEntities } from '../../reading/entities.ts'
import { fitByShrinking } from '../../render/fitByShrinking.ts'
import { drawingBasics } from '../../svg/basics.ts'
import { writeSvgRoot, writeTitle } from '../../svg/root.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import { layoutBoldLabel } from '../../text/layoutLabel.ts'
import { type FlowNode, layoutSankey } from './layoutSankey.ts'
import type { SankeyModel } from './model.ts'
import { anchorOf, type Bounds, countOverlaps, type NodeLabel, placeLabels } from './placeLabels.ts'
import { type SankeySettings, sankeySettings } from './settings.ts'
import { roundTo2, writeFlows } from './writeFlows.ts'

const LEAST_WIDTH = 160
/** Where nobody chose a width and names lie on each other, as between many columns, a diagram gets wider. */
const WIDER = [1.5, 2.25]
const TITLE_GAP = 12

export function renderSankey(model: SankeyModel, config: DiagramConfig, options: RenderOptions): Drawing {
  const settings = sankeySettings(config)
  const draw = (width: number) => drawSankey(model, settings, options, width)
  if (settings.hasOwnWidth || (options.maxWidth ?? 0) > 0) {
    const least = Math.min(LEAST_WIDTH, settings.width)
    return fitByShrinking(options, settings.width, least, width => draw(width).drawing, { mayCompact: false })
  }
  let best = draw(settings.width)
  for (const factor of WIDER) {
    if (best.overlaps === 0) break
    const wider = draw(factor * settings.width)
    if (wider.overlaps < best.overlaps) best = wider
  }
  return best.drawing
}

function drawSankey(
  model: SankeyModel,
  settings: SankeySettings,
  options: RenderOptions,
  width: number,
): { drawing: Drawing; overlaps: number } {
  const { measurer, fontSize, padding } = drawingBasics(options)
  const { height, showValues, nodeStyle } = settings
  const nodeWidth = Math.min(settings.nodeWidth, width)
  const leastSize = Math.round(0.625 * fontSize)
  const layoutFor = (labelSize: number) =>
    layoutSankey(model, { ...settings, width, nodeWidth, labelHeight: labelSize * 1.15 })
  let size = Math.max(leastSize, Math.round(0.875 * fontSize * Math.min(1, width / settings.width)))
  let layout = layoutFor(size)
  const crowded = Math.max(leastSize, Math.round(height / layout.mostInColumn / 1.8))
  if (crowded < size) {
    size = crowded
    layout = layoutFor(size)
  }
  const { nodes, flows } = layout

  const texts = nodes.map(({ index, value }) => ({
    name: decodeEntities(model.nodes[index]!.id),
    value: showValues ? settings.prefix + roundTo2(value) + settings.suffix : '',
  }))
  const largest = nodes.reduce((most, node) => (node.value > most.value ? node : most))
  const isRight = (node: FlowNode) => (settings.isOutlined ? node.layer >= largest.layer : node.x < width / 2)
  const labels = nodes.map((node, index): NodeLabel => {
    const { name, value } = texts[index]!
    const text = showValues ? `${name} ${value}` : name
    return {
      node,
      width: measurer.width(text, size, 0),
      isRight: isRight(node),
      y: node.y + node.height / 2,
    }
  })
  const bounds: Bounds = { left: 0, right: width, top: 0, bottom: height }
  placeLabels(labels, bounds, nodeWidth, size)

  const writtenNodes = nodes.map(node => {
    const id = model.nodes[node.index]!.id
    const high = Math.max(node.height, 1)
    const place = `x="${formatNumber(node.x)}" y="${formatNumber(node.y)}" width="${formatNumber(nodeWidth)}" height="${formatNumber(high)}" rx="${formatNumber(Math.min(2, high / 2))}"`
    return `<rect class="kiva-sankey-node" data-id="${decodeAndEscape(id)}" ${place} fill="${seriesColor(node.index)}"${nodeStyle(id)}/>`
  })
  const writtenLabels = labels.map((label, index) => {
    const name = escapeXml(texts[index]!.name)
    const value = escapeXml(texts[index]!.value)
    const x = formatNumber(anchorOf(label, label.isRight, nodeWidth))
    const place = `x="${x}" y="${formatNumber(label.y + 0.35 * size)}" text-anchor="${label.isRight ? 'start' : 'end'}"`
    const halo = 'fill="none" stroke="var(--_bg)" stroke-width="3" stroke-linejoin="round"'
    const outline = `<text ${place} ${halo}>${name}${showValues ? ` ${value}` : ''}</text>`
    // Muted ink can't be read on every band; the text's own, a little fainter, can.
    const shownValue = `<tspan class="kiva-sankey-value" fill-opacity="0.75">${value}</tspan>`
    return (
      `<g class="kiva-label" data-id="${decodeAndEscape(model.nodes[index]!.id)}">` +
      `${settings.isOutlined ? outline : ''}<text ${place}>${name}${showValues ? ` ${shownValue}` : ''}</text></g>`
    )
  })

  const title = layoutBoldLabel(model.title, measurer, fontSize, contentWidthBudget(options))
  const titleRoom = title.height > 0 ? title.height + TITLE_GAP : 0
  const across = bounds.right - bounds.left
  const span = Math.max(across, title.width)
  const outerWidth = Math.ceil(span + 2 * padding)
  const outerHeight = Math.ceil(bounds.bottom - bounds.top + titleRoom + 2 * padding)
  const x = formatNumber(padding - bounds.left + (span - across) / 2)
  const y = formatNumber(padding + titleRoom - bounds.top)
  const content =
    writeTitle(title, outerWidth / 2, padding + title.height / 2) +
    `<g transform="translate(${x},${y})">${writeFlows(model, flows, settings, nodeWidth, options)}` +
    `<g class="kiva-sankey-nodes">${writtenNodes.join('')}</g>` +
    `<g class="kiva-labels" font-size="${size}">${writtenLabels.join('')}</g></g>`
  const svg = writeSvgRoot('sankey', outerWidth, outerHeight, fontSize, options, {}, content)
  return {
    drawing: { svg, width: outerWidth, height: outerHeight, links: [] },
    overlaps: countOverlaps(labels, nodeWidth, size),
  }
}
