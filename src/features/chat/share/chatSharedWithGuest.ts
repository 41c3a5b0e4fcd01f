// The state of a chat that the user shares with a guest, in the format that the share sheet shows.
import type { Stop } from '@/tarn/clock'
import type { TarnLive } from '@/tarn/live/liveDesktopState'
import type { GuestMessage, GuestShare as ShareRecord } from '@/tarn/live/projectAndThreadRecords'
import { asText } from '@/tarn/tools/payloadValues'

export interface GuestShare {
  id: string
  inviteUrl: string | null
  /** Null until a guest has joined. */
  guestName: string | null
  /** "online" or "offline". Any other value means that the relay is still connecting. */
  relayStatus: string
  /** Messages from the guest that the user hasn't sent or dismissed yet. */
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

/** Calls `onShare` immediately and after every change, with null while the chat isn't shared. */
export function subscribeToGuestShare(
  { live, threadIdFor }: GuestShareSource,
  conversationId: string,
  onShare: (share: GuestShare | null) => void,
): Stop {
  // Usually correct. `threadIdFor` knows the exceptions, but responds later.
  let threadId = conversationId
  let isSubscribed = true
  const notify = () => {
    const record = live.guestShares.snapshot().state.get(threadId)
    if (isSubscribed) onShare(record ? readGuestShare(record) : null)
  }
  const stop = live.guestShares.subscribe(notify)
  notify()
  threadIdFor(conversationId).then(
    resolvedThreadId => {
      if (resolvedThreadId === threadId) return
      threadId = resolvedThreadId
      notify()
    },
    () => {},
  )
  return () => {
    isSubscribed = false
    stop()
  }
}
