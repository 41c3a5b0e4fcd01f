// Draws an architecture diagram: groups at the back, then edges, then services.
import type {
  DiagramConfig,
  IconResolver,
  RenderOptions,
  SvgDrawing,
  TextMeasurer,
} from '../../contract/options.ts'
import { decodeAndEscape } from '../../drawing/escapeXml.ts'
import { contentWidthBudget } from '../../drawing/widths.ts'
import { narrowestDrawing } from '../../render/narrowestDrawing.ts'
import { wrapLayerInSvgGroup } from '../../scene/layers.ts'
import { formatSvgNumbers, rectElement } from '../../shapes/shapeSvgElements.ts'
import { resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { writeClusterTitle, writeTextWithHalo } from '../../svg/edgeAndTitleContrast.ts'
import { polylineCrossesBox } from '../../svg/polyline.ts'
import { renderDiagramTitle, writeSvgRoot } from '../../svg/root.ts'
import { ellipsizeLabel } from '../../text/ellipsizeLabel.ts'
import { layoutLabel, layoutTitleAbove } from '../../text/layoutLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import { type DrawnArchitectureEdges, drawArchitectureEdges } from './drawArchitectureEdges.ts'
import { findHeaderX } from './groupHeaders.ts'
import {
  type ArchitectureLayout,
  ICON_TO_LABEL_GAP,
  layoutArchitecture,
  type PlacedArchitectureGroup,
  type PlacedArchitectureNode,
} from './layoutArchitecture.ts'
import type { ArchitectureGroup, ArchitectureModel, ArchitectureNode, ArchitectureService } from './model.ts'
import { placeArchitectureGrid } from './placeArchitectureGrid.ts'
import type { FlatXyRoute } from './routeBetweenPorts.ts'
import { JUNCTION_RADIUS } from './routeEdges.ts'
import { writeArchitectureIcon } from './writeArchitectureIcon.ts'

/**
 * The leading space matters, because this string is appended directly after other attributes.
 */
const ROUNDED_STYLE = ' style="rx:var(--_r)"'
const TITLE_GAP = 12

export function renderArchitecture(
  model: ArchitectureModel,
  config: DiagramConfig,
  options: RenderOptions,
): SvgDrawing {
  // Each call of the callback repeats the whole drawing from the model, since `compact` goes into
  // the layout of the services and also limits the width of the title.
  return narrowestDrawing(options, false, ({ compact }) => drawArchitecture(model, config, options, compact))
}

/**
 * Works in a fixed order: the grid gives the layout its cells, the edges need both, and the groups
 * come after the edges because their headers depend on the finished routes. Only then is the size
 * of the drawing known.
 */
function drawArchitecture(
  model: ArchitectureModel,
  config: DiagramConfig,
  options: RenderOptions,
  compact: boolean,
): SvgDrawing {
  const { measurer, padding } = resolveDrawingSettings(options)
  const { icons } = options
  // Nodes and groups are passed in the insertion order of their maps. The results are read by
  // index further down, so every loop over the model has to keep this order.
  const grid = placeArchitectureGrid(
    [...model.nodes.values()],
    [...model.groups.values()],
    model.edges,
    model.layoutHints,
  )
  const layout = layoutArchitecture(model, config, options, compact, grid)
  const drawnEdges = drawArchitectureEdges(model, layout, grid, icons)
  const { edges, edgesOverServices, labels, bounds } = drawnEdges
  const parents = grid.groupParent.map(parent => ({ parent }))
  // Kept apart because the two strings end up in different layers, with the edges between them.
  let [clusters, titles] = ['', '']
  Array.from(model.groups.values()).forEach((group, index) => {
    const groupSvg = writeGroup(group, layout.groups[index]!, drawnEdges, parents, index, icons)
    clusters += groupSvg.group
    titles += groupSvg.title
  })
  const nodes = Array.from(model.nodes.values(), (node, index) =>
    writeNode(node, layout.nodes[index]!, layout, measurer, icons),
  )

  const { fontSize, smallSize } = layout
  const [boundsWidth, boundsHeight] = [bounds.right - bounds.left, bounds.bottom - bounds.top]
  // Only the compact drawing limits the title. Otherwise a long title may make the drawing wider
  // than the diagram.
  const maxTitleWidth = compact ? contentWidthBudget(options) : undefined
  const title = layoutTitleAbove(boundsWidth, model.title, measurer, fontSize, maxTitleWidth)
  // Without a title, the gap is dropped too, so the diagram starts right after the padding.
  const titleHeight = title.height > 0 ? title.height + TITLE_GAP : 0
  // The wider of diagram and title decides. With a diagram of 300, a title of 340 and a padding of
  // 20, the width is 380.
  const width = Math.ceil(Math.max(boundsWidth, title.width) + 2 * padding)
  const height = Math.ceil(boundsHeight + titleHeight + 2 * padding)
  // Centers the diagram and cancels out its own origin. With a width of 380 and bounds from -10 to
  // 290, x is 40 + 10 = 50, so the diagram covers 40 to 340.
  const x = Math.round((width - boundsWidth) / 2 - bounds.left)
  const y = Math.round(padding + titleHeight - bounds.top)
  const edgeAttrs = ' fill="none" stroke="var(--_l)" stroke-linecap="round" stroke-linejoin="round"'
  // SVG paints in document order, so this order decides what covers what. Crossed group titles lie
  // above the edges, lines that pass over services lie above the nodes, and the names under those
  // lines are written once more on top.
  const layers = [
    wrapLayerInSvgGroup('clusters', clusters),
    wrapLayerInSvgGroup('edges', edges, edgeAttrs),
    wrapLayerInSvgGroup('cluster-titles', titles),
    wrapLayerInSvgGroup('edge-labels', labels, ` font-size="${smallSize}"`),
    wrapLayerInSvgGroup('nodes', nodes.join('')),
    wrapLayerInSvgGroup('passing', edgesOverServices.lines, edgeAttrs),
    wrapLayerInSvgGroup('passed', writeCrossedNames(layout, edgesOverServices.routes, icons)),
  ]
  const heading = renderDiagramTitle(title, width / 2, padding + title.height / 2)
  const content = layers.some(Boolean) ? [`<g transform="translate(${x},${y})">`, ...layers, '</g>'] : []
  const svg = writeSvgRoot('architecture', width, height, fontSize, options, model, heading, ...content)
  return { svg, width, height, links: [] }
}

/**
 * Writes a group and its title. If an edge crosses the title, it is returned separately, to be drawn on top of the
 * edges.
 */
function writeGroup(
  { id, icon }: ArchitectureGroup,
  group: PlacedArchitectureGroup,
  { verticals, routes }: DrawnArchitectureEdges,
  parents: readonly { parent: number }[],
  index: number,
  icons?: IconResolver,
): { group: string; title: string } {
  const { box, title, iconSize, headerWidth, headerHeight } = group
  const { left, top, right, bottom } = box
  const dataId = decodeAndEscape(id)
  const attrs = ` fill="var(--_a)" fill-opacity="0.5" stroke="var(--_b)"${ROUNDED_STYLE}`
  let content = rectElement(left, top, right - left, bottom - top, attrs)
  let titleSvg = ''
  // A group without a header consists of its box only.
  if (headerWidth > 0) {
    const start = findHeaderX(group, verticals)
    // The 6 has to match the top offset in `groupHeaderRect`, whose area is given to the router.
    const middle = top + 6 + headerHeight / 2
    if (icon) content += writeArchitectureIcon(icon, start, middle - iconSize / 2, iconSize, icons)
    // With a start of 110, an icon of 16 and a title 60 wide, the text begins at 132 and its
    // center is at 162.
    const textStart = start + (icon ? iconSize + 6 : 0)
    const x = textStart + title.width / 2
    const titleAttrs = ' class="kiva-cluster-label" fill="var(--_m)"'
    // The tested area is 3 wider than the text on both sides, so a line that only just misses the
    // letters counts as crossing.
    const isCrossed = routes.some(route =>
      polylineCrossesBox(route, textStart - 3, top + 6, textStart + title.width + 3, top + 6 + headerHeight),
    )
    if (isCrossed) titleSvg = writeClusterTitle(title, x, middle, titleAttrs, dataId, parents, index, icons)
    else content += writeLabelText(title, x, middle, titleAttrs, icons)
  }
  return { group: `<g class="kiva-cluster" data-id="${dataId}">${content}</g>`, title: titleSvg }
}

function writeNode(
  node: ArchitectureNode,
  placedNode: PlacedArchitectureNode,
  layout: ArchitectureLayout,
  measurer: TextMeasurer,
  icons?: IconResolver,
): string {
  const { iconSize } = layout
  // Moves the origin to the top center of the node. Everything inside is relative to it, so x = 0
  // is the vertical center line.
  const groupAttrs = ` data-id="${decodeAndEscape(node.id)}" ${formatSvgNumbers`transform="translate(${placedNode.x},${placedNode.top})"`}`
  if (node.type === 'junction') {
    // The center is half an icon below the top, exactly where `edgePort` puts the ports of a
    // junction.
    const dot = `<circle ${formatSvgNumbers`cy="${iconSize / 2}"`} r="${JUNCTION_RADIUS}" fill="var(--_l)"/>`
    return `<g class="kiva-node kiva-junction"${groupAttrs}>${dot}</g>`
  }
  const squareAttrs = ` fill="var(--_s)" stroke="var(--_b)"${ROUNDED_STYLE}`
  // There is no y attribute because the square starts at the origin, where y defaults to 0.
  const square = `<rect ${formatSvgNumbers`x="${-iconSize / 2}" width="${iconSize}" height="${iconSize}"`}${squareAttrs}/>`
  const { label } = placedNode
  const title = writeLabelText(
    label,
    0,
    iconSize + ICON_TO_LABEL_GAP + label.height / 2,
    ' class="kiva-label"',
    icons,
  )
  const picture = writeIconOrText(node, layout, measurer, icons)
  return `<g class="kiva-node kiva-service"${groupAttrs}>${square}${picture}${title}</g>`
}

/** Writes the names of services again if an edge is drawn on top of them. */
function writeCrossedNames(
  { nodes, iconSize }: ArchitectureLayout,
  routes: readonly FlatXyRoute[],
  icons?: IconResolver,
): string {
  // These names are outside the translated node groups, so they need the full coordinates of the
  // layout.
  const names = nodes.map(({ x, top, w, h, label }) => {
    const nameTop = top + iconSize + ICON_TO_LABEL_GAP
    // Services without a name are skipped first. The box is the same name area that `nodeRects`
    // reports to the router.
    const isCrossed =
      label.height > 0 &&
      routes.some(route => polylineCrossesBox(route, x - w / 2, nameTop, x + w / 2, top + h))
    const nameAttrs = ' class="kiva-label"'
    return isCrossed
      ? writeTextWithHalo(label, x, nameTop + label.height / 2, nameAttrs, 'var(--_bg)', icons)
      : ''
  })
  return names.join('')
}

function writeIconOrText(
  { icon, iconText }: ArchitectureService,
  { iconSize, fontSize }: ArchitectureLayout,
  measurer: TextMeasurer,
  icons?: IconResolver,
): string {
  // An icon takes precedence over text and fills the middle half of the square: with a size of 80,
  // it runs from -20 to 20 across and from 20 to 60 down.
  if (icon) return writeArchitectureIcon(icon, -iconSize / 4, iconSize / 4, iconSize / 2, icons)
  if (!iconText) return ''
  // Three quarters of the font size, but at least 6: 16 gives 12, while 7 would give 5 and is
  // raised to 6.
  const size = Math.max(6, Math.round(0.75 * fontSize))
  const maxWidth = iconSize - 8
  const text = layoutLabel(iconText, false, measurer, size, maxWidth)
  // At least one line is kept even in a tiny square, and a line height of 0 can't cause a division
  // by zero. With a size of 80 and lines of 15, 76 / 15 leaves room for 5 lines.
  const maxLines = Math.max(1, Math.floor((iconSize - 4) / (text.lineHeight || 1)))
  const shortened = ellipsizeLabel(text, maxWidth, maxLines, measurer)
  return writeLabelText(shortened, 0, iconSize / 2, ` class="kiva-icon-text" font-size="${size}"`, icons)
}
