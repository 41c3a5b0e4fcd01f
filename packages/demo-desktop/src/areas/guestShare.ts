// Chats that the user has shared with a guest through a one-time link.
import { randomUUID } from 'node:crypto'
import type { AgentRunner } from '../agent/agentRunner.ts'
import type { Clock } from '../clock.ts'
import type { DesktopStateStorage } from '../desktopStateStorage.ts'
import type { ApiEndpoints } from '../service/endpoints.ts'
import { readTextField } from '../service/fields.ts'
import { RequestError } from '../service/requestError.ts'
import type { DesktopWorkspace } from '../workspace/desktopWorkspace.ts'

const GUEST_JOIN_DELAY_MS = 6000

interface GuestMessage {
  id: string
  text: string
  status: 'pending' | 'sent' | 'dismissed'
}

/**
 * `guestName` is null and `messages` is empty until the guest joins. Stored shares are replaced by
 * changed copies, not edited in place.
 */
interface Share {
  id: string
  threadId: string
  inviteUrl: string
  guestName: string | null
  relayStatus: 'connecting' | 'online' | 'offline'
  messages: GuestMessage[]
}

/**
 * Events are both what the store records and what subscribers receive after their snapshot. The
 * reducer matches shares by `threadId` alone.
 */
type ShareEvent = { type: 'upsert'; share: Share } | { type: 'remove'; threadId: string; shareId: string }

export function guestShareEndpoints(
  storage: DesktopStateStorage,
  workspace: DesktopWorkspace,
  agents: AgentRunner,
  clock: Clock,
): ApiEndpoints {
  // Keeps at most one share per chat: an upsert first drops the chat's previous share, then
  // appends the new one. An updated share therefore moves to the end of the list. Removing a chat
  // that has no share changes nothing.
  const shares = storage.openStore<Share[], ShareEvent>(
    'guest-shares',
    () => [],
    (currentShares, event) => {
      const changedThreadId = event.type === 'upsert' ? event.share.threadId : event.threadId
      const others = currentShares.filter(share => share.threadId !== changedThreadId)
      return event.type === 'upsert' ? [...others, event.share] : others
    },
  )
  const shareOf = (threadId: string) => shares.current.find(share => share.threadId === threadId)

  return {
    requests: {
      'guestShare.create'(payload) {
        const threadId = readTextField(payload, 'threadId')
        if (!workspace.findThreadStore(threadId))
          throw new RequestError('This chat is no longer there.', { code: 'NOT_FOUND' })
        const id = randomUUID()
        const inviteUrl = `https://share.example.com/${id}`
        const share: Share = { id, threadId, inviteUrl, guestName: null, relayStatus: 'online', messages: [] }
        shares.record({ type: 'upsert', share })
        // The timer isn't cancelled when a share is closed, so the callback has to find out for
        // itself whether the share still exists.
        clock.after(GUEST_JOIN_DELAY_MS, () => {
          // Comparing ids, not just looking for a share, also covers a chat that was closed and
          // shared again within the delay. Otherwise the old timer would overwrite the new share
          // with the old one.
          if (shareOf(threadId)?.id !== id) return
          const message: GuestMessage = {
            id: randomUUID(),
            text: 'Could the lamp be green on Fridays?',
            status: 'pending',
          }
          shares.record({ type: 'upsert', share: { ...share, guestName: 'Robin', messages: [message] } })
        })
        return { share, inviteUrl }
      },
      'guestShare.close'(payload) {
        const threadId = readTextField(payload, 'threadId')
        const share = shareOf(threadId)
        if (share) shares.record({ type: 'remove', threadId, shareId: share.id })
      },
      'guestShare.resolveMessage'(payload) {
        const threadId = readTextField(payload, 'threadId')
        const share = shareOf(threadId)
        const message = share?.messages.find(each => each.id === payload.guestMessageId)
        const threadStore = workspace.findThreadStore(threadId)
        // The optional chaining lets this one test cover an unknown message id as well as a
        // message that was already handled. It also narrows the types for the code below.
        if (!share || !threadStore || message?.status !== 'pending')
          throw new RequestError('This message was already sent or dismissed.')
        // Any decision other than "send" dismisses the message.
        const status = payload.decision === 'send' ? 'sent' : 'dismissed'
        // Comparing by identity works because `message` was found in this same array.
        const messages = share.messages.map(each =>
          each === message ? ({ ...each, status } as const) : each,
        )
        // The new status is recorded before the agent gets the text. A repeated request then finds
        // the message no longer pending and is refused, so the text isn't sent twice.
        shares.record({ type: 'upsert', share: { ...share, messages } })
        if (status === 'sent')
          agents.send(threadStore, { id: randomUUID(), text: message.text, attachments: [] }, false)
      },
    },
    streams: {
      'guestShare.subscribe'(_, subscriber) {
        // The snapshot goes out before the subscription starts, so a subscriber has the full list
        // before it gets changes to it. Both happen in one synchronous run, which leaves no gap in
        // which an event could be missed.
        subscriber.send({ type: 'snapshot', shares: shares.current })
        return shares.subscribe(subscriber.send)
      },
    },
  }
}
