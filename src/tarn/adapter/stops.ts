// Every stop that was pressed on this phone, from the tap until the computer has confirmed it. A stop belongs to no
// screen: it goes out as soon as there is a way, also when nobody looks at what it ends any more, and whatever shows
// that work reads here how its stop fares.

import { t } from '@/i18n'
import { OwnFailure } from '@/i18n/failures/ownFailure'
import { inTime, type Stop } from '../clock'
import type { Done } from '../link/ask'
import { deliveryAfter, tooLate } from '../link/failures'
import { Listeners } from '../listeners'
import type { Thread } from '../live/records'
import { LISTS } from '../live/told'
import { isStoppedSince } from '../stopping/lastStop'
import { structuralEqual } from '../structuralEqual'
import { timeOf } from '../tools/payload'
import type { Computer } from './computer'

/** Whoever pressed "Stop" must hear soon that it may not have worked. An agent may take some seconds to rest. */
export const STOP_TOLD_MS = 6000
/** After a refusal, and when no answer came though there is a link. */
const AGAIN_MS = 5000
/** So long a stop goes before whatever is said after it. */
const FIRST_MS = 5000
/** So long a new link may take to tell what runs now. */
const NEWS_MS = 3000

export interface PressedStop {
  readonly pressedAt: number
  /** "unconfirmed" from the moment when the user has to hear of it. It may still be confirmed, and only that ends it. */
  readonly state: 'stopping' | 'unconfirmed'
  /** What may still go on. Null when it is the one thing that was stopped. */
  readonly left: StillGoing | null
}

export interface StillGoing {
  /** Agents may still use the computer's screen, mouse and keyboard. */
  readonly control: boolean
  /** How many chats may still be at work. */
  readonly chats: number
}

/** Sends the stop once. Resolves when the computer has confirmed it; what rests already is confirmed too. */
type SendStop = (attempt: Attempt) => Promise<unknown>

export interface Attempt {
  /** Resolves once the computer has told what runs over the way that serves now, or when that takes too long. */
  untilTold(): Promise<unknown>
  /** Newer work may run by now in place of what was to end. */
  readonly isLate: boolean
  /** No later try has begun. */
  isLast(): boolean
  tellLeft(left: StillGoing): void
}

interface Held {
  send: SendStop
  shown: PressedStop
  tries: number
  sentAt: number
  /** The last try. */
  underWay: Promise<void> | null
  stopTelling: Stop
  stopAgain: Stop
  readonly confirmed: Promise<Done>
  confirm(): void
}

const NOT_YET = () => {}

export class Stops {
  private readonly held = new Map<string, Held>()
  private shown: ReadonlyMap<string, PressedStop> = new Map()
  private readonly listeners = new Listeners()
  private readonly computer: Computer
  private readonly endings: Stop[]
  /** When the user last set an agent to work, wherever that was. */
  begunAt = 0

  constructor(computer: Computer) {
    this.computer = computer
    const { link } = computer
    this.endings = [
      link.onState(state => {
        if (state === 'open') this.sendAll()
      }),
      // What was sent over the old connection may never get there.
      link.onNewWay(() => this.sendAll()),
    ]
  }

