// Tracks who controls the remote screen: this phone, the agent, or another viewer. The phone can only send input while
// it holds a lease, which expires if its heartbeats aren't acknowledged.
import type { Clock, Stop } from '../../clock'
import { ListenerSet } from '../../listeners'
import { isInputFresh } from './inputEvents'

export const LEASE_HEARTBEAT_MS = 3000
export const LEASE_EXPIRY_MS = 12_000

export type LeaseMode =
  | 'watching'
  | 'controlling'
  | 'another-viewer'
  /** After an emergency stop, until the user resumes watching. The computer can't grant control during that time. */
  | 'stopped'

export type ReleaseReason =
  'user' | 'emergency-stop' | 'preempted-by-other' | 'expired' | 'background' | 'disconnected' | 'stale-input'

export interface LeaseSnapshot {
  readonly mode: LeaseMode
  /** Null unless controlling. */
  readonly leaseId: string | null
  readonly canSendInput: boolean
  /** Time of the grant or of the last acknowledged heartbeat. Null unless controlling. */
  readonly lastHeartbeatAt: number | null
  readonly lastHumanInputAt: number | null
  /**
   * Why this phone last lost control. Null while it has control, and if the computer gave control back to the agent.
   */
  readonly lastReleaseReason: ReleaseReason | null
  /** Increases each time that control is granted. */
  readonly generation: number
}

/** The browser stream's message about who is in control. */
interface ReceivedControllerUpdate {
  controller: 'agent' | 'you' | 'another-viewer'
  generation?: number
}

export interface ControlLeaseOptions {
  clock: Clock
  onTakeOver?: () => void
  onRelease?: (reason: ReleaseReason) => void
  onEmergencyStop?: () => void
  /** The callback must check whether the computer responds, and call `acknowledgeHeartbeat` only if it does. */
  onHeartbeat?: (leaseId: string, at: number) => void
}

const NO_CONTROL = { leaseId: null, canSendInput: false, lastHeartbeatAt: null } as const

export const INITIAL_CONTROL_LEASE: LeaseSnapshot = {
  ...NO_CONTROL,
  mode: 'watching',
  lastHumanInputAt: null,
  lastReleaseReason: null,
  generation: 0,
}

export class RemoteControlLease {
  private state = INITIAL_CONTROL_LEASE
  private readonly listeners = new ListenerSet()
  private stopHeartbeat: Stop = () => {}
  /** The highest generation received from the computer. Messages with a lower one are outdated. */
  private latestServerGeneration = 0
  /** The mode after the user has resumed watching. Only used after an emergency stop. */
  private modeAfterStop: 'watching' | 'another-viewer' = 'watching'
  private isDisposed = false
  private readonly options: ControlLeaseOptions

  constructor(options: ControlLeaseOptions) {
    this.options = options
  }

  readonly snapshot = (): LeaseSnapshot => this.state

  /**
   * Adds a listener for changes of the snapshot. It isn't called for heartbeats and inputs, because no view shows them.
   */
  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  /** Gives control to this phone. Returns false only if the screen was closed. */
  takeOver(): boolean {
    if (this.isDisposed) return false
    if (this.state.canSendInput) return true
    this.grantControl(this.state.generation + 1)
    callSafely(this.options.onTakeOver)
    this.listeners.notify()
    return true
  }

  /** Ends control without a message to the user. */
  handBack(): void {
    this.releaseControl('user')
  }

  /** Releases control if the app is in the background or covered by something. */
  handleAppStateChange(appState: string): void {
    if (appState === 'background' || appState === 'inactive') this.releaseControl('background')
  }

  handleDisconnected(): void {
    this.releaseControl('disconnected')
  }

  /** Ends control, because the user's input would be carried out too late. */
  releaseStaleInput(): void {
    this.releaseControl('stale-input')
  }

  /** Requests an emergency stop, and ends this phone's control. Works in every mode. */
  emergencyStop(): void {
    if (this.isDisposed) return
    const { mode, canSendInput: wasControlling } = this.state
    if (mode !== 'stopped') this.modeAfterStop = mode === 'another-viewer' ? mode : 'watching'
    this.endControlAndSetMode('stopped', 'emergency-stop')
    // Send the stop first, because the other callbacks may fail or take some time.
    callSafely(this.options.onEmergencyStop)
    if (wasControlling) this.notifyRelease('emergency-stop')
    this.listeners.notify()
  }

