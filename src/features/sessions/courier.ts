// Carries messages and files into the conversations of the workspace's computer.

import { t } from '@/i18n'
import { OwnFailure } from '@/i18n/failures/ownFailure'
import { plainFailure } from '@/i18n/failures/plainFailure'
import { stoppedError } from '@/tarn/adapter/stops'
import { ChatArchived, ChatGone, TarnbotGone } from '@/tarn/link/failures'
import type { Command } from '@/tarn/methods/vocabulary'
import { toWire } from '@/tarn/outgoing/attachments'
import { composerUploads } from '@/tarn/outgoing/composerUploads'
import type { Courier } from '@/tarn/outgoing/courier'
import { messageIdsIn } from '@/tarn/outgoing/deliveredMessages'
import { NEW_TODO } from '@/tarn/outgoing/drafts'
import { MessageRefused } from '@/tarn/outgoing/outbox'
import type { Outgoing } from '@/tarn/outgoing/outgoing'
import type { OutgoingMessage } from '@/tarn/outgoing/outgoingMessage'
import { roomOf } from '@/tarn/outgoing/roomMessages'
import type { UploadWay } from '@/tarn/outgoing/uploads'
import { isStoppedSince } from '@/tarn/stopping/lastStop'
import { tell } from '@/ui/dialogs/dialogQueue'
import { computerNow } from '@/ui/time/computerClock'
import { ofChat } from './aboutChat'
import { showOwnCopies } from './ownCopies'
import { startTitle } from './startRow'
import { type ConversationOperations, tarnbotConversationId } from './useWorkspace'
import type { WorkspaceCore } from './workspaceCore'

type Sending = Pick<ConversationOperations, 'sendMessage' | 'startSession'>

/** Whatever left the phone later may come to an agent that was told to rest meanwhile. */
const FRESH_MS = 2000

/**
 * The connection's value is read anew inside each method, so a command always goes out over the
 * connection as it stands at that moment. The closure keeps two things between calls: the chat
 * names and the last chat list.
 */
