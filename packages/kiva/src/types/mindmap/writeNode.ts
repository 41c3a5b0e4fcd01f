// Writes a node of a mind map.
import type { IconResolver } from '../../contract/options.ts'
import { classListSuffix, decodeAndEscape } from '../../drawing/escapeXml.ts'
import { formatSvgNumbers, rectOutline } from '../../shapes/shapeSvgElements.ts'
import { drawShape } from '../../shapes/shapes.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import { lineCenterY, sliceLabelLine } from '../../text/layoutLabel.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import { writeIconSvg, writeLabelText } from '../../text/writeLabel.ts'
import { ICON_TO_TEXT_GAP, iconSizeForFontSize, type MindmapBox } from './measureMindmap.ts'

/**
 * The leading space lets this go straight after a tag name when the label is written.
 */
const LABEL_ATTRS = ' class="kiva-label"'

/** `color` is the color of the branch. In a list, texts without an outline are left-aligned. */
export function writeNode(
  box: MindmapBox,
  color: string,
  fontSize: number,
  isList: boolean,
  icons?: IconResolver,
): string {
  const { node, shape, label, dy, icon } = box
  // Three cases: a given shape wins, else a node with children is a 'branch' and a leaf is 'text'.
  // `writeOutline` tells the same cases apart, so change both together.
  const shapeName = shape ?? (node.children.length > 0 ? 'branch' : 'text')
  const classes = `kiva-node kiva-shape-${shapeName}${node.isRoot ? ' kiva-root' : ''}${classListSuffix(node.class ?? '')}`
  const translation = formatSvgNumbers`translate(${box.x},${box.top + box.h / 2})`
  const iconSize = iconSizeForFontSize(fontSize)
  // Centers icon, gap and label as one group around x = 0. With an icon of 20, a gap of 4 and a
  // label of 40, `labelX` is 12: the icon spans -32 to -12 and the label -8 to 32. Without a label
  // there is no gap, and the icon alone is centered.
  const labelX = icon ? (iconSize + (label.width > 0 ? ICON_TO_TEXT_GAP : 0)) / 2 : 0
  const left = -label.width / 2
  const iconSvg = icon ? writeIconSvg(icon, left - labelX, dy - iconSize / 2, iconSize, icons) : ''
  const text =
    isList && !shape
      ? writeLeftAlignedLabel(label, left + labelX, dy, icons)
      : writeLabelText(label, labelX, dy, LABEL_ATTRS, icons)
  return `<g class="${classes}" data-id="${decodeAndEscape(node.nodeId)}" transform="${translation}">${writeOutline(box, color)}${iconSvg}${text}</g>`
}

function writeOutline({ node, shape, w, h }: MindmapBox, color: string): string {
  // The root ignores the branch color and needs a `shape`, since `shape!` skips the check for a
  // missing one.
  if (node.isRoot)
    return drawShape(shape!, w, h, ' fill="var(--_s)" stroke="var(--_b)"', ' stroke="var(--_b)"')
  const strokeAttr = ` stroke="${color}"`
  const outlineAttrs = ` fill="${color}" fill-opacity="0.22"${strokeAttr}`
  if (shape) return drawShape(shape, w, h, outlineAttrs, strokeAttr)
  // A radius of half the height makes the ends round. A leaf without a shape gets no outline at
  // all.
  return node.children.length > 0 ? rectOutline(w, h, outlineAttrs, ` rx="${formatNumber(h / 2)}"`) : ''
}

function writeLeftAlignedLabel(label: LabelBlock, left: number, cy: number, icons?: IconResolver): string {
  if (label.lines.length < 2) return writeLabelText(label, left + label.width / 2, cy, LABEL_ATTRS, icons)
  const top = cy - label.height / 2
  return label.widths
    .map((width, line) =>
      writeLabelText(
        sliceLabelLine(label, line),
        left + width / 2,
        top + lineCenterY(label, line),
        LABEL_ATTRS,
        icons,
      ),
    )
    .join('')
}
