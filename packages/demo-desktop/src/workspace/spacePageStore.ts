// The user's space on this desktop: pages, apps, and files that chats have created. Phones change it through requests,
// and agents while they work.
import { randomUUID } from 'node:crypto'
import { parsePageRichContent } from '@tarn/shared/pageRichContent'
import type { DesktopStateStorage, PersistentStateStore } from '../desktopStateStorage.ts'
import { RequestError } from '../service/requestError.ts'

export const SPACE_PAGE_KINDS = ['page', 'slides', 'sheet', 'board', 'app', 'site', 'design'] as const
export type SpacePageKind = (typeof SPACE_PAGE_KINDS)[number]

export interface SpacePage {
  id: string
  scopeSpaceId: null
  title: string
  kind: SpacePageKind
  pinned: boolean
  revision: number
  spaceId: string | null
  parentPageId: string | null
  rootPageId: string | null
  sourceThreadId: string | null
  trashedAt: string | null
  createdAt: string
  updatedAt: string
}

export interface SpacePageContent {
  content: string
  /** The page in the editor's own format, if it was written in the editor. */
  richContent?: string
  /** The content of slides, sheets and other kinds of pages, as JSON. */
  data?: string
}

export interface SpacePageDraft {
  id: string
  status: 'open' | 'accepted' | 'discarded'
  summary?: string
  createdAt: string
  ops: PageBlockEdit[]
}

/**
 * A change to one block of a page. Blocks are paragraphs, and "block-1" is the first. Without `blockId`, the last block
 * changes. "insert" adds text below the block.
 */
export interface PageBlockEdit {
  kind: 'replace' | 'insert' | 'remove'
  blockId?: string
  markdown?: string
}

export interface SpacePageVersion {
  page: SpacePage
  /** The content of the page. Existing data folders contain this name. */
  held: SpacePageContent
  createdAt: string
  author: string
  operation: string
}

export interface StoredSpacePage {
  page: SpacePage
  /** The content of the page. */
  held: SpacePageContent
  /** Oldest first. */
  versions: SpacePageVersion[]
  comments: { id: string; author: string; createdAt: string; content: string }[]
  textComments: { id: string; thread: string }[]
  drafts: SpacePageDraft[]
  /** Set if the page is an app. The content of an app is HTML, and apps don't appear in lists of pages. */
  app?: { description?: string; capabilities: string[] }
}

export interface SpaceOutput {
  id: string
  kind: string
  title: string
  path: string
  workspaceRoot: string
  threadId: string
  threadTitle: string
  trashedAt: string | null
  updatedAt: string
}

export interface StoredSpaceContent {
  /** The folders in the user's space. */
  spaces: { id: string; title: string; trashedAt: string | null }[]
  pages: StoredSpacePage[]
  outputs: SpaceOutput[]
  /** Ids of changed pages, by the id of the request, so that a repeated request doesn't change the page again. */
  done: Record<string, string>
}

interface PageChange {
  author: string
  operation: string
  page?: Partial<SpacePage>
  held?: Partial<SpacePageContent>
}

interface NewPage {
  title: string
  kind?: SpacePageKind
  spaceId?: string | null
  parentPageId?: string | null
  sourceThreadId?: string | null
  content?: string
}

const pageNotFoundError = () => new RequestError('This page is no longer there.', { code: 'NOT_FOUND' })

export class SpacePageStore {
  private readonly store: PersistentStateStore<StoredSpaceContent, StoredSpaceContent>
  private readonly timestamp: () => string

  constructor(storage: DesktopStateStorage, timestamp: () => string, sample: () => StoredSpaceContent) {
    this.store = storage.openValueStore('space', sample)
    this.timestamp = timestamp
  }

  get currentState(): StoredSpaceContent {
    return this.store.current
  }

  getPage(id: string): StoredSpacePage {
    const storedPage = this.currentState.pages.find(({ page }) => page.id === id)
    if (!storedPage) throw pageNotFoundError()
    return storedPage
  }

  updateState(state: Partial<StoredSpaceContent>): void {
    this.store.record({ ...this.currentState, ...state })
  }

  createPage(newPage: NewPage, author: string): StoredSpacePage {
    const { title, kind = 'page', spaceId = null, sourceThreadId = null, content = '' } = newPage
    const root = spaceId ? (this.rootPageOf(spaceId)?.page.id ?? null) : null
    const at = this.timestamp()
    const page: SpacePage = {
      id: `page-${randomUUID()}`,
      scopeSpaceId: null,
      title,
      kind,
      pinned: false,
      revision: 1,
      spaceId,
      parentPageId: newPage.parentPageId ?? root,
      rootPageId: root,
      sourceThreadId,
      trashedAt: null,
      createdAt: at,
      updatedAt: at,
    }
    const pageContent = { content }
    const versions = [{ page, held: pageContent, createdAt: at, author, operation: 'create' }]
    const stored = { page, held: pageContent, versions, comments: [], textComments: [], drafts: [] }
    this.updateState({ pages: [...this.currentState.pages, stored] })
    return stored
  }

  /** Creates a new revision of the page. */
  addPageRevision(
    id: string,
    { author, operation, page, held: changedContent }: PageChange,
  ): StoredSpacePage {
    return this.updatePage(id, before => {
      const at = this.timestamp()
      const next = { ...before.page, ...page, revision: before.page.revision + 1, updatedAt: at }
      const newContent = { ...before.held, ...changedContent }
      // The text was rewritten, so the version in the editor's format is outdated.
      if (changedContent?.content !== undefined && changedContent.richContent === undefined)
        delete newContent.richContent
      const version = { page: next, held: newContent, createdAt: at, author, operation }
      return { ...before, page: next, held: newContent, versions: [...before.versions, version] }
    })
  }

  /** Replaces a page without creating a new revision, for example to change its comments or drafts. */
  updatePage(id: string, update: (page: StoredSpacePage) => StoredSpacePage): StoredSpacePage {
    const next = update(this.getPage(id))
    this.updateState({ pages: this.currentState.pages.map(each => (each.page.id === id ? next : each)) })
    return next
  }

  /** Returns the page that represents a folder. */
  rootPageOf(spaceId: string): StoredSpacePage | undefined {
    return this.currentState.pages.find(({ page }) => page.spaceId === spaceId && page.id === page.rootPageId)
  }
}

/** Returns the text of a page, to which agents add theirs. Pages from the editor may only have `richContent`. */
export const pageMarkdown = ({ content, richContent }: SpacePageContent): string =>
  content.trim() || !richContent ? content : parsePageRichContent(richContent).content

/** Converts text to the editor's format, in which every block has an id. Drafts refer to blocks by these ids. */
export const pageTextToEditorJson = (pageText: string): string =>
  JSON.stringify(
    splitIntoBlocks(pageText).map((text, at) => ({ type: 'p', id: `block-${at + 1}`, children: [{ text }] })),
  )

const splitIntoBlocks = (content: string) => content.split(/\n{2,}/)

/** Returns the text of a page after the changes of a draft. */
export function applyDraftEdits(pageText: string, operations: readonly PageBlockEdit[]): string {
  const blocks: (string | null)[] = splitIntoBlocks(pageText)
  for (const { kind, blockId, markdown = '' } of operations) {
    const index = Number(/^block-(\d+)$/.exec(blockId ?? '')?.[1] ?? blocks.length) - 1
    if (kind === 'remove') blocks[index] = null
    else if (kind === 'replace') blocks[index] = markdown
    else blocks[index] = [blocks[index], markdown].filter(Boolean).join('\n\n')
  }
  return blocks.filter(block => block !== null).join('\n\n')
}
