// The local network permission of iOS. iOS rejects an app's first request at once, and only then asks the user for
// permission. If the user declines, iOS never asks again.
import { isIP } from 'node:net'
import type { SimulatedAppHost } from '../appHost.ts'

const PROMPT_DELAY_MS = 300

export class LocalNetworkPermission {
  /** Whether the permission dialog covers the app. */
  isPromptOpen = false
  private hasRefusedRequest = false
  private readonly host: SimulatedAppHost

  constructor(host: SimulatedAppHost) {
    this.host = host
  }

  /**
   * Called before each request. Throws the system's error if the app has no permission. Sockets and file transfers
   * aren't checked, because the app only starts them after a successful request.
   */
  assertRequestAllowed(url: string): void {
    const { device, timers } = this.host
    if (device.platform !== 'ios' || device.hasLocalNetworkPermission) return
    // Requests to a host name need no permission. In tests, computers only have IP addresses, so a host name belongs to
    // a server on the internet.
    if (!isIP(new URL(url).hostname)) return
    if (device.hasLocalNetworkPermission === null && !this.hasRefusedRequest)
      timers.after(PROMPT_DELAY_MS, () => this.openPrompt())
    this.hasRefusedRequest = true
    throw new Error('The Internet connection appears to be offline.')
  }

  answerPrompt(isAllowed: boolean): void {
    this.host.device.hasLocalNetworkPermission = isAllowed
    this.isPromptOpen = false
    this.host.emitDeviceEvent('appStateDidChange', { app_state: 'active' })
  }

  private openPrompt(): void {
    this.isPromptOpen = true
    this.host.emitDeviceEvent('appStateDidChange', { app_state: 'inactive' })
  }
}
