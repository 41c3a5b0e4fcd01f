// The workspace of the paired computer as screens read it: its lists, its conversations, and their operations.
import { createContext, use, useMemo, useState, useSyncExternalStore } from 'react'
import type { TextOnlyMessage } from '@/tarn/adapter/conversations'
import type { SendMessageParams } from '@/tarn/adapter/sendMessage'
import type {
  Project,
  QuestionReply,
  SessionListPage,
  SessionSummary,
  Tarnbot,
  TarnbotSettingsChanges,
  WaitingHubChat,
} from '@/tarn/adapter/workspaceCatalog'
import type { Stop } from '@/tarn/clock'
import type { QuestionPrompt, Turn, UsageLimit } from '@/tarn/conversation/conversationTypes'
import type { ModelCatalog } from '@/tarn/models/modelCatalog'
import type { NewChatSettings } from '@/tarn/models/newChatSettings'
import type { Attachment } from '@/tarn/outgoing/attachments'

/** The lists and operations of the workspace. The operations stay the same functions while the provider is mounted. */
export interface PairedWorkspace extends ProjectAndChatLists, ChatSessionOperations, ConversationOperations {}

export interface ProjectAndChatLists {
  /** Without projects that are hidden on this phone. `tarnbots` and `sessions` leave out hidden ones, too. */
  projects: Project[]
  allProjects: Project[]
  /**
   * All projects, and the containers of chats that belong to none of the user's projects. Use this list to resolve
   * URLs.
   */
  routeProjects: Project[]
  tarnbots: Tarnbot[]
  /** Includes hidden Tarnbots, because their pages still work. */
  allTarnbots: Tarnbot[]
  /** The chats. New chats that still wait to be sent come first. */
  sessions: SessionSummary[]
  /** The chat on screen as the computer reports it, even if no list contains it. */
  open?: SessionSummary
  waitingHubChats: WaitingHubChat[]
  /**
   * Applies the user's latest changes to a chat that isn't from these lists, for example from `listSessions`. Returns
   * null if the chat was deleted or archived.
   */
  edited: (session: SessionSummary) => SessionSummary | null
}

/** Operations on chats and Tarnbots. If one fails, its promise rejects. */
export interface ChatSessionOperations {
  listSessions(
    projectId: string,
    query: string,
    offset: number,
    more?: { since?: number; hiddenHarnesses?: string[] },
  ): Promise<SessionListPage>
  /** Keeps a chat in `sessions` even if the computer's lists don't contain it. */
  rememberSession(session: SessionSummary): void
  /** The models that a project's chats can use, and the one that the given chat runs with. */
  listModels(projectId: string, conversationId?: string): Promise<ModelCatalog>
  configureSession(conversationId: string, changes: ChangedSessionSettings): Promise<void>
  renameSession(session: SessionSummary, title: string): Promise<void>
  pinSession(conversationId: string, pinned: boolean): Promise<void>
  /** `session` is the row that the user saw. Rejects if someone has written in the chat since. */
  deleteSession(session: SessionSummary): Promise<void>
  archiveSession(conversationId: string): Promise<void>
  editTarnbot(tarnbot: Tarnbot, changes: TarnbotSettingsChanges): Promise<void>
}

export interface ChangedSessionSettings {
  harness?: string
  model?: string
  modelSettings?: Record<string, string>
  providerAccountId?: string
  runtimeMode?: string
  interactionMode?: string
}

export interface ConversationOperations {
  /**
   * Keeps a conversation up to date until the returned function is called. Only the latest call is active. When it
   * ends, the previous one continues.
   */
  watch(conversationId: string | null): Stop
  /** Tries again to load a watched conversation after a failure. */
  reloadConversation(conversationId: string): void
  /** Shows the message at once, and sends it when `beforeSend` resolves. */
  sendMessage(
    conversationId: string,
    text: string,
    attachments: readonly Attachment[],
    options: SendMessageOptions,
    beforeSend: () => Promise<unknown>,
  ): Promise<void>
  /** An empty project id starts a chat without a project. */
  startSession(
    projectId: string,
    text: string,
    options: StartSessionOptions,
    attachments: readonly Attachment[],
    beforeSend: () => Promise<unknown>,
  ): Promise<void>
  stop(conversationId: string): Promise<void>
  /** `prompt` is the question that the user saw. */
  answerQuestion(conversationId: string, prompt: QuestionPrompt, reply: QuestionReply): Promise<void>
  /** Keeps a question open beyond its time limit. Sends nothing today, because questions don't expire. */
  keepQuestionOpen(conversationId: string, requestId: string): Promise<void>
  /**
   * With `enabled`, sets whether the work resumes automatically when the usage limit resets. This always fails today,
   * because phones can't do it yet. Without `enabled`, resumes the work now.
   */
  recoverUsage(conversationId: string, limit: UsageLimit, enabled?: boolean): Promise<void>
  loadOlder(conversationId: string): Promise<void>
}

