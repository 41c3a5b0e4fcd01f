// Writes the links of a diagram: their lines and marks, what keeps them readable on filled groups, and their labels.
import type { IconResolver } from '../contract/options.ts'
import { decodeAndEscape, escapeXml } from '../drawing/escape.ts'
import type { LayoutLink } from '../layout/cluster/records.ts'
import { shapeInset } from '../shapes/shapes.ts'
import type { EdgeEnds } from '../svg/edgePath.ts'
import { routeSelfLoop, writeEdgeLabel } from '../svg/edges.ts'
import {
  CASING_INK,
  edgeInk,
  findEnclosingRegion,
  regionFillAttrs,
  writeCasings,
  writeEdgeStroke,
} from '../svg/regions.ts'
import type { SplitStyle } from '../svg/style.ts'
import type { LabelBlock } from '../text/label.ts'
import { type Grounds, groundAt } from './grounds.ts'
import { flowsSideways, LOOP_REACH, loopLabelPlace, type Scene, type SceneLink } from './scene.ts'

export interface EdgeLook {
  id: string
  /** Nothing for a link that shows its label alone. */
  path: EdgeEnds | undefined
  style?: SplitStyle | undefined
  /** Classes besides "kiva-edge". */
  kind?: string
  /** For a line that isn't in the ink of all others, where no group around it asks for one that can be read. */
  ink?: string
  /** Attributes of the line alone, such as its dashes. */
  line?: string
  isThick?: boolean
  /** No way led past the boxes between its ends, so it is drawn above them, with a halo. */
  isPassing?: boolean
  /** Its label says less than others, such as what kind of link it is. */
  hasMutedLabel?: boolean
  /** What stands at its ends. `stroke` is for marks that are filled. */
  writeMarks(path: EdgeEnds, ink: string, stroke?: string): string
}

/** What `writeEdges` needs of a link, whoever laid it out. */
export interface LabelledLink {
  label: LabelBlock
  link: Pick<LayoutLink, 'labelX' | 'labelY'>
}

export function writeEdges<Link extends LabelledLink>(
  edges: readonly Link[],
  lookOf: (edge: Link) => EdgeLook,
  grounds: Grounds,
  icons: IconResolver | undefined,
) {
  let [casings, lines, passing, labels] = ['', '', '', '']
  for (const edge of edges) {
    const { label, link } = edge
    const look = lookOf(edge)
    const { id, path, style } = look
    if (path) {
      const written = writeEdge(look, path, grounds)
      if (look.isPassing) passing += writeCasings(written.casing) + written.line
      else {
        casings += written.casing
        lines += written.line
      }
    }
    if (label.width === 0) continue
    const ground = groundAt(link.labelX, link.labelY, grounds, style?.beside)
    const muted = look.hasMutedLabel && !ground?.ink ? ' fill="var(--_m)"' : ''
    const attrs = muted + (style?.beside ?? '')
    labels += writeEdgeLabel(id, label, link.labelX, link.labelY, attrs, icons, ground)
  }
  return { casings, edges: lines, passing, labels }
}

const MOST_USUAL_WIDTH = 2

/** By how much the marks of a wide line of the user's grow on each side, which would hide them else. */
function markGrowth(lineStyle: string): number {
  const width = Number.parseFloat(/[";]stroke-width:([^;]*)/.exec(lineStyle)?.[1] ?? '')
  return width > MOST_USUAL_WIDTH ? width / 2 : 0
}

/** Where marks have to stand that end so far from their tips. */
function movedBack(path: EdgeEnds, by: number): EdgeEnds {
  const { sx, sy, sdx, sdy, ex, ey, edx, edy } = path
  return { ...path, sx: sx - by * sdx, sy: sy - by * sdy, ex: ex - by * edx, ey: ey - by * edy }
}

/** The attributes of a kind of line, unless the user wants the same property otherwise. */
function kindAttrs(attrs: string, lineStyle: string): string {
  const property = attrs.slice(1, attrs.indexOf('='))
  return lineStyle && attrs && new RegExp(`[";]${property}:`).test(lineStyle) ? '' : attrs
}

function writeEdge(
  { id, style, kind, ink: ownInk, line = '', isThick, isPassing, writeMarks }: EdgeLook,
  path: EdgeEnds,
  grounds: Grounds,
) {
  const { d, sx, sy, ex, ey } = path
  const { line: lineStyle = '', stroke: color } = style?.link ?? style ?? {}
  const lineAttrs = kindAttrs(line, lineStyle)
  const region = findEnclosingRegion(d, [sx, sy, ex, ey], grounds.filled)
  const ink = edgeInk(region, lineStyle)
  const growth = markGrowth(lineStyle)
  const ends = growth > 0 ? movedBack(path, growth) : path
  const casing =
    ink === '' || isPassing
      ? writeEdgeStroke(d, writeMarks(ends, CASING_INK, CASING_INK), lineStyle, isThick && lineAttrs !== '')
      : ''
  const markInk = ink || (color === undefined ? 'var(--_l)' : escapeXml(color))
  let marks = writeMarks(ends, markInk, growth > 0 ? markInk : undefined)
  // Half of a dashed cross would be an arrowhead.
  if (lineStyle) marks = `<g stroke-dasharray="none" stroke-linejoin="round">${marks}</g>`
  if (ink && region) marks = regionFillAttrs(marks, region)
  const stroke = ink || ownInk
  const group =
    `class="kiva-edge${kind ? ` ${kind}` : ''}" data-id="${decodeAndEscape(id)}"` +
    `${stroke ? ` stroke="${stroke}"` : ''}${lineStyle}`
  return { casing, line: `<g ${group}><path d="${d}"${lineAttrs}/>${marks}</g>` }
}

/** A link from a node to itself. At an open group it stands at the border that the layout gave the group. */
export function loopPath(scene: Scene, edge: SceneLink, markerLength: number): EdgeEnds {
  const { link, loop } = edge
  const node = scene.nodes[link.src]!
  const { box } = node
  const { w, h } = box.isGroup ? box : node
  const isBelow = flowsSideways(scene, link.src)
  const insetAt = (along: number) =>
    node.shape && !box.isGroup ? shapeInset(node.shape, w, h, isBelow ? 2 : 1, along) : 0
  const path = routeSelfLoop(box, w, h, loop, isBelow, LOOP_REACH, markerLength, link, insetAt)
  const [out, along] = loopLabelPlace(node, edge, isBelow)
  link.labelX = box.x + (isBelow ? along : w / 2 + out)
  link.labelY = box.y + (isBelow ? h / 2 + out : along)
  return path
}
