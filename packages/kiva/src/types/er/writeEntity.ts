// Writes an entity: its name, and the table of its attributes.
import type { DiagramHyperlink, RenderOptions } from '../../contract/options.ts'
import { wrapInternalLink } from '../../drawing/allowedUrls.ts'
import { classListSuffix, decodeAndEscape, escapeXml, withCornerRadius } from '../../drawing/escapeXml.ts'
import { formatSvgNumbers, rectElement } from '../../shapes/shapeSvgElements.ts'
import {
  fillContrastingWithText,
  hasFillDeclaration,
  inkFillAttr,
  innerLineStrokeAttrs,
  isFillTransparent,
} from '../../svg/shapeAndTextStyles.ts'
import { writeLabelText, writeTextBlock } from '../../text/writeLabel.ts'
import { ATTRIBUTE_ROW_PADDING, attributeRowLineHeight, type MeasuredErNode } from './measureEntities.ts'

/**
 * The position in this list is the column index. It must stay in step with the cells of a row, the
 * offsets in `columns`, and `columnAttrs` in writeAttributes.
 */
const COLUMN_CLASSES = ['type', 'name', 'keys', 'comment']

/**
 * Drops a leading `default` and the space after it, so `default internal-link` contributes only
 * `internal-link`.
 */
export const entityCssClasses = ({ node: { cssClasses } }: MeasuredErNode) =>
  cssClasses === 'default' ? '' : classListSuffix(cssClasses.replace(/^default\s?/, ''))

export function writeEntitySvg(
  entity: MeasuredErNode,
  links: DiagramHyperlink[],
  options: RenderOptions,
): string {
  const { node, style, label, w, h, box, headHeight, rows } = entity
  const suffix = entityCssClasses(entity)
  const ink = inkFillAttr(style)
  // All y values are relative to the entity's center. With h = 120 and headHeight = 40, the header
  // runs from -60 to -20, so the name is centered at -40. Without a header height, it is centered
  // in the whole box.
  const middle = headHeight > 0 ? (headHeight - h) / 2 : 0
  const name = writeLabelText(label, 0, middle, ` class="kiva-label"${ink}${style.text}`, options.icons)
  // The pattern needs a space before the class and a space or the end after it, so
  // `internal-link-2` doesn't match.
  const isInternal = suffix !== '' && / internal-link(?: |$)/.test(suffix)
  const header = isInternal
    ? wrapInternalLink(name, node.alias || node.label, node.label, links, options)
    : name

  const [left, top] = [-w / 2, -h / 2]
  const frame = formatSvgNumbers`<rect x="${left}" y="${top}" width="${w}" height="${h}"`
  const body = `${frame} fill="var(--_s)" stroke="var(--_b)"${withCornerRadius(style.shape)}/>`
  let content = body + header
  if (rows.length > 0) {
    const stroke =
      style.stroke === undefined ? innerLineStrokeAttrs(style) : ` stroke="${escapeXml(style.stroke)}"`
    const divider = formatSvgNumbers`M${left},${top + headHeight}H${-left}`
    // The stripes cover the inner half of the body's border, so the frame is drawn again above
    // them, without a fill.
    const outline = `${frame} fill="none" stroke="var(--_b)"${withCornerRadius(style.line)}/>`
    content =
      body +
      writeStripes(entity) +
      `<path class="kiva-er-divider" d="${divider}"${stroke}/>` +
      outline +
      header +
      writeAttributes(entity, ink, options)
  }
  const attrs = `class="kiva-node kiva-entity${suffix}" data-id="${decodeAndEscape(node.label)}"`
  return `<g ${attrs} transform="${formatSvgNumbers`translate(${box.x},${box.y})`}">${content}</g>`
}

function writeStripes({ style, w, h, headHeight, rows }: MeasuredErNode): string {
  if (isFillTransparent(style.shape)) return ''
  let stripes = ''
  let y = headHeight - h / 2
  rows.forEach(({ height }, index) => {
    // Rows 0, 2, 4 and so on get a stripe. `y` also advances past the rows between them.
    if (index % 2 === 0) {
      const isLast = index === rows.length - 1
      stripes += rectElement(-w / 2, y, w, height, isLast ? ' style="rx:var(--_r)"' : '')
      // Cover the upper rounded corners of the last stripe. Only its bottom is at the end of the table.
      if (isLast) stripes += rectElement(-w / 2, y, w, height / 2, '')
    }
    y += height
  })
  // The opacity belongs to the group, so the two overlapping rectangles of the last stripe don't
  // add up to a darker area.
  const opacity = hasFillDeclaration(style.shape) ? ' opacity="0.6"' : ''
  const fill = fillContrastingWithText(style.shape, style.text) ?? 'var(--_bg)'
  return `<g class="kiva-er-stripes" fill="${fill}"${opacity}>${stripes}</g>`
}

function writeAttributes(entity: MeasuredErNode, ink: string, { icons }: RenderOptions): string {
  const { style, w, h, headHeight, rows, columns, rowSize, keySize } = entity
  // An ink from the entity's style replaces the muted color. If there is none, `ink` is empty and
  // only the name column is left without a fill attribute.
  const muted = ink || ' fill="var(--_m)"'
  const columnAttrs = [muted, ink, ` font-size="${keySize}"${muted}`, muted]
  const attrs = columnAttrs.map(
    (textAttrs, column) => ` class="kiva-er-${COLUMN_CLASSES[column]}"${textAttrs}${style.text}`,
  )
  let content = ''
  let top = headHeight - h / 2
  for (const { cells, height } of rows) {
    // The first lines of all cells in a row have the same baseline, even if their font sizes differ.
    const baseline = top + (ATTRIBUTE_ROW_PADDING + attributeRowLineHeight(rowSize)) / 2 + 0.35 * rowSize
    for (let column = 0; column < cells.length; column++) {
      const cell = cells[column]!
      // The index still counts an empty cell, so the cells after it keep their columns.
      if (cell.lines.length === 0) continue
      // Goes back from the shared baseline to the top of this cell's first line. With a baseline
      // of 30, a font size of 10 and a line height of 14, the top is 30 - 3.5 - 7 = 19.5.
      const cellTop = baseline - 0.35 * cell.size - (cell.heights?.[0] ?? cell.lineHeight) / 2
      content += writeTextBlock(cell, columns[column]! - w / 2, cellTop, attrs[column]!, icons)
    }
    top += height
  }
  return `<g class="kiva-er-attributes" font-size="${rowSize}">${content}</g>`
}
