// The emergency stop: whatever agents do at the computer ends, and their use of its screen. Chats of every kind are
// meant, also Tarnbots', coordinators', workers', those of rooms, and those that this phone hides.
//
// Whether a turn is to end is settled when the phone first sees it:
//   it worked when the stop was pressed, or began before     ends
//   the user has begun anything since, on this phone         goes on
//   it begins right after the stop has ended something       ends: it had waited for that, perhaps on another phone
//   it begins later                                          goes on: whoever wants it knows of the stop
// All stands still once none that is to end works. What had waited is looked for behind that, without a word.
import type { Computer } from '../adapter/computer'
import { isBusy } from '../adapter/rows'
import { beganAfter, CLOCKS_MS, EVERYTHING, isAfter, stopsOf } from '../adapter/stops'
import { type Done, done } from '../link/ask'
import { deliveryAfter, isUnsupported } from '../link/failures'
import type { Thread } from '../live/records'
import { isRunActive } from '../live/tasks'
import { list } from '../shapes/shapes'
import { roomErrorCode } from '../tarnbots/roomErrors'
import { type DesktopRoom, desktopRoom, phoneRoom } from '../tarnbots/rooms'
import { recallEmergencyStop } from './lastStop'

/** Stands for the computer where no chat is concerned. */
const WHOLE_COMPUTER = 'desktop'
/** Another phone sends what waits there as soon as it hears that the chat rests. Nobody writes anew so soon. */
const WAITED_MS = 3000
const LOOK_MS = 500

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
  const { live, phone } = computer
  const { clock } = phone
  const at = pressedAt ?? clock.now()
  recallEmergencyStop(at)
  const stops = stopsOf(computer)
  const seen = pressedAt === undefined ? busyThreads(computer) : []
  /** The turns that work, and whether each is to end. */
  let turns: ReadonlyMap<string, boolean> = new Map(seen.map(each => [turnOf(each), true]))
  /** Until then the phone has surely heard of all that began. */
  let heardAt = 0
  /** When the stop last went out or ended a turn. What began after an answered one is wanted to the second. */
  let endedAt = isAnswered ? at - CLOCKS_MS : at

  const chatsToEnd = (): string[] => {
    const busy = busyThreads(computer)
    const working = new Set(busy.map(turnOf))
    const hasEnded = [...turns].some(([turn, ends]) => ends && !working.has(turn))
    // So is whatever began after it once the user has begun anything.
    const since = stops.begunAt >= at ? at - CLOCKS_MS : hasEnded ? Math.max(heardAt, endedAt) : endedAt
    // After a silence only the computer's clock tells when something began.
    const hadWaited = (thread: Thread) => heardAt - since < WAITED_MS && !beganAfter(since, thread, phone)
    turns = new Map(busy.map(each => [turnOf(each), turns.get(turnOf(each)) ?? hadWaited(each)]))
    if (hasEnded) endedAt = clock.now()
    return busy.filter(each => turns.get(turnOf(each))).map(({ id }) => id)
  }

  return stops.press(EVERYTHING, at, async ({ isLate, isLast, untilTold, tellLeft }) => {
    const look = () => {
      const ids = chatsToEnd()
      // Before the computer has told who works, somebody may.
      tellLeft({ control: !isAnswered, chats: ids.length || Number(isAnswered) })
      return ids
    }
    const interrupted = new Set<string>()
    /** Once for each turn: what waited in the same chat begins as soon as the one before it is stopped. */
    const interrupt = async (threadId: string) => {
      const turn = turnOf(live.threads.get(threadId) ?? { id: threadId })
      if (interrupted.has(turn)) return
      interrupted.add(turn)
      const command = { type: 'thread.turn.interrupt', threadId, requestedBy: 'user' } as const
      const hadEnded = (failure: unknown) => isRefused(failure) && !look().includes(threadId)
      // Whoever holds the stop looks what still works before it is pressed again.
      await unless(hadEnded, computer.dispatch(command, undefined, { once: true }))
    }
    /** Once only: what waits later is wanted. */
    const stopTheRest = async (threadId = WHOLE_COMPUTER) => {
      if (isAnswered) return
      // What began since a late stop was pressed was wanted, and may need the screen.
      const isScreenNeeded = isLate && [...turns.values()].includes(false)
      const switchOff = async (name: string): Promise<void> => {
        const off = { threadId: name, enabled: false }
        const isOff = await unless(isRefused, computer.set('computer.setControlEnabled', off, done, null))
        // The chat may just have been deleted at the computer.
        if (!isOff && name !== WHOLE_COMPUTER) await switchOff(WHOLE_COMPUTER)
      }
      // A refusal is an answer too: who still works is told by the lists.
      await Promise.all([
        isScreenNeeded || switchOff(threadId),
        stopRooms(computer, at),
        unless(isRefused, stopRuns(computer, at)),
      ])
      isAnswered = true
    }

    if (isLate) await untilTold()
    let ids = look()
    if (!isAnswered) endedAt = clock.now()
    // It may have begun a moment ago. Later on the phone knows whether it works.
    const shown = isLate ? undefined : conversationId
    conversationId = undefined
    if (shown) ids = [await computer.threadIdFor(shown).catch(() => shown), ...ids]
    const hasAllBegun = () => heardAt - endedAt >= WAITED_MS
    const endUntil = async (isOver: () => boolean) => {
      for (; ; ids = look()) {
        // In the name of a chat that is gone, the computer would leave its screen to agents.
        const known = ids.find(id => live.threads.has(id))
        // None of the stops waits for another, and none is left out for another's failure.
        const sent = await Promise.allSettled([stopTheRest(known), ...ids.map(interrupt)])
        ids = look()
        for (const each of sent) if (each.status === 'rejected') throw each.reason
        if (isOver()) return
        const now = clock.now()
        if (hasAllBegun() || !live.isTold || now - endedAt < WAITED_MS) await nextNews(computer)
        else {
          // Over a link that fell silent, nobody is heard to begin.
          await computer.hearAll(CLOCKS_MS)
          look()
          heardAt = now
        }
      }
    }
    const isStill = () => ids.length === 0 && live.isTold
    await endUntil(() => isStill() || !isLast())
    if (!isStill()) throw new Error('It was sent again.')
    endUntil(() => hasAllBegun() || stops.begunAt >= at || clock.now() > endedAt + CLOCKS_MS).catch(() => {})
  })
}

