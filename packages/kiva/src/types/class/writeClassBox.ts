// Writes the boxes of a class diagram: classes, notes, and the interfaces at lollipop ends.
import type { DiagramHyperlink, RenderOptions } from '../../contract/options.ts'
import { wrapLink } from '../../drawing/allowedUrls.ts'
import { classListSuffix, decodeAndEscape, escapeXml, withCornerRadius } from '../../drawing/escapeXml.ts'
import { foldedNote, formatSvgNumbers, rectElement } from '../../shapes/shapeSvgElements.ts'
import { contrastInk, inkFillAttr, innerLineStrokeAttrs } from '../../svg/shapeAndTextStyles.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import type { UmlClass } from './classDiagramModel.ts'
import {
  type ClassBoxMetrics,
  type ClassDiagramTextSettings,
  classMemberFontMetrics,
  type MeasuredSingleLineText,
  type MemberLine,
} from './measureClasses.ts'

/**
 * Other target names, including the empty default, result in no `target` attribute.
 */
const LINK_TARGETS = new Set(['_self', '_blank', '_parent', '_top'])
/**
 * Share of the font size by which a baseline lies below the middle of its line. At size 12, the
 * text moves down by 4.2 to look vertically centered.
 */
const BASELINE_SHIFT = 0.35

/**
 * Moves the group to the center of the box, so that the code for its content can use (0, 0) as the
 * center. Nodes without a class get just their label, with an outline if they are notes.
 */
export function writeBox(
  metrics: ClassBoxMetrics,
  fonts: ClassDiagramTextSettings,
  links: DiagramHyperlink[],
  options: RenderOptions,
): string {
  const { node, label, w, h, box } = metrics
  const groupAttrs = ` data-id="${decodeAndEscape(node.id)}" transform="${formatSvgNumbers`translate(${box.x},${box.y})`}"`
  if (node.classNode) return writeClassBox(metrics, node.classNode, groupAttrs, fonts, links, options)
  const attrs = ` class="kiva-label" font-size="${fonts.edgeFontSize}"`
  const text = writeLabelText(label, 0, 0, attrs, options.icons)
  const outline = node.shape === 'note' ? foldedNote(w, h, 'var(--_a)') : ''
  return `<g class="kiva-node kiva-${node.shape}"${groupAttrs}>${outline}${text}</g>`
}

function writeClassBox(
  metrics: ClassBoxMetrics,
  umlClass: UmlClass,
  groupAttrs: string,
  fonts: ClassDiagramTextSettings,
  links: DiagramHyperlink[],
  options: RenderOptions,
): string {
  const { style, label, w, h, titleH, attributesH, fontSize, annotations } = metrics
  const [left, top] = [-w / 2, -h / 2]
  const ink = inkFillAttr(style)
  const boxAttrs = ` fill="var(--_s)" stroke="var(--_b)"${withCornerRadius(style.shape)}`
  let content = rectElement(left, top, w, h, boxAttrs)
  // A box that is no higher than its title section has no compartments to divide. Otherwise one
  // path draws both lines: with h = 120, titleH = 40 and attributesH = 50, they are at y = -20 and
  // y = 30, which leaves 30 for the methods.
  if (h > titleH) {
    const d = formatSvgNumbers`M${left},${top + titleH}H${w / 2}M${left},${top + titleH + attributesH}H${w / 2}`
    const stroke = style.stroke === undefined ? '' : ` style="stroke:${escapeXml(style.stroke)}"`
    content += `<path class="kiva-divider" d="${d}" fill="none"${innerLineStrokeAttrs(style)}${stroke}/>`
  }
  const annotationInk = contrastInk(style.shape) ?? 'var(--_m)'
  // Runs down the title section, starting 8 below the top edge. After the loop, it is the bottom
  // of the last annotation, or still the start value if there are none.
  let y = top + 8
  for (const annotation of annotations) {
    const attrs = ` class="kiva-annotation" font-size="${fonts.cardinalityFontSize}" fill="${annotationInk}"`
    content += writeSmallText(annotation, 0, y + annotation.height / 2, attrs, fonts, options)
    y += annotation.height
  }
  const size = fontSize === fonts.fontSize ? '' : ` font-size="${formatNumber(fontSize)}"`
  const nameAttrs = ` class="kiva-label"${size} font-weight="var(--_hw)"${ink}${style.text}`
  // Centers the name in the space that the annotations leave, with 8 free at the bottom. With top
  // = -30, titleH = 60 and one annotation 14 high, the space runs from -8 to 22, so the center is
  // at 7.
  content += writeLabelText(label, 0, (y + top + titleH - 8) / 2, nameAttrs, options.icons)
  content += writeMembers(metrics, ink)

  const tooltip = umlClass.tooltip ? `<title>${decodeAndEscape(umlClass.tooltip)}</title>` : ''
  const { link, linkTarget = '' } = umlClass
  const target = LINK_TARGETS.has(linkTarget) ? ` target="${linkTarget}"` : ''
  // The tooltip's `<title>` must be the first child of the element that it describes, so it goes
  // in front of the content, and inside the link if there is one.
  const linked = link
    ? wrapLink(tooltip + content, link, umlClass.id, links, options, target)
    : tooltip + content
  // Drops a leading `default` class, so that "default hot" leaves "hot".
  const classes = classListSuffix(umlClass.cssClasses.replace(/^default\s?/, ''))
  return `<g class="kiva-node kiva-class${classes}"${groupAttrs}>${linked}</g>`
}

