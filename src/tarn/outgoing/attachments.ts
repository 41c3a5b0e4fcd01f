// A file or image that is sent to the computer, and the formats in which it is sent.
import type { AttachmentToUpload } from '../adapter/attachmentUploads'
import type { UploadedRef } from '../live/projectAndThreadRecords'
import { isRecord } from '../tools/payloadValues'

/** How many files one message can carry. */
export const MAX_ATTACHMENTS = 8

export interface Attachment {
  /** Unique on this phone. The same photo in two messages has two ids. */
  id: string
  name: string
  mimeType: string
  /** Size in bytes. 0 if it isn't known yet. */
  size: number
  /** Where the content can be read. Only valid until the app is restarted. Empty while an image is being pasted. */
  uri: string
  /**
   * The content in Base64, which may start with a data URL prefix. Empty for files, whose content is never loaded into
   * memory.
   */
  data: string
  /** Set while the chosen file is still being prepared. */
  pending?: true
  /** Set after the upload. The content then doesn't have to be read again. */
  uploaded?: UploadedRef
  /** The full-size image, if the attachment is a smaller copy of it. */
  original?: { uri: string; name: string; mimeType: string; size: number }
  /** Name of the file in which the phone stores the content until the message has arrived. */
  outboxFile?: string
  /** Id of the photo in the phone's library from which the attachment was made. */
  photoId?: string
}

/** Returns the number of bytes in a Base64 data URL. Some computers refuse a message if the size of a file is wrong. */
export function sizeOfDataUrl(dataUrl: string): number {
  const padding = dataUrl.endsWith('==') ? 2 : dataUrl.endsWith('=') ? 1 : 0
  return Math.floor(((dataUrl.length - dataUrl.indexOf(',') - 1) * 3) / 4) - padding
}

/** Parses a stored attachment. Returns null if the attachment couldn't be shown or sent. */
export function parseAttachment(storedAttachment: unknown): Attachment | null {
  if (!isRecord(storedAttachment)) return null
  const { id, name, mimeType, size, uri } = storedAttachment
  const texts = [id, name, mimeType, uri]
  if (!texts.every(text => typeof text === 'string') || typeof size !== 'number') return null
  return { data: '', ...storedAttachment } as Attachment
}

/** Returns the attachments as the adapter uploads them. The content is left out of those that are already uploaded. */
export function toWire(attachments: readonly Attachment[]): AttachmentToUpload[] {
  return attachments.map(({ name, mimeType, data, uploaded, uri, size }) => {
    if (uploaded) return { name, mimeType, data: '', uploaded }
    return data ? { name, mimeType, data } : { name, mimeType, data, file: { uri, size } }
  })
}
