// Draws a block diagram: composites at the back, then edges, blocks and edge labels.
import type { DiagramConfig, IconResolver, RenderOptions, SvgDrawing } from '../../contract/options.ts'
import { classListSuffix, decodeAndEscape } from '../../drawing/escapeXml.ts'
import { narrowestDrawing } from '../../render/narrowestDrawing.ts'
import {
  createGroupBackgroundRegions,
  type GroupBackgroundRegions,
  styleOnBackground,
} from '../../scene/diagramBackgrounds.ts'
import { type EdgeDrawingOptions, type LabeledEdge, writeEdges } from '../../scene/graphEdges.ts'
import { createPlacedGroupWriter } from '../../scene/groups.ts'
import { layersToSvg, wrapLayerInSvgGroup } from '../../scene/layers.ts'
import { labelOutlinePoints, placeTitle } from '../../scene/placeTitle.ts'
import { formatSvgNumbers } from '../../shapes/shapeSvgElements.ts'
import { drawShape, shapeHasOutline } from '../../shapes/shapes.ts'
import { writeTextWithHalo } from '../../svg/edgeAndTitleContrast.ts'
import { markerLength, writeMarker } from '../../svg/edgeMarkersAndLabels.ts'
import { polylineCrossesBox } from '../../svg/polyline.ts'
import { layoutTitledDrawing, writeSvgRoot } from '../../svg/root.ts'
import { fontStyleBits, inkFillAttr, textBackgroundOf } from '../../svg/shapeAndTextStyles.ts'
import { layoutLabel, layoutTitleAbove } from '../../text/layoutLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import { arrangeBlocks } from './arrangeBlocks.ts'
import { blockArrowPolygon } from './blockArrow.ts'
import {
  type BlockDrawingSettings,
  type BlockItem,
  blockSettings,
  compositeHeadingY,
  hasFixedSize,
  measureBlocks,
} from './blockDiagramLayout.ts'
import type { BlockModel } from './blockDiagramModel.ts'
import type { RoutedEdge } from './edgeLabels.ts'
import { createBlockConnections, loopPathData, routePathData } from './routeBlockEdge.ts'

const TITLE_GAP = 12
/**
 * The fill here is also the fallback halo in writeCrossedNames. Change both together, or the halo
 * stops matching blocks that have no fill of their own.
 */
const OUTLINE_ATTRS = ' fill="var(--_s)" stroke="var(--_b)"'

export function renderBlockDiagram(
  model: BlockModel,
  config: DiagramConfig,
  options: RenderOptions,
): SvgDrawing {
  // Measuring and arranging happen inside the callback because `compact` affects both, so a layout
  // can't be carried over from one call to another.
  return narrowestDrawing(options, false, ({ compact }) => drawBlock(model, config, options, compact))
}

/**
 * Measures, arranges, moves and then writes. The steps share the items and change them in place: x
 * and y have to be final before anything is written, and each style before its block's name is.
 */
function drawBlock(
  model: BlockModel,
  config: DiagramConfig,
  options: RenderOptions,
  compact: boolean,
): SvgDrawing {
  const settings = blockSettings(config, options, compact, model.edges.length > 0)
  const { measurer, fontSize, smallSize, padding, titleWidth } = settings
  const { icons } = options
  const items = measureBlocks(model, settings)
  const connections = createBlockConnections(model, items, measurer, smallSize)
  const { routed, extents } = arrangeBlocks(items, connections, settings, options)

  // The title is laid out against the width of the arranged blocks and edges, so this has to wait
  // for the extents.
  const title = layoutTitleAbove(extents.right - extents.left, model.title, measurer, fontSize, titleWidth)
  const { width, height, translateX, translateY, titleSvg } = layoutTitledDrawing(
    title,
    TITLE_GAP,
    padding,
    extents,
  )
  // Arranging leaves coordinates relative to an arbitrary origin. Items are shifted in place,
  // while edges get moved copies below. Both need the same offset, or lines come away from their
  // blocks.
  for (const item of items) {
    item.x += translateX
    item.y += translateY
  }

  const backgrounds = createGroupBackgroundRegions()
  const edges = routed.map(edge => moveEdge(edge, translateX, translateY))
  // Composites come first because they are handed the background regions that blocks and edges are
  // then styled against.
  const { clusters, titles } = writeComposites(items, edges, settings, backgrounds, icons)
  let nodes = ''
  for (const item of items) {
    if (!isBlock(item)) continue
    // Stored on the item rather than passed along, so that a name written again by
    // writeCrossedNames has the same colors as the first time.
    item.style = styleOnBackground(item, item.style, backgrounds)
    nodes += writeBlock(item, settings, icons)
  }
  const edgeLayers = writeEdges(edges, edgeStyleOf, backgrounds, icons)
  const passed = writeCrossedNames(items, edges, settings, icons)
  // Edge labels are taken out of the ordinary layers and appended last, so that they also lie on
  // top of the names that are written again.
  const content = [
    titleSvg,
    ...layersToSvg({ ...edgeLayers, labels: '', clusters, titles, nodes, passed }, smallSize),
    wrapLayerInSvgGroup('edge-labels', edgeLayers.labels, ` font-size="${smallSize}"`),
  ]
  return {
    svg: writeSvgRoot('block', width, height, fontSize, options, {}, ...content),
    width,
    height,
    links: [],
  }
}

