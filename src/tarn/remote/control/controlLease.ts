// Whether the person at this phone operates the remote screen, rather than the agent or another viewer. Input leaves
// only while the lease is held, and the lease lasts only as long as somebody acknowledges its heartbeats.
import type { Clock, Stop } from '../../clock'
import { Listeners } from '../../listeners'
import { isInputFresh } from './inputEvents'

export const LEASE_HEARTBEAT_MS = 3000
export const LEASE_EXPIRY_MS = 12_000

export type LeaseMode =
  | 'watching'
  | 'controlling'
  | 'another-viewer'
  /** After an emergency stop, until the person wants to watch again. The computer grants nothing meanwhile. */
  | 'stopped'

export type ReleaseReason =
  'user' | 'emergency-stop' | 'preempted-by-other' | 'expired' | 'background' | 'disconnected' | 'stale-input'

export interface LeaseSnapshot {
  readonly mode: LeaseMode
  /** Null unless controlling. */
  readonly leaseId: string | null
  readonly canSendInput: boolean
  /** The last grant or acknowledged heartbeat; null unless controlling. */
  readonly lastHeartbeatAt: number | null
  readonly lastHumanInputAt: number | null
  /** Why control ended last; null after a new grant, and when the computer gave it back to the agent. */
  readonly lastReleaseReason: ReleaseReason | null
  /** Rises with every grant. */
  readonly generation: number
}

/** What the browser stream says of who is in control. */
interface ServerControl {
  controller: 'agent' | 'you' | 'another-viewer'
  generation?: number
}

export interface ControlLeaseOptions {
  clock: Clock
  onTakeOver?: () => void
  onRelease?: (reason: ReleaseReason) => void
  onEmergencyStop?: () => void
  /** Whoever finds the computer well answers with `acknowledgeHeartbeat`. */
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
  private readonly listeners = new Listeners()
  private stopHeartbeat: Stop = () => {}
  /** The newest word of the computer. An older one was overtaken on its way. */
  private serverGeneration = 0
  private isDisposed = false
  private readonly options: ControlLeaseOptions

  constructor(options: ControlLeaseOptions) {
    this.options = options
  }

  readonly snapshot = (): LeaseSnapshot => this.state

  /** Heartbeats and inputs change the snapshot without a word: nobody draws them. */
  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  /** False only when the screen is gone. */
  takeOver(): boolean {
    if (this.isDisposed) return false
    if (this.state.canSendInput) return true
    this.grantControl(this.state.generation + 1)
    callSafely(this.options.onTakeOver)
    this.listeners.notify()
    return true
  }

  handBack(): void {
    this.releaseControl('user')
  }

  /** The app went out of sight, or something lies over it. */
  handleAppStateChange(appState: string): void {
    if (appState === 'background' || appState === 'inactive') this.releaseControl('background')
  }

  handleDisconnected(): void {
    this.releaseControl('disconnected')
  }

  releaseStaleInput(): void {
    this.releaseControl('stale-input')
  }

  /** Works in every mode. */
  emergencyStop(): void {
    if (this.isDisposed) return
    const wasControlling = this.state.canSendInput
    this.endControlAndSetMode('stopped', 'emergency-stop')
    // The stop goes first: whatever else ends with control may fail or take its time.
    callSafely(this.options.onEmergencyStop)
    if (wasControlling) this.notifyRelease('emergency-stop')
    this.listeners.notify()
  }

  resumeWatching(): void {
    if (this.state.mode !== 'stopped') return
    this.endControlAndSetMode('watching', null)
    this.listeners.notify()
  }

  acknowledgeHeartbeat(at = this.options.clock.now()): void {
    if (this.state.canSendInput) this.state = { ...this.state, lastHeartbeatAt: at }
  }

  /** Whether the input may be sent. One that is too old ends control: the person sees an old screen. */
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

  /** On a new stream the computer may count from the start again. Nothing of an old one arrives any more. */
  resetServerGeneration(): void {
    this.serverGeneration = 0
  }

  syncServerControl({ controller, generation }: ServerControl): void {
    const { mode, canSendInput } = this.state
    if (this.isDisposed || mode === 'stopped') return
    if (generation !== undefined && Number.isFinite(generation)) {
      if (generation < this.serverGeneration) return
      this.serverGeneration = generation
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

  private grantControl(generation: number): void {
    const now = this.options.clock.now()
    this.state = {
      mode: 'controlling',
      leaseId: `lease-${generation}-${now}`,
      canSendInput: true,
      lastHeartbeatAt: now,
      lastHumanInputAt: this.state.lastHumanInputAt,
      lastReleaseReason: null,
      generation,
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
    // In both directions: a phone whose time is set back by an hour must not hold control that long.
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

/** Control has ended, and everybody must hear so, whatever becomes of what it sets off. */
function callSafely(hook: (() => void) | undefined): void {
  try {
    hook?.()
  } catch {}
}
