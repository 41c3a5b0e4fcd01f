// Keeps the conversation on screen up to date until the screen closes. Opens a watch, which reports the changes of the
// conversation, applies these changes, and opens a new watch whenever the last one has ended.
import type { Watch } from '@/tarn/adapter/conversationWatch'
import type { Stop } from '@/tarn/clock'
import type { WatchFrame } from '@/tarn/turns/conversationUpdateFrames'
import { markOpen, noteOpenWork, openProbeNow } from '@/ui/perf/chatOpenTimingProbe'
import { applyFramesToConversation } from './applyFramesToConversation'
import type { ConversationState } from './conversationStore'
import { INITIALLY_LOADED_TURN_COUNT, refreshConversation } from './refreshConversation'
import type { SharedWorkspaceServices } from './sharedWorkspaceServices'

const FRAME_TIMEOUT_MS = 10_000
const REOPEN_DELAY_MS = 1000
const REOPEN_DELAY_STARTING_MS = 200

export class WatchLoop {
  private ended = false
  private watch: Watch | null = null
  /** Ends the current wait, if there is one. */
  private wake: (() => void) | null = null
  private hasAppliedFrames = false
  private readonly stopAppListener: Stop
  private readonly services: SharedWorkspaceServices
  private readonly conversationId: string

  constructor(services: SharedWorkspaceServices, conversationId: string) {
    this.services = services
    this.conversationId = conversationId
    this.stopAppListener = services.app.onChange(state => {
      if (state === 'active') this.wake?.()
      if (state !== 'background') return
      this.closeWatch()
      services.turnCacheWriter.flush()
    })
    services.conversations.markOpened(conversationId)
    this.showCachedTurns()
    this.run()
  }

  end(): void {
    this.ended = true
    this.stopAppListener()
    this.closeWatch()
    this.wake?.()
  }

  private get isActive(): boolean {
    return !this.ended && this.services.app.state() === 'active'
  }

  private get turns(): ConversationState['turns'] {
    return this.services.conversations.getState(this.conversationId).turns
  }

  /** Shows the cached turns until the computer sends newer ones. */
  private showCachedTurns(): void {
    if (this.turns) return
    const turns = this.services.turnCacheWriter.readCachedTurns(this.conversationId)
    if (turns) this.services.conversations.updateState(this.conversationId, { turns })
  }

  private closeWatch(): void {
    this.services.turnCacheWriter.cacheTurns(this.conversationId, this.turns)
    this.watch?.close()
    this.watch = null
  }

  private async run(): Promise<void> {
    while (!this.ended) {
      await this.waitUntilActive()
      try {
        await this.watchConversation()
      } catch {
        await this.refreshAndWaitBeforeRetry()
      }
    }
  }

  /** Resolves when the app is in the foreground and a computer is paired, or when the screen closes. */
  private waitUntilActive(): Promise<void> {
    const { connection } = this.services
    return new Promise(resolve => {
      const checkActive = () => {
        if (!this.ended && !(this.isActive && connection.value().pairing)) return
        stop()
        this.wake = null
        resolve()
      }
      const stop = connection.subscribe(checkActive)
      this.wake = checkActive
      checkActive()
    })
  }

  /** Resolves when a new watch has to be opened. Rejects if the watch failed. */
  private async watchConversation(): Promise<void> {
    if (!this.isActive) return
    const isStillPaired = this.services.trackStillPaired()
    // Start with the first turn on screen, so that nothing appears or disappears above what the user is reading.
    const { turns, history, known } = this.services.conversations.getState(this.conversationId)
    const from = known ? (history?.turns[0] ?? turns?.[0])?.id : undefined
    const watch = await this.services.openWatch(this.conversationId, {
      tail: INITIALLY_LOADED_TURN_COUNT,
      ...(from !== undefined && { from }),
    })
    if (!this.isActive) return watch.close()
    this.watch = watch
    this.services.watches.set(this.conversationId, watch)
    watch.onClose(() => {
      this.services.watches.delete(this.conversationId)
      this.services.syncedChats.delete(this.conversationId)
    })
    let wasSynced = false
    // The first frames of a watch, and those after an interrupted connection, may contain old events.
    let areFramesLive = () => false
    try {
      while (this.watch === watch) {
        const frames = await watch.next(FRAME_TIMEOUT_MS)
        if (!this.isActive || !isStillPaired()) return
        if (frames.length > 0 && !this.tryApplyFrames(frames, areFramesLive())) return
        if (frames.some(({ unread }) => !unread)) this.services.syncedChats.add(this.conversationId)
        if (frames.length > 0 && watch.receivesChanges())
          areFramesLive = watch.createConnectionContinuityCheck()
        if (watch.isSynced() === wasSynced) continue
        // Screens also have to know this if nothing in the conversation has changed.
        wasSynced = !wasSynced
        this.services.conversations.notifyListeners()
      }
    } finally {
      watch.close()
      if (this.watch === watch) this.watch = null
    }
  }

  private async refreshAndWaitBeforeRetry(): Promise<void> {
    if (!this.isActive) return
    await refreshConversation(this.services, this.conversationId)
    const starting = (this.services.startGrace.get(this.conversationId) ?? 0) > this.services.clock.now()
    await this.waitBeforeRetry(starting ? REOPEN_DELAY_STARTING_MS : REOPEN_DELAY_MS)
  }

  private tryApplyFrames(frames: WatchFrame[], areLive: boolean): boolean {
    const started = openProbeNow()
    const fits = applyFramesToConversation(this.services, this.conversationId, frames, areLive)
    if (started) noteOpenWork('watch-apply', openProbeNow() - started)
    if (fits && !this.hasAppliedFrames) markOpen('first-frame')
    this.hasAppliedFrames ||= fits
    return fits
  }

  /**
   * Waits before the next attempt to open a watch. Resolves early if the app returns to the foreground or the screen
   * closes.
   */
  private waitBeforeRetry(ms: number): Promise<void> {
    if (this.ended) return Promise.resolve()
    return new Promise(resolve => {
      const wake = () => {
        stop()
        this.wake = null
        resolve()
      }
      const stop = this.services.clock.after(ms, wake)
      this.wake = wake
    })
  }
}
