// Delivers messages and files to the conversations of the paired computer.

import { t } from '@/i18n'
import { plainFailure } from '@/i18n/failures/plainFailureText'
import { UserFacingError } from '@/i18n/failures/userFacingError'
import { blockedByEmergencyStopError } from '@/tarn/adapter/pendingStops'
import type { SessionSummary } from '@/tarn/adapter/workspaceCatalog'
import { ChatArchivedError, ChatGoneError, TarnbotGoneError } from '@/tarn/link/requestErrors'
import type { RunCommand } from '@/tarn/methods/command'
import { toWire } from '@/tarn/outgoing/attachments'
import { composerUploads } from '@/tarn/outgoing/composerUploads'
import { NEW_TODO_FIELD_ID } from '@/tarn/outgoing/drafts'
import type { OutgoingMessageSender } from '@/tarn/outgoing/messageSender'
import { MessageRefusedError } from '@/tarn/outgoing/outbox'
import { messageIdsIn } from '@/tarn/outgoing/outboxTurns'
import type { OutgoingMessage } from '@/tarn/outgoing/outgoingMessage'
import type { OutgoingMessageManager } from '@/tarn/outgoing/outgoingMessageManager'
import {
  roomIdFromConversationId,
  roomIdFromQueueId,
  unshownRoomMessages,
} from '@/tarn/outgoing/roomMessages'
import type { AttachmentUploader } from '@/tarn/outgoing/uploads'
import { wasEmergencyStoppedSince } from '@/tarn/stopping/lastEmergencyStopAt'
import { tell } from '@/ui/dialogs/dialogQueue'
import { estimateComputerTime, toComputerTime } from '@/ui/time/computerClock'
import { cacheSentImages } from './cacheSentImages'
import { createDialogTitleFormatter, groupChatNames } from './chatDialogTitles'
import { chatTitleFromMessage } from './createNewChatSummary'
import type { SharedWorkspaceServices } from './sharedWorkspaceServices'
import { type ConversationOperations, tarnbotConversationId } from './useWorkspace'

type SendOperations = Pick<ConversationOperations, 'sendMessage' | 'startSession'>

/**
 * If the user has written in the chat within this time, messages are sent without a check. Otherwise, the phone first
 * asks the computer whether the agent was paused or archived.
 */
const JUST_WRITTEN_MS = 2000

