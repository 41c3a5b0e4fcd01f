// What the user says, on its way into a chat: new messages, repeated ones, changed ones.
import { type AppMention, appMentionFields } from '../appChatReference'
import { buildConversation } from '../conversation/buildConversation'
import { endsAlike } from '../conversation/busy'
import { groupByTurn } from '../conversation/grouping'
import type { Conversation } from '../conversation/types'
import { isSaidByUser } from '../conversation/userText'
import { copy, INTERRUPTED_TASK_CONTINUATION_PROMPT } from '../copy'
import { type Done, doneIf } from '../link/ask'
import { ChatArchived, ChatGone, deliveryAfter, TarnRpcError } from '../link/failures'
import { AT_ONCE_MS } from '../link/requestKinds'
import type { Thread, UploadedRef } from '../live/records'
import { list, or, record, text } from '../shapes/shapes'
import { timeOf } from '../tools/payload'
import { chatNow, earlierAttempt } from './arrived'
import { ChangedSince } from './asSeen'
import type { Computer } from './computer'
import type { DesktopCommand, RunSettings, UserMessage } from './desktopCommands'
import { withChatNow } from './runsWith'
import { afterStops } from './stops'
import { unavailable } from './unavailable'
import { untilMade, untilSet, WAITING } from './untilKnown'
import { uploadAll, type WireAttachment } from './uploads'

export interface OutgoingText {
  text?: string
  attachments?: readonly WireAttachment[]
  /** "steer" joins the running turn. */
  dispatchMode?: 'steer'
  messageId?: string
  appMention?: AppMention
  /** An earlier attempt may have reached the computer. */
  retry?: boolean
  /** When it was said, by the computer's clock. */
  saidAt?: number
  /** It was not taken back meanwhile. */
  isWanted?: () => boolean
}

/** What may have arrived is looked for first. Its chat may have been deleted while it waited for the computer. */
export async function sendMessage(
  computer: Computer,
  threadId: string,
  message: OutgoingText,
  commandId: string,
): Promise<Done> {
  const { messageId = commandId, saidAt, retry } = message
  const look = async () => {
    const earlier = await earlierAttempt(computer, threadId, messageId, saidAt)
    if (!earlier) throw new ChatGone()
    return doneIf(earlier.hasMessage)
  }
  if (retry && (await look())) return {}
  const isFromOutbox = message.messageId !== undefined
  const sent = { ...message, messageId, isDraftRestored: isFromOutbox }
  const send = () => sendInto(computer, threadId, sent, commandId)
  try {
    // What waits in the outbox goes again from there.
    return await (isFromOutbox ? send() : untilMade(send, look))
  } catch (failure) {
    if (deliveryAfter(failure) !== 'refused') throw failure
    const chat = await chatNow(computer, threadId).catch(() => undefined)
    throw chat === null ? new ChatGone() : failure
  }
}

async function sendInto(
  computer: Computer,
  threadId: string,
  {
    text = '',
    attachments,
    dispatchMode,
    messageId = '',
    appMention,
    saidAt,
    isWanted = () => true,
    isDraftRestored,
  }: OutgoingText & { isDraftRestored: boolean },
  commandId: string,
): Promise<Done> {
  const files = await uploadAll(computer, threadId, attachments)
  await afterStops(computer, { isDraftRestored })
  const message = userMessage(messageId, text, files, appMention)
  return withChatNow(computer, threadId, WAITING.leavesWithinMs, (chat, options) => {
    if (!chat) throw unavailable()
    if (saidAt !== undefined && timeOf(chat.archivedAt) > saidAt) throw new ChatArchived()
    // Joining a turn that waits for consent would refuse it and end the turn: the message waits behind it.
    const joins = dispatchMode === 'steer' && !chat.hasPendingApprovals
    const settings = computer.runsWith.over(chat)
    return computer.dispatch(
      { type: 'thread.turn.start', threadId, message, ...settings, ...(joins && { dispatchMode }) },
      commandId,
      { ...options, isWanted: () => options.isWanted() && isWanted(), once: true },
    )
  })
}

export function userMessage(
  messageId: string,
  text: string,
  attachments: UploadedRef[],
  appMention: unknown,
): UserMessage {
  return { messageId, role: 'user', text, attachments, ...appMentionFields(appMention) }
}

/**
 * For what takes up a chat where the user saw it stand: whatever was said in it since would be lost, or taken up though it
 * was called off. It leaves at once or not at all, and fails with `ChangedSince` where the chat went on.
 */
async function takeUp(
  computer: Computer,
  threadId: string,
  commandId: string,
  isAsSeen: (now: Conversation, chat: Thread) => boolean,
  commandOf: (settings: RunSettings, chat: Thread) => DesktopCommand,
): Promise<Done> {
  const { live, phone, runsWith } = computer
  return withChatNow(computer, threadId, AT_ONCE_MS, async (chat, options) => {
    await computer.hearAll(AT_ONCE_MS)
    const [held, listed] = [live.cached(threadId), live.listed(threadId)]
    // To read a long chat anew takes a slow network longer than anybody waits, and its end is enough.
    const isHeldEnough = held && listed && endsAlike(held, listed)
    const whole = isHeldEnough ? held : chat && (await live.wholeThreadNow(threadId, options.leavesWithinMs))
    if (!whole) throw unavailable()
    if (!isAsSeen(buildConversation(whole, phone.clock.now()), whole)) throw new ChangedSince()
    const command = commandOf(runsWith.over(live.listed(threadId) ?? whole), whole)
    return computer.dispatch(command, commandId, { ...options, once: true })
  })
}

