// Writes the parts of a C4 diagram as SVG.
import type { DiagramLink, RenderOptions } from '../../contract/options.ts'
import { decodeAndEscape, escapeXml, withCornerRadius } from '../../drawing/escape.ts'
import { sanitizeUrl, wrapLink } from '../../drawing/links.ts'
import { restoreEntityMarkers } from '../../reading/entities.ts'
import { addGround, type Grounds, groundAt, groupStyleOnGround, styleOnGround } from '../../scene/grounds.ts'
import { path, rectAt } from '../../shapes/outlines.ts'
import { drawShape } from '../../shapes/shapes.ts'
import { writeMarker } from '../../svg/edges.ts'
import {
  CASING_INK,
  edgeInk,
  type FilledRegion,
  findEnclosingRegion,
  haloAttrs,
  writeEdgeStroke,
  writeTextWithHalo,
} from '../../svg/regions.ts'
import { fillOf, inkFillAttr, type SplitStyle, splitStyle } from '../../svg/style.ts'
import { writeLabelText, writeTextBlock } from '../../text/writeLabel.ts'
import type { C4BoundaryBox, C4ElementBox } from './boxes.ts'
import { HEAD_TOP } from './layoutC4.ts'
import { textPlaces } from './measureC4.ts'
import type { RelationLabel } from './placeLabels.ts'
import type { C4Rel } from './records.ts'
import type { RoutedRelation } from './relations.ts'

/**
 * One value is handed to all the writers and is changed on the way. `writeBoundary` adds to
 * `grounds`, and both it and `styleOf` read them, so a boundary has to be written before whatever
 * lies in it. Otherwise the inner parts get their style without regard to its fill.
 */
export interface C4Writing {
  options: RenderOptions
  smallSize: number
  /** Grows as links are written. */
  links: DiagramLink[]
  /** The boundaries. Grows as they are written, outer ones first. */
  grounds: Grounds
}

const MUTED = 'var(--_m)'

/**
 * Empty colors are left out, so `c4ColorStyle('', 'red')` hands on just `stroke:red`, and a call
 * without colors an empty list.
 */
export function c4ColorStyle(fill = '', stroke = '', color = ''): SplitStyle {
  const declarations: string[] = []
  if (fill) declarations.push(`fill:${fill}`)
  if (stroke) declarations.push(`stroke:${stroke}`)
  if (color) declarations.push(`color:${color}`)
  return splitStyle(declarations)
}

function wrapC4Link(
  content: string,
  link: string | undefined,
  id: string,
  { links, options }: C4Writing,
): string {
  // Markers are turned back first, so that `sanitizeUrl` judges the address itself. Without a
  // link, the content stays as it is and `links` does not grow.
  return link ? wrapLink(content, sanitizeUrl(restoreEntityMarkers(link)), id, links, options) : content
}

/** Written, as both its line and its label name it. */
export const idOf = ({ from, to }: C4Rel) => decodeAndEscape(`${from}-${to}`)

/** `casing` lies under all relations, and keeps one that leaves a filled boundary apart from the fill. */
export function writeRelation(
  { rel, route, startArrow, endArrow, isPassing }: RoutedRelation,
  id: string,
  filled: readonly FilledRegion[],
): { edge: string; casing: string } {
  const { sx, sy, sdx, sdy, ex, ey, edx, edy } = route
  const d = route.d()
  const color = c4ColorStyle('', rel.lineColor)
  const style = color.link ?? color
  // A function, since the same heads are written up to twice: in the color of the relation, and in
  // `CASING_INK` for the casing.
  const arrows = (fill: string, stroke?: string) =>
    (startArrow ? writeMarker('arrow_point', sx, sy, sdx, sdy, fill, stroke) : '') +
    (endArrow ? writeMarker('arrow_point', ex, ey, edx, edy, fill, stroke) : '')
  // An empty string and `undefined` mean different things here. Both leave out the `stroke`
  // attribute, but only the empty string asks for a casing below.
  const ink = edgeInk(findEnclosingRegion(d, [sx, sy, ex, ey], filled), style.line)
  const attrs = (ink ? ` stroke="${ink}"` : '') + style.line
  // Heads get an explicit fill, so it has to follow the line: first the ink for the region, then
  // the relation's own color, then the default.
  const fill = ink || (style.stroke && escapeXml(style.stroke)) || 'var(--_l)'
  return {
    edge: `<g class="kiva-edge" data-id="${id}"${attrs}><path d="${d}"/>${arrows(fill)}</g>`,
    casing: ink === '' || isPassing ? writeEdgeStroke(d, arrows(CASING_INK, CASING_INK), style.line) : '',
  }
}

