// Uploaded files that no message will use. The phone asks the computer to delete them, and tries again until it
// succeeds.
import type { Clock, Stop } from '../clock'
import type { UploadedRef } from '../live/projectAndThreadRecords'
import { isRecord } from '../tools/payloadValues'
import type { OutgoingMessageSender } from './messageSender'
import type { TransactionalStore } from './transactionalStore'

export const ORPHAN_RETRY_MS = 30_000

const KEY = 'tarn.mobile.uploadOrphans'
/**
 * When a 33rd upload is added, the oldest one is dropped and never retried.
 */
const MAX_ORPHANS = 32

export class OrphanedUploadCleaner {
  private messageSender: OutgoingMessageSender | null = null
  private stopRetryTimer: Stop | null = null
  private readonly store: TransactionalStore
  private readonly clock: Clock

  constructor(store: TransactionalStore, clock: Clock) {
    this.store = store
    this.clock = clock
  }

  async deleteUploadOrRetryLater(upload: UploadedRef): Promise<void> {
    try {
      if (!this.messageSender?.isOnline()) return this.scheduleDeletionRetry(upload)
      await this.messageSender.cancelUpload(upload)
    } catch {
      this.scheduleDeletionRetry(upload)
    }
  }

  /**
   * A running retry timer isn't stopped. It later finds an empty list and does nothing.
   */
  cancelPendingDeletions(): void {
    this.store.remove(KEY)
  }

  /** Tries to delete the files now, and whenever the computer is back. */
  deleteWheneverOnline(messageSender: OutgoingMessageSender): Stop {
    // Other changes are reported too, so only the step from offline to online starts the
    // deletions.
    let wasOnline = false
    const check = () => {
      const online = messageSender.isOnline()
      if (online && !wasOnline) this.deleteAllOrphans()
      wasOnline = online
    }
    const stop = messageSender.onChange(check)
    // This must be set before the first check, because the deletions that it starts use this field
    // and would otherwise only be stored again.
    this.messageSender = messageSender
    check()
    return () => {
      stop()
      this.stopRetryTimer?.()
      this.stopRetryTimer = null
      this.messageSender = null
    }
  }

  private deleteAllOrphans(): void {
    const refs = this.readOrphans()
    if (refs.length === 0) return
    // The list is removed before the attempts, because each failed one adds its file again.
    // Removing it afterwards would lose those files.
    this.store.remove(KEY)
    for (const ref of refs) this.deleteUploadOrRetryLater(ref)
  }

  private scheduleDeletionRetry(upload: UploadedRef): void {
    // A file that is already listed moves to the end, so it counts as the newest when the list is
    // cut.
    const refs = [...this.readOrphans().filter(({ id }) => id !== upload.id), upload]
    this.store.set(KEY, JSON.stringify(refs.slice(-MAX_ORPHANS)))
    // All waiting files share one timer. It is cleared before the retry, so that a new failure can
    // start the next one.
    this.stopRetryTimer ??= this.clock.after(ORPHAN_RETRY_MS, () => {
      this.stopRetryTimer = null
      this.deleteAllOrphans()
    })
  }

  private readOrphans(): UploadedRef[] {
    try {
      const refs: unknown = JSON.parse(this.store.get(KEY) ?? '[]')
      return Array.isArray(refs) ? refs.filter(ref => isRecord(ref) && typeof ref.id === 'string') : []
    } catch {
      return []
    }
  }
}
