// Writes one node of a mind map.
import type { IconResolver } from '../../contract/options.ts'
import { classListSuffix, decodeAndEscape } from '../../drawing/escape.ts'
import { path, rectOutline } from '../../shapes/outlines.ts'
import { drawShape } from '../../shapes/shapes.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import type { LabelBlock } from '../../text/label.ts'
import { lineCenterY, sliceLabelLine } from '../../text/layoutLabel.ts'
import { writeIconSvg, writeLabelText } from '../../text/writeLabel.ts'
import { ICON_GAP, iconSizeOf, type MindmapBox } from './measureMindmap.ts'

const LABEL = ' class="kiva-label"'

/** `color` is that of the branch. `compact` for a list, where texts without an outline begin at one edge. */
export function writeNode(
  box: MindmapBox,
  color: string,
  fontSize: number,
  compact: boolean,
  icons?: IconResolver,
): string {
  const { node, shape, label, dy, icon } = box
  const look = shape ?? (node.children.length > 0 ? 'branch' : 'text')
  const classes = `kiva-node kiva-shape-${look}${node.isRoot ? ' kiva-root' : ''}${classListSuffix(node.class ?? '')}`
  const place = path`translate(${box.x},${box.top + box.h / 2})`
  const iconSize = iconSizeOf(fontSize)
  const middle = icon ? (iconSize + (label.width > 0 ? ICON_GAP : 0)) / 2 : 0
  const left = -label.width / 2
  const picture = icon ? writeIconSvg(icon, left - middle, dy - iconSize / 2, iconSize, icons) : ''
  const text =
    compact && !shape
      ? writeLeftAlignedLabel(label, left + middle, dy, icons)
      : writeLabelText(label, middle, dy, LABEL, icons)
  return `<g class="${classes}" data-id="${decodeAndEscape(node.nodeId)}" transform="${place}">${outlineOf(box, color)}${picture}${text}</g>`
}

function outlineOf({ node, shape, w, h }: MindmapBox, color: string): string {
  if (node.isRoot)
    return drawShape(shape!, w, h, ' fill="var(--_s)" stroke="var(--_b)"', ' stroke="var(--_b)"')
  const line = ` stroke="${color}"`
  const body = ` fill="${color}" fill-opacity="0.22"${line}`
  if (shape) return drawShape(shape, w, h, body, line)
  return node.children.length > 0 ? rectOutline(w, h, body, ` rx="${formatNumber(h / 2)}"`) : ''
}

function writeLeftAlignedLabel(label: LabelBlock, left: number, cy: number, icons?: IconResolver): string {
  if (label.lines.length < 2) return writeLabelText(label, left + label.width / 2, cy, LABEL, icons)
  const top = cy - label.height / 2
  return label.widths
    .map((width, line) =>
      writeLabelText(
        sliceLabelLine(label, line),
        left + width / 2,
        top + lineCenterY(label, line),
        LABEL,
        icons,
      ),
    )
    .join('')
}
