// Reads one thing of the space whole: each kind of record from where the computer keeps it.
import { fileKind, fileViewer } from '@/tarn/files/fileKind'
import { ComputerReportedError } from '@/tarn/link/failures'
import type { RunCommand } from '@/tarn/methods/command'
import { sheetOrSlideTextCandidates } from '@/tarn/space/pageText'
import { parseWorkbookFromContent } from '@/tarn/space/sheets/workbook'
import { parseSlidesFromContent } from '@/tarn/space/slides'
import { isTypedItemKind, type SpaceItemKind } from '@/tarn/space/spaceItems'
import type { PageRead, PageTypeRead, SpaceOutput, SuggestedPageEdit } from '@/tarn/space/spaceShapes'
import { structuralEqual } from '@/tarn/structuralEqual'
import { catchAsUnavailable, isUnavailable, type OrUnavailable } from '@/tarn/unavailableParts'
import { toCodeBlock } from '@/tarn/words/toCodeBlock'

export interface SpaceItemReference {
  id: string
  /** What its opener took it for; the computer may know better. */
  kind: SpaceItemKind
  source: 'page' | 'app' | 'output' | 'library'
  /** What its opener knows of an output already. */
  output?: SpaceOutput
  /** A file of a hub's library. */
  file?: { root: string; path: string }
}

export interface SpaceItemContent {
  page?: PageRead
  typed?: PageTypeRead
  output?: SpaceOutput
  /** A library file, as markdown. */
  text?: string
  /** It is longer than the computer sends: what is there is only its beginning. */
  isTruncated?: boolean
  drafts: OrUnavailable<readonly SuggestedPageEdit[]>
}

const MARKDOWN_FILE = /\.(?:md|markdown|txt|json|csv)$/i

const isTextFile = (path: string) => ['code', 'external'].includes(fileViewer(fileKind(path)))

/** Rejects when there is nothing to show. */
export async function fetchSpaceItemContent(
  command: RunCommand,
  item: SpaceItemReference,
): Promise<SpaceItemContent> {
  const { id, source, file } = item
  if (source === 'library' && file) {
    // The computer sends a picture, a film or a paper as a file, never as text.
    if (!isTextFile(file.path)) return { drafts: [] }
    const { contents, truncated } = await command('space.libraryText', file)
    const text = MARKDOWN_FILE.test(file.path) ? contents : toCodeBlock(contents)
    return { text, isTruncated: truncated, drafts: [] }
  }
  if (source === 'output') {
    const { outputs } = await command('pages.outputs', {})
    const output = outputs.find(each => each.id === id) ?? item.output
    if (!output) throw new Error("Couldn't load output item")
    return { output, drafts: [] }
  }
  return source === 'app' ? fetchApp(command, id) : fetchPage(command, item)
}

/**
 * Asks for little to tell whether something is as it was read. False also where that takes as much as reading it, or isn't
 * known.
 */
export async function isItemUnchanged(
  command: RunCommand,
  { id, source }: SpaceItemReference,
  { page, drafts }: SpaceItemContent,
): Promise<boolean> {
  if (!page) return false
  const { revision } = page.page
  if (source === 'app') {
    const { apps } = await command('pageApps.list', {})
    return apps.some(app => app.id === id && app.revision === revision)
  }
  const [{ versions }, now] = await Promise.all([
    command('pages.versions', { pageId: id, limit: 1 }),
    catchAsUnavailable(command('pages.drafts', { pageId: id })),
  ])
  return (
    versions[0]?.page.revision === revision && (isUnavailable(now) || structuralEqual(now.drafts, drafts))
  )
}

async function fetchPage(command: RunCommand, { id, kind }: SpaceItemReference): Promise<SpaceItemContent> {
  let firstFailure: unknown
  const recordFailure = (failure: unknown) => {
    firstFailure ??= failure ?? new Error("Couldn't open this item")
  }
  const fetchTyped = () => command('pageTypes.read', { pageId: id }).catch(recordFailure)
  const [drafts, page, earlyTyped] = await Promise.all([
    // Asked first, or its few words would wait behind a long page, which is worth showing without them.
    catchAsUnavailable(command('pages.drafts', { pageId: id }).then(answer => answer.drafts)),
    command('pages.read', { pageId: id }).catch(recordFailure),
    isTypedItemKind(kind) ? fetchTyped() : undefined,
  ])
  const isTyped = isTypedItemKind(page?.page.kind)
  const typed = earlyTyped ?? (!isTypedItemKind(kind) && isTyped ? await fetchTyped() : undefined)
  // One that has no data yet is empty. Whose data only didn't come would pass for empty, too, unless its text says the same.
  const hasNoData = firstFailure instanceof ComputerReportedError && firstFailure.code === 'NOT_FOUND'
  if (!typed && (!page || (isTyped && !hasNoData && !hasCompleteText(page)))) throw firstFailure
  return { page: page ?? { page: typed!.page, content: '' }, typed: typed ?? undefined, drafts }
}

function hasCompleteText(read: PageRead): boolean {
  const { kind } = read.page
  const texts = sheetOrSlideTextCandidates(read)
  if (kind === 'slides') return texts.some(text => parseSlidesFromContent(text).length > 0)
  if (kind === 'sheet') return texts.some(text => parseWorkbookFromContent(text).sheets.length > 0)
  return read.content.trim() !== ''
}

/** A page app is shown as a page of its kind. */
async function fetchApp(command: RunCommand, appId: string): Promise<SpaceItemContent> {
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
