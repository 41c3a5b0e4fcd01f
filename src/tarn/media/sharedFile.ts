// Under which name a file leaves the app, and how a share sheet tells that the user thought better of it.
import { onlyVisible } from '@/i18n/visibleText'
import { extensionFor, extensionOf } from '../files/kinds'
import { isRecord } from '../tools/payload'

const LONGEST_NAME = 80

/** What one file system or another doesn't take. */
const REFUSED = /[\\/:*?"<>|\n\t]+/g
/** Cut off by the limit. */
const HALF_LETTER = /^[\udc00-\udfff]/

/** A name that every system takes, with an extension where the type tells one. */
export function sharedName(name: string, mimeType?: string): string {
  const visible = onlyVisible(name).trim()
  const written = visible.replace(REFUSED, '_').slice(-LONGEST_NAME).replace(HALF_LETTER, '')
  // Points alone would name a folder.
  const safe = /^\.*$/.test(written) ? 'file' : written
  const extension = extensionOf(visible) ? '' : extensionFor(mimeType)
  return extension ? `${safe}.${extension}` : safe
}

export function isShareCancelledError(failure: unknown): boolean {
  if (!isRecord(failure) && !(failure instanceof Error)) return false
  const { code, message, name } = failure as { code?: unknown; message?: unknown; name?: unknown }
  return /cancel|dismiss|abort/i.test(`${code} ${name}`) || /cancel|dismiss/i.test(String(message))
}
