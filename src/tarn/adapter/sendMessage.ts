// Sends messages in existing chats: new ones, retries and edits. `startSession` sends the first message of a chat.
import { type AppMention, appMentionFields } from '../appChatReference'
import { buildConversation } from '../conversation/buildConversation'
import type { Conversation } from '../conversation/conversationTypes'
import { isThreadUpToDate } from '../conversation/threadBusyState'
import { groupByTurn } from '../conversation/turnGrouping'
import { isFromUser, isShownAs, replacePersonText } from '../conversation/userMessageDisplay'
import { ChatArchivedError, ChatGoneError, deliveryStatus, TarnRpcError } from '../link/requestErrors'
import { MAX_SEND_DELAY_MS } from '../link/requestTagKinds'
import { doneIf, type EmptyResponse } from '../link/validatedRequests'
import type { Thread, UploadedRef } from '../live/projectAndThreadRecords'
import { list, or, record, text } from '../shapes/shapes'
import { parseIsoTime } from '../tools/payloadValues'
import { copy, INTERRUPTED_TASK_CONTINUATION_PROMPT } from '../words/userFacingCopy'
import { type AttachmentToUpload, uploadAll } from './attachmentUploads'
import { withSyncedThread } from './chatRunSettings'
import type { ComputerClient } from './computerClient'
import { computerNow } from './computerNow'
import type { AgentRunSettings, DesktopCommand, UserMessage } from './desktopCommands'
import { ChangedOnComputerError, receivePendingMessages } from './expectUnchanged'
import { fetchChatThread, findEarlierAttempt } from './findEarlierAttempt'
import { retryUntilConfirmed, sendOnceAndCheck, WAIT_FOR_CONNECTION_OPTIONS } from './lostResponses'
import { CLOCK_TOLERANCE_MS, type StopCheck, waitForStops } from './pendingStops'
import { unavailableOnPhoneError } from './unavailableOnPhoneError'

export interface SendMessageParams {
  text?: string
  attachments?: readonly AttachmentToUpload[]
  /** "steer" adds the message to the running turn. */
  dispatchMode?: 'steer'
  messageId?: string
  appMention?: AppMention
  /** True if an earlier attempt may have reached the computer. */
  retry?: boolean
  /** When the user sent the message, by the computer's clock. */
  saidAt?: number
  /** Returns false if the user has taken the message back. */
  isWanted?: () => boolean
}

/**
 * With `retry`, first checks whether an earlier attempt has arrived. Throws `ChatGoneError` if the chat was deleted in
 * the meantime.
 */
export async function sendMessage(
  computer: ComputerClient,
  threadId: string,
  message: SendMessageParams,
  commandId: string,
): Promise<EmptyResponse> {
  const { messageId = commandId, saidAt: sentAt, retry } = message
  const requestedAt = computer.phone.clock.now()
  const checkOutcome = async () => {
    const earlier = await findEarlierAttempt(computer, threadId, messageId, sentAt)
    if (!earlier) throw new ChatGoneError()
    return doneIf(earlier.hasMessage)
  }
  if (retry && (await checkOutcome())) return {}
  const isFromOutbox = message.messageId !== undefined
  const messageToSend = { ...message, messageId, requestedAt, isDraftRestored: isFromOutbox }
  const send = () => sendToThread(computer, threadId, messageToSend, commandId)
  try {
    // Don't repeat messages from the outbox here, because the outbox does this itself.
    return await (isFromOutbox ? send() : retryUntilConfirmed(send, checkOutcome))
  } catch (failure) {
    if (deliveryStatus(failure) !== 'refused') throw failure
    const chat = await fetchChatThread(computer, threadId).catch(() => undefined)
    throw chat === null ? new ChatGoneError() : failure
  }
}

async function sendToThread(
  computer: ComputerClient,
  threadId: string,
  {
    text = '',
    attachments,
    dispatchMode,
    messageId = '',
    appMention,
    saidAt: sentAt,
    isWanted = () => true,
    requestedAt,
    isDraftRestored,
  }: SendMessageParams & Required<StopCheck>,
  commandId: string,
): Promise<EmptyResponse> {
  const files = await uploadAll(computer, threadId, attachments)
  const isNotStopped = await waitForStops(computer, { requestedAt, isDraftRestored })
  const message = createUserMessage(messageId, text, files, appMention)
  return withSyncedThread(computer, threadId, WAIT_FOR_CONNECTION_OPTIONS.sendWithinMs, (chat, options) => {
    if (!chat) throw unavailableOnPhoneError()
    if (sentAt !== undefined && parseIsoTime(chat.archivedAt) > sentAt) throw new ChatArchivedError()
    // Don't add the message to a turn that waits for approval, because this would refuse the approval. Don't interrupt
    // a turn that was started after the user sent the message, for example while the phone was offline. Without
    // `dispatchMode`, the message waits until the turn has ended.
    const canJoinTurn = !chat.hasPendingApprovals && !hasNewerTurn(chat, sentAt)
    const isSteering = dispatchMode === 'steer' && canJoinTurn
    const settings = computer.runSettings.effectiveSettings(chat)
    return computer.dispatch(
      { type: 'thread.turn.start', threadId, message, ...settings, ...(isSteering && { dispatchMode }) },
      commandId,
      { ...options, isWanted: () => isNotStopped() && options.isWanted() && isWanted(), once: true },
    )
  })
}

