// The lists of the workspace: the computer's lists, with the user's latest changes already applied, and with new chats
// that haven't started yet.
import { ChangedOnComputerError } from '@/tarn/adapter/expectUnchanged'
import type {
  Catalog,
  HubChat,
  SessionSummary,
  Tarnbot,
  TarnbotSettingsChanges,
  WaitingHubChat,
} from '@/tarn/adapter/workspaceCatalog'
import type { Stop } from '@/tarn/clock'
import { deliveryStatus } from '@/tarn/link/requestErrors'
import { ListenerSet, waitUntil } from '@/tarn/listeners'
import type { CommandParams } from '@/tarn/methods/command'
import type { NewChatSettings } from '@/tarn/models/newChatSettings'
import { OptimisticUpdates } from '@/tarn/optimisticUpdates'
import type { OutgoingMessage } from '@/tarn/outgoing/outgoingMessage'
import { selectedWorkspace } from '@/tarn/pairing/hiddenWorkspaceItems'
import { sameItems, sameList } from '@/tarn/reuseUnchangedItems'
import { createNewChatSummary } from './createNewChatSummary'
import type { SharedWorkspaceServices } from './sharedWorkspaceServices'
import { changedTarnbotFields, type EditableTarnbotFields } from './tarnbotEdits'
import type { ChatSessionOperations, ProjectAndChatLists } from './useWorkspace'

export const SESSION_PAGE = 30

const isWaiting = (chat: HubChat): chat is WaitingHubChat => chat.waiting !== undefined

/**
 * The user's changes to a chat, which are displayed before the computer reports them. `removed` hides an archived or
 * deleted chat.
 */
interface ChatOverrides {
  title: string
  pinned: boolean | undefined
  removed: true
}

type ChatChange = `session.${'rename' | 'pin' | 'archive' | 'delete'}`

const EMPTY_LISTS: ProjectAndChatLists = {
  projects: [],
  allProjects: [],
  routeProjects: [],
  allTarnbots: [],
  tarnbots: [],
  sessions: [],
  waitingHubChats: [],
  edited: session => session,
}

export class ProjectAndChatListStore {
  private readonly chatUpdates = new OptimisticUpdates<ChatOverrides>(() =>
    this.rebuildWithOptimisticUpdates(),
  )
  /**
   * Chats that the computer refused to delete because they had new messages, each with the time of its newest message.
   * The user was told about it, so the next attempt may delete the chat, even from an outdated row such as a search
   * result.
   */
  private readonly seenMessageTimes = new Map<string, number>()
  /** Ids of chats that stay in the lists although they are old, or belong to a hidden project. */
  private readonly rememberedIds = new Set<string>()
  /** The first messages of new chats that the computer may not have yet. The lists already show these chats. */
  private firstMessages: readonly OutgoingMessage[] = []
  private edited: ProjectAndChatLists['edited'] = row => this.applyOptimisticUpdates(row)
  private readonly tarnbotUpdates = new OptimisticUpdates<EditableTarnbotFields>(() => this.rebuildLists())
  private readonly listeners = new ListenerSet()
  private lists = EMPTY_LISTS
  private readonly services: SharedWorkspaceServices

  constructor(services: SharedWorkspaceServices) {
    this.services = services
    this.rebuildLists()
  }

  readonly operations: ChatSessionOperations = {
    listSessions: async (projectId, query, offset, more = {}) => {
      const params = { projectId, query, offset, limit: SESSION_PAGE, ...more }
      const page = await this.services.command('sessions.list', params)
      const { catalog, catalogIsCurrent } = this.services.connection.value()
      if (this.chatUpdates.reconcileWithList([...page.sessions, ...catalog.sessions], catalogIsCurrent))
        this.rebuildWithOptimisticUpdates()
      return page
    },
    listModels: (projectId, conversationId) =>
      this.services.command('models.list', { projectId, ...(conversationId && { conversationId }) }),
    configureSession: async (conversationId, changes) => {
      if (this.updateIfStillStarting(conversationId, changes)) return
      await this.services.sendCommand('session.configure', { conversationId, ...changes })
    },
    rememberSession: session => {
      if (this.lists.sessions.some(({ id }) => id === session.id) || this.rememberedIds.has(session.id))
        return
      this.rememberedIds.add(session.id)
      this.services.connection.value().addAlwaysListedChat(session)
      this.rebuildLists()
    },
    renameSession: (session, title) => this.renameSession(session, title),
    pinSession: (conversationId, pinned) => this.setSessionPinned(conversationId, pinned),
    deleteSession: session => this.deleteSession(session),
    archiveSession: id => this.archiveSession(id),
    editTarnbot: (tarnbot, changes) => this.editTarnbot(tarnbot, changes),
  }

  subscribe(listener: () => void): Stop {
    return this.listeners.add(listener)
  }

  /** Returns the same object until something in a list changes. */
  snapshot(): ProjectAndChatLists {
    return this.lists
  }

