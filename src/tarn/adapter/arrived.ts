// Whether what the user said has arrived. It is asked before anything is said again: no computer has to notice that it
// heard the same before.
import { inTime, pause } from '../clock'
import { lastSaidAt } from '../conversation/busy'
import { deliveryAfter, Unconfirmed, unreachable } from '../link/failures'
import type { Thread } from '../live/records'
import { LISTS } from '../live/told'
import {
  id,
  ifAbsent,
  list,
  nullable,
  oneOf,
  optional,
  or,
  record,
  type Shaped,
  text,
} from '../shapes/shapes'
import type { Computer } from './computer'
import { CLOCKS_MS } from './stops'
import { ANSWER_MS, WAITING } from './untilKnown'

/** So long a computer may still tell how things stood before. */
const SETTLED_MS = 1300

/** Only what tells an attempt. Where that is odd the question fails: guessing would lose or double a message. */
const chatInFull = record({
  title: or(text, ''),
  archivedAt: nullable(text),
  runtimeMode: optional(text),
  interactionMode: optional(oneOf('default', 'plan')),
  messages: ifAbsent(list(record({ id, text: or(text, '') })), []),
  latestTurn: nullable(record({ turnId: optional(text) })),
})
const reply = ifAbsent(record({ thread: ifAbsent(chatInFull) }), {})

/**
 * What the computer has of the chat and of a message in it, which was said at that time of its clock; null when it does not
 * know the chat.
 */
export async function earlierAttempt(computer: Computer, threadId: string, messageId: string, saidAt = 0) {
  const { live, phone } = computer
  const { told } = live
  const isIn = (chat: { messages?: readonly { id: string }[] }) =>
    chat.messages?.some(({ id }) => id === messageId) ?? false
  const isShown = () => isIn(live.cached(threadId) ?? {})
  if (!isShown()) {
    const isHere = told.until(threadId).then(() => isShown() || new Promise<never>(() => {}))
    // Another window may have sent it just now.
    await Promise.race([isHere, untilSettled(computer, threadId, phone.clock.now())])
  }
  const [held, listed] = [live.cached(threadId), live.listed(threadId)]
  // A long chat takes a slow network longer than any message should wait, and mostly nobody has spoken there since.
  const isWhole = listed
    ? held && lastSaidAt(held) === lastSaidAt(listed)
    : !live.isTold && told.has(threadId)
  if (held && (isWhole || isShown())) return attemptIn(live.newest(threadId) ?? held, isShown())
  if (listed && lastSaidAt(listed) < saidAt - CLOCKS_MS) return attemptIn(listed, false)
  // One that is held is on its way already. Of one that was just deleted nothing would ever come.
  const chat = await (held && listed
    ? live.wholeThreadNow(threadId, ANSWER_MS).catch(unlessGone(computer, threadId))
    : chatNow(computer, threadId))
  return chat && attemptIn(chat, isIn(chat))
}

/** As the computer has it now; null when it has none. */
export async function chatNow(computer: Computer, threadId: string) {
  await untilSettled(computer, threadId)
  const question = { threadId }
  return computer
    .ask('orchestration.getThreadDetailSnapshot', question, reply, { timeoutMs: ANSWER_MS })
    .then(({ thread }) => thread ?? null)
    .catch(unlessGone(computer, threadId))
}

/** No to the question how a chat stands is none to what was said in it. */
const unlessGone = (computer: Computer, threadId: string) => (failure: unknown) => {
  if (deliveryAfter(failure) !== 'refused') throw failure
  // Some computers tell nothing of what they don't have. Others just don't say what they have.
  if (computer.live.isTold && !computer.live.threads.has(threadId)) return null
  throw new Unconfirmed()
}

/** In the lists, or in full. To ask anew would bring the answer behind both. */
function untilSettled(computer: Computer, threadId: string, since = 0): Promise<void> {
  const { live, phone, link } = computer
  const { told } = live
  const settle = async () => {
    const isTold = Promise.race([told.until(LISTS), told.until(threadId)])
    await inTime(phone.clock, WAITING.leavesWithinMs, isTold, unreachable)
    const unsettledMs = Math.max(told.servesSince, since) + SETTLED_MS - phone.clock.now()
    if (unsettledMs > 0) await pause(phone.clock, unsettledMs)
    // News may come haltingly.
    await computer.hearAll(WAITING.leavesWithinMs)
  }
  const settled = settle()
  link.holdLongChats(settled)
  return settled
}

const attemptIn = (chat: Shaped<typeof chatInFull> | Thread, hasMessage: boolean) => ({ ...chat, hasMessage })
