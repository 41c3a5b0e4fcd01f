// Stops the work of one chat, but only if it had begun when the user pressed "Stop".
import type { ComputerClient } from '../adapter/computerClient'
import { isBusy } from '../adapter/listedProjectsAndChats'
import {
  hasWorkBegunAfterStop,
  pendingStopRequestsOf,
  type StopRequestAttempt,
  stopRequestKey,
} from '../adapter/pendingStops'
import { deliveryStatus, TarnbotGoneError } from '../link/requestErrors'
import type { EmptyResponse } from '../link/validatedRequests'
import type { Thread } from '../live/projectAndThreadRecords'

/** `pressedAt` is only set for a stop that was pressed before the app was restarted. */
export function stopChat(
  computer: ComputerClient,
  conversationId: string,
  pressedAt?: number,
): Promise<EmptyResponse> {
  const { link, live, phone } = computer
  const isSentNow = link.currentState === 'open' && pressedAt === undefined
  const at = pressedAt ?? phone.clock.now()
  const stops = pendingStopRequestsOf(computer)
  /** The chat as it was when the stop was first sent. */
  let chatToStop: Thread | undefined
  let wasSent = false
  return stops.requestStop(stopRequestKey('chat', conversationId), at, async attempt => {
    if ((attempt.isLate || !isSentNow) && (await isWorkOver(computer, conversationId, at, attempt))) return
    // Perhaps only the response to the last attempt was lost. Don't stop the work on a message that the user has sent
    // since. Check only what the phone already knows, because a stop that never arrived must be sent immediately.
    if (chatToStop && stops.lastStartAt > at && hasNewerWork(chatToStop, live.threads.get(chatToStop.id)))
      return
    const threadId = await findThreadId(computer, conversationId)
    if (threadId === undefined) return
    if (!wasSent) chatToStop = live.threadSummaryIfSynced(threadId)
    wasSent = true
    try {
      await computer.core('session.cancel', { conversationId: threadId }, phone.newId())
    } catch (failure) {
      // The computer also refuses if the chat no longer exists or its agent is idle. In both cases, the chat counts
      // as stopped.
      const thread = live.threads.get(threadId)
      if (deliveryStatus(failure) !== 'refused' || (thread && isBusy(thread, phone))) throw failure
    }
  })
}

/** Returns undefined if the chat's Tarnbot was deleted. The agent of an archived Tarnbot may still be working. */
function findThreadId(computer: ComputerClient, conversationId: string): Promise<string | undefined> {
  return computer.threadIdFor(conversationId).catch(failure => {
    if (failure instanceof TarnbotGoneError) return failure.archivedThreadId
    throw failure
  })
}

async function isWorkOver(
  computer: ComputerClient,
  id: string,
  at: number,
  { whenListsSynced }: StopRequestAttempt,
): Promise<boolean> {
  const { live, phone } = computer
  await whenListsSynced()
  if (!live.hasSyncedLists) return false
  const thread = live.threads.get((await findThreadId(computer, id)) ?? '')
  return !thread || !isBusy(thread, phone) || hasWorkBegunAfterStop(at, thread, phone)
}

/**
 * Whether the turn that was to be stopped is over, and a message was sent since. Without a newer message, another turn
 * was already queued when the user tapped "Stop", and has to end, too.
 */
function hasNewerWork(before: Thread, now: Thread | undefined): boolean {
  const turnToStop = runningTurnId(before)
  return (
    !!turnToStop &&
    !!now &&
    runningTurnId(now) !== turnToStop &&
    // The latest turn may still be waiting for the one that was to be stopped.
    now.session?.activeTurnId !== turnToStop &&
    now.latestUserMessageAt !== before.latestUserMessageAt
  )
}

const runningTurnId = ({ latestTurn }: Thread) => (latestTurn?.completedAt ? undefined : latestTurn?.turnId)
