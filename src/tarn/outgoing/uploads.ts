// Uploads attachments while the user is still writing. The files of a chat are uploaded one after another, so that a
// slow network finishes one file instead of starting eight.
import { detailedFailure } from '@/i18n/failures/detailedFailureText'
import { type Clock, type Stop, startResponseTimer } from '../clock'
import { connectionLostError, isConnectionError } from '../link/requestErrors'
import { ListenerSet } from '../listeners'
import type { UploadedRef } from '../live/projectAndThreadRecords'
import type { Attachment } from './attachments'

export type UploadState =
  | { readonly status: 'uploading'; readonly progress: number }
  | { readonly status: 'done'; readonly ref: UploadedRef }
  | {
      readonly status: 'failed'
      readonly error: string
      /** Set if the connection broke, so that another attempt may succeed. */
      readonly isConnectionLost?: true
    }

/** Uploads the files of one conversation. */
export interface AttachmentUploader {
  /** Files of the same conversation are uploaded in order. They don't wait for those of other conversations. */
  readonly conversationId: string
  upload(
    attachment: Attachment,
    onProgress: (share: number) => void,
    signal: AbortSignal,
  ): Promise<UploadedRef>
  /** Asks the computer to delete an uploaded file that no message will use. */
  cancel(ref: UploadedRef): Promise<unknown>
}

/** Thrown to all callers that wait for an upload when it is cancelled. It isn't shown to the user. */
export class UploadCancelled extends Error {
  override name = 'UploadCancelled'

  constructor() {
    super('Upload cancelled.')
  }
}

/**
 * Uploads without progress are aborted after this time. If the phone doesn't notice that its connection is lost, they
 * could otherwise hang for 15 minutes.
 */
export const UPLOAD_STALL_TIMEOUT_MS = 60_000

interface UploadTask {
  state: UploadState
  readonly uploader: AttachmentUploader
  readonly controller: AbortController
  readonly result: Promise<UploadedRef>
}

export class AttachmentUploads {
  private readonly tasks = new Map<string, UploadTask>()
  private readonly listeners = new ListenerSet()
  /** The last upload of each chat. The next one waits for it. */
  private readonly lastUploadByChat = new Map<string, Promise<unknown>>()
  private readonly clock: Clock
  private readonly deleteUploadedFile: (ref: UploadedRef) => void

  /** `deleteUploadedFile` asks the computer to delete a file that was uploaded before the app was restarted. */
  constructor(clock: Clock, deleteUploadedFile: (ref: UploadedRef) => void) {
    this.clock = clock
    this.deleteUploadedFile = deleteUploadedFile
  }

  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  /** Undefined if the upload was never started, if it was cancelled, or if the message was sent. */
  uploadStateOf(attachmentId: string): UploadState | undefined {
    return this.tasks.get(attachmentId)?.state
  }

  /** How much of these files has been uploaded, from 0 to 1. */
  uploadedFraction(attachments: readonly Attachment[]): number {
    let [uploadedBytes, totalBytes] = [0, 0]
    for (const { id, size, uploaded } of attachments) {
      const state = this.uploadStateOf(id)
      const share =
        state?.status === 'uploading' ? state.progress : uploaded || state?.status === 'done' ? 1 : 0
      totalBytes += size
      uploadedBytes += size * share
    }
    return totalBytes > 0 ? uploadedBytes / totalBytes : 0
  }

  /**
   * Starts to upload an attachment. If the same attachment is already uploaded or on its way, returns the result of
   * that upload.
   */
  startUpload(attachment: Attachment, uploader: AttachmentUploader): Promise<UploadedRef> {
    const existing = this.tasks.get(attachment.id)
    if (existing && existing.state.status !== 'failed') return existing.result
    if (attachment.uploaded) return Promise.resolve(attachment.uploaded)

    const previousUpload = this.lastUploadByChat.get(uploader.conversationId) ?? Promise.resolve()
    const task: UploadTask = {
      state: { status: 'uploading', progress: 0 },
      uploader,
      controller: new AbortController(),
      result: previousUpload.then(() => this.uploadAttachment(attachment, task)),
    }
    // Ignore a failure here, so that the next file can start. The state reports it, and so does the returned promise.
    this.lastUploadByChat.set(
      uploader.conversationId,
      task.result.catch(() => {}),
    )
    this.tasks.set(attachment.id, task)
    this.listeners.notify()
    return task.result
  }

