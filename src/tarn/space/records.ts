// The records of the computer's pages service, as they come in.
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
  type Shaped,
  text,
} from '../shapes/shapes'

/**
 * Fields declared with this can hold null, so readers must handle null as well as text.
 */
const missing = or<string | null>(text, null)
/**
 * Spread into the page and app records, so a change here reaches both. Outputs list their own
 * `trashedAt` and `updatedAt`, and have no `createdAt`.
 */
const times = { trashedAt: missing, createdAt: or(text, ''), updatedAt: or(text, '') }

export const spacePage = record({
  id,
  title: or(text, ''),
  kind: or(text, 'page'),
  pinned: or(flag, false),
  revision: or(number, 1),
  spaceId: missing,
  parentPageId: missing,
  rootPageId: nullable(text),
  sourceThreadId: missing,
  icon: anything,
  ...times,
})
/**
 * Derived from the record, so a field added there enters the type without a second edit.
 */
export type SpacePage = Shaped<typeof spacePage>

export const pageApp = record({
  id,
  title: or(text, ''),
  description: optional(text),
  favorite: or(flag, false),
  revision: or(number, 1),
  spaceId: missing,
  sourceThreadId: missing,
  ...times,
})
export type PageApp = Shaped<typeof pageApp>

export const spaceOutput = record({
  id,
  kind: or(text, 'file'),
  title: or(text, ''),
  path: or(text, ''),
  workspaceRoot: or(text, ''),
  threadId: missing,
  threadTitle: or(text, ''),
  trashedAt: missing,
  updatedAt: or(text, ''),
})
export type SpaceOutput = Shaped<typeof spaceOutput>

/** A folder. */
export const pageSpace = record({ id, title: or(text, ''), trashedAt: missing })
export type PageSpace = Shaped<typeof pageSpace>

/**
 * A blank `content` isn't necessarily an empty page: `resolvePageMarkdown` then takes the text
 * from `richContent`.
 */
export const pageRead = record({ page: spacePage, content: or(text, ''), richContent: optional(text) })
export type PageRead = Shaped<typeof pageRead>

/**
 * There are two kinds here. `page.kind` falls back to "page", but the outer `kind` to an empty
 * text. `data` stays text at this level.
 */
export const pageTypeRead = record({
  page: spacePage,
  kind: or(text, ''),
  data: or(text, ''),
  dataRevision: optional(number),
})
export type PageTypeRead = Shaped<typeof pageTypeRead>

/**
 * The outer `revision` is optional, while `app.revision` falls back to 1, so the two aren't
 * interchangeable. Unlike the title, `html` has no fallback.
 */
export const pageAppRead = record({
  app: pageApp,
  revision: optional(number),
  html: text,
  capabilities: optional(list(anything)),
})
export type PageAppRead = Shaped<typeof pageAppRead>

/**
 * The page is a smaller record than `spacePage`, and its `revision` has no fallback: a made-up 1
 * would point to the wrong version.
 */
export const pageVersion = record({
  page: record({ id, revision: number, title: or(text, '') }),
  createdAt: or(text, ''),
  /** "local-user" is the phone's own, "guest" a guest, any other an agent. */
  author: or(text, ''),
  operation: optional(text),
})

export const pageComment = record({
  id,
  author: or(text, ''),
  createdAt: or(text, ''),
  content: or(text, ''),
})
export type PageComment = Shaped<typeof pageComment>

/** A note at a place in the text. Its thread is JSON text of its own. */
export const pageTextComment = record({ id, thread: or(text, '') })
export type PageTextComment = Shaped<typeof pageTextComment>

/** What an agent would like to change. */
export const pageDraft = record({
  id,
  status: or(text, ''),
  summary: optional(text),
  createdAt: or(text, ''),
  ops: or(list(record({ kind: or(text, ''), markdown: optional(text), blockId: optional(text) })), []),
})
export type PageDraft = Shaped<typeof pageDraft>
