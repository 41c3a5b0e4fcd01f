// The workspace of one paired computer, as its provider hands it down.
import type { Stop } from '@/tarn/clock'
import type { ConnectionSource } from '../connection/useConnection'
import { conversationOperations } from './conversationOperations'
import { courierOf } from './courier'
import { followQueues } from './queueRounds'
import { SessionLists } from './sessionLists'
import type {
  ConversationOperations,
  ConversationStatus,
  ConversationTurns,
  SessionOperations,
  Workspace,
  WorkspaceLists,
  WorkspaceValue,
} from './useWorkspace'
import { WatchLoop } from './watchLoop'
import { WorkspaceCore, type WorkspaceFacilities } from './workspaceCore'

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

export class WorkspaceStore implements Workspace {
  private readonly core: WorkspaceCore
  private readonly lists: SessionLists
  private readonly operations: SessionOperations & ConversationOperations
  private published: { of: WorkspaceLists; value: WorkspaceValue } | null = null
  /** Who wants a conversation followed. The one that came last is heard; when it leaves, the one before it. */
  private readonly watchers = new Set<{ id: string | null }>()
  private watched: { id: string; loop: WatchLoop } | null = null
  private closed = false

  constructor(connection: ConnectionSource, phone: WorkspaceFacilities) {
    this.core = new WorkspaceCore(connection, phone, id => this.operations.loadOlder(id))
    this.lists = new SessionLists(this.core)
    this.operations = {
      ...this.lists.operations,
      ...conversationOperations(this.core),
      watch: id => this.watch(id),
    }
  }

  /** The stop writes down what is worth keeping. */
  readonly start = (): Stop => {
    const { core, lists } = this
    const rebuild = () => lists.rebuild()
    const courier = courierOf(core, this.operations)
    const stops = [
      core.connection.subscribe(rebuild),
      lists.followNewChats(),
      core.app.onChange(state => {
        if (state !== 'background') return
        core.keeping.writeNow()
        core.outgoing.drafts.flushDrafts()
      }),
      core.outgoing.start(courier),
      followQueues(core, courier, id => lists.isRemoved(id)),
    ]
    rebuild()
    this.closed = false
    this.followLast()
    return () => {
      this.closed = true
      this.followLast()
      for (const stop of stops) stop()
      core.stopTimers()
      core.keeping.writeNow()
    }
  }

  readonly subscribe = (listener: () => void): Stop => {
    const stops = [this.lists.subscribe(listener), this.core.conversations.subscribe(listener)]
    return () => {
      for (const stop of stops) stop()
    }
  }

  readonly value = (): WorkspaceValue => {
    const of = this.lists.value()
    if (this.published?.of !== of) this.published = { of, value: { ...of, ...this.operations } }
    return this.published.value
  }

  status(conversationId: string | null): ConversationStatus {
    return conversationId === null ? NO_STATUS : this.core.conversations.status(conversationId)
  }

  turns(conversationId: string | null): ConversationTurns {
    return conversationId === null ? NO_TURNS : this.core.conversations.turns(conversationId)
  }

  private watch(id: string | null): Stop {
    const watcher = { id }
    const follow = () => this.followLast()
    this.watchers.add(watcher)
    // One screen often takes over from another: only what is left at the end of it counts.
    queueMicrotask(follow)
    return () => {
      this.watchers.delete(watcher)
      queueMicrotask(follow)
    }
  }

  private followLast(): void {
    const id = this.closed ? null : ([...this.watchers].at(-1)?.id ?? null)
    if (id === (this.watched?.id ?? null)) return
    this.watched?.loop.end()
    this.watched = id === null ? null : { id, loop: new WatchLoop(this.core, id) }
  }
}
