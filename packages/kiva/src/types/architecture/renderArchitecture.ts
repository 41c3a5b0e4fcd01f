// Draws an architecture diagram: groups below, then edges, then services.
import type {
  DiagramConfig,
  Drawing,
  IconResolver,
  RenderOptions,
  TextMeasurer,
} from '../../contract/options.ts'
import { decodeAndEscape } from '../../drawing/escape.ts'
import { contentWidthBudget } from '../../drawing/widths.ts'
import { narrowestDrawing } from '../../render/narrowest.ts'
import { writeLayer } from '../../scene/layers.ts'
import { path, rectAt } from '../../shapes/outlines.ts'
import { drawingBasics } from '../../svg/basics.ts'
import { polylineCrossesBox } from '../../svg/polyline.ts'
import { writeClusterTitle, writeTextWithHalo } from '../../svg/regions.ts'
import { writeSvgRoot, writeTitle } from '../../svg/root.ts'
import { ellipsizeLabel } from '../../text/ellipsizeLabel.ts'
import { layoutBoldLabel, layoutLabel } from '../../text/layoutLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import { type DrawnEdges, drawArchitectureEdges } from './drawArchitectureEdges.ts'
import { placeHeader } from './groupHeaders.ts'
import { writeArchitectureIcon } from './icons.ts'
import {
  type ArchitectureLayout,
  LABEL_GAP,
  layoutArchitecture,
  type PlacedGroup,
  type PlacedNode,
} from './layoutArchitecture.ts'
import type { ArchitectureGroup, ArchitectureModel, ArchitectureNode, ArchitectureService } from './model.ts'
import { placeArchitectureGrid } from './placeArchitectureGrid.ts'
import { JUNCTION_RADIUS } from './routeEdges.ts'
import type { Route } from './routes.ts'

const ROUNDED = ' style="rx:var(--_r)"'
const TITLE_GAP = 12

export function renderArchitecture(
  model: ArchitectureModel,
  config: DiagramConfig,
  options: RenderOptions,
): Drawing {
  return narrowestDrawing(options, false, ({ compact }) => drawArchitecture(model, config, options, compact))
}

function drawArchitecture(
  model: ArchitectureModel,
  config: DiagramConfig,
  options: RenderOptions,
  compact: boolean,
): Drawing {
  const { measurer, padding } = drawingBasics(options)
  const { icons } = options
  const grid = placeArchitectureGrid(
    [...model.nodes.values()],
    [...model.groups.values()],
    model.edges,
    model.layoutHints,
  )
  const layout = layoutArchitecture(model, config, options, compact, grid)
  const drawn = drawArchitectureEdges(model, layout, grid, icons)
  const { edges, passing, labels, bounds } = drawn
  const parents = grid.groupParent.map(parent => ({ parent }))
  let [clusters, titles] = ['', '']
  Array.from(model.groups.values()).forEach((group, index) => {
    const written = writeGroup(group, layout.groups[index]!, drawn, parents, index, icons)
    clusters += written.group
    titles += written.title
  })
  const nodes = Array.from(model.nodes.values(), (node, index) =>
    writeNode(node, layout.nodes[index]!, layout, measurer, icons),
  )

  const { fontSize, smallSize } = layout
  const title = layoutBoldLabel(model.title, measurer, fontSize, compact ? contentWidthBudget(options) : 4000)
  const band = title.height > 0 ? title.height + TITLE_GAP : 0
  const [boundsWidth, boundsHeight] = [bounds.right - bounds.left, bounds.bottom - bounds.top]
  const width = Math.ceil(Math.max(boundsWidth, title.width) + 2 * padding)
  const height = Math.ceil(boundsHeight + band + 2 * padding)
  const x = Math.round((width - boundsWidth) / 2 - bounds.left)
  const y = Math.round(padding + band - bounds.top)
  const ink = ' fill="none" stroke="var(--_l)" stroke-linecap="round" stroke-linejoin="round"'
  const layers = [
    writeLayer('clusters', clusters),
    writeLayer('edges', edges, ink),
    writeLayer('cluster-titles', titles),
    writeLayer('edge-labels', labels, ` font-size="${smallSize}"`),
    writeLayer('nodes', nodes.join('')),
    writeLayer('passing', passing.lines, ink),
    writeLayer('passed', writePassedNames(layout, passing.routes, icons)),
  ]
  const heading = writeTitle(title, width / 2, padding + title.height / 2)
  const content = layers.some(Boolean) ? [`<g transform="translate(${x},${y})">`, ...layers, '</g>'] : []
  const svg = writeSvgRoot('architecture', width, height, fontSize, options, model, heading, ...content)
  return { svg, width, height, links: [] }
}

