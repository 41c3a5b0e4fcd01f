// Attachments travel to the computer while the user still writes. Each travels once, however many wait for it, and
// those of a chat one after the other, so that a slow network finishes one instead of beginning eight.
import { detailedFailure } from '@/i18n/failures/detailedFailure'
import type { Clock, Stop } from '../clock'
import { connectionLostError } from '../link/failures'
import { Listeners } from '../listeners'
import type { UploadedRef } from '../live/records'
import type { Attachment } from './attachments'

export type UploadState =
  | { readonly status: 'uploading'; readonly progress: number }
  | { readonly status: 'done'; readonly ref: UploadedRef }
  | { readonly status: 'failed'; readonly error: string }

/** The way to the computer for one conversation. */
export interface AttachmentUploader {
  /** Its files keep their order. Those of other chats don't wait for them. */
  readonly conversationId: string
  upload(
    attachment: Attachment,
    onProgress: (share: number) => void,
    signal: AbortSignal,
  ): Promise<UploadedRef>
  /** Lets the computer drop what no message will refer to. */
  cancel(ref: UploadedRef): Promise<unknown>
}

/** Nobody wants the upload any more. Ends what waited for it, without a word to the user. */
export class UploadCancelled extends Error {
  override name = 'UploadCancelled'

  constructor() {
    super('Upload cancelled.')
  }
}

/** A network that was left without a word lets a transfer hang for a quarter of an hour. */
export const UPLOAD_STALL_TIMEOUT_MS = 60_000

interface Transfer {
  state: UploadState
  readonly uploader: AttachmentUploader
  readonly controller: AbortController
  readonly result: Promise<UploadedRef>
}

export class AttachmentUploads {
  private readonly transfers = new Map<string, Transfer>()
  private readonly listeners = new Listeners()
  /** By the chat. */
  private readonly lastUploadByChat = new Map<string, Promise<unknown>>()
  private readonly clock: Clock

  constructor(clock: Clock) {
    this.clock = clock
  }

  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  /** None for an attachment that was never started, or that was cancelled or sent. */
  uploadStateOf(attachmentId: string): UploadState | undefined {
    return this.transfers.get(attachmentId)?.state
  }

  /** How much of these files has travelled, from 0 to 1. */
  uploadedFraction(attachments: readonly Attachment[]): number {
    let [travelled, all] = [0, 0]
    for (const { id, size, uploaded } of attachments) {
      const state = this.uploadStateOf(id)
      const share =
        state?.status === 'uploading' ? state.progress : uploaded || state?.status === 'done' ? 1 : 0
      all += size
      travelled += size * share
    }
    return all > 0 ? travelled / all : 0
  }

  /** Joins an upload of the same attachment that is under way or done. */
  startUpload(attachment: Attachment, uploader: AttachmentUploader): Promise<UploadedRef> {
    const known = this.transfers.get(attachment.id)
    if (known && known.state.status !== 'failed') return known.result
    if (attachment.uploaded) return Promise.resolve(attachment.uploaded)

    const before = this.lastUploadByChat.get(uploader.conversationId) ?? Promise.resolve()
    const transfer: Transfer = {
      state: { status: 'uploading', progress: 0 },
      uploader,
      controller: new AbortController(),
      result: before.then(() => this.uploadAttachment(attachment, transfer)),
    }
    // Failures are told by the state; whoever waits hears of them besides.
    this.lastUploadByChat.set(
      uploader.conversationId,
      transfer.result.catch(() => {}),
    )
    this.transfers.set(attachment.id, transfer)
    this.listeners.notify()
    return transfer.result
  }

  /** Fails as soon as one of them does. */
  ensureUploaded(attachments: readonly Attachment[], uploader: AttachmentUploader): Promise<Attachment[]> {
    return Promise.all(
      attachments.map(async attachment => ({
        ...attachment,
        uploaded: attachment.uploaded ?? (await this.startUpload(attachment, uploader)),
      })),
    )
  }

  /** Ends a running upload, and lets the computer drop a finished one. */
  cancelUpload(attachmentId: string): void {
    const transfer = this.transfers.get(attachmentId)
    if (!transfer) return
    this.transfers.delete(attachmentId)
    if (transfer.state.status === 'uploading') transfer.controller.abort()
    if (transfer.state.status === 'done') discardUpload(transfer, transfer.state.ref)
    this.listeners.notify()
  }

  /** Its message refers to it now. */
  forgetUpload(attachmentId: string): void {
    if (this.transfers.delete(attachmentId)) this.listeners.notify()
  }

  private async uploadAttachment(attachment: Attachment, transfer: Transfer): Promise<UploadedRef> {
    const isWanted = () => this.transfers.get(attachment.id) === transfer
    const show = (state: UploadState) => {
      if (!isWanted()) return
      transfer.state = state
      this.listeners.notify()
    }
    if (!isWanted()) throw new UploadCancelled()
    const stallTimer = new StallTimer(this.clock, () => transfer.controller.abort())
    const onProgress = (share: number) => {
      stallTimer.restartStallTimer()
      show({ status: 'uploading', progress: Math.min(1, Math.max(0, share)) })
    }
    try {
      const ref = await transfer.uploader.upload(attachment, onProgress, transfer.controller.signal)
      if (!isWanted()) discardUpload(transfer, ref)
      show({ status: 'done', ref })
      if (isWanted()) return ref
    } catch (failure) {
      const reason = stallTimer.hasExpired ? connectionLostError() : failure
      show({ status: 'failed', error: detailedFailure(reason) })
      if (isWanted()) throw reason
    } finally {
      stallTimer.stopStallTimer()
    }
    throw new UploadCancelled()
  }
}

/** Runs out when nothing moves for too long. */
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
    this.stop = this.clock.after(UPLOAD_STALL_TIMEOUT_MS, () => {
      this.hasExpired = true
      this.onStall()
    })
  }

  stopStallTimer(): void {
    this.stop()
  }
}

/** Best effort: the way itself remembers what it could not cancel. */
function discardUpload({ uploader }: Transfer, ref: UploadedRef): void {
  uploader.cancel(ref).catch(() => {})
}

interface UploadSummary {
  uploading: number
  failed: number
  /** Of those under way, on average; 1 when there are none. */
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
