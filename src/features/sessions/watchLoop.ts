// Keeps the conversation on screen up to date until the screen closes. Opens a watch (a live connection to the
// conversation), applies the updates that it reports, and opens a new one whenever it has ended.
import type { Watch } from '@/tarn/adapter/watch'
import type { Stop } from '@/tarn/clock'
import type { WatchFrame } from '@/tarn/turns/conversationFrames'
import { markOpen, noteOpenWork, openProbeNow } from '@/ui/perf/chatOpenTimeProbe'
import { applyFramesToConversation } from './applyFramesToConversation'
import type { ConversationState } from './conversationStore'
import { INITIALLY_LOADED_TURN_COUNT, refreshConversation } from './refreshConversation'
import type { WorkspaceCore } from './workspaceCore'

const FRAME_TIMEOUT_MS = 10_000
const REOPEN_DELAY_MS = 1000
const REOPEN_DELAY_STARTING_MS = 200

export class WatchLoop {
  private ended = false
  private watch: Watch | null = null
  private wake: (() => void) | null = null
  private hasAppliedFrames = false
  private readonly stopAppListener: Stop
  private readonly core: WorkspaceCore
  private readonly id: string

  constructor(core: WorkspaceCore, conversationId: string) {
    this.core = core
    this.id = conversationId
    this.stopAppListener = core.app.onChange(state => {
      if (state === 'active') this.wake?.()
      if (state !== 'background') return
      this.closeWatch()
      core.turnCacheWriter.flush()
    })
    core.conversations.markOpened(conversationId)
    this.showCachedTurns()
    this.runUntilEnded()
  }

  end(): void {
    this.ended = true
    this.stopAppListener()
    this.closeWatch()
    this.wake?.()
  }

  private get isActive(): boolean {
    return !this.ended && this.core.app.state() === 'active'
  }

  private get turns(): ConversationState['turns'] {
    return this.core.conversations.getState(this.id).turns
  }

  /** Shows the cached turns until the computer sends newer ones. */
  private showCachedTurns(): void {
    if (this.turns) return
    const turns = this.core.turnCacheWriter.readCachedTurns(this.id)
    if (turns) this.core.conversations.updateState(this.id, { turns })
  }

  private closeWatch(): void {
    this.core.turnCacheWriter.cacheTurns(this.id, this.turns)
    this.watch?.close()
    this.watch = null
  }

  private async runUntilEnded(): Promise<void> {
    while (!this.ended) {
      await this.waitUntilActive()
      try {
        await this.watchUntilClosed()
      } catch {
        await this.refreshAndWaitBeforeRetry()
      }
    }
  }

  /** Resolves when the app is in the foreground and a computer is paired, or when the screen closes. */
  private waitUntilActive(): Promise<void> {
    const { connection } = this.core
    return new Promise(resolve => {
      const look = () => {
        if (!this.ended && !(this.isActive && connection.value().pairing)) return
        stop()
        this.wake = null
        resolve()
      }
      const stop = connection.subscribe(look)
      this.wake = look
      look()
    })
  }

  /** Resolves when a new watch has to be opened. Rejects if the watch failed. */
  private async watchUntilClosed(): Promise<void> {
    if (!this.isActive) return
    const isSamePairing = this.core.trackSamePairing()
    // Start with the first turn on screen, so that nothing appears or disappears above what the user is reading.
    const { turns, history, known } = this.core.conversations.getState(this.id)
    const from = known ? (history?.turns[0] ?? turns?.[0])?.id : undefined
    const watch = await this.core.openWatch(this.id, {
      tail: INITIALLY_LOADED_TURN_COUNT,
      ...(from !== undefined && { from }),
    })
    if (!this.isActive) return watch.close()
    this.watch = watch
    this.core.watches.set(this.id, watch)
    watch.onClose(() => {
      this.core.watches.delete(this.id)
      this.core.syncedChats.delete(this.id)
    })
    try {
      while (this.watch === watch) {
        const frames = await watch.next(FRAME_TIMEOUT_MS)
        if (!this.isActive || !isSamePairing()) return
        if (frames.length > 0 && !this.applyFrames(frames)) return
        if (frames.some(({ unread }) => !unread)) this.core.syncedChats.add(this.id)
      }
    } finally {
      watch.close()
      if (this.watch === watch) this.watch = null
    }
  }

  private async refreshAndWaitBeforeRetry(): Promise<void> {
    if (!this.isActive) return
    await refreshConversation(this.core, this.id)
    const starting = (this.core.startGrace.get(this.id) ?? 0) > this.core.clock.now()
    await this.waitBeforeRetry(starting ? REOPEN_DELAY_STARTING_MS : REOPEN_DELAY_MS)
  }

  private applyFrames(frames: WatchFrame[]): boolean {
    const started = openProbeNow()
    const fits = applyFramesToConversation(this.core, this.id, frames)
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
      const stop = this.core.clock.after(ms, wake)
      this.wake = wake
    })
  }
}
