// Every stop that was pressed on this phone, from the tap until the computer has confirmed it. A stop belongs to no
// screen: it goes out as soon as there is a way, also when nobody looks at what it ends any more, and whatever shows
// that work reads here how its stop fares.

import { t } from '@/i18n'
import { UserFacingError } from '@/i18n/failures/userFacingError'
import { type Stop, withTimeout } from '../clock'
import type { EmptyResponse } from '../link/checkedLink'
import { deliveryStatus, timeoutError } from '../link/failures'
import { Listeners } from '../listeners'
import type { Thread } from '../live/records'
import { PROJECTS_AND_THREADS_TOPIC } from '../live/syncTracker'
import { hasEmergencyStopSince } from '../stopping/lastEmergencyStopAt'
import { structuralEqual } from '../structuralEqual'
import { parseIsoTime } from '../tools/payloadValues'
import type { Computer } from './computer'

/** Whoever pressed "Stop" must hear soon that it may not have worked. An agent may take some seconds to rest. */
export const STOP_WARNING_DELAY_MS = 6000
/** After a refusal, and when no answer came though there is a link. */
const RETRY_MS = 5000
/** So long a stop goes before whatever is said after it. */
const MAX_WAIT_FOR_STOPS_MS = 5000
/** So long a new link may take to tell what runs now. */
const SYNC_TIMEOUT_MS = 3000

export interface StopRequestStatus {
  readonly pressedAt: number
  /** "unconfirmed" from the moment when the user has to hear of it. It may still be confirmed, and only that ends it. */
  readonly state: 'stopping' | 'unconfirmed'
  /** What may still go on. Null when it is the one thing that was stopped. */
  readonly left: WorkLeftAfterStop | null
}

export interface WorkLeftAfterStop {
  /** Agents may still use the computer's screen, mouse and keyboard. */
  readonly control: boolean
  /** How many chats may still be at work. */
  readonly chats: number
}

/** Sends the stop once. Resolves when the computer has confirmed it; what rests already is confirmed too. */
type SendStop = (attempt: StopAttempt) => Promise<unknown>

export interface StopAttempt {
  /** Resolves once the computer has told what runs over the way that serves now, or when that takes too long. */
  whenListsSynced(): Promise<unknown>
  /** Newer work may run by now in place of what was to end. */
  readonly isLate: boolean
  /** No later try has begun. */
  isLatest(): boolean
  reportRemaining(left: WorkLeftAfterStop): void
}

interface PendingStopRequest {
  send: SendStop
  shown: StopRequestStatus
  attempts: number
  sentAt: number
  /** The last try. */
  lastAttempt: Promise<void> | null
  cancelWarning: Stop
  cancelRetry: Stop
  readonly confirmed: Promise<EmptyResponse>
  confirm(): void
}

const NOOP = () => {}

export class PendingStopRequests {
  private readonly pending = new Map<string, PendingStopRequest>()
  private shown: ReadonlyMap<string, StopRequestStatus> = new Map()
  private readonly listeners = new Listeners()
  private readonly computer: Computer
  private readonly subscriptions: Stop[]
  /** When the user last set an agent to work, wherever that was. */
  lastStartAt = 0

  constructor(computer: Computer) {
    this.computer = computer
    const { link } = computer
    this.subscriptions = [
      link.onState(state => {
        if (state === 'open') this.sendAllStops()
      }),
      // What was sent over the old connection may never get there.
      link.onNewConnection(() => this.sendAllStops()),
    ]
  }

