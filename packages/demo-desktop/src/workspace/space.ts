// The space of this desktop: pages with their versions, comments and drafts, page apps, and files that chats made.
// People change it through the service, agents while they work.
import { randomUUID } from 'node:crypto'
import type { Kept, Memory } from '../keep.ts'
import { Refusal } from '../service/refusal.ts'

export const PAGE_KINDS = ['page', 'slides', 'sheet', 'board', 'app', 'site', 'design'] as const
export type PageKind = (typeof PAGE_KINDS)[number]

export interface Page {
  id: string
  scopeSpaceId: null
  title: string
  kind: PageKind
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

export interface PageContent {
  content: string
  /** The editor's own document, where a page was written in it. */
  richContent?: string
  /** What a page of another kind than "page" holds, as JSON text. */
  data?: string
}

export interface Draft {
  id: string
  status: 'open' | 'accepted' | 'discarded'
  summary?: string
  createdAt: string
  ops: DraftOp[]
}

/** A block is a paragraph, counted from 1: "block-2". */
export interface DraftOp {
  kind: 'replace' | 'insert' | 'remove'
  blockId?: string
  markdown?: string
}

export interface Version {
  page: Page
  held: PageContent
  createdAt: string
  author: string
  operation: string
}

export interface KeptPage {
  page: Page
  held: PageContent
  /** The oldest first. */
  versions: Version[]
  comments: { id: string; author: string; createdAt: string; content: string }[]
  textComments: { id: string; thread: string }[]
  drafts: Draft[]
  /** A page app: its content is its HTML, and no list of pages has it. */
  app?: { description?: string; capabilities: string[] }
}

export interface Output {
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

export interface SpaceState {
  spaces: { id: string; title: string; trashedAt: string | null }[]
  pages: KeptPage[]
  outputs: Output[]
  /** What was changed by each request, so that none is done twice. */
  done: Record<string, string>
}

interface Change {
  author: string
  operation: string
  page?: Partial<Page>
  held?: Partial<PageContent>
}

interface NewPage {
  title: string
  kind?: PageKind
  spaceId?: string | null
  parentPageId?: string | null
  sourceThreadId?: string | null
  content?: string
}

const gone = () => new Refusal('This page is no longer there.', { code: 'NOT_FOUND' })

export class Space {
  private readonly kept: Kept<SpaceState, SpaceState>
  private readonly at: () => string

  constructor(memory: Memory, at: () => string, sample: () => SpaceState) {
    this.kept = memory.value('space', sample)
    this.at = at
  }

  get now(): SpaceState {
    return this.kept.now
  }

  page(id: string): KeptPage {
    const found = this.now.pages.find(({ page }) => page.id === id)
    if (!found) throw gone()
    return found
  }

  put(state: Partial<SpaceState>): void {
    this.kept.record({ ...this.now, ...state })
  }

  create(wanted: NewPage, author: string): KeptPage {
    const { title, kind = 'page', spaceId = null, sourceThreadId = null, content = '' } = wanted
    const root = spaceId ? (this.rootOf(spaceId)?.page.id ?? null) : null
    const at = this.at()
    const page: Page = {
      id: `page-${randomUUID()}`,
      scopeSpaceId: null,
      title,
      kind,
      pinned: false,
      revision: 1,
      spaceId,
      parentPageId: wanted.parentPageId ?? root,
      rootPageId: root,
      sourceThreadId,
      trashedAt: null,
      createdAt: at,
      updatedAt: at,
    }
    const held = { content }
    const versions = [{ page, held, createdAt: at, author, operation: 'create' }]
    const made = { page, held, versions, comments: [], textComments: [], drafts: [] }
    this.put({ pages: [...this.now.pages, made] })
    return made
  }

  /** A new revision of the page. */
  change(id: string, { author, operation, page, held }: Change): KeptPage {
    return this.replace(id, before => {
      const at = this.at()
      const next = { ...before.page, ...page, revision: before.page.revision + 1, updatedAt: at }
      const now = { ...before.held, ...held }
      // A text that was written anew is no longer what the editor's document says.
      if (held?.content !== undefined && held.richContent === undefined) delete now.richContent
      const version = { page: next, held: now, createdAt: at, author, operation }
      return { ...before, page: next, held: now, versions: [...before.versions, version] }
    })
  }

  /** Changes what lies beside the text: its revision stays. */
  replace(id: string, how: (page: KeptPage) => KeptPage): KeptPage {
    const next = how(this.page(id))
    this.put({ pages: this.now.pages.map(each => (each.page.id === id ? next : each)) })
    return next
  }

  /** The page that stands for a folder. */
  rootOf(spaceId: string): KeptPage | undefined {
    return this.now.pages.find(({ page }) => page.spaceId === spaceId && page.id === page.rootPageId)
  }
}

/** The editor's document of a page that was written as text: drafts name its blocks. */
export const withBlockIds = (content: string): string =>
  JSON.stringify(
    blocksOf(content).map((text, at) => ({ type: 'p', id: `block-${at + 1}`, children: [{ text }] })),
  )

const blocksOf = (content: string) => content.split(/\n{2,}/)

/** What a page says once the wishes of a draft are in it. */
export function withOps(content: string, ops: readonly DraftOp[]): string {
  const blocks: (string | null)[] = blocksOf(content)
  for (const { kind, blockId, markdown = '' } of ops) {
    const place = Number(/^block-(\d+)$/.exec(blockId ?? '')?.[1] ?? blocks.length) - 1
    if (kind === 'remove') blocks[place] = null
    else if (kind === 'replace') blocks[place] = markdown
    else blocks[place] = [blocks[place], markdown].filter(Boolean).join('\n\n')
  }
  return blocks.filter(block => block !== null).join('\n\n')
}
