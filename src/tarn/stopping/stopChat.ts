// Stops the work of one chat, but only if it had begun when the user pressed "Stop".
import type { ComputerClient } from '../adapter/computerClient'
import { isBusy } from '../adapter/listedProjectsAndChats'
import {
  hasWorkBegunAfterStop,
  pendingStopRequestsOf,
  type StopRequestAttempt,
  stopRequestKey,
} from '../adapter/pendingStops'
import { deliveryStatus } from '../link/requestErrors'
import type { EmptyResponse } from '../link/validatedRequests'

/** `pressedAt` is only set for a stop that was pressed before the app was restarted. */
export function stopChat(
  computer: ComputerClient,
  conversationId: string,
  pressedAt?: number,
): Promise<EmptyResponse> {
  const { link, phone } = computer
  const isSentNow = link.currentState === 'open' && pressedAt === undefined
  const at = pressedAt ?? phone.clock.now()
  let turnToStop: Promise<string | undefined> | null = null
  return pendingStopRequestsOf(computer).requestStop(
    stopRequestKey('chat', conversationId),
    at,
    async attempt => {
      if ((attempt.isLate || !isSentNow) && (await isWorkOver(computer, conversationId, at, attempt))) return
      if (turnToStop) {
        // Perhaps only the response to the last attempt was lost. Don't stop a turn that has begun since.
        await attempt.whenListsSynced()
        const [stoppedTurnId, turnId] = [await turnToStop, await runningTurnId(computer, conversationId)]
        if (stoppedTurnId && turnId && turnId !== stoppedTurnId) return
      }
      turnToStop ??= runningTurnId(computer, conversationId)
      try {
        await computer.core('session.cancel', { conversationId }, phone.newId())
      } catch (failure) {
        // The computer also refuses if the chat no longer exists or its agent is idle. In both cases, the chat counts
        // as stopped.
        if (deliveryStatus(failure) !== 'refused' || (await isWorking(computer, conversationId)))
          throw failure
      }
    },
  )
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
  const thread = live.threads.get(await computer.threadIdFor(id))
  return !thread || !isBusy(thread, phone.clock.now()) || hasWorkBegunAfterStop(at, thread, phone)
}

async function runningTurnId(computer: ComputerClient, id: string): Promise<string | undefined> {
  const threadId = await computer.threadIdFor(id).catch(() => id)
  const latestTurn = computer.live.threads.get(threadId)?.latestTurn
  return latestTurn?.completedAt ? undefined : latestTurn?.turnId
}

async function isWorking(computer: ComputerClient, id: string): Promise<boolean> {
  const thread = computer.live.threads.get(await computer.threadIdFor(id))
  return thread !== undefined && isBusy(thread, computer.phone.clock.now())
}