export interface Retry {
  /** The computer's name for the last turn that was shown: null where it has none yet, absent where its row has none. */
  turnId?: string | null
  /** The id under which it was shown. */
  lastShown?: string
  /** "resend" says the last thing again that the user said; otherwise the agent goes on where it was interrupted. */
  how: string
}

export const retryTurn = (
  computer: Computer,
  threadId: string,
  { turnId, lastShown, how }: Retry,
  commandId: string,
): Promise<Done> =>
  sayMore(
    computer,
    threadId,
    commandId,
    ({ turns }, chat) =>
      (typeof turnId === 'string' || turns.at(-1)?.id === lastShown) &&
      // What an agent has taken up since isn't said twice.
      (turnId === undefined || groupByTurn(chat).at(-1)?.turnId === turnId),
    ({ messages = [] }) => {
      if (how !== 'resend') return INTERRUPTED_TASK_CONTINUATION_PROMPT
      const last = messages.findLast(message => message.role === 'user')
      if (!last?.text.trim() || last.attachments?.length) throw new TarnRpcError(copy.cannotResend)
      return last.text
    },
  )

/** Goes on where a limit ended the work. */
export const resumeAfterLimit = (computer: Computer, threadId: string, token: string, commandId: string) =>
  sayMore(
    computer,
    threadId,
    commandId,
    ({ usageLimit }) => usageLimit?.token === token,
    () => INTERRUPTED_TASK_CONTINUATION_PROMPT,
  )

async function sayMore(
  computer: Computer,
  threadId: string,
  commandId: string,
  isAsSeen: (now: Conversation, chat: Thread) => boolean,
  textIn: (chat: Thread) => string,
): Promise<Done> {
  await afterStops(computer)
  // The same command says the same message, whichever window sends it.
  const messageId = commandId
  return untilMade(
    () =>
      takeUp(computer, threadId, commandId, isAsSeen, (settings, chat) => ({
        type: 'thread.turn.start',
        threadId,
        message: userMessage(messageId, textIn(chat), [], undefined),
        ...settings,
      })),
    async () => doneIf((await earlierAttempt(computer, threadId, messageId))?.hasMessage === true),
  )
}

export interface Edit {
  messageId: string
  text?: string
}

export async function editAndResend(
  computer: Computer,
  threadId: string,
  { messageId, text = '' }: Edit,
  commandId: string,
): Promise<Done> {
  const words = text.trim()
  if (!words) throw unavailable()
  await afterStops(computer)
  /** The user has said nothing more since. */
  const isLastSaid = ({ turns }: Conversation) => {
    const items = turns.flatMap(turn => turn.items)
    return items.findLast(isSaidByUser)?.id === messageId
  }
  let before: Thread | undefined
  const edit = () =>
    takeUp(computer, threadId, commandId, isLastSaid, (settings, chat) => {
      before = chat
      return { type: 'thread.message.edit-and-resend', threadId, messageId, text: words, ...settings }
    })
  /** Its words stand in place of all that followed. The message may have kept its id, and be said again as it was. */
  const isDone = async () => {
    const { messages = [], latestTurn } = (await chatNow(computer, threadId)) ?? {}
    const last = before?.messages?.at(-1)
    const isSaidAnew = last?.text !== words || latestTurn?.turnId !== before?.latestTurn?.turnId
    const isReplaced = !messages.some(({ id }) => id === last?.id) || (last?.id === messageId && isSaidAnew)
    const place = before?.messages?.findIndex(({ id }) => id === messageId)
    return doneIf(isReplaced && messages.slice(place).some(({ text }) => text === words))
  }
  const done = await untilSet(computer.phone.clock, edit, isDone).catch(async failure => {
    if (deliveryAfter(failure) !== 'refused') throw failure
    const chat = await chatNow(computer, threadId).catch(() => ({ messages: [{ id: messageId }] }))
    if (!chat) throw new ChatGone('This chat is no longer on your computer.')
    throw chat.messages.some(({ id }) => id === messageId) ? failure : new ChangedSince()
  })
  if (before) computer.live.takeOut(messageId, before)
  return done
}

export type DeliveryState = 'ok' | 'uncertain' | 'failed'

const blockers = list(record({ state: or(text, '') }))

/** Whether the agent's provider got what was sent. Not knowing counts as well: a doubt must be founded. */
export async function deliveryOf(computer: Computer, threadId: string): Promise<DeliveryState> {
  const question = { threadId, limit: 5 }
  const request = computer.ask('orchestration.listProviderDeliveryBlockers', question, blockers)
  const states = (await request.catch(() => [])).map(({ state }) => state)
  if (states.includes('dead')) return 'failed'
  return states.includes('uncertain') ? 'uncertain' : 'ok'
}
