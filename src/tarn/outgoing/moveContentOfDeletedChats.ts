// Chats can be deleted at the computer while something that was written in them waits on the phone. It would be out of
// reach there, whatever is on the screen.
import type { Stop } from '../clock'
import { ChatGoneError } from '../link/failures'
import { computerFingerprintOfScope, currentPairingScope } from '../pairing/pairingScope'
import type { MessageSender } from './courier'
import type { Drafts } from './drafts'
import type { MessageQueue } from './messageQueue'
import type { Outbox } from './outbox'
import { conversationsWithQuoteOrAnswers } from './quotesAndAnswers'
import { roomConversationId, roomIdOfQueue } from './roomMessages'

interface OutgoingParts {
  readonly chatsBeingDeleted: ReadonlySet<string>
  readonly outbox: Outbox
  readonly queue: MessageQueue
  readonly drafts: Drafts
}

/** Brings it back to where new chats are written, and tells the user. */
export function moveContentOfDeletedChats(
  outgoingContent: OutgoingParts,
  messageSender: MessageSender,
): Stop {
  let checkedChats: ReturnType<MessageSender['chats']> = null
  /** They are in no list, and yet there: archived ones are, and group chats. */
  const unlistedChats = new Set<string>()
  const check = async () => {
    const chats = messageSender.chats()
    // Much can go while nobody looks.
    if (chats === null) unlistedChats.clear()
    if (chats === null || chats === checkedChats) return
    checkedChats = chats
    const listed = new Set(chats.map(({ id }) => id))
    for (const chat of chatsWithContent(outgoingContent)) {
      // One that came back may still be deleted.
      if (listed.has(chat)) unlistedChats.delete(chat)
      if (listed.has(chat) || unlistedChats.has(chat) || outgoingContent.chatsBeingDeleted.has(chat)) continue
      const owner = currentPairingScope()
      // Not knowing is no reason to take words out of their chat.
      const isThere = await messageSender.hasConversation(chat).catch(() => null)
      if (isThere) unlistedChats.add(chat)
      if (isThere !== false || currentPairingScope() !== owner) continue
      if (await outgoingContent.outbox.moveDeletedChatToDraft(chat))
        messageSender.onRefused(new ChatGoneError(), chat)
    }
  }
  check()
  return messageSender.onChange(check)
}

function chatsWithContent({ outbox, queue, drafts }: OutgoingParts): Set<string> {
  const fingerprint = computerFingerprintOfScope(currentPairingScope())
  const chatsWithDrafts =
    fingerprint === null ? [] : drafts.chatsAndFieldsWithDrafts(fingerprint).flatMap(chat => chat ?? [])
  const messages = [...outbox.messages.ofCurrentPairing(), ...queue.messages.ofCurrentPairing()]
  const places = [
    ...messages.map(({ conversationId }) => conversationId),
    ...conversationsWithQuoteOrAnswers(drafts, fingerprint),
  ]
  const conversationIds = places.map(place => {
    const roomId = roomIdOfQueue(place)
    return roomId === null ? place : roomConversationId(roomId)
  })
  const chats = new Set([...chatsWithDrafts, ...conversationIds])
  for (const { start, conversationId } of outbox.messages.ofCurrentPairing())
    if (start) chats.delete(conversationId)
  // Other names than the computer's own stand for something that is no chat yet.
  return new Set([...chats].filter(chat => !chat.includes(':') || /^(room|tarnbot):/.test(chat)))
}
