// Renders the parts of a C4 diagram as SVG.
import type { DiagramHyperlink, RenderOptions } from '../../contract/options.ts'
import { sanitizeUrl, wrapLink } from '../../drawing/allowedUrls.ts'
import { decodeAndEscape, escapeXml, withCornerRadius } from '../../drawing/escapeXml.ts'
import { restoreEntityMarkers } from '../../reading/entityReferences.ts'
import {
  addBackground,
  backgroundAt,
  type GroupBackgroundRegions,
  groupStyleOnBackground,
  styleOnBackground,
} from '../../scene/diagramBackgrounds.ts'
import { formatSvgNumbers, rectElement } from '../../shapes/shapeSvgElements.ts'
import { drawShape } from '../../shapes/shapes.ts'
import {
  edgeInk,
  type FilledRegion,
  findEnclosingRegion,
  PAGE_BACKGROUND_COLOR,
  textHaloAttrs,
  writeEdgeStroke,
  writeTextWithHalo,
} from '../../svg/edgeAndTitleContrast.ts'
import { writeMarker } from '../../svg/edgeMarkersAndLabels.ts'
import { fillColorOf, inkFillAttr, type SplitStyle, splitStyle } from '../../svg/shapeAndTextStyles.ts'
import { writeLabelText, writeTextBlock } from '../../text/writeLabel.ts'
import type { C4BoundaryBox, C4ElementBox } from './boxes.ts'
import type { C4Rel } from './c4ModelTypes.ts'
import { TITLE_TOP_MARGIN } from './layoutC4.ts'
import { elementLabelCenters } from './measureC4Elements.ts'
import type { RelationLabel } from './placeLabels.ts'
import type { RoutedC4Relation } from './routeAllRelations.ts'

/**
 * One object serves a whole drawing and is changed by the render functions, so the order in which
 * they are called matters.
 */
export interface C4RenderContext {
  options: RenderOptions
  smallSize: number
  /** Links are added while the elements are rendered. */
  links: DiagramHyperlink[]
  /** The boundaries that have been rendered so far, outer ones first. */
  backgrounds: GroupBackgroundRegions
}

const MUTED_COLOR = 'var(--_m)'

/**
 * Empty or absent colors add no declaration, so the defaults of the caller stay in force. The
 * result is split into attributes for shapes, lines and texts.
 */
export function c4ColorStyle(fill = '', stroke = '', textColor = ''): SplitStyle {
  const declarations: string[] = []
  if (fill) declarations.push(`fill:${fill}`)
  if (stroke) declarations.push(`stroke:${stroke}`)
  if (textColor) declarations.push(`color:${textColor}`)
  return splitStyle(declarations)
}

function wrapC4Link(
  content: string,
  link: string | undefined,
  id: string,
  { links, options }: C4RenderContext,
): string {
  // Entity markers are turned back first, so that the address is checked in its real form. Without
  // a link the content stays as it is.
  return link ? wrapLink(content, sanitizeUrl(restoreEntityMarkers(link)), id, links, options) : content
}

/** The line and the label of a relation share this id. */
export const escapedRelationId = ({ from, to }: C4Rel) => decodeAndEscape(`${from}-${to}`)

/**
 * `casing` is a wider copy in the background color, to be drawn below the relation. It keeps the line visible on a
 * boundary with a fill, and on elements that the relation crosses.
 */
export function renderC4Relation(
  { rel, route, startArrow, endArrow, crossesBoxes }: RoutedC4Relation,
  id: string,
  filled: readonly FilledRegion[],
): { edge: string; casing: string } {
  const { sx, sy, sdx, sdy, ex, ey, edx, edy } = route
  // Written once and used for the edge, the casing and the search for a region, since each call of
  // `route.d()` builds the text anew.
  const d = route.d()
  const color = c4ColorStyle('', rel.lineColor)
  const style = color.link ?? color
  // Called with the ink for the edge, and with the page color as fill and stroke for the casing,
  // whose arrows must be larger than the visible ones.
  const arrows = (fill: string, stroke?: string) =>
    (startArrow ? writeMarker('arrow_point', sx, sy, sdx, sdy, fill, stroke) : '') +
    (endArrow ? writeMarker('arrow_point', ex, ey, edx, edy, fill, stroke) : '')
  const ink = edgeInk(findEnclosingRegion(d, [sx, sy, ex, ey], filled, style.line), style.line)
  const attrs = (ink ? ` stroke="${ink}"` : '') + style.line
  // Arrows are filled, so they need the line's color as a fill: first the ink, then the relation's
  // own color, then the default that the edge layer also uses for its stroke.
  const fill = ink || (style.stroke && escapeXml(style.stroke)) || 'var(--_l)'
  // An ink that is exactly an empty text asks for a casing, and so does crossing an element. A
  // non-empty ink on a relation that crosses nothing gets none.
  return {
    edge: `<g class="kiva-edge" data-id="${id}"${attrs}><path d="${d}"/>${arrows(fill)}</g>`,
    casing:
      ink === '' || crossesBoxes
        ? writeEdgeStroke(d, arrows(PAGE_BACKGROUND_COLOR, PAGE_BACKGROUND_COLOR), style.line)
        : '',
  }
}

