// Chats can be deleted at the computer while something that was written in them waits on the phone. It would be out of
// reach there, whatever is on the screen.
import type { Stop } from '../clock'
import { ChatGone } from '../link/failures'
import { currentPairingScope, fingerprintOf } from '../pairing/pairingScope'
import { placesWithWords } from './besideDrafts'
import type { Courier } from './courier'
import type { Drafts } from './drafts'
import type { MessageQueue } from './messageQueue'
import type { Outbox } from './outbox'
import { queuedRoomOf, roomConversationId } from './roomMessages'

interface Written {
  readonly deleting: ReadonlySet<string>
  readonly outbox: Outbox
  readonly queue: MessageQueue
  readonly drafts: Drafts
}

/** Brings it back to where new chats are written, and tells the user. */
export function leaveGoneChats(written: Written, courier: Courier): Stop {
  let seen: ReturnType<Courier['chats']> = null
  /** They are in no list, and yet there: archived ones are, and group chats. */
  const unlisted = new Set<string>()
  const look = async () => {
    const chats = courier.chats()
    // Much can go while nobody looks.
    if (chats === null) unlisted.clear()
    if (chats === null || chats === seen) return
    seen = chats
    const listed = new Set(chats.map(({ id }) => id))
    for (const chat of chatsWithWords(written)) {
      // One that came back may still be deleted.
      if (listed.has(chat)) unlisted.delete(chat)
      if (listed.has(chat) || unlisted.has(chat) || written.deleting.has(chat)) continue
      const owner = currentPairingScope()
      // Not knowing is no reason to take words out of their chat.
      const isThere = await courier.isThere(chat).catch(() => null)
      if (isThere) unlisted.add(chat)
      if (isThere !== false || currentPairingScope() !== owner) continue
      if (await written.outbox.leaveChat(chat)) courier.onRefused(new ChatGone(), chat)
    }
  }
  look()
  return courier.onChange(look)
}

function chatsWithWords({ outbox, queue, drafts }: Written): Set<string> {
  const fingerprint = fingerprintOf(currentPairingScope())
  const drafted = fingerprint === null ? [] : drafts.chatsOf(fingerprint).flatMap(chat => chat ?? [])
  const messages = [...outbox.messages.own(), ...queue.messages.own()]
  const places = [
    ...messages.map(({ conversationId }) => conversationId),
    ...placesWithWords(drafts, fingerprint),
  ]
  const spoken = places.map(place => {
    const roomId = queuedRoomOf(place)
    return roomId === null ? place : roomConversationId(roomId)
  })
  const chats = new Set([...drafted, ...spoken])
  for (const { start, conversationId } of outbox.messages.own()) if (start) chats.delete(conversationId)
  // Other names than the computer's own stand for something that is no chat yet.
  return new Set([...chats].filter(chat => !chat.includes(':') || /^(room|tarnbot):/.test(chat)))
}
