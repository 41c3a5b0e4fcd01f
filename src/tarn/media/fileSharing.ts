// Determines the name of a shared file, and recognizes when the user closed the share sheet.
import { fileTypeOf } from '@tarn/shared/fileTypes'
import { removeInvisibleCharacters } from '@/i18n/invisibleCharacters'
import { extensionForMimeType, extensionOf } from '../files/fileKind'
import { isRecord } from '../tools/payloadValues'

const MAX_NAME_LENGTH = 80

/** Characters that some file systems don't allow in names. */
const FORBIDDEN_CHARACTERS = /[\\/:*?"<>|\n\t]+/g
/** Half of a surrogate pair that the length limit has split. */
const LEADING_LOW_SURROGATE = /^[\udc00-\udfff]/

const isMediaExtension = (extension: string) =>
  /^(?:image|video|audio)$/.test(fileTypeOf(extension)?.kind ?? '')

/**
 * Returns a name that every file system accepts. Adds an extension if the name has none and the MIME type has a usual
 * one. The end of an image's title, such as "A poster for Next.js", doesn't count as an extension.
 */
export function toSafeFileName(name: string, mimeType?: string): string {
  const visible = removeInvisibleCharacters(name).trim()
  const shortened = visible
    .replace(FORBIDDEN_CHARACTERS, '_')
    .slice(-MAX_NAME_LENGTH)
    .replace(LEADING_LOW_SURROGATE, '')
  // A name made only of periods would refer to a folder.
  const safe = /^\.*$/.test(shortened) ? 'file' : shortened
  const extension = extensionOf(visible)
  const usualExtension = extensionForMimeType(mimeType)
  const needsExtension = !extension || (isMediaExtension(usualExtension) && !isMediaExtension(extension))
  return needsExtension && usualExtension ? `${safe}.${usualExtension}` : safe
}

export function isShareCancelledError(failure: unknown): boolean {
  if (!isRecord(failure) && !(failure instanceof Error)) return false
  const { code, message, name } = failure as { code?: unknown; message?: unknown; name?: unknown }
  return /cancel|dismiss|abort/i.test(`${code} ${name}`) || /cancel|dismiss/i.test(String(message))
}
