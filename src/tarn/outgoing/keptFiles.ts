// The contents of attachments lie on the phone's disk until their message has arrived.
import { t } from '@/i18n'
import { OwnFailure } from '@/i18n/failures/ownFailure'
import type { Attachment } from './attachments'

/** Files by name: where they lie changes with every update of the app, and in a browser with every run. */
export interface KeptFiles {
  /** Copies what can be read at the address. */
  keep(name: string, uri: string): Promise<void>
  /** Null when nothing is kept under the name. */
  uriOf(name: string): Promise<string | null>
  remove(name: string): Promise<void>
  names(): Promise<string[]>
}

export const LOST_FILE = "The file you chose didn't reach Tarn. Choose it again."

/** A message must not go out without a file that it promises. */
export class FileLost extends OwnFailure {
  override name = 'FileLost'
  readonly attachmentId: string

  constructor(attachmentId: string) {
    super(t(LOST_FILE))
    this.attachmentId = attachmentId
  }
}

/** The attachment with an address that can be read in this run of the app. */
export async function readable(files: KeptFiles, attachment: Attachment): Promise<Attachment> {
  const { id, outboxFile, data } = attachment
  if (data) return attachment
  const uri = outboxFile ? await files.uriOf(outboxFile) : attachment.uri
  if (!uri) throw new FileLost(id)
  return { ...attachment, uri }
}

/** The longest content, in characters, that is stored with its message: the store rewrites it on every change. */
const INLINE_LIMIT = 65_536

/** Whether the content outlives the app. */
export function isSafe({ uploaded, outboxFile, data }: Attachment): boolean {
  return Boolean(uploaded || outboxFile || (data && data.length <= INLINE_LIMIT))
}

/** Copies the content to where it outlives the app and its picker. */
export async function keepContent(files: KeptFiles, attachment: Attachment): Promise<Attachment> {
  const { id, uri, data, mimeType } = attachment
  if (isSafe(attachment)) return attachment
  const name = id.replace(/[^\w.-]/g, '_')
  try {
    await files.keep(name, data ? `data:${mimeType};base64,${data.slice(data.indexOf(',') + 1)}` : uri)
    return { ...attachment, uri: (await files.uriOf(name)) ?? uri, data: '', outboxFile: name }
  } catch {
    // A full disk: the message can still go now, from where its file lies.
    return attachment
  }
}

export function letGoOf(files: KeptFiles, attachments: readonly Attachment[]): void {
  for (const { outboxFile } of attachments) {
    // What can't be deleted now goes with the next sweep.
    if (outboxFile) files.remove(outboxFile).catch(() => {})
  }
}
