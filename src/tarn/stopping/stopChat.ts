// Ends the work of one chat: the work that the user saw when he pressed "Stop", and none that began since.
import type { Computer } from '../adapter/computer'
import { isBusy } from '../adapter/rows'
import { type Attempt, beganAfter, stopKey, stopsOf } from '../adapter/stops'
import type { Done } from '../link/ask'
import { deliveryAfter } from '../link/failures'

/** `pressedAt` is given for one that outlived the app. */
export function stopChat(computer: Computer, conversationId: string, pressedAt?: number): Promise<Done> {
  const { link, phone } = computer
  const leavesAtOnce = link.currentState === 'open' && pressedAt === undefined
  const at = pressedAt ?? phone.clock.now()
  return stopsOf(computer).press(stopKey('chat', conversationId), at, async attempt => {
    if ((attempt.isLate || !leavesAtOnce) && (await isOver(computer, conversationId, at, attempt))) return
    try {
      await computer.core('session.cancel', { conversationId }, phone.newId())
    } catch (failure) {
      // A chat that is gone, or whose agent rests, is refused.
      if (deliveryAfter(failure) !== 'refused' || (await isWorking(computer, conversationId))) throw failure
    }
  })
}

async function isOver(computer: Computer, id: string, at: number, { untilTold }: Attempt): Promise<boolean> {
  const { live, phone } = computer
  await untilTold()
  if (!live.isTold) return false
  const thread = live.threads.get(await computer.threadIdFor(id))
  return !thread || !isBusy(thread, phone.clock.now()) || beganAfter(at, thread, phone)
}

async function isWorking(computer: Computer, id: string): Promise<boolean> {
  const thread = computer.live.threads.get(await computer.threadIdFor(id))
  return thread !== undefined && isBusy(thread, computer.phone.clock.now())
}