  /** The phone leaves this computer. Whoever waits for a confirmation gets none. */
  dispose(): void {
    for (const end of this.subscriptions) end()
    for (const { cancelWarning, cancelRetry } of this.pending.values()) {
      cancelWarning()
      cancelRetry()
    }
    this.pending.clear()
  }

  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)
  /** By the key that each was pressed with. The same object until something in it changed. */
  readonly snapshot = (): ReadonlyMap<string, StopRequestStatus> => this.shown

  /** Resolves once the computer has confirmed it, however long that takes. Pressed again, it is sent again at once. */
  requestStop(key: string, pressedAt: number, send: SendStop): Promise<EmptyResponse> {
    const stop = this.pending.get(key) ?? this.addStopRequest(key)
    stop.send = send
    stop.cancelWarning()
    stop.cancelWarning = this.computer.phone.clock.after(STOP_WARNING_DELAY_MS, () =>
      this.updateStopStatus(stop, { state: 'unconfirmed' }),
    )
    this.updateStopStatus(stop, { state: 'stopping', pressedAt, left: null })
    this.sendStop(key, stop)
    return stop.confirmed
  }

  /** Resolves once each has been sent and answered, or that takes too long. */
  async whenStopsSent(): Promise<void> {
    if (this.pending.size === 0) return
    const { clock } = this.computer.phone
    const now = clock.now()
    for (const [key, stop] of this.pending) if (!stop.lastAttempt) this.sendStop(key, stop)
    const stops = [...this.pending.values()]
    const lastSentAt = Math.max(...stops.map(({ sentAt }) => sentAt))
    const sent = Promise.all(stops.map(({ lastAttempt }) => lastAttempt))
    await withTimeout(clock, lastSentAt + MAX_WAIT_FOR_STOPS_MS - now, sent, timeoutError).catch(() => {})
  }

  private addStopRequest(key: string): PendingStopRequest {
    let confirm = NOOP
    const confirmed = new Promise<EmptyResponse>(resolve => {
      confirm = () => resolve({})
    })
    const stop: PendingStopRequest = {
      send: async () => {},
      shown: { state: 'stopping', left: null, pressedAt: 0 },
      attempts: 0,
      sentAt: 0,
      lastAttempt: null,
      cancelWarning: NOOP,
      cancelRetry: NOOP,
      confirmed,
      confirm,
    }
    this.pending.set(key, stop)
    return stop
  }

  private sendAllStops(): void {
    for (const [key, stop] of this.pending) this.sendStop(key, stop)
  }

  private sendStop(key: string, stop: PendingStopRequest): void {
    if (this.computer.link.currentState !== 'open') return
    stop.cancelRetry()
    const attempt = ++stop.attempts
    stop.sentAt = this.computer.phone.clock.now()
    const lastAttempt = this.attemptStop(key, stop, attempt).finally(() => {
      if (stop.lastAttempt === lastAttempt) stop.lastAttempt = null
    })
    stop.lastAttempt = lastAttempt
  }

  private async attemptStop(key: string, stop: PendingStopRequest, attempt: number): Promise<void> {
    const isPending = () => this.pending.get(key) === stop
    const isLatest = () => attempt === stop.attempts && isPending()
    const { live, phone } = this.computer
    const whenListsSynced = () =>
      withTimeout(
        phone.clock,
        SYNC_TIMEOUT_MS,
        live.sync.whenSynced(PROJECTS_AND_THREADS_TOPIC),
        timeoutError,
      ).catch(() => {})
    const isLate = phone.clock.now() - stop.shown.pressedAt > CLOCK_TOLERANCE_MS
    const reportRemaining = (left: WorkLeftAfterStop) => isLatest() && this.updateStopStatus(stop, { left })
    try {
      await stop.send({ whenListsSynced, isLate, isLatest, reportRemaining })
      // Also from an earlier try: what it ended has ended.
      if (isPending()) this.confirmStop(key, stop)
    } catch (failure) {
      if (!isLatest()) return
      if (deliveryStatus(failure) === 'refused') this.updateStopStatus(stop, { state: 'unconfirmed' })
      stop.cancelRetry = this.computer.phone.clock.after(RETRY_MS, () => this.sendStop(key, stop))
    }
  }

  private confirmStop(key: string, stop: PendingStopRequest): void {
    stop.cancelWarning()
    stop.cancelRetry()
    this.pending.delete(key)
    this.notifyStopsChanged()
    stop.confirm()
  }

  private updateStopStatus(stop: PendingStopRequest, change: Partial<StopRequestStatus>): void {
    const next = { ...stop.shown, ...change }
    if (structuralEqual(next, stop.shown)) return
    stop.shown = next
    this.notifyStopsChanged()
  }

  private notifyStopsChanged(): void {
    this.shown = new Map([...this.pending].map(([key, { shown }]) => [key, shown]))
    this.listeners.notify()
  }
}

const stopsByComputer = new WeakMap<Computer, PendingStopRequests>()

export function pendingStopRequestsOf(computer: Computer): PendingStopRequests {
  const known = stopsByComputer.get(computer)
  if (known) return known
  const stops = new PendingStopRequests(computer)
  stopsByComputer.set(computer, stops)
  return stops
}

interface StopCheck {
  /** When the user asked for the action. Default now. */
  wantedAt?: number
  /** The action sends a message whose text goes back to its draft if this check fails. Default false. */
  isDraftRestored?: boolean
}

/**
 * For whatever sets an agent to work after a stop was pressed: it must not get there first, and be stopped with the rest.
 * Fails for what was on its way when everything was stopped: making a copy of a project may take minutes.
 */
export async function waitForStops(
  computer: Computer,
  { wantedAt: requestedAt = computer.phone.clock.now(), isDraftRestored = false }: StopCheck = {},
): Promise<void> {
  const stops = stopsByComputer.get(computer)
  await stops?.whenStopsSent()
  const now = computer.phone.clock.now()
  if (hasEmergencyStopSince(requestedAt, now)) throw emergencyStopError(isDraftRestored)
  if (stops) stops.lastStartAt = now
}

/** For an action that an emergency stop prevented. */
export const emergencyStopError = (isDraftRestored: boolean): UserFacingError =>
  new UserFacingError(
    isDraftRestored
      ? t('This wasn’t sent because you tapped “Emergency stop”. Your text is back where you typed it.')
      : t('Nothing was started because you tapped “Emergency stop”.'),
  )

export function disposePendingStopRequests(computer: Computer): void {
  stopsByComputer.get(computer)?.dispose()
  stopsByComputer.delete(computer)
}

/** How well it is known what the computer's clock showed. */
export const CLOCK_TOLERANCE_MS = 60_000

type Phone = Pick<Computer['phone'], 'computerTime'>

/** Somebody wanted this after the stop was pressed, and means it. */
export const isRequestedAfterStop = (
  stopPressedAt: number,
  requestedAt: string | null | undefined,
  { computerTime = time => time }: Phone,
): boolean => parseIsoTime(requestedAt) > computerTime(stopPressedAt) + CLOCK_TOLERANCE_MS

export function hasWorkBegunAfterStop(stopPressedAt: number, thread: Thread, phone: Phone): boolean {
  const { latestTurn, latestUserMessageAt } = thread
  const turn = latestTurn?.completedAt ? null : latestTurn
  // A message counts as work before its turn begins.
  return isRequestedAfterStop(
    stopPressedAt,
    turn?.requestedAt ?? turn?.startedAt ?? latestUserMessageAt,
    phone,
  )
}

export const EMERGENCY_STOP_KEY = 'everything'
/** A chat by its id as screens have it, a group chat of Tarnbots, or one run of a scheduled task. */
export const stopRequestKey = (kind: 'chat' | 'room' | 'run', id: string) => `${kind}:${id}`
