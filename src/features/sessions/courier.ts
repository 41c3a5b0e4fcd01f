// Carries messages and files into the conversations of the workspace's computer.

import { t } from '@/i18n'
import { OwnFailure } from '@/i18n/failures/ownFailure'
import { plainFailure } from '@/i18n/failures/plainFailure'
import { ChatGone, TarnbotGone } from '@/tarn/link/failures'
import type { Command } from '@/tarn/methods/vocabulary'
import { toWire } from '@/tarn/outgoing/attachments'
import { composerUploads } from '@/tarn/outgoing/composerUploads'
import type { Courier } from '@/tarn/outgoing/courier'
import { messageIdsIn } from '@/tarn/outgoing/deliveredMessages'
import { NEW_TODO } from '@/tarn/outgoing/drafts'
import type { Outgoing } from '@/tarn/outgoing/outgoing'
import type { OutgoingMessage } from '@/tarn/outgoing/outgoingMessage'
import { roomOf } from '@/tarn/outgoing/roomMessages'
import type { UploadWay } from '@/tarn/outgoing/uploads'
import { tell } from '@/ui/dialogs/dialogQueue'
import { showOwnCopies } from './ownCopies'
import { type ConversationOperations, tarnbotConversationId } from './useWorkspace'
import type { WorkspaceCore } from './workspaceCore'

type Sending = Pick<ConversationOperations, 'sendMessage' | 'startSession'>

export function courierOf(core: WorkspaceCore, { sendMessage, startSession }: Sending): Courier {
  const { connection, conversations, outgoing } = core
  let listed: { of: readonly unknown[]; chats: { id: string }[] } | null = null
  return {
    isOnline: () => connection.value().connected,
    onChange(listener) {
      const stops = [connection.subscribe(listener), conversations.subscribe(listener)]
      return () => {
        for (const stop of stops) stop()
      }
    },
    uploadWay(conversationId) {
      const { command } = connection.value()
      const roomId = roomOf(conversationId)
      return roomId === null
        ? composerUploads(command, conversationId, outgoing)
        : roomUploads(command, roomId, outgoing)
    },
    cancelUpload: ({ id }) => core.command('attachment.cancel', { attachmentId: id }),
    send(message, retry, mayLeave) {
      const { id, conversationId, text, attachments, appMention, start, steer } = message
      if (conversationId === NEW_TODO) return addTodo(connection.value().command, message, mayLeave)
      showOwnCopies(connection.value().deviceKey, attachments, outgoing.files)
      const roomId = roomOf(conversationId)
      if (roomId !== null) return sayInRoom(connection.value().command, roomId, message, mayLeave)
      const options = { messageId: id, ...(appMention && { appMention }), ...(retry && { retry }) }
      if (!start) {
        const joined = { ...options, ...(steer && { dispatchMode: 'steer' as const }) }
        return sendMessage(conversationId, text, attachments, joined, mayLeave).catch(failure => {
          throw failure instanceof TarnbotGone ? new ChatGone() : failure
        })
      }
      const chat = { ...start.choice, ...options, threadId: conversationId }
      return startSession(start.projectId ?? '', text, chat, attachments, mayLeave)
    },
    hasArrived: ({ id, conversationId }) =>
      messageIdsIn(conversations.get(conversationId).turns ?? []).has(id),
    chats() {
      const { connected, catalogIsCurrent, catalog } = connection.value()
      if (!connected || !catalogIsCurrent) return null
      const { sessions, tarnbots } = catalog
      const isSame = listed?.of[0] === sessions && listed.of[1] === tarnbots
      if (!listed || !isSame) {
        const theirs = tarnbots.map(({ id }) => ({ id: tarnbotConversationId(id) }))
        listed = { of: [sessions, tarnbots], chats: [...sessions, ...theirs] }
      }
      return listed.chats
    },
    async isThere(conversationId) {
      const roomId = roomOf(conversationId)
      try {
        if (roomId === null) return await core.command('conversation.isThere', { conversationId })
        await core.command('tarnbot.room', { roomId })
        return true
      } catch (failure) {
        if (failure instanceof TarnbotGone || (await isRoomGone(failure))) return false
        throw failure
      }
    },
    onRefused: failure =>
      // Perhaps nothing was being sent: half a sentence stood there.
      tell(failure instanceof ChatGone ? t('Chat deleted') : t('Couldn’t send'), plainFailure(failure)),
  }
}

async function addTodo(
  command: Command,
  { id, text }: OutgoingMessage,
  mayLeave: () => Promise<void>,
): Promise<void> {
  await mayLeave()
  await command('todos.add', { title: text }, id)
}

/** The computer does a message with the same id only once: it needs no asking whether an earlier attempt arrived. */
async function sayInRoom(
  command: Command,
  roomId: string,
  { id, text, picked = [], attachments }: OutgoingMessage,
  mayLeave: () => Promise<void>,
): Promise<void> {
  await mayLeave()
  const message = { roomId, text, picked: [...picked], attachments: toWire(attachments) }
  try {
    await command('tarnbot.room.send', message, id)
  } catch (failure) {
    if (await isRoomGone(failure)) throw new ChatGone()
    const { ROOM_ERRORS, roomErrorCode } = await import('@/tarn/tarnbots/roomErrors')
    const reason = ROOM_ERRORS.get(roomErrorCode(failure) ?? '')
    throw reason ? new OwnFailure(reason) : failure
  }
}

async function isRoomGone(failure: unknown): Promise<boolean> {
  const { roomErrorCode } = await import('@/tarn/tarnbots/roomErrors')
  return roomErrorCode(failure) === 'room_not_found'
}

/** The files of a room lie with its project. */
function roomUploads(command: Command, roomId: string, outgoing: Outgoing): UploadWay {
  const way = composerUploads(command, roomId, outgoing)
  return {
    ...way,
    async upload(...file) {
      const projectId = await command('tarnbot.room', { roomId }).then(
        room => room.projectId,
        () => '',
      )
      return (projectId ? composerUploads(command, projectId, outgoing) : way).upload(...file)
    },
  }
}
