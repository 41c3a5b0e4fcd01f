// An iPhone's guard before the computers nearby. It refuses an app's first request at once, and only then asks its
// owner whether the app may. Whoever declined is never asked again.
import { isIP } from 'node:net'
import type { Host } from '../host.ts'

const ASKS_AFTER_MS = 300

export class Nearby {
  /** Its question lies over the app. */
  isAsking = false
  private hasRefused = false
  private readonly host: Host

  constructor(host: Host) {
    this.host = host
  }

  /**
   * Before each request: throws what the system says when the app may not send it. Sockets and files only follow a
   * request that was answered.
   */
  pass(address: string): void {
    const { device, timers } = this.host
    if (device.platform !== 'ios' || device.mayReachNearby) return
    // Journeys give their computers no names: what has one lies in the internet.
    if (!isIP(new URL(address).hostname)) return
    if (device.mayReachNearby === null && !this.hasRefused) timers.after(ASKS_AFTER_MS, () => this.ask())
    this.hasRefused = true
    throw new Error('The Internet connection appears to be offline.')
  }

  answer(mayReach: boolean): void {
    this.host.device.mayReachNearby = mayReach
    this.isAsking = false
    this.host.emit('appStateDidChange', { app_state: 'active' })
  }

  private ask(): void {
    this.isAsking = true
    this.host.emit('appStateDidChange', { app_state: 'inactive' })
  }
}
