// Calculates the widths of columns, and lays out the texts of their headings and cards.
import type { DiagramConfig, RenderOptions, TextMeasurer } from '../../contract/options.ts'
import { resolveIcon } from '../../drawing/renderContext.ts'
import { BOLD_BIT } from '../../drawing/styleBits.ts'
import { clampToRange, readConfigSection, readConfigSize } from '../../reading/config.ts'
import type { DrawingSettings } from '../../svg/drawingSettings.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import { layoutWrappedLabelToWidth } from './alignedLines.ts'
import type { KanbanColumnWithItems, KanbanItem, KanbanModel } from './kanbanModel.ts'

/** Distance between columns, and between rows of columns. */
export const COLUMN_GAP = 12
/** Distance between cards, and from the cards to the border of their column. */
export const CARD_GAP = 8
export const CARD_PADDING = 10
export const COLUMN_HEADER_PADDING = 12
export const ICON_TO_TEXT_GAP = 6
const COLUMN_WIDTH = 200
const MIN_COLUMN_WIDTH = 80
const COUNT_GAP = 12
const GAP_ABOVE_META = 4
/** Minimum distance between the ticket and the assigned person if they are on the same line. */
const TICKET_GAP = 8
/** How much narrower the text of a card is than its column. */
const CARD_TEXT_MARGINS = 2 * (CARD_GAP + CARD_PADDING)

export interface MeasuredKanbanCard {
  item: KanbanItem
  icon?: string
  label: LabelBlock
  ticket: LabelBlock
  assigned: LabelBlock
  /** Height of the area for the ticket and the assigned person. */
  metaHeight: number
  height: number
}

export interface MeasuredKanbanColumn {
  section: KanbanColumnWithItems
  icon?: string
  /** Width of the number of cards, which is next to the label. */
  countWidth: number
  label: LabelBlock
  cards: MeasuredKanbanCard[]
  /** Height of all cards, including the distances between them. */
  height: number
}

export interface KanbanFontAndIconSizes {
  fontSize: number
  /** Font size of the cards. */
  cardSize: number
  headerLineHeight: number
  cardLineHeight: number
  /** Width and height of an icon. */
  icon: number
}

export interface KanbanBoardLayout {
  sizes: KanbanFontAndIconSizes
  columnWidth: number
  columnsPerRow: number
  /** Height of the area for the headings of the columns. */
  headerHeight: number
  columns: MeasuredKanbanColumn[]
}

const availableIcon = ({ icon }: KanbanItem) => (icon && resolveIcon(icon) ? icon : undefined)

