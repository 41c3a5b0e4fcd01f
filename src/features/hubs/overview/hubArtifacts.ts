// Lists the artifacts of a hub: pages and files that its chats have created in the space, and the files of its library.
import type { SpaceArtifact } from '@/features/space/viewer/spaceViewerItem'
import { fileKind } from '@/tarn/files/fileKind'
import type { HubOverview } from '@/tarn/methods/projectHubMethods'
import { normalizeSpaceItemKind } from '@/tarn/space/spaceItems'
import type { SpaceOutput, SpacePage } from '@/tarn/space/spaceResponseShapes'
import type { LibraryItem } from '@/tarn/tarnbots/agentLibrary'
import { parseIsoTime } from '@/tarn/tools/payloadValues'
import { valueOr } from '@/tarn/unavailableResponseParts'

export interface HubArtifact extends SpaceArtifact {
  source: 'space' | 'library'
  title: string
}

interface ArtifactSources {
  hub: Pick<HubOverview, 'coordinatorThreadId' | 'threads' | 'library' | 'libraryRoot'>
  pages: readonly SpacePage[]
  outputs: readonly SpaceOutput[]
  /** Files in the top folder of the library. `hub.library` lists the same folder, so duplicates are removed. */
  files: readonly LibraryItem[]
}

/** Newest first. Artifacts without a time come last. */
export function collectHubArtifacts({ hub, pages, outputs, files }: ArtifactSources): HubArtifact[] {
  const threadIds = new Set([hub.coordinatorThreadId, ...hub.threads.map(({ id }) => id)])
  const isFromHub = (threadId: string | null): threadId is string =>
    Boolean(threadId) && threadIds.has(threadId!)
  const allArtifacts = [
    ...pages.flatMap(page =>
      isFromHub(page.sourceThreadId) ? artifactFromPage(page, page.sourceThreadId) : [],
    ),
    ...outputs.flatMap(output =>
      isFromHub(output.threadId) ? artifactFromOutput(output, output.threadId) : [],
    ),
    // If the library can't be read, leave out its files. The tab of the library shows the error.
    ...[...valueOr(hub.library, []), ...files]
      .filter(({ isDir }) => !isDir)
      .map(file => artifactFromFile(file, hub.libraryRoot)),
  ]
  const byId = new Map<string, HubArtifact>()
  for (const artifact of allArtifacts) if (!byId.has(artifact.id)) byId.set(artifact.id, artifact)
  return [...byId.values()]
    .map(artifact => ({ artifact, at: parseIsoTime(artifact.updatedAt) }))
    .sort((a, b) => b.at - a.at)
    .map(({ artifact }) => artifact)
}

const artifactFromPage = (page: SpacePage, threadId: string): HubArtifact => ({
  id: `page:${page.id}`,
  source: 'space',
  sourceType: 'page',
  pageId: page.id,
  title: page.title,
  kind: normalizeSpaceItemKind(page.kind),
  threadId,
  updatedAt: page.updatedAt,
})

const artifactFromOutput = (output: SpaceOutput, threadId: string): HubArtifact => ({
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

const artifactFromFile = (
  { name, path, updatedAt }: LibraryItem,
  libraryRoot: string | null,
): HubArtifact => ({
  id: `lib:${path}`,
  source: 'library',
  title: name,
  kind: fileKind(name) === 'image' ? 'image' : 'page',
  relativePath: path,
  ...(libraryRoot !== null && { libraryRoot }),
  ...(updatedAt !== 0 && { updatedAt: new Date(updatedAt).toISOString() }),
})

/** Groups artifacts by the id of the chat that created them. Their order stays the same. */
export function groupArtifactsByThread(
  artifacts: readonly HubArtifact[],
): ReadonlyMap<string, HubArtifact[]> {
  const byThread = new Map<string, HubArtifact[]>()
  for (const artifact of artifacts) {
    const { threadId } = artifact
    if (threadId) byThread.set(threadId, [...(byThread.get(threadId) ?? []), artifact])
  }
  return byThread
}
