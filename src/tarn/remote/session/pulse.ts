// Whether the computer answers, now. An open connection says nothing about that: whatever is sent into a silent one may
// be carried out much later, and all at once.
import { type Clock, inTime, type Stop } from '../../clock'
import { deliveryAfter, tooLate } from '../../link/failures'
import { INPUT_FRESHNESS_MAX_MS } from '../control/inputEvents'

const AGAIN_MS = 2000

interface PulseOptions {
  clock: Clock
  /** Anything that the computer answers, a refusal too. */
  ask: () => Promise<unknown>
  /** It fell silent, or was heard again. */
  onChange: (isSilent: boolean) => void
}

export class Pulse {
  private isSilent = false
  private stopAsking: Stop = () => {}
  private isDisposed = false
  private readonly options: PulseOptions

  constructor(options: PulseOptions) {
    this.options = options
  }

  /** Asks now. False when no answer came in time; one that comes later ends the silence. */
  check(): Promise<boolean> {
    return this.follow(this.options.ask())
  }

  /** The same for something that is asked or done anyway; `ms` is what it may take. */
  async follow(asked: Promise<unknown>, ms = INPUT_FRESHNESS_MAX_MS): Promise<boolean> {
    const answered = asked.then(
      () => true,
      failure => deliveryAfter(failure) === 'refused',
    )
    answered.then(isAnswer => isAnswer && this.become(false))
    const isSoon = await inTime(this.options.clock, ms, answered, tooLate).catch(() => false)
    if (!isSoon) this.become(true)
    return isSoon
  }

  dispose(): void {
    this.isDisposed = true
    this.stopAsking()
  }

  private become(isSilent: boolean): void {
    if (this.isDisposed || this.isSilent === isSilent) return
    this.isSilent = isSilent
    this.stopAsking()
    // What was asked into a connection that broke since is never answered.
    if (isSilent) this.stopAsking = this.options.clock.every(AGAIN_MS, () => void this.check())
    this.options.onChange(isSilent)
  }
}
