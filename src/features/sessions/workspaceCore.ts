// What the parts of one workspace share: its conversations, the way to the computer, and the few notes that the
// parts take for each other.
import type { Watch } from '@/tarn/adapter/watch'
import type { Clock, Stop } from '@/tarn/clock'
import type { TurnWindow } from '@/tarn/conversation/paging'
import type { CommandParams, CommandResult, ComputerCommandName } from '@/tarn/methods/command'
import { createCommandIds, type ReusableCommandIds } from '@/tarn/outgoing/commandIds'
import type { OutgoingContent } from '@/tarn/outgoing/outgoingContent'
import type { Pairing } from '@/tarn/pairing/records'
import type { TurnCache } from '@/tarn/turns/turnCache'
import type { AppStateSource } from '../connection/connection'
import type { ConnectionStore } from '../connection/useConnection'
import { ConversationStore } from './conversationStore'
import { type ListScrollMonitor, TurnCacheWriter } from './turnCacheWriter'

export interface WorkspaceServices {
  readonly clock: Clock
  readonly app: AppStateSource
  readonly scroll: ListScrollMonitor
  readonly turnCache: TurnCache
  readonly outgoing: OutgoingContent
  newId(): string
  openWatch(pairing: Pairing, conversationId: string, window: TurnWindow): Promise<Watch>
}

export class WorkspaceCore implements Pick<WorkspaceServices, 'clock' | 'app' | 'outgoing'> {
  readonly clock: Clock
  readonly app: AppStateSource
  readonly outgoing: OutgoingContent
  readonly connection: ConnectionStore
  readonly conversations: ConversationStore
  readonly turnCacheWriter: TurnCacheWriter
  /** What follows the chats on screen. */
  readonly watches = new Map<string, Watch>()
  /** Those of them that have told how their chat stands. */
  readonly syncedChats = new Set<string>()
  /** New chats, and until when the computer may not know them yet. */
  readonly startGrace = new Map<string, number>()
  /** Chats that are being made, each with whether it may be there in the end. */
  readonly startingChats = new Map<string, Promise<boolean>>()
  /** Chats that were told to stop, until they have. */
  readonly stoppingChats = new Map<string, Stop>()
  private readonly timers = new Set<Stop>()
  private readonly phone: WorkspaceServices
  private readonly commandIds: ReusableCommandIds

  constructor(
    connection: ConnectionStore,
    phone: WorkspaceServices,
    loadOlder: (conversationId: string) => Promise<void>,
  ) {
    this.phone = phone
    this.clock = phone.clock
    this.app = phone.app
    this.outgoing = phone.outgoing
    this.connection = connection
    this.commandIds = createCommandIds(phone.newId, () => phone.clock.now())
    const cache = phone.turnCache.forDesktop(connection.value().computer?.id ?? '')
    this.turnCacheWriter = new TurnCacheWriter(cache, phone.clock, phone.scroll)
    this.conversations = new ConversationStore(id => this.turnCacheWriter.readCachedTurns(id), loadOlder)
  }

  /** Whether news of the chat has come, or can come soon. One that is on screen is told anew after each lost link. */
  canProvideLatestState(conversationId: string): boolean {
    const isOpen = this.connection.value().connected && this.app.state() === 'active'
    return isOpen && this.watches.get(conversationId)?.isSynced() !== false
  }

  command<Name extends ComputerCommandName>(
    name: Name,
    params: CommandParams<Name>,
    id?: string,
  ): Promise<CommandResult<Name>> {
    return this.connection.value().command(name, params, id)
  }

  /** For everything that changes something: a repetition soon after a failure carries the same id. */
  async sendCommand<Name extends ComputerCommandName>(
    name: Name,
    params: CommandParams<Name>,
  ): Promise<CommandResult<Name>> {
    const key = JSON.stringify([name, params])
    const id = this.commandIds.take(key)
    let succeeded = false
    try {
      const reply = await this.connection.value().command(name, params, id)
      succeeded = true
      return reply
    } finally {
      this.commandIds.settle(key, id, succeeded)
    }
  }

  openWatch(conversationId: string, window: TurnWindow): Promise<Watch> {
    const { pairing } = this.connection.value()
    if (!pairing) return Promise.reject(new Error('Not paired'))
    return this.phone.openWatch(pairing, conversationId, window)
  }

  /** What is still waiting when the workspace goes is dropped with it. */
  runAfterDelay(delayMs: number, run: () => void): Stop {
    const stopTimer = this.clock.after(delayMs, () => {
      this.timers.delete(stop)
      run()
    })
    const stop = () => {
      this.timers.delete(stop)
      stopTimer()
    }
    this.timers.add(stop)
    return stop
  }

  stopTimers(): void {
    for (const stop of this.timers) stop()
  }

  /** Work that waits asks the result afterwards: what belongs to another computer is dropped. */
  trackSamePairing(): () => boolean {
    const { pairing } = this.connection.value()
    return () => this.connection.value().pairing === pairing
  }
}
