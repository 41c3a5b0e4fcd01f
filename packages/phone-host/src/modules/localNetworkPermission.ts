// An iPhone's guard before the computers nearby. It refuses an app's first request at once, and only then asks its
// owner whether the app may. Whoever declined is never asked again.
import { isIP } from 'node:net'
import type { SimulatedAppHost } from '../appHost.ts'

const PROMPT_DELAY_MS = 300

export class LocalNetworkPermission {
  /** Its question lies over the app. */
  isPromptOpen = false
  private hasRefusedRequest = false
  private readonly host: SimulatedAppHost

  constructor(host: SimulatedAppHost) {
    this.host = host
  }

  /**
   * Before each request: throws what the system says when the app may not send it. Sockets and files only follow a
   * request that was answered.
   */
  assertRequestAllowed(url: string): void {
    const { device, timers } = this.host
    if (device.platform !== 'ios' || device.hasLocalNetworkPermission) return
    // Journeys give their computers no names: what has one lies in the internet.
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
