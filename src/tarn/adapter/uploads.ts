// Photos and files travel to the computer before the message that refers to them.
import { copy } from '../copy'
import { dropped, TarnRpcError } from '../link/failures'
import type { UploadedRef } from '../live/records'
import { uploadedRef, type WireAttachment } from '../outgoing/attachments'
import { isRecord } from '../tools/payload'
import type { TarnAdapter } from './tarnAdapter'
import { unavailable } from './unavailable'

export interface FileToUpload {
  url: string
  headers: Record<string, string>
  /** A file on the phone goes straight from its disk. */
  body: Uint8Array<ArrayBuffer> | { uri: string }
  signal?: AbortSignal
  /** A share from 0 to 1. */
  onProgress?: (share: number) => void
}

/** Posts the bytes and gives the answer, whatever its status. Rejects when there is none, or when aborted. */
export type UploadFile = (file: FileToUpload) => Promise<{ status: number; text: string }>

export interface UploadOptions {
  onProgress?: (share: number) => void
  signal?: AbortSignal
}

/** One after the other, so that only one lies in memory as bytes. The first failure ends it. */
export async function uploadAll(
  adapter: TarnAdapter,
  threadId: string,
  attachments: readonly WireAttachment[] = [],
): Promise<UploadedRef[]> {
  const refs: UploadedRef[] = []
  for (const attachment of attachments) {
    refs.push(attachment.uploaded ?? (await uploadOne(adapter, threadId, attachment)))
  }
  return refs
}

export async function uploadOne(
  { credentials, phone }: TarnAdapter,
  threadId: string,
  attachment: WireAttachment,
  { onProgress, signal }: UploadOptions = {},
): Promise<UploadedRef> {
  const { name, mimeType } = attachment
  const { body, size } = contentOf(attachment)
  const type = mimeType.startsWith('image/') ? 'image' : 'file'
  const query = new URLSearchParams({ type, threadId, name, mimeType })
  const cancelled = () => new TarnRpcError(copy.uploadCancelled)
  if (signal?.aborted) throw cancelled()
  const answer = await phone
    .upload({
      url: `${credentials.origin}/api/attachments/upload?${query}`,
      headers: { authorization: `Bearer ${credentials.bearer}`, 'content-type': mimeType },
      body,
      ...(signal && { signal }),
      ...(onProgress && { onProgress }),
    })
    .catch(() => {
      throw signal?.aborted ? cancelled() : dropped()
    })
  const reply = answer.status >= 200 && answer.status < 300 ? parsed(answer.text) : null
  if (!reply) throw new TarnRpcError(copy.uploadRefused(name, answer.status))
  onProgress?.(1)
  return uploadedRef({ name, mimeType, size }, reply)
}

/** An upload that the computer no longer knows is as good as cancelled. */
export async function cancelUpload(
  { credentials, phone }: TarnAdapter,
  attachmentId: string,
): Promise<Record<never, never>> {
  const reply = await phone.fetch(`${credentials.origin}/api/attachments/cancel`, {
    method: 'POST',
    headers: { authorization: `Bearer ${credentials.bearer}`, 'content-type': 'application/json' },
    body: JSON.stringify({ attachmentId }),
  })
  if (!reply.ok && reply.status !== 404 && reply.status !== 409) throw unavailable()
  return {}
}

/** Null unless it names the stored file: a message can't refer to one without an id. */
function parsed(text: string): object | null {
  try {
    const reply: unknown = JSON.parse(text)
    return isRecord(reply) && (reply.id ?? reply.attachmentId) != null ? reply : null
  } catch {
    return null
  }
}

function contentOf({ data, file }: WireAttachment): { body: FileToUpload['body']; size: number } {
  if (file) return { body: { uri: file.uri }, size: file.size }
  const body = bytesOf(data)
  return { body, size: body.byteLength }
}

function bytesOf(data: string): Uint8Array<ArrayBuffer> {
  const binary = atob(data.startsWith('data:') ? data.slice(data.indexOf(',') + 1) : data)
  const bytes = new Uint8Array(binary.length)
  for (let place = 0; place < binary.length; place++) bytes[place] = binary.charCodeAt(place)
  return bytes
}
