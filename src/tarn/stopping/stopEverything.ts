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
import {
  CLOCK_TOLERANCE_MS,
  EMERGENCY_STOP_KEY,
  hasWorkBegunAfterStop,
  isRequestedAfterStop,
  pendingStopRequestsOf,
} from '../adapter/pendingStops'
import { isBusy } from '../adapter/rows'
import { done, type EmptyResponse } from '../link/checkedLink'
import { deliveryStatus, isUnsupportedRequestError } from '../link/failures'
import type { Thread } from '../live/records'
import { isRunActive } from '../live/tasks'
import { list } from '../shapes/shapes'
import { roomErrorCode } from '../tarnbots/roomErrors'
import { type DesktopRoom, desktopRoomShape, phoneRoom } from '../tarnbots/tarnbotRooms'
import { setLastEmergencyStopAt } from './lastEmergencyStopAt'

/** Stands for the computer where no chat is concerned. */
const COMPUTER_ID = 'desktop'
/** Another phone sends what waits there as soon as it hears that the chat rests. Nobody writes anew so soon. */
const QUEUED_START_MS = 3000
const POLL_INTERVAL_MS = 500

export function threadsWithBusyAgents({ live, phone }: Pick<Computer, 'live' | 'phone'>): Thread[] {
  const now = phone.clock.now()
  return [...live.threads.values()].filter(thread => isBusy(thread, now))
}

interface EmergencyStopOptions {
  /** The chat whose browser the user looks at, or to whose work the desktop belongs. */
  conversationId?: string
  /** Given for a stop that outlived the app. */
  pressedAt?: number
  /** It got there before. Only who never came to rest is told again. */
  isAnswered?: boolean
}

export function stopEverything(
  computer: Computer,
  { conversationId, pressedAt, isAnswered = false }: EmergencyStopOptions = {},
): Promise<EmptyResponse> {
  const { live, phone } = computer
  const { clock } = phone
  const at = pressedAt ?? clock.now()
  setLastEmergencyStopAt(at)
  const stops = pendingStopRequestsOf(computer)
  const runningThreads = pressedAt === undefined ? threadsWithBusyAgents(computer) : []
  /** The turns that work, and whether each is to end. */
  let turns: ReadonlyMap<string, boolean> = new Map(runningThreads.map(each => [turnKey(each), true]))
  /** Until then the phone has surely heard of all that began. */
  let syncedAt = 0
  /** When the stop last went out or ended a turn. What began after an answered one is wanted to the second. */
  let lastEndAt = isAnswered ? at - CLOCK_TOLERANCE_MS : at

  const findChatsToStop = (): string[] => {
    const busy = threadsWithBusyAgents(computer)
    const working = new Set(busy.map(turnKey))
    const hasEnded = [...turns].some(([turn, ends]) => ends && !working.has(turn))
    // So is whatever began after it once the user has begun anything.
    const since =
      stops.lastStartAt >= at ? at - CLOCK_TOLERANCE_MS : hasEnded ? Math.max(syncedAt, lastEndAt) : lastEndAt
    // After a silence only the computer's clock tells when something began.
    const wasQueued = (thread: Thread) =>
      syncedAt - since < QUEUED_START_MS && !hasWorkBegunAfterStop(since, thread, phone)
    turns = new Map(busy.map(each => [turnKey(each), turns.get(turnKey(each)) ?? wasQueued(each)]))
    if (hasEnded) lastEndAt = clock.now()
    return busy.filter(each => turns.get(turnKey(each))).map(({ id }) => id)
  }

  return stops.requestStop(
    EMERGENCY_STOP_KEY,
    at,
    async ({ isLate, isLatest, whenListsSynced, reportRemaining }) => {
      const updateRemaining = () => {
        const ids = findChatsToStop()
        // Before the computer has told who works, somebody may.
        reportRemaining({ control: !isAnswered, chats: ids.length || Number(isAnswered) })
        return ids
      }
      const interrupted = new Set<string>()
      /** Once for each turn: what waited in the same chat begins as soon as the one before it is stopped. */
      const interrupt = async (threadId: string) => {
        const turn = turnKey(live.threads.get(threadId) ?? { id: threadId })
        if (interrupted.has(turn)) return
        interrupted.add(turn)
        const command = { type: 'thread.turn.interrupt', threadId, requestedBy: 'user' } as const
        const isAlreadyOver = (failure: unknown) =>
          isRefused(failure) && !updateRemaining().includes(threadId)
        // Whoever holds the stop looks what still works before it is pressed again.
        await nullIfFailed(isAlreadyOver, computer.dispatch(command, undefined, { once: true }))
      }
      /** Once only: what waits later is wanted. */
      const stopOtherWork = async (threadId = COMPUTER_ID) => {
        if (isAnswered) return
        // What began since a late stop was pressed was wanted, and may need the screen.
        const isScreenNeeded = isLate && [...turns.values()].includes(false)
        const disableControl = async (name: string): Promise<void> => {
          const off = { threadId: name, enabled: false }
          const isOff = await nullIfFailed(
            isRefused,
            computer.sendOnce('computer.setControlEnabled', off, done, null),
          )
          // The chat may just have been deleted at the computer.
          if (!isOff && name !== COMPUTER_ID) await disableControl(COMPUTER_ID)
        }
        // A refusal is an answer too: who still works is told by the lists.
        await Promise.all([
          isScreenNeeded || disableControl(threadId),
          stopRoomTurns(computer, at),
          nullIfFailed(isRefused, stopRuns(computer, at)),
        ])
        isAnswered = true
      }

      if (isLate) await whenListsSynced()
      let ids = updateRemaining()
      if (!isAnswered) lastEndAt = clock.now()
      // It may have begun a moment ago. Later on the phone knows whether it works.
      const shown = isLate ? undefined : conversationId
      conversationId = undefined
      if (shown) ids = [await computer.threadIdFor(shown).catch(() => shown), ...ids]
      const haveQueuedTurnsBegun = () => syncedAt - lastEndAt >= QUEUED_START_MS
      const stopUntil = async (isOver: () => boolean) => {
        for (; ; ids = updateRemaining()) {
          // In the name of a chat that is gone, the computer would leave its screen to agents.
          const known = ids.find(id => live.threads.has(id))
          // None of the stops waits for another, and none is left out for another's failure.
          const sent = await Promise.allSettled([stopOtherWork(known), ...ids.map(interrupt)])
          ids = updateRemaining()
          for (const each of sent) if (each.status === 'rejected') throw each.reason
          if (isOver()) return
          const now = clock.now()
          if (haveQueuedTurnsBegun() || !live.hasSyncedLists || now - lastEndAt < QUEUED_START_MS)
            await nextChange(computer)
          else {
            // Over a link that fell silent, nobody is heard to begin.
            await computer.receivePendingEvents(CLOCK_TOLERANCE_MS)
            updateRemaining()
            syncedAt = now
          }
        }
      }
      const isEverythingIdle = () => ids.length === 0 && live.hasSyncedLists
      await stopUntil(() => isEverythingIdle() || !isLatest())
      if (!isEverythingIdle()) throw new Error('It was sent again.')
      stopUntil(
        () =>
          haveQueuedTurnsBegun() || stops.lastStartAt >= at || clock.now() > lastEndAt + CLOCK_TOLERANCE_MS,
      ).catch(() => {})
    },
  )
}

