// A request to the media service for a new picture or for an edit.

/**
 * "prompt" changes the complete picture as described, "mask" changes only the painted part, "remove-bg" removes the
 * background, and "resize" changes the aspect ratio.
 */
export type ImageEditMode = 'prompt' | 'mask' | 'remove-bg' | 'resize'

export interface ImageEditRequest {
  /** 1 to 8000 characters, without surrounding spaces. */
  prompt: string
  /** If this is absent, blank or "auto", the computer's first available image model is used. */
  modelId?: string
  /** Requests with the same key start only one job. If the key is absent or blank, a new one is created. */
  idempotencyKey?: string
  /** For example "16:9". "auto" counts as absent. */
  aspectRatio?: string
  /** Data URLs of the pictures that the edit is based on. */
  referenceImages?: readonly string[]
  /** Data URL of a PNG that is transparent where the picture may change. */
  maskImage?: string
  /** "transparent" removes the background. */
  background?: string
  /** For example "png". */
  outputFormat?: string
  /** The job whose picture is edited. Sent only together with a `conversationId`. */
  parentJobId?: string
  /** The chat that the job belongs to. */
  conversationId?: string
}
