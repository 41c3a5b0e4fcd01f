// A Word document, workbook, presentation or table, as parsed by the computer. The phone renders it.
import { list, number, optional, or, record, type Shape, type ShapeValue, text } from '../shapes/shapes'

/** An invalid cell becomes an empty text. Dropping it would move the cells after it into other columns. */
const cell: Shape<string> = value =>
  typeof value === 'string' ? value : value == null || typeof value === 'object' ? '' : String(value)

const cells = list(cell)
const table = { headers: or(cells, []), rows: or(list(cells), []), totalRows: optional(number) }

const sheet = record({ name: or(text, ''), ...table })
const block = record({
  type: or(text, ''),
  text: optional(text),
  level: optional(number),
  rows: optional(list(cells)),
  items: optional(cells),
})
const slide = record({
  index: optional(number),
  title: optional(text),
  body: optional(text),
  bullets: or(list(text), []),
  notes: optional(text),
})

/**
 * Depending on `kind`, either `blocks`, `sheets` or `slides` is filled. For any other kind, the preview is a single
 * table.
 */
export const docPreviewShape = record({
  kind: or(text, ''),
  title: optional(text),
  blocks: or(list(block), []),
  sheets: or(list(sheet), []),
  slides: or(list(slide), []),
  ...table,
})

export type DocPreview = ShapeValue<typeof docPreviewShape>
export type DocSheet = ShapeValue<typeof sheet>
export type DocBlock = ShapeValue<typeof block>
export type DocSlide = ShapeValue<typeof slide>
