// Ends the work of one chat: the work that the user saw when he pressed "Stop", and none that began since.
import type { Computer } from '../adapter/computer'
import { isBusy } from '../adapter/rows'
import { type Attempt, beganAfter, stopKey, stopsOf } from '../adapter/stops'
import { inTime } from '../clock'
import type { Done } from '../link/ask'
import { deliveryAfter, tooLate } from '../link/failures'

/** So long a new link may take to tell what runs now. */
const NEWS_MS = 3000

/** `pressedAt` is given for one that outlived the app. */
export function stopChat(computer: Computer, conversationId: string, pressedAt?: number): Promise<Done> {
  const { link, phone } = computer
  const leavesAtOnce = link.currentState === 'open' && pressedAt === undefined
  const at = pressedAt ?? phone.clock.now()
  return stopsOf(computer).press(stopKey('chat', conversationId), at, async attempt => {
    if (!leavesAtOnce && (await isOver(computer, conversationId, at, attempt))) return
    try {
      await computer.core('session.cancel', { conversationId }, phone.newId())
    } catch (failure) {
      // A chat that is gone, or whose agent rests, is refused.
      if (deliveryAfter(failure) !== 'refused' || (await isWorking(computer, conversationId))) throw failure
    }
  })
}

async function isOver(computer: Computer, id: string, at: number, { isTold }: Attempt): Promise<boolean> {
  const { live, phone } = computer
  await inTime(phone.clock, NEWS_MS, untilShell(live, isTold), tooLate).catch(() => {})
  if (!isTold()) return false
  const thread = live.threads.get(await computer.threadIdFor(id))
  return !thread || !isBusy(thread, phone.clock.now()) || beganAfter(at, thread, phone)
}

async function isWorking(computer: Computer, id: string): Promise<boolean> {
  const thread = computer.live.threads.get(await computer.threadIdFor(id))
  return thread !== undefined && isBusy(thread, computer.phone.clock.now())
}

function untilShell(live: Computer['live'], isSo: () => boolean): Promise<void> {
  return new Promise(resolve => {
    const look = () => {
      if (!isSo()) return
      stop()
      resolve()
    }
    const stop = live.onShell(look)
    look()
  })
}
