// The adapter's own methods. They receive the ids of the desktop's threads as `conversationId`.

import type { EmptyResponse } from '../link/validatedRequests'
import { modelCatalog } from '../models/modelCatalog'
import { accountUsage } from '../usage/accountUsage'
import { answerQuestion } from './answerQuestion'
import {
  type AttachmentToUpload,
  type AttachmentUploadOptions,
  cancelUpload,
  uploadOne,
} from './attachmentUploads'
import type { ComputerClient } from './computerClient'
import {
  type ComputerMethodsByName,
  type ConversationIdParams,
  findMethodHandler,
  type MethodHandler,
} from './computerFeatureModule'
import { computerNow } from './computerNow'
import { olderTurns, readConversation } from './conversations'
import { expectNoNewMessagesIn } from './expectUnchanged'
import { findEarlierAttempt } from './findEarlierAttempt'
import { readWorkspaceCatalog } from './readWorkspaceCatalog'
import {
  type EditMessageParams,
  editAndResend,
  type RetryTurnParams,
  readDeliveryState,
  resumeAfterUsageLimit,
  retryTurn,
  type SendMessageParams,
  sendMessage,
} from './sendMessage'
import { archiveSession, configureSession, forkSession, pinSession } from './sessionChanges'
import { searchSessions, sessionPage } from './sessionLists'
import { compactThread, getInlineVisual, listProviderCommands } from './slashCommandsAndVisuals'
import { startSession } from './startSession'
import { unavailableOnPhoneError } from './unavailableOnPhoneError'
import type { WithLastMessageTime } from './workspaceCatalog'

/**
 * Maps each method name to its handler, which receives the computer, the parameters and, where it
 * sends a command, the command id. The inline handlers mostly translate: they take
 * `conversationId` out of the parameters, so that the rest can be passed on as the message, edit
 * or options, or rename it to the `threadId` that commands expect. For `conversation.older`, a
 * missing `limit` becomes 20, and 0 or -5 becomes 1, but there is no upper limit here. `satisfies`
 * checks the entries without widening them, so the exact names and parameter types are kept.
 */