const isBlock = ({ kind }: BlockItem) => kind === 'shape' || kind === 'arrow'
const classSuffix = ({ block }: BlockItem) => classListSuffix(block.classes?.join(' ') ?? '')

/** Writes the composites. Their headings are in the middle, or at one side if an edge crosses the middle. */
function writeComposites(
  items: readonly BlockItem[],
  edges: readonly MovedEdge[],
  { gap }: BlockDrawingSettings,
  backgrounds: GroupBackgroundRegions,
  icons?: IconResolver,
) {
  // A composite without a parent gets neither background nor heading. Its direct children
  // therefore find no index below and get -1 as their parent.
  const composites = items.filter(({ kind, parent }) => kind === 'composite' && parent)
  const indexOf = new Map(composites.map((item, index) => [item, index]))
  const boxes = composites.map(({ x, y, w, h, parent }) => {
    return { x, y, w, h, parent: indexOf.get(parent!) ?? -1 }
  })
  // Outlines of edge labels count as lines too, so a heading avoids the labels as well as the
  // routes. Labels without width add nothing.
  const lines = edges.flatMap(({ routed, label, link }) =>
    label.width > 0 ? [routed.route, labelOutlinePoints(link.labelX, link.labelY, label)] : [routed.route],
  )
  const writeGroup = createPlacedGroupWriter(boxes, backgrounds, icons)
  let [clusters, titles] = ['', '']
  composites.forEach((item, index) => {
    const { x, w, block, label: title, style } = item
    // How far a heading can move sideways and still keep `gap` to the border. With w = 200, a
    // title 80 wide and a gap of 10, this is 50: moved left, the title spans x - 90 to x - 10, and
    // the border is at x - 100. A title that nearly fills the composite gets 0 and stays in the
    // middle.
    const sideOffset = Math.max(0, (w - title.width) / 2 - gap)
    const y = compositeHeadingY(item, gap)
    const titlePosition = placeTitle([x, x - sideOffset, x + sideOffset], y, title, lines)
    const groupSvg = writeGroup(
      index,
      { id: block.id, title, style, classNames: classSuffix(item) },
      { ...titlePosition, y },
    )
    clusters += groupSvg.cluster
    titles += groupSvg.title
  })
  return { clusters, titles }
}

function nameAttrs({ kind, shape, style }: BlockItem): string {
  // Arrows are tested by kind because their outline comes from blockArrowPolygon, not from a shape
  // that shapeHasOutline could judge.
  const ink = kind === 'arrow' || shapeHasOutline(shape) ? inkFillAttr(style) : ''
  return ` class="kiva-label"${ink}${style.text}`
}

/**
 * Outline and text are drawn around the origin, and the group's transform moves them to the
 * block's center. So dx and dy are offsets from that center.
 */
function writeBlock(item: BlockItem, settings: BlockDrawingSettings, icons?: IconResolver): string {
  const { kind, shape, mask, x, y, bw, bh, dx, dy, style } = item
  const isArrow = kind === 'arrow'
  const outlineAttrs = OUTLINE_ATTRS + style.shape
  const outline = isArrow
    ? blockArrowPolygon(mask, bw, bh, outlineAttrs)
    : drawShape(shape, bw, bh, outlineAttrs, ` stroke="var(--_b)"${style.line}`)
  const text = writeLabelText(labelForWidth(item, settings), dx, dy, nameAttrs(item), icons)
  const classes = `kiva-node kiva-shape-${isArrow ? 'block-arrow' : shape}${classSuffix(item)}`
  return `<g class="${classes}" data-id="${decodeAndEscape(item.block.id)}" ${formatSvgNumbers`transform="translate(${x},${y})"`}>${outline}${text}</g>`
}

