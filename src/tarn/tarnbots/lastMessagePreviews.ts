// Provides the last message of each Tarnbot's and hub's chat for lists. To find it, the phone has to load the complete
// chat, which can be slow. So chats are loaded one at a time, and again only after something has happened in them.
import type { ComputerClient } from '../adapter/computerClient'
import { startResponseTimer } from '../clock'
import { deliveryStatus, isTimeoutError } from '../link/requestErrors'
import type { Thread } from '../live/projectAndThreadRecords'
import { ifAbsent, list, or, record, text } from '../shapes/shapes'
import { findLastMessage, type LastMessage } from './agentSummaries'

/** How long lists wait for the last message of a chat, before they show the chat's other changes without it. */
export const MAX_PREVIEW_WAIT_MS = 2000
/** Timeout for reading a chat. On a slow network, stopping earlier would waste most of a long chat's download. */
const READ_TIMEOUT_MS = 30_000
/**
 * If reading a chat takes longer than this, the network is slow. Then no more chats are read for `READ_PAUSE_MS`, so
 * that the user's own requests aren't delayed.
 */
export const SLOW_PREVIEW_THRESHOLD_MS = 5000
const READ_PAUSE_MS = 120_000
/** After a chat's timeout, how long to wait before it is read again. Until then, the network is probably still slow. */
export const TIMEOUT_PAUSE_MS = 15 * 60_000

const messageTexts = list(record({ role: or(text, ''), text: or(text, '') }))
const threadResponse = ifAbsent(record({ thread: ifAbsent(record({ messages: or(messageTexts, []) })) }), {})

interface StampedPreview extends LastMessage {
  /** The state of the chat when this was its last message. See `stampOf`. */
  stamp: string
}

/** A chat for whose last message the lists are waiting. `stamp` identifies its state, see `stampOf`. */
interface PendingPreview {
  stamp: string
  /** True if lists no longer wait for the message. It may still arrive. */
  isExpired?: true
  /** True if loading the chat has timed out less than `TIMEOUT_PAUSE_MS` ago. */
  hasTimedOut?: true
}

type LastMessagePreviewsComputer = Pick<ComputerClient, 'query' | 'live' | 'phone' | 'listListeners'>

export class LastMessagePreviews {
  private readonly previewByThreadId = new Map<string, StampedPreview>()
  private readonly pendingByThreadId = new Map<string, PendingPreview>()
  private readonly queuedIds = new Set<string>()
  /** Open chats that the computer is about to send again. */
  private readonly arrivingIds = new Set<string>()
  private queue: Promise<void> = Promise.resolve()
  private isPaused = false
  /** True if lists must be notified after the last queued read. This saves a notification for every single message. */
  private hasNewPreviews = false
  private readonly computer: LastMessagePreviewsComputer

  constructor(computer: LastMessagePreviewsComputer) {
    this.computer = computer
  }

  /** Returns the last message of the chat, or null if it isn't known for the chat's current state. */
  cachedPreview(thread: Thread): LastMessage | null {
    const { live } = this.computer
    const loadedThread = live.cached(thread.id)
    // After a reconnection, the lists may arrive first. The loaded thread then lacks the latest messages.
    const isOutdated = live.hasSyncedLists && !live.sync.receivesChanges(thread.id)
    if (loadedThread && !isOutdated) return findLastMessage(loadedThread.messages)
    const preview = this.previewByThreadId.get(thread.id)
    return preview?.stamp === stampOf(thread) ? preview : null
  }

  /**
   * Returns the last message if it is known for the current state of the chat. Otherwise starts reading the chat and
   * returns null.
   */
  getOrRequestPreview(thread: Thread): LastMessage | null {
    const preview = this.cachedPreview(thread)
    if (preview !== null) return preview
    const { id } = thread
    const { hasTimedOut } = this.getOrCreatePendingPreview(id, stampOf(thread))
    if (this.computer.live.sync.isStreamRestartPending(id)) void this.notifyWhenOpenChatArrives(id)
    else if (!hasTimedOut && !this.isPaused && !this.queuedIds.has(id)) {
      this.queuedIds.add(id)
      this.queue = this.queue.then(() => this.loadQueuedPreview(id))
    }
    return null
  }

  /** Returns the last known message, which may belong to an earlier state of the chat. */
  lastKnownPreview(thread: Thread): LastMessage | undefined {
    const preview = this.cachedPreview(thread)
    if (preview) return preview
    const loadedThread = this.computer.live.cached(thread.id)
    return loadedThread ? findLastMessage(loadedThread.messages) : this.previewByThreadId.get(thread.id)
  }

