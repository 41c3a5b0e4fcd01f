// Threads that are shared with guests. Each thread has at most one share.
import { type Clock, type Stop, withTimeout } from '../clock'
import type { LongRunningActionCallbacks } from '../link/desktopRpcLink'
import { deliveryStatus, type TarnRpcError, timeoutError } from '../link/requestErrors'
import { openStream } from '../link/validatedRequests'
import { LiveState } from './liveState'
import type { StreamingLink } from './openThread'
import type { GuestShare } from './projectAndThreadRecords'
import { type GuestShareEvent, guestShareEventShape } from './projectAndThreadShapes'
import type { SyncStatusTracker } from './syncStatusTracker'

const SNAPSHOT_TIMEOUT_MS = 10_000

/** Keyed by thread id. */
type SharesByThread = ReadonlyMap<string, GuestShare>
export type LiveGuestShareStore = LiveState<SharesByThread, GuestShareEvent>

export const createLiveGuestShareStore = (
  link: StreamingLink,
  clock: Clock,
  sync: SyncStatusTracker,
): LiveGuestShareStore =>
  new LiveState<SharesByThread, GuestShareEvent>(link, clock, sync, {
    stream: 'guestShare.subscribe',
    eventShape: guestShareEventShape,
    initialState: new Map(),
    apply: applyGuestShareEvent,
    isSnapshot,
    readAll: streamingLink => readSnapshot(streamingLink, clock),
  })

const isSnapshot = ({ type }: GuestShareEvent) => type === 'snapshot'

/**
 * The computer sends the complete list only when a stream begins, so this opens another stream. It is first sent as an
 * action, which fails at once if the computer's version of Tarn doesn't know guest shares. If the computer is busy or the
 * connection is lost, a stream follows that restarts by itself.
 */
async function readSnapshot(link: StreamingLink, clock: Clock): Promise<GuestShareEvent> {
  let stop: Stop = () => {}
  const readFirstSnapshot = (action?: LongRunningActionCallbacks) =>
    new Promise<GuestShareEvent>(resolve => {
      const onItems = (items: readonly GuestShareEvent[]) => {
        const snapshot = items.find(isSnapshot)
        if (snapshot) resolve(snapshot)
      }
      stop = openStream(link, 'guestShare.subscribe', {}, guestShareEventShape, onItems, action)
    })
  const snapshot = new Promise<GuestShareEvent>((resolve, reject) => {
    const onEnd = (failure: TarnRpcError | null) => {
      if (failure && deliveryStatus(failure) === 'refused') reject(failure)
      else resolve(readFirstSnapshot())
    }
    readFirstSnapshot({ onEnd }).then(resolve)
  })
  return withTimeout(clock, SNAPSHOT_TIMEOUT_MS, snapshot, timeoutError).finally(() => stop())
}

/** Returns the same map for events that don't apply, such as the removal of an unknown share. */
export function applyGuestShareEvent(shares: SharesByThread, event: GuestShareEvent): SharesByThread {
  const { type, share, threadId, shareId } = event
  if (type === 'snapshot' && event.shares)
    return new Map(event.shares.map(each => [each.threadId, withInviteUrl(each, shares)]))
  if (type === 'upsert' && share) return new Map(shares).set(share.threadId, withInviteUrl(share, shares))
  if (type !== 'remove' || threadId === undefined || !shares.has(threadId)) return shares
  // The removed share may be an older one of the same thread. In that case, keep the current share.
  const isOlder = Boolean(shareId) && shares.get(threadId)?.id !== shareId
  return isOlder ? shares : new Map([...shares].filter(([id]) => id !== threadId))
}

/** Keeps the known invite link if an update has none. Only the response that created the share contains the link. */
function withInviteUrl(share: GuestShare, shares: SharesByThread): GuestShare {
  const previousShare = shares.get(share.threadId)
  return share.inviteUrl || previousShare?.id !== share.id
    ? share
    : { ...share, inviteUrl: previousShare.inviteUrl }
}