  /** Rejects as soon as one of the uploads fails. */
  ensureUploaded(attachments: readonly Attachment[], uploader: AttachmentUploader): Promise<Attachment[]> {
    return Promise.all(
      attachments.map(async attachment => ({
        ...attachment,
        uploaded: attachment.uploaded ?? (await this.startUpload(attachment, uploader)),
      })),
    )
  }

  /** Aborts a running upload. If the upload has finished, asks the computer to delete the file. */
  cancelUpload({ id, uploaded }: Pick<Attachment, 'id' | 'uploaded'>): void {
    const task = this.tasks.get(id)
    if (!task) {
      if (uploaded) this.deleteUploadedFile(uploaded)
      return
    }
    this.tasks.delete(id)
    if (task.state.status === 'uploading') task.controller.abort()
    if (task.state.status === 'done') discardUpload(task, task.state.ref)
    this.listeners.notify()
  }

  /** Aborts all uploads. Unlike `cancelUpload`, this keeps finished files on the computer. */
  abortAllUploads(): void {
    for (const { controller } of this.tasks.values()) controller.abort()
    this.tasks.clear()
    this.listeners.notify()
  }

  /** Call this when the file's message has been sent. Unlike `cancelUpload`, this keeps the file on the computer. */
  forgetUpload(attachmentId: string): void {
    if (this.tasks.delete(attachmentId)) this.listeners.notify()
  }

  private async uploadAttachment(attachment: Attachment, task: UploadTask): Promise<UploadedRef> {
    const isWanted = () => this.tasks.get(attachment.id) === task
    const updateState = (state: UploadState) => {
      if (!isWanted()) return
      task.state = state
      this.listeners.notify()
    }
    if (!isWanted()) throw new UploadCancelled()
    const stallTimer = new StallTimer(this.clock, () => task.controller.abort())
    const onProgress = (share: number) => {
      stallTimer.restartStallTimer()
      updateState({ status: 'uploading', progress: Math.min(1, Math.max(0, share)) })
    }
    try {
      const ref = await task.uploader.upload(attachment, onProgress, task.controller.signal)
      if (!isWanted()) discardUpload(task, ref)
      updateState({ status: 'done', ref })
      if (isWanted()) return ref
    } catch (failure) {
      const reason = stallTimer.hasExpired ? connectionLostError() : failure
      updateState({
        status: 'failed',
        error: detailedFailure(reason),
        ...(isConnectionError(reason) && { isConnectionLost: true }),
      })
      if (isWanted()) throw reason
    } finally {
      stallTimer.stopStallTimer()
    }
    throw new UploadCancelled()
  }
}

/** Calls `onStall` when there has been no progress for too long. */
class StallTimer {
  hasExpired = false
  private stop: Stop = () => {}
  private readonly clock: Clock
  private readonly onStall: () => void

  constructor(clock: Clock, onStall: () => void) {
    this.clock = clock
    this.onStall = onStall
    this.restartStallTimer()
  }

  restartStallTimer(): void {
    this.stop()
    this.stop = startResponseTimer(this.clock, UPLOAD_STALL_TIMEOUT_MS, () => {
      this.hasExpired = true
      this.onStall()
    })
  }

  stopStallTimer(): void {
    this.stop()
  }
}

/**
 * Asks the computer to delete an uploaded file. Errors are ignored, because the uploader itself remembers which files
 * it still has to delete.
 */
function discardUpload({ uploader }: UploadTask, ref: UploadedRef): void {
  uploader.cancel(ref).catch(() => {})
}

interface UploadSummary {
  uploading: number
  failed: number
  /** Average progress of the running uploads. 1 if there are none. */
  progress: number
}

export function uploadSummary(states: readonly (UploadState | undefined)[]): UploadSummary {
  const shares = states.flatMap(state => (state?.status === 'uploading' ? state.progress : []))
  const total = shares.reduce((sum, share) => sum + share, 0)
  return {
    uploading: shares.length,
    failed: states.filter(state => state?.status === 'failed').length,
    progress: shares.length > 0 ? total / shares.length : 1,
  }
}
