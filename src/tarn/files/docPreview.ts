// A Word document, workbook, presentation or table, as parsed by the computer. The phone renders it.
import {
  list,
  number,
  optional,
  or,
  record,
  type ShapeValidator,
  type ShapeValue,
  text,
} from '../shapes/shapes'

/** An invalid cell becomes an empty text. Dropping it would move the cells after it into other columns. */
const cell: ShapeValidator<string> = value =>
  typeof value === 'string' ? value : value == null || typeof value === 'object' ? '' : String(value)

const cells = list(cell)
const table = { headers: or(cells, []), rows: or(list(cells), []), totalRows: optional(number) }

const workbookSheetShape = record({ name: or(text, ''), ...table })
const documentBlockShape = record({
  type: or(text, ''),
  text: optional(text),
  level: optional(number),
  rows: optional(list(cells)),
  items: optional(cells),
})
const slideShape = record({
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
  blocks: or(list(documentBlockShape), []),
  sheets: or(list(workbookSheetShape), []),
  slides: or(list(slideShape), []),
  ...table,
})

export type DocPreview = ShapeValue<typeof docPreviewShape>
export type DocSheet = ShapeValue<typeof workbookSheetShape>
export type DocBlock = ShapeValue<typeof documentBlockShape>
export type DocSlide = ShapeValue<typeof slideShape>
