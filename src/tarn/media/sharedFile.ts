// Under which name a file leaves the app, and how a share sheet tells that the user thought better of it.
import { removeInvisibleCharacters } from '@/i18n/visibleText'
import { extensionForMimeType, extensionOf } from '../files/fileKind'
import { isRecord } from '../tools/payloadValues'

const MAX_NAME_LENGTH = 80

/** What one file system or another doesn't take. */
const FORBIDDEN_CHARACTERS = /[\\/:*?"<>|\n\t]+/g
/** Cut off by the limit. */
const LEADING_LOW_SURROGATE = /^[\udc00-\udfff]/

/** A name that every system takes, with an extension where the type tells one. */
export function toSafeFileName(name: string, mimeType?: string): string {
  const visible = removeInvisibleCharacters(name).trim()
  const shortened = visible
    .replace(FORBIDDEN_CHARACTERS, '_')
    .slice(-MAX_NAME_LENGTH)
    .replace(LEADING_LOW_SURROGATE, '')
  // Points alone would name a folder.
  const safe = /^\.*$/.test(shortened) ? 'file' : shortened
  const extension = extensionOf(visible) ? '' : extensionForMimeType(mimeType)
  return extension ? `${safe}.${extension}` : safe
}

export function isShareCancelledError(failure: unknown): boolean {
  if (!isRecord(failure) && !(failure instanceof Error)) return false
  const { code, message, name } = failure as { code?: unknown; message?: unknown; name?: unknown }
  return /cancel|dismiss|abort/i.test(`${code} ${name}`) || /cancel|dismiss/i.test(String(message))
}
