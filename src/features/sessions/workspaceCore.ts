// What the parts of one workspace share: its conversations, the way to the computer, and the few notes that the
// parts take for each other.
import type { Watch } from '@/tarn/adapter/watch'
import type { Clock, Stop } from '@/tarn/clock'
import type { TurnWindow } from '@/tarn/conversation/paging'
import type { CommandName, ParamsOf, ReplyOf } from '@/tarn/methods/vocabulary'
import { type CommandIds, createCommandIds } from '@/tarn/outgoing/commandIds'
import type { Outgoing } from '@/tarn/outgoing/outgoing'
import type { Pairing } from '@/tarn/pairing/records'
import type { TurnCache } from '@/tarn/turns/turnCache'
import type { AppInFront } from '../connection/connection'
import type { ConnectionSource } from '../connection/useConnection'
import { Conversations } from './conversations'
import { type ScrollActivity, TurnKeeping } from './turnKeeping'

export interface WorkspaceFacilities {
  readonly clock: Clock
  readonly app: AppInFront
  readonly scroll: ScrollActivity
  readonly turnCache: TurnCache
  readonly outgoing: Outgoing
  newId(): string
  openWatch(pairing: Pairing, conversationId: string, window: TurnWindow): Promise<Watch>
}

export class WorkspaceCore implements Pick<WorkspaceFacilities, 'clock' | 'app' | 'outgoing'> {
  readonly clock: Clock
  readonly app: AppInFront
  readonly outgoing: Outgoing
  readonly connection: ConnectionSource
  readonly conversations: Conversations
  readonly keeping: TurnKeeping
  /** What follows the chats on screen. */
  readonly watches = new Map<string, Watch>()
  /** Those of them that have told how their chat stands. */
  readonly current = new Set<string>()
  /** New chats, and until when the computer may not know them yet. */
  readonly startGrace = new Map<string, number>()
  /** Chats that are being made, each with whether it may be there in the end. */
  readonly beginning = new Map<string, Promise<boolean>>()
  /** Chats that were told to stop, until they have. */
  readonly settling = new Map<string, Stop>()
  private readonly timers = new Set<Stop>()
  private readonly phone: WorkspaceFacilities
  private readonly ids: CommandIds

  constructor(
    connection: ConnectionSource,
    phone: WorkspaceFacilities,
    loadOlder: (conversationId: string) => Promise<void>,
  ) {
    this.phone = phone
    this.clock = phone.clock
    this.app = phone.app
    this.outgoing = phone.outgoing
    this.connection = connection
    this.ids = createCommandIds(phone.newId, () => phone.clock.now())
    const cache = phone.turnCache.of(connection.value().computer?.id ?? '')
    this.keeping = new TurnKeeping(cache, phone.clock, phone.scroll)
    this.conversations = new Conversations(id => this.keeping.read(id), loadOlder)
  }

  /** Whether news of the chat has come, or can come soon. One that is on screen is told anew after each lost link. */
  hearsOf(id: string): boolean {
    const isOpen = this.connection.value().connected && this.app.state() === 'active'
    return isOpen && this.watches.get(id)?.isTold() !== false
  }

  command<Name extends CommandName>(name: Name, params: ParamsOf<Name>, id?: string): Promise<ReplyOf<Name>> {
    return this.connection.value().command(name, params, id)
  }

  /** For everything that changes something: a repetition soon after a failure carries the same id. */
  async sendCommand<Name extends CommandName>(name: Name, params: ParamsOf<Name>): Promise<ReplyOf<Name>> {
    const key = JSON.stringify([name, params])
    const id = this.ids.take(key)
    let succeeded = false
    try {
      const reply = await this.connection.value().command(name, params, id)
      succeeded = true
      return reply
    } finally {
      this.ids.settle(key, id, succeeded)
    }
  }

  openWatch(conversationId: string, window: TurnWindow): Promise<Watch> {
    const { pairing } = this.connection.value()
    if (!pairing) return Promise.reject(new Error('Not paired'))
    return this.phone.openWatch(pairing, conversationId, window)
  }

  /** What is still waiting when the workspace goes is dropped with it. */
  later(ms: number, run: () => void): Stop {
    const stopTimer = this.clock.after(ms, () => {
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
  notePairing(): () => boolean {
    const { pairing } = this.connection.value()
    return () => this.connection.value().pairing === pairing
  }
}
