// Sends the stops that the user has pressed, until the computer has confirmed them. They don't belong to a screen, so
// they are also sent after the user has left the page of the stopped work.

import { t } from '@/i18n'
import { UserFacingError } from '@/i18n/failures/userFacingError'
import { type Stop, withTimeout } from '../clock'
import { deliveryStatus, timeoutError } from '../link/requestErrors'
import type { EmptyResponse } from '../link/validatedRequests'
import { ListenerSet } from '../listeners'
import type { Thread } from '../live/projectAndThreadRecords'
import { PROJECTS_AND_THREADS_TOPIC } from '../live/syncStatusTracker'
import { wasEmergencyStoppedSince } from '../stopping/lastEmergencyStopAt'
import { structuralEqual } from '../structuralEqual'
import { parseIsoTime } from '../tools/payloadValues'
import type { ComputerClient } from './computerClient'

/** After this time, the user is told that the stop may not have worked. Some agents take seconds to stop. */
export const SLOW_STOP_WARNING_DELAY_MS = 6000
/** Delay before a stop is sent again, if the computer has refused it or hasn't responded. */
const RETRY_MS = 5000
/** A new message waits at most this long until earlier stops have been sent. */
const MAX_WAIT_FOR_STOPS_MS = 5000
/** How long a new connection may take to report what is running. */
const SYNC_TIMEOUT_MS = 3000

export interface StopRequestStatus {
  readonly pressedAt: number
  /** "unconfirmed" means that the user has to be warned. The computer may still confirm the stop later. */
  readonly state: 'stopping' | 'unconfirmed'
  /** What may still be running after an emergency stop. Null until that is known, and for all other stops. */
  readonly left: WorkRunningAfterStop | null
}

export interface WorkRunningAfterStop {
  /** True if agents may still use the computer's screen, mouse and keyboard. */
  readonly control: boolean
  /** How many chats may still be working. */
  readonly chats: number
}

/** Sends the stop once. Resolves when the computer has confirmed it, even if there was nothing left to stop. */
type SendStop = (attempt: StopRequestAttempt) => Promise<unknown>

export interface StopRequestAttempt {
  /** Resolves when the computer has reported over the current connection what is running. Doesn't wait forever. */
  whenListsSynced(): Promise<unknown>
  /** True if the stop was pressed so long ago that newer work may be running by now. */
  readonly isLate: boolean
  /** False as soon as a later attempt has begun. */
  isLatest(): boolean
  reportRemaining(remainingWork: WorkRunningAfterStop): void
}

interface PendingStopRequest {
  send: SendStop
  status: StopRequestStatus
  attempts: number
  sentAt: number
  /** The last attempt, while it is running. */
  lastAttempt: Promise<void> | null
  cancelWarning: Stop
  cancelRetry: Stop
  readonly confirmed: Promise<EmptyResponse>
  confirm(): void
}

const NOOP = () => {}

export class PendingStopRequests {
  private readonly pending = new Map<string, PendingStopRequest>()
  private statuses: ReadonlyMap<string, StopRequestStatus> = new Map()
  private readonly listeners = new ListenerSet()
  private readonly computer: ComputerClient
  private readonly subscriptions: Stop[]
  /** When the user last started an agent from this phone, on any screen. */
  lastStartAt = 0

  constructor(computer: ComputerClient) {
    this.computer = computer
    const { link } = computer
    this.subscriptions = [
      link.onState(state => {
        if (state === 'open') this.sendAllStops()
      }),
      // Stops that were sent over the old connection may never arrive, so send them again.
      link.onNewConnection(() => this.sendAllStops()),
    ]
  }

