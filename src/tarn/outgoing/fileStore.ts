// Stores the contents of attachments on the phone until their message has arrived.
import { t } from '@/i18n'
import { UserFacingError } from '@/i18n/failures/userFacingError'
import type { Attachment } from './attachments'

/**
 * Files are identified by name, because their location changes with every update of the app, and in browsers with every
 * start.
 */
export interface FileStore {
  /** Copies the content at this URI. */
  save(name: string, uri: string): Promise<void>
  /** Null if there is no file with this name. */
  uriOf(name: string): Promise<string | null>
  remove(name: string): Promise<void>
  names(): Promise<string[]>
  /** Size of the content at this URI in bytes. Null if it can't be read. */
  sizeOf(uri: string): Promise<number | null>
}

export const ATTACHMENT_LOST_TEXT = "The file you chose didn't reach Tarn. Choose it again."

/** Thrown if an attachment's content is missing. The message must not be sent without it. */
export class AttachmentLostError extends UserFacingError {
  override name = 'FileLost'
  readonly attachmentId: string

  constructor(attachmentId: string) {
    super(t(ATTACHMENT_LOST_TEXT))
    this.attachmentId = attachmentId
  }
}

/** Returns the attachment with a URI that can be read until the app is restarted. */
export async function withReadableUri(fileStore: FileStore, attachment: Attachment): Promise<Attachment> {
  const { id, outboxFile, data } = attachment
  if (data) return attachment
  const uri = outboxFile ? await fileStore.uriOf(outboxFile) : attachment.uri
  // If the content couldn't be saved, the original file may be gone.
  const isReadable = uri && (outboxFile || (await fileStore.sizeOf(uri)) !== null)
  if (!isReadable) throw new AttachmentLostError(id)
  return { ...attachment, uri }
}

/**
 * Maximum number of characters that are stored within a message. Longer content is stored in a file, because every
 * change writes the complete message again.
 */
const MAX_INLINE_CHARS = 65_536

/** Whether the content will survive a restart of the app. */
export function isContentSaved({ uploaded, outboxFile, data }: Attachment): boolean {
  return Boolean(uploaded || outboxFile || (data && data.length <= MAX_INLINE_CHARS))
}

/** Copies the content to a place where it survives a restart. The original file may be deleted after it was picked. */
export async function saveContent(fileStore: FileStore, attachment: Attachment): Promise<Attachment> {
  const { id, uri, data, mimeType } = attachment
  if (isContentSaved(attachment)) return attachment
  const name = id.replace(/[^\w.-]/g, '_')
  try {
    await fileStore.save(name, data ? `data:${mimeType};base64,${data.slice(data.indexOf(',') + 1)}` : uri)
    return { ...attachment, uri: (await fileStore.uriOf(name)) ?? uri, data: '', outboxFile: name }
  } catch {
    // The disk may be full. The message can still be sent now, from the original file.
    return attachment
  }
}

export function deleteSavedContent(fileStore: FileStore, attachments: readonly Attachment[]): void {
  for (const { outboxFile } of attachments) {
    // If the file can't be deleted now, the next cleanup deletes it.
    if (outboxFile) fileStore.remove(outboxFile).catch(() => {})
  }
}