/** Writes the names of blocks again if an edge is drawn on top of them. */
function writeCrossedNames(
  items: readonly BlockItem[],
  edges: readonly MovedEdge[],
  settings: BlockDrawingSettings,
  icons?: IconResolver,
): string {
  const lines = edges.filter(({ routed }) => routed.crossesBoxes).map(({ routed }) => routed.route)
  if (lines.length === 0) return ''
  const names = items.filter(isBlock).map(item => {
    const { x, y, bw, bh, dx, dy, style } = item
    // x and y are the center of the block: with x = 100 and bw = 60, the box reaches from 70 to
    // 130.
    const isCrossed = lines.some(line =>
      polylineCrossesBox(line, x - bw / 2, y - bh / 2, x + bw / 2, y + bh / 2),
    )
    if (!isCrossed) return ''
    const halo = textBackgroundOf(style.shape, style.text)?.fill ?? 'var(--_s)'
    // This text is outside the block's translated group, so the center has to be added to dx and
    // dy.
    return writeTextWithHalo(labelForWidth(item, settings), x + dx, y + dy, nameAttrs(item), halo, icons)
  })
  return names.join('')
}

/** Breaks the label into longer lines if the block spans several columns and became wider than its natural size. */
function labelForWidth(item: BlockItem, { measurer }: BlockDrawingSettings) {
  // Both writers of a name go through this function, so the repeated name breaks at the same
  // places and covers the first one exactly.
  const { span, label, bw, nw, block, style } = item
  if (span <= 1 || label.lines.length < 2 || bw <= nw || hasFixedSize(item)) return label
  // Only the extra width goes to the text, so the space around it stays the same. A label 90 wide
  // in a block with nw = 120 and bw = 260 may now take 230, which leaves the same 30.
  return layoutLabel(block.label, false, measurer, label.size, label.width + bw - nw, fontStyleBits(style))
}

/**
 * Use `link` for the label's position: `routed` has a moved route, but its lx and ly are still the
 * old ones.
 */
interface MovedEdge extends LabeledEdge {
  routed: RoutedEdge
}

function moveEdge(routed: RoutedEdge, x: number, y: number): MovedEdge {
  // Routes are flat lists of x and y in turn: [10, 20, 30, 40] moved by 5 and 7 becomes [15, 27,
  // 35, 47]. The empty route of a loop stays empty.
  const route = routed.route.map((value, at) => value + (at % 2 === 0 ? x : y))
  return {
    routed: { ...routed, route },
    label: routed.connection.label,
    link: { labelX: routed.lx + x, labelY: routed.ly + y },
  }
}

function edgeStyleOf({ routed: { connection, route, crossesBoxes } }: MovedEdge): EdgeDrawingOptions {
  const { start, pairIndex, edge } = connection
  const { id, arrowTypeStart, arrowTypeEnd, thickness, pattern } = edge
  const trims = [markerLength(arrowTypeStart), markerLength(arrowTypeEnd)] as const
  const isThick = thickness === 'thick'
  // An empty route means an edge from a block to itself. Its path is computed from the block here,
  // with no offset passed, so the block must already have been moved. Loops count from 1, hence
  // pairIndex + 1.
  return {
    id,
    path: route.length > 0 ? routePathData(route, ...trims) : loopPathData(start, pairIndex + 1, ...trims),
    isThick,
    crossesBoxes,
    lineAttrs:
      (isThick ? ' stroke-width="2.5"' : '') + (pattern === 'dotted' ? ' stroke-dasharray="3 4"' : ''),
    writeMarkers: ({ sx, sy, sdx, sdy, ex, ey, edx, edy }, ink, stroke) =>
      writeMarker(arrowTypeStart, sx, sy, sdx, sdy, ink, stroke) +
      writeMarker(arrowTypeEnd, ex, ey, edx, edy, ink, stroke),
  }
}
