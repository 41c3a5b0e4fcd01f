// The space of this desktop: pages with their versions, comments and drafts, page apps, and files that chats made.
// People change it through the service, agents while they work.
import { randomUUID } from 'node:crypto'
import type { DesktopStorage, StateStore } from '../desktopStorage.ts'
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
  /** The editor's own document, where a page was written in it. */
  richContent?: string
  /** What a page of another kind than "page" holds, as JSON text. */
  data?: string
}

export interface SpacePageDraft {
  id: string
  status: 'open' | 'accepted' | 'discarded'
  summary?: string
  createdAt: string
  ops: PageDraftEdit[]
}

/** A block is a paragraph, counted from 1: "block-2". */
export interface PageDraftEdit {
  kind: 'replace' | 'insert' | 'remove'
  blockId?: string
  markdown?: string
}

export interface SpacePageVersion {
  page: SpacePage
  held: SpacePageContent
  createdAt: string
  author: string
  operation: string
}

export interface StoredSpacePage {
  page: SpacePage
  held: SpacePageContent
  /** The oldest first. */
  versions: SpacePageVersion[]
  comments: { id: string; author: string; createdAt: string; content: string }[]
  textComments: { id: string; thread: string }[]
  drafts: SpacePageDraft[]
  /** A page app: its content is its HTML, and no list of pages has it. */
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

export interface StoredSpaces {
  spaces: { id: string; title: string; trashedAt: string | null }[]
  pages: StoredSpacePage[]
  outputs: SpaceOutput[]
  /** What was changed by each request, so that none is done twice. */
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

export class SpaceStore {
  private readonly store: StateStore<StoredSpaces, StoredSpaces>
  private readonly timestamp: () => string

  constructor(storage: DesktopStorage, timestamp: () => string, sample: () => StoredSpaces) {
    this.store = storage.openValueStore('space', sample)
    this.timestamp = timestamp
  }

  get currentState(): StoredSpaces {
    return this.store.current
  }

  getPage(id: string): StoredSpacePage {
    const found = this.currentState.pages.find(({ page }) => page.id === id)
    if (!found) throw pageNotFoundError()
    return found
  }

  updateState(state: Partial<StoredSpaces>): void {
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
    const held = { content }
    const versions = [{ page, held, createdAt: at, author, operation: 'create' }]
    const stored = { page, held, versions, comments: [], textComments: [], drafts: [] }
    this.updateState({ pages: [...this.currentState.pages, stored] })
    return stored
  }

  /** A new revision of the page. */
  addPageRevision(id: string, { author, operation, page, held }: PageChange): StoredSpacePage {
    return this.updatePage(id, before => {
      const at = this.timestamp()
      const next = { ...before.page, ...page, revision: before.page.revision + 1, updatedAt: at }
      const now = { ...before.held, ...held }
      // A text that was written anew is no longer what the editor's document says.
      if (held?.content !== undefined && held.richContent === undefined) delete now.richContent
      const version = { page: next, held: now, createdAt: at, author, operation }
      return { ...before, page: next, held: now, versions: [...before.versions, version] }
    })
  }

  /** Changes what lies beside the text: its revision stays. */
  updatePage(id: string, update: (page: StoredSpacePage) => StoredSpacePage): StoredSpacePage {
    const next = update(this.getPage(id))
    this.updateState({ pages: this.currentState.pages.map(each => (each.page.id === id ? next : each)) })
    return next
  }

  /** The page that stands for a folder. */
  rootPageOf(spaceId: string): StoredSpacePage | undefined {
    return this.currentState.pages.find(({ page }) => page.spaceId === spaceId && page.id === page.rootPageId)
  }
}

/** The editor's document of a page that was written as text: drafts name its blocks. */
export const convertToEditorFormat = (pageText: string): string =>
  JSON.stringify(
    splitIntoBlocks(pageText).map((text, at) => ({ type: 'p', id: `block-${at + 1}`, children: [{ text }] })),
  )

const splitIntoBlocks = (content: string) => content.split(/\n{2,}/)

/** What a page says once the wishes of a draft are in it. */
export function applyDraftEdits(pageText: string, operations: readonly PageDraftEdit[]): string {
  const blocks: (string | null)[] = splitIntoBlocks(pageText)
  for (const { kind, blockId, markdown = '' } of operations) {
    const index = Number(/^block-(\d+)$/.exec(blockId ?? '')?.[1] ?? blocks.length) - 1
    if (kind === 'remove') blocks[index] = null
    else if (kind === 'replace') blocks[index] = markdown
    else blocks[index] = [blocks[index], markdown].filter(Boolean).join('\n\n')
  }
  return blocks.filter(block => block !== null).join('\n\n')
}
