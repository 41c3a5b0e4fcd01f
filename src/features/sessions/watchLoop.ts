// Keeps the conversation on screen current: it opens a watch on the computer's thread, folds in what comes, and
// opens another one whenever the last one ended, until the screen is left.
import type { Watch } from '@/tarn/adapter/watch'
import type { Stop } from '@/tarn/clock'
import type { WatchFrame } from '@/tarn/turns/frames'
import { markOpen, noteOpenWork, openProbeNow } from '@/ui/perf/openProbe'
import type { ConversationState } from './conversations'
import { foldFrames } from './foldFrames'
import { refreshConversation, TAIL } from './fullRead'
import type { WorkspaceCore } from './workspaceCore'

const FRAME_WAIT_MS = 10_000
const REOPEN_MS = 1000
const REOPEN_STARTING_MS = 200

export class WatchLoop {
  private ended = false
  private watch: Watch | null = null
  private wake: (() => void) | null = null
  private gotFrames = false
  private readonly stopApp: Stop
  private readonly core: WorkspaceCore
  private readonly id: string

  constructor(core: WorkspaceCore, conversationId: string) {
    this.core = core
    this.id = conversationId
    this.stopApp = core.app.onChange(state => {
      if (state === 'active') this.wake?.()
      if (state !== 'background') return
      this.rest()
      core.keeping.writeNow()
    })
    core.conversations.open(conversationId)
    this.showKept()
    this.follow()
  }

  end(): void {
    this.ended = true
    this.stopApp()
    this.rest()
    this.wake?.()
  }

  private get isActive(): boolean {
    return !this.ended && this.core.app.state() === 'active'
  }

  private get turns(): ConversationState['turns'] {
    return this.core.conversations.get(this.id).turns
  }

  /** What was kept of the chat counts as known until the computer tells better. */
  private showKept(): void {
    if (this.turns) return
    const turns = this.core.keeping.read(this.id)
    if (turns) this.core.conversations.change(this.id, { turns })
  }

  private rest(): void {
    this.core.keeping.remember(this.id, this.turns)
    this.watch?.close()
    this.watch = null
  }

  private async follow(): Promise<void> {
    while (!this.ended) {
      await this.untilPossible()
      try {
        await this.followOnce()
      } catch {
        await this.recover()
      }
    }
  }

  /** Until the app is in front and there is a computer, or the screen is left. */
  private untilPossible(): Promise<void> {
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

  /** Returns when the watch has to be opened anew; fails when it broke. */
  private async followOnce(): Promise<void> {
    if (!this.isActive) return
    const isSame = this.core.notePairing()
    // From the first turn on screen, so that nothing above the reader's eyes comes or goes.
    const { turns, history, known } = this.core.conversations.get(this.id)
    const from = known ? (history?.turns[0] ?? turns?.[0])?.id : undefined
    const watch = await this.core.openWatch(this.id, { tail: TAIL, ...(from !== undefined && { from }) })
    if (!this.isActive) return watch.close()
    this.watch = watch
    this.core.watches.set(this.id, watch)
    watch.onClose(() => {
      this.core.watches.delete(this.id)
      this.core.current.delete(this.id)
    })
    try {
      while (this.watch === watch) {
        const frames = await watch.next(FRAME_WAIT_MS)
        if (!this.isActive || !isSame()) return
        if (frames.length > 0 && !this.apply(frames)) return
        if (frames.some(({ unread }) => !unread)) this.core.current.add(this.id)
      }
    } finally {
      watch.close()
      if (this.watch === watch) this.watch = null
    }
  }

  private async recover(): Promise<void> {
    if (!this.isActive) return
    await refreshConversation(this.core, this.id)
    const starting = (this.core.startGrace.get(this.id) ?? 0) > this.core.clock.now()
    await this.pause(starting ? REOPEN_STARTING_MS : REOPEN_MS)
  }

  private apply(frames: WatchFrame[]): boolean {
    const started = openProbeNow()
    const fits = foldFrames(this.core, this.id, frames)
    if (started) noteOpenWork('watch-apply', openProbeNow() - started)
    if (fits && !this.gotFrames) markOpen('first-frame')
    this.gotFrames ||= fits
    return fits
  }

  /** Ends early when the app comes back or the screen is left. */
  private pause(ms: number): Promise<void> {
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
