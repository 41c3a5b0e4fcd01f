// The emergency stop: ends all work of agents on the computer, and their control of its screen. This includes the chats
// of Tarnbots, coordinators, workers and rooms, and chats that this phone hides.
//
// Whether a turn must end is decided when the phone first sees it:
// - It was running when the stop was pressed, or had begun before: it ends.
// - The user has started other work on this phone since: it continues.
// - It begins right after the stop has ended another turn: it ends, because it was queued behind that turn.
// - It begins later: it continues, because the person who requested it knows of the stop.
// The stop is confirmed when no turn that must end is running. Queued turns that begin after that are still ended in
// the background.
import type { ComputerClient } from '../adapter/computerClient'
import { isBusy } from '../adapter/listedProjectsAndChats'
import {
  CLOCK_TOLERANCE_MS,
  EMERGENCY_STOP_KEY,
  hasWorkBegunAfterStop,
  isWorkRequestedAfterStop,
  pendingStopRequestsOf,
} from '../adapter/pendingStops'
import { deliveryStatus, isUnsupportedRequestError } from '../link/requestErrors'
import { done, type EmptyResponse } from '../link/validatedRequests'
import { isRunActive } from '../live/automationTasks'
import type { Thread } from '../live/projectAndThreadRecords'
import { list } from '../shapes/shapes'
import { type DesktopRoom, phoneRoom, receivedRoomShape } from '../tarnbots/chatRoomData'
import { roomErrorCode } from '../tarnbots/roomErrors'
import { setLastEmergencyStopAt } from './lastEmergencyStopAt'

/** Used in place of a thread id when the request isn't about a chat. */
const COMPUTER_ID = 'desktop'
/**
 * A turn that begins this soon after a stop was already queued, for example on another phone. Nobody writes a new
 * message that fast.
 */
const QUEUED_START_MS = 3000
const POLL_INTERVAL_MS = 500

export function threadsWithBusyAgents({ live, phone }: Pick<ComputerClient, 'live' | 'phone'>): Thread[] {
  return [...live.threads.values()].filter(thread => isBusy(thread, phone))
}

interface EmergencyStopOptions {
  /** The chat whose browser the user is looking at, or whose agent is using the desktop. */
  conversationId?: string
  /** When the stop was pressed. Only set for a stop that was pressed before the app was restarted. */
  pressedAt?: number
  /**
   * True if the computer has already responded to this stop. Then only chats that have been working since before the
   * stop are stopped again.
   */
  isAnswered?: boolean
}

