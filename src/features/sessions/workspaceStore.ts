// The workspace of one paired computer, as its provider passes it to the screens.
import type { Stop } from '@/tarn/clock'
import type { ConnectionStore } from '../connection/useConnection'
import { createConversationOperations } from './conversationOperations'
import { WatchLoop } from './conversationWatchLoop'
import { createOutgoingMessageSender } from './outgoingMessageSender'
import { ProjectAndChatListStore } from './projectAndChatLists'
import { startQueueRunner } from './queueRunner'
import { SharedWorkspaceServices, type WorkspaceDependencies } from './sharedWorkspaceServices'
import type {
  ChatSessionOperations,
  ConversationOperations,
  ConversationStatus,
  ObservableWorkspace,
  PaginatedTurns,
  PairedWorkspace,
  ProjectAndChatLists,
} from './useWorkspace'

/**
 * Joins the lists, the operations and the conversation states into one observable object, and
 * decides which conversation is followed live. Screens read through `subscribe` and the snapshot
 * methods. Their `watch` calls collect in a set, from which a microtask picks the conversation
 * whose loop should run. `start` connects the background work, and the function it returns takes
 * it down again. These two constants answer for a null conversation id; being shared, they keep
 * the same identity between renders.
 */
const NO_STATUS: ConversationStatus = {
  known: false,
  busy: false,
  error: null,
  question: null,
  usageLimit: null,
  archivedAt: null,
}
const NO_TURNS: PaginatedTurns = {
  messages: [],
  turns: [],
  hasOlder: false,
  loadOlder: async () => {},
}

export class WorkspaceStore implements ObservableWorkspace {
  private readonly services: SharedWorkspaceServices
  private readonly lists: ProjectAndChatListStore
  private readonly operations: ChatSessionOperations & ConversationOperations
  /**
   * The last combined value, with the lists snapshot from which it was built.
   */
  private lastValue: { lists: ProjectAndChatLists; value: PairedWorkspace } | null = null
  /** All requests to watch a conversation. Only the latest one is active; when it ends, the one before it continues. */
  private readonly watchers = new Set<{ id: string | null }>()
  private watched: { id: string; loop: WatchLoop } | null = null
  private closed = false

  constructor(connection: ConnectionStore, dependencies: WorkspaceDependencies) {
    // `operations` is assigned further down, so the callback looks it up when called. It must not
    // run during construction.
    this.services = new SharedWorkspaceServices(connection, dependencies, id => this.operations.loadOlder(id))
    this.lists = new ProjectAndChatListStore(this.services)
    this.operations = {
      ...this.lists.operations,
      ...createConversationOperations(this.services),
      watch: conversationId => this.watch(conversationId),
    }
  }

  /** Starts the workspace. The returned function closes it and stores its latest turns. */
  readonly start = (): Stop => {
    const { services, lists } = this
    const rebuild = () => lists.rebuildLists()
    const messageSender = createOutgoingMessageSender(services, this.operations)
    const stops = [
      services.connection.subscribe(rebuild),
      lists.subscribeToNewChats(),
      services.app.onChange(state => {
        if (state !== 'background') return
        services.turnCacheWriter.flush()
        services.outgoing.drafts.flushDrafts()
      }),
      services.outgoing.startSending(messageSender),
      startQueueRunner(services, messageSender, id => lists.isChatRemoved(id)),
    ]
    rebuild()
    // Allows a new start after a stop. The next line then picks up watchers that registered while
    // the store was closed.
    this.closed = false
    this.watchSelectedConversation()
    return () => {
      // With `closed` set, the selection yields null, which ends the running loop. The final flush
      // has to come after that, because a loop hands its turns to the cache writer as it ends.
      this.closed = true
      this.watchSelectedConversation()
      for (const stop of stops) stop()
      services.stopTimers()
      services.turnCacheWriter.flush()
    }
  }

  readonly subscribe = (listener: () => void): Stop => {
    const stops = [this.lists.subscribe(listener), this.services.conversations.subscribe(listener)]
    return () => {
      for (const stop of stops) stop()
    }
  }

  readonly value = (): PairedWorkspace => {
    const lists = this.lists.snapshot()
    // `useSyncExternalStore` compares snapshots by identity, so a new object on every call would
    // make React render without end. A new one is built only when the lists snapshot is a
    // different object.
    if (this.lastValue?.lists !== lists) this.lastValue = { lists, value: { ...lists, ...this.operations } }
    return this.lastValue.value
  }

  status(conversationId: string | null): ConversationStatus {
    return conversationId === null ? NO_STATUS : this.services.conversations.status(conversationId)
  }

  turns(conversationId: string | null): PaginatedTurns {
    return conversationId === null ? NO_TURNS : this.services.conversations.turns(conversationId)
  }

  isSynced(conversationId: string): boolean {
    // Without a watch the result is undefined, which counts as not synced.
    return this.services.watches.get(conversationId)?.isSynced() === true
  }

  private watch(conversationId: string | null): Stop {
    // A new object for each call, so two requests for the same id stay separate and each stop
    // function removes just its own.
    const watcher = { id: conversationId }
    const update = () => this.watchSelectedConversation()
    this.watchers.add(watcher)
    // When one screen replaces another, both change this set. Wait for both changes before updating the watched
    // conversation.
    queueMicrotask(update)
    return () => {
      this.watchers.delete(watcher)
      queueMicrotask(update)
    }
  }

  private watchSelectedConversation(): void {
    // A set keeps insertion order. With watchers for a and then b, b is selected; once b is
    // removed, a is again. If the latest watcher has a null id, nothing is watched, even if
    // earlier ones name a chat.
    const id = this.closed ? null : ([...this.watchers].at(-1)?.id ?? null)
    // When the selected id is unchanged, the running loop stays, for example when one screen of a
    // chat replaces another.
    if (id === (this.watched?.id ?? null)) return
    this.watched?.loop.end()
    this.watched = id === null ? null : { id, loop: new WatchLoop(this.services, id) }
  }
}
