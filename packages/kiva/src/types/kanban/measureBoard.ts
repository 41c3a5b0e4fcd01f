// How wide a board's columns are, and what fits on their cards.
import type { DiagramConfig, RenderOptions, TextMeasurer } from '../../contract/options.ts'
import { resolveIcon } from '../../drawing/current.ts'
import { BOLD } from '../../drawing/styleBits.ts'
import { clampToRange, configSection, configSize } from '../../reading/config.ts'
import type { Basics } from '../../svg/basics.ts'
import type { LabelBlock } from '../../text/label.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import { layoutWrappedLabelToWidth } from './alignedLines.ts'
import type { KanbanItem, KanbanModel, KanbanSection } from './model.ts'

/** Between columns, and between rows of columns. */
export const COLUMN_GAP = 12
/** Around cards. */
export const CARD_GAP = 8
export const CARD_PADDING = 10
export const HEADER_LEFT = 12
export const ICON_GAP = 6
const COLUMN_WIDTH = 200
const LEAST_COLUMN_WIDTH = 80
const COUNT_GAP = 12
const META_GAP = 4
/** Between a ticket and who has it, when they stand on one line. */
const BESIDE_GAP = 8
/** What a card's text can't use of its column. */
const CARD_ROOM = 2 * (CARD_GAP + CARD_PADDING)

export interface Card {
  item: KanbanItem
  icon?: string
  label: LabelBlock
  ticket: LabelBlock
  assigned: LabelBlock
  /** The height of ticket and name together. */
  meta: number
  height: number
}

export interface Column {
  section: KanbanSection
  icon?: string
  countWidth: number
  label: LabelBlock
  cards: Card[]
  /** Of all cards. */
  height: number
}

export interface BoardSizes {
  fontSize: number
  cardSize: number
  headerLine: number
  cardLine: number
  icon: number
}

export interface Board {
  sizes: BoardSizes
  columnWidth: number
  perRow: number
  /** The height of the columns' headings. */
  band: number
  columns: Column[]
}

const shownIcon = ({ icon }: KanbanItem) => (icon && resolveIcon(icon) ? icon : undefined)

export function measureBoard(
  { sections }: KanbanModel,
  config: DiagramConfig,
  { maxWidth = 0 }: RenderOptions,
  { measurer, fontSize, smallSize: cardSize, padding }: Basics,
): Board {
  const sizes = {
    fontSize,
    cardSize,
    headerLine: Math.round(1.5 * fontSize),
    cardLine: Math.round(1.5 * cardSize),
    icon: 1.25 * cardSize,
  }
  const widths = new Map<number, number>()
  const countWidthOf = ({ items: { length } }: KanbanSection) => {
    if (!widths.has(length)) widths.set(length, measurer.width(String(length), cardSize, 0))
    return widths.get(length)!
  }
  const iconRoomOf = (item: KanbanItem) => (shownIcon(item) ? sizes.icon + ICON_GAP : 0)

  const floor = Math.ceil(widestFormula(sections, sizes, measurer, countWidthOf, iconRoomOf))
  const set = configSize(configSection(config, 'kanban'), 'sectionWidth', COLUMN_WIDTH)
  const wanted = Math.max(clampToRange(set, LEAST_COLUMN_WIDTH, 2000), floor)
  const room = maxWidth > 0 ? maxWidth - 2 * padding : Infinity
  const { columnWidth, perRow } = fitColumns(sections.length, wanted, floor, room)

  const textWidth = columnWidth - CARD_ROOM
  const measureCard = (item: KanbanItem): Card => {
    const icon = shownIcon(item)
    const wrap = (text: string | undefined, markdown: boolean, width: number) =>
      layoutWrappedLabelToWidth(text, markdown, measurer, cardSize, width)
    const label = wrap(item.label, true, textWidth - iconRoomOf(item))
    const ticket = wrap(item.ticket, false, textWidth)
    const assigned = wrap(item.assigned, false, textWidth)
    const isBeside = ticket.width + assigned.width + BESIDE_GAP <= textWidth
    const meta = isBeside ? Math.max(ticket.height, assigned.height) : ticket.height + assigned.height
    const textHeight = Math.max(label.height, sizes.cardLine) + (meta > 0 ? META_GAP + meta : 0)
    return {
      item,
      ...(icon && { icon }),
      label,
      ticket,
      assigned,
      meta,
      height: 2 * CARD_PADDING + textHeight,
    }
  }
  const columns = sections.map((section): Column => {
    const icon = shownIcon(section)
    const countWidth = countWidthOf(section)
    const headerRoom = columnWidth - 2 * HEADER_LEFT - countWidth - COUNT_GAP - iconRoomOf(section)
    const cards = section.items.map(measureCard)
    return {
      section,
      ...(icon && { icon }),
      countWidth,
      label: layoutWrappedLabelToWidth(section.label, true, measurer, fontSize, headerRoom, BOLD),
      cards,
      height: cards.reduce((sum, card) => sum + card.height + CARD_GAP, 0),
    }
  })
  const highest = columns.reduce((most, { label }) => Math.max(most, label.height), sizes.headerLine)
  return { sizes, columnWidth, perRow, band: highest + 2 * CARD_GAP, columns }
}

/** Formulas can't be broken, so the columns grow with them. */
function widestFormula(
  sections: readonly KanbanSection[],
  { fontSize, cardSize }: BoardSizes,
  measurer: TextMeasurer,
  countWidthOf: (section: KanbanSection) => number,
  iconRoomOf: (item: KanbanItem) => number,
): number {
  let widest = 0
  const check = (text: string | undefined, size: number, room: number) => {
    if (!text?.includes('$$')) return
    for (const line of layoutLabel(text, true, measurer, size, Infinity).lines)
      for (const { math } of line) if (math) widest = Math.max(widest, math.width + room)
  }
  for (const section of sections) {
    const header = 2 * HEADER_LEFT + countWidthOf(section) + COUNT_GAP + iconRoomOf(section)
    check(section.label, fontSize, header)
    for (const item of section.items) {
      check(item.label, cardSize, CARD_ROOM + iconRoomOf(item))
      check(item.ticket, cardSize, CARD_ROOM)
      check(item.assigned, cardSize, CARD_ROOM)
    }
  }
  return widest
}

/** Columns that need several rows share the width, and grow to at most twice theirs. */
function fitColumns(
  count: number,
  wanted: number,
  floor: number,
  room: number,
): { columnWidth: number; perRow: number } {
  if (count * (wanted + COLUMN_GAP) - COLUMN_GAP <= room)
    return { columnWidth: wanted, perRow: Math.max(count, 1) }
  const perRow = Math.max(1, Math.floor((room + COLUMN_GAP) / (wanted + COLUMN_GAP)))
  const shared = Math.floor((room + COLUMN_GAP) / perRow) - COLUMN_GAP
  return { columnWidth: Math.max(Math.min(wanted, room), Math.min(shared, 2 * wanted), floor), perRow }
}
