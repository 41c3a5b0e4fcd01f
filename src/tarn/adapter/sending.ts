// What the user says, on its way into a chat: new messages, repeated ones, changed ones.
import { type AppMention, appMentionFields } from '../appChatReference'
import { copy, INTERRUPTED_TASK_CONTINUATION_PROMPT } from '../copy'
import type { Done } from '../link/ask'
import { ChatGone, deliveryAfter, TarnRpcError, Unconfirmed } from '../link/failures'
import type { Thread, UploadedRef } from '../live/records'
import { id, ifAbsent, list, nullable, or, record, text } from '../shapes/shapes'
import { timeOf } from '../tools/payload'
import type { Computer } from './computer'
import type { UserMessage } from './desktopCommands'
import { afterStops } from './stops'
import { unavailable } from './unavailable'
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
}

/**
 * What is refused may be there from an earlier attempt, and its chat may have been deleted while it waited for the
 * computer.
 */
export async function sendMessage(
  computer: Computer,
  threadId: string,
  message: OutgoingText,
  commandId: string,
): Promise<Record<never, never>> {
  try {
    return await sendInto(computer, threadId, message, commandId)
  } catch (failure) {
    if (deliveryAfter(failure) !== 'refused') throw failure
    const { messageId = '', retry } = message
    const earlier = await earlierAttempt(computer, threadId, messageId).catch(unknown => {
      throw retry ? unknown : failure
    })
    if (earlier?.hasMessage) return {}
    throw earlier ? failure : new ChatGone()
  }
}

async function sendInto(
  computer: Computer,
  threadId: string,
  { text = '', attachments, dispatchMode, messageId, appMention, retry }: OutgoingText,
  commandId: string,
): Promise<Record<never, never>> {
  const thread = computer.live.threads.get(threadId) ?? (await computer.live.thread(threadId))
  if (!thread) throw unavailable()
  if (retry && messageId && (await earlierAttempt(computer, threadId, messageId))?.hasMessage) return {}
  const settings = runSettings(computer, thread)
  const files = await uploadAll(computer, threadId, attachments)
  await afterStops(computer, threadId)
  // Joining a turn that waits for consent would refuse it and end the turn: the message waits behind it.
  const joins = dispatchMode === 'steer' && !computer.live.threads.get(threadId)?.hasPendingApprovals
  await computer.dispatch(
    {
      type: 'thread.turn.start',
      threadId,
      message: userMessage(messageId || computer.phone.newId(), text, files, appMention),
      ...settings,
      ...(joins && { dispatchMode }),
    },
    commandId,
    // What waits in the outbox is looked for before it goes again.
    { once: messageId !== undefined },
  )
  return {}
}

/** Only what tells an attempt. Where that is odd the question fails: guessing would lose or double a message. */
const messagesOf = record({
  projectId: id,
  archivedAt: nullable(text),
  messages: ifAbsent(list(record({ id })), []),
})
const attempt = ifAbsent(record({ thread: ifAbsent(messagesOf) }), {})

/** What the computer has of the chat and of a message in it; null when it does not know the chat. */
export async function earlierAttempt(computer: Computer, threadId: string, messageId: string) {
  // Asked for whole: what the phone holds of a thread may be older than the attempt.
  const question = { threadId }
  const reply = await computer
    .ask('orchestration.getThreadDetailSnapshot', question, attempt)
    .catch(failure => {
      // A computer that doesn't say what it has doesn't say no to the message.
      throw deliveryAfter(failure) === 'refused' ? new Unconfirmed() : failure
    })
  const { thread } = reply
  if (!thread) return null
  const hasMessage = thread.messages.some(message => message.id === messageId)
  return { projectId: thread.projectId, hasMessage, archivedAt: timeOf(thread.archivedAt) }
}

export function userMessage(
  messageId: string,
  text: string,
  attachments: UploadedRef[],
  appMention: unknown,
): UserMessage {
  return { messageId, role: 'user', text, attachments, ...appMentionFields(appMention) }
}

/** A chat goes on with what it ran with before. */
export function runSettings(computer: Computer, thread: Thread) {
  return {
    modelSelection: computer.choices.resolveManagedModelSelection(thread.modelSelection),
    runtimeMode: thread.runtimeMode,
    interactionMode: thread.interactionMode ?? 'default',
  }
}

/** Asks the agent to go on where it was interrupted. */
export function continueWork(computer: Computer, threadId: string, commandId: string) {
  return sendInto(computer, threadId, { text: INTERRUPTED_TASK_CONTINUATION_PROMPT }, commandId)
}

/** Says the last thing again that the user said. */
export async function resendLast(computer: Computer, threadId: string, commandId: string) {
  const thread = await threadInFull(computer, threadId)
  const last = thread?.messages?.findLast(message => message.role === 'user')
  if (!last?.text.trim() || last.attachments?.length) throw new TarnRpcError(copy.cannotResend)
  return sendInto(computer, threadId, { text: last.text }, commandId)
}

export interface Edit {
  messageId: string
  text?: string
  /** An earlier attempt may have reached the computer. */
  retry?: boolean
}

export async function editAndResend(
  computer: Computer,
  threadId: string,
  { messageId, text = '', retry }: Edit,
  commandId: string,
): Promise<Done> {
  const earlier = retry ? await earlierAttempt(computer, threadId, messageId) : null
  // The edited message has taken the place of this one.
  if (earlier && !earlier.hasMessage) return {}
  const thread = await threadInFull(computer, threadId)
  const words = text.trim()
  if (!thread || !words) throw unavailable()
  const settings = runSettings(computer, thread)
  await afterStops(computer, threadId)
  return computer.dispatch(
    { type: 'thread.message.edit-and-resend', threadId, messageId, text: words, ...settings },
    commandId,
  )
}

/** The shell's record of a thread has no messages. */
export async function threadInFull(computer: Computer, threadId: string): Promise<Thread | null> {
  return computer.live.cached(threadId) ?? computer.live.thread(threadId)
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
