// Pictures are brought to a size and a format that travel quickly and that every agent can read.
import { t } from '@/i18n'
import { files } from '@/platform/files'
import type { PickedPhoto } from '@/platform/photoPicker'
import { smallerCopy } from '@/platform/pictures'
import { randomUuid } from '@/platform/random'
import type { Attachment } from '@/tarn/outgoing/attachments'
import { LOST_FILE } from '@/tarn/outgoing/keptFiles'
import { AttachRefused, MAX_IMAGE_BYTES, mimeFor, validateAttachments } from './limits'

/**
 * Applies to the longer side alone; the shorter side isn't checked against it.
 */
const LONGEST_SIDE = 2048
const QUALITY = 0.85
const SMALL_BYTES = 1_572_864
const READABLE = new Set(['image/png', 'image/jpeg', 'image/gif', 'image/webp'])

interface PictureOptions {
  id?: string
  /** Keeps the full-size picture beside its copy, in case the user wants to send it. Default true. */
  keepOriginal?: boolean
}

export async function fromPhoto(
  photo: PickedPhoto,
  { id = randomUuid(), keepOriginal = true }: PictureOptions = {},
): Promise<Attachment> {
  const { uri, width, height, fileName, fileSize } = photo
  const mimeType = photo.mimeType ?? mimeFor(fileName ?? '')
  const name = fileName ?? photoName(mimeType)
  // Without a fileSize a picture counts as unreadable here, so it's copied and never gets an
  // original.
  const isReadable = READABLE.has(mimeType) && fileSize !== undefined
  const longest = Math.max(width, height)
  // All three must hold to skip the copy: a readable type, few enough bytes and neither side over
  // the limit. A PNG of 1000 × 3000 is still copied, because 3000 exceeds 2048.
  if (isReadable && fileSize <= SMALL_BYTES && longest <= LONGEST_SIDE) {
    return { id, name, mimeType, size: (await files.sizeOf(uri)) ?? fileSize, uri, data: '' }
  }
  const side = width >= height ? 'width' : 'height'
  // Naming one side only leaves the other to follow: 4000 × 3000 asks for a width of 2048. If
  // nothing exceeds the limit this is false, and spreading false adds no side.
  const scale = longest > LONGEST_SIDE && { [side]: LONGEST_SIDE }
  const copy = await smallerCopy(uri, { ...scale, quality: QUALITY })
  const hasOriginal = keepOriginal && isReadable && fileSize <= MAX_IMAGE_BYTES
  // The ending follows the copy's format: "2.heic" becomes "2.jpg", and a picture without a name
  // "photo.jpg".
  return {
    id,
    name: `${fileName?.replace(/\.[^.]*$/, '') || 'photo'}.${copy.mimeType === 'image/png' ? 'png' : 'jpg'}`,
    mimeType: copy.mimeType,
    size: (await files.sizeOf(copy.uri)) ?? 0,
    uri: copy.uri,
    data: '',
    ...(hasOriginal && { original: { uri, name, mimeType, size: fileSize } }),
  }
}

export const photoName = (mimeType: string) => `photo.${mimeType.slice(mimeType.indexOf('/') + 1)}`

/** The full-size picture that a smaller copy was made from. */
export async function withOriginal(attachment: Attachment): Promise<Attachment> {
  const { original } = attachment
  if (!original) return attachment
  const size = await files.sizeOf(original.uri)
  // Both an absent size and 0 count as lost.
  if (!size) throw new AttachRefused(t(LOST_FILE))
  validateAttachments([{ ...original, size }])
  // Gets an id of its own, different from that of the smaller copy.
  return { ...original, size, id: randomUuid(), data: '' }
}
