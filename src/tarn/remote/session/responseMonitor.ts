// Whether the computer answers, now. An open connection says nothing about that: whatever is sent into a silent one may
// be carried out much later, and all at once.
import { type Clock, type Stop, withTimeout } from '../../clock'
import { deliveryStatus, timeoutError } from '../../link/failures'
import { INPUT_FRESHNESS_MAX_MS } from '../control/inputEvents'

const CHECK_INTERVAL_MS = 2000

interface ResponseMonitorOptions {
  clock: Clock
  /** Anything that the computer answers, a refusal too. */
  ping: () => Promise<unknown>
  /** It fell silent, or was heard again. */
  onChange: (isSilent: boolean) => void
}

export class ResponseMonitor {
  private isSilent = false
  private stopChecking: Stop = () => {}
  private isDisposed = false
  private readonly options: ResponseMonitorOptions

  constructor(options: ResponseMonitorOptions) {
    this.options = options
  }

  /** Asks now. False when no answer came in time; one that comes later ends the silence. */
  pingComputer(): Promise<boolean> {
    return this.waitForResponse(this.options.ping())
  }

  /** The same for something that is asked or done anyway; `timeoutMs` is what it may take. */
  async waitForResponse(request: Promise<unknown>, timeoutMs = INPUT_FRESHNESS_MAX_MS): Promise<boolean> {
    const hasResponded = request.then(
      () => true,
      failure => deliveryStatus(failure) === 'refused',
    )
    hasResponded.then(isAnswer => isAnswer && this.setComputerUnresponsive(false))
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

  private setComputerUnresponsive(isSilent: boolean): void {
    if (this.isDisposed || this.isSilent === isSilent) return
    this.isSilent = isSilent
    this.stopChecking()
    // What was asked into a connection that broke since is never answered.
    if (isSilent)
      this.stopChecking = this.options.clock.every(CHECK_INTERVAL_MS, () => void this.pingComputer())
    this.options.onChange(isSilent)
  }
}
