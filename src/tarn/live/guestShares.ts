// Threads that are shared with guests, at most one share for each.
import { type Clock, inTime, type Stop } from '../clock'
import { follow } from '../link/ask'
import { tooLate } from '../link/failures'
import { Listeners } from '../listeners'
import type { LiveLink } from './openThread'
import type { GuestShare } from './records'
import { type GuestShareItem, guestShareItem } from './shapes'

const ANSWER_MS = 10_000

/** By thread. */
type SharesByThread = ReadonlyMap<string, GuestShare>

export class GuestShares {
  private byThread: SharesByThread = new Map()
  private readonly listeners = new Listeners()
  private stopStream: Stop | null = null
  private readonly link: LiveLink

  constructor(link: LiveLink) {
    this.link = link
  }

  of(threadId: string): GuestShare | null {
    return this.byThread.get(threadId) ?? null
  }

  set(threadId: string, share: GuestShare | null): void {
    this.show(share ? withShare(this.byThread, share, threadId) : without(this.byThread, threadId))
  }

  /** Asks anew, and shows the answer to everybody. */
  async read(threadId: string, clock: Clock): Promise<GuestShare | null> {
    let stop: Stop = () => {}
    const told = new Promise<void>(resolve => {
      stop = follow(this.link, 'guestShare.subscribe', {}, guestShareItem, items => {
        this.show(items.reduce<SharesByThread>(applyGuestShareEvent, this.byThread))
        resolve()
      })
    })
    await inTime(clock, ANSWER_MS, told, tooLate).finally(stop)
    return this.of(threadId)
  }

  onChange(listener: () => void): Stop {
    this.follow()
    return this.listeners.add(listener)
  }

  follow(): void {
    this.stopStream ??= follow(this.link, 'guestShare.subscribe', {}, guestShareItem, items =>
      this.show(items.reduce<SharesByThread>(applyGuestShareEvent, this.byThread)),
    )
  }

  stop(): void {
    this.stopStream?.()
    this.stopStream = null
  }

  private show(shares: SharesByThread): void {
    if (shares === this.byThread) return
    this.byThread = shares
    this.listeners.tell()
  }
}

/** The same map when the event tells nothing new. */
export function applyGuestShareEvent(shares: SharesByThread, event: GuestShareItem): SharesByThread {
  const { type, share, threadId, shareId } = event
  if (type === 'snapshot' && event.shares) return new Map(event.shares.map(each => [each.threadId, each]))
  if (type === 'upsert' && share) return withShare(shares, share)
  if (type !== 'remove' || threadId === undefined) return shares
  // A share with another id was made after the one that is removed.
  const isOlder = Boolean(shareId) && shares.get(threadId)?.id !== shareId
  return isOlder ? shares : without(shares, threadId)
}

const withShare = (shares: SharesByThread, share: GuestShare, threadId = share.threadId): SharesByThread =>
  new Map(shares).set(threadId, share)

function without(shares: SharesByThread, threadId: string): SharesByThread {
  return shares.has(threadId) ? new Map([...shares].filter(([id]) => id !== threadId)) : shares
}
