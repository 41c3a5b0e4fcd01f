// Writes one entry of a tree of files.
import type { RenderOptions } from '../../contract/options.ts'
import { classListSuffix, decodeAndEscape, escapeXml } from '../../drawing/escape.ts'
import { path, rectAt } from '../../shapes/outlines.ts'
import { writeIconSvg, writeTextBlock } from '../../text/writeLabel.ts'
import { withOwnIcons } from './icons.ts'
import type { TreeLayout, TreeRow } from './layoutRows.ts'

/** How far the ground of a marked row reaches beyond the tree. */
export const HIGHLIGHT_MARGIN = 4

/** `place` is that of the tree, and the width of the whole drawing. */
export function writeRow(
  row: TreeRow,
  { spacing, descriptionX }: TreeLayout,
  place: { left: number; top: number; width: number },
  fontSize: number,
  { icons, monospace }: RenderOptions,
): string {
  const { node, icon, name, description, wrapped } = row
  const isDirectory = node.nodeType === 'directory'
  // Positions in the row are relative to the tree, so each is shifted by the place of the tree.
  const top = place.top + row.top
  const middle = place.top + row.middle
  const left = place.left + row.x
  const labelX = place.left + row.labelX

  const font =
    (isDirectory ? ' font-weight="var(--_hw)"' : '') +
    (monospace?.includes('files') ? ' font-family="var(--_fm)"' : '')
  const labelAttrs = ` class="kiva-label"${font}`
  const descriptionAttrs = ' class="kiva-tree-description" font-style="italic" fill="var(--_m)"'
  // An empty text yields an empty string instead of an empty element. The baseline lies 0.35 of
  // the font size below the middle, which centers the letters roughly: 4.9 for a size of 14.
  const line = (text: string, x: number, attrs: string) =>
    text &&
    `<text${attrs} ${path`x="${x}" y="${middle + 0.35 * fontSize}"`} xml:space="preserve">${escapeXml(text)}</text>`
  // A wrapped description starts directly below the label and at the same x. Otherwise, it stands
  // on the same line, at an x that all rows of the tree share.
  const texts = wrapped
    ? writeTextBlock(wrapped.label, labelX, top + spacing.paddingY, labelAttrs) +
      writeTextBlock(
        wrapped.description,
        labelX,
        top + spacing.paddingY + wrapped.label.height,
        descriptionAttrs,
      )
    : line(name, labelX, labelAttrs) + line(description, place.left + descriptionX, descriptionAttrs)

  const ground = left - HIGHLIGHT_MARGIN
  // `ground` cancels out at the right edge, so marked rows end at the same x whatever their
  // indentation. With a width of 120 and a left of 12, the edge is at 120 - 12 + 4 = 112.
  const groundWidth = place.width - place.left + HIGHLIGHT_MARGIN - ground
  const groundAttrs = ' fill="var(--_c)" fill-opacity="0.14" style="rx:var(--_r)"'
  const highlight = row.isHighlighted
    ? rectAt(ground, top + 1, groundWidth, row.height - 2, ` class="kiva-tree-highlight"${groundAttrs}`)
    : ''
  const picture = icon
    ? writeIconSvg(icon, left, middle - fontSize / 2, fontSize, withOwnIcons(icons, node))
    : ''
  const classes = `kiva-node kiva-tree-${isDirectory ? 'dir' : 'file'}${classListSuffix(node.cssClass ?? '')}`
  // The ground comes first, because later SVG elements are painted over earlier ones.
  return `<g class="${classes}" data-id="${decodeAndEscape(node.name)}">${highlight}${picture}${texts}</g>`
}
