// The agents on the computer and their status. The desktop sends the list again whenever one of them changes.
import type { Stop } from '../clock'
import { openStream } from '../link/validatedRequests'
import { ListenerSet } from '../listeners'
import type { StreamingLink } from './openThread'
import type { ProviderStatus } from './projectAndThreadRecords'
import { providerStatusesResponseShape } from './projectAndThreadShapes'
import { StaleResponseGuard } from './staleResponseGuard'

export class ProviderStatuses {
  /** Null until the first list arrives. */
  list: ProviderStatus[] | null = null
  private readonly responseGuard = new StaleResponseGuard()
  private readonly listeners = new ListenerSet()
  private stopStream: Stop | null = null
  private readonly link: StreamingLink

  constructor(link: StreamingLink) {
    this.link = link
  }

  replaceAll(statuses: ProviderStatus[]): void {
    this.list = statuses
    this.listeners.notify()
  }

  /**
   * Changes an agent's default account in the current list after the user has switched the agent on or off. The agent's
   * other accounts may stay on while it is off, so only the computer's reports change them.
   */
  setEnabled(provider: string, enabled: boolean): void {
    this.responseGuard.ignorePendingResponses()
    // Don't notify the listeners. They would request the models and receive the old statuses with them.
    this.list =
      this.list?.map(status => (status.instanceId === provider ? withEnabled(status, enabled) : status)) ??
      null
  }

  /**
   * Call this before requesting a list, and pass the response to the returned function. It returns the newest list,
   * which the stream may have delivered meanwhile.
   */
  createNewestStatusesSelector(): (response: ProviderStatus[]) => ProviderStatus[] {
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
        for (const { providers } of items) this.replaceAll(providers)
      },
    )
  }

  closeStream(): void {
    this.stopStream?.()
    this.stopStream = null
  }
}

function withEnabled(status: ProviderStatus, enabled: boolean): ProviderStatus {
  const wasOff = status.readiness?.state === 'error' && status.readiness.reason === 'disabled'
  return { ...status, enabled, ...(enabled && wasOff && { readiness: { state: 'checking' } }) }
}
