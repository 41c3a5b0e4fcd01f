// Writes a row of a tree view as SVG.
import type { RenderOptions } from '../../contract/options.ts'
import { classListSuffix, decodeAndEscape, escapeXml } from '../../drawing/escapeXml.ts'
import { formatSvgNumbers, rectElement } from '../../shapes/shapeSvgElements.ts'
import { writeIconSvg, writeTextBlock } from '../../text/writeLabel.ts'
import type { TreeViewLayout, TreeViewRow } from './layoutTreeView.ts'
import { withBuiltInIconFallback } from './treeViewIcon.ts'

/** How far the background of a highlighted row extends beyond the tree. */
export const TREE_ROW_HIGHLIGHT_MARGIN = 4

/**
 * `treePosition` contains the position of the tree in the drawing (`left` and `top`), and the `width` of the complete
 * drawing.
 */
export function writeTreeRow(
  row: TreeViewRow,
  { spacing, descriptionX }: TreeViewLayout,
  treePosition: { left: number; top: number; width: number },
  fontSize: number,
  { icons, monospace }: RenderOptions,
): string {
  // `wrapped` decides which texts are used: if it is set, `name` and `description` are ignored in
  // favor of its blocks.
  const { node, icon, name, description, wrapped } = row
  const isDirectory = node.nodeType === 'directory'
  const top = treePosition.top + row.top
  const middle = treePosition.top + row.middle
  const left = treePosition.left + row.x
  const labelX = treePosition.left + row.labelX

  // Folders take their weight from a CSS variable. The monospace font applies to files and folders
  // alike, once the option includes "files".
  const font =
    (isDirectory ? ' font-weight="var(--_hw)"' : '') +
    (monospace?.includes('files') ? ' font-family="var(--_fm)"' : '')
  const labelAttrs = ` class="kiva-label"${font}`
  const descriptionAttrs = ' class="kiva-tree-description" font-style="italic" fill="var(--_m)"'
  // Returns the empty text itself when there is nothing to write, so a row without a description
  // gets no second element. Escaping happens here, so callers pass plain text.
  const writeLine = (text: string, x: number, attrs: string) =>
    text &&
    `<text${attrs} ${formatSvgNumbers`x="${x}" y="${middle + 0.35 * fontSize}"`} xml:space="preserve">${escapeXml(text)}</text>`
  const texts = wrapped
    ? writeTextBlock(wrapped.label, labelX, top + spacing.paddingY, labelAttrs) +
      writeTextBlock(
        wrapped.description,
        labelX,
        top + spacing.paddingY + wrapped.label.height,
        descriptionAttrs,
      )
    : writeLine(name, labelX, labelAttrs) +
      writeLine(description, treePosition.left + descriptionX, descriptionAttrs)

  const highlightLeft = left - TREE_ROW_HIGHLIGHT_MARGIN
  // The background runs from the row's own indentation to a common right edge. For a drawing 200
  // wide with the tree at 12, a row indented by 20 starts at 28 and gets 200 - 12 + 4 - 28 = 164,
  // which ends at 192, 8 before the edge.
  const highlightWidth = treePosition.width - treePosition.left + TREE_ROW_HIGHLIGHT_MARGIN - highlightLeft
  const highlightAttrs = ' fill="var(--_c)" fill-opacity="0.14" style="rx:var(--_r)"'
  // One pixel is left free above and below, so neighboring highlighted rows remain separate.
  const highlight = row.isHighlighted
    ? rectElement(
        highlightLeft,
        top + 1,
        highlightWidth,
        row.height - 2,
        ` class="kiva-tree-highlight"${highlightAttrs}`,
      )
    : ''
  // The icon is as large as the font and centered on the row's middle. The fallback needs the node
  // to choose between the folder and the file shape.
  const iconSvg = icon
    ? writeIconSvg(icon, left, middle - fontSize / 2, fontSize, withBuiltInIconFallback(icons, node))
    : ''
  const classes = `kiva-node kiva-tree-${isDirectory ? 'dir' : 'file'}${classListSuffix(node.cssClass ?? '')}`
  return `<g class="${classes}" data-id="${decodeAndEscape(node.name)}">${highlight}${iconSvg}${texts}</g>`
}