export function stopEverything(
  computer: ComputerClient,
  { conversationId, pressedAt, isAnswered = false }: EmergencyStopOptions = {},
): Promise<EmptyResponse> {
  const { live, phone } = computer
  const { clock } = phone
  const at = pressedAt ?? clock.now()
  setLastEmergencyStopAt(at)
  const stops = pendingStopRequestsOf(computer)
  const runningThreads = pressedAt === undefined ? threadsWithBusyAgents(computer) : []
  /** The running turns, and whether each of them must end. */
  let turns: ReadonlyMap<string, boolean> = new Map(runningThreads.map(each => [turnKey(each), true]))
  /** The phone is certain to know all turns that began before this time. */
  let syncedAt = 0
  /**
   * When the stop was last sent, or last ended a turn. If the computer had already responded, this is slightly earlier,
   * because the clocks may differ and newer turns must continue.
   */
  let lastEndAt = isAnswered ? at - CLOCK_TOLERANCE_MS : at

  const findChatsToStop = (): string[] => {
    const busy = threadsWithBusyAgents(computer)
    const working = new Set(busy.map(turnKey))
    const hasEnded = [...turns].some(([turn, mustEnd]) => mustEnd && !working.has(turn))
    // If the user has started any work since the stop, don't end turns that began after the stop.
    const since =
      stops.lastStartAt >= at ? at - CLOCK_TOLERANCE_MS : hasEnded ? Math.max(syncedAt, lastEndAt) : lastEndAt
    // Use the computer's time for the start of a turn, because the phone may have received the turn late.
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
        // If the computer had already responded to the stop, assume that one chat is still working until the computer
        // has reported what is running.
        reportRemaining({ control: !isAnswered, chats: ids.length || Number(isAnswered) })
        return ids
      }
      const interrupted = new Set<string>()
      /**
       * Interrupts each turn only once. A second interruption could hit the next message in the chat, which begins as
       * soon as the turn ends.
       */
      const interrupt = async (threadId: string) => {
        const turn = turnKey(live.threads.get(threadId) ?? { id: threadId })
        if (interrupted.has(turn)) return
        interrupted.add(turn)
        const command = { type: 'thread.turn.interrupt', threadId, requestedBy: 'user' } as const
        const isAlreadyOver = (failure: unknown) =>
          isRefused(failure) && !updateRemaining().includes(threadId)
        // Sent only once, because the phone has to check what is still running before it tries again.
        await nullOnExpectedFailure(isAlreadyOver, computer.dispatch(command, undefined, { once: true }))
      }
      /**
       * Turns off the agents' control of the screen, and stops rooms and runs of tasks. Not repeated after it has
       * succeeded, because newer work was requested after the stop.
       */
      const stopOtherWork = async (threadId = COMPUTER_ID) => {
        if (isAnswered) return
        // If the stop is sent late, newer work may be running that must continue. Don't take the screen away from it.
        const isScreenNeeded = isLate && [...turns.values()].includes(false)
        const disableControl = async (threadOrComputerId: string): Promise<void> => {
          const off = { threadId: threadOrComputerId, enabled: false }
          const isOff = await nullOnExpectedFailure(
            isRefused,
            computer.sendOnce('computer.setControlEnabled', off, done, null),
          )
          // The chat may have just been deleted on the computer, so repeat the request without a chat.
          if (!isOff && threadOrComputerId !== COMPUTER_ID) await disableControl(COMPUTER_ID)
        }
        // A refused request also counts as answered. The lists show what is still running.
        await Promise.all([
          isScreenNeeded || disableControl(threadId),
          stopRoomTurns(computer, at),
          nullOnExpectedFailure(isRefused, stopRuns(computer, at)),
        ])
        isAnswered = true
      }

      if (isLate) await whenListsSynced()
      let threadIdsToStop = updateRemaining()
      if (!isAnswered) lastEndAt = clock.now()
      // The chat on screen may have begun to work a moment ago, so the first attempt always includes it. Later attempts
      // rely on the lists.
      const visibleConversationId = isLate ? undefined : conversationId
      conversationId = undefined
      if (visibleConversationId)
        threadIdsToStop = [
          await computer.threadIdFor(visibleConversationId).catch(() => visibleConversationId),
          ...threadIdsToStop,
        ]
      /** True once every turn that was queued behind a stopped one would have begun. */
      const haveQueuedTurnsBegun = () => syncedAt - lastEndAt >= QUEUED_START_MS
      const stopUntil = async (isOver: () => boolean) => {
        for (; ; threadIdsToStop = updateRemaining()) {
          // Name a chat that still exists. With a deleted chat in the request, the computer would let agents keep
          // control of its screen.
          const existingId = threadIdsToStop.find(id => live.threads.has(id))
          // Send all requests at once, so that a slow or failed request doesn't hold up the others.
          const results = await Promise.allSettled([
            stopOtherWork(existingId),
            ...threadIdsToStop.map(interrupt),
          ])
          threadIdsToStop = updateRemaining()
          for (const each of results) if (each.status === 'rejected') throw each.reason
          if (isOver()) return
          const now = clock.now()
          if (haveQueuedTurnsBegun() || !live.hasSyncedLists || now - lastEndAt < QUEUED_START_MS)
            await nextChange(computer)
          else {
            // If the connection is silent, the phone doesn't notice new turns. Make sure that it has received all of
            // them.
            await computer.receivePendingEvents(CLOCK_TOLERANCE_MS)
            updateRemaining()
            syncedAt = now
          }
        }
      }
      const isEverythingIdle = () => threadIdsToStop.length === 0 && live.hasSyncedLists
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

/**
 * Resolves at the next change of the lists, or after `POLL_INTERVAL_MS`, because a chat can become idle without a
 * change of the lists.
 */
function nextChange({ live, phone }: ComputerClient): Promise<void> {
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
 * Stops group chats. Otherwise the next Tarnbot would speak as soon as the current one is stopped. With `onlyRoomId`,
 * stops only that room, and fails if the computer refuses to list the rooms.
 */
export async function stopRoomTurns(
  computer: ComputerClient,
  pressedAt: number,
  onlyRoomId?: string,
): Promise<void> {
  const isExpectedFailure = onlyRoomId === undefined ? isRefused : isUnsupportedRequestError
  const rooms = await nullOnExpectedFailure(
    isExpectedFailure,
    computer.query('tarnbotRoom.list', {}, list(receivedRoomShape)),
  )
  const shouldStop = (room: DesktopRoom) =>
    (onlyRoomId === undefined || room.id === onlyRoomId) &&
    phoneRoom(room).working &&
    !room.lines.some(
      each => !each.senderId && isWorkRequestedAfterStop(pressedAt, each.createdAt, computer.phone),
    )
  await Promise.all((rooms ?? []).filter(shouldStop).map(({ id }) => stopRoomTurn(computer, id)))
}

/**
 * Cancels runs of tasks that are about to begin or wait for their Tarnbot. Otherwise they would start an agent after
 * the stop.
 */
async function stopRuns(computer: ComputerClient, pressedAt: number): Promise<void> {
  const { runs } = await computer.live.tasks.fetchState()
  const runsToCancel = runs.filter(
    run => isRunActive(run) && !isWorkRequestedAfterStop(pressedAt, run.createdAt, computer.phone),
  )
  // The computer refuses to cancel a run that has already ended.
  await Promise.all(
    runsToCancel.map(({ id: runId }) =>
      nullOnExpectedFailure(isRefused, computer.sendOnce('automation.cancelRun', { runId }, done, null)),
    ),
  )
}

/** The computer refuses to stop a room in which nobody speaks, or that is gone. Both count as stopped. */
export const stopRoomTurn = (computer: ComputerClient, roomId: string) =>
  nullOnExpectedFailure(isRoomIdle, computer.sendOnce('tarnbotRoom.cancel', { roomId }, done, null))

const isRoomIdle = (failure: unknown) =>
  ['no_active_turn', 'room_not_found'].includes(roomErrorCode(failure) ?? '')

const isRefused = (failure: unknown) => deliveryStatus(failure) === 'refused'

async function nullOnExpectedFailure<Answer>(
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