  /**
   * Restores a last message that the phone stored in an earlier session, with the state of the chat that it belongs to.
   */
  restorePreview(threadId: string, preview: StampedPreview): void {
    if (!this.previewByThreadId.has(threadId)) this.previewByThreadId.set(threadId, preview)
  }

  hasPreviewWaitExpired(thread: Thread): boolean {
    const pending = this.pendingByThreadId.get(thread.id)
    return pending?.stamp === stampOf(thread) && !!pending.isExpired
  }

  /** Resolves when all requested chats have been read or have failed. */
  whenAllPreviewsLoaded(): Promise<void> {
    return this.queue
  }

  private getOrCreatePendingPreview(threadId: string, stamp: string): PendingPreview {
    const existing = this.pendingByThreadId.get(threadId)
    if (existing?.stamp === stamp) return existing
    const { clock, isInBackground } = this.computer.phone
    // In the background, the timers that end the pause and this wait may not run.
    const pending: PendingPreview = { stamp, ...(this.isPaused && isInBackground?.() && { isExpired: true }) }
    this.pendingByThreadId.set(threadId, pending)
    clock.after(MAX_PREVIEW_WAIT_MS, () => {
      const isLate =
        this.pendingByThreadId.get(threadId) === pending &&
        this.previewByThreadId.get(threadId)?.stamp !== stamp
      if (!isLate || pending.isExpired) return
      pending.isExpired = true
      this.computer.listListeners.notify()
    })
    return pending
  }

  /**
   * After a reconnection, the computer sends an open chat again without a request. Other chats don't wait for it,
   * because it may be long.
   */
  private async notifyWhenOpenChatArrives(threadId: string): Promise<void> {
    if (this.arrivingIds.has(threadId)) return
    this.arrivingIds.add(threadId)
    const { sync } = this.computer.live
    await sync.whenSynced(threadId, () => !sync.isStreamRestartPending(threadId))
    this.arrivingIds.delete(threadId)
    this.computer.listListeners.notify()
  }

  private async loadQueuedPreview(threadId: string): Promise<void> {
    const thread = this.computer.live.threads.get(threadId)
    if (thread && !this.isPaused && (await this.updatePreview(thread, stampOf(thread))))
      this.hasNewPreviews = true
    this.queuedIds.delete(threadId)
    if (!this.hasNewPreviews || this.queuedIds.size > 0) return
    this.hasNewPreviews = false
    this.computer.listListeners.notify()
  }

  /** Reads the last message from the chat. Resolves to true if lists can show something new. */
  private async updatePreview({ id: threadId }: Thread, chatStateStamp: string): Promise<boolean> {
    const { clock } = this.computer.phone
    const requestOptions = { timeoutMs: READ_TIMEOUT_MS, priority: 'background' } as const
    let isSlow = false
    const cancelSlowTimer = startResponseTimer(clock, SLOW_PREVIEW_THRESHOLD_MS, () => {
      isSlow = true
    })
    try {
      const payload = { threadId }
      const { thread } = await this.computer.query(
        'orchestration.getThreadDetailSnapshot',
        payload,
        threadResponse,
        requestOptions,
      )
      this.previewByThreadId.set(threadId, { stamp: chatStateStamp, ...findLastMessage(thread?.messages) })
      if (isSlow) this.pausePreviewLoading()
      return true
    } catch (failure) {
      const pending = this.getOrCreatePendingPreview(threadId, chatStateStamp)
      if (isTimeoutError(failure)) {
        pending.hasTimedOut = true
        clock.after(TIMEOUT_PAUSE_MS, () => {
          delete pending.hasTimedOut
        })
        this.pausePreviewLoading()
      }
      // If the computer refuses the request, the message won't arrive later. Lists then needn't wait for it.
      if (deliveryStatus(failure) !== 'refused' || pending.isExpired) return false
      pending.isExpired = true
      return true
    } finally {
      cancelSlowTimer()
    }
  }

  private pausePreviewLoading(): void {
    this.isPaused = true
    this.computer.phone.clock.after(READ_PAUSE_MS, () => {
      this.isPaused = false
    })
  }
}

/** Identifies the state of a chat. Changes whenever something happens that lists show. */
export function stampOf({ updatedAt, latestTurn, latestUserMessageAt }: Thread): string {
  return [updatedAt, latestTurn?.completedAt, latestUserMessageAt].map(time => time ?? '-').join('|')
}

/** Returns the part of a stamp that changes only when the user writes or a turn ends, not when a setting changes. */
export const removeUpdatedAtFromStamp = (chatStateStamp: string): string =>
  chatStateStamp.slice(chatStateStamp.indexOf('|'))
