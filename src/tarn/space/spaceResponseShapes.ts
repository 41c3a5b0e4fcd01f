// Shapes of the records that the computer's pages service returns.
import {
  anything,
  flag,
  id,
  list,
  nullable,
  number,
  optional,
  or,
  record,
  type ShapeValue,
  text,
} from '../shapes/shapes'

const textOrNull = or<string | null>(text, null)
const timestampFields = { trashedAt: textOrNull, createdAt: or(text, ''), updatedAt: or(text, '') }

export const spacePageShape = record({
  id,
  title: or(text, ''),
  kind: or(text, 'page'),
  pinned: or(flag, false),
  revision: or(number, 1),
  spaceId: textOrNull,
  parentPageId: textOrNull,
  rootPageId: nullable(text),
  sourceThreadId: textOrNull,
  icon: anything,
  ...timestampFields,
})
export type SpacePage = ShapeValue<typeof spacePageShape>

export const htmlAppShape = record({
  id,
  title: or(text, ''),
  description: optional(text),
  favorite: or(flag, false),
  revision: or(number, 1),
  spaceId: textOrNull,
  sourceThreadId: textOrNull,
  ...timestampFields,
})
export type PageApp = ShapeValue<typeof htmlAppShape>

export const chatOutputFileShape = record({
  id,
  kind: or(text, 'file'),
  title: or(text, ''),
  path: or(text, ''),
  workspaceRoot: or(text, ''),
  threadId: textOrNull,
  threadTitle: or(text, ''),
  trashedAt: textOrNull,
  updatedAt: or(text, ''),
})
export type SpaceOutput = ShapeValue<typeof chatOutputFileShape>

/** A folder of the space. */
export const pageFolderShape = record({ id, title: or(text, ''), trashedAt: textOrNull })
export type PageSpace = ShapeValue<typeof pageFolderShape>

export const spacePageResponseShape = record({
  page: spacePageShape,
  content: or(text, ''),
  richContent: optional(text),
})
export type PageRead = ShapeValue<typeof spacePageResponseShape>

/** The structured data of slides, a sheet, a board, an app or a design. */
export const nonTextPageResponseShape = record({
  page: spacePageShape,
  kind: or(text, ''),
  data: or(text, ''),
  dataRevision: optional(number),
})
export type PageTypeRead = ShapeValue<typeof nonTextPageResponseShape>

export const htmlAppResponseShape = record({
  app: htmlAppShape,
  revision: optional(number),
  html: text,
  capabilities: optional(list(anything)),
})
export type PageAppRead = ShapeValue<typeof htmlAppResponseShape>

export const pageVersionShape = record({
  page: record({ id, revision: number, title: or(text, '') }),
  createdAt: or(text, ''),
  /** "local-user" for the user, "guest" for a guest, and any other value for an agent. */
  author: or(text, ''),
  operation: optional(text),
})

export const pageCommentShape = record({
  id,
  author: or(text, ''),
  createdAt: or(text, ''),
  content: or(text, ''),
})
export type PageComment = ShapeValue<typeof pageCommentShape>

/** A note on a passage of the text. `thread` is a JSON text that `parseInlineAnnotation` reads. */
export const inlinePageCommentShape = record({ id, thread: or(text, '') })
export type InlinePageComment = ShapeValue<typeof inlinePageCommentShape>

/** An edit that an agent suggests. */
export const suggestedPageEditShape = record({
  id,
  status: or(text, ''),
  summary: optional(text),
  createdAt: or(text, ''),
  ops: or(list(record({ kind: or(text, ''), markdown: optional(text), blockId: optional(text) })), []),
})
export type SuggestedPageEdit = ShapeValue<typeof suggestedPageEditShape>
