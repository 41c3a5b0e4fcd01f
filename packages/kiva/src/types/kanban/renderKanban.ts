// Draws a board: its columns side by side, in several rows where they don't fit into one.
import type { DiagramConfig, DiagramLink, Drawing, RenderOptions } from '../../contract/options.ts'
import { classListSuffix, decodeAndEscape, withCornerRadius } from '../../drawing/escape.ts'
import { contentWidthBudget } from '../../drawing/widths.ts'
import { path } from '../../shapes/outlines.ts'
import { drawingBasics } from '../../svg/basics.ts'
import { writeSvgRoot, writeTitle } from '../../svg/root.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import { layoutBoldLabel } from '../../text/layoutLabel.ts'
import { writeIconSvg } from '../../text/writeLabel.ts'
import { writeAlignedLines } from './alignedLines.ts'
import {
  type Board,
  CARD_GAP,
  COLUMN_GAP,
  type Column,
  HEADER_LEFT,
  ICON_GAP,
  measureBoard,
} from './measureBoard.ts'
import type { KanbanModel } from './model.ts'
import { writeCard } from './writeCard.ts'

const TITLE_GAP = 16
/** An empty column still shows that cards go there. */
const LEAST_STACK = 8

export function renderKanban(model: KanbanModel, config: DiagramConfig, options: RenderOptions): Drawing {
  const basics = drawingBasics(options)
  const { measurer, fontSize, padding } = basics
  const board = measureBoard(model, config, options, basics)
  const { columns, columnWidth, perRow, band, sizes } = board
  const step = columnWidth + COLUMN_GAP

  const rows: { top: number; height: number }[] = []
  let bottom = 0
  for (let first = 0; first < columns.length; first += perRow) {
    const stacks = columns.slice(first, first + perRow).map(column => column.height)
    const height = band + stacks.reduce((most, stack) => Math.max(most, stack), LEAST_STACK)
    const top = rows.length > 0 ? bottom + COLUMN_GAP : 0
    rows.push({ top, height })
    bottom = top + height
  }

  const heading = layoutBoldLabel(model.title, measurer, fontSize, contentWidthBudget(options))
  const start = padding + (heading.height > 0 ? heading.height + TITLE_GAP : 0)
  const rowWidth = Math.max(Math.min(columns.length, perRow) * step - COLUMN_GAP, 0)
  const contentWidth = Math.max(rowWidth, heading.width)
  const width = Math.ceil(contentWidth + 2 * padding)
  const height = Math.ceil(start + bottom + padding)
  const left = padding + (contentWidth - rowWidth) / 2

  const links: DiagramLink[] = []
  const written = columns.map((column, index) => {
    const row = rows[Math.floor(index / perRow)]!
    const place = path`translate(${left + (index % perRow) * step},${start + row.top})`
    let y = band
    const cards = column.cards.map(card => {
      const top = y
      y += card.height + CARD_GAP
      return writeCard(card, top, columnWidth - 2 * CARD_GAP, sizes, config, links, options)
    })
    return writeColumn(column, place, row.height, board, options, cards.join(''))
  })
  const content = writeTitle(heading, width / 2, padding + heading.height / 2) + written.join('')
  return {
    svg: writeSvgRoot('kanban', width, height, fontSize, options, {}, content),
    width,
    height,
    links,
  }
}

function writeColumn(
  { section, icon, label, countWidth }: Column,
  place: string,
  height: number,
  { columnWidth, sizes: { headerLine, cardSize, icon: iconSize } }: Board,
  { icons }: RenderOptions,
  cards: string,
): string {
  const classes = `kiva-cluster kiva-column${classListSuffix(section.cssClasses ?? '')}`
  const ground = withCornerRadius(` width="${columnWidth}" height="${formatNumber(height)}" fill="var(--_s)"`)
  const end = columnWidth - HEADER_LEFT
  const middle = CARD_GAP + headerLine / 2
  const header = ' class="kiva-cluster-label" font-weight="var(--_hw)"'
  const count = `class="kiva-count" x="${end}" y="${formatNumber(middle + 0.35 * cardSize)}" text-anchor="end" font-size="${cardSize}" fill="var(--_m)"`
  const iconLeft = end - countWidth - ICON_GAP - iconSize
  return (
    `<g class="${classes}" data-id="${decodeAndEscape(section.id)}" transform="${place}"><rect${ground}/>` +
    writeAlignedLines(label, HEADER_LEFT, CARD_GAP, header, icons) +
    `<text ${count}>${section.items.length}</text>` +
    (icon ? writeIconSvg(icon, iconLeft, middle - iconSize / 2, iconSize, icons) : '') +
    `${cards}</g>`
  )
}