export function writeRelationLabel(
  { label, techn, x, y, w, h }: RelationLabel,
  rel: C4Rel,
  id: string,
  writing: C4Writing,
): string {
  const { text } = c4ColorStyle('', '', rel.textColor)
  const technAttrs = ` class="kiva-c4-techn" fill="${MUTED}"${text}`
  // Each text moves by half the height of the other, which keeps the pair centered on `y`. With
  // heights 20 and 10 and `y` 100, the label is centered at 95 (85 to 105) and the technology at
  // 110 (105 to 115).
  const texts =
    writeLabelText(label, x, y - techn.height / 2, text) +
    writeLabelText(techn, x, y + label.height / 2, technAttrs)
  const title = rel.descr ? `<title>${decodeAndEscape(rel.descr)}</title>` : ''
  const plate = rectAt(x - w / 2, y - h / 2, w, h, ' rx="3" fill="var(--_bg)"')
  const content = wrapC4Link(texts, rel.link, `${rel.from}-${rel.to}`, writing)
  // `id` goes into the attribute unchanged, so it must come escaped, as from `idOf`. The plate
  // precedes the texts because SVG paints in document order.
  return `<g class="kiva-edge-label" data-id="${id}">${title}${plate}${content}</g>`
}

/** A title that relations cross comes apart, for it lies over them and has a halo. */
export function writeBoundary(
  { boundary, labels, x, y, w, h }: C4BoundaryBox,
  { x: titleX, isCrossed }: { x: number; isCrossed: boolean },
  writing: C4Writing,
): { cluster: string; title: string } {
  const { alias, nodeType, bgColor, borderColor, fontColor, link } = boundary
  const { grounds } = writing
  const middle = { x: x + w / 2, y: y + h / 2 }
  // Comes before `addGround`, so that the boundary is styled against what surrounds it, not
  // against its own fill.
  const style = groupStyleOnGround(middle, c4ColorStyle(bgColor, borderColor, fontColor), grounds)
  addGround(grounds, [x, y, x + w, y + h], style.shape)
  const dashes = nodeType ? '' : ' stroke-dasharray="6 4"'
  const frame = rectAt(x, y, w, h, ` fill="none" stroke="var(--_b)"${dashes}${withCornerRadius(style.shape)}`)
  const muted = ` font-size="${writing.smallSize}"${inkFillAttr(style, MUTED)}`
  // In the order of `labels`: name, type, description. A further label would need an entry here as
  // well.
  const looks = [
    ` class="kiva-cluster-label" font-weight="var(--_hw)"${inkFillAttr(style)}`,
    ` class="kiva-c4-type"${muted}`,
    ` class="kiva-c4-descr"${muted}`,
  ]
  // Looked up after `addGround`, so the boundary's own ground is already among the candidates.
  // Empty if nothing crosses the title, which also turns off `rim` below.
  const halo = isCrossed ? haloAttrs(groundAt(middle.x, middle.y, grounds)?.fill ?? CASING_INK) : ''
  let top = y + HEAD_TOP
  // The callback moves `top` along, so labels must be visited in order. Heights of 20 and 14 put
  // the second label 20 below the first, and a third one 34 below it.
  const texts = labels.map((label, index) => {
    // The rim repeats weight and size, for it must have the same letter shapes as the text that is
    // painted over it.
    const size = index === 0 ? ' font-weight="var(--_hw)"' : ` font-size="${writing.smallSize}"`
    const rim = halo && writeTextBlock(label, x + titleX, top, halo + size)
    const text = writeTextBlock(label, x + titleX, top, looks[index]! + style.text)
    top += label.height
    return rim + text
  })
  const classes = `kiva-cluster kiva-c4-${nodeType ? 'node' : 'boundary'}`
  // Wrapped once, then placed either in the frame's group or in the separate title, so the link is
  // not recorded twice.
  const content = wrapC4Link(texts.join(''), link, alias, writing)
  const id = ` data-id="${decodeAndEscape(alias)}"`
  return {
    cluster: `<g class="${classes}"${id}>${frame}${isCrossed ? '' : content}</g>`,
    title: isCrossed ? `<g class="kiva-cluster-title"${id}>${content}</g>` : '',
  }
}

