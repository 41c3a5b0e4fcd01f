// The contents of attachments lie on the phone's disk until their message has arrived.
import { t } from '@/i18n'
import { UserFacingError } from '@/i18n/failures/userFacingError'
import type { Attachment } from './attachments'

/** Files by name: where they lie changes with every update of the app, and in a browser with every run. */
export interface FileStore {
  /** Copies what can be read at the address. */
  save(name: string, uri: string): Promise<void>
  /** Null when nothing is kept under the name. */
  uriOf(name: string): Promise<string | null>
  remove(name: string): Promise<void>
  names(): Promise<string[]>
}

export const ATTACHMENT_LOST_TEXT = "The file you chose didn't reach Tarn. Choose it again."

/** A message must not go out without a file that it promises. */
export class AttachmentLostError extends UserFacingError {
  override name = 'FileLost'
  readonly attachmentId: string

  constructor(attachmentId: string) {
    super(t(ATTACHMENT_LOST_TEXT))
    this.attachmentId = attachmentId
  }
}

/** The attachment with an address that can be read in this run of the app. */
export async function resolveReadableUri(fileStore: FileStore, attachment: Attachment): Promise<Attachment> {
  const { id, outboxFile, data } = attachment
  if (data) return attachment
  const uri = outboxFile ? await fileStore.uriOf(outboxFile) : attachment.uri
  if (!uri) throw new AttachmentLostError(id)
  return { ...attachment, uri }
}

/** The longest content, in characters, that is stored with its message: the store rewrites it on every change. */
const MAX_INLINE_CHARS = 65_536

/** Whether the content outlives the app. */
export function isContentSaved({ uploaded, outboxFile, data }: Attachment): boolean {
  return Boolean(uploaded || outboxFile || (data && data.length <= MAX_INLINE_CHARS))
}

/** Copies the content to where it outlives the app and its picker. */
export async function saveContent(fileStore: FileStore, attachment: Attachment): Promise<Attachment> {
  const { id, uri, data, mimeType } = attachment
  if (isContentSaved(attachment)) return attachment
  const name = id.replace(/[^\w.-]/g, '_')
  try {
    await fileStore.save(name, data ? `data:${mimeType};base64,${data.slice(data.indexOf(',') + 1)}` : uri)
    return { ...attachment, uri: (await fileStore.uriOf(name)) ?? uri, data: '', outboxFile: name }
  } catch {
    // A full disk: the message can still go now, from where its file lies.
    return attachment
  }
}

export function deleteSavedContent(fileStore: FileStore, attachments: readonly Attachment[]): void {
  for (const { outboxFile } of attachments) {
    // What can't be deleted now goes with the next sweep.
    if (outboxFile) fileStore.remove(outboxFile).catch(() => {})
  }
}
