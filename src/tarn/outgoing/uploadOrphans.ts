// Uploads that no message will refer to. The computer is asked to drop them, again and again until it could be.
import type { Clock, Stop } from '../clock'
import type { UploadedRef } from '../live/records'
import { isRecord } from '../tools/payload'
import type { Courier } from './courier'
import type { WholeStore } from './wholeStore'

export const ORPHAN_RETRY_MS = 30_000

const KEY = 'tarn.mobile.uploadOrphans'
/**
 * When a 33rd ref is noted, the oldest one is dropped.
 */
const KEPT = 32

export class UploadOrphans {
  private courier: Courier | null = null
  private stopWaiting: Stop | null = null
  private readonly store: WholeStore
  private readonly clock: Clock

  constructor(store: WholeStore, clock: Clock) {
    this.store = store
    this.clock = clock
  }

  /**
   * Notes the ref for later if no courier has been started, if the computer is offline or if the
   * request fails.
   */
  async cancel(ref: UploadedRef): Promise<void> {
    try {
      if (!this.courier?.isOnline()) return this.note(ref)
      await this.courier.cancelUpload(ref)
    } catch {
      this.note(ref)
    }
  }

  forgetAll(): void {
    this.store.remove(KEY)
  }

  /** Tries now and whenever the computer is back. */
  start(courier: Courier): Stop {
    // Only the step from offline to online triggers a new attempt, not each change that the
    // courier reports.
    let wasOnline = false
    const look = () => {
      const online = courier.isOnline()
      if (online && !wasOnline) this.cancelAll()
      wasOnline = online
    }
    const stop = courier.onChange(look)
    this.courier = courier
    // Must come after `courier` is set. Otherwise `cancel` would find none and note every ref
    // again.
    look()
    return () => {
      stop()
      this.stopWaiting?.()
      this.stopWaiting = null
      this.courier = null
    }
  }

  private cancelAll(): void {
    const refs = this.read()
    if (refs.length === 0) return
    // Removed before the loop, because `cancel` can note a ref again at once. Removing the record
    // afterwards would lose it.
    this.store.remove(KEY)
    for (const ref of refs) this.cancel(ref)
  }

  private note(ref: UploadedRef): void {
    // A ref that fails again moves to the end instead of being listed twice.
    const refs = [...this.read().filter(({ id }) => id !== ref.id), ref]
    this.store.set(KEY, JSON.stringify(refs.slice(-KEPT)))
    // One timer serves all noted refs. It is cleared before `cancelAll`, so that refs which fail
    // again can start the next one.
    this.stopWaiting ??= this.clock.after(ORPHAN_RETRY_MS, () => {
      this.stopWaiting = null
      this.cancelAll()
    })
  }

  private read(): UploadedRef[] {
    try {
      const refs: unknown = JSON.parse(this.store.get(KEY) ?? '[]')
      return Array.isArray(refs) ? refs.filter(ref => isRecord(ref) && typeof ref.id === 'string') : []
    } catch {
      return []
    }
  }
}
