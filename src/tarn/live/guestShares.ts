// Threads that are shared with guests, at most one share for each.
import type { Stop } from '../clock'
import { Listeners } from '../listeners'
import { isRecord, type PayloadRecord } from '../tools/payload'
import type { LiveLink } from './openThread'
import type { GuestShare } from './records'

export class GuestShares {
  private readonly byThread = new Map<string, GuestShare>()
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
    if (share) this.byThread.set(threadId, share)
    else this.byThread.delete(threadId)
    this.listeners.tell()
  }

  onChange(listener: () => void): Stop {
    this.follow()
    return this.listeners.add(listener)
  }

  follow(): void {
    this.stopStream ??= this.link.stream('guestShare.subscribe', {}, items => {
      const changes = items.filter(item => isRecord(item) && this.apply(item))
      if (changes.length > 0) this.listeners.tell()
    })
  }

  stop(): void {
    this.stopStream?.()
    this.stopStream = null
  }

  /** Whether the item told of a change. */
  private apply({ type, shares, share, threadId, shareId }: PayloadRecord): boolean {
    if (type === 'snapshot' && Array.isArray(shares)) {
      this.byThread.clear()
      for (const one of shares) if (isShare(one)) this.byThread.set(one.threadId, one)
      return true
    }
    if (type === 'upsert' && isShare(share)) {
      this.byThread.set(share.threadId, share)
      return true
    }
    if (type !== 'remove' || typeof threadId !== 'string') return false
    const held = this.byThread.get(threadId)
    // The held one was made after the one that is removed.
    if (held && held.id !== shareId) return false
    this.byThread.delete(threadId)
    return true
  }
}

function isShare(value: unknown): value is GuestShare {
  return isRecord(value) && typeof value.threadId === 'string'
}
