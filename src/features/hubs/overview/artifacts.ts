// What came out of a hub: pages and files of the space that its chats made, and the files of its library, in one list.
import type { SpaceArtifact } from '@/features/space/viewer/currentItem'
import { fileKind } from '@/tarn/files/kinds'
import type { HubOverview } from '@/tarn/methods/projectHubs'
import { normalizeSpaceItemKind } from '@/tarn/space/items'
import type { SpaceOutput, SpacePage } from '@/tarn/space/records'
import type { LibraryItem } from '@/tarn/tarnbots/libraryItems'
import { timeOf } from '@/tarn/tools/payload'
import { ifRead } from '@/tarn/unread'

/**
 * Merges a hub's pages, outputs and library files into one list of a common shape, sorted by time.
 * Pages and outputs count only if one of the hub's chats made them, while library files are taken
 * without that test. `artifactsByThread` then splits such a list by chat, which leaves out the
 * library files because they carry no `threadId`.
 */
export interface HubArtifact extends SpaceArtifact {
  source: 'space' | 'library'
  title: string
}

interface Sources {
  hub: Pick<HubOverview, 'coordinatorThreadId' | 'threads' | 'library' | 'libraryRoot'>
  pages: readonly SpacePage[]
  outputs: readonly SpaceOutput[]
  /** Of the library's top folder. */
  files: readonly LibraryItem[]
}

/** Newest first; what has no time comes last. */
export function hubArtifacts({ hub, pages, outputs, files }: Sources): HubArtifact[] {
  // The coordinator's id is added separately so that its own pages and outputs count too.
  const threadIds = new Set([hub.coordinatorThreadId, ...hub.threads.map(({ id }) => id)])
  const isOurs = (threadId: string | null): threadId is string =>
    Boolean(threadId) && threadIds.has(threadId!)
  const found = [
    ...pages.flatMap(page => (isOurs(page.sourceThreadId) ? ofPage(page, page.sourceThreadId) : [])),
    ...outputs.flatMap(output => (isOurs(output.threadId) ? ofOutput(output, output.threadId) : [])),
    // The page says itself when the library can't be read.
    ...[...ifRead(hub.library, []), ...files]
      .filter(({ isDir }) => !isDir)
      .map(file => ofFile(file, hub.libraryRoot)),
  ]
  // The first artifact with an id wins, so an entry of `hub.library` is kept over the same path in
  // `files`. The prefixes `page:`, `output:` and `lib:` keep equal ids of different sources apart.
  const byId = new Map<string, HubArtifact>()
  for (const artifact of found) if (!byId.has(artifact.id)) byId.set(artifact.id, artifact)
  // Each time is parsed once before sorting, not at every comparison. Equal times keep the order
  // in which the artifacts were collected.
  return [...byId.values()]
    .map(artifact => ({ artifact, at: timeOf(artifact.updatedAt) }))
    .sort((a, b) => b.at - a.at)
    .map(({ artifact }) => artifact)
}

const ofPage = (page: SpacePage, threadId: string): HubArtifact => ({
  id: `page:${page.id}`,
  source: 'space',
  sourceType: page.kind === 'app' ? 'app' : 'page',
  pageId: page.id,
  title: page.title,
  kind: normalizeSpaceItemKind(page.kind),
  threadId,
  updatedAt: page.updatedAt,
})

const ofOutput = (output: SpaceOutput, threadId: string): HubArtifact => ({
  id: `output:${output.id}`,
  source: 'space',
  sourceType: 'output',
  pageId: output.id,
  title: output.title,
  kind: normalizeSpaceItemKind(output.kind),
  outputPath: output.path,
  workspaceRoot: output.workspaceRoot,
  threadTitle: output.threadTitle,
  threadId,
  updatedAt: output.updatedAt,
})

/**
 * An `updatedAt` of 0 means no time, so the field is left out instead of showing 1970. Other
 * values are milliseconds: 1000 becomes `1970-01-01T00:00:01.000Z`.
 */
const ofFile = ({ name, path, updatedAt }: LibraryItem, libraryRoot: string | null): HubArtifact => ({
  id: `lib:${path}`,
  source: 'library',
  title: name,
  kind: fileKind(name) === 'image' ? 'image' : 'page',
  relativePath: path,
  ...(libraryRoot !== null && { libraryRoot }),
  ...(updatedAt !== 0 && { updatedAt: new Date(updatedAt).toISOString() }),
})

/** By the chat that made them, in the order of the list. */
export function artifactsByThread(artifacts: readonly HubArtifact[]): ReadonlyMap<string, HubArtifact[]> {
  const byThread = new Map<string, HubArtifact[]>()
  for (const artifact of artifacts) {
    const { threadId } = artifact
    if (threadId) byThread.set(threadId, [...(byThread.get(threadId) ?? []), artifact])
  }
  return byThread
}
