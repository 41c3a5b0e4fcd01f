// What the phone shows of a desktop thread: plain records that every room may keep, compare as JSON and
// draw. Optional fields are left out when they are empty, never null: an unchanged turn must read the same
// every time it is built.
import type { TaskListTask } from '../words/todoPlan'

// ---- The conversation

export interface Conversation {
  /** Oldest first. */
  turns: readonly Turn[]
  /** The agent works, or a message was sent a moment ago and its turn has not begun. */
  busy: boolean
  question: QuestionPrompt | null
  usageLimit: UsageLimit | null
  archived?: true
}

export interface Turn {
  id: string
  items: TurnItem[]
  /** This and the next two are absent while the turn is live. */
  completedAt?: number
  /** The finished turn has a reply. */
  footer?: boolean
  durationMs?: number
  metrics?: TurnMetrics
  /** Every reply, joined by blank lines; empty when there is none. */
  copyText: string
  knownAbsolutePaths?: readonly string[]
  editedFiles?: EditedFile[]
  /** When the turn began, on turns that carry a day stamp. */
  stampAt?: number
  /** It came of hundreds of messages and steps. Known before anyone looks into the turn. */
  isLong?: true
}

export interface UsageLimit {
  /** Tells one occurrence of a limit from the next. */
  token: string
  resetsAt: number | null
  resumeAtReset: boolean
  canResume: boolean
  canAutoResume: boolean
  resetLabel: string
  limitation: string
}

/** The token counts of a turn. */
export interface TurnMetrics {
  inputTokens?: number
  outputTokens?: number
  cacheReadTokens?: number
  cacheWriteTokens?: number
  /** Whole percent of the input that came from the cache. */
  cacheHitPercent?: number
}

// ---- The rows of a turn

export type TurnItem =
  | FilesItem
  | UserMessageItem
  | TurnHeaderItem
  | ReplyTextItem
  | MediaItem
  | ComputerOnlyItem
  | SecretRequestItem
  | PluginSuggestionItem
  | TurnOutcomeItem
  | ConversationNoticeItem
  | WorkLogItem
  | SessionsItem
  | ChoicesItem
  | DocumentItem

export interface FilesItem {
  type: 'files'
  id: string
  files: FileEntry[]
  /** The user attached them. */
  own?: true
}

/** "behind": an earlier message goes first, whose files still travel. */
export type PendingMessageState = 'waiting' | 'uploading' | 'behind' | 'sending' | 'unsure'

export interface UserMessageItem {
  type: 'user'
  id: string
  text: string
  at: number
  /** How many attachments are neither images nor files; absent when none are. */
  attachments?: number
  origin?: MessageOrigin
  /** Set by the phone on messages that wait to be sent, never by a desktop's thread. */
  pending?: PendingMessageState
}

/** Who sent a message that the user did not type. */
export type MessageOrigin = 'automation' | 'forwarded'

export type TurnHeaderItem = LiveTurnHeaderItem | DoneTurnHeaderItem

interface HeaderFields {
  type: 'header'
  id: string
  startedAt: number
  model: string
  harness: string
  entries: WorkEntry[]
}

export interface LiveTurnHeaderItem extends HeaderFields {
  live: true
  /** What the agent does right now. */
  label: string
  turnId?: string
  lastEventAt: number
  /** Time worked up to the last event, without the time spent waiting for the user. */
  workedMs: number
  safetyHold?: true
  waitingFor?: 'approval' | 'question'
}

export interface DoneTurnHeaderItem extends HeaderFields {
  live: false
  durationMs: number
  summaryLine?: string
  /** Present together, when at least one line changed. */
  additions?: number
  deletions?: number
}

export interface ReplyTextItem {
  type: 'text'
  id: string
  /** Markdown. */
  text: string
  fileScope: FileScope
  streaming?: true
  /** The agent's name, on the first reply after the user changed agents. */
  agent?: string
}

interface MediaItem {
  type: 'media'
  id: string
  media: MediaEntry[]
}

/** Something that only the computer can show. */
export interface ComputerOnlyItem {
  type: 'elsewhere'
  id: string
  what: 'visual' | 'app'
  title?: string
}

export interface SecretRequestItem {
  type: 'secret'
  id: string
  label: string
}

export interface PluginSuggestionItem {
  type: 'pluginSuggestion'
  id: string
  suggestionId: string
  suggestions: PluginSuggestion[]
}

export interface TurnOutcomeItem {
  type: 'outcome'
  id: string
  turnId: string | null
  state: Exclude<TurnOutcome['state'], 'limit'>
  retry?: 'resend' | 'continue'
  detail?: string
  retryAt?: number
  byUser?: true
}

