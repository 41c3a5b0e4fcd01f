// Limits for attachments, and their MIME types.
import { t } from '@/i18n'
import { UserFacingError } from '@/i18n/failures/userFacingError'
import { mimeTypeFor, UNKNOWN_MIME_TYPE } from '@/tarn/files/fileKind'
import { type Attachment, MAX_ATTACHMENTS } from '@/tarn/outgoing/attachments'
import { tell } from '@/ui/dialogs/dialogQueue'

const MB = 1_048_576
export const MAX_IMAGE_BYTES = 10 * MB
export const MAX_FILE_BYTES = 25 * MB

/** Thrown if a file can't be attached. The message explains the reason to the user. */
export class AttachRefused extends UserFacingError {
  override name = 'AttachRefused'
}

export const isImage = ({ mimeType }: Pick<Attachment, 'mimeType'>) => mimeType.startsWith('image/')

export function limitFor(mimeType: string): number {
  return isImage({ mimeType }) ? MAX_IMAGE_BYTES : MAX_FILE_BYTES
}

/** Returns the error message for a file that exceeds its size limit, or null. */
export function tooLarge({ name, mimeType, size }: Pick<Attachment, 'name' | 'mimeType' | 'size'>) {
  const limit = limitFor(mimeType)
  if (size <= limit) return null
  const mb = limit / MB
  return t('{name} is larger than {mb} MB, the most Tarn takes for one attachment.', { name, mb })
}

export function validateAttachments(attachments: readonly Pick<Attachment, 'name' | 'mimeType' | 'size'>[]) {
  for (const attachment of attachments) {
    const refusal = tooLarge(attachment)
    if (refusal) throw new AttachRefused(refusal)
  }
}

/** Returns the files that are small enough to attach. A dialog lists the others. */
export function removeTooLargeFiles<File extends Pick<Attachment, 'name' | 'mimeType' | 'size'>>(
  files: readonly File[],
): File[] {
  const refusals = files.flatMap(file => tooLarge(file) ?? [])
  if (refusals.length > 0) tell(t('Could not attach'), refusals.join('\n'))
  return files.filter(file => tooLarge(file) === null)
}

export const showAttachmentLimitDialog = () =>
  tell(t('Attachment limit'), t('A message can carry up to {n} files.', { n: MAX_ATTACHMENTS }))

/** Returns only as many items as fit into the message. If some are left out, a dialog says so. */
export function truncateToAttachmentLimit<Item>(items: readonly Item[], maxItems: number): readonly Item[] {
  if (items.length > maxItems) showAttachmentLimitDialog()
  return items.slice(0, maxItems)
}

export function limitsLine(): string {
  return t('Up to {n} per message. Photos up to {image} MB, files up to {file} MB.', {
    n: MAX_ATTACHMENTS,
    image: MAX_IMAGE_BYTES / MB,
    file: MAX_FILE_BYTES / MB,
  })
}

/** Derives the MIME type from the file name if the picker doesn't provide one. */
export function mimeFor(fileName: string, reportedMimeType?: string): string {
  if (reportedMimeType && reportedMimeType !== UNKNOWN_MIME_TYPE) return reportedMimeType
  return mimeTypeFor(fileName)
}

export const isHeic = (mimeType: string) => /^image\/hei[cf]$/i.test(mimeType)
