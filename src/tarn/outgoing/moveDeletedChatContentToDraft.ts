// A chat can be deleted at the computer while the phone still has drafts or messages for it. This module moves them to
// the draft for new chats, because the user could no longer reach them.
import type { Clock, Stop } from '../clock'
import { ChatGoneError } from '../link/requestErrors'
import { computerFingerprintOfScope, currentPairingScope } from '../pairing/pairingStorageScope'
import type { ChatMessageQueue } from './chatMessageQueue'
import type { ChatAndFieldDraftStore } from './drafts'
import type { OutgoingMessageSender } from './messageSender'
import type { Outbox } from './outbox'
import { chatIdsWithQuoteOrAnswers } from './quotesAndAnswers'
import { roomConversationId, roomIdFromQueueId } from './roomMessages'

/**
 * A chat that exists but is in no list isn't checked again for this long, unless the phone reconnects. No list changes
 * when such a chat is deleted.
 */
const UNLISTED_RECHECK_MS = 300_000

interface OutgoingParts {
  readonly clock: Clock
  readonly chatsBeingDeleted: ReadonlySet<string>
  readonly outbox: Outbox
  readonly queue: ChatMessageQueue
  readonly drafts: ChatAndFieldDraftStore
}

/**
 * Looks for deleted chats now and whenever the computer's list of chats changes, until the returned function is called.
 * Moves their content to the draft for new chats, and tells the user.
 */
export function moveDeletedChatContentToDraft(
  outgoingParts: OutgoingParts,
  messageSender: OutgoingMessageSender,
): Stop {
  let checkedChats: ReturnType<OutgoingMessageSender['chats']> = null
  /**
   * Chats that exist although they are in no list, such as archived chats and group chats, and when each was last
   * checked.
   */
  const unlistedChats = new Map<string, number>()
  const check = async () => {
    const chats = messageSender.chats()
    // Any chat may be deleted while the phone is offline, so check all of them again.
    if (chats === null) unlistedChats.clear()
    const haveChanged = chats !== checkedChats
    checkedChats = chats
    if (chats === null || !haveChanged) return
    const listedIds = new Set(chats.map(({ id }) => id))
    for (const chatId of chatIdsWithContent(outgoingParts)) {
      // The chat is listed again. Check it once more if it disappears from the list later.
      if (listedIds.has(chatId)) unlistedChats.delete(chatId)
      const checkedAt = unlistedChats.get(chatId) ?? Number.NEGATIVE_INFINITY
      const now = outgoingParts.clock.now()
      if (listedIds.has(chatId) || now - checkedAt < UNLISTED_RECHECK_MS) continue
      const owner = currentPairingScope()
      // Add the chat before the request, so that the request isn't repeated if the lists change in the meantime.
      unlistedChats.set(chatId, now)
      // If the computer can't say whether the chat exists, leave its content where it is.
      const exists = await messageSender.hasConversation(chatId).catch(() => null)
      if (!exists) unlistedChats.delete(chatId)
      if (exists !== false || currentPairingScope() !== owner) continue
      // The user may have started to delete the chat while the phone waited for the response.
      if (outgoingParts.chatsBeingDeleted.has(chatId)) continue
      if (await outgoingParts.outbox.moveUnsentContentToNewChatDraft(chatId))
        messageSender.onRefused(new ChatGoneError(), chatId)
    }
  }
  check()
  return messageSender.onChange(check)
}

function chatIdsWithContent({ outbox, queue, drafts }: OutgoingParts): Set<string> {
  const fingerprint = computerFingerprintOfScope(currentPairingScope())
  const chatsWithDrafts =
    fingerprint === null ? [] : drafts.chatAndFieldIdsWithDrafts(fingerprint).flatMap(chat => chat ?? [])
  const messages = [...outbox.messages.ofCurrentPairing(), ...queue.messages.ofCurrentPairing()]
  const ids = [
    ...messages.map(({ conversationId }) => conversationId),
    ...chatIdsWithQuoteOrAnswers(drafts, fingerprint),
  ]
  const conversationIds = ids.map(id => {
    const roomId = roomIdFromQueueId(id)
    return roomId === null ? id : roomConversationId(roomId)
  })
  const chats = new Set([...chatsWithDrafts, ...conversationIds])
  for (const { start, conversationId } of outbox.messages.ofCurrentPairing())
    if (start) chats.delete(conversationId)
  // Leave out other ids with a colon, such as the id of new to-dos, because they don't belong to chats.
  return new Set([...chats].filter(chat => !chat.includes(':') || /^(room|tarnbot):/.test(chat)))
}
