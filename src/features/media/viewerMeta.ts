// What the screen that opens the image viewer knows about its images, for the viewer to read when it opens.
import { pairingEndListeners } from '@/features/connection/pairingEndListeners'

export interface ViewerMeta {
  fileId: string
  /** Where the image can be shown from directly, without asking the computer. */
  previewUri?: string
  /** The image's own making, and the one that it was made from. */
  jobId?: string
  parentJobId?: string | null
  prompt?: string
  modelId?: string
  aspectRatio?: number
  /** Where an edit of the image is asked for. */
  conversationId?: string
  threadId?: string
}

let metas: ReadonlyMap<string, ViewerMeta> = new Map()
let versions: readonly ViewerMeta[] = []
pairingEndListeners.subscribe(() => setViewerMeta(new Map()))

export function setViewerMeta(
  next: ReadonlyMap<string, ViewerMeta>,
  nextVersions: readonly ViewerMeta[] = [],
): void {
  metas = new Map(next)
  versions = [...nextVersions]
}

export function getViewerMeta(fileId: string): ViewerMeta | undefined {
  return metas.get(fileId)
}

export function getViewerVersions(): readonly ViewerMeta[] {
  return versions
}
