// Threads that are shared with guests, at most one share for each.
import { type Clock, inTime, type Stop } from '../clock'
import { follow } from '../link/ask'
import { tooLate } from '../link/failures'
import { LiveState } from './liveState'
import type { LiveLink } from './openThread'
import type { GuestShare } from './records'
import { type GuestShareItem, guestShareItem } from './shapes'
import type { Told } from './told'

const ANSWER_MS = 10_000

/** By thread. */
type SharesByThread = ReadonlyMap<string, GuestShare>
export type LiveGuestShares = LiveState<SharesByThread, GuestShareItem>

export const liveGuestShares = (link: LiveLink, clock: Clock, told: Told): LiveGuestShares =>
  new LiveState<SharesByThread, GuestShareItem>(link, clock, told, {
    stream: 'guestShare.subscribe',
    event: guestShareItem,
    start: new Map(),
    apply: applyGuestShareEvent,
    isWhole,
    ask: way => toldFirst(way, clock),
  })

const isWhole = ({ type }: GuestShareItem) => type === 'snapshot'

/** The computer tells all of them only to whoever begins to follow. */
async function toldFirst(link: LiveLink, clock: Clock): Promise<GuestShareItem> {
  let stop: Stop = () => {}
  const told = new Promise<GuestShareItem>(resolve => {
    stop = follow(link, 'guestShare.subscribe', {}, guestShareItem, items => {
      const whole = items.find(isWhole)
      if (whole) resolve(whole)
    })
  })
  return inTime(clock, ANSWER_MS, told, tooLate).finally(stop)
}

/** The same map when the event tells nothing new. */
export function applyGuestShareEvent(shares: SharesByThread, event: GuestShareItem): SharesByThread {
  const { type, share, threadId, shareId } = event
  if (type === 'snapshot' && event.shares) return new Map(event.shares.map(each => [each.threadId, each]))
  if (type === 'upsert' && share) return new Map(shares).set(share.threadId, withLink(share, shares))
  if (type !== 'remove' || threadId === undefined || !shares.has(threadId)) return shares
  // A share with another id was made after the one that is removed.
  const isOlder = Boolean(shareId) && shares.get(threadId)?.id !== shareId
  return isOlder ? shares : new Map([...shares].filter(([id]) => id !== threadId))
}

/** The link is there for as long as the share, also where only the answer that made it tells it. */
function withLink(share: GuestShare, shares: SharesByThread): GuestShare {
  const known = shares.get(share.threadId)
  return share.inviteUrl || known?.id !== share.id ? share : { ...share, inviteUrl: known.inviteUrl }
}
