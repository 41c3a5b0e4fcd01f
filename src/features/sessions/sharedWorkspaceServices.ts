// State and services that the parts of a workspace share, such as its conversations and the connection to the computer.
import type { ChatRunSettingsStore } from '@/tarn/adapter/chatRunSettings'
import type { Watch } from '@/tarn/adapter/conversationWatch'
import type { Clock, Stop } from '@/tarn/clock'
import type { TurnRange } from '@/tarn/conversation/paging'
import type { CommandParams, CommandResult, ComputerCommandName } from '@/tarn/methods/command'
import type { OutgoingMessageManager } from '@/tarn/outgoing/outgoingMessageManager'
import { createCommandIds, type RetryCommandIdProvider } from '@/tarn/outgoing/retryCommandIds'
import type { Pairing } from '@/tarn/pairing/pairedComputerRecords'
import type { TurnCache } from '@/tarn/turns/turnCache'
import type { AppLifecycle } from '../connection/connection'
import type { ConnectionStore } from '../connection/useConnection'
import { ConversationStore } from './conversationStore'
import { type ListScrollMonitor, TurnCacheWriter } from './turnCacheWriter'

/**
 * Commands that set a value of a chat. A repetition has a new id, because the value may have been changed since. The
 * computer would ignore an id that it has already seen.
 */
const SETTING_COMMANDS: ReadonlySet<ComputerCommandName> = new Set([
  'session.rename',
  'session.pin',
  'session.archive',
])

type ChatRunSettingsReader = Pick<
  ChatRunSettingsStore,
  'lastReportedSettings' | 'pendingAccessRestrictions' | 'restrict'
>

export interface WorkspaceDependencies {
  readonly clock: Clock
  readonly app: AppLifecycle
  readonly scroll: ListScrollMonitor
  readonly turnCache: TurnCache
  readonly outgoing: OutgoingMessageManager
  newId(): string
  openWatch(pairing: Pairing, conversationId: string, turnRange: TurnRange): Promise<Watch>
  runSettingsOf(pairing: Pairing): ChatRunSettingsReader
}

export class SharedWorkspaceServices implements Pick<WorkspaceDependencies, 'clock' | 'app' | 'outgoing'> {
  readonly clock: Clock
  readonly app: AppLifecycle
  readonly outgoing: OutgoingMessageManager
  readonly connection: ConnectionStore
  readonly conversations: ConversationStore
  readonly turnCacheWriter: TurnCacheWriter
  /** The open watches of the chats on screen, by conversation id. */
  readonly watches = new Map<string, Watch>()
  /** Chats whose watch has reported their state. After a lost connection, this state may be outdated for a moment. */
  readonly syncedChats = new Set<string>()
  /**
   * New chats that the computer may not know yet, each with a time in ms. Until that time, it isn't an error if the
   * chat is missing.
   */
  readonly startGrace = new Map<string, number>()
  /** Chats that are being created. Each promise resolves to false if the chat was certainly not created. */
  readonly startingChats = new Map<string, Promise<boolean>>()
  /**
   * Chats that the user has stopped, each with a function that cancels the check whether its agent has really stopped.
   * A chat is removed when the user sends a message there, or shortly after the stop if no messages are queued.
   */
  readonly stoppingChats = new Map<string, Stop>()
  private readonly timers = new Set<Stop>()
  private readonly dependencies: WorkspaceDependencies
  private readonly commandIds: RetryCommandIdProvider

  constructor(
    connection: ConnectionStore,
    dependencies: WorkspaceDependencies,
    loadOlder: (conversationId: string) => Promise<void>,
  ) {
    this.dependencies = dependencies
    this.clock = dependencies.clock
    this.app = dependencies.app
    this.outgoing = dependencies.outgoing
    this.connection = connection
    this.commandIds = createCommandIds(dependencies.newId, () => dependencies.clock.now())
    const cache = dependencies.turnCache.forDesktop(connection.value().computer?.id ?? '')
    this.turnCacheWriter = new TurnCacheWriter(cache, dependencies.clock, dependencies.scroll)
    this.conversations = new ConversationStore(id => this.turnCacheWriter.readCachedTurns(id), loadOlder)
  }

  /**
   * True if the phone has the latest state of the chat, or can load it now. After a lost connection, a watched chat has
   * to be synced again first.
   */
  isLatestStateAvailable(conversationId: string): boolean {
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

  /**
   * Sends a command that changes something. A retry soon after a failure usually has the same id, so that the
   * computer doesn't run the command twice.
   */
  async sendCommand<Name extends ComputerCommandName>(
    name: Name,
    params: CommandParams<Name>,
  ): Promise<CommandResult<Name>> {
    if (SETTING_COMMANDS.has(name)) return this.connection.value().command(name, params)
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

  openWatch(conversationId: string, turnRange: TurnRange): Promise<Watch> {
    const { pairing } = this.connection.value()
    if (!pairing) return Promise.reject(new Error('Not paired'))
    return this.dependencies.openWatch(pairing, conversationId, turnRange)
  }

  /** The settings of the paired computer's chats. Null if the phone isn't paired. */
  runSettings(): ChatRunSettingsReader | null {
    const { pairing } = this.connection.value()
    return pairing && this.dependencies.runSettingsOf(pairing)
  }

  /** Runs a function after a delay, unless the workspace is closed first. */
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

  /**
   * Returns a function that checks whether the pairing is still the same. Call that function after each `await`, and
   * stop if it returns false.
   */
  trackStillPaired(): () => boolean {
    const { pairing } = this.connection.value()
    return () => this.connection.value().pairing === pairing
  }
}