export function measureBoard(
  { sections }: KanbanModel,
  config: DiagramConfig,
  { maxWidth = 0 }: RenderOptions,
  { measurer, fontSize, smallSize: cardSize, padding }: DrawingSettings,
): KanbanBoardLayout {
  const sizes = {
    fontSize,
    cardSize,
    headerLineHeight: Math.round(1.5 * fontSize),
    cardLineHeight: Math.round(1.5 * cardSize),
    icon: 1.25 * cardSize,
  }
  const widthByCount = new Map<number, number>()
  const countWidthOf = ({ items: { length } }: KanbanColumnWithItems) => {
    if (!widthByCount.has(length)) widthByCount.set(length, measurer.width(String(length), cardSize, 0))
    return widthByCount.get(length)!
  }
  const iconSpaceOf = (item: KanbanItem) => (availableIcon(item) ? sizes.icon + ICON_TO_TEXT_GAP : 0)

  const minWidth = Math.ceil(minWidthForFormulas(sections, sizes, measurer, countWidthOf, iconSpaceOf))
  const configuredWidth = readConfigSize(readConfigSection(config, 'kanban'), 'sectionWidth', COLUMN_WIDTH)
  const preferredWidth = Math.max(clampToRange(configuredWidth, MIN_COLUMN_WIDTH, 2000), minWidth)
  const availableWidth = maxWidth > 0 ? maxWidth - 2 * padding : Infinity
  const { columnWidth, columnsPerRow } = fitColumns(sections.length, preferredWidth, minWidth, availableWidth)

  const textWidth = columnWidth - CARD_TEXT_MARGINS
  const measureCard = (item: KanbanItem): MeasuredKanbanCard => {
    const icon = availableIcon(item)
    const wrap = (text: string | undefined, markdown: boolean, width: number) =>
      layoutWrappedLabelToWidth(text, markdown, measurer, cardSize, width)
    const label = wrap(item.label, true, textWidth - iconSpaceOf(item))
    const ticket = wrap(item.ticket, false, textWidth)
    const assigned = wrap(item.assigned, false, textWidth)
    const fitsOnOneLine = ticket.width + assigned.width + TICKET_GAP <= textWidth
    const metaHeight = fitsOnOneLine
      ? Math.max(ticket.height, assigned.height)
      : ticket.height + assigned.height
    const textHeight =
      Math.max(label.height, sizes.cardLineHeight) + (metaHeight > 0 ? GAP_ABOVE_META + metaHeight : 0)
    return {
      item,
      ...(icon && { icon }),
      label,
      ticket,
      assigned,
      metaHeight,
      height: 2 * CARD_PADDING + textHeight,
    }
  }
  const columns = sections.map((section): MeasuredKanbanColumn => {
    const icon = availableIcon(section)
    const countWidth = countWidthOf(section)
    const headerTextWidth =
      columnWidth - 2 * COLUMN_HEADER_PADDING - countWidth - COUNT_GAP - iconSpaceOf(section)
    const cards = section.items.map(measureCard)
    return {
      section,
      ...(icon && { icon }),
      countWidth,
      label: layoutWrappedLabelToWidth(section.label, true, measurer, fontSize, headerTextWidth, BOLD_BIT),
      cards,
      height: cards.reduce((sum, card) => sum + card.height + CARD_GAP, 0),
    }
  })
  const maxHeadingHeight = columns.reduce(
    (max, { label }) => Math.max(max, label.height),
    sizes.headerLineHeight,
  )
  return { sizes, columnWidth, columnsPerRow, headerHeight: maxHeadingHeight + 2 * CARD_GAP, columns }
}

/** Returns the minimum width of a column. Formulas can't be broken into lines, so they determine it. */
function minWidthForFormulas(
  sections: readonly KanbanColumnWithItems[],
  { fontSize, cardSize }: KanbanFontAndIconSizes,
  measurer: TextMeasurer,
  countWidthOf: (section: KanbanColumnWithItems) => number,
  iconSpaceOf: (item: KanbanItem) => number,
): number {
  let minWidth = 0
  const checkText = (text: string | undefined, size: number, margins: number) => {
    if (!text?.includes('$$')) return
    for (const line of layoutLabel(text, true, measurer, size, Infinity).lines)
      for (const { math } of line) if (math) minWidth = Math.max(minWidth, math.width + margins)
  }
  for (const section of sections) {
    const header = 2 * COLUMN_HEADER_PADDING + countWidthOf(section) + COUNT_GAP + iconSpaceOf(section)
    checkText(section.label, fontSize, header)
    for (const item of section.items) {
      checkText(item.label, cardSize, CARD_TEXT_MARGINS + iconSpaceOf(item))
      checkText(item.ticket, cardSize, CARD_TEXT_MARGINS)
      checkText(item.assigned, cardSize, CARD_TEXT_MARGINS)
    }
  }
  return minWidth
}

/**
 * Returns the width of the columns, and how many of them fit into a row. If several rows are needed, the columns of a
 * row share the available width, but become at most twice as wide as preferred.
 */
function fitColumns(
  count: number,
  preferredWidth: number,
  minWidth: number,
  availableWidth: number,
): { columnWidth: number; columnsPerRow: number } {
  if (count * (preferredWidth + COLUMN_GAP) - COLUMN_GAP <= availableWidth)
    return { columnWidth: preferredWidth, columnsPerRow: Math.max(count, 1) }
  const columnsPerRow = Math.max(1, Math.floor((availableWidth + COLUMN_GAP) / (preferredWidth + COLUMN_GAP)))
  const sharedWidth = Math.floor((availableWidth + COLUMN_GAP) / columnsPerRow) - COLUMN_GAP
  return {
    columnWidth: Math.max(
      Math.min(preferredWidth, availableWidth),
      Math.min(sharedWidth, 2 * preferredWidth),
      minWidth,
    ),
    columnsPerRow,
  }
}