export function createOutgoingMessageSender(
  services: SharedWorkspaceServices,
  { sendMessage, startSession }: SendOperations,
): OutgoingMessageSender {
  const { connection, conversations, outgoing } = services
  let listedChats: { lists: readonly unknown[]; chats: { id: string }[] } | null = null
  /** Names of chats by id, for dialogs about messages that couldn't be sent. Includes deleted chats. */
  const chatNames = new Map<string, string>()
  /**
   * Rows of the phone's lists, which may come from before the app started. A chat that was deleted while the app was
   * closed is only in this map.
   */
  const lastListedSessions = new Map<string, SessionSummary>()
  /** Thread ids of the Tarnbots' own chats, by conversation id. Includes deleted Tarnbots. */
  const tarnbotThreadIds = new Map<string, string>()
  const updateListedChats = () => {
    const { sessions, open, tarnbots, hubChats = [] } = connection.value().catalog
    for (const session of open ? [open, ...sessions] : sessions) {
      chatNames.set(session.id, session.title)
      lastListedSessions.set(session.id, session)
    }
    // The title of a coordinator's chat can differ from the name of its hub, which is what the user knows.
    for (const { id, name, own } of hubChats) if (own) chatNames.set(id, name)
    for (const { id, name, chatId } of tarnbots) {
      chatNames.set(tarnbotConversationId(id), name)
      if (chatId) tarnbotThreadIds.set(tarnbotConversationId(id), chatId)
    }
  }
  updateListedChats()
  return {
    isOnline: () => connection.value().connected,
    onChange(listener) {
      const stops = [connection.subscribe(listener), conversations.subscribe(listener)]
      return () => {
        for (const stop of stops) stop()
      }
    },
    uploaderFor(conversationId) {
      const { command } = connection.value()
      const roomId = roomIdFromConversationId(conversationId)
      return roomId === null
        ? composerUploads(command, conversationId, outgoing)
        : roomUploads(command, roomId, outgoing)
    },
    cancelUpload: ({ id }) => services.command('attachment.cancel', { attachmentId: id }),
    send(message, claimMessage) {
      const { id, again, conversationId, text, attachments, appMention, start, steer, createdAt } = message
      if (conversationId === NEW_TODO_FIELD_ID)
        return addTodo(connection.value().command, message, claimMessage)
      if (start) chatNames.set(conversationId, chatTitleFromMessage(message))
      const beforeSend = () => claimMessage().then(() => shouldSend(services, message))
      cacheSentImages(connection.value().deviceKey, attachments, outgoing.files)
      const roomId = roomIdFromConversationId(conversationId)
      /** Whether the user hasn't taken the message back or deleted its chat. */
      const isInOutbox = () =>
        outgoing.outbox.messages.find(id) !== undefined && !outgoing.chatsBeingDeleted.has(conversationId)
      if (roomId !== null)
        return sendToRoom(connection.value().command, roomId, message, beforeSend, isInOutbox)
      const options = {
        messageId: id,
        isWanted() {
          // The message may have waited for a slow connection since `beforeSend`.
          if (wasEmergencyStoppedSince(lastWrittenAt(services, message), services.clock.now()))
            throw blockedByEmergencyStopError(true)
          return isInOutbox()
        },
        ...(appMention && { appMention }),
        saidAt: estimateComputerTime(createdAt),
        ...(again && { retry: true }),
      }
      if (!start) {
        const sendOptions = { ...options, ...(steer && { dispatchMode: 'steer' as const }) }
        return sendMessage(conversationId, text, attachments, sendOptions, beforeSend).catch(
          async failure => {
            if (!(failure instanceof TarnbotGoneError)) throw failure
            throw (await isTarnbotArchived(services, conversationId))
              ? new ChatArchivedError()
              : new ChatGoneError()
          },
        )
      }
      let newest = message
      const chosenNow = () => {
        newest = outgoing.outbox.withLatestSettings(newest)
        return newest.start?.choice ?? start.choice
      }
      const chat = { ...options, threadId: conversationId, chosenNow }
      return startSession(start.projectId ?? '', text, chat, attachments, beforeSend)
    },
    hasArrived: ({ id, conversationId }) =>
      messageIdsIn(conversations.getState(conversationId).turns ?? []).has(id),
    async isOnComputer(message) {
      const { id, conversationId, start } = message
      if (conversationId === NEW_TODO_FIELD_ID)
        return (await services.command('todos.list', {})).todos.some(todo => todo.id === id)
      if (await hasEarlierAttemptArrived(services, message)) return true
      // The chat exists without its first message, so it was created only for this message.
      if (start && (await services.command('conversation.isThere', { conversationId })))
        await services.command('session.delete', { conversationId, seen: { saidAt: 0 } })
      return false
    },
    chats() {
      const { connected, catalogIsCurrent, catalog } = connection.value()
      if (!connected || !catalogIsCurrent) return null
      const { sessions, tarnbots, hubChats, open } = catalog
      const lists = [sessions, tarnbots, hubChats, open]
      if (!listedChats?.lists.every((list, index) => list === lists[index])) {
        updateListedChats()
        const tarnbotChats = tarnbots.map(({ id }) => ({ id: tarnbotConversationId(id) }))
        listedChats = { lists, chats: [...sessions, ...tarnbotChats, ...(hubChats ?? [])] }
      }
      return listedChats.chats
    },
    lastListedSettings(chatId) {
      const threadId = tarnbotThreadIds.get(chatId) ?? chatId
      const runSettings = services.runSettings()
      const reported = runSettings?.lastReportedSettings(threadId)
      const session = lastListedSessions.get(threadId)
      if (reported || !session) return reported
      const { projectId, runtimeMode, plansFirst } = {
        ...session,
        ...runSettings?.pendingAccessRestrictions(threadId),
      }
      return { projectId, choice: { runtimeMode, ...(plansFirst && { interactionMode: 'plan' }) } }
    },
    restrictChat(chatId, settings) {
      // If the computer can't be reached, the restrictions are stored and sent again later.
      services
        .runSettings()
        ?.restrict(chatId, settings)
        .catch(() => {})
    },
    async hasConversation(conversationId) {
      const roomId = roomIdFromConversationId(conversationId)
      try {
        if (roomId === null) return await services.command('conversation.isThere', { conversationId })
        await services.command('tarnbot.room', { roomId })
        return true
      } catch (failure) {
        if (failure instanceof TarnbotGoneError) return await isTarnbotArchived(services, conversationId)
        if (await isDeletedRoomError(failure)) return false
        throw failure
      }
    },
    onRefused(failure, conversationId = '') {
      const roomId = roomIdFromConversationId(conversationId) ?? roomIdFromQueueId(conversationId)
      const chatName = roomId === null ? chatNames.get(conversationId) : groupChatNames.get(roomId)
      tell(refusalTitle(failure, chatName), plainFailure(failure))
    },
  }
}

/** Asks the computer, because archived Tarnbots aren't in the phone's lists. */
async function isTarnbotArchived(
  services: SharedWorkspaceServices,
  conversationId: string,
): Promise<boolean> {
  const { tarnbots } = await services.command('tarnbot.archived', {})
  return tarnbots.some(({ id }) => tarnbotConversationId(id) === conversationId)
}

/** When the user last wrote in the chat of this message. */
function lastWrittenAt(
  { outgoing }: SharedWorkspaceServices,
  { conversationId, createdAt }: OutgoingMessage,
): number {
  const creationTimes = outgoing.outbox.messages.ofChat(conversationId).map(each => each.createdAt)
  return Math.max(createdAt, ...creationTimes)
}