export function renderC4RelationLabel(
  { label, techn, x, y, w, h }: RelationLabel,
  rel: C4Rel,
  id: string,
  context: C4RenderContext,
): string {
  const { text } = c4ColorStyle('', '', rel.textColor)
  const technAttrs = ` class="kiva-c4-techn" fill="${MUTED_COLOR}"${text}`
  // Each text is shifted by half the height of the other, which centers the pair on `y`. With
  // heights 16 and 12 the label is centered at y - 6 and `techn` at y + 8, so they touch at y + 2
  // and span y - 14 to y + 14.
  const texts =
    writeLabelText(label, x, y - techn.height / 2, text) +
    writeLabelText(techn, x, y + label.height / 2, technAttrs)
  // The description is not drawn; it shows as a tooltip.
  const title = rel.descr ? `<title>${decodeAndEscape(rel.descr)}</title>` : ''
  // Covers the line behind the text, so it must come before the text. It stays outside the link.
  const plate = rectElement(x - w / 2, y - h / 2, w, h, ' rx="3" fill="var(--_bg)"')
  const content = wrapC4Link(texts, rel.link, `${rel.from}-${rel.to}`, context)
  return `<g class="kiva-edge-label" data-id="${id}">${title}${plate}${content}</g>`
}

/**
 * Renders a boundary and its title. If relations cross the title, it is returned separately, to be drawn on top of them.
 */
export function renderC4Boundary(
  { boundary, labels, x, y, w, h }: C4BoundaryBox,
  { x: titleX, isCrossed }: { x: number; isCrossed: boolean },
  context: C4RenderContext,
): { cluster: string; title: string } {
  const { alias, nodeType, bgColor, borderColor, fontColor, link } = boundary
  const { backgrounds } = context
  const middle = { x: x + w / 2, y: y + h / 2 }
  // The style is chosen before the boundary adds its own background. The other way round, it would
  // be compared with its own fill instead of what lies behind it.
  const style = groupStyleOnBackground(middle, c4ColorStyle(bgColor, borderColor, fontColor), backgrounds)
  addBackground(backgrounds, [x, y, x + w, y + h], style.shape)
  // Deployment nodes have a solid frame, other boundaries a dashed one.
  const dashes = nodeType ? '' : ' stroke-dasharray="6 4"'
  const frame = rectElement(
    x,
    y,
    w,
    h,
    ` fill="none" stroke="var(--_b)"${dashes}${withCornerRadius(style.shape)}`,
  )
  const mutedAttrs = ` font-size="${context.smallSize}"${inkFillAttr(style, MUTED_COLOR)}`
  // Matched to `labels` by index: title, type, description.
  const labelAttrs = [
    ` class="kiva-cluster-label" font-weight="var(--_hw)"${inkFillAttr(style)}`,
    ` class="kiva-c4-type"${mutedAttrs}`,
    ` class="kiva-c4-descr"${mutedAttrs}`,
  ]
  // Looked up after the boundary was added, so its own fill is taken into account. Without any
  // fill there, the page color is used.
  const halo = isCrossed
    ? textHaloAttrs(backgroundAt(middle.x, middle.y, backgrounds)?.fill ?? PAGE_BACKGROUND_COLOR)
    : ''
  let top = y + TITLE_TOP_MARGIN
  const texts = labels.map((label, index) => {
    // The halo must have the same weight and size as the text above it, or their letters would not
    // line up.
    const size = index === 0 ? ' font-weight="var(--_hw)"' : ` font-size="${context.smallSize}"`
    const haloSvg = halo && writeTextBlock(label, x + titleX, top, halo + size)
    const text = writeTextBlock(label, x + titleX, top, labelAttrs[index]! + style.text)
    // With heights 18 and 14, the second label starts 18 below the first and the third 32 below
    // it.
    top += label.height
    return haloSvg + text
  })
  const classes = `kiva-cluster kiva-c4-${nodeType ? 'node' : 'boundary'}`
  const content = wrapC4Link(texts.join(''), link, alias, context)
  const id = ` data-id="${decodeAndEscape(alias)}"`
  // The title is written in exactly one of the two, never in both.
  return {
    cluster: `<g class="${classes}"${id}>${frame}${isCrossed ? '' : content}</g>`,
    title: isCrossed ? `<g class="kiva-cluster-title"${id}>${content}</g>` : '',
  }
}