/**
 * The middle of the box decides which ground counts, even if the box reaches beyond it.
 */
function styleOf({ shape, x, y, w, h }: C4ElementBox, { grounds }: C4Writing): SplitStyle {
  const style = c4ColorStyle(shape.bgColor, shape.borderColor, shape.fontColor)
  return styleOnGround({ x: x + w / 2, y: y + h / 2 }, style, grounds)
}

/** Its texts, around its middle. With a halo they can be read above a relation, too. */
function writeTexts(
  box: C4ElementBox,
  style: SplitStyle,
  { smallSize, options: { icons } }: C4Writing,
  hasHalo = false,
): string {
  const { shape, labels } = box
  const [ink, muted] = [inkFillAttr(style), inkFillAttr(style, MUTED)]
  // Parallel to `labels` and to the places from `textPlaces`: type, name, technology, description.
  // All three must keep the same order.
  const looks = [
    ` class="kiva-c4-type" font-size="${smallSize - 1}"${muted}`,
    ` class="kiva-label" font-weight="var(--_hw)"${ink}`,
    ` class="kiva-c4-techn" font-size="${smallSize}"${muted}`,
    ` class="kiva-c4-descr" font-size="${smallSize}"${ink}`,
  ]
  // The halo takes the element's own fill, or else the paper that `writeElement` paints, so that
  // it blends in with the shape.
  const ground = hasHalo ? (fillOf(style.shape)?.trim() ?? paperOf(shape.kind)) : ''
  let texts = ''
  textPlaces(box).forEach(({ x, y }, index) => {
    const [label, attrs] = [labels[index]!, looks[index]! + style.text]
    texts += hasHalo
      ? writeTextWithHalo(label, x, y, attrs, ground, icons)
      : writeLabelText(label, x, y, attrs)
  })
  return texts
}

const isExternal = (kind: string) => kind.startsWith('external')
const paperOf = (kind: string) => `var(--_${isExternal(kind) ? 'bg' : 's'})`
/**
 * Moves the origin to the middle of the box, which is why shape and texts are written without `x`
 * and `y` of the box. A box at 10, 20 that is 100 wide and 40 high gives `translate(60,40)`.
 */
const placeOf = ({ x, y, w, h }: C4ElementBox) => path`transform="translate(${x + w / 2},${y + h / 2})"`

/** Once more, the texts of an element that a relation passes above. */
export const writePassed = (box: C4ElementBox, writing: C4Writing) =>
  `<g ${placeOf(box)}>${writeTexts(box, styleOf(box, writing), writing, true)}</g>`

export function writeElement(box: C4ElementBox, writing: C4Writing): string {
  const { shape, form, w, h } = box
  const { kind, alias, link } = shape
  const style = styleOf(box, writing)
  const stroke = ` stroke="var(--_b)"${isExternal(kind) ? ' stroke-dasharray="4 3"' : ''}`
  const fill = ` fill="${paperOf(kind)}"`
  const outline = drawShape(form, w, h, fill + stroke + style.shape, stroke + style.line)
  const classes = `kiva-node kiva-shape-${form} kiva-c4-${kind}${isExternal(kind) ? ' kiva-c4-external' : ''}`
  // Outline and texts share one link, so the whole shape can be clicked. `writePassed` repeats the
  // texts without a link, which keeps `links` free of duplicates.
  const content = wrapC4Link(outline + writeTexts(box, style, writing), link, alias, writing)
  return `<g class="${classes}" data-id="${decodeAndEscape(alias)}" ${placeOf(box)}>${content}</g>`
}
