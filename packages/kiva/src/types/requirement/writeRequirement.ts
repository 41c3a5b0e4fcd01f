// Writes the box of a requirement or an element: what it is, its name, and its fields as a table.
import type { IconResolver } from '../../contract/options.ts'
import { classListSuffix, decodeAndEscape, withCornerRadius } from '../../drawing/escape.ts'
import { path, rectOutline } from '../../shapes/outlines.ts'
import { inkFillAttr, innerStroke } from '../../svg/style.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import { writeLabelText, writeTextBlock } from '../../text/writeLabel.ts'
import type { RequirementBox } from './measureRequirements.ts'

const TOP = 10
const LEFT = 14
const GAP = 12

export function writeRequirement(each: RequirementBox, icons: IconResolver | undefined): string {
  const { node, style, kind, name, rows, headHeight, w, h, box } = each
  const top = -h / 2
  const ink = inkFillAttr(style)
  const muted = ink || ' fill="var(--_m)"'
  const sizeOf = ({ size }: { size: number }) => ` font-size="${formatNumber(size)}"`
  const kindAttrs = ` class="kiva-stereotype"${sizeOf(kind)}${muted}${style.text}`
  const nameAttrs = ` class="kiva-label"${sizeOf(name)} font-weight="var(--_hw)"${ink}${style.text}`
  let content =
    rectOutline(w, h, ` fill="var(--_s)" stroke="var(--_b)"${withCornerRadius(style.shape)}`) +
    writeLabelText(kind, 0, top + TOP + kind.height / 2, kindAttrs, icons) +
    writeLabelText(name, 0, top + TOP + kind.height + name.height / 2, nameAttrs, icons)

  const [first] = rows
  if (first) {
    const d = path`M${-w / 2},${top + headHeight}H${w / 2}`
    let y = top + headHeight + TOP
    const keyX = LEFT - w / 2
    const fields = rows.map(({ key, value, height }) => {
      const keyText = writeTextBlock(key, keyX, y, ` class="kiva-field"${muted}${style.text}`, icons)
      const valueX = keyX + each.keyWidth + GAP
      const valueText = writeTextBlock(value, valueX, y, ` class="kiva-value"${ink}${style.text}`, icons)
      y += height + 2
      return keyText + valueText
    })
    content +=
      `<path class="kiva-divider" d="${d}"${innerStroke(style)}${style.line}/>` +
      `<g class="kiva-fields"${sizeOf(first.key)}>${fields.join('')}</g>`
  }
  const userClasses = classListSuffix(node.cssClasses.slice('default '.length))
  const classes = `kiva-node kiva-${node.requirement ? 'requirement' : 'element'}${userClasses}`
  const place = path`translate(${box.x},${box.y})`
  return `<g class="${classes}" data-id="${decodeAndEscape(node.id)}" transform="${place}">${content}</g>`
}