/** Writes an annotation or cardinality, centered on (x, y). */
export function writeSmallText(
  { text, math }: MeasuredSingleLineText,
  x: number,
  y: number,
  attrs: string,
  { cardinalityFontSize }: ClassDiagramTextSettings,
  { icons }: RenderOptions,
): string {
  // `writeLabelText` takes the center of the label, so math needs no baseline shift. Plain text is
  // positioned by its baseline.
  if (math) return writeLabelText(math, x, y, attrs, icons)
  const positionAttrs = formatSvgNumbers` x="${x}" y="${y + BASELINE_SHIFT * cardinalityFontSize}"`
  return `<text${attrs}${positionAttrs} text-anchor="middle">${escapeXml(text)}</text>`
}

/**
 * Returns nothing for a class without members, which avoids an empty group. Otherwise the
 * attributes start right below the title section and the methods `attributesH` further down, at
 * the same heights as the dividers.
 */
function writeMembers(metrics: ClassBoxMetrics, ink: string): string {
  const { attributes, methods, w, h, titleH, attributesH, fontSize, hasMonospaceMembers, style } = metrics
  if (attributes.length + methods.length === 0) return ''
  const { size, lineHeight } = classMemberFontMetrics(style, fontSize)
  const writeLines = (lines: readonly MemberLine[], kind: string, top: number) =>
    lines
      .map(({ text, classifier }, index) => {
        // Adds 6 above the first line, then half a line to reach the middle, then the baseline
        // shift. With top = -20, size 12 and a line height of 18, the baselines are at -0.8, 17.2
        // and so on.
        const y = top + 6 + (index + 0.5) * lineHeight + BASELINE_SHIFT * size
        // Members are aligned to the left, 12 inside the edge of the box.
        const positionAttrs = formatSvgNumbers` x="${12 - w / 2}" y="${y}"`
        const { classSuffix, attrs } = memberAppearance(classifier, style.text)
        return `<text class="kiva-member kiva-${kind}${classSuffix}"${positionAttrs}${attrs}>${escapeXml(text)}</text>`
      })
      .join('')
  const top = titleH - h / 2
  const lines = writeLines(attributes, 'attribute', top) + writeLines(methods, 'method', top + attributesH)
  const family = hasMonospaceMembers ? ' font-family="var(--_fm)"' : ''
  return `<g class="kiva-members" font-size="${size}"${ink}${family}>${lines}</g>`
}

/** Underlines static members, and writes abstract members in italics. */
function memberAppearance(classifier: string, style: string): { classSuffix: string; attrs: string } {
  // `*` marks abstract members and `$` static ones. Other classifiers change nothing.
  if (classifier === '*') return { classSuffix: ' kiva-abstract', attrs: ` font-style="italic"${style}` }
  if (classifier !== '$') return { classSuffix: '', attrs: style }
  const underline = 'text-decoration:underline'
  // An element can't have two `style` attributes, so the underline goes into the existing one:
  // `slice` removes its closing quote, which is added again after the underline. `style` must
  // therefore be empty or end with that quote, and its last declaration must end with a semicolon.
  return {
    classSuffix: ' kiva-static',
    attrs: style ? `${style.slice(0, -1)}${underline}"` : ` style="${underline}"`,
  }
}
