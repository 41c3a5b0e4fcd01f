// Which item the viewer shows: the one that its address names, or one of a list that it pages through.

import { normalizeSpaceItemKind, type SpaceItemKind } from '@/tarn/space/spaceItems'
import type { SpaceOutput } from '@/tarn/space/spaceShapes'
import type { SpaceItemReference } from '../itemContent'

/** Something that a hub made or keeps. */
export interface SpaceArtifact {
  id: string
  /** "library" for a file of the hub's library. */
  source?: string
  sourceType?: 'page' | 'app' | 'output'
  pageId?: string
  kind?: string
  title?: string
  outputPath?: string
  workspaceRoot?: string
  threadId?: string
  threadTitle?: string
  updatedAt?: string
  libraryRoot?: string
  relativePath?: string
}

export interface ViewedSpaceItem extends SpaceItemReference {
  title?: string
}

/** `savedPageId` is the page that was made of a library file. */
export function artifactToViewedItem(artifact: SpaceArtifact, savedPageId?: string): ViewedSpaceItem {
  const { pageId, title, libraryRoot, relativePath } = artifact
  const source = savedPageId
    ? 'page'
    : artifact.source === 'library'
      ? 'library'
      : (artifact.sourceType ?? 'page')
  const id = savedPageId ?? pageId ?? artifact.id
  const kind = normalizeSpaceItemKind(artifact.kind)
  const isFile = source === 'library' && libraryRoot !== undefined && relativePath !== undefined
  return {
    id,
    kind,
    source,
    title,
    ...(source === 'output' && { output: outputFromArtifact(id, kind, artifact) }),
    ...(isFile && { file: { root: libraryRoot, path: relativePath } }),
  }
}

/** So that it shows before any answer. */
function outputFromArtifact(
  id: string,
  kind: SpaceItemKind,
  artifact: SpaceArtifact,
): SpaceOutput | undefined {
  const {
    outputPath: path,
    title,
    workspaceRoot = '',
    threadId = null,
    threadTitle = '',
    updatedAt = '',
  } = artifact
  if (!path) return undefined
  return {
    id,
    kind,
    title: title || path,
    path,
    workspaceRoot,
    threadId,
    threadTitle,
    updatedAt,
    trashedAt: null,
  }
}
