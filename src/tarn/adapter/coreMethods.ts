// The adapter's own methods. They receive the ids of the desktop's threads as `conversationId`.

import type { EmptyResponse } from '../link/checkedLink'
import { modelCatalog } from '../models/modelCatalog'
import { accountUsage } from '../usage/accountUsage'
import { compactThread, getInlineVisual, listProviderCommands } from './agentRequests'
import { answerQuestion } from './answerQuestion'
import { readCatalog } from './catalog'
import type { Computer } from './computer'
import { olderTurns, readConversation } from './conversations'
import { expectNoNewMessagesIn } from './expectUnchanged'
import {
  type AdapterMethod,
  type AdapterMethods,
  type ConversationParams,
  findAdapterMethod,
} from './featureModule'
import { findEarlierAttempt } from './findEarlierAttempt'
import type { WithLastMessageTime } from './records'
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
import { configureSession, forkSession, pinSession } from './sessionChanges'
import { searchSessions, sessionPage } from './sessionLists'
import { startSession } from './startSession'
import { unavailableError } from './unavailableError'
import { type AttachmentToUpload, type AttachmentUploadOptions, cancelUpload, uploadOne } from './uploads'

const CORE_METHODS = {
  // ---- Lists
  'workspace.list': readCatalog,
  'sessions.list': sessionPage,
  'sessions.search': searchSessions,

  // ---- Reading conversations
  'conversation.read': (computer: Computer, { conversationId }: ConversationParams) =>
    readConversation(computer, conversationId),
  'conversation.older': (
    computer: Computer,
    { conversationId, before = '', limit = 20 }: ConversationParams & { before?: string; limit?: number },
  ) => olderTurns(computer, conversationId, before, Math.max(1, limit)),

  /**
   * Whether the computer has the conversation, even if it is archived. With `messageId`, whether the conversation
   * contains this message.
   */
  'conversation.isThere': async (
    computer: Computer,
    { conversationId, messageId, saidAt }: ConversationParams & { messageId?: string; saidAt?: number },
  ) => {
    const known = await findEarlierAttempt(computer, conversationId, messageId ?? '', saidAt)
    return known !== null && (messageId === undefined || known.hasMessage)
  },

  // ---- Sending messages
  'conversation.send': (
    computer: Computer,
    { conversationId, ...said }: ConversationParams & SendMessageParams,
    commandId: string,
  ) => sendMessage(computer, conversationId, said, commandId),
  'session.start': startSession,
  'session.retry': (
    computer: Computer,
    { conversationId, ...retry }: ConversationParams & RetryTurnParams,
    commandId: string,
  ) => retryTurn(computer, conversationId, retry, commandId),
  'session.editAndResend': (
    computer: Computer,
    { conversationId, ...edit }: ConversationParams & EditMessageParams,
    commandId: string,
  ) => editAndResend(computer, conversationId, edit, commandId),
  'session.delivery': (computer: Computer, { conversationId }: ConversationParams) =>
    readDeliveryState(computer, conversationId),
  'session.answerQuestion': answerQuestion,
  /** Questions of this computer don't expire, so there is nothing to send. */
  'session.keepQuestionOpen': (_: Computer, __: ConversationParams & { requestId: string }) => ({}),
  'session.resumeUsage': (
    computer: Computer,
    { conversationId, token }: ConversationParams & { token: string },
    commandId: string,
  ) => resumeAfterUsageLimit(computer, conversationId, token, commandId),
  'session.resumeUsageAtReset': (
    _: Computer,
    __: ConversationParams & { token: string; enabled: boolean },
  ): Promise<EmptyResponse> => Promise.reject(unavailableError()),

  // ---- Uploading attachments
  'attachment.upload': (
    computer: Computer,
    {
      conversationId,
      attachment,
      ...options
    }: ConversationParams & { attachment: AttachmentToUpload } & AttachmentUploadOptions,
  ) => uploadOne(computer, conversationId, attachment, options),
  'attachment.cancel': (computer: Computer, { attachmentId }: { attachmentId: string }) =>
    cancelUpload(computer, attachmentId),

  // ---- Changing a chat
  'session.cancel': (
    computer: Computer,
    { conversationId: threadId }: ConversationParams,
    commandId: string,
  ) =>
    computer.dispatch({ type: 'thread.turn.interrupt', threadId, requestedBy: 'user' }, commandId, {
      once: true,
    }),
  'session.stopTask': (
    computer: Computer,
    { conversationId: threadId, taskId }: ConversationParams & { taskId: string },
    commandId: string,
  ) => computer.dispatch({ type: 'thread.task.stop', threadId, taskId }, commandId),
  'session.fork': forkSession,
  'session.configure': configureSession,
  'session.rename': (
    computer: Computer,
    { conversationId: threadId, title }: ConversationParams & { title: string },
    commandId: string,
  ) => computer.dispatch({ type: 'thread.meta.update', threadId, title }, commandId),
  'session.archive': (
    computer: Computer,
    { conversationId: threadId }: ConversationParams,
    commandId: string,
  ) => computer.dispatch({ type: 'thread.archive', threadId }, commandId),
  'session.delete': (
    computer: Computer,
    { conversationId: threadId, seen }: ConversationParams & { seen: WithLastMessageTime },
    commandId: string,
  ) =>
    computer.dispatchDelete(
      { type: 'thread.delete', threadId },
      now => expectNoNewMessagesIn(computer, threadId, seen, now),
      commandId,
    ),
  'session.pin': (
    computer: Computer,
    { conversationId, pinned }: ConversationParams & { pinned: boolean },
    commandId: string,
  ) => pinSession(computer, conversationId, pinned, commandId),

  // ---- Models and accounts
  'models.list': (
    computer: Computer,
    { projectId, conversationId }: { projectId?: string; conversationId?: string },
  ) => modelCatalog(computer, projectId, conversationId),
  'accounts.usage': (
    computer: Computer,
    { provider, refresh }: { projectId?: string; provider?: string; refresh?: boolean },
  ) => accountUsage(computer, { harness: provider, refresh, now: computer.phone.clock.now() }),

  // ---- Requests about the agent, each under two names
  'visual.get': getInlineVisual,
  'orchestration.getInlineVisual': getInlineVisual,
  'commands.list': listProviderCommands,
  'provider.listCommands': listProviderCommands,
  'session.compact': compactThread,
  'provider.compactThread': compactThread,

  // ---- Not needed by this computer
  'device.push': () => ({}),
  'device.leave': () => ({}),
} satisfies AdapterMethods

export type CoreAdapterMethods = typeof CORE_METHODS

export function findCoreAdapterMethod(name: string): AdapterMethod | null {
  return findAdapterMethod(CORE_METHODS, name)
}
