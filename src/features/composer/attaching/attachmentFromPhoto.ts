// Reduces photos to a size that uploads quickly, in a format that every agent can read.
import { t } from '@/i18n'
import { attachmentStorage } from '@/platform/attachmentStorage'
import type { PickedPhoto } from '@/platform/photoPicker'
import { randomUuid } from '@/platform/random'
import { createResizedCopy } from '@/platform/resizedCopy'
import type { Attachment } from '@/tarn/outgoing/attachments'
import { ATTACHMENT_LOST_TEXT } from '@/tarn/outgoing/fileStore'
import { AttachRefused, MAX_IMAGE_BYTES, mimeFor, validateAttachments } from './attachmentSizeLimits'

const MAX_SIDE_PX = 2048
const JPEG_QUALITY = 0.85
const MAX_UNCHANGED_BYTES = 1_572_864
const SUPPORTED_TYPES = new Set(['image/png', 'image/jpeg', 'image/gif', 'image/webp'])

interface PhotoAttachmentOptions {
  id?: string
  /** Also keeps the full-size picture, in case the user wants to send the original. Default true. */
  keepOriginal?: boolean
}

/** A small photo in a supported format stays unchanged. All others are converted, and reduced if they are too large. */
export async function fromPhoto(
  photo: PickedPhoto,
  { id = randomUuid(), keepOriginal = true }: PhotoAttachmentOptions = {},
): Promise<Attachment> {
  const { uri, width, height, fileName, fileSize } = photo
  const mimeType = photo.mimeType ?? mimeFor(fileName ?? '')
  const name = fileName ?? defaultPhotoName(mimeType)
  const isSupported = SUPPORTED_TYPES.has(mimeType) && fileSize !== undefined
  const longestSide = Math.max(width, height)
  if (isSupported && fileSize <= MAX_UNCHANGED_BYTES && longestSide <= MAX_SIDE_PX) {
    return { id, name, mimeType, size: (await attachmentStorage.sizeOf(uri)) ?? fileSize, uri, data: '' }
  }
  const side = width >= height ? 'width' : 'height'
  const scale = longestSide > MAX_SIDE_PX && { [side]: MAX_SIDE_PX }
  const copy = await createResizedCopy(uri, { ...scale, quality: JPEG_QUALITY })
  const hasOriginal = keepOriginal && isSupported && fileSize <= MAX_IMAGE_BYTES
  return {
    id,
    name: `${fileName?.replace(/\.[^.]*$/, '') || 'photo'}.${copy.mimeType === 'image/png' ? 'png' : 'jpg'}`,
    mimeType: copy.mimeType,
    size: (await attachmentStorage.sizeOf(copy.uri)) ?? 0,
    uri: copy.uri,
    data: '',
    ...(hasOriginal && { original: { uri, name, mimeType, size: fileSize } }),
  }
}

export const defaultPhotoName = (mimeType: string) => `photo.${mimeType.slice(mimeType.indexOf('/') + 1)}`

/** Returns a new attachment with the full-size original instead of the smaller copy. */
export async function withOriginal(resizedPhotoToReplace: Attachment): Promise<Attachment> {
  const { original } = resizedPhotoToReplace
  if (!original) return resizedPhotoToReplace
  const size = await attachmentStorage.sizeOf(original.uri)
  if (!size) throw new AttachRefused(t(ATTACHMENT_LOST_TEXT))
  validateAttachments([{ ...original, size }])
  return { ...original, size, id: randomUuid(), data: '' }
}
