// Draws a Sankey diagram: nodes in columns, connected by bands. The thickness of a band represents the amount of the
// flow.
import type { DiagramConfig, RenderOptions, SvgDrawing } from '../../contract/options.ts'
import { seriesColor } from '../../drawing/colors.ts'
import { escapeXml } from '../../drawing/escapeXml.ts'
import { contentWidthBudget } from '../../drawing/widths.ts'
import { decodeEntities } from '../../reading/entityReferences.ts'
import { fitByShrinking } from '../../render/fitByShrinking.ts'
import { resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { layoutTitledDrawing, writeSvgRoot } from '../../svg/root.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import { layoutBoldLabel } from '../../text/layoutLabel.ts'
import { layoutSankey, type SankeyLayout, spreadColumns } from './layoutSankey.ts'
import {
  countLabelOverlaps,
  createNodeOverlapCheck,
  labelAnchorX,
  placeLabels,
  type SankeyBounds,
  type SankeyNodeLabel,
} from './placeLabels.ts'
import type { SankeyModel } from './sankeyModel.ts'
import { readSankeySettings, type SankeySettings } from './settings.ts'
import { roundValue, writeFlows } from './writeFlows.ts'

const MIN_WIDTH = 160
/** If names overlap, the diagram becomes wider by these factors, unless the diagram or the caller sets a width. */
const WIDTH_FACTORS = [1.5, 2.25]
const TITLE_GAP = 12

export function renderSankey(model: SankeyModel, config: DiagramConfig, options: RenderOptions): SvgDrawing {
  const settings = readSankeySettings(config)
  const placeAtWidth = (width: number) => placeSankey(model, settings, options, width)
  const write = (placement: SankeyPlacement) => writeSankey(model, settings, options, placement)
  if (settings.hasConfiguredWidth || (options.maxWidth ?? 0) > 0) {
    const minWidth = Math.min(MIN_WIDTH, settings.width)
    return fitByShrinking(options, settings.width, minWidth, width => write(placeAtWidth(width)), {
      mayCompact: false,
    })
  }
  let best = placeAtWidth(settings.width)
  const { layout } = best
  for (const factor of WIDTH_FACTORS) {
    if (best.overlapCount === 0) break
    const wider = placeSankey(model, settings, options, factor * settings.width, layout)
    if (wider.overlapCount < best.overlapCount) best = wider
  }
  // All attempts share their nodes, so set the x coordinates of the best one again.
  spreadColumns(layout.columns, best)
  return write(best)
}

interface SankeyPlacement {
  layout: SankeyLayout
  /** Distance from the left edge of the first column to the right edge of the last column. */
  width: number
  /** One label for each node, in the same order. */
  labels: readonly SankeyNodeLabel[]
  /** Font size of the labels. */
  labelFontSize: number
  nodeWidth: number
  bounds: SankeyBounds
  /** Number of labels that overlap other labels or nodes. */
  overlapCount: number
}

/** `existingLayout` is the layout of the same diagram with a smaller width. Only its x coordinates have to change. */
function placeSankey(
  model: SankeyModel,
  settings: SankeySettings,
  options: RenderOptions,
  width: number,
  existingLayout?: SankeyLayout,
): SankeyPlacement {
  const { measurer, fontSize } = resolveDrawingSettings(options)
  const { height, showValues, prefix, suffix } = settings
  const nodeWidth = Math.min(settings.nodeWidth, width)
  const minFontSize = Math.round(0.625 * fontSize)
  const maxFontSize = Math.round(0.875 * fontSize * Math.min(1, width / settings.width))
  const labelFontSizeFor = (nodesPerColumn: number) =>
    Math.max(minFontSize, Math.min(maxFontSize, Math.round(height / nodesPerColumn / 1.8)))
  const labelHeightFor = (nodesPerColumn: number) => 1.15 * labelFontSizeFor(nodesPerColumn)
  const layout = existingLayout ?? layoutSankey(model, { ...settings, width, nodeWidth, labelHeightFor })
  if (existingLayout) spreadColumns(existingLayout.columns, { width, nodeWidth })
  const { nodes, maxNodesPerColumn } = layout
  const labelFontSize = labelFontSizeFor(maxNodesPerColumn)
  const largest = nodes.reduce((max, node) => (node.value > max.value ? node : max))
  const labels = nodes.map((node, index): SankeyNodeLabel => {
    const name = decodeEntities(model.nodes[index]!.id)
    const value = showValues ? prefix + roundValue(node.value) + suffix : ''
    return {
      node,
      name,
      value,
      width: measurer.width(showValues ? `${name} ${value}` : name, labelFontSize, 0),
      isRight: settings.hasOutlinedLabels ? node.layer >= largest.layer : node.x < width / 2,
      y: node.y + node.height / 2,
    }
  })
  const bounds: SankeyBounds = { left: 0, right: width, top: 0, bottom: height }
  placeLabels(labels, bounds, nodeWidth, labelFontSize)
  return {
    layout,
    width,
    labels,
    labelFontSize,
    nodeWidth,
    bounds,
    overlapCount: countLabelOverlaps(labels, nodeWidth, labelFontSize),
  }
}

function writeSankey(
  model: SankeyModel,
  settings: SankeySettings,
  options: RenderOptions,
  { layout, labels, labelFontSize, nodeWidth, bounds, overlapCount }: SankeyPlacement,
): SvgDrawing {
  const { measurer, fontSize, padding } = resolveDrawingSettings(options)
  const names = labels.map(({ name }) => escapeXml(name))
  const nodeRects = labels.map(({ node }, index) => {
    const rectHeight = Math.max(node.height, 1)
    const positionAttrs = `x="${formatNumber(node.x)}" y="${formatNumber(node.y)}" width="${formatNumber(nodeWidth)}" height="${formatNumber(rectHeight)}" rx="${formatNumber(Math.min(2, rectHeight / 2))}"`
    return `<rect class="kiva-sankey-node" data-id="${names[index]}" ${positionAttrs} fill="${seriesColor(index)}"${settings.nodeStyleAttr(model.nodes[index]!.id)}/>`
  })
  const overlapsNode = overlapCount > 0 ? createNodeOverlapCheck(labels, nodeWidth, labelFontSize) : undefined
  const labelGroups = labels.map((label, index) => {
    const name = names[index]!
    const value = escapeXml(label.value)
    const x = formatNumber(labelAnchorX(label, label.isRight, nodeWidth))
    const positionAttrs = `x="${x}" y="${formatNumber(label.y + 0.35 * labelFontSize)}" text-anchor="${label.isRight ? 'start' : 'end'}"`
    const halo = 'fill="none" stroke="var(--_bg)" stroke-width="3" stroke-linejoin="round"'
    const { showValues } = settings
    // Add an outline to text that crosses another node or a thin band. Otherwise, the band would look like a
    // strikethrough.
    const needsOutline =
      settings.hasOutlinedLabels || label.node.height < labelFontSize / 3 || overlapsNode?.(label, label)
    const outline = needsOutline
      ? `<text ${positionAttrs} ${halo}>${name}${showValues ? ` ${value}` : ''}</text>`
      : ''
    // Use the normal text color, slightly transparent, because the muted color isn't readable on every band.
    const valueSpan = showValues
      ? ` <tspan class="kiva-sankey-value" fill-opacity="0.75">${value}</tspan>`
      : ''
    return `<g class="kiva-label" data-id="${name}">${outline}<text ${positionAttrs}>${name}${valueSpan}</text></g>`
  })

  const title = layoutBoldLabel(model.title, measurer, fontSize, contentWidthBudget(options))
  const { width, height, translateX, translateY, titleSvg } = layoutTitledDrawing(
    title,
    TITLE_GAP,
    padding,
    bounds,
  )
  const content =
    titleSvg +
    `<g transform="translate(${formatNumber(translateX)},${formatNumber(translateY)})">${writeFlows(model, names, layout.flows, settings, nodeWidth, options)}` +
    `<g class="kiva-sankey-nodes">${nodeRects.join('')}</g>` +
    `<g class="kiva-labels" font-size="${labelFontSize}">${labelGroups.join('')}</g></g>`
  const svg = writeSvgRoot('sankey', width, height, fontSize, options, {}, content)
  return { svg, width, height, links: [] }
}
