// Writes the box of a requirement or element: its type, its name, and a table with its fields.
import type { IconResolver } from '../../contract/options.ts'
import { classListSuffix, decodeAndEscape, withCornerRadius } from '../../drawing/escapeXml.ts'
import { formatSvgNumbers, rectOutline } from '../../shapes/shapeSvgElements.ts'
import { inkFillAttr, innerLineStrokeAttrs } from '../../svg/shapeAndTextStyles.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import { writeLabelText, writeTextBlock } from '../../text/writeLabel.ts'
import type { RequirementBox } from './measureRequirements.ts'

/**
 * Only moves the two lines of text. The divider sits at `headHeight`, which comes with the
 * measured box, so a change here doesn't move it.
 */
const TOP_PADDING = 10
const LEFT_PADDING = 14
const COLUMN_GAP = 12

export function writeRequirementSvg(requirementBox: RequirementBox, icons: IconResolver | undefined): string {
  const { node, style, kind, name, rows, headHeight, w, h, box } = requirementBox
  // All coordinates are relative to the `translate` of the group, with x = 0 in the middle of the
  // box. The top edge is therefore negative.
  const top = -h / 2
  const ink = inkFillAttr(style)
  // The style's own ink, if there is one, replaces the muted color too, so type, name, keys and
  // values then share one color.
  const mutedFill = ink || ' fill="var(--_m)"'
  const fontSizeAttr = ({ size }: { size: number }) => ` font-size="${formatNumber(size)}"`
  const kindAttrs = ` class="kiva-stereotype"${fontSizeAttr(kind)}${mutedFill}${style.text}`
  const nameAttrs = ` class="kiva-label"${fontSizeAttr(name)} font-weight="var(--_hw)"${ink}${style.text}`
  let content =
    rectOutline(w, h, ` fill="var(--_s)" stroke="var(--_b)"${withCornerRadius(style.shape)}`) +
    writeLabelText(kind, 0, top + TOP_PADDING + kind.height / 2, kindAttrs, icons) +
    writeLabelText(name, 0, top + TOP_PADDING + kind.height + name.height / 2, nameAttrs, icons)

  // A box without rows gets neither divider nor table. The first row also supplies the font size
  // for the whole table, which is set once on the group.
  const [firstRow] = rows
  if (firstRow) {
    const d = formatSvgNumbers`M${-w / 2},${top + headHeight}H${w / 2}`
    let y = top + headHeight + TOP_PADDING
    const keyX = LEFT_PADDING - w / 2
    const fields = rows.map(({ key, value, height }) => {
      const keyText = writeTextBlock(key, keyX, y, ` class="kiva-field"${mutedFill}${style.text}`, icons)
      // `keyWidth` is the same for all rows, so the values line up. With w = 200 and keyWidth =
      // 60, keys start at -86 and values at -86 + 60 + 12 = -14.
      const valueX = keyX + requirementBox.keyWidth + COLUMN_GAP
      const valueText = writeTextBlock(value, valueX, y, ` class="kiva-value"${ink}${style.text}`, icons)
      // The callback changes `y`, so the rows have to be visited in order. A row of height 16 puts
      // the next one 18 lower.
      y += height + 2
      return keyText + valueText
    })
    content +=
      `<path class="kiva-divider" d="${d}"${innerLineStrokeAttrs(style)}${style.line}/>` +
      `<g class="kiva-fields"${fontSizeAttr(firstRow.key)}>${fields.join('')}</g>`
  }
  // Cuts by length without looking at the text, so `cssClasses` has to begin with "default " for
  // the other names to stay whole.
  const userClasses = classListSuffix(node.cssClasses.slice('default '.length))
  const classes = `kiva-node kiva-${node.requirement ? 'requirement' : 'element'}${userClasses}`
  const transform = formatSvgNumbers`translate(${box.x},${box.y})`
  return `<g class="${classes}" data-id="${decodeAndEscape(node.id)}" transform="${transform}">${content}</g>`
}