  /** The phone leaves this computer. Whoever waits for a confirmation gets none. */
  dispose(): void {
    for (const end of this.endings) end()
    for (const { stopTelling, stopAgain } of this.held.values()) {
      stopTelling()
      stopAgain()
    }
    this.held.clear()
  }

  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)
  /** By the key that each was pressed with. The same object until something in it changed. */
  readonly snapshot = (): ReadonlyMap<string, PressedStop> => this.shown

  /** Resolves once the computer has confirmed it, however long that takes. Pressed again, it is sent again at once. */
  press(key: string, pressedAt: number, send: SendStop): Promise<Done> {
    const held = this.held.get(key) ?? this.hold(key)
    held.send = send
    held.stopTelling()
    held.stopTelling = this.computer.phone.clock.after(STOP_TOLD_MS, () =>
      this.show(held, { state: 'unconfirmed' }),
    )
    this.show(held, { state: 'stopping', pressedAt, left: null })
    this.send(key, held)
    return held.confirmed
  }

  /** Resolves once each has been sent and answered, or that takes too long. */
  async goFirst(): Promise<void> {
    if (this.held.size === 0) return
    const { clock } = this.computer.phone
    const now = clock.now()
    for (const [key, held] of this.held) if (!held.underWay) this.send(key, held)
    const stops = [...this.held.values()]
    const last = Math.max(...stops.map(({ sentAt }) => sentAt))
    const sent = Promise.all(stops.map(({ underWay }) => underWay))
    await inTime(clock, last + FIRST_MS - now, sent, tooLate).catch(() => {})
  }

  private hold(key: string): Held {
    let confirm = NOT_YET
    const confirmed = new Promise<Done>(resolve => {
      confirm = () => resolve({})
    })
    const held: Held = {
      send: async () => {},
      shown: { state: 'stopping', left: null, pressedAt: 0 },
      tries: 0,
      sentAt: 0,
      underWay: null,
      stopTelling: NOT_YET,
      stopAgain: NOT_YET,
      confirmed,
      confirm,
    }
    this.held.set(key, held)
    return held
  }

  private sendAll(): void {
    for (const [key, held] of this.held) this.send(key, held)
  }

  private send(key: string, held: Held): void {
    if (this.computer.link.currentState !== 'open') return
    held.stopAgain()
    const attempt = ++held.tries
    held.sentAt = this.computer.phone.clock.now()
    const underWay = this.attempt(key, held, attempt).finally(() => {
      if (held.underWay === underWay) held.underWay = null
    })
    held.underWay = underWay
  }

  private async attempt(key: string, held: Held, attempt: number): Promise<void> {
    const isHeld = () => this.held.get(key) === held
    const isLast = () => attempt === held.tries && isHeld()
    const { live, phone } = this.computer
    const untilTold = () => inTime(phone.clock, NEWS_MS, live.told.until(LISTS), tooLate).catch(() => {})
    const isLate = phone.clock.now() - held.shown.pressedAt > CLOCKS_MS
    const tellLeft = (left: StillGoing) => isLast() && this.show(held, { left })
    try {
      await held.send({ untilTold, isLate, isLast, tellLeft })
      // Also from an earlier try: what it ended has ended.
      if (isHeld()) this.confirm(key, held)
    } catch (failure) {
      if (!isLast()) return
      if (deliveryAfter(failure) === 'refused') this.show(held, { state: 'unconfirmed' })
      held.stopAgain = this.computer.phone.clock.after(AGAIN_MS, () => this.send(key, held))
    }
  }

  private confirm(key: string, held: Held): void {
    held.stopTelling()
    held.stopAgain()
    this.held.delete(key)
    this.tell()
    held.confirm()
  }

  private show(held: Held, change: Partial<PressedStop>): void {
    const next = { ...held.shown, ...change }
    if (structuralEqual(next, held.shown)) return
    held.shown = next
    this.tell()
  }

  private tell(): void {
    this.shown = new Map([...this.held].map(([key, { shown }]) => [key, shown]))
    this.listeners.tell()
  }
}

const ofComputers = new WeakMap<Computer, Stops>()

export function stopsOf(computer: Computer): Stops {
  const known = ofComputers.get(computer)
  if (known) return known
  const stops = new Stops(computer)
  ofComputers.set(computer, stops)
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
export async function afterStops(
  computer: Computer,
  { wantedAt = computer.phone.clock.now(), isDraftRestored = false }: StopCheck = {},
): Promise<void> {
  const stops = ofComputers.get(computer)
  await stops?.goFirst()
  const now = computer.phone.clock.now()
  if (isStoppedSince(wantedAt, now)) throw stoppedError(isDraftRestored)
  if (stops) stops.begunAt = now
}

/** For an action that an emergency stop prevented. */
export const stoppedError = (isDraftRestored: boolean): OwnFailure =>
  new OwnFailure(
    isDraftRestored
      ? t('This wasn’t sent because you tapped “Emergency stop”. Your text is back where you typed it.')
      : t('Nothing was started because you tapped “Emergency stop”.'),
  )

export function forgetStops(computer: Computer): void {
  ofComputers.get(computer)?.dispose()
  ofComputers.delete(computer)
}

/** How well it is known what the computer's clock showed. */
export const CLOCKS_MS = 60_000

type Phone = Pick<Computer['phone'], 'computerTime'>

/** Somebody wanted this after the stop was pressed, and means it. */
export const isAfter = (
  pressedAt: number,
  wantedAt: string | null | undefined,
  { computerTime = time => time }: Phone,
): boolean => timeOf(wantedAt) > computerTime(pressedAt) + CLOCKS_MS

export function beganAfter(pressedAt: number, thread: Thread, phone: Phone): boolean {
  const { latestTurn, latestUserMessageAt } = thread
  const turn = latestTurn?.completedAt ? null : latestTurn
  // A message counts as work before its turn begins.
  return isAfter(pressedAt, turn?.requestedAt ?? turn?.startedAt ?? latestUserMessageAt, phone)
}

export const EVERYTHING = 'everything'
/** A chat by its id as screens have it, a group chat of Tarnbots, or one run of a scheduled task. */
export const stopKey = (kind: 'chat' | 'room' | 'run', id: string) => `${kind}:${id}`
