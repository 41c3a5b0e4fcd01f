// The emergency stop: whatever agents do at the computer ends, and their use of its screen. Chats of every kind are
// meant, also Tarnbots', coordinators', workers', those of rooms, and those that this phone hides.
import type { Computer } from '../adapter/computer'
import { isBusy } from '../adapter/rows'
import { type Attempt, beganAfter, EVERYTHING, isAfter, stopsOf } from '../adapter/stops'
import { type Done, done } from '../link/ask'
import { deliveryAfter, isUnsupported } from '../link/failures'
import type { Thread } from '../live/records'
import { isRunActive } from '../live/tasks'
import { list } from '../shapes/shapes'
import { type DesktopRoom, desktopRoom, phoneRoom } from '../tarnbots/rooms'
import { recallEmergencyStop } from './lastStop'

/** Stands for the computer where no chat is concerned. */
const WHOLE_COMPUTER = 'desktop'
/** Whoever waited for an agent that was stopped has begun by then, and is stopped as well. */
const WOKEN_MS = 60_000

export function busyThreads({ live, phone }: Pick<Computer, 'live' | 'phone'>): Thread[] {
  const now = phone.clock.now()
  return [...live.threads.values()].filter(thread => isBusy(thread, now))
}

interface Press {
  /** The chat whose browser the user looks at, or to whose work the desktop belongs. */
  conversationId?: string
  /** Given for a stop that outlived the app. */
  pressedAt?: number
  /** It got there before. Only who never came to rest is told again. */
  isAnswered?: boolean
}

export function stopEverything(
  computer: Computer,
  { conversationId, pressedAt, isAnswered = false }: Press = {},
): Promise<Done> {
  const { phone } = computer
  const at = pressedAt ?? phone.clock.now()
  recallEmergencyStop(at)
  const stops = stopsOf(computer)
  let shown = conversationId
  let isControlOff = isAnswered
  /** Who had waited for others was told before the app was closed: whoever else began then is wanted. */
  const since = isAnswered ? at - WOKEN_MS : at
  /** The last time that it went out before the computer had answered. */
  let leftAt = since
  const seen = pressedAt === undefined ? busyThreads(computer) : []
  /** The turns that run, and whether each is to end. That is settled when it is first seen. */
  let turns: ReadonlyMap<string, boolean> = new Map(seen.map(each => [turnOf(each), true]))
  return stops.press(EVERYTHING, at, async attempt => {
    const switchOffControl = async (threadId: string) => {
      if (isControlOff) return
      await unless(
        isUnsupported,
        computer.set('computer.setControlEnabled', { threadId, enabled: false }, done, null),
      )
      isControlOff = true
    }
    if (!isAnswered) leftAt = phone.clock.now()
    const isLater = (thread: Thread, time = since) => beganAfter(time, thread, phone)
    const working = () => {
      const busy = busyThreads(computer)
      const isWoken = (thread: Thread) => isLater(thread, leftAt - WOKEN_MS) && !isLater(thread, leftAt)
      const isWanted = (thread: Thread) =>
        stops.hasSpokenIn(thread.id, at) || (isLater(thread) && !isWoken(thread))
      turns = new Map(busy.map(each => [turnOf(each), turns.get(turnOf(each)) ?? !isWanted(each)]))
      return busy.filter(each => turns.get(turnOf(each)))
    }
    const tellLeft = () => attempt.tellLeft({ control: !isControlOff, chats: working().length })
    tellLeft()
    const told = new Set<string>()
    /** Once for each turn: what waited in the same chat begins as soon as the one before it is stopped. */
    const interrupt = (id: string) => {
      const turn = turnOf(computer.live.threads.get(id) ?? { id })
      if (told.has(turn)) return Promise.resolve()
      told.add(turn)
      const interrupted = computer.dispatch(
        { type: 'thread.turn.interrupt', threadId: id, requestedBy: 'user' },
        undefined,
        // Whoever holds the stop looks what still works before it is pressed again.
        { once: true },
      )
      const isOver = (failure: unknown) =>
        deliveryAfter(failure) === 'refused' && !working().some(each => each.id === id)
      return unless(isOver, interrupted)
    }
    /** Once only: what waits later is wanted. */
    const stopWhatWaits = async () => {
      if (!isAnswered) await Promise.all([stopRooms(computer, at), stopRuns(computer, at)])
      isAnswered = true
    }
    if (attempt.isLate) {
      await attempt.untilTold()
      shown = undefined
    }
    const ids = working().map(({ id }) => id)
    // What began since then was wanted, and may need the screen.
    if (attempt.isLate && [...turns.values()].includes(false)) isControlOff = true
    const chat = shown
    // It may have begun a moment ago. Later on the phone knows whether it works.
    shown = undefined
    if (chat) ids.unshift(await computer.threadIdFor(chat).catch(() => chat))
    // All of it leaves at once: none of the stops waits for another, and none is left out for another's failure.
    const ends = await Promise.allSettled([
      switchOffControl(ids[0] ?? WHOLE_COMPUTER),
      stopWhatWaits(),
      ...ids.map(interrupt),
    ])
    tellLeft()
    const failed = ends.find(end => end.status === 'rejected')
    if (failed) throw failed.reason
    await untilNobodyWorks(computer, attempt, () => {
      tellLeft()
      const ids = working().map(({ id }) => id)
      return { ids, stopping: Promise.all(ids.map(interrupt)) }
    })
  })
}