  /** True if the user has archived or deleted the chat. The computer may still list it for a moment. */
  isChatRemoved(chatId: string): boolean {
    const isBeingRemoved = this.firstMessages.some(
      ({ conversationId, start }) => conversationId === chatId && start?.removal,
    )
    return isBeingRemoved || this.chatUpdates.applyTo(chatId, {}).removed === true
  }

  /**
   * Call after a change to anything the lists are based on: the computer's lists, the hidden projects, new chats, and
   * the user's edits.
   */
  rebuildLists(): void {
    const { catalog, catalogIsCurrent, selection } = this.services.connection.value()
    this.chatUpdates.reconcileWithList(catalog.sessions, catalogIsCurrent)
    this.tarnbotUpdates.reconcileWithList(catalog.tarnbots, catalogIsCurrent)
    const visibleWorkspace = selectedWorkspace(catalog, selection)
    const before = this.lists
    const allTarnbots = sameItems(
      before.allTarnbots,
      catalog.tarnbots.map(row => this.tarnbotUpdates.applyTo(row.id, row)),
    )
    const visibleTarnbotIds = new Set(visibleWorkspace.tarnbots.map(({ id }) => id))
    const lists = {
      projects: sameList(before.projects, visibleWorkspace.projects.filter(isProject)),
      allProjects: sameList(before.allProjects, catalog.projects.filter(isProject)),
      routeProjects: catalog.projects,
      tarnbots: sameItems(
        before.tarnbots,
        allTarnbots.filter(({ id }) => visibleTarnbotIds.has(id)),
      ),
      allTarnbots,
      sessions: sameItems(before.sessions, this.buildSessionList(catalog, visibleWorkspace)),
      open: catalog.open,
      waitingHubChats: sameItems(
        before.waitingHubChats,
        (visibleWorkspace.hubChats ?? []).filter(isWaiting).filter(({ id }) => !this.isChatRemoved(id)),
      ),
      edited: this.edited,
    }
    const isSame = (field: string) => Reflect.get(before, field) === Reflect.get(lists, field)
    if (Object.keys(lists).every(isSame)) return
    this.lists = lists
    this.listeners.notify()
  }

  /**
   * Rebuilds the lists when the user starts a new chat. The lists show the chat while its first message still waits to
   * be sent.
   */
  subscribeToNewChats(): Stop {
    return this.services.outgoing.outbox.messages.subscribe(() => {
      if (sameList(this.firstMessages, this.findFirstMessagesOfNewChats()) !== this.firstMessages)
        this.rebuildLists()
    })
  }

  private findFirstMessagesOfNewChats(): readonly OutgoingMessage[] {
    return this.services.outgoing.outbox.messages.ofCurrentPairing().filter(({ start }) => start)
  }

  private buildSessionList(fullCatalog: Catalog, visibleCatalog: Catalog): SessionSummary[] {
    const shownIds = new Set(visibleCatalog.sessions.map(({ id }) => id))
    const remembered = fullCatalog.sessions.filter(
      ({ id }) => this.rememberedIds.has(id) && !shownIds.has(id),
    )
    this.firstMessages = this.findFirstMessagesOfNewChats()
    const starting = this.firstMessages.filter(
      ({ conversationId: id }) => !shownIds.has(id) && !this.rememberedIds.has(id),
    )
    return [...starting.map(createNewChatSummary), ...visibleCatalog.sessions, ...remembered].flatMap(
      row => this.applyOptimisticUpdates(row) ?? [],
    )
  }

  private applyOptimisticUpdates(row: SessionSummary): SessionSummary | null {
    return this.isChatRemoved(row.id) ? null : this.chatUpdates.applyTo(row.id, row)
  }

  /**
   * Sends a change to the computer as soon as the chat exists. Creating a chat can take minutes, because a large
   * project may have to be copied. Does nothing if the chat couldn't be created.
   */
  private async sendChange<Name extends ChatChange>(
    name: Name,
    params: CommandParams<Name> & { conversationId: string },
  ): Promise<void> {
    const { conversationId: id } = params
    const { messages } = this.services.outgoing.outbox
    if (this.findUnconfirmedFirstMessage(id).firstMessage?.state === 'uploading') {
      await waitUntil(messages.subscribe, () => !messages.ofChat(id).some(({ start }) => start))
      // The user may have cancelled the message.
      if (!(await this.services.command('conversation.isThere', { conversationId: id }))) return
    }
    if (this.findListedSession(id)?.busy || (await this.services.startingChats.get(id)) !== false)
      await this.services.sendCommand(name, params)
  }

  private async renameSession(row: SessionSummary, title: string): Promise<void> {
    const { id } = row
    if (this.updateIfStillStarting(id, { title })) return
    const reportedTitle = () => this.findListedSession(id)?.title
    const before = reportedTitle()
    await this.sendChange('session.rename', { conversationId: id, title })
    // Show the new title, unless the computer has reported another one meanwhile: that one is newer.
    if (reportedTitle() === before)
      await this.chatUpdates.updateDuring(id, this.findListedSession(id) ?? row, { title }, Promise.resolve())
    this.services.connection.value().refresh()
  }

