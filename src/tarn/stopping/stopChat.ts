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
  return pendingStopRequestsOf(computer).requestStop(
    stopRequestKey('chat', conversationId),
    at,
    async attempt => {
      if ((attempt.isLate || !isSentNow) && (await isWorkOver(computer, conversationId, at, attempt))) return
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

async function isWorking(computer: ComputerClient, id: string): Promise<boolean> {
  const thread = computer.live.threads.get(await computer.threadIdFor(id))
  return thread !== undefined && isBusy(thread, computer.phone.clock.now())
}
