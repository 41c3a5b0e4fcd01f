// What was said last in each agent's chat. The lists of the computer don't tell, so that it is read from the chat
// itself, which may be long and the network slow: one at a time, again only once the chat went on, and nothing but the
// line waits for it.
import type { Computer } from '../adapter/computer'
import { deliveryStatus, isTimeoutError } from '../link/failures'
import type { Thread } from '../live/records'
import { ifAbsent, list, or, record, text } from '../shapes/shapes'
import { lastSpokenLine } from './agentSummaries'

/** So long lists wait, to tell of a chat in one go. */
export const MAX_PREVIEW_WAIT_MS = 2000
/** Of a long chat on a slow network, giving up early would have loaded most of it for nothing. */
const READ_TIMEOUT_MS = 30_000
/** After one that took so long, the network is the user's for a while. */
export const SLOW_PREVIEW_THRESHOLD_MS = 5000
const READ_PAUSE_MS = 120_000

const messageTexts = list(record({ role: or(text, ''), text: or(text, '') }))
const threadResponse = ifAbsent(record({ thread: ifAbsent(record({ messages: or(messageTexts, []) })) }), {})

interface StampedPreview {
  /** The moment of the chat that it is from. */
  stamp: string
  text: string
}

/** For the line of one moment. */
interface PendingPreview {
  stamp: string
  /** Lists tell of the chat without it, though it may still come. */
  isExpired?: true
  /** It took too long, and would again. */
  hasTimedOut?: true
}

type LastLinesComputer = Pick<Computer, 'query' | 'live' | 'phone' | 'listListeners'>

export class LastMessagePreviews {
  private readonly lines = new Map<string, StampedPreview>()
  private readonly waitByThreadId = new Map<string, PendingPreview>()
  private readonly queuedIds = new Set<string>()
  private queue: Promise<void> = Promise.resolve()
  private isPaused = false
  /** Lists are read again once, not for every line. */
  private hasNewLines = false
  private readonly computer: LastLinesComputer

  constructor(computer: LastLinesComputer) {
    this.computer = computer
  }

  /** Null when it is not known how the chat stands now. */
  cachedPreview(thread: Thread): string | null {
    const loadedThread = this.computer.live.cached(thread.id)
    if (loadedThread) return lastSpokenLine(loadedThread.messages)
    const line = this.lines.get(thread.id)
    return line?.stamp === stampOf(thread) ? line.text : null
  }

  /** The same; what is not known is read. */
  getOrRequestPreview(thread: Thread): string | null {
    const line = this.cachedPreview(thread)
    if (line !== null) return line
    const { id } = thread
    const { hasTimedOut } = this.startPreviewTimeout(id, stampOf(thread))
    if (!hasTimedOut && !this.isPaused && !this.queuedIds.has(id)) {
      this.queuedIds.add(id)
      this.queue = this.queue.then(() => this.loadQueuedPreview(id))
    }
    return null
  }

  /** The last one known, perhaps of an earlier moment. */
  lastKnownPreview(thread: Thread): string | undefined {
    return this.cachedPreview(thread) ?? this.lines.get(thread.id)?.text
  }

  /** A line that the phone kept from an earlier run, with the moment it is from. */
  restorePreview(threadId: string, preview: StampedPreview): void {
    if (!this.lines.has(threadId)) this.lines.set(threadId, preview)
  }

  isPreviewOverdue(thread: Thread): boolean {
    const wait = this.waitByThreadId.get(thread.id)
    return wait?.stamp === stampOf(thread) && !!wait.isExpired
  }

  /** Once everything that was asked for has been tried. */
  whenAllPreviewsLoaded(): Promise<void> {
    return this.queue
  }

  private startPreviewTimeout(threadId: string, stamp: string): PendingPreview {
    const existing = this.waitByThreadId.get(threadId)
    if (existing?.stamp === stamp) return existing
    const wait: PendingPreview = { stamp }
    this.waitByThreadId.set(threadId, wait)
    this.computer.phone.clock.after(MAX_PREVIEW_WAIT_MS, () => {
      const isLate = this.waitByThreadId.get(threadId) === wait && this.lines.get(threadId)?.stamp !== stamp
      if (!isLate || wait.isExpired) return
      wait.isExpired = true
      this.computer.listListeners.notify()
    })
    return wait
  }

  private async loadQueuedPreview(threadId: string): Promise<void> {
    const thread = this.computer.live.threads.get(threadId)
    if (thread && !this.isPaused && (await this.fetchPreview(thread, stampOf(thread))))
      this.hasNewLines = true
    this.queuedIds.delete(threadId)
    if (!this.hasNewLines || this.queuedIds.size > 0) return
    this.hasNewLines = false
    this.computer.listListeners.notify()
  }

  /** Whether lists can tell more now. */
  private async fetchPreview({ id: threadId }: Thread, stamp: string): Promise<boolean> {
    const { clock } = this.computer.phone
    const limits = { timeoutMs: READ_TIMEOUT_MS, priority: 'background' } as const
    let isSlow = false
    const stopSlow = clock.after(SLOW_PREVIEW_THRESHOLD_MS, () => {
      isSlow = true
    })
    try {
      const payload = { threadId }
      const { thread } = await this.computer.query(
        'orchestration.getThreadDetailSnapshot',
        payload,
        threadResponse,
        limits,
      )
      this.lines.set(threadId, { stamp, text: lastSpokenLine(thread?.messages) })
      if (isSlow) this.pausePreviewLoading()
      return true
    } catch (failure) {
      const wait = this.startPreviewTimeout(threadId, stamp)
      if (isTimeoutError(failure)) {
        wait.hasTimedOut = true
        this.pausePreviewLoading()
      }
      if (deliveryStatus(failure) !== 'refused' || wait.isExpired) return false
      wait.isExpired = true
      return true
    } finally {
      stopSlow()
    }
  }

  private pausePreviewLoading(): void {
    this.isPaused = true
    this.computer.phone.clock.after(READ_PAUSE_MS, () => {
      this.isPaused = false
    })
  }
}

/** Another one as soon as anything happened in the chat that lists tell of. */
export function stampOf({ updatedAt, latestTurn, latestUserMessageAt }: Thread): string {
  return [updatedAt, latestTurn?.completedAt, latestUserMessageAt].map(time => time ?? '-').join('|')
}

/** The part of a stamp that stays the same while nobody says anything. */
export const messageTimesInThreadStamp = (threadStamp: string): string =>
  threadStamp.slice(threadStamp.indexOf('|'))
