// What the user says, on its way into a chat: new messages, repeated ones, changed ones.
import { type AppMention, appMentionFields } from '../appChatReference'
import { buildConversation } from '../conversation/buildConversation'
import { includesLatestTurn } from '../conversation/busy'
import { groupByTurn } from '../conversation/threadGrouping'
import type { Conversation } from '../conversation/types'
import { isFromUser } from '../conversation/userText'
import { copy, INTERRUPTED_TASK_CONTINUATION_PROMPT } from '../copy'
import { doneIf, type EmptyResponse } from '../link/checkedLink'
import { ChatArchivedError, ChatGoneError, deliveryStatus, TarnRpcError } from '../link/failures'
import { MAX_SEND_DELAY_MS } from '../link/requestKinds'
import type { Thread, UploadedRef } from '../live/records'
import { list, or, record, text } from '../shapes/shapes'
import { parseIsoTime } from '../tools/payloadValues'
import { withSyncedThread } from './chatRunSettings'
import type { Computer } from './computer'
import type { AgentRunSettings, DesktopCommand, UserMessage } from './desktopCommands'
import { ChangedSinceSeenError } from './expectUnchanged'
import { fetchChatThread, findEarlierAttempt } from './findEarlierAttempt'
import { retryUntilConfirmed, sendOnceAndCheck, WAIT_FOR_LINK_OPTIONS } from './lostResponses'
import { waitForStops } from './pendingStops'
import { unavailableError } from './unavailableError'
import { type AttachmentToUpload, uploadAll } from './uploads'

export interface SendMessageParams {
  text?: string
  attachments?: readonly AttachmentToUpload[]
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
  message: SendMessageParams,
  commandId: string,
): Promise<EmptyResponse> {
  const { messageId = commandId, saidAt, retry } = message
  const checkOutcome = async () => {
    const earlier = await findEarlierAttempt(computer, threadId, messageId, saidAt)
    if (!earlier) throw new ChatGoneError()
    return doneIf(earlier.hasMessage)
  }
  if (retry && (await checkOutcome())) return {}
  const isFromOutbox = message.messageId !== undefined
  const sent = { ...message, messageId, isDraftRestored: isFromOutbox }
  const send = () => sendToThread(computer, threadId, sent, commandId)
  try {
    // What waits in the outbox goes again from there.
    return await (isFromOutbox ? send() : retryUntilConfirmed(send, checkOutcome))
  } catch (failure) {
    if (deliveryStatus(failure) !== 'refused') throw failure
    const chat = await fetchChatThread(computer, threadId).catch(() => undefined)
    throw chat === null ? new ChatGoneError() : failure
  }
}

async function sendToThread(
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
  }: SendMessageParams & { isDraftRestored: boolean },
  commandId: string,
): Promise<EmptyResponse> {
  const files = await uploadAll(computer, threadId, attachments)
  await waitForStops(computer, { isDraftRestored })
  const message = createUserMessage(messageId, text, files, appMention)
  return withSyncedThread(computer, threadId, WAIT_FOR_LINK_OPTIONS.sendWithinMs, (chat, options) => {
    if (!chat) throw unavailableError()
    if (saidAt !== undefined && parseIsoTime(chat.archivedAt) > saidAt) throw new ChatArchivedError()
    // Joining a turn that waits for consent would refuse it and end the turn: the message waits behind it.
    const isSteering = dispatchMode === 'steer' && !chat.hasPendingApprovals
    const settings = computer.runSettings.effectiveSettings(chat)
    return computer.dispatch(
      { type: 'thread.turn.start', threadId, message, ...settings, ...(isSteering && { dispatchMode }) },
      commandId,
      { ...options, isWanted: () => options.isWanted() && isWanted(), once: true },
    )
  })
}

export function createUserMessage(
  messageId: string,
  text: string,
  attachments: UploadedRef[],
  appMention: unknown,
): UserMessage {
  return { messageId, role: 'user', text, attachments, ...appMentionFields(appMention) }
}

/**
 * For what takes up a chat where the user saw it stand: whatever was said in it since would be lost, or taken up though it
 * was called off. It leaves at once or not at all, and fails with `ChangedSinceSeenError` where the chat went on.
 */
