// The workspace of the paired computer as screens read it: its lists, its conversations, and what can be done.
import { createContext, use, useMemo, useState, useSyncExternalStore } from 'react'
import type { TextOnlyMessage } from '@/tarn/adapter/conversations'
import type {
  Project,
  QuestionReply,
  SessionListPage,
  SessionSummary,
  Tarnbot,
  TarnbotChanges,
  WaitingHubChat,
} from '@/tarn/adapter/records'
import type { SendMessageParams } from '@/tarn/adapter/sendMessage'
import type { Stop } from '@/tarn/clock'
import type { QuestionPrompt, Turn, UsageLimit } from '@/tarn/conversation/types'
import type { ModelCatalog } from '@/tarn/models/modelCatalog'
import type { NewChatSettings } from '@/tarn/models/newChatSettings'
import type { Attachment } from '@/tarn/outgoing/attachments'

/** Lists and operations. The operations stay the same for the provider's life. */
export interface WorkspaceListsAndOperations
  extends WorkspaceLists,
    SessionOperations,
    ConversationOperations {}

export interface WorkspaceLists {
  /** Without those that this phone hides, as `tarnbots` and `sessions`. */
  projects: Project[]
  allProjects: Project[]
  /** Also the places of chats without a project: for resolving addresses. */
  routeProjects: Project[]
  tarnbots: Tarnbot[]
  /** For the pages of each: what this phone hides is there all the same. */
  allTarnbots: Tarnbot[]
  /** New chats that still wait to be sent come first. */
  sessions: SessionSummary[]
  /** The chat on screen as the computer has it, also where no list does. */
  open?: SessionSummary
  waitingHubChats: WaitingHubChat[]
  /**
   * A row of a session page as the lists show it; null for one that was deleted or archived. Another function after
   * every such change.
   */
  edited: (session: SessionSummary) => SessionSummary | null
}

/** Failures reach the caller. */
export interface SessionOperations {
  listSessions(
    projectId: string,
    query: string,
    offset: number,
    more?: { since?: number; hiddenHarnesses?: string[] },
  ): Promise<SessionListPage>
  /** Keeps a chat in `sessions` that the catalog no longer lists. */
  rememberSession(session: SessionSummary): void
  /** What can be chosen for a project's chats, and what the given one runs with. */
  listModels(projectId: string, conversationId?: string): Promise<ModelCatalog>
  configureSession(conversationId: string, changes: ChangedSessionSettings): Promise<void>
  renameSession(session: SessionSummary, title: string): Promise<void>
  pinSession(conversationId: string, pinned: boolean): Promise<void>
  /** As its row was when the user said so. */
  deleteSession(session: SessionSummary): Promise<void>
  archiveSession(conversationId: string): Promise<void>
  editTarnbot(tarnbot: Tarnbot, changes: TarnbotChanges): Promise<void>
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
  /** Follows one conversation, the one named last. The stop ends it only while it is still the one followed. */
  watch(conversationId: string | null): Stop
  /** For one that is watched and couldn't be read. */
  reloadConversation(conversationId: string): void
  /** The message shows at once, and leaves the phone when `beforeSend` resolves. */
  sendMessage(
    conversationId: string,
    text: string,
    attachments: readonly Attachment[],
    options: SendMessageOptions,
    beforeSend: () => Promise<void>,
  ): Promise<void>
  /** An empty project id starts a chat without a project. */
  startSession(
    projectId: string,
    text: string,
    options: StartSessionOptions,
    attachments: readonly Attachment[],
    beforeSend: () => Promise<void>,
  ): Promise<void>
  stop(conversationId: string): Promise<void>
  /** `prompt` is the prompt that was shown. */
  answerQuestion(conversationId: string, prompt: QuestionPrompt, reply: QuestionReply): Promise<void>
  keepQuestionOpen(conversationId: string, requestId: string): Promise<void>
  /** With `enabled` given, sets whether the work resumes by itself once the limit is reset. */
  recoverUsage(conversationId: string, limit: UsageLimit, enabled?: boolean): Promise<void>
  loadOlder(conversationId: string): Promise<void>
}

export interface SendMessageOptions extends Omit<SendMessageParams, 'text' | 'attachments'> {
  messageId: string
}

export interface StartSessionOptions extends Omit<SendMessageOptions, 'dispatchMode'> {
  /** The id that the phone already gave the chat. */
  threadId: string
  /** What it is to run with by now. */
  chosenNow: () => NewChatSettings
}

export interface ConversationStatus {
  /** The computer has told how it stands; until then a chat that works looks idle. */
  known: boolean
  busy: boolean
  error: string | null
  question: DisplayedQuestion | null
  usageLimit: UsageLimit | null
  archived: boolean
}

/** `displayId` rises with every new question, so that a card for a new one starts afresh. */
export type DisplayedQuestion = QuestionPrompt & { displayId: number }

export interface ConversationTurns {
  /** The plain messages of the last full read. */
  messages: TextOnlyMessage[]
  /** Older pages, then what is known, then the message that is being sent. */
  turns: readonly Turn[]
  hasOlder: boolean
  loadOlder(): Promise<void>
}

/** What the provider hands down. Each read gives the same object until something in it changed. */
export interface ObservableWorkspace {
  subscribe(listener: () => void): Stop
  value(): WorkspaceListsAndOperations
  status(conversationId: string | null): ConversationStatus
  turns(conversationId: string | null): ConversationTurns
}

export const WorkspaceContext = createContext<ObservableWorkspace | null>(null)

export function useWorkspaceStore(): ObservableWorkspace {
  const workspace = use(WorkspaceContext)
  if (!workspace) throw new Error('useWorkspace must be used inside WorkspaceProvider')
  return workspace
}

export function useWorkspace(): WorkspaceListsAndOperations {
  const workspace = useWorkspaceStore()
  return useSyncExternalStore(workspace.subscribe, workspace.value, workspace.value)
}

/** One thing of the workspace: its screen is drawn again only when that changed. `select` gives no new objects. */
export function useWorkspaceSelector<Value>(
  select: (workspace: WorkspaceListsAndOperations) => Value,
): Value {
  const { subscribe, value } = useWorkspaceStore()
  const read = () => select(value())
  return useSyncExternalStore(subscribe, read, read)
}

/** The row of an open chat, in whichever list it is or isn't. One that was removed meanwhile keeps the row that it had. */
export function useChatSummary(chatId?: string | null): SessionSummary | undefined {
  const listed = useWorkspaceSelector(({ sessions }) => sessions.find(({ id }) => id === chatId))
  const open = useWorkspaceSelector(workspace => workspace.open)
  const edited = useWorkspaceSelector(workspace => workspace.edited)
  const row = useMemo(
    () => listed ?? (open && open.id === chatId ? (edited(open) ?? open) : null),
    [listed, open, edited, chatId],
  )
  const [last, keep] = useState(row)
  if (row && row !== last) keep(row)
  return row ?? (last && last.id === chatId ? last : undefined)
}

/** Null outside the provider. */
export function useOptionalWorkspace(): WorkspaceListsAndOperations | null {
  const workspace = use(WorkspaceContext)
  const read = workspace?.value ?? nothing
  return useSyncExternalStore(workspace?.subscribe ?? neverChanges, read, read)
}

const nothing = () => null
const neverChanges = () => () => {}

const TARNBOT = 'tarnbot:'

/** The conversation of a Tarnbot itself. */
export function tarnbotConversationId(tarnbotId: string): string {
  return TARNBOT + tarnbotId
}

export function isTarnbotConversation(conversationId: string): boolean {
  return conversationId.startsWith(TARNBOT)
}
