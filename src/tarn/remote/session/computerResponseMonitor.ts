// Checks whether the computer still responds, because a connection can look open although it is dead. Input sent over
// it may be carried out much later, and all at once.
import { type Clock, type Stop, withTimeout } from '../../clock'
import { deliveryStatus, timeoutError } from '../../link/requestErrors'
import { INPUT_FRESHNESS_MAX_MS } from '../control/inputEvents'

const CHECK_INTERVAL_MS = 2000

interface ResponseMonitorOptions {
  clock: Clock
  /** Sends any request that the computer responds to. A rejection counts as a response, too. */
  ping: () => Promise<unknown>
  /** Called when the computer stops responding, and when it responds again. */
  onChange: (isUnresponsive: boolean) => void
}

export class ComputerResponseMonitor {
  private isUnresponsive = false
  private stopChecking: Stop = () => {}
  private isDisposed = false
  private readonly options: ResponseMonitorOptions

  constructor(options: ResponseMonitorOptions) {
    this.options = options
  }

  /**
   * Sends a request now. Resolves with false if there is no response in time. If a response arrives later, the computer
   * counts as responding again.
   */
  pingComputer(): Promise<boolean> {
    return this.waitForResponse(this.options.ping())
  }

  /** Like `pingComputer`, but for a request that was already sent. `timeoutMs` is the time that it may take. */
  async waitForResponse(request: Promise<unknown>, timeoutMs = INPUT_FRESHNESS_MAX_MS): Promise<boolean> {
    const hasResponded = request.then(
      () => true,
      failure => deliveryStatus(failure) === 'refused',
    )
    hasResponded.then(didRespond => didRespond && this.setComputerUnresponsive(false))
    const isInTime = await withTimeout(this.options.clock, timeoutMs, hasResponded, timeoutError).catch(
      () => false,
    )
    if (!isInTime) this.setComputerUnresponsive(true)
    return isInTime
  }

  dispose(): void {
    this.isDisposed = true
    this.stopChecking()
  }

  private setComputerUnresponsive(isUnresponsive: boolean): void {
    if (this.isDisposed || this.isUnresponsive === isUnresponsive) return
    this.isUnresponsive = isUnresponsive
    this.stopChecking()
    // Keep sending new requests, because the earlier ones may never get a response.
    if (isUnresponsive)
      this.stopChecking = this.options.clock.every(CHECK_INTERVAL_MS, () => void this.pingComputer())
    this.options.onChange(isUnresponsive)
  }
}
