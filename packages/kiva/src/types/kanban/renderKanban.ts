// Draws a kanban board. Its columns are next to each other, in several rows if they don't fit into one.
import type { DiagramConfig, DiagramHyperlink, RenderOptions, SvgDrawing } from '../../contract/options.ts'
import { classListSuffix, decodeAndEscape, withCornerRadius } from '../../drawing/escapeXml.ts'
import { contentWidthBudget } from '../../drawing/widths.ts'
import { formatSvgNumbers } from '../../shapes/shapeSvgElements.ts'
import { resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { renderDiagramTitle, writeSvgRoot } from '../../svg/root.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import { layoutBoldLabel } from '../../text/layoutLabel.ts'
import { writeIconSvg } from '../../text/writeLabel.ts'
import { writeAlignedLines } from './alignedLines.ts'
import type { KanbanModel } from './kanbanModel.ts'
import {
  CARD_GAP,
  COLUMN_GAP,
  COLUMN_HEADER_PADDING,
  ICON_TO_TEXT_GAP,
  type KanbanBoardLayout,
  type MeasuredKanbanColumn,
  measureBoard,
} from './measureBoard.ts'
import { writeCard } from './writeCard.ts'

/**
 * Only added if the title has a height, so a board without a title starts right at the padding.
 */
const TITLE_GAP = 16
/** Height of the empty area below the heading of a column without cards. */
const MIN_CARDS_HEIGHT = 8

/**
 * Measures the board, then places the rows, and writes the columns last, because the position of a
 * column depends on the heights of all rows above it. A board without columns has no rows and a
 * width of 0 before the title and padding are added.
 */
export function renderKanban(model: KanbanModel, config: DiagramConfig, options: RenderOptions): SvgDrawing {
  const settings = resolveDrawingSettings(options)
  const { measurer, fontSize, padding } = settings
  const board = measureBoard(model, config, options, settings)
  const { columns, columnWidth, columnsPerRow, headerHeight, sizes } = board
  const columnDistance = columnWidth + COLUMN_GAP

  const rows: { top: number; height: number }[] = []
  let bottom = 0
  for (let first = 0; first < columns.length; first += columnsPerRow) {
    const cardHeights = columns.slice(first, first + columnsPerRow).map(column => column.height)
    // All columns of a row get the height of the tallest one. The height of a column includes a
    // gap after its last card, which becomes its bottom margin: cards of 44 and 60 need 44 + 8 +
    // 60 + 8 = 120.
    const height =
      headerHeight + cardHeights.reduce((max, cardHeight) => Math.max(max, cardHeight), MIN_CARDS_HEIGHT)
    const top = rows.length > 0 ? bottom + COLUMN_GAP : 0
    rows.push({ top, height })
    bottom = top + height
  }

  const heading = layoutBoldLabel(model.title, measurer, fontSize, contentWidthBudget(options))
  const boardTop = padding + (heading.height > 0 ? heading.height + TITLE_GAP : 0)
  // Without columns, the subtraction would give -12, so the width is kept at 0 or more.
  const rowWidth = Math.max(Math.min(columns.length, columnsPerRow) * columnDistance - COLUMN_GAP, 0)
  const contentWidth = Math.max(rowWidth, heading.width)
  const width = Math.ceil(contentWidth + 2 * padding)
  const height = Math.ceil(boardTop + bottom + padding)
  // Centers the rows if the title is wider. A last row with fewer columns still starts at the same
  // left edge as the others.
  const left = padding + (contentWidth - rowWidth) / 2

  // Passed to each card, which adds its ticket link while it is written. The links are therefore
  // complete only after the columns have been created.
  const links: DiagramHyperlink[] = []
  const columnsSvg = columns.map((column, index) => {
    const row = rows[Math.floor(index / columnsPerRow)]!
    // With two columns per row, the column with index 3 is in row 1 at position 1.
    const transform = formatSvgNumbers`translate(${left + (index % columnsPerRow) * columnDistance},${boardTop + row.top})`
    // The height of the heading already includes a gap above and below the label, so the first
    // card starts right here.
    let y = headerHeight
    const cards = column.cards.map(card => {
      const top = y
      y += card.height + CARD_GAP
      return writeCard(card, top, columnWidth - 2 * CARD_GAP, sizes, config, links, options)
    })
    return writeColumn(column, transform, row.height, board, options, cards.join(''))
  })
  const content = renderDiagramTitle(heading, width / 2, padding + heading.height / 2) + columnsSvg.join('')
  return {
    svg: writeSvgRoot('kanban', width, height, fontSize, options, {}, content),
    width,
    height,
    links,
  }
}

/**
 * Writes the column as a group with its own origin, so the cards in it only need coordinates
 * relative to the column. `height` is that of the row, not of the column's own cards.
 */
function writeColumn(
  { section, icon, label, countWidth }: MeasuredKanbanColumn,
  transform: string,
  height: number,
  { columnWidth, sizes: { headerLineHeight, cardSize, icon: iconSize } }: KanbanBoardLayout,
  { icons }: RenderOptions,
  cards: string,
): string {
  const classes = `kiva-cluster kiva-column${classListSuffix(section.cssClasses ?? '')}`
  const backgroundAttrs = withCornerRadius(
    ` width="${columnWidth}" height="${formatNumber(height)}" fill="var(--_s)"`,
  )
  const end = columnWidth - COLUMN_HEADER_PADDING
  // The center of the first heading line. The count and the icon stay there even if the label has
  // several lines.
  const centerY = CARD_GAP + headerLineHeight / 2
  const headingAttrs = ' class="kiva-cluster-label" font-weight="var(--_hw)"'
  const countAttrs = `class="kiva-count" x="${end}" y="${formatNumber(centerY + 0.35 * cardSize)}" text-anchor="end" font-size="${cardSize}" fill="var(--_m)"`
  // The heading is filled from the right: the count, a gap, then the icon. `measureBoard`
  // subtracts the same widths from the space for the label, so changes have to be made in both
  // places.
  const iconLeft = end - countWidth - ICON_TO_TEXT_GAP - iconSize
  return (
    `<g class="${classes}" data-id="${decodeAndEscape(section.id)}" transform="${transform}"><rect${backgroundAttrs}/>` +
    writeAlignedLines(label, COLUMN_HEADER_PADDING, CARD_GAP, headingAttrs, icons) +
    `<text ${countAttrs}>${section.items.length}</text>` +
    (icon ? writeIconSvg(icon, iconLeft, centerY - iconSize / 2, iconSize, icons) : '') +
    `${cards}</g>`
  )
}