/** Whether the latest turn was certainly requested after `sentAt`. */
const hasNewerTurn = ({ latestTurn }: Thread, sentAt = Number.POSITIVE_INFINITY) =>
  parseIsoTime(latestTurn?.requestedAt) > sentAt + CLOCK_TOLERANCE_MS

export function createUserMessage(
  messageId: string,
  text: string,
  attachments: UploadedRef[],
  appMention: unknown,
): UserMessage {
  return { messageId, role: 'user', text, attachments, ...appMentionFields(appMention) }
}

/**
 * Sends a command that continues a chat, but only if the chat is still as the user saw it. Otherwise, throws
 * `ChangedOnComputerError`, because newer messages could be lost or cancelled work could continue.
 */
async function dispatchIfUnchanged(
  computer: ComputerClient,
  threadId: string,
  commandId: string,
  isNotStopped: () => boolean,
  isUnchanged: (now: Conversation, chat: Thread) => boolean,
  createCommand: (settings: AgentRunSettings, chat: Thread) => DesktopCommand,
): Promise<EmptyResponse> {
  const { live, phone, runSettings } = computer
  return withSyncedThread(computer, threadId, MAX_SEND_DELAY_MS, async (chat, options) => {
    await receivePendingMessages(computer, threadId, MAX_SEND_DELAY_MS)
    const [cachedThread, threadSummary] = [live.cached(threadId), live.threadSummaryIfSynced(threadId)]
    // Use the phone's copy of the thread if it ends like the one in the lists. Reading a long chat again would take too
    // long on a slow network.
    const isCacheCurrent = cachedThread && threadSummary && isThreadUpToDate(cachedThread, threadSummary)
    const fullThread = isCacheCurrent
      ? cachedThread
      : chat && (await live.getSyncedFullThread(threadId, options.sendWithinMs))
    if (!fullThread) throw unavailableOnPhoneError()
    if (!isUnchanged(buildConversation(fullThread, computerNow(phone)), fullThread))
      throw new ChangedOnComputerError()
    const command = createCommand(
      runSettings.effectiveSettings(live.threadSummaryIfSynced(threadId) ?? fullThread),
      fullThread,
    )
    const isWanted = () => isNotStopped() && options.isWanted()
    return computer.dispatch(command, commandId, { ...options, isWanted, once: true })
  })
}

export interface RetryTurnParams {
  /**
   * The computer's id of the last turn that was shown. Null if that turn has no id yet. Absent if the row with the
   * retry button doesn't know the id.
   */
  turnId?: string | null
  /** The phone's id of the last turn that was shown. */
  lastShown?: string
  /**
   * "resend" sends a message of the user again. With any other value, the agent continues where it was interrupted.
   */
  how: string
  /** The message to send again, even if others were sent since. By default, the last one. */
  messageId?: string
}

export const retryTurn = (
  computer: ComputerClient,
  threadId: string,
  { turnId, lastShown, how, messageId }: RetryTurnParams,
  commandId: string,
): Promise<EmptyResponse> =>
  sendFollowUp(
    computer,
    threadId,
    commandId,
    ({ turns }, chat) =>
      messageId
        ? chat.messages?.some(({ id }) => id === messageId) === true
        : (typeof turnId === 'string' || turns.at(-1)?.id === lastShown) &&
          // If the agent has started to work on the message since, don't send it again.
          (turnId === undefined || groupByTurn(chat).at(-1)?.turnId === turnId),
    ({ messages = [] }) => {
      if (how !== 'resend') return INTERRUPTED_TASK_CONTINUATION_PROMPT
      const message = messages.findLast(({ id, role }) => role === 'user' && (!messageId || id === messageId))
      if (!message?.text.trim() || message.attachments?.length) throw new TarnRpcError(copy.cannotResend)
      return message.text
    },
  )

/** Continues work that ended at a usage limit. */
export const resumeAfterUsageLimit = (
  computer: ComputerClient,
  threadId: string,
  token: string,
  commandId: string,
) =>
  sendFollowUp(
    computer,
    threadId,
    commandId,
    ({ usageLimit }) => usageLimit?.token === token,
    () => INTERRUPTED_TASK_CONTINUATION_PROMPT,
  )

