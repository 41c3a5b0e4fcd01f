// Uploads photos and files to the computer, before the message that refers to them is sent.
import type { Stop } from '../clock'
import { connectionLostError, TarnRpcError } from '../link/requestErrors'
import type { UploadedRef } from '../live/projectAndThreadRecords'
import { id as fileId, number, optional, readJson, record, text } from '../shapes/shapes'
import { copy } from '../words/userFacingCopy'
import type { ComputerClient, FileToUpload } from './computerClient'
import { unavailableOnPhoneError } from './unavailableOnPhoneError'

/** A photo or file, in the format for uploads. */
export interface AttachmentToUpload {
  name: string
  mimeType: string
  /** The content in Base64, or a data URL. */
  data: string
  /** Set if the file is already on the computer. */
  uploaded?: UploadedRef
  /** The file to send directly from disk. `data` is then ignored. */
  file?: { uri: string; size: number }
}

export interface AttachmentUploadOptions {
  onProgress?: (share: number) => void
  signal?: AbortSignal
}

/** The computer's response. Newer versions send `id`, older ones `attachmentId`. */
const uploadResponse = record({
  id: optional(fileId),
  attachmentId: optional(fileId),
  name: optional(text),
  mimeType: optional(text),
  sizeBytes: optional(number),
})

/** Uploads one file after the other, so that only one is in memory. Stops at the first failure. */
export async function uploadAll(
  computer: ComputerClient,
  threadId: string,
  attachments: readonly AttachmentToUpload[] = [],
): Promise<UploadedRef[]> {
  const refs: UploadedRef[] = []
  for (const attachment of attachments) {
    refs.push(attachment.uploaded ?? (await uploadOne(computer, threadId, attachment)))
  }
  return refs
}

/** If an upload makes no progress for this long after a reconnect, it is started again. */
const STALL_TIMEOUT_MS = 5000

/**
 * Uploads a file, and starts again if the upload fails or hangs after the link has connected again. The upload still
 * uses the old connection. If that one has broken without an error, the upload would hang for minutes.
 */
async function uploadWithRestart(
  { link, phone }: Pick<ComputerClient, 'link' | 'phone'>,
  file: FileToUpload,
): Promise<{ status: number; text: string }> {
  const attempt = new AbortController()
  const abort = () => attempt.abort()
  let hasNewConnection = false
  let stopTimer: Stop | undefined
  const stopListening = link.onNewConnection(() => {
    hasNewConnection = true
    stopTimer?.()
    stopTimer = phone.clock.after(STALL_TIMEOUT_MS, abort)
  })
  const onProgress = (share: number) => {
    stopTimer?.()
    file.onProgress?.(share)
  }
  file.signal?.addEventListener('abort', abort)
  try {
    return await phone.upload({ ...file, signal: attempt.signal, onProgress })
  } catch (failure) {
    if (!hasNewConnection || file.signal?.aborted) throw failure
  } finally {
    stopTimer?.()
    stopListening()
    file.signal?.removeEventListener('abort', abort)
  }
  return uploadWithRestart({ link, phone }, file)
}

export async function uploadOne(
  computer: ComputerClient,
  threadId: string,
  attachment: AttachmentToUpload,
  { onProgress, signal }: AttachmentUploadOptions = {},
): Promise<UploadedRef> {
  const { credentials } = computer
  const { name, mimeType } = attachment
  const { body, size } = contentOf(attachment)
  const type = mimeType.startsWith('image/') ? 'image' : 'file'
  const query = new URLSearchParams({ type, threadId, name, mimeType })
  const cancelledError = () => new TarnRpcError(copy.uploadCancelled)
  if (signal?.aborted) throw cancelledError()
  const response = await uploadWithRestart(computer, {
    url: `${credentials.origin}/api/attachments/upload?${query}`,
    headers: { authorization: `Bearer ${credentials.bearer}`, 'content-type': mimeType },
    body,
    ...(signal && { signal }),
    ...(onProgress && { onProgress }),
  }).catch(() => {
    throw signal?.aborted ? cancelledError() : connectionLostError()
  })
  const isAccepted = response.status >= 200 && response.status < 300
  const uploadedFile = isAccepted ? readJson(uploadResponse, response.text, 'attachments/upload') : null
  const id = uploadedFile?.id ?? uploadedFile?.attachmentId
  // Without an id, no message could refer to the file.
  if (!uploadedFile || !id) throw new TarnRpcError(copy.uploadRefused(name, response.status))
  onProgress?.(1)
  return {
    type,
    id,
    name: uploadedFile.name ?? name,
    mimeType: uploadedFile.mimeType ?? mimeType,
    sizeBytes: uploadedFile.sizeBytes ?? size,
  }
}

/** Cancels an upload. This also succeeds if the computer no longer knows the upload. */
export async function cancelUpload(
  { credentials, phone }: ComputerClient,
  attachmentId: string,
): Promise<Record<never, never>> {
  const response = await phone.fetch(`${credentials.origin}/api/attachments/cancel`, {
    method: 'POST',
    headers: { authorization: `Bearer ${credentials.bearer}`, 'content-type': 'application/json' },
    body: JSON.stringify({ attachmentId }),
  })
  if (!response.ok && response.status !== 404 && response.status !== 409) throw unavailableOnPhoneError()
  return {}
}

function contentOf({ data, file }: AttachmentToUpload): { body: FileToUpload['body']; size: number } {
  if (file) return { body: { uri: file.uri }, size: file.size }
  const body = bytesOf(data)
  return { body, size: body.byteLength }
}

function bytesOf(data: string): Uint8Array<ArrayBuffer> {
  const binary = atob(data.startsWith('data:') ? data.slice(data.indexOf(',') + 1) : data)
  const bytes = new Uint8Array(binary.length)
  for (let index = 0; index < binary.length; index++) bytes[index] = binary.charCodeAt(index)
  return bytes
}