export interface ConversationNoticeItem {
  type: 'notice'
  id: string
  text: string
  error?: true
  /** The message above it was never taken up. */
  unread?: true
}

// Threads don't hold the next four; a desktop can deliver them ready-made.

export interface WorkLogItem {
  type: 'work'
  id: string
  live: boolean
  phases: ToolCallPhase[]
}

/** Chats that the agent started. */
interface SessionsItem {
  type: 'sessions'
  id: string
  sessions: LaunchedSession[]
}

export interface LaunchedSession {
  id: string
  title: string
  /** "working", "input", "draft", "failed" or "stopped"; any other word means done. */
  state: string
  /** The project's id, or its folder. */
  projectId: string
  project: string
  harness: string
}

interface ChoicesItem {
  type: 'choices'
  id: string
  options: string[]
  chosen?: string
}

export interface DocumentItem {
  type: 'document'
  id: string
  documentId: string
  title: string
  kind: string
}

/** How the last turn ended. */
export type TurnOutcome =
  | { state: 'limit'; detail?: string; resetsAt?: number }
  /** The turn never began: the same message can be sent again. */
  | { state: 'not-sent' | 'start-failed'; retry: 'resend'; detail?: string }
  /** Only where the computer says so was it the user: it may also have been closed. */
  | { state: 'stopped'; retry: 'continue'; byUser?: true }
  | { state: 'busy-service' | 'failed'; retry: 'continue'; detail?: string }
  | { state: 'rate-limited'; retry: 'continue'; detail?: string; retryAt?: number }

export interface PluginSuggestion {
  pluginId: string
  sourceKind: 'tarn-app' | 'tarn-service-plugin' | 'mcp-connector' | 'tarn-catalog' | 'tarn-bundled'
  displayName: string
  developerName: string
  shortDescription: string
  iconUrl: string | null
  requiresAuth: boolean
  toolkitSlug?: string
  signIn?: 'managed' | 'credentials' | 'setup'
  connectorPresetId?: string
  servicePluginId?: string
  marketplaceName?: string
  pluginName?: string
}

// ---- Files

/** Where a file lives on the computer. */
export type FileRef = AttachmentRef | FilePathRef | LibraryRef

export interface AttachmentRef {
  attachmentId: string
}

export interface FilePathRef extends FileScope {
  /** Absolute, or relative to the project's folder. */
  path: string
  /** As an agent wrote it, where it is only guessed that `path` is meant: a file that lies by this name goes first. */
  named?: string
}

interface LibraryRef {
  libraryId: string
}

/** The project, worktree and thread in which a path was mentioned. */
export interface FileScope {
  projectId?: string
  worktreePath?: string
  threadId?: string
}

export interface FileEntry {
  /** Unique within one list. */
  id: string
  name: string
  mimeType?: string
  size?: number
  ref: FileRef
}

/** One file edited in a turn, with its changed lines summed. */
export interface EditedFile {
  path: string
  name: string
  additions: number
  deletions: number
}

/** A picture or video that a turn produced. */
export type MediaEntry = {
  id: string
  kind: 'image' | 'video'
  /** Width to height. */
  aspectRatio?: number
  /** The turn that it belongs to. */
  sourceId: string
  /** It was only named there, and may have been made by anybody. */
  isNamed?: true
} & ({ status: 'pending' | 'failed' } | { status: 'ready'; file: FileEntry })

// ---- The work log

export type WorkEntry =
  | { type: 'prose'; id: string; text: string }
  | ToolCallPhase
  | { type: 'todo'; id: string; tasks: TaskListTask[] }
  | { type: 'narration'; id: string; line: string }

/** A run of tool calls without text between them. */
export interface ToolCallPhase {
  type: 'phase'
  id: string
  kind: ToolWorkKind
  title: string
  steps: WorkStep[]
  /** `failed` begins with the language's comma, so that the two can stand side by side. */
  summary?: { label: string; failed?: string }
}

export type ToolWorkKind = 'run' | 'edit' | 'research' | 'agent' | 'think' | 'other'

/** What a tool call did, whatever agent made it. "event" marks entries that are no tool calls. */
export type ToolCallAction =
  | 'run'
  | 'read'
  | 'edit'
  | 'write'
  | 'search'
  | 'web'
  | 'fetch'
  | 'browser'
  | 'computer'
  | 'app'
  | 'agent'
  | 'task'
  | 'skill'
  | 'plan'
  | 'image'
  | 'video'
  | 'look'
  | 'think'
  | 'tool'