  resumeWatching(): void {
    if (this.state.mode !== 'stopped') return
    this.endControlAndSetMode(this.modeAfterStop, null)
    this.listeners.notify()
  }

  acknowledgeHeartbeat(acknowledgedAt = this.options.clock.now()): void {
    if (this.state.canSendInput) this.state = { ...this.state, lastHeartbeatAt: acknowledgedAt }
  }

  /**
   * Returns whether the input may be sent. An input that is too old ends control, because the user sees an outdated
   * screen.
   */
  acceptInput(inputAt = this.options.clock.now()): boolean {
    const now = this.options.clock.now()
    if (!this.state.canSendInput || this.checkExpiry(now)) return false
    if (!isInputFresh(inputAt, now)) {
      this.releaseControl('stale-input')
      return false
    }
    this.state = { ...this.state, lastHumanInputAt: now }
    return true
  }

  /** Called for each new stream, because the computer may start counting generations again. */
  handleStreamOpened(): void {
    this.latestServerGeneration = 0
  }

  syncServerControl({ controller, generation }: ReceivedControllerUpdate): void {
    const { mode, canSendInput } = this.state
    if (this.isDisposed) return
    if (mode === 'stopped') {
      this.modeAfterStop = controller === 'another-viewer' ? controller : 'watching'
      return
    }
    if (generation !== undefined && Number.isFinite(generation)) {
      if (generation < this.latestServerGeneration) return
      this.latestServerGeneration = generation
    }
    if (controller === 'you') {
      if (canSendInput) {
        this.acknowledgeHeartbeat()
        return
      }
      this.grantControl(Math.max(this.state.generation + 1, generation || 1))
    } else if (controller === 'another-viewer') {
      this.endControlAndSetMode(
        'another-viewer',
        canSendInput ? 'preempted-by-other' : this.state.lastReleaseReason,
      )
      if (canSendInput) this.notifyRelease('preempted-by-other')
    } else {
      if (mode === 'watching') return
      this.endControlAndSetMode('watching', this.state.lastReleaseReason)
    }
    this.listeners.notify()
  }

  dispose(): void {
    this.isDisposed = true
    this.endControlAndSetMode('watching', null)
  }

  private grantControl(leaseGeneration: number): void {
    const now = this.options.clock.now()
    this.state = {
      mode: 'controlling',
      leaseId: `lease-${leaseGeneration}-${now}`,
      canSendInput: true,
      lastHeartbeatAt: now,
      lastHumanInputAt: this.state.lastHumanInputAt,
      lastReleaseReason: null,
      generation: leaseGeneration,
    }
    this.stopHeartbeat()
    this.stopHeartbeat = this.options.clock.every(LEASE_HEARTBEAT_MS, () => this.sendHeartbeat())
  }

  private sendHeartbeat(): void {
    const now = this.options.clock.now()
    if (!this.checkExpiry(now) && this.state.leaseId) this.options.onHeartbeat?.(this.state.leaseId, now)
  }

  private checkExpiry(now: number): boolean {
    const { lastHeartbeatAt } = this.state
    // Use the absolute difference. Otherwise, control would last an hour longer if the phone's clock is set back by an
    // hour.
    if (lastHeartbeatAt === null || Math.abs(now - lastHeartbeatAt) < LEASE_EXPIRY_MS) return false
    this.releaseControl('expired')
    return true
  }

  private releaseControl(reason: ReleaseReason): void {
    if (!this.state.canSendInput) return
    this.endControlAndSetMode('watching', reason)
    this.notifyRelease(reason)
    this.listeners.notify()
  }

  private notifyRelease(reason: ReleaseReason): void {
    callSafely(() => this.options.onRelease?.(reason))
  }

  private endControlAndSetMode(mode: LeaseMode, reason: ReleaseReason | null): void {
    this.stopHeartbeat()
    this.state = { ...this.state, ...NO_CONTROL, mode, lastReleaseReason: reason }
  }
}

/** Ignores errors, because a failing callback must not prevent the other notifications. */
function callSafely(hook: (() => void) | undefined): void {
  try {
    hook?.()
  } catch {}
}
