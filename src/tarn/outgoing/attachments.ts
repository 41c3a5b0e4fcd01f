// A file or picture on its way to the computer, and the forms in which it travels.
import type { AttachmentToUpload } from '../adapter/uploads'
import type { UploadedRef } from '../live/records'
import { isRecord } from '../tools/payloadValues'

/** How many files one message can carry. */
export const MAX_ATTACHMENTS = 8

export interface Attachment {
  /** Unique on this phone: the same photo in two messages is two attachments. */
  id: string
  name: string
  mimeType: string
  /** Bytes; 0 while unknown. */
  size: number
  /** Where the content can be read in this run of the app. */
  uri: string
  /** Base64, perhaps with a data-URL head; empty for a file, which is never held in memory. */
  data: string
  /** The picked file is still being prepared. */
  pending?: true
  /** With it the content need not be read again. */
  uploaded?: UploadedRef
  /** The full picture beside a smaller copy. */
  original?: { uri: string; name: string; mimeType: string; size: number }
  /** The name under which the phone keeps the content until the message has arrived. */
  outboxFile?: string
  /** The photo of the phone's library that it was made from. */
  photoId?: string
}

/** An attachment as it was stored, or null for anything that could not be shown or sent. */
export function parseAttachment(storedAttachment: unknown): Attachment | null {
  if (!isRecord(storedAttachment)) return null
  const { id, name, mimeType, size, uri } = storedAttachment
  const texts = [id, name, mimeType, uri]
  if (!texts.every(text => typeof text === 'string') || typeof size !== 'number') return null
  return { data: '', ...storedAttachment } as Attachment
}

export function toWire(attachments: readonly Attachment[]): AttachmentToUpload[] {
  return attachments.map(({ name, mimeType, data, uploaded, uri, size }) => {
    if (uploaded) return { name, mimeType, data: '', uploaded }
    return data ? { name, mimeType, data } : { name, mimeType, data, file: { uri, size } }
  })
}