const CORE_METHOD_HANDLERS = {
  // ---- Lists
  'workspace.list': readWorkspaceCatalog,
  'sessions.list': sessionPage,
  'sessions.search': searchSessions,

  // ---- Reading conversations
  'conversation.read': (computer: ComputerClient, { conversationId }: ConversationIdParams) =>
    readConversation(computer, conversationId),
  'conversation.older': (
    computer: ComputerClient,
    { conversationId, before = '', limit = 20 }: ConversationIdParams & { before?: string; limit?: number },
  ) => olderTurns(computer, conversationId, before, Math.max(1, limit)),

  /**
   * Whether the computer has the conversation, even if it is archived. With `messageId`, whether the conversation
   * contains this message.
   */
  'conversation.isThere': async (
    computer: ComputerClient,
    { conversationId, messageId, saidAt }: ConversationIdParams & { messageId?: string; saidAt?: number },
  ) => {
    // `messageId` and `saidAt` are optional and are passed on even if they are undefined. If the
    // search fails, its error reaches the caller instead of turning into `false`. This keeps the
    // difference between "the computer doesn't have it" and "nobody could tell", which matters to
    // a caller that decides from the answer whether to send something again.
    const attempt = await findEarlierAttempt(computer, conversationId, messageId, saidAt)
    // Without a `messageId`, it is enough that the conversation was found. With one, the message
    // must have been found, too: a conversation that exists but lacks the message gives `false`,
    // just like a conversation that doesn't exist. The null check has to come first, because
    // `hasMessage` can't be read from a missing attempt.
    return attempt !== null && (messageId === undefined || attempt.hasMessage)
  },

  // ---- Sending messages
  'conversation.send': (
    computer: ComputerClient,
    { conversationId, ...message }: ConversationIdParams & SendMessageParams,
    commandId: string,
  ) => sendMessage(computer, conversationId, message, commandId),
  'session.start': startSession,
  'session.retry': (
    computer: ComputerClient,
    { conversationId, ...retry }: ConversationIdParams & RetryTurnParams,
    commandId: string,
  ) => retryTurn(computer, conversationId, retry, commandId),
  'session.editAndResend': (
    computer: ComputerClient,
    { conversationId, ...edit }: ConversationIdParams & EditMessageParams,
    commandId: string,
  ) => editAndResend(computer, conversationId, edit, commandId),
  'session.delivery': (computer: ComputerClient, { conversationId }: ConversationIdParams) =>
    readDeliveryState(computer, conversationId),
  'session.answerQuestion': answerQuestion,
  /** Questions of this computer don't expire, so there is nothing to send. */
  'session.keepQuestionOpen': (_: ComputerClient, __: ConversationIdParams & { requestId: string }) => ({}),
  'session.resumeUsage': (
    computer: ComputerClient,
    { conversationId, token }: ConversationIdParams & { token: string },
    commandId: string,
  ) => resumeAfterUsageLimit(computer, conversationId, token, commandId),
  'session.resumeUsageAtReset': (
    _: ComputerClient,
    __: ConversationIdParams & { token: string; enabled: boolean },
  ): Promise<EmptyResponse> => Promise.reject(unavailableOnPhoneError()),

  // ---- Uploading attachments
  'attachment.upload': (
    computer: ComputerClient,
    {
      conversationId,
      attachment,
      ...options
    }: ConversationIdParams & { attachment: AttachmentToUpload } & AttachmentUploadOptions,
  ) => uploadOne(computer, conversationId, attachment, options),
  'attachment.cancel': (computer: ComputerClient, { attachmentId }: { attachmentId: string }) =>
    cancelUpload(computer, attachmentId),

  // ---- Changing a chat

  /** Sends a single request. Screens use the method in `chatStopMethods.ts`, which repeats it until it is confirmed. */
  'session.cancel': (
    computer: ComputerClient,
    { conversationId: threadId }: ConversationIdParams,
    commandId: string,
  ) =>
    computer.dispatch({ type: 'thread.turn.interrupt', threadId, requestedBy: 'user' }, commandId, {
      once: true,
    }),
  'session.stopTask': (
    computer: ComputerClient,
    { conversationId: threadId, taskId }: ConversationIdParams & { taskId: string },
    commandId: string,
  ) => computer.dispatch({ type: 'thread.task.stop', threadId, taskId }, commandId),
  'session.fork': forkSession,
  'session.configure': configureSession,
  'session.rename': (
    computer: ComputerClient,
    { conversationId: threadId, title }: ConversationIdParams & { title: string },
    commandId: string,
  ) => computer.dispatch({ type: 'thread.meta.update', threadId, title }, commandId),
  'session.archive': archiveSession,
  'session.delete': (
    computer: ComputerClient,
    { conversationId: threadId, seen }: ConversationIdParams & { seen: WithLastMessageTime },
    commandId: string,
  ) =>
    computer.dispatchDelete(
      { type: 'thread.delete', threadId },
      now => expectNoNewMessagesIn(computer, threadId, seen, now),
      commandId,
    ),
  'session.pin': (
    computer: ComputerClient,
    { conversationId, pinned }: ConversationIdParams & { pinned: boolean },
    commandId: string,
  ) => pinSession(computer, conversationId, pinned, commandId),

  // ---- Models and accounts
  'models.list': (
    computer: ComputerClient,
    { projectId, conversationId }: { projectId?: string; conversationId?: string },
  ) => modelCatalog(computer, projectId, conversationId),
  'accounts.usage': (
    computer: ComputerClient,
    { provider, refresh }: { projectId?: string; provider?: string; refresh?: boolean },
  ) => {
    // `provider` is passed on under the name `harness`, and stays undefined if the caller named
    // none. `now` is the computer's time, not the phone's: if the computer is five minutes ahead,
    // the phone's own time would be 300,000 ms too early when compared with times that the
    // computer reports.
    return accountUsage(computer, { harness: provider, refresh, now: computerNow(computer.phone) })
  },

  // ---- Requests about the agent. Each has two names, of which screens use the second.
  'visual.get': getInlineVisual,
  'orchestration.getInlineVisual': getInlineVisual,
  'commands.list': listProviderCommands,
  'provider.listCommands': listProviderCommands,
  'session.compact': compactThread,
  'provider.compactThread': compactThread,

  // ---- Not needed by this computer
  'device.push': () => ({}),
  'device.leave': () => ({}),
} satisfies ComputerMethodsByName

/**
 * Derived from the object, so a new or changed handler appears in this type without a second list
 * to maintain. This works only as long as the object uses `satisfies`: a type annotation of
 * `ComputerMethodsByName` would replace the exact names and parameters with the general ones.
 */
export type CoreMethodHandlers = typeof CORE_METHOD_HANDLERS

/**
 * Accepts any string, because the name is looked up while the app runs and needn't be one of the
 * keys above. The result has only the general handler type, so the compiler no longer checks
 * parameters against the method name. Callers have to deal with `null`.
 */
export function findCoreMethodHandler(methodName: string): MethodHandler | null {
  return findMethodHandler(CORE_METHOD_HANDLERS, methodName)
}
