// The item that the viewer shows. It comes from the route parameters or from a hub's list of items.

import { normalizeSpaceItemKind, type SpaceItemKind } from '@/tarn/space/spaceItems'
import type { SpaceOutput } from '@/tarn/space/spaceResponseShapes'
import type { SpaceItemReference } from '../itemContent'

/** What the hub's list, or the route, says about an item. */
export interface SpaceArtifact {
  id: string
  /** "library" for a file in the hub's library. */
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

export interface SpaceViewerItem extends SpaceItemReference {
  title?: string
  /** The library file from which this page was created while the viewer was open. */
  savedFrom?: SpaceViewerItem
}

/**
 * Identifies the draft of an edit request. The id of a library file is only unique within its own hub. A page that was
 * just created from a file continues the file's draft.
 */
export const editDraftId = ({ id, file, savedFrom }: SpaceViewerItem): string =>
  savedFrom ? editDraftId(savedFrom) : file ? `${id}:${file.root}` : id

/** `savedPageId` is the id of the page that was created from a library file, if any. */
export function artifactToViewerItem(artifact: SpaceArtifact, savedPageId?: string): SpaceViewerItem {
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
    ...(savedPageId && { savedFrom: artifactToViewerItem(artifact) }),
    ...(source === 'output' && { output: outputFromArtifact(id, kind, artifact) }),
    ...(isFile && { file: { root: libraryRoot, path: relativePath } }),
  }
}

/** Converts what is known about an output, so that the viewer can show it before the computer has responded. */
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