async function dispatchIfUnchanged(
  computer: Computer,
  threadId: string,
  commandId: string,
  isUnchanged: (now: Conversation, chat: Thread) => boolean,
  createCommand: (settings: AgentRunSettings, chat: Thread) => DesktopCommand,
): Promise<EmptyResponse> {
  const { live, phone, runSettings } = computer
  return withSyncedThread(computer, threadId, MAX_SEND_DELAY_MS, async (chat, options) => {
    await computer.receivePendingEvents(MAX_SEND_DELAY_MS)
    const [cached, listed] = [live.cached(threadId), live.threadSummaryIfSynced(threadId)]
    // To read a long chat anew takes a slow network longer than anybody waits, and its end is enough.
    const isCacheCurrent = cached && listed && includesLatestTurn(cached, listed)
    const fullThread = isCacheCurrent
      ? cached
      : chat && (await live.getSyncedFullThread(threadId, options.sendWithinMs))
    if (!fullThread) throw unavailableError()
    if (!isUnchanged(buildConversation(fullThread, phone.clock.now()), fullThread))
      throw new ChangedSinceSeenError()
    const command = createCommand(
      runSettings.effectiveSettings(live.threadSummaryIfSynced(threadId) ?? fullThread),
      fullThread,
    )
    return computer.dispatch(command, commandId, { ...options, once: true })
  })
}

export interface RetryTurnParams {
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
  { turnId, lastShown, how }: RetryTurnParams,
  commandId: string,
): Promise<EmptyResponse> =>
  sendFollowUp(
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
export const resumeAfterUsageLimit = (
  computer: Computer,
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
  computer: Computer,
  threadId: string,
  commandId: string,
  isUnchanged: (now: Conversation, chat: Thread) => boolean,
  createText: (chat: Thread) => string,
): Promise<EmptyResponse> {
  await waitForStops(computer)
  // The same command says the same message, whichever window sends it.
  const messageId = commandId
  return retryUntilConfirmed(
    () =>
      dispatchIfUnchanged(computer, threadId, commandId, isUnchanged, (settings, chat) => ({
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
  text?: string
}

export async function editAndResend(
  computer: Computer,
  threadId: string,
  { messageId, text = '' }: EditMessageParams,
  commandId: string,
): Promise<EmptyResponse> {
  const newText = text.trim()
  if (!newText) throw unavailableError()
  await waitForStops(computer)
  /** The user has said nothing more since. */
  const isLastUserMessage = ({ turns }: Conversation) => {
    const items = turns.flatMap(turn => turn.items)
    return items.findLast(isFromUser)?.id === messageId
  }
  let before: Thread | undefined
  const edit = () =>
    dispatchIfUnchanged(computer, threadId, commandId, isLastUserMessage, (settings, chat) => {
      before = chat
      return { type: 'thread.message.edit-and-resend', threadId, messageId, text: newText, ...settings }
    })
  /** Its words stand in place of all that followed. The message may have kept its id, and be said again as it was. */
  const isDone = async () => {
    const { messages = [], latestTurn } = (await fetchChatThread(computer, threadId)) ?? {}
    const last = before?.messages?.at(-1)
    const isResent = last?.text !== newText || latestTurn?.turnId !== before?.latestTurn?.turnId
    const isReplaced = !messages.some(({ id }) => id === last?.id) || (last?.id === messageId && isResent)
    const index = before?.messages?.findIndex(({ id }) => id === messageId)
    return doneIf(isReplaced && messages.slice(index).some(({ text }) => text === newText))
  }
  const done = await sendOnceAndCheck(computer.phone.clock, edit, isDone).catch(async failure => {
    if (deliveryStatus(failure) !== 'refused') throw failure
    const chat = await fetchChatThread(computer, threadId).catch(() => ({ messages: [{ id: messageId }] }))
    if (!chat) throw new ChatGoneError('This chat is no longer on your computer.')
    throw chat.messages.some(({ id }) => id === messageId) ? failure : new ChangedSinceSeenError()
  })
  if (before) computer.live.removeReplacedMessages(messageId, before)
  return done
}

export type DeliveryState = 'ok' | 'uncertain' | 'failed'

const blockers = list(record({ state: or(text, '') }))

/** Whether the agent's provider got what was sent. Not knowing counts as well: a doubt must be founded. */
export async function readDeliveryState(computer: Computer, threadId: string): Promise<DeliveryState> {
  const payload = { threadId, limit: 5 }
  const request = computer.query('orchestration.listProviderDeliveryBlockers', payload, blockers)
  const states = (await request.catch(() => [])).map(({ state }) => state)
  if (states.includes('dead')) return 'failed'
  return states.includes('uncertain') ? 'uncertain' : 'ok'
}
