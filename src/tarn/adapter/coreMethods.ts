// The words that the adapter itself understands. Conversation ids arrive here as the desktop's thread ids.

import type { Done } from '../link/ask'
import { modelCatalog } from '../models/modelCatalog'
import { accountUsage } from '../usage/accountUsage'
import { commandList, compactThread, inlineVisual } from './agentRequests'
import { answerQuestion } from './answers'
import { earlierAttempt } from './arrived'
import { expectNothingSaidIn } from './asSeen'
import { readCatalog } from './catalog'
import type { Computer } from './computer'
import { olderTurns, readConversation } from './conversations'
import { type InConversation, type Method, type Methods, methodIn } from './featureModule'
import type { SeenChat } from './records'
import {
  deliveryOf,
  type Edit,
  editAndResend,
  type OutgoingText,
  type Retry,
  resumeAfterLimit,
  retryTurn,
  sendMessage,
} from './sending'
import { configureSession, forkSession, pinSession } from './sessionChanges'
import { searchSessions, sessionPage } from './sessionLists'
import { startSession } from './startChat'
import { unavailable } from './unavailable'
import { cancelUpload, type UploadOptions, uploadOne, type WireAttachment } from './uploads'

const CORE = {
  // ---- Lists
  'workspace.list': readCatalog,
  'sessions.list': sessionPage,
  'sessions.search': searchSessions,

  // ---- Reading
  'conversation.read': (computer: Computer, { conversationId }: InConversation) =>
    readConversation(computer, conversationId),
  'conversation.older': (
    computer: Computer,
    { conversationId, before = '', limit = 20 }: InConversation & { before?: string; limit?: number },
  ) => olderTurns(computer, conversationId, before, Math.max(1, limit)),

  /** Also true for one that was archived. With `messageId`, whether that message is there. */
  'conversation.isThere': async (
    computer: Computer,
    { conversationId, messageId, saidAt }: InConversation & { messageId?: string; saidAt?: number },
  ) => {
    const known = await earlierAttempt(computer, conversationId, messageId ?? '', saidAt)
    return known !== null && (messageId === undefined || known.hasMessage)
  },

  // ---- Saying something
  'conversation.send': (
    computer: Computer,
    { conversationId, ...said }: InConversation & OutgoingText,
    commandId: string,
  ) => sendMessage(computer, conversationId, said, commandId),
  'session.start': startSession,
  'session.retry': (
    computer: Computer,
    { conversationId, ...retry }: InConversation & Retry,
    commandId: string,
  ) => retryTurn(computer, conversationId, retry, commandId),
  'session.editAndResend': (
    computer: Computer,
    { conversationId, ...edit }: InConversation & Edit,
    commandId: string,
  ) => editAndResend(computer, conversationId, edit, commandId),
  'session.delivery': (computer: Computer, { conversationId }: InConversation) =>
    deliveryOf(computer, conversationId),
  'session.answerQuestion': answerQuestion,
  /** This computer's questions don't run out. */
  'session.keepQuestionOpen': (_: Computer, __: InConversation & { requestId: string }) => ({}),
  'session.resumeUsage': (
    computer: Computer,
    { conversationId, token }: InConversation & { token: string },
    commandId: string,
  ) => resumeAfterLimit(computer, conversationId, token, commandId),
  'session.resumeUsageAtReset': (
    _: Computer,
    __: InConversation & { token: string; enabled: boolean },
  ): Promise<Done> => Promise.reject(unavailable()),

  // ---- Files on their way
  'attachment.upload': (
    computer: Computer,
    {
      conversationId,
      attachment,
      ...options
    }: InConversation & { attachment: WireAttachment } & UploadOptions,
  ) => uploadOne(computer, conversationId, attachment, options),
  'attachment.cancel': (computer: Computer, { attachmentId }: { attachmentId: string }) =>
    cancelUpload(computer, attachmentId),

  // ---- Steering a chat
  'session.cancel': (computer: Computer, { conversationId: threadId }: InConversation, commandId: string) =>
    computer.dispatch({ type: 'thread.turn.interrupt', threadId, requestedBy: 'user' }, commandId, {
      once: true,
    }),
  'session.stopTask': (
    computer: Computer,
    { conversationId: threadId, taskId }: InConversation & { taskId: string },
    commandId: string,
  ) => computer.dispatch({ type: 'thread.task.stop', threadId, taskId }, commandId),
  'session.fork': forkSession,
  'session.configure': configureSession,
  'session.rename': (
    computer: Computer,
    { conversationId: threadId, title }: InConversation & { title: string },
    commandId: string,
  ) => computer.dispatch({ type: 'thread.meta.update', threadId, title }, commandId),
  'session.archive': (computer: Computer, { conversationId: threadId }: InConversation, commandId: string) =>
    computer.dispatch({ type: 'thread.archive', threadId }, commandId),
  'session.delete': (
    computer: Computer,
    { conversationId: threadId, seen }: InConversation & { seen: SeenChat },
    commandId: string,
  ) =>
    computer.delete(
      { type: 'thread.delete', threadId },
      now => expectNothingSaidIn(computer, threadId, seen, now),
      commandId,
    ),
  'session.pin': (
    computer: Computer,
    { conversationId, pinned }: InConversation & { pinned: boolean },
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

  // ---- What an agent itself offers, under both its names
  'visual.get': inlineVisual,
  'orchestration.getInlineVisual': inlineVisual,
  'commands.list': commandList,
  'provider.listCommands': commandList,
  'session.compact': compactThread,
  'provider.compactThread': compactThread,

  // ---- Nothing that this computer needs to hear
  'device.push': () => ({}),
  'device.leave': () => ({}),
} satisfies Methods

export type CoreVocabulary = typeof CORE

export function coreMethod(name: string): Method | null {
  return methodIn(CORE, name)
}