const turnOf = ({ id, latestTurn }: Pick<Thread, 'id' | 'latestTurn'>) => `${id}\n${latestTurn?.turnId}`

/** Or a moment later: whether a chat works may change by the clock alone. */
function nextNews({ live, phone }: Computer): Promise<void> {
  return new Promise(resolve => {
    const end = () => {
      stopNews()
      stopWaiting()
      resolve()
    }
    const stopNews = live.onShell(end)
    const stopWaiting = phone.clock.after(LOOK_MS, end)
  })
}

/**
 * Otherwise the next Tarnbot would speak as soon as the one before it is stopped. `only`: no other room. Nothing but the
 * list tells whether that one rests.
 */
export async function stopRooms(computer: Computer, pressedAt: number, only?: string): Promise<void> {
  const isAnswer = only === undefined ? isRefused : isUnsupported
  const rooms = await unless(isAnswer, computer.ask('tarnbotRoom.list', {}, list(desktopRoom)))
  const isMeant = (room: DesktopRoom) =>
    (only === undefined || room.id === only) &&
    phoneRoom(room).working &&
    !room.lines.some(each => !each.senderId && isAfter(pressedAt, each.createdAt, computer.phone))
  await Promise.all((rooms ?? []).filter(isMeant).map(({ id }) => cancelRoom(computer, id)))
}

/** A task that is about to begin, or waits for its Tarnbot, would set an agent to work after the stop. */
async function stopRuns(computer: Computer, pressedAt: number): Promise<void> {
  const { runs } = await computer.live.tasks.read()
  const meant = runs.filter(run => isRunActive(run) && !isAfter(pressedAt, run.createdAt, computer.phone))
  // One that ended meanwhile is refused.
  await Promise.all(
    meant.map(({ id: runId }) =>
      unless(isRefused, computer.set('automation.cancelRun', { runId }, done, null)),
    ),
  )
}

/** The computer refuses to stop a room in which nobody speaks, or that is gone. */
export const cancelRoom = (computer: Computer, roomId: string) =>
  unless(isAtRest, computer.set('tarnbotRoom.cancel', { roomId }, done, null))

const isAtRest = (failure: unknown) =>
  ['no_active_turn', 'room_not_found'].includes(roomErrorCode(failure) ?? '')

const isRefused = (failure: unknown) => deliveryAfter(failure) === 'refused'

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