export function courierOf(core: WorkspaceCore, { sendMessage, startSession }: Sending): Courier {
  const { connection, conversations, outgoing } = core
  // The last result of `chats`, stored with the three catalog lists it was built from.
  let listed: { of: readonly unknown[]; chats: { id: string }[] } | null = null
  /** Also of chats that are gone: words come back from them. */
  const names = new Map<string, string>()
  // Adds and overwrites but never removes. Later loops win, so an id that is in both `hubChats`
  // and `sessions` ends up with the session's title.
  const noteNames = () => {
    const { sessions, tarnbots, hubChats = [] } = connection.value().catalog
    for (const { id, name, own } of hubChats) if (own) names.set(id, name)
    for (const { id, title } of sessions) names.set(id, title)
    for (const { id, name } of tarnbots) names.set(tarnbotConversationId(id), name)
  }
  noteNames()
  return {
    isOnline: () => connection.value().connected,
    onChange(listener) {
      // Both are needed: `isOnline` and `chats` depend on the connection, `hasArrived` on the
      // turns of the conversations.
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
    send(message, isNext) {
      const { id, again, conversationId, text, attachments, appMention, start, steer, createdAt } = message
      if (conversationId === NEW_TODO) return addTodo(connection.value().command, message, isNext)
      // A chat that is only about to start may not be in the catalog yet. With its title noted
      // here, `onRefused` can still name it.
      if (start) names.set(conversationId, startTitle(message))
      // The check comes after `isNext`, not when `send` is called, so a stop that was made while
      // the message waited its turn still counts. If either rejects, `mayLeave` rejects.
      const mayLeave = () => isNext().then(() => expectWanted(core, message))
      showOwnCopies(connection.value().deviceKey, attachments, outgoing.files)
      const roomId = roomOf(conversationId)
      if (roomId !== null) return sayInRoom(connection.value().command, roomId, message, mayLeave)
      const options = {
        messageId: id,
        // Looks in the outbox at the time of the call, so it turns false as soon as the message
        // has been taken out.
        isWanted: () => outgoing.outbox.messages.find(id) !== undefined,
        ...(appMention && { appMention }),
        saidAt: computerNow(createdAt),
        ...(again && { retry: true }),
      }
      if (!start) {
        const joined = { ...options, ...(steer && { dispatchMode: 'steer' as const }) }
        return sendMessage(conversationId, text, attachments, joined, mayLeave).catch(async failure => {
          // This failure alone doesn't tell archived from deleted, so the archive is asked. If
          // that request fails too, its own failure is what the caller gets.
          if (!(failure instanceof TarnbotGone)) throw failure
          throw (await isInArchive(core, conversationId)) ? new ChatArchived() : new ChatGone()
        })
      }
      let newest = message
      // Reads the choice when called, not when `send` began, so a choice changed in the meantime
      // is used. `newest` carries over between calls, and each lookup continues from the version
      // found last.
      const chosenNow = () => {
        newest = outgoing.outbox.newest(newest)
        return newest.start?.choice ?? start.choice
      }
      const chat = { ...options, threadId: conversationId, chosenNow }
      return startSession(start.projectId ?? '', text, chat, attachments, mayLeave)
    },
    // Knows only the loaded turns. False may just mean that they are missing or out of date;
    // `hasReached` asks the computer.
    hasArrived: ({ id, conversationId }) =>
      messageIdsIn(conversations.get(conversationId).turns ?? []).has(id),
    async hasReached({ id, conversationId, start, createdAt }) {
      // Of a message in a group chat nobody can tell.
      if (roomOf(conversationId) !== null || conversationId === NEW_TODO) return false
      const said = { messageId: id, saidAt: computerNow(createdAt) }
      if (await core.command('conversation.isThere', { conversationId, ...said })) return true
      // The chat was created but its first message isn't in it. The chat is deleted before this
      // reports false, so no chat without its message stays behind.
      if (start && (await core.command('conversation.isThere', { conversationId })))
        await core.command('session.delete', { conversationId, seen: { saidAt: 0 } })
      return false
    },
    chats() {
      const { connected, catalogIsCurrent, catalog } = connection.value()
      // Null means that the list can't be known now, which differs from an empty list of chats.
      if (!connected || !catalogIsCurrent) return null
      const { sessions, tarnbots, hubChats } = catalog
      const of = [sessions, tarnbots, hubChats]
      // Compares by identity, not content. The first call has no `listed`, so the condition holds
      // and the list is built; later calls return the same array until one of the three lists is
      // replaced.
      if (!listed?.of.every((list, place) => list === of[place])) {
        noteNames()
        const theirs = tarnbots.map(({ id }) => ({ id: tarnbotConversationId(id) }))
        listed = { of, chats: [...sessions, ...theirs, ...(hubChats ?? [])] }
      }
      return listed.chats
    },
    async isThere(conversationId) {
      const roomId = roomOf(conversationId)
      try {
        if (roomId === null) return await core.command('conversation.isThere', { conversationId })
        // The answer itself doesn't matter: if the command succeeds, the room exists.
        await core.command('tarnbot.room', { roomId })
        return true
      } catch (failure) {
        if (failure instanceof TarnbotGone) return await isInArchive(core, conversationId)
        if (await isRoomGone(failure)) return false
        // Other failures, such as a lost connection, say nothing about the chat and must not pass
        // for a deletion.
        throw failure
      }
    },
    onRefused(failure, conversationId = '') {
      tell(refusedTitle(failure, names.get(conversationId)), plainFailure(failure))
    },
  }
}

/** A Tarnbot that was archived is in no list either, and may come back. */
async function isInArchive(core: WorkspaceCore, conversationId: string): Promise<boolean> {
  const { tarnbots } = await core.command('tarnbot.archived', {})
  return tarnbots.some(({ id }) => tarnbotConversationId(id) === conversationId)
}

/** Whoever has told agents to rest since wants none to begin, unless he has written on there. */
async function expectWanted(core: WorkspaceCore, message: OutgoingMessage) {
  const { id, again, conversationId, createdAt } = message
  const written = core.outgoing.outbox.messages.of(conversationId).map(each => each.createdAt)
  // Counts from the last message written in this chat. With this one from 1000 and another from
  // 2000, the question is whether there was a stop since 2000, so one at 1500 no longer holds this
  // message back.
  const failure = await whyAtRest(core, message, Math.max(createdAt, ...written))
  if (!failure) return
  // An earlier attempt may have arrived already. Then the message is let through instead of being
  // reported as unsent.
  const asked = { conversationId, messageId: id, saidAt: computerNow(createdAt) }
  // Of a message in a group chat nobody can tell.
  if (again && (roomOf(conversationId) || (await core.command('conversation.isThere', asked)))) return
  throw failure
}

async function whyAtRest(core: WorkspaceCore, { conversationId, start }: OutgoingMessage, since: number) {
  const now = core.clock.now()
  // Needs no request and comes first, so it also applies to new chats, group chats and messages
  // just written.
  if (isStoppedSince(since, now)) return stoppedError(true)
  // With `since` at 10000, a check at 11500 skips the request, while one at 12000 makes it,
  // because 2000 is not below `FRESH_MS`.
  if (start || roomOf(conversationId) || now - since < FRESH_MS) return null
  const asked = { conversationId, since: computerNow(since) }
  const { rest, isDated } = await core.command('projectHubs.restIn', asked)
  // An agent that takes up what was written before would work where nobody looks.
  if (rest === 'archived') return new ChatArchived()
  // If `isDated` is false, the result is false, which `expectWanted` treats like null: the message
  // may leave.
  return (
    isDated &&
    new OwnFailure(t('This wasn’t sent because the agent was paused. Your text is back where you typed it.'))
  )
}

/** The user may be in another chat by then. */
function refusedTitle(refusal: unknown, title?: string): string {
  if (refusal instanceof OwnFailure && refusal.title)
    return title ? ofChat(title)(t(refusal.title)) : t(refusal.title)
  // A `MessageRefused` only wraps the reason, so its cause decides the title.
  const failure = refusal instanceof MessageRefused ? refusal.cause : refusal
  if (failure instanceof ChatArchived)
    return title ? t('“{title}” was archived', { title }) : t('Chat archived')
  // Perhaps nothing was being sent: half a sentence stood there.
  if (failure instanceof ChatGone) return title ? t('“{title}” was deleted', { title }) : t('Chat deleted')
  return title ? t('Couldn’t send to “{title}”', { title }) : t('Couldn’t send')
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
    // Turned into `ChatGone`, so that `refusedTitle` can say that the chat was deleted.
    if (await isRoomGone(failure)) throw new ChatGone()
    const { ROOM_ERRORS, roomErrorCode } = await import('@/tarn/tarnbots/roomErrors')
    const reason = ROOM_ERRORS.get(roomErrorCode(failure) ?? '')
    // A failure without a known room reason is passed on unchanged.
    throw reason ? new OwnFailure(reason) : failure
  }
}

export async function isRoomGone(failure: unknown): Promise<boolean> {
  const { roomErrorCode } = await import('@/tarn/tarnbots/roomErrors')
  return roomErrorCode(failure) === 'room_not_found'
}

/** The files of a room lie with its project. */
function roomUploads(command: Command, roomId: string, outgoing: Outgoing): UploadWay {
  const way = composerUploads(command, roomId, outgoing)
  return {
    ...way,
    async upload(...file) {
      // Asked for each file. If the lookup fails, the upload isn't given up but goes under the
      // room's own id.
      const projectId = await command('tarnbot.room', { roomId }).then(
        room => room.projectId,
        () => '',
      )
      return (projectId ? composerUploads(command, projectId, outgoing) : way).upload(...file)
    },
  }
}