export interface SendMessageOptions extends Omit<SendMessageParams, 'text' | 'attachments'> {
  messageId: string
}

export interface StartSessionOptions extends Omit<SendMessageOptions, 'dispatchMode'> {
  /** The id that the phone has already given to the chat. */
  threadId: string
  /** Returns the chat's latest settings: the user can change them until the chat starts. */
  chosenNow: () => NewChatSettings
}

export interface ConversationStatus {
  /** True once the computer has reported the state. Until then, a working chat looks idle. */
  known: boolean
  busy: boolean
  error: string | null
  question: DisplayedQuestion | null
  usageLimit: UsageLimit | null
  archivedAt: string | null
}

/** `displayId` increases with each new question, so that the question gets a new card. */
export type DisplayedQuestion = QuestionPrompt & { displayId: number }

export interface PaginatedTurns {
  /** The plain messages from the last time the complete conversation was loaded. */
  messages: TextOnlyMessage[]
  /** Older pages, then the latest turns, then messages that are being sent. */
  turns: readonly Turn[]
  hasOlder: boolean
  loadOlder(): Promise<void>
}

/** The value of `WorkspaceContext`. Each method returns the same object until something in it changes. */
export interface ObservableWorkspace {
  subscribe(listener: () => void): Stop
  value(): PairedWorkspace
  status(conversationId: string | null): ConversationStatus
  turns(conversationId: string | null): PaginatedTurns
  /** True if the conversation on the screen is up to date. After a lost connection, it has to be synced again first. */
  isSynced(conversationId: string): boolean
}

export const WorkspaceContext = createContext<ObservableWorkspace | null>(null)

export function useWorkspaceStore(): ObservableWorkspace {
  const workspace = use(WorkspaceContext)
  if (!workspace) throw new Error('useWorkspace must be used inside WorkspaceProvider')
  return workspace
}

export function useWorkspace(): PairedWorkspace {
  const workspace = useWorkspaceStore()
  return useSyncExternalStore(workspace.subscribe, workspace.value, workspace.value)
}

/**
 * Reads one part of the workspace. The component renders again only when that part changes, so `select` must not create
 * new objects.
 */
export function useWorkspaceSelector<Value>(select: (workspace: PairedWorkspace) => Value): Value {
  const { subscribe, value } = useWorkspaceStore()
  const read = () => select(value())
  return useSyncExternalStore(subscribe, read, read)
}

/**
 * Returns the list row of a chat, even if the chat is open but in no list. If the chat is removed meanwhile, returns
 * its last row.
 */
export function useChatSummary(chatId?: string | null): SessionSummary | undefined {
  const listed = useWorkspaceSelector(({ sessions }) => sessions.find(({ id }) => id === chatId))
  const open = useWorkspaceSelector(workspace => workspace.open)
  const edited = useWorkspaceSelector(workspace => workspace.edited)
  const row = useMemo(
    () => listed ?? (open && open.id === chatId ? (edited(open) ?? open) : null),
    [listed, open, edited, chatId],
  )
  const [lastRow, setLastRow] = useState(row)
  if (row && row !== lastRow) setLastRow(row)
  return row ?? (lastRow && lastRow.id === chatId ? lastRow : undefined)
}

/** Returns null outside the provider. */
export function useOptionalWorkspace(): PairedWorkspace | null {
  const workspace = use(WorkspaceContext)
  const read = workspace?.value ?? nothing
  return useSyncExternalStore(workspace?.subscribe ?? neverChanges, read, read)
}

const nothing = () => null
const neverChanges = () => () => {}

const TARNBOT_PREFIX = 'tarnbot:'

/** Id of the conversation with a Tarnbot itself. */
export function tarnbotConversationId(tarnbotId: string): string {
  return TARNBOT_PREFIX + tarnbotId
}

export function isTarnbotConversation(conversationId: string): boolean {
  return conversationId.startsWith(TARNBOT_PREFIX)
}