/**
 * Throws if the agent was stopped, paused or archived after the user last wrote in the chat, unless an earlier attempt
 * to send the message has arrived. Returns false in this case, because the message must not be sent again. Only group
 * chats need this result: for other chats, every retry checks whether the message has arrived.
 */
async function shouldSend(services: SharedWorkspaceServices, message: OutgoingMessage): Promise<boolean> {
  const failure = await stopReason(services, message, lastWrittenAt(services, message))
  if (!failure) return true
  if (message.again && (await hasEarlierAttemptArrived(services, message))) return false
  throw failure
}

async function hasEarlierAttemptArrived(
  services: SharedWorkspaceServices,
  message: OutgoingMessage,
): Promise<boolean> {
  const { id, conversationId, createdAt } = message
  const roomId = roomIdFromConversationId(conversationId)
  if (roomId === null) {
    const params = { conversationId, messageId: id, saidAt: estimateComputerTime(createdAt) }
    return services.command('conversation.isThere', params)
  }
  // The computer gives messages in group chats new ids, so look for the text there.
  const { entries } = await services.command('tarnbot.room', { roomId })
  return unshownRoomMessages(entries, [message], toComputerTime).length === 0
}

async function stopReason(
  services: SharedWorkspaceServices,
  { conversationId, start }: OutgoingMessage,
  since: number,
) {
  const now = services.clock.now()
  if (wasEmergencyStoppedSince(since, now)) return blockedByEmergencyStopError(true)
  if (start || roomIdFromConversationId(conversationId) || now - since < JUST_WRITTEN_MS) return null
  const params = { conversationId, since: estimateComputerTime(since) }
  const { rest: restState, isDated } = await services.command('projectHubs.restIn', params)
  // Don't send to an archived chat: its agent would start to work without the user noticing.
  if (restState === 'archived') return new ChatArchivedError()
  // If it is unknown when the agent was paused, the user may have written later. Send the message then.
  return (
    isDated &&
    new UserFacingError(
      t('This wasn’t sent because the agent was paused. Your text is back where you typed it.'),
    )
  )
}

/**
 * Returns the title of the dialog for a message that couldn't be sent. It names the chat, because the user may be in
 * another chat when the dialog opens.
 */
function refusalTitle(refusal: unknown, chatName?: string): string {
  if (refusal instanceof UserFacingError && refusal.title)
    return chatName ? createDialogTitleFormatter(chatName)(t(refusal.title)) : t(refusal.title)
  const failure = refusal instanceof MessageRefusedError ? refusal.cause : refusal
  if (failure instanceof ChatArchivedError)
    return chatName ? t('“{title}” was archived', { title: chatName }) : t('Chat archived')
  // Say that the chat was deleted, not that sending has failed. The returned text may be a draft that the user never
  // sent.
  if (failure instanceof ChatGoneError)
    return chatName ? t('“{title}” was deleted', { title: chatName }) : t('Chat deleted')
  return chatName ? t('Couldn’t send to “{title}”', { title: chatName }) : t('Couldn’t send')
}

async function addTodo(
  command: RunCommand,
  { id, text }: OutgoingMessage,
  beforeSend: () => Promise<unknown>,
): Promise<void> {
  await beforeSend()
  await command('todos.add', { title: text }, id)
}

/**
 * Sends a message to a group chat. The computer accepts only one message with the same id, so unless agents were
 * stopped, there is no need to ask first whether an earlier attempt has arrived.
 */
async function sendToRoom(
  command: RunCommand,
  roomId: string,
  { id, text, picked = [], attachments }: OutgoingMessage,
  beforeSend: () => Promise<boolean>,
  isWanted: () => boolean,
): Promise<void> {
  const message = { roomId, text, picked: [...picked], attachments: toWire(attachments), isWanted }
  try {
    if (await beforeSend()) await command('tarnbot.room.send', message, id)
  } catch (failure) {
    if (await isDeletedRoomError(failure)) throw new ChatGoneError()
    const { ROOM_ERRORS, roomErrorCode } = await import('@/tarn/tarnbots/roomErrors')
    const reason = ROOM_ERRORS.get(roomErrorCode(failure) ?? '')
    throw reason ? new UserFacingError(reason, { cause: failure }) : failure
  }
}

export async function isDeletedRoomError(failure: unknown): Promise<boolean> {
  const { roomErrorCode } = await import('@/tarn/tarnbots/roomErrors')
  return roomErrorCode(failure) === 'room_not_found'
}

/** Uploads the files for a group chat. They are stored with the project of that chat. */
function roomUploads(
  command: RunCommand,
  roomId: string,
  outgoing: OutgoingMessageManager,
): AttachmentUploader {
  const roomUploader = composerUploads(command, roomId, outgoing)
  return {
    ...roomUploader,
    async upload(...file) {
      const projectId = await command('tarnbot.room', { roomId }).then(
        room => room.projectId,
        () => '',
      )
      return (projectId ? composerUploads(command, projectId, outgoing) : roomUploader).upload(...file)
    },
  }
}
