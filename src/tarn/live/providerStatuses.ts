// The agents on the computer and how they are: the desktop tells whenever one of them changes.
import type { Stop } from '../clock'
import { openStream } from '../link/checkedLink'
import { Listeners } from '../listeners'
import type { StreamingLink } from './openThread'
import type { ProviderStatus } from './records'
import { providerStatusesResponseShape } from './shapes'
import { StaleResponseGuard } from './staleResponseGuard'

export class ProviderStatuses {
  /** Null until the first ones came. */
  list: ProviderStatus[] | null = null
  private readonly responseGuard = new StaleResponseGuard()
  private readonly listeners = new Listeners()
  private stopStream: Stop | null = null
  private readonly link: StreamingLink

  constructor(link: StreamingLink) {
    this.link = link
  }

  set(list: ProviderStatus[]): void {
    this.list = list
    this.listeners.notify()
  }

  /** Call it before asking for a list: it gives the newest once the answer is there, which may have been told since. */
  createStaleResponseReplacer(): (response: ProviderStatus[]) => ProviderStatus[] {
    const isNewest = this.responseGuard.createNewestResponseCheck()
    return response => (isNewest() ? response : (this.list ?? response))
  }

  onChange(listener: () => void): Stop {
    this.startStream()
    return this.listeners.add(listener)
  }

  startStream(): void {
    this.stopStream ??= openStream(
      this.link,
      'server.subscribeProviderStatuses',
      {},
      providerStatusesResponseShape,
      items => {
        this.responseGuard.ignorePendingResponses()
        for (const { providers } of items) this.set(providers)
      },
    )
  }

  stop(): void {
    this.stopStream?.()
    this.stopStream = null
  }
}
