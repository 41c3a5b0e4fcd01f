// The workspace of one paired computer, as its provider passes it to the screens.
import type { Stop } from '@/tarn/clock'
import type { ConnectionStore } from '../connection/useConnection'
import { createConversationOperations } from './conversationOperations'
import { createOutgoingMessageSender } from './courier'
import { startQueueRunner } from './queueRunner'
import { WorkspaceListStore } from './sessionLists'
import type {
  ConversationOperations,
  ConversationStatus,
  ConversationTurns,
  ObservableWorkspace,
  SessionOperations,
  WorkspaceLists,
  WorkspaceListsAndOperations,
} from './useWorkspace'
import { WatchLoop } from './watchLoop'
import { WorkspaceCore, type WorkspaceServices } from './workspaceCore'

const NO_STATUS: ConversationStatus = {
  known: false,
  busy: false,
  error: null,
  question: null,
  usageLimit: null,
  archived: false,
}
const NO_TURNS: ConversationTurns = {
  messages: [],
  turns: [],
  hasOlder: false,
  loadOlder: async () => {},
}

export class WorkspaceStore implements ObservableWorkspace {
  private readonly core: WorkspaceCore
  private readonly lists: WorkspaceListStore
  private readonly operations: SessionOperations & ConversationOperations
  private lastValue: { lists: WorkspaceLists; value: WorkspaceListsAndOperations } | null = null
  /** All requests to watch a conversation. Only the latest one is active; when it ends, the one before it continues. */
  private readonly watchers = new Set<{ id: string | null }>()
  private watched: { id: string; loop: WatchLoop } | null = null
  private closed = false

  constructor(connection: ConnectionStore, phone: WorkspaceServices) {
    this.core = new WorkspaceCore(connection, phone, id => this.operations.loadOlder(id))
    this.lists = new WorkspaceListStore(this.core)
    this.operations = {
      ...this.lists.operations,
      ...createConversationOperations(this.core),
      watch: conversationId => this.watch(conversationId),
    }
  }

  /** Starts the workspace. The returned function closes it and stores its latest turns. */
  readonly start = (): Stop => {
    const { core, lists } = this
    const rebuild = () => lists.rebuildLists()
    const courier = createOutgoingMessageSender(core, this.operations)
    const stops = [
      core.connection.subscribe(rebuild),
      lists.subscribeToNewChats(),
      core.app.onChange(state => {
        if (state !== 'background') return
        core.turnCacheWriter.flush()
        core.outgoing.drafts.flushDrafts()
      }),
      core.outgoing.startSending(courier),
      startQueueRunner(core, courier, id => lists.isRemoved(id)),
    ]
    rebuild()
    this.closed = false
    this.switchWatchedConversation()
    return () => {
      this.closed = true
      this.switchWatchedConversation()
      for (const stop of stops) stop()
      core.stopTimers()
      core.turnCacheWriter.flush()
    }
  }

  readonly subscribe = (listener: () => void): Stop => {
    const stops = [this.lists.subscribe(listener), this.core.conversations.subscribe(listener)]
    return () => {
      for (const stop of stops) stop()
    }
  }

  readonly value = (): WorkspaceListsAndOperations => {
    const lists = this.lists.snapshot()
    if (this.lastValue?.lists !== lists) this.lastValue = { lists, value: { ...lists, ...this.operations } }
    return this.lastValue.value
  }

  status(conversationId: string | null): ConversationStatus {
    return conversationId === null ? NO_STATUS : this.core.conversations.status(conversationId)
  }

  turns(conversationId: string | null): ConversationTurns {
    return conversationId === null ? NO_TURNS : this.core.conversations.turns(conversationId)
  }

  private watch(conversationId: string | null): Stop {
    const watcher = { id: conversationId }
    const follow = () => this.switchWatchedConversation()
    this.watchers.add(watcher)
    // When one screen replaces another, both change this set. Wait for both changes before updating the watched
    // conversation.
    queueMicrotask(follow)
    return () => {
      this.watchers.delete(watcher)
      queueMicrotask(follow)
    }
  }

  private switchWatchedConversation(): void {
    const id = this.closed ? null : ([...this.watchers].at(-1)?.id ?? null)
    if (id === (this.watched?.id ?? null)) return
    this.watched?.loop.end()
    this.watched = id === null ? null : { id, loop: new WatchLoop(this.core, id) }
  }
}
