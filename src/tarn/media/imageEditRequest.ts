// What is asked of the media service: a new picture, or a change of one.

/** All of the picture as described, the painted part of it, its background taken away, or another shape. */
export type ImageEditMode = 'prompt' | 'mask' | 'remove-bg' | 'resize'

export interface ImageEditRequest {
  /** 1 to 8000 characters, without the blanks around it. */
  prompt: string
  /** Absent, blank or "auto": the computer's first image model that can be used. */
  modelId?: string
  /** The service does the job once for each key, however often it is asked. Made anew when absent or blank. */
  idempotencyKey?: string
  /** Such as "16:9"; "auto" is none. */
  aspectRatio?: string
  /** Data URLs of the pictures that the edit works from. */
  referenceImages?: readonly string[]
  /** The data URL of a PNG that is transparent where the picture is to change. */
  maskImage?: string
  /** "transparent" for none. */
  background?: string
  /** Such as "png". */
  outputFormat?: string
  /** The job whose picture is changed. Goes along only with a `conversationId`. */
  parentJobId?: string
  /** The chat that the job belongs to. */
  conversationId?: string
}