  /** Called when the computer's adapter is disposed. The promises of unconfirmed stops then never resolve. */
  dispose(): void {
    for (const end of this.subscriptions) end()
    for (const { cancelWarning, cancelRetry } of this.pending.values()) {
      cancelWarning()
      cancelRetry()
    }
    this.pending.clear()
  }

  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)
  /** The pending stops by the keys that `requestStop` received. Returns the same object until something changes. */
  readonly snapshot = (): ReadonlyMap<string, StopRequestStatus> => this.statuses

  /**
   * Resolves when the computer has confirmed the stop, however long that takes. If the user presses the button again,
   * the stop is sent again immediately.
   */
  requestStop(stopKey: string, pressedAt: number, send: SendStop): Promise<EmptyResponse> {
    const stop = this.pending.get(stopKey) ?? this.addStopRequest(stopKey)
    stop.send = send
    stop.cancelWarning()
    stop.cancelWarning = this.computer.phone.clock.after(SLOW_STOP_WARNING_DELAY_MS, () =>
      this.updateStopStatus(stop, { state: 'unconfirmed' }),
    )
    this.updateStopStatus(stop, { state: 'stopping', pressedAt, left: null })
    this.sendStop(stopKey, stop)
    return stop.confirmed
  }

  /** Resolves when the computer has responded to all stops, or after a time limit. */
  async whenStopsSent(): Promise<void> {
    if (this.pending.size === 0) return
    const { clock } = this.computer.phone
    const now = clock.now()
    for (const [key, stop] of this.pending) if (!stop.lastAttempt) this.sendStop(key, stop)
    const stops = [...this.pending.values()]
    const lastSentAt = Math.max(...stops.map(({ sentAt }) => sentAt))
    const allSent = Promise.all(stops.map(({ lastAttempt }) => lastAttempt))
    await withTimeout(clock, lastSentAt + MAX_WAIT_FOR_STOPS_MS - now, allSent, timeoutError).catch(() => {})
  }

  private addStopRequest(stopKey: string): PendingStopRequest {
    let confirm = NOOP
    const confirmed = new Promise<EmptyResponse>(resolve => {
      confirm = () => resolve({})
    })
    const stop: PendingStopRequest = {
      send: async () => {},
      status: { state: 'stopping', left: null, pressedAt: 0 },
      attempts: 0,
      sentAt: 0,
      lastAttempt: null,
      cancelWarning: NOOP,
      cancelRetry: NOOP,
      confirmed,
      confirm,
    }
    this.pending.set(stopKey, stop)
    return stop
  }

  private sendAllStops(): void {
    for (const [key, stop] of this.pending) this.sendStop(key, stop)
  }

  private sendStop(stopKey: string, stop: PendingStopRequest): void {
    if (this.computer.link.currentState !== 'open') return
    stop.cancelRetry()
    const attempt = ++stop.attempts
    stop.sentAt = this.computer.phone.clock.now()
    const lastAttempt = this.attemptStop(stopKey, stop, attempt).finally(() => {
      if (stop.lastAttempt === lastAttempt) stop.lastAttempt = null
    })
    stop.lastAttempt = lastAttempt
  }

  private async attemptStop(stopKey: string, stop: PendingStopRequest, attempt: number): Promise<void> {
    const isPending = () => this.pending.get(stopKey) === stop
    const isLatest = () => attempt === stop.attempts && isPending()
    const { live, phone } = this.computer
    const whenListsSynced = () =>
      withTimeout(
        phone.clock,
        SYNC_TIMEOUT_MS,
        live.sync.whenSynced(PROJECTS_AND_THREADS_TOPIC),
        timeoutError,
      ).catch(() => {})
    const isLate = phone.clock.now() - stop.status.pressedAt > CLOCK_TOLERANCE_MS
    const reportRemaining = (remainingWork: WorkRunningAfterStop) =>
      isLatest() && this.updateStopStatus(stop, { left: remainingWork })
    try {
      await stop.send({ whenListsSynced, isLate, isLatest, reportRemaining })
      // This may be the response to an earlier attempt. That is fine, because the work has ended.
      if (isPending()) this.markStopConfirmed(stopKey, stop)
    } catch (failure) {
      if (!isLatest()) return
      if (deliveryStatus(failure) === 'refused') this.updateStopStatus(stop, { state: 'unconfirmed' })
      stop.cancelRetry = this.computer.phone.clock.after(RETRY_MS, () => this.sendStop(stopKey, stop))
    }
  }

  private markStopConfirmed(stopKey: string, stop: PendingStopRequest): void {
    stop.cancelWarning()
    stop.cancelRetry()
    this.pending.delete(stopKey)
    this.notifyStopsChanged()
    stop.confirm()
  }

  private updateStopStatus(stop: PendingStopRequest, change: Partial<StopRequestStatus>): void {
    const next = { ...stop.status, ...change }
    if (structuralEqual(next, stop.status)) return
    stop.status = next
    this.notifyStopsChanged()
  }

  private notifyStopsChanged(): void {
    this.statuses = new Map([...this.pending].map(([key, { status }]) => [key, status]))
    this.listeners.notify()
  }
}