const turnOf = ({ id, latestTurn }: Pick<Thread, 'id' | 'latestTurn'>) => `${id}\n${latestTurn?.turnId}`

/** Whoever waited for an agent that was stopped may begin anew, and is stopped as well. */
function untilNobodyWorks(
  { live, phone }: Computer,
  { isLast, isTold }: Attempt,
  stopAll: () => { ids: readonly string[]; stopping: Promise<unknown> },
): Promise<void> {
  return new Promise((resolve, reject) => {
    const look = () => {
      if (!isLast()) return end(new Error('It was sent again.'))
      const { ids, stopping } = stopAll()
      if (ids.length === 0 && isTold()) end()
      else stopping.catch(end)
    }
    const end = (failure?: unknown) => {
      stopNews()
      stopLooking()
      if (failure) reject(failure)
      else resolve()
    }
    const stopNews = live.onShell(look)
    // A message that no turn answers counts as work until its time is over.
    const stopLooking = phone.clock.every(1000, look)
    look()
  })
}

/** Otherwise the next Tarnbot would speak as soon as the one before it is stopped. `only`: no other room. */
export async function stopRooms(computer: Computer, pressedAt: number, only?: string): Promise<void> {
  const rooms = await unless(isUnsupported, computer.ask('tarnbotRoom.list', {}, list(desktopRoom)))
  const isMeant = (room: DesktopRoom) =>
    (only === undefined || room.id === only) &&
    phoneRoom(room).working &&
    !room.lines.some(each => !each.senderId && isAfter(pressedAt, each.createdAt, computer.phone))
  await Promise.all((rooms ?? []).filter(isMeant).map(({ id }) => cancelRoom(computer, id)))
}

/** A task that is about to begin, or waits for its Tarnbot, would set an agent to work after the stop. */
async function stopRuns(computer: Computer, pressedAt: number): Promise<void> {
  const known = await unless(isUnsupported, computer.live.tasks.read())
  const runs =
    known?.runs.filter(run => isRunActive(run) && !isAfter(pressedAt, run.createdAt, computer.phone)) ?? []
  // One that ended meanwhile is refused.
  const isOver = (failure: unknown) => deliveryAfter(failure) === 'refused'
  await Promise.all(
    runs.map(({ id: runId }) => unless(isOver, computer.set('automation.cancelRun', { runId }, done, null))),
  )
}

/** The computer refuses to stop a room in which nobody speaks, or that is gone. */
export const cancelRoom = (computer: Computer, roomId: string) =>
  unless(isAtRest, computer.set('tarnbotRoom.cancel', { roomId }, done, null))

const isAtRest = (failure: unknown) => /no_active_turn|room_not_found/.test(String(failure))

async function unless<Answer>(
  isFine: (failure: unknown) => boolean,
  asked: Promise<Answer>,
): Promise<Answer | null> {
  try {
    return await asked
  } catch (failure) {
    if (isFine(failure)) return null
    throw failure
  }
}
