// Passes information about images, such as their prompts, from a screen to the image viewer that it opens.
import { pairingEndListeners } from '@/features/connection/pairingEndListeners'

export interface ViewerMeta {
  fileId: string
  /** A URL from which the image can be shown directly, without a request to the computer. */
  previewUri?: string
  /**
   * `jobId` is the job that made this image. `parentJobId` is the job that made the image from which this one was
   * edited.
   */
  jobId?: string
  parentJobId?: string | null
  prompt?: string
  modelId?: string
  aspectRatio?: number
  /** The chat to which edits of the image are sent. */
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

export function getViewerMeta(imageFileId: string): ViewerMeta | undefined {
  return metas.get(imageFileId)
}

export function getViewerVersions(): readonly ViewerMeta[] {
  return versions
}
