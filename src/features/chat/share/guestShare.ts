// A chat's guest share as its sheet shows it, read from the computer's record.
import type { Stop } from '@/tarn/clock'
import type { GuestMessage, GuestShare as ShareRecord } from '@/tarn/live/records'
import type { TarnLive } from '@/tarn/live/tarnLive'
import { asText } from '@/tarn/tools/payloadValues'

export interface GuestShare {
  id: string
  inviteUrl: string | null
  /** Null until a guest has joined. */
  guestName: string | null
  /** "online", "offline", or any other word while it is being connected. */
  relayStatus: string
  /** What the guest wants to say and the user has not decided on. */
  waiting: GuestMessage[]
}

function readGuestShare(record: ShareRecord): GuestShare {
  return {
    id: record.id,
    inviteUrl: asText(record.inviteUrl) ?? null,
    guestName: asText(record.guestName) ?? null,
    relayStatus: asText(record.relayStatus) ?? 'connecting',
    waiting: (record.messages ?? []).filter(({ status }) => status === 'pending'),
  }
}

interface GuestShareSource {
  live: Pick<TarnLive, 'guestShares'>
  threadIdFor(conversationId: string): Promise<string>
}

/** Tells the chat's share at once and after every change, null while there is none. */
export function subscribeToGuestShare(
  { live, threadIdFor }: GuestShareSource,
  conversationId: string,
  onShare: (share: GuestShare | null) => void,
): Stop {
  let threadId = conversationId
  let isSubscribed = true
  const notify = () => {
    const record = live.guestShares.snapshot().state.get(threadId)
    if (isSubscribed) onShare(record ? readGuestShare(record) : null)
  }
  const stop = live.guestShares.subscribe(notify)
  notify()
  threadIdFor(conversationId).then(
    found => {
      if (found === threadId) return
      threadId = found
      notify()
    },
    () => {},
  )
  return () => {
    isSubscribed = false
    stop()
  }
}
