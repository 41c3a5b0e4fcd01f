// The agents on the computer and how they are: the desktop tells whenever one of them changes.
import type { Stop } from '../clock'
import { follow } from '../link/ask'
import { Listeners } from '../listeners'
import type { LiveLink } from './openThread'
import type { ProviderStatus } from './records'
import { providerStatuses } from './shapes'

export class ProviderStatuses {
  /** Null until the first ones came. */
  list: ProviderStatus[] | null = null
  /** Counts what was asked for or told, and says which of it is in the list. */
  private count = 0
  private shown = 0
  private readonly listeners = new Listeners()
  private stopStream: Stop | null = null
  private readonly link: LiveLink

  constructor(link: LiveLink) {
    this.link = link
  }

  set(list: ProviderStatus[]): void {
    this.list = list
    this.listeners.tell()
  }

  /** Call it before asking for a list: it gives the newest once the answer is there, which may have been told since. */
  newest(): (answer: ProviderStatus[]) => ProviderStatus[] {
    const asked = ++this.count
    return answer => {
      if (asked < this.shown) return this.list ?? answer
      this.shown = asked
      return answer
    }
  }

  onChange(listener: () => void): Stop {
    this.follow()
    return this.listeners.add(listener)
  }

  follow(): void {
    this.stopStream ??= follow(this.link, 'server.subscribeProviderStatuses', {}, providerStatuses, items => {
      for (const { providers } of items) this.set(this.newest()(providers))
    })
  }

  stop(): void {
    this.stopStream?.()
    this.stopStream = null
  }
}