function styleOf({ shape, x, y, w, h }: C4ElementBox, { backgrounds }: C4RenderContext): SplitStyle {
  const style = c4ColorStyle(shape.bgColor, shape.borderColor, shape.fontColor)
  // Looks up what lies behind the element's center, so the boundaries around it must have been
  // rendered before.
  return styleOnBackground({ x: x + w / 2, y: y + h / 2 }, style, backgrounds)
}

/** Renders the labels of an element around its center. A halo keeps them readable where a relation crosses them. */
function renderElementLabels(
  box: C4ElementBox,
  style: SplitStyle,
  { smallSize, options: { icons } }: C4RenderContext,
  hasHalo = false,
): string {
  const { shape, labels } = box
  const [ink, mutedInk] = [inkFillAttr(style), inkFillAttr(style, MUTED_COLOR)]
  // In the order of `labels` and `elementLabelCenters`: type, name, technology, description. All
  // three lists are read with the same index.
  const labelAttrs = [
    ` class="kiva-c4-type" font-size="${smallSize - 1}"${mutedInk}`,
    ` class="kiva-label" font-weight="var(--_hw)"${ink}`,
    ` class="kiva-c4-techn" font-size="${smallSize}"${mutedInk}`,
    ` class="kiva-c4-descr" font-size="${smallSize}"${ink}`,
  ]
  // The halo takes the color of the element that the text stands on: its own fill, or else the
  // default for its kind.
  const haloColor = hasHalo ? (fillColorOf(style.shape)?.trim() ?? defaultFill(shape.kind)) : ''
  let texts = ''
  // The centers are relative to the middle of the element, so the caller must wrap the texts in a
  // group with `transformAttr`.
  elementLabelCenters(box).forEach(({ x, y }, index) => {
    const [label, attrs] = [labels[index]!, labelAttrs[index]! + style.text]
    texts += hasHalo
      ? writeTextWithHalo(label, x, y, attrs, haloColor, icons)
      : writeLabelText(label, x, y, attrs)
  })
  return texts
}

/**
 * True for "external_system_db", for example. It decides on the fill, the dashes and an extra
 * class.
 */
const isExternal = (kind: string) => kind.startsWith('external')
const defaultFill = (kind: string) => `var(--_${isExternal(kind) ? 'bg' : 's'})`
/**
 * Moves the origin to the middle of the box: x = 100, y = 20, w = 80 and h = 40 give
 * translate(140,40).
 */
const transformAttr = ({ x, y, w, h }: C4ElementBox) =>
  formatSvgNumbers`transform="translate(${x + w / 2},${y + h / 2})"`

/** Renders the labels of an element again if a relation is drawn on top of it. */
export const renderElementLabelsWithHalo = (box: C4ElementBox, context: C4RenderContext) =>
  `<g ${transformAttr(box)}>${renderElementLabels(box, styleOf(box, context), context, true)}</g>`

export function renderC4Element(box: C4ElementBox, context: C4RenderContext): string {
  const { shape, form, w, h } = box
  const { kind, alias, link } = shape
  const style = styleOf(box, context)
  const stroke = ` stroke="var(--_b)"${isExternal(kind) ? ' stroke-dasharray="4 3"' : ''}`
  const fill = ` fill="${defaultFill(kind)}"`
  // The element's own style follows the defaults in both texts. The second one has no default
  // fill, for parts of a shape that are just lines.
  const outline = drawShape(form, w, h, fill + stroke + style.shape, stroke + style.line)
  const classes = `kiva-node kiva-shape-${form} kiva-c4-${kind}${isExternal(kind) ? ' kiva-c4-external' : ''}`
  // The link takes in the outline as well as the labels, so the whole element can be clicked.
  const content = wrapC4Link(outline + renderElementLabels(box, style, context), link, alias, context)
  return `<g class="${classes}" data-id="${decodeAndEscape(alias)}" ${transformAttr(box)}>${content}</g>`
}
