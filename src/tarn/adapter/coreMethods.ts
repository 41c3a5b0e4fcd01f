// The words that the adapter itself understands. Conversation ids arrive here as the desktop's thread ids.
import type { Method, Methods } from '../methods/featureModule'
import { methodIn } from '../methods/featureModule'
import { modelCatalog } from '../models/modelCatalog'
import type { WireAttachment } from '../outgoing/attachments'
import { accountUsage } from '../usage/accountUsage'
import { commandList, compactThread, inlineVisual } from './agentRequests'
import { answerQuestion } from './answers'
import { readCatalog } from './catalog'
import { olderTurns, readConversation } from './conversations'
import type { QuestionReply } from './records'
import {
  continueWork,
  deliveryOf,
  editAndResend,
  type OutgoingText,
  resendLast,
  sendMessage,
} from './sending'
import { configureSession, forkSession, type SessionSettings } from './sessionChanges'
import { type SessionQuery, searchSessions, sessionPage } from './sessionLists'
import { type StartRequest, startSession } from './startChat'
import type { TarnAdapter } from './tarnAdapter'
import { unavailable } from './unavailable'
import { cancelUpload, type UploadOptions, uploadOne } from './uploads'

type Adapter = TarnAdapter
interface InConversation {
  conversationId: string
}

const CORE = {
  // ---- Lists
  'workspace.list': (adapter: Adapter) => readCatalog(adapter),
  'sessions.list': (adapter: Adapter, query: SessionQuery) => sessionPage(adapter, query),
  'sessions.search': (adapter: Adapter, search: { query?: string; limit?: number }) =>
    searchSessions(adapter, search),

  // ---- Reading
  'conversation.read': (adapter: Adapter, { conversationId }: InConversation) =>
    readConversation(adapter, conversationId),
  'conversation.older': (
    adapter: Adapter,
    { conversationId, before = '', limit = 20 }: InConversation & { before?: string; limit?: number },
  ) => olderTurns(adapter, conversationId, before, Math.max(1, limit)),

  // ---- Saying something
  'conversation.send': (
    adapter: Adapter,
    { conversationId, ...said }: InConversation & OutgoingText,
    commandId: string,
  ) => sendMessage(adapter, conversationId, said, commandId),
  'session.start': (adapter: Adapter, request: StartRequest, commandId: string) =>
    startSession(adapter, request, commandId),
  'session.retry': (
    adapter: Adapter,
    { conversationId, how }: InConversation & { how: string },
    commandId: string,
  ) => (how === 'resend' ? resendLast : continueWork)(adapter, conversationId, commandId),
  'session.editAndResend': (
    adapter: Adapter,
    { conversationId, messageId, text = '' }: InConversation & { messageId: string; text?: string },
    commandId: string,
  ) => editAndResend(adapter, conversationId, messageId, text, commandId),
  'session.delivery': (adapter: Adapter, { conversationId }: InConversation) =>
    deliveryOf(adapter, conversationId),
  'session.answerQuestion': (
    adapter: Adapter,
    { conversationId, requestId, reply }: InConversation & { requestId: string; reply: QuestionReply },
    commandId: string,
  ) => answerQuestion(adapter, conversationId, requestId, reply, commandId),
  /** This computer's questions don't run out. */
  'session.keepQuestionOpen': (_: Adapter, __: InConversation & { requestId: string }) => ({}),
  'session.resumeUsage': (
    adapter: Adapter,
    { conversationId }: InConversation & { token: string },
    commandId: string,
  ) => continueWork(adapter, conversationId, commandId),
  'session.resumeUsageAtReset': (
    _: Adapter,
    __: InConversation & { token: string; enabled: boolean },
  ): Promise<Record<never, never>> => Promise.reject(unavailable()),

  // ---- Files on their way
  'attachment.upload': (
    adapter: Adapter,
    {
      conversationId,
      attachment,
      ...options
    }: InConversation & { attachment: WireAttachment } & UploadOptions,
  ) => uploadOne(adapter, conversationId, attachment, options),
  'attachment.cancel': (adapter: Adapter, { attachmentId }: { attachmentId: string }) =>
    cancelUpload(adapter, attachmentId),

  // ---- Steering a chat
  'session.cancel': (adapter: Adapter, { conversationId: threadId }: InConversation, commandId: string) =>
    adapter.dispatch({ type: 'thread.turn.interrupt', threadId, requestedBy: 'user' }, commandId),
  'session.stopTask': (
    adapter: Adapter,
    { conversationId: threadId, taskId }: InConversation & { taskId: string },
    commandId: string,
  ) => adapter.dispatch({ type: 'thread.task.stop', threadId, taskId }, commandId),
  'session.fork': (
    adapter: Adapter,
    { conversationId, throughMessageId }: InConversation & { throughMessageId?: string },
    commandId: string,
  ) => forkSession(adapter, conversationId, throughMessageId, commandId),
  'session.configure': (
    adapter: Adapter,
    { conversationId, ...settings }: InConversation & SessionSettings,
  ) => configureSession(adapter, conversationId, settings),
  'session.rename': (
    adapter: Adapter,
    { conversationId: threadId, title }: InConversation & { title: string },
    commandId: string,
  ) => adapter.dispatch({ type: 'thread.meta.update', threadId, title }, commandId),
  'session.archive': (adapter: Adapter, { conversationId: threadId }: InConversation, commandId: string) =>
    adapter.dispatch({ type: 'thread.archive', threadId }, commandId),
  'session.delete': (adapter: Adapter, { conversationId: threadId }: InConversation, commandId: string) =>
    adapter.dispatch({ type: 'thread.delete', threadId }, commandId),
  'session.pin': (
    adapter: Adapter,
    { conversationId, pinned }: InConversation & { pinned: boolean },
    commandId: string,
  ) => adapter.live.pinThread(conversationId, pinned, commandId),

  // ---- Models and accounts
  'models.list': (
    adapter: Adapter,
    { projectId, conversationId }: { projectId?: string; conversationId?: string },
  ) => modelCatalog(adapter, projectId, conversationId),
  'accounts.usage': (
    adapter: Adapter,
    { provider, refresh }: { projectId?: string; provider?: string; refresh?: boolean },
  ) => accountUsage(adapter.link, { harness: provider, refresh, now: adapter.phone.clock.now() }),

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
