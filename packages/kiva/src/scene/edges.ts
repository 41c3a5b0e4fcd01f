// Writes the links of a diagram: their lines and marks, what keeps them readable on filled groups, and their labels.
import type { IconResolver } from '../contract/options.ts'
import { decodeAndEscape, escapeXml } from '../drawing/escape.ts'
import type { LayoutLink } from '../layout/cluster/records.ts'
import { shapeInset } from '../shapes/shapes.ts'
import type { EdgePath } from '../svg/edgePath.ts'
import { routeSelfLoop, writeEdgeLabel } from '../svg/edges.ts'
import {
  EDGE_CASING_COLOR,
  edgeInk,
  findEnclosingRegion,
  regionFillAttrs,
  writeCasings,
  writeEdgeStroke,
} from '../svg/regions.ts'
import type { SplitStyle } from '../svg/style.ts'
import type { LabelBlock } from '../text/label.ts'
import { backgroundAt, type GroupBackgrounds } from './backgrounds.ts'
import {
  flowsSideways,
  type GraphScene,
  type GraphSceneLink,
  loopLabelPosition,
  SELF_LOOP_REACH,
} from './scene.ts'

export interface EdgeDrawingOptions {
  id: string
  /** Nothing for a link that shows its label alone. */
  path: EdgePath | undefined
  style?: SplitStyle | undefined
  /** Classes besides "kiva-edge". */
  classNames?: string
  /** For a line that isn't in the ink of all others, where no group around it asks for one that can be read. */
  ink?: string
  /** Attributes of the line alone, such as its dashes. */
  lineAttrs?: string
  isThick?: boolean
  /** No way led past the boxes between its ends, so it is drawn above them, with a halo. */
  crossesBoxes?: boolean
  /** Its label says less than others, such as what kind of link it is. */
  hasMutedLabel?: boolean
  /** What stands at its ends. `stroke` is for marks that are filled. */
  writeMarkers(path: EdgePath, ink: string, stroke?: string): string
}

/** What `writeEdges` needs of a link, whoever laid it out. */
export interface LabelledLink {
  label: LabelBlock
  link: Pick<LayoutLink, 'labelX' | 'labelY'>
}

export function writeEdges<Link extends LabelledLink>(
  edges: readonly Link[],
  styleOf: (edge: Link) => EdgeDrawingOptions,
  backgrounds: GroupBackgrounds,
  icons: IconResolver | undefined,
) {
  let [casings, lines, passing, labels] = ['', '', '', '']
  for (const edge of edges) {
    const { label, link } = edge
    const edgeStyle = styleOf(edge)
    const { id, path, style } = edgeStyle
    if (path) {
      const written = writeEdge(edgeStyle, path, backgrounds)
      if (edgeStyle.crossesBoxes) passing += writeCasings(written.casing) + written.line
      else {
        casings += written.casing
        lines += written.line
      }
    }
    if (label.width === 0) continue
    const background = backgroundAt(link.labelX, link.labelY, backgrounds, style?.beside)
    const muted = edgeStyle.hasMutedLabel && !background?.ink ? ' fill="var(--_m)"' : ''
    const attrs = muted + (style?.beside ?? '')
    labels += writeEdgeLabel(id, label, link.labelX, link.labelY, attrs, icons, background)
  }
  return { casings, edges: lines, passing, labels }
}

const MAX_NORMAL_WIDTH = 2

/** By how much the marks of a wide line of the user's grow on each side, which would hide them else. */
function markerGrowth(lineStyle: string): number {
  const width = Number.parseFloat(/[";]stroke-width:([^;]*)/.exec(lineStyle)?.[1] ?? '')
  return width > MAX_NORMAL_WIDTH ? width / 2 : 0
}

/** Where marks have to stand that end so far from their tips. */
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

/** The attributes of a kind of line, unless the user wants the same property otherwise. */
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
  backgrounds: GroupBackgrounds,
) {
  const { d, sx, sy, ex, ey } = path
  const { line: lineStyle = '', stroke: color } = style?.link ?? style ?? {}
  const usedLineAttrs = dropIfOverridden(lineAttrs, lineStyle)
  const region = findEnclosingRegion(d, [sx, sy, ex, ey], backgrounds.filled)
  const ink = edgeInk(region, lineStyle)
  const growth = markerGrowth(lineStyle)
  const ends = growth > 0 ? moveEndsBack(path, growth) : path
  const casing =
    ink === '' || crossesBoxes
      ? writeEdgeStroke(
          d,
          writeMarkers(ends, EDGE_CASING_COLOR, EDGE_CASING_COLOR),
          lineStyle,
          isThick && usedLineAttrs !== '',
        )
      : ''
  const markerInk = ink || (color === undefined ? 'var(--_l)' : escapeXml(color))
  let markers = writeMarkers(ends, markerInk, growth > 0 ? markerInk : undefined)
  // Half of a dashed cross would be an arrowhead.
  if (lineStyle) markers = `<g stroke-dasharray="none" stroke-linejoin="round">${markers}</g>`
  if (ink && region) markers = regionFillAttrs(markers, region)
  const stroke = ink || ownInk
  const group =
    `class="kiva-edge${classNames ? ` ${classNames}` : ''}" data-id="${decodeAndEscape(id)}"` +
    `${stroke ? ` stroke="${stroke}"` : ''}${lineStyle}`
  return { casing, line: `<g ${group}><path d="${d}"${usedLineAttrs}/>${markers}</g>` }
}

/** A link from a node to itself. At an open group it stands at the border that the layout gave the group. */
export function routeLoopAndPlaceLabel(
  scene: GraphScene,
  edge: GraphSceneLink,
  markerLength: number,
): EdgePath {
  const { link, loopIndex } = edge
  const node = scene.nodes[link.src]!
  const { box } = node
  const { w, h } = box.isGroup ? box : node
  const isBelow = flowsSideways(scene, link.src)
  const insetAt = (along: number) =>
    node.shape && !box.isGroup ? shapeInset(node.shape, w, h, isBelow ? 2 : 1, along) : 0
  const path = routeSelfLoop(box, w, h, loopIndex, isBelow, SELF_LOOP_REACH, markerLength, link, insetAt)
  const [out, along] = loopLabelPosition(node, edge, isBelow)
  link.labelX = box.x + (isBelow ? along : w / 2 + out)
  link.labelY = box.y + (isBelow ? h / 2 + out : along)
  return path
}
