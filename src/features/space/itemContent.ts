// Reads one thing of the space whole: each kind of record from where the computer keeps it.
import { fileKind, fileViewer } from '@/tarn/files/kinds'
import { ComputerRefused } from '@/tarn/link/failures'
import type { Command } from '@/tarn/methods/vocabulary'
import { isTypedItemKind, type SpaceItemKind } from '@/tarn/space/items'
import { textsOfPage } from '@/tarn/space/pageText'
import type { PageDraft, PageRead, PageTypeRead, SpaceOutput } from '@/tarn/space/records'
import { parseWorkbookFromContent } from '@/tarn/space/sheets/workbook'
import { parseSlidesFromContent } from '@/tarn/space/slides'
import { structuralEqual } from '@/tarn/structuralEqual'
import { isUnread, type OrUnread, orUnread } from '@/tarn/unread'
import { fenced } from '@/tarn/words/fenced'

export interface WantedItem {
  id: string
  /** What its opener took it for; the computer may know better. */
  kind: SpaceItemKind
  source: 'page' | 'app' | 'output' | 'library'
  /** What its opener knows of an output already. */
  output?: SpaceOutput
  /** A file of a hub's library. */
  file?: { root: string; path: string }
}

export interface ItemContent {
  page?: PageRead
  typed?: PageTypeRead
  output?: SpaceOutput
  /** A library file, as markdown. */
  text?: string
  /** It is longer than the computer sends: what is there is only its beginning. */
  isCut?: boolean
  drafts: OrUnread<readonly PageDraft[]>
}

const READS_AS_MARKDOWN = /\.(?:md|markdown|txt|json|csv)$/i

const isText = (path: string) => ['code', 'external'].includes(fileViewer(fileKind(path)))

/** Rejects when there is nothing to show. */
export async function readItemContent(command: Command, wanted: WantedItem): Promise<ItemContent> {
  const { id, source, file } = wanted
  if (source === 'library' && file) {
    // The computer sends a picture, a film or a paper as a file, never as text.
    if (!isText(file.path)) return { drafts: [] }
    const { contents, truncated } = await command('space.libraryText', file)
    const text = READS_AS_MARKDOWN.test(file.path) ? contents : fenced(contents)
    return { text, isCut: truncated, drafts: [] }
  }
  if (source === 'output') {
    const { outputs } = await command('pages.outputs', {})
    const output = outputs.find(each => each.id === id) ?? wanted.output
    if (!output) throw new Error("Couldn't load output item")
    return { output, drafts: [] }
  }
  return source === 'app' ? readApp(command, id) : readPage(command, wanted)
}

/**
 * Asks for little to tell whether something is as it was read. False also where that takes as much as reading it, or isn't
 * known.
 */
export async function isUnchanged(
  command: Command,
  { id, source }: WantedItem,
  { page, drafts }: ItemContent,
): Promise<boolean> {
  if (!page) return false
  const { revision } = page.page
  if (source === 'app') {
    const { apps } = await command('pageApps.list', {})
    return apps.some(app => app.id === id && app.revision === revision)
  }
  const [{ versions }, now] = await Promise.all([
    command('pages.versions', { pageId: id, limit: 1 }),
    orUnread(command('pages.drafts', { pageId: id })),
  ])
  return versions[0]?.page.revision === revision && (isUnread(now) || structuralEqual(now.drafts, drafts))
}

async function readPage(command: Command, { id, kind }: WantedItem): Promise<ItemContent> {
  let reason: unknown
  const noted = (failure: unknown) => {
    reason ??= failure ?? new Error("Couldn't open this item")
  }
  const readTyped = () => command('pageTypes.read', { pageId: id }).catch(noted)
  const [drafts, page, first] = await Promise.all([
    // Asked first, or its few words would wait behind a long page, which is worth showing without them.
    orUnread(command('pages.drafts', { pageId: id }).then(answer => answer.drafts)),
    command('pages.read', { pageId: id }).catch(noted),
    isTypedItemKind(kind) ? readTyped() : undefined,
  ])
  const isTyped = isTypedItemKind(page?.page.kind)
  const typed = first ?? (!isTypedItemKind(kind) && isTyped ? await readTyped() : undefined)
  // One that has no data yet is empty. Whose data only didn't come would pass for empty, too, unless its text says the same.
  const hasNone = reason instanceof ComputerRefused && reason.code === 'NOT_FOUND'
  if (!typed && (!page || (isTyped && !hasNone && !saysAll(page)))) throw reason
  return { page: page ?? { page: typed!.page, content: '' }, typed: typed ?? undefined, drafts }
}

function saysAll(read: PageRead): boolean {
  const { kind } = read.page
  const texts = textsOfPage(read)
  if (kind === 'slides') return texts.some(text => parseSlidesFromContent(text).length > 0)
  if (kind === 'sheet') return texts.some(text => parseWorkbookFromContent(text).sheets.length > 0)
  return read.content.trim() !== ''
}

/** A page app is shown as a page of its kind. */
async function readApp(command: Command, appId: string): Promise<ItemContent> {
  const { app, revision = app.revision, html, capabilities = [] } = await command('pageApps.read', { appId })
  const { favorite, description, ...own } = app
  const page = {
    ...own,
    kind: 'app',
    revision,
    pinned: favorite,
    parentPageId: null,
    rootPageId: app.id,
    icon: undefined,
  }
  const data = JSON.stringify({ html, capabilities })
  return {
    page: { page, content: html },
    typed: { page, kind: 'app', data, dataRevision: revision },
    drafts: [],
  }
}
