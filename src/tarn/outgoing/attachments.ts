// A file or picture on its way to the computer, and the forms in which it travels.
import type { UploadedRef } from '../live/records'
import { isRecord } from '../tools/payload'

export interface Attachment {
  /** Unique in its message. */
  id: string
  name: string
  mimeType: string
  /** Bytes; 0 while unknown. */
  size: number
  uri: string
  /** Base64, perhaps with a data-URL head. Empty while `pending`, and once the content lies elsewhere. */
  data: string
  /** The picked file is still being read. */
  pending?: true
  /** With it the content need not be read again. */
  uploaded?: UploadedRef
  /** The full picture beside a smaller copy. */
  original?: { uri: string; name: string; mimeType: string; size: number }
  /** Where the outbox keeps the content. */
  outboxFile?: string
}

export interface WireAttachment {
  name: string
  mimeType: string
  data: string
  uploaded?: UploadedRef
}

export function toWire(attachments: readonly Attachment[]): WireAttachment[] {
  return attachments.map(({ name, mimeType, data, uploaded }) =>
    uploaded ? { name, mimeType, data: '', uploaded } : { name, mimeType, data },
  )
}

/** What a message refers to, made from the computer's answer to the upload. */
export function uploadedRef(
  { name, mimeType, size }: Pick<Attachment, 'name' | 'mimeType' | 'size'>,
  reply: unknown,
): UploadedRef {
  const answer = isRecord(reply) ? reply : {}
  return {
    type: mimeType.startsWith('image/') ? 'image' : 'file',
    id: String(answer.id ?? answer.attachmentId ?? ''),
    name: String(answer.name ?? name),
    mimeType: String(answer.mimeType ?? mimeType),
    sizeBytes: Number(answer.sizeBytes ?? size),
  }
}
