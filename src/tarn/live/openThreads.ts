// The threads that are loaded completely. Each one stays open for a minute after its last watcher has left.
import type { Clock, Stop } from '../clock'
import { OpenThread, type StreamingLink } from './openThread'
import type { Thread } from './projectAndThreadRecords'
import type { SyncStatusTracker } from './syncStatusTracker'

const IDLE_MS = 60_000

export class OpenThreads {
  /** Ids of the messages that this phone has sent since the app was started. */
  readonly sentMessageIds = new Set<string>()
  /** The last summary of each thread that has disappeared from the lists, usually because it was deleted. */
  readonly unlistedThreads = new Map<string, Thread>()
  private readonly open = new Map<string, OpenThread>()
  private readonly idleTimers = new Map<OpenThread, Stop>()
  private readonly link: StreamingLink
  private readonly clock: Clock
  private readonly sync: SyncStatusTracker
  private readonly onChange: (thread: Thread) => void

  constructor(
    link: StreamingLink,
    clock: Clock,
    sync: SyncStatusTracker,
    onChange: (thread: Thread) => void,
  ) {
    this.link = link
    this.clock = clock
    this.sync = sync
    this.onChange = onChange
  }

  /** Returns null if the thread isn't loaded. */
  cached(threadId: string): Thread | null {
    return this.open.get(threadId)?.thread ?? null
  }

  thread(threadId: string): Promise<Thread | null> {
    // The computer may not respond to a subscription to a deleted thread, so don't wait for the stream.
    return this.ensure(threadId).waitForThread(this.unlistedThreads.has(threadId) ? 0 : undefined)
  }

  async getSyncedThread(threadId: string): Promise<Thread | null> {
    const entry = this.ensure(threadId)
    const leave = this.watchAndKeepOpen(threadId, entry, () => {})
    try {
      return await entry.waitForSyncedThread()
    } finally {
      leave()
    }
  }

  watch(threadId: string, onThreadChange: () => void): Stop {
    const wasLoaded = this.cached(threadId) !== null
    const entry = this.ensure(threadId)
    // Read the thread again, because fields that events don't update may be a minute old.
    if (wasLoaded) entry.scheduleThrottledRefetch()
    entry.resubscribeIfNeeded()
    return this.watchAndKeepOpen(threadId, entry, onThreadChange)
  }

  private watchAndKeepOpen(threadId: string, entry: OpenThread, onThreadChange: () => void): Stop {
    const stop = entry.watch(onThreadChange)
    this.cancelIdleClose(entry)
    return () => {
      stop()
      if (entry.hasListeners || this.open.get(threadId) !== entry) return
      if (this.unlistedThreads.has(threadId)) this.close(threadId, entry)
      else this.closeWhenIdle(threadId, entry)
    }
  }

  removeMessagesReplacedByEdit(editedMessageId: string, threadBeforeEdit: Thread): void {
    this.open.get(threadBeforeEdit.id)?.removeMessagesReplacedByEdit(editedMessageId, threadBeforeEdit)
  }

  /**
   * Closes threads that have disappeared from the lists, so that the next watcher doesn't get the phone's copy of a
   * deleted thread.
   */
  closeUnlistedThreads(
    listedThreads: ReadonlyMap<string, Thread>,
    previouslyListed: ReadonlyMap<string, Thread>,
  ): void {
    for (const [id, thread] of previouslyListed) {
      if (listedThreads.has(id)) continue
      this.unlistedThreads.set(id, thread)
      const entry = this.open.get(id)
      if (entry && !entry.hasListeners) this.close(id, entry)
    }
  }

  /** Updates the open threads whose summary in the lists differs from the one in `previouslyListed`. */
  applyThreadSummaries(
    listedThreads: ReadonlyMap<string, Thread>,
    previouslyListed: ReadonlyMap<string, Thread> | null,
  ): void {
    for (const id of this.unlistedThreads.keys()) if (listedThreads.has(id)) this.unlistedThreads.delete(id)
    for (const [id, entry] of this.open) {
      const [listed, previous] = [listedThreads.get(id), previouslyListed?.get(id)]
      if (!listed || listed === previous) continue
      entry.resubscribeIfNeeded(previouslyListed !== null && !previous)
      entry.applyThreadSummary(listed)
    }
  }

  closeAll(): void {
    for (const entry of this.open.values()) {
      this.cancelIdleClose(entry)
      entry.close()
    }
    this.open.clear()
  }

  /** Returns the open thread, or opens it. */
  private ensure(threadId: string): OpenThread {
    const existing = this.open.get(threadId)
    if (existing) return existing
    const { link, clock, sync, sentMessageIds, onChange } = this
    const entry = new OpenThread(threadId, link, clock, sync, sentMessageIds, onChange)
    this.open.set(threadId, entry)
    this.closeWhenIdle(threadId, entry)
    return entry
  }

  private closeWhenIdle(threadId: string, entry: OpenThread): void {
    this.cancelIdleClose(entry)
    this.idleTimers.set(
      entry,
      this.clock.after(IDLE_MS, () => this.close(threadId, entry)),
    )
  }

  private close(threadId: string, entry: OpenThread): void {
    this.cancelIdleClose(entry)
    this.open.delete(threadId)
    entry.close()
  }

  private cancelIdleClose(entry: OpenThread): void {
    this.idleTimers.get(entry)?.()
    this.idleTimers.delete(entry)
  }
}
