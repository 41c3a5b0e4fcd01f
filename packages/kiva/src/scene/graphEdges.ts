// Writes the edges of a diagram: lines, markers and labels. On filled groups, lines also get a casing, which is a wider
// line below them that keeps them readable.
import type { IconResolver } from '../contract/options.ts'
import { decodeAndEscape, escapeXml } from '../drawing/escapeXml.ts'
import type { LayoutLink } from '../layout/cluster/clusterLayoutTypes.ts'
import { shapeInset } from '../shapes/shapes.ts'
import {
  edgeInk,
  findEnclosingRegion,
  PAGE_BACKGROUND_COLOR,
  regionFillAttrs,
  writeCasings,
  writeEdgeStroke,
} from '../svg/edgeAndTitleContrast.ts'
import { routeSelfLoop, writeEdgeLabel } from '../svg/edgeMarkersAndLabels.ts'
import type { EdgePath } from '../svg/edgePath.ts'
import type { SplitStyle } from '../svg/shapeAndTextStyles.ts'
import type { LabelBlock } from '../text/measuredLabel.ts'
import { backgroundAt, type GroupBackgroundRegions } from './diagramBackgrounds.ts'
import {
  flowsSideways,
  type GraphLayout,
  loopLabelPosition,
  type MeasuredGraphEdge,
  SELF_LOOP_REACH,
} from './graphLayout.ts'

export interface EdgeDrawingOptions {
  id: string
  /** Undefined for an edge that shows only its label. */
  path: EdgePath | undefined
  style?: SplitStyle | undefined
  /** CSS classes in addition to "kiva-edge". */
  classNames?: string
  /** Color of the line, if it isn't the usual one. On a filled group, a readable color replaces it. */
  ink?: string
  /** Attributes of the line itself, not of its markers, such as its dash pattern. */
  lineAttrs?: string
  isThick?: boolean
  /** Whether the line is drawn on top of boxes, with a halo, because no route around them was found. */
  crossesBoxes?: boolean
  /**
   * Whether the label gets a muted color because it is less important, for instance because it only names the type of
   * the edge.
   */
  hasMutedLabel?: boolean
  /** Writes the markers at both ends, such as arrowheads. `stroke` is the outline color of filled markers. */
  writeMarkers(path: EdgePath, ink: string, stroke?: string): string
}

/** The properties of a link that `writeEdges` needs. Diagrams with their own layout can provide them, too. */
export interface LabeledEdge {
  label: LabelBlock
  link: Pick<LayoutLink, 'labelX' | 'labelY'>
}

export function writeEdges<Edge extends LabeledEdge>(
  edges: readonly Edge[],
  styleOf: (edge: Edge) => EdgeDrawingOptions,
  backgrounds: GroupBackgroundRegions,
  icons: IconResolver | undefined,
) {
  let [casings, lines, passing, labels] = ['', '', '', '']
  for (const edge of edges) {
    const { label, link } = edge
    const edgeStyle = styleOf(edge)
    const { id, path, style } = edgeStyle
    if (path) {
      const edgeSvg = writeEdge(edgeStyle, path, backgrounds)
      if (edgeStyle.crossesBoxes) passing += writeCasings(edgeSvg.casing) + edgeSvg.line
      else {
        casings += edgeSvg.casing
        lines += edgeSvg.line
      }
    }
    if (label.width === 0) continue
    const background = backgroundAt(link.labelX, link.labelY, backgrounds, style?.textOutside)
    const muted = edgeStyle.hasMutedLabel && !background?.ink ? ' fill="var(--_m)"' : ''
    const attrs = muted + (style?.textOutside ?? '')
    labels += writeEdgeLabel(id, label, link.labelX, link.labelY, attrs, icons, background)
  }
  return { casings, edges: lines, passing, labels }
}

const MAX_NORMAL_STROKE_WIDTH = 2

/**
 * Returns how much larger the markers get on each side if the user made the line wide. The line would hide normal
 * markers.
 */