  private async setSessionPinned(sessionId: string, pinned: boolean): Promise<void> {
    const request = this.sendChange('session.pin', { conversationId: sessionId, pinned })
    await this.chatUpdates.updateDuring(
      sessionId,
      this.findListedSession(sessionId) ?? {},
      { pinned: pinned || undefined },
      request,
    )
    this.services.connection.value().refresh()
  }

  /**
   * Changes a chat that is still starting. Returns false if the computer already lists the chat, so that the caller has
   * to send a command instead.
   */
  private updateIfStillStarting(chatId: string, change: NewChatSettings): boolean {
    const { firstMessage } = this.findUnconfirmedFirstMessage(chatId)
    if (firstMessage) this.services.outgoing.outbox.updateNewChatSettings(firstMessage.id, change)
    return firstMessage !== undefined && !this.findListedSession(chatId)
  }

  /** The first message of a chat that the computer may not have yet. */
  private findUnconfirmedFirstMessage(chatId: string): { firstMessage?: OutgoingMessage; isUnsent: boolean } {
    const firstMessage = this.firstMessages.find(({ conversationId }) => conversationId === chatId)
    return {
      firstMessage,
      isUnsent: firstMessage?.state === 'waiting' || firstMessage?.state === 'uploading',
    }
  }

  private async archiveSession(id: string): Promise<void> {
    const { firstMessage, isUnsent } = this.findUnconfirmedFirstMessage(id)
    // If the computer doesn't have this chat yet, there is nothing to archive. Cancel its first message instead, whose
    // text then returns to the draft for new chats.
    if (firstMessage && isUnsent) this.services.outgoing.outbox.cancelOutgoing(firstMessage.id)
    else {
      const archive = () =>
        this.hideChatDuringRemoval(id, this.sendChange('session.archive', { conversationId: id }))
      await this.services.outgoing.outbox.whileRemovingChat(firstMessage, 'archive', archive)
      // The queue would take the chat for one that was archived at the computer, and return its messages to the draft for
      // new chats.
      this.services.outgoing.moveQueuedMessagesToDraft(id)
    }
  }

  private async deleteSession(row: SessionSummary): Promise<void> {
    const { id } = row
    const { outgoing, connection } = this.services
    const { firstMessage, isUnsent } = this.findUnconfirmedFirstMessage(id)
    // If the computer can't have this chat yet, only its unsent content has to be deleted.
    if (firstMessage && isUnsent) return outgoing.outbox.deleteUnsentContent(id)
    const { saidAt } = row
    // `saidAt` is 0 if nobody had written in the chat yet.
    const seen = saidAt === undefined ? {} : { saidAt: Math.max(saidAt, this.seenMessageTimes.get(id) ?? 0) }
    const deleteOnComputer = async () => {
      try {
        await this.sendChange('session.delete', { conversationId: id, seen })
      } catch (failure) {
        // The chat may have been deleted at the computer. If the connection was lost while the chat was being created,
        // the computer may never have had it.
        const mayBeMissing =
          deliveryStatus(failure) === 'refused' && (firstMessage || !this.findListedSession(id))
        if (!mayBeMissing || (await this.services.command('conversation.isThere', { conversationId: id })))
          throw failure
      }
    }
    try {
      await outgoing.outbox.whileRemovingChat(firstMessage, 'delete', () =>
        outgoing.whileDeleting([id], () => this.hideChatDuringRemoval(id, deleteOnComputer())),
      )
    } catch (failure) {
      if (failure instanceof ChangedOnComputerError) {
        await connection.value().refresh()
        this.seenMessageTimes.set(id, this.findListedSession(id)?.saidAt ?? 0)
      }
      throw failure
    }
  }

  private async hideChatDuringRemoval(id: string, removalRequest: Promise<void>): Promise<void> {
    await this.chatUpdates.updateDuring(id, {}, { removed: true }, removalRequest)
    this.services.connection.value().refresh()
  }

  /** The chat as the computer reports it. */
  private findListedSession(sessionId: string): SessionSummary | undefined {
    return this.services.connection.value().catalog.sessions.find(row => row.id === sessionId)
  }

  private async editTarnbot(tarnbot: Tarnbot, changes: TarnbotSettingsChanges): Promise<void> {
    const { id } = tarnbot
    const displayedTarnbot = this.lists.allTarnbots.find(row => row.id === id) ?? tarnbot
    const request = this.services.command('tarnbot.update', { tarnbotId: id, ...changes })
    await this.tarnbotUpdates.updateDuring(
      id,
      displayedTarnbot,
      changedTarnbotFields(displayedTarnbot, changes),
      request,
    )
    this.services.connection.value().refresh()
  }

  /**
   * Replaces the `edited` function, so that the screens that use it render again. They can show chats that are in none
   * of the lists.
   */
  private rebuildWithOptimisticUpdates(): void {
    this.edited = row => this.applyOptimisticUpdates(row)
    this.rebuildLists()
  }
}

const isProject = ({ container }: { container?: true }) => !container