/** One tool call as the transcript shows it. */
export interface WorkStep extends ToolCallDetails {
  id: string
  label: string
  action: ToolCallAction | 'event'
  running?: true
  /** The background task that it is. */
  taskId?: string
  failed?: true
  /** The user said no. */
  declined?: true
  /** It ended before it was finished. */
  stopped?: true
  /** The files of an edit, unless it only changed the one at `filePath`. */
  edits?: readonly ToolFileEdit[]
  message?: InterSessionMessage
  /** The heading of one of the desktop's own tools, for the state the call is in. */
  tarnLabel?: string
}

/** One tool call of a turn, merged from everything the agent reported of it. */
export interface ToolCall extends ToolCallDetails {
  id: string
  kind: ToolWorkKind
  label: string
  /** When its first report came. */
  at: number
  done: boolean
  failed: boolean
  declined?: true
  stopped?: true
  action: ToolCallAction | 'event'
  changedFiles?: ToolFileChange[]
  absolutePaths?: string[]
  /** The name under which the desktop's own tools are worded, when it is one of them. */
  tarnTool?: string
  /** The agent's word for the kind of call: "command_execution", "file_change" … */
  itemType?: string
  message?: InterSessionMessage
  rawDetail?: string
  /** Background tasks only, as the next one. */
  running?: boolean
  taskId?: string
}

/** What the descriptor, the merged call and the shown step all may know of a tool call. */
interface ToolCallDetails {
  /** The short object of the step: a file, a command, a query, a host. */
  target?: string
  detail?: string
  command?: string
  output?: string
  exitCode?: number
  filePath?: string
  /** Unified, of all changed files. */
  diff?: string
  additions?: number
  deletions?: number
  mcpServer?: string
  mcpTool?: string
  browserUrl?: string
  icon?: ToolRowIcon
  toolName?: string
  description?: string
  input?: StructuredInputEntry[]
}

/** One report of a tool call, read the same way for every agent. */
export interface ToolDescriptor extends ToolCallDetails {
  action: ToolCallAction
  changedFiles: ToolFileChange[]
  absolutePaths: string[]
  shellIntent?: ShellIntent
  labelHint?: string
  tarnTool?: string
}

export type ShellIntent = 'command' | 'read' | 'list' | 'search' | 'git-status'

export type ToolRowIcon =
  | 'computer-use'
  | 'github'
  | 'globe'
  | 'tarn'
  | 'mcp'
  | 'file'
  | 'search'
  | 'terminal'
  | 'pencil'
  | 'zap'
  | 'eye'
  | 'web-search'
  | 'skill-cube'
  | 'hammer'
  | 'agent'

/** An argument of a tool call, for display. */
export interface StructuredInputEntry {
  key: string
  value: string
}

export interface ToolFileChange {
  /** As the agent gave it, absolute or relative. */
  path: string
  kind?: 'add' | 'delete' | 'update'
  diff?: string
  additions: number
  deletions: number
}

export type ToolFileEdit = Pick<ToolFileChange, 'path' | 'kind'>

/** A message from another chat. */
export interface InterSessionMessage {
  sender: string
  body: string
  at: number
}

// ---- Questions and approvals

/** An approval is a prompt whose request id starts with "approval:". */
export interface QuestionPrompt {
  requestId: string
  /** This and `reason` belong to approvals. */
  title?: string
  reason?: string
  /** Empty where this app can't show what is asked. */
  questions: PromptQuestion[]
  /** Every open prompt in order, this one first; present when there are several. */
  queue?: QuestionPrompt[]
  /** When the agent goes on without an answer, in milliseconds; threads don't tell it yet. */
  autoResolveAt?: number
}

export interface PromptQuestion {
  /** Its own among those of its prompt. */
  id: string
  /** What the agent calls it, where it calls an earlier one the same. */
  answersTo?: string
  header?: string
  prompt: string
  /**
   * All that would be approved: the whole command, every argument, full paths, every line. Left out where
   * `prompt` already says it all.
   */
  wholePrompt?: string
  /** The computer sent only the beginning of what would be approved. */
  isCut?: true
  /** Of an approval: what would happen, for its card. */
  asked?: readonly ApprovalTarget[]
  multiSelect: boolean
  /** The user may answer in their own words. */
  allowCustom: boolean
  options: PromptOption[]
}

export interface ApprovalTarget {
  /** What can't be told to be a command or a path is an argument of a command, or a text. */
  is: 'command' | 'argument' | 'folder' | 'path' | 'text'
  /** As the computer has it, with line ends and all. */
  text: string
  /** As the agent calls the folder that its command runs in. */
  name?: string
}

export interface PromptOption {
  id: string
  label: string
  description?: string
}