function markerGrowth(lineStyle: string): number {
  const width = Number.parseFloat(/[";]stroke-width:([^;]*)/.exec(lineStyle)?.[1] ?? '')
  return width > MAX_NORMAL_STROKE_WIDTH ? width / 2 : 0
}

/** Moves the markers away from the nodes, so that the tips of enlarged markers don't reach into them. */
function moveEndsBack(path: EdgePath, distance: number): EdgePath {
  const { sx, sy, sdx, sdy, ex, ey, edx, edy } = path
  return {
    ...path,
    sx: sx - distance * sdx,
    sy: sy - distance * sdy,
    ex: ex - distance * edx,
    ey: ey - distance * edy,
  }
}

/** Returns the attribute, or an empty string if the user's style sets the same property. */
function dropIfOverridden(attrs: string, lineStyle: string): string {
  const property = attrs.slice(1, attrs.indexOf('='))
  return lineStyle && attrs && new RegExp(`[";]${property}:`).test(lineStyle) ? '' : attrs
}

function writeEdge(
  {
    id,
    style,
    classNames,
    ink: ownInk,
    lineAttrs = '',
    isThick,
    crossesBoxes,
    writeMarkers,
  }: EdgeDrawingOptions,
  path: EdgePath,
  backgrounds: GroupBackgroundRegions,
) {
  const { d, sx, sy, ex, ey } = path
  const { line: lineStyle = '', stroke: color } = style?.link ?? style ?? {}
  const usedLineAttrs = dropIfOverridden(lineAttrs, lineStyle)
  const region = findEnclosingRegion(d, [sx, sy, ex, ey], backgrounds.filled, lineStyle)
  const ink = edgeInk(region, lineStyle)
  const growth = markerGrowth(lineStyle)
  const ends = growth > 0 ? moveEndsBack(path, growth) : path
  // The round ends of wide dashes would fill the gaps between them.
  const isWideAndDashed = growth > 0 && (usedLineAttrs + lineStyle).includes('stroke-dasharray')
  const capAttrs = isWideAndDashed ? dropIfOverridden(' stroke-linecap="butt"', lineStyle) : ''
  const casing =
    ink === '' || crossesBoxes
      ? writeEdgeStroke(
          d,
          writeMarkers(ends, PAGE_BACKGROUND_COLOR, PAGE_BACKGROUND_COLOR),
          lineStyle,
          isThick && usedLineAttrs !== '',
        )
      : ''
  const markerInk = ink || (color === undefined ? 'var(--_l)' : escapeXml(color))
  let markers = writeMarkers(ends, markerInk, growth > 0 ? markerInk : undefined)
  // Markers are never dashed: half of a cross would look like an arrowhead.
  if (lineStyle) markers = `<g stroke-dasharray="none" stroke-linejoin="round">${markers}</g>`
  if (ink !== '' && region) markers = regionFillAttrs(markers, region)
  const stroke = ink || ownInk
  const group =
    `class="kiva-edge${classNames ? ` ${classNames}` : ''}" data-id="${decodeAndEscape(id)}"` +
    `${stroke ? ` stroke="${stroke}"` : ''}${lineStyle}`
  return { casing, line: `<g ${group}><path d="${d}"${usedLineAttrs}${capAttrs}/>${markers}</g>` }
}

/**
 * Returns the path of a link from a node to itself, and sets the position of its label. At a group, the loop starts at
 * the group's border.
 */
export function routeLoopAndPlaceLabel(
  layout: GraphLayout,
  edge: MeasuredGraphEdge,
  markerLength: number,
): EdgePath {
  const { link, loopIndex } = edge
  const node = layout.nodes[link.src]!
  const { box } = node
  const { w, h } = box.isGroup ? box : node
  const isBelow = flowsSideways(layout, link.src)
  const insetAt = (along: number) =>
    node.shape && !box.isGroup ? shapeInset(node.shape, w, h, isBelow ? 2 : 1, along) : 0
  const path = routeSelfLoop(box, w, h, loopIndex, isBelow, SELF_LOOP_REACH, markerLength, link, insetAt)
  const [out, along] = loopLabelPosition(node, edge, isBelow)
  link.labelX = box.x + (isBelow ? along : w / 2 + out)
  link.labelY = box.y + (isBelow ? h / 2 + out : along)
  return path
}
