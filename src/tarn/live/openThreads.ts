// The threads that are held in full. Each stays for a minute after the last one who looked at it left.
import type { Clock, Stop } from '../clock'
import { type LiveLink, OpenThread } from './openThread'
import type { Thread } from './records'
import type { Told } from './told'

const IDLE_MS = 60_000

export class OpenThreads {
  private readonly open = new Map<string, OpenThread>()
  private readonly stopIdle = new Map<OpenThread, Stop>()
  private readonly link: LiveLink
  private readonly clock: Clock
  private readonly told: Told
  private readonly onNews: (thread: Thread) => void

  constructor(link: LiveLink, clock: Clock, told: Told, onNews: (thread: Thread) => void) {
    this.link = link
    this.clock = clock
    this.told = told
    this.onNews = onNews
  }

  /** Null unless the thread is held already. */
  cached(threadId: string): Thread | null {
    return this.open.get(threadId)?.thread ?? null
  }

  thread(threadId: string): Promise<Thread | null> {
    return this.ensure(threadId).read()
  }

  async threadNow(threadId: string): Promise<Thread | null> {
    const entry = this.ensure(threadId)
    const leave = this.stay(threadId, entry, () => {})
    try {
      return await entry.readNow()
    } finally {
      leave()
    }
  }

  watch(threadId: string, listener: () => void): Stop {
    const wasHeld = this.cached(threadId) !== null
    const entry = this.ensure(threadId)
    // What is held may be a minute old in the parts that events don't tell.
    if (wasHeld) entry.refetchWhenCheap()
    entry.revive()
    return this.stay(threadId, entry, listener)
  }

  private stay(threadId: string, entry: OpenThread, listener: () => void): Stop {
    const stop = entry.watch(listener)
    this.keep(entry)
    return () => {
      stop()
      if (!entry.watched && this.open.get(threadId) === entry) this.closeWhenIdle(threadId, entry)
    }
  }

  takeOut(messageId: string, before: Thread): void {
    this.open.get(before.id)?.takeOut(messageId, before)
  }

  /** What the lists tell now, where that is another thing than `before`. */
  takeListed(now: ReadonlyMap<string, Thread>, before: ReadonlyMap<string, Thread> | null): void {
    for (const [id, entry] of this.open) {
      const [listed, was] = [now.get(id), before?.get(id)]
      if (!listed || listed === was) continue
      entry.revive(before !== null && !was)
      entry.takeListed(listed)
    }
  }

  closeAll(): void {
    for (const entry of this.open.values()) {
      this.keep(entry)
      entry.close()
    }
    this.open.clear()
  }

  private ensure(threadId: string): OpenThread {
    const known = this.open.get(threadId)
    if (known) return known
    const entry = new OpenThread(threadId, this.link, this.clock, this.told, this.onNews)
    this.open.set(threadId, entry)
    this.closeWhenIdle(threadId, entry)
    return entry
  }

  private closeWhenIdle(threadId: string, entry: OpenThread): void {
    this.keep(entry)
    const close = () => {
      this.stopIdle.delete(entry)
      this.open.delete(threadId)
      entry.close()
    }
    this.stopIdle.set(entry, this.clock.after(IDLE_MS, close))
  }

  private keep(entry: OpenThread): void {
    this.stopIdle.get(entry)?.()
    this.stopIdle.delete(entry)
  }
}
