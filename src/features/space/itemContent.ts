// Loads the content of an item in Space. The computer has a different request for each kind of item.
import { type FileKind, fileKind, fileViewer } from '@/tarn/files/fileKind'
import { ComputerReportedError } from '@/tarn/link/requestErrors'
import type { RunCommand } from '@/tarn/methods/command'
import { possibleSheetOrSlideTexts } from '@/tarn/space/pageText'
import { parseWorkbookFromContent } from '@/tarn/space/sheets/workbook'
import { parseSlidesFromContent } from '@/tarn/space/slides'
import { isTypedItemKind, type SpaceItemKind } from '@/tarn/space/spaceItems'
import type { PageRead, PageTypeRead, SpaceOutput, SuggestedPageEdit } from '@/tarn/space/spaceResponseShapes'
import { structuralEqual } from '@/tarn/structuralEqual'
import { catchAsUnavailable, isUnavailable, type OrUnavailable } from '@/tarn/unavailableResponseParts'
import { textFileToMarkdown } from '@/tarn/words/textFileToMarkdown'

export interface SpaceItemReference {
  id: string
  /** The kind as far as the caller knows. The computer's response may correct it. */
  kind: SpaceItemKind
  source: 'page' | 'app' | 'output' | 'library'
  /** What the caller already knows about an output. */
  output?: SpaceOutput
  /** Set for a file in a hub's library. */
  file?: { root: string; path: string }
}

export interface SpaceItemContent {
  page?: PageRead
  /** The structured data of slides, sheets, boards, apps and designs. */
  typed?: PageTypeRead
  output?: SpaceOutput
  /** Content of a library file, as Markdown. */
  text?: string
  /** The file is longer than the computer sends, so `text` has only its beginning. */
  isTruncated?: boolean
  /** Changes that agents suggest for the page. */
  drafts: OrUnavailable<readonly SuggestedPageEdit[]>
}

/** Loads the content of an item. Rejects if there is nothing to show. */
export async function fetchSpaceItemContent(
  command: RunCommand,
  item: SpaceItemReference,
): Promise<SpaceItemContent> {
  const { id, source, file } = item
  if (source === 'library' && file) {
    const isTextFile = (kind: FileKind) => fileViewer(kind) === 'code'
    if (!isTextFile(fileKind(file.path))) return { drafts: [] }
    const { kind, text, truncated } = await command('space.libraryText', file)
    // Only the computer knows whether a file with an unusual name is a text file.
    if (!isTextFile(kind)) return { drafts: [] }
    return { text: textFileToMarkdown(file.path, text), isTruncated: truncated, drafts: [] }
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
 * True for slides, sheets, boards and designs, even if they have no data yet. Their data can change without a new
 * revision of their page.
 */
export const hasSeparateData = ({ source }: SpaceItemReference, content: SpaceItemContent | null): boolean =>
  source !== 'app' && isTypedItemKind(content?.page?.page.kind)

/**
 * Returns the current content of an item that was loaded before, and avoids loading it again. Separate data can be
 * large, so it is only read again if `shouldReadData` is true.
 */
export async function updateSpaceItemContent(
  command: RunCommand,
  item: SpaceItemReference,
  content: SpaceItemContent,
  shouldReadData: boolean,
): Promise<SpaceItemContent> {
  const isUnchanged = await isItemUnchanged(command, item, content).catch(() => false)
  const isDataNeeded = shouldReadData && hasSeparateData(item, content)
  if (!isUnchanged || (isDataNeeded && !content.typed)) return fetchSpaceItemContent(command, item)
  return isDataNeeded ? { ...content, typed: await command('pageTypes.read', { pageId: item.id }) } : content
}

/**
 * Checks with a small request whether an item is unchanged since it was loaded. Returns false if this is unknown, or if
 * the check would take as long as loading the item.
 */
async function isItemUnchanged(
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
  // The list of all pages has the current revisions. The list of a page's versions may have only earlier ones.
  const [{ pages }, draftsResponse] = await Promise.all([
    command('pages.list', {}),
    catchAsUnavailable(command('pages.drafts', { pageId: id })),
  ])
  return (
    pages.some(each => each.id === id && each.revision === revision) &&
    (isUnavailable(draftsResponse) || structuralEqual(draftsResponse.drafts, drafts))
  )
}

async function fetchPage(command: RunCommand, { id, kind }: SpaceItemReference): Promise<SpaceItemContent> {
  let firstFailure: unknown
  const recordFailure = (failure: unknown) => {
    firstFailure ??= failure ?? new Error("Couldn't open this item")
  }
  const fetchTyped = () => command('pageTypes.read', { pageId: id }).catch(recordFailure)
  const [drafts, page, earlyTyped] = await Promise.all([
    // Request the drafts first. Otherwise, their short response would have to wait for the response with a long page.
    // The page can be shown without the drafts.
    catchAsUnavailable(command('pages.drafts', { pageId: id }).then(answer => answer.drafts)),
    command('pages.read', { pageId: id }).catch(recordFailure),
    isTypedItemKind(kind) ? fetchTyped() : undefined,
  ])
  const isTyped = isTypedItemKind(page?.page.kind)
  const typed = earlyTyped ?? (!isTypedItemKind(kind) && isTyped ? await fetchTyped() : undefined)
  // NOT_FOUND means that the page has no data yet, so show it as empty. After any other failure, throw, unless the
  // page's text has the complete content.
  const hasNoData = firstFailure instanceof ComputerReportedError && firstFailure.code === 'NOT_FOUND'
  if (!typed && (!page || (isTyped && !hasNoData && !hasCompleteText(page)))) throw firstFailure
  return { page: page ?? { page: typed!.page, content: '' }, typed: typed ?? undefined, drafts }
}

function hasCompleteText(response: PageRead): boolean {
  const { kind } = response.page
  const texts = possibleSheetOrSlideTexts(response)
  if (kind === 'slides') return texts.some(text => parseSlidesFromContent(text).length > 0)
  if (kind === 'sheet') return texts.some(text => parseWorkbookFromContent(text).sheets.length > 0)
  return response.content.trim() !== ''
}

/** Loads a page app and converts it to a page of the kind "app". */
async function fetchApp(command: RunCommand, appId: string): Promise<SpaceItemContent> {
  const { app, revision = app.revision, html, capabilities = [] } = await command('pageApps.read', { appId })
  const { favorite, description, ...rest } = app
  const page = {
    ...rest,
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