/** A title that an edge runs through is written above the edges, with a halo. */
function writeGroup(
  { id, icon }: ArchitectureGroup,
  group: PlacedGroup,
  { verticals, routes }: DrawnEdges,
  parents: readonly { parent: number }[],
  index: number,
  icons?: IconResolver,
): { group: string; title: string } {
  const { box, title, iconSize, headerWidth, headerHeight } = group
  const { left, top, right, bottom } = box
  const dataId = decodeAndEscape(id)
  const attrs = ` fill="var(--_a)" fill-opacity="0.5" stroke="var(--_b)"${ROUNDED}`
  let content = rectAt(left, top, right - left, bottom - top, attrs)
  let above = ''
  if (headerWidth > 0) {
    const start = placeHeader(group, verticals)
    const middle = top + 6 + headerHeight / 2
    if (icon) content += writeArchitectureIcon(icon, start, middle - iconSize / 2, iconSize, icons)
    const textStart = start + (icon ? iconSize + 6 : 0)
    const x = textStart + title.width / 2
    const look = ' class="kiva-cluster-label" fill="var(--_m)"'
    const isCrossed = routes.some(route =>
      polylineCrossesBox(route, textStart - 3, top + 6, textStart + title.width + 3, top + 6 + headerHeight),
    )
    if (isCrossed) above = writeClusterTitle(title, x, middle, look, dataId, parents, index, icons)
    else content += writeLabelText(title, x, middle, look, icons)
  }
  return { group: `<g class="kiva-cluster" data-id="${dataId}">${content}</g>`, title: above }
}

function writeNode(
  node: ArchitectureNode,
  placed: PlacedNode,
  layout: ArchitectureLayout,
  measurer: TextMeasurer,
  icons?: IconResolver,
): string {
  const { iconSize } = layout
  const place = ` data-id="${decodeAndEscape(node.id)}" ${path`transform="translate(${placed.x},${placed.top})"`}`
  if (node.type === 'junction') {
    const dot = `<circle ${path`cy="${iconSize / 2}"`} r="${JUNCTION_RADIUS}" fill="var(--_l)"/>`
    return `<g class="kiva-node kiva-junction"${place}>${dot}</g>`
  }
  const look = ` fill="var(--_s)" stroke="var(--_b)"${ROUNDED}`
  const square = `<rect ${path`x="${-iconSize / 2}" width="${iconSize}" height="${iconSize}"`}${look}/>`
  const { label } = placed
  const title = writeLabelText(
    label,
    0,
    iconSize + LABEL_GAP + label.height / 2,
    ' class="kiva-label"',
    icons,
  )
  const picture = writePicture(node, layout, measurer, icons)
  return `<g class="kiva-node kiva-service"${place}>${square}${picture}${title}</g>`
}

/** Once more, the names that edges pass above. */
function writePassedNames(
  { nodes, iconSize }: ArchitectureLayout,
  routes: readonly Route[],
  icons?: IconResolver,
): string {
  const names = nodes.map(({ x, top, w, h, label }) => {
    const name = top + iconSize + LABEL_GAP
    const isPassed =
      label.height > 0 && routes.some(route => polylineCrossesBox(route, x - w / 2, name, x + w / 2, top + h))
    const look = ' class="kiva-label"'
    return isPassed ? writeTextWithHalo(label, x, name + label.height / 2, look, 'var(--_bg)', icons) : ''
  })
  return names.join('')
}

function writePicture(
  { icon, iconText }: ArchitectureService,
  { iconSize, fontSize }: ArchitectureLayout,
  measurer: TextMeasurer,
  icons?: IconResolver,
): string {
  if (icon) return writeArchitectureIcon(icon, -iconSize / 4, iconSize / 4, iconSize / 2, icons)
  if (!iconText) return ''
  const size = Math.max(6, Math.round(0.75 * fontSize))
  const room = iconSize - 8
  const text = layoutLabel(iconText, false, measurer, size, room)
  const lines = Math.max(1, Math.floor((iconSize - 4) / (text.lineHeight || 1)))
  const cut = ellipsizeLabel(text, room, lines, measurer)
  return writeLabelText(cut, 0, iconSize / 2, ` class="kiva-icon-text" font-size="${size}"`, icons)
}