const turnKey = ({ id, latestTurn }: Pick<Thread, 'id' | 'latestTurn'>) => `${id}\n${latestTurn?.turnId}`

/** Or a moment later: whether a chat works may change by the clock alone. */
function nextChange({ live, phone }: Computer): Promise<void> {
  return new Promise(resolve => {
    const end = () => {
      stopListening()
      stopWaiting()
      resolve()
    }
    const stopListening = live.onShell(end)
    const stopWaiting = phone.clock.after(POLL_INTERVAL_MS, end)
  })
}

/**
 * Otherwise the next Tarnbot would speak as soon as the one before it is stopped. `onlyRoomId`: no other room. Nothing but the
 * list tells whether that one rests.
 */
export async function stopRoomTurns(
  computer: Computer,
  pressedAt: number,
  onlyRoomId?: string,
): Promise<void> {
  const isAnswer = onlyRoomId === undefined ? isRefused : isUnsupportedRequestError
  const rooms = await nullIfFailed(isAnswer, computer.query('tarnbotRoom.list', {}, list(desktopRoomShape)))
  const isMeant = (room: DesktopRoom) =>
    (onlyRoomId === undefined || room.id === onlyRoomId) &&
    phoneRoom(room).working &&
    !room.lines.some(
      each => !each.senderId && isRequestedAfterStop(pressedAt, each.createdAt, computer.phone),
    )
  await Promise.all((rooms ?? []).filter(isMeant).map(({ id }) => stopRoomTurn(computer, id)))
}

/** A task that is about to begin, or waits for its Tarnbot, would set an agent to work after the stop. */
async function stopRuns(computer: Computer, pressedAt: number): Promise<void> {
  const { runs } = await computer.live.tasks.fetchState()
  const meant = runs.filter(
    run => isRunActive(run) && !isRequestedAfterStop(pressedAt, run.createdAt, computer.phone),
  )
  // One that ended meanwhile is refused.
  await Promise.all(
    meant.map(({ id: runId }) =>
      nullIfFailed(isRefused, computer.sendOnce('automation.cancelRun', { runId }, done, null)),
    ),
  )
}

/** The computer refuses to stop a room in which nobody speaks, or that is gone. */
export const stopRoomTurn = (computer: Computer, roomId: string) =>
  nullIfFailed(isRoomIdle, computer.sendOnce('tarnbotRoom.cancel', { roomId }, done, null))

const isRoomIdle = (failure: unknown) =>
  ['no_active_turn', 'room_not_found'].includes(roomErrorCode(failure) ?? '')

const isRefused = (failure: unknown) => deliveryStatus(failure) === 'refused'

async function nullIfFailed<Answer>(
  isExpected: (failure: unknown) => boolean,
  request: Promise<Answer>,
): Promise<Answer | null> {
  try {
    return await request
  } catch (failure) {
    if (isExpected(failure)) return null
    throw failure
  }
}