async function sendFollowUp(
  computer: ComputerClient,
  threadId: string,
  commandId: string,
  isUnchanged: (now: Conversation, chat: Thread) => boolean,
  createText: (chat: Thread) => string,
): Promise<EmptyResponse> {
  const isNotStopped = await waitForStops(computer)
  // The message has the id of the command. If several windows send the same command, only one message is created.
  const messageId = commandId
  return retryUntilConfirmed(
    () =>
      dispatchIfUnchanged(computer, threadId, commandId, isNotStopped, isUnchanged, (settings, chat) => ({
        type: 'thread.turn.start',
        threadId,
        message: createUserMessage(messageId, createText(chat), [], undefined),
        ...settings,
      })),
    async () => doneIf((await findEarlierAttempt(computer, threadId, messageId))?.hasMessage === true),
  )
}

export interface EditMessageParams {
  messageId: string
  /** The new text, as the chat shows it. Parts of the message that the chat hides are kept. */
  text?: string
  /** The old text, as the user saw it. If the message has a different text now, it isn't replaced. */
  seenText?: string
}

export async function editAndResend(
  computer: ComputerClient,
  threadId: string,
  { messageId, text = '', seenText }: EditMessageParams,
  commandId: string,
): Promise<EmptyResponse> {
  if (!text.trim()) throw unavailableOnPhoneError()
  const isNotStopped = await waitForStops(computer)
  /** Whether the user has written nothing after this message, and hasn't changed it at the computer. */
  const isUnchanged = ({ turns }: Conversation, { messages = [] }: Thread) => {
    const items = turns.flatMap(turn => turn.items)
    if (items.findLast(isFromUser)?.id !== messageId) return false
    // An edited message may keep its id, so compare the text.
    const currentText = messages.find(({ id }) => id === messageId)?.text ?? ''
    return seenText === undefined || isShownAs(currentText, seenText)
  }
  let threadBeforeEdit: Thread | undefined
  let newText = ''
  const edit = () =>
    dispatchIfUnchanged(computer, threadId, commandId, isNotStopped, isUnchanged, (settings, chat) => {
      threadBeforeEdit = chat
      const message = chat.messages?.find(({ id }) => id === messageId)
      newText = replacePersonText(message?.text ?? '', text.trim()).trim()
      return { type: 'thread.message.edit-and-resend', threadId, messageId, text: newText, ...settings }
    })
  /**
   * Whether the new text has replaced the message and everything after it. This is hard to see, because the message may
   * have kept its id, and the user may not have changed the text.
   */
  const checkOutcome = async () => {
    // Nothing was sent, because the chat couldn't be read.
    if (!threadBeforeEdit) return null
    const { messages = [], latestTurn } = (await fetchChatThread(computer, threadId)) ?? {}
    const lastMessageBeforeEdit = threadBeforeEdit?.messages?.at(-1)
    const isResent =
      lastMessageBeforeEdit?.text !== newText || latestTurn?.turnId !== threadBeforeEdit?.latestTurn?.turnId
    const isReplaced =
      !messages.some(({ id }) => id === lastMessageBeforeEdit?.id) ||
      (lastMessageBeforeEdit?.id === messageId && isResent)
    const index = threadBeforeEdit?.messages?.findIndex(({ id }) => id === messageId)
    return doneIf(isReplaced && messages.slice(index).some(({ text }) => text === newText))
  }
  const result = await sendOnceAndCheck(computer.phone.clock, edit, checkOutcome).catch(async failure => {
    if (deliveryStatus(failure) !== 'refused') throw failure
    const chat = await fetchChatThread(computer, threadId).catch(() => ({ messages: [{ id: messageId }] }))
    if (!chat) throw new ChatGoneError('This chat is no longer on your computer.')
    throw chat.messages.some(({ id }) => id === messageId) ? failure : new ChangedOnComputerError()
  })
  if (threadBeforeEdit) computer.live.removeMessagesReplacedByEdit(messageId, threadBeforeEdit)
  return result
}

export type DeliveryState = 'ok' | 'uncertain' | 'failed'

const deliveryBlockersShape = list(record({ state: or(text, '') }))

/**
 * Whether the agent's provider has received the last messages. Returns "ok" if the computer doesn't know, so that the
 * user isn't warned without a reason.
 */
export async function readDeliveryState(computer: ComputerClient, threadId: string): Promise<DeliveryState> {
  const payload = { threadId, limit: 5 }
  const request = computer.query('orchestration.listProviderDeliveryBlockers', payload, deliveryBlockersShape)
  const states = (await request.catch(() => [])).map(({ state }) => state)
  if (states.includes('dead')) return 'failed'
  return states.includes('uncertain') ? 'uncertain' : 'ok'
}
