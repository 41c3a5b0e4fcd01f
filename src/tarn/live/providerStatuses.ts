// The agents on the computer and how they are: the desktop tells whenever one of them changes.
import type { Stop } from '../clock'
import { follow } from '../link/ask'
import { Listeners } from '../listeners'
import { NewestAnswer } from './newestAnswer'
import type { LiveLink } from './openThread'
import type { ProviderStatus } from './records'
import { providerStatuses } from './shapes'

export class ProviderStatuses {
  /** Null until the first ones came. */
  list: ProviderStatus[] | null = null
  private readonly answers = new NewestAnswer()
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
    const isNewest = this.answers.ask()
    return answer => (isNewest() ? answer : (this.list ?? answer))
  }

  onChange(listener: () => void): Stop {
    this.follow()
    return this.listeners.add(listener)
  }

  follow(): void {
    this.stopStream ??= follow(this.link, 'server.subscribeProviderStatuses', {}, providerStatuses, items => {
      this.answers.told()
      for (const { providers } of items) this.set(providers)
    })
  }

  stop(): void {
    this.stopStream?.()
    this.stopStream = null
  }
}
