// The agents on the computer and how they are: the desktop tells whenever one of them changes.
import type { Stop } from '../clock'
import { Listeners } from '../listeners'
import { isRecord } from '../tools/payload'
import type { LiveLink } from './openThread'
import type { ProviderStatus } from './records'

export class ProviderStatuses {
  /** Null until the first ones came. */
  list: ProviderStatus[] | null = null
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

  onChange(listener: () => void): Stop {
    this.follow()
    return this.listeners.add(listener)
  }

  follow(): void {
    this.stopStream ??= this.link.stream('server.subscribeProviderStatuses', {}, values => {
      for (const value of values) {
        const list = readProviderStatuses(value)
        if (list) this.set(list)
      }
    })
  }

  stop(): void {
    this.stopStream?.()
    this.stopStream = null
  }
}

/** Null when the reply names no providers at all: that must not pass for "there are none". */
export function readProviderStatuses(reply: unknown): ProviderStatus[] | null {
  return isRecord(reply) && Array.isArray(reply.providers) ? reply.providers.filter(isProviderStatus) : null
}

function isProviderStatus(value: unknown): value is ProviderStatus {
  return isRecord(value) && typeof value.provider === 'string' && typeof value.instanceId === 'string'
}