const stopsByComputer = new WeakMap<ComputerClient, PendingStopRequests>()

export function pendingStopRequestsOf(computer: ComputerClient): PendingStopRequests {
  const existing = stopsByComputer.get(computer)
  if (existing) return existing
  const stops = new PendingStopRequests(computer)
  stopsByComputer.set(computer, stops)
  return stops
}

export interface StopCheck {
  /** When the user requested the action. Default now. */
  requestedAt?: number
  /** True if the action sends a message, and its text goes back to the draft if this check fails. Default false. */
  isDraftRestored?: boolean
}

/**
 * Call this before anything that starts an agent. It waits until earlier stops have been sent, because they would also
 * stop the new work. It throws if the user has pressed "Emergency stop" since requesting the work.
 *
 * Pass the returned function as `isWanted` to the request that starts the agent. The request may still have to wait, and
 * the function throws the same error if the user has pressed "Emergency stop" by then.
 */
export async function waitForStops(
  computer: ComputerClient,
  { requestedAt = computer.phone.clock.now(), isDraftRestored = false }: StopCheck = {},
): Promise<() => true> {
  const stops = stopsByComputer.get(computer)
  await stops?.whenStopsSent()
  const { clock } = computer.phone
  const throwIfStopped = () => {
    if (wasEmergencyStoppedSince(requestedAt, clock.now())) throw blockedByEmergencyStopError(isDraftRestored)
    return true as const
  }
  throwIfStopped()
  if (stops) stops.lastStartAt = clock.now()
  return throwIfStopped
}

/** For an action that an emergency stop prevented. */
export const blockedByEmergencyStopError = (isDraftRestored: boolean): UserFacingError =>
  new UserFacingError(
    isDraftRestored
      ? t('This wasn’t sent because you tapped “Emergency stop”. Your text is back where you typed it.')
      : t('Nothing was started because you tapped “Emergency stop”.'),
  )

export function disposePendingStopRequests(computer: ComputerClient): void {
  stopsByComputer.get(computer)?.dispose()
  stopsByComputer.delete(computer)
}

/** Maximum error of the phone's estimate of the computer's clock. */
export const CLOCK_TOLERANCE_MS = 60_000

type Phone = Pick<ComputerClient['phone'], 'computerTime'>

/** Whether the work was requested after the stop was pressed. The stop must not end such work. */
export const isWorkRequestedAfterStop = (
  stopPressedAt: number,
  requestedAt: string | null | undefined,
  { computerTime = time => time }: Phone,
): boolean => parseIsoTime(requestedAt) > computerTime(stopPressedAt) + CLOCK_TOLERANCE_MS

export function hasWorkBegunAfterStop(stopPressedAt: number, thread: Thread, phone: Phone): boolean {
  const { latestTurn, latestUserMessageAt } = thread
  const turn = latestTurn?.completedAt ? null : latestTurn
  // A message that has no turn yet counts as work, too.
  return isWorkRequestedAfterStop(
    stopPressedAt,
    turn?.requestedAt ?? turn?.startedAt ?? latestUserMessageAt,
    phone,
  )
}

export const EMERGENCY_STOP_KEY = 'everything'
/**
 * The key of a stop for a chat (by its conversation id), for a group chat of Tarnbots, or for a run of a scheduled
 * task.
 */
export const stopRequestKey = (kind: 'chat' | 'room' | 'run', id: string) => `${kind}:${id}`
