// A desktop thread as the phone shows it. All objects can be stored as JSON. Empty optional fields are omitted, so that
// an unchanged turn always has the same JSON.
import type { TaskListTask } from '../words/agentProgress'

// ---- The conversation

export interface Conversation {
  /** Oldest first. */
  turns: readonly Turn[]
  /**
   * True while a turn is running, even if the agent waits for the user. Also true for a short time after the user sent
   * a message, until its turn starts.
   */
  busy: boolean
  question: QuestionPrompt | null
  usageLimit: UsageLimit | null
  archivedAt?: string
}

export interface Turn {
  /**
   * Usually the id of the user's message. The desktop has a `turnId` of its own: one of its turns becomes several turns
   * here if the user sends messages while it is running.
   */
  id: string
  items: TurnItem[]
  /** `completedAt`, `footer` and `durationMs` are missing while the turn is running. */
  completedAt?: number
  /** True if the finished turn has a reply. */
  footer?: boolean
  durationMs?: number
  metrics?: TurnMetrics
  /** All replies, separated by blank lines. Empty if there are none. */
  copyText: string
  knownAbsolutePaths?: readonly string[]
  editedFiles?: EditedFile[]
  /** When the turn started. Only set if the transcript shows this time. */
  stampAt?: number
  /** Set for turns with hundreds of messages and activities. Known before the rest of the turn is built. */
  isLong?: true
}

/** The three flags are always false and `resetLabel` is empty, because threads don't contain this information yet. */
export interface UsageLimit {
  /** Identifies a single occurrence of the limit. */
  token: string
  resetsAt: number | null
  resumeAtReset: boolean
  canResume: boolean
  canAutoResume: boolean
  resetLabel: string
  /** The agent's own message about the limit. Empty if there is none. */
  limitation: string
}

/** The token counts of a turn. */
export interface TurnMetrics {
  inputTokens?: number
  outputTokens?: number
  cacheReadTokens?: number
  cacheWriteTokens?: number
  /** The percentage of input tokens that came from the cache, rounded. */
  cacheHitPercent?: number
}

// ---- The rows of a turn

export type TurnItem =
  | MessageFilesItem
  | UserMessageItem
  | TurnHeaderItem
  | ReplyTextItem
  | MediaItem
  | ShownOnComputerItem
  | SecretRequestItem
  | PluginSuggestionItem
  | TurnOutcomeItem
  | ConversationNoticeItem
  | WorkLogItem
  | SessionsItem
  | ChoicesItem
  | DocumentCardItem

export interface MessageFilesItem {
  type: 'files'
  id: string
  files: FileEntry[]
  /** Set if the user attached the files. */
  own?: true
}

/**
 * Delivery state of a message that this phone is sending. "behind": the message waits for an earlier one whose files
 * are still being uploaded.
 */
export type PendingMessageState = 'waiting' | 'uploading' | 'behind' | 'sending' | 'unsure'

export interface UserMessageItem {
  type: 'user'
  id: string
  text: string
  at: number
  /** Number of attachments that are neither images nor files. Missing if there are none. */
  attachments?: number
  origin?: MessageOrigin
  /** Set by the phone for messages that haven't reached the computer yet. */
  pending?: PendingMessageState
}

/** Who sent a message that the user didn't type. */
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
  /** What the agent is doing right now. */
  label: string
  turnId?: string
  lastEventAt: number
  /** Working time up to the last event, without the time spent waiting for the user. */
  workedMs: number
  safetyHold?: true
  waitingFor?: 'approval' | 'question'
}

export interface DoneTurnHeaderItem extends HeaderFields {
  live: false
  durationMs: number
  summaryLine?: string
  /** Numbers of added and deleted lines. Both are missing if there are none. */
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

/** A visual or an app's card that the agent showed on the computer. The phone can show visuals, but no app cards. */
export interface ShownOnComputerItem {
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
  /** Set if the agent never answered the message above. */
  unread?: true
}

// The transcript can show the next four items, but nothing creates them yet.

export interface WorkLogItem {
  type: 'work'
  id: string
  live: boolean
  phases: ToolCallGroup[]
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
  /** "working", "input", "draft", "failed" or "stopped". Any other value means that the chat is done. */
  state: string
  /** Id or folder of the project. */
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

export interface DocumentCardItem {
  type: 'document'
  id: string
  documentId: string
  title: string
  kind: string
}

/** Why the last turn didn't finish normally. */
export type TurnOutcome =
  | { state: 'limit'; detail?: string; resetsAt?: number }
  /** The turn never started, so the same message can be sent again. */
  | { state: 'not-sent' | 'start-failed'; retry: 'resend'; detail?: string }
  /**
   * `byUser` is set if the computer reports that the user stopped the turn. Otherwise, Tarn may have been closed on the
   * computer.
   */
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

/** Refers to a file on the computer. */
export type FileRef = AttachmentRef | FilePathRef | LibraryRef

export interface AttachmentRef {
  attachmentId: string
}

export interface FilePathRef extends FileScope {
  /** Absolute, or relative to the project's folder. */
  path: string
  /**
   * The file name as the agent wrote it. Only set if `path` is a guess. If a file with exactly this name exists, it is
   * used instead of `path`.
   */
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

/** A file that was edited in a turn, with the total of its changed lines. */
export interface EditedFile {
  path: string
  name: string
  additions: number
  deletions: number
}

/** A picture or video that a turn produced. The id of its `file` is the file's path. */
export type MediaEntry = {
  id: string
  kind: 'image' | 'video'
  /** Width divided by height. */
  aspectRatio?: number
  /** Id of the turn to which the media belongs. */
  sourceId: string
  /** Set if the file was only found by its path in a tool call or a reply. The agent may not have created it. */
  isNamed?: true
} & ({ status: 'pending' | 'failed' } | { status: 'ready'; file: FileEntry })

// ---- The work log

export type WorkEntry =
  | { type: 'prose'; id: string; text: string }
  | ToolCallGroup
  | { type: 'todo'; id: string; tasks: TaskListTask[] }
  | { type: 'narration'; id: string; line: string }

/** Consecutive tool calls without text between them. */
export interface ToolCallGroup {
  type: 'phase'
  id: string
  kind: ToolWorkKind
  title: string
  steps: WorkStep[]
  /** `failed` directly follows `label`, so it starts with a comma: "Ran 3 commands" + ", 1 failed". */
  summary?: { label: string; failed?: string }
}

export type ToolWorkKind = 'run' | 'edit' | 'research' | 'agent' | 'think' | 'other'

/**
 * What a tool call did, in the same terms for all agents. "web" is a web search, "fetch" loads a web page, "look" views
 * an image, "task" changes to-dos or runs in the background, and "app" calls a tool of an MCP server. Events such as
 * "Context compacted" have the action "event" instead.
 */
export type AgentActionKind =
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
  action: AgentActionKind | 'event'
  running?: true
  /** Set if the step is a background task. */
  taskId?: string
  failed?: true
  /** The user declined the call. */
  declined?: true
  /** The call ended before it was finished. */
  stopped?: true
  /** The files that were edited. Missing if the call only changed the file at `filePath`. */
  edits?: readonly ToolFileChangeSummary[]
  message?: InterSessionMessage
  /**
   * Heading of a call to one of the desktop's own tools. The text depends on whether the call is running, completed,
   * failed or cancelled.
   */
  tarnLabel?: string
}

/** A tool call of a turn, merged from all reports about it. */
export interface ToolCall extends ToolCallDetails {
  id: string
  kind: ToolWorkKind
  label: string
  /** Time of the first report. */
  at: number
  done: boolean
  failed: boolean
  declined?: true
  stopped?: true
  action: AgentActionKind | 'event'
  changedFiles?: ToolFileChange[]
  absolutePaths?: string[]
  /** Name of the desktop's own tool that was called. It determines the label of the step. */
  tarnTool?: string
  /** The agent's own type for the call, such as "command_execution" or "file_change". */
  itemType?: string
  message?: InterSessionMessage
  rawDetail?: string
  /** `running` and `taskId` are only set for background tasks. */
  running?: boolean
  taskId?: string
}

/** Details that tool descriptors, merged calls and displayed steps have in common. */
interface ToolCallDetails {
  /** What the step works on, in short form: a file, a command, a query or a host. */
  target?: string
  detail?: string
  command?: string
  output?: string
  exitCode?: number
  filePath?: string
  /** A unified diff of all changed files. */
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

/** A single report about a tool call, in the same format for all agents. */
export interface ToolDescriptor extends ToolCallDetails {
  action: AgentActionKind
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
  /** The path that the agent sent, absolute or relative. */
  path: string
  kind?: 'add' | 'delete' | 'update'
  diff?: string
  additions: number
  deletions: number
}

export type ToolFileChangeSummary = Pick<ToolFileChange, 'path' | 'kind'>

/** A message from another chat. */
export interface InterSessionMessage {
  sender: string
  body: string
  at: number
}

// ---- Questions and approvals

/** A request that the agent is waiting for. The `requestId` of an approval starts with "approval:". */
export interface QuestionPrompt {
  requestId: string
  /** Set for approvals, and for requests that this app can't show. */
  title?: string
  reason?: string
  /** Empty if this app can't show what the agent asks. */
  questions: PromptQuestion[]
  /** All open prompts in order, starting with this one. Only set if there are several. */
  queue?: QuestionPrompt[]
  /** The time at which the agent continues without an answer, in milliseconds. Desktop threads don't provide it yet. */
  autoResolveAt?: number
}

export interface PromptQuestion {
  /** Unique within the prompt. */
  id: string
  /**
   * The agent's own id for the question. Only set if `id` was changed to make it unique. The answer must be sent under
   * the agent's id.
   */
  answersTo?: string
  header?: string
  prompt: string
  /**
   * Everything that would be approved: the complete command, all arguments, full paths and all lines. Missing if
   * `prompt` already contains everything.
   */
  wholePrompt?: string
  /** Set if the computer sent only the beginning of what would be approved. */
  isCut?: true
  /** The commands, paths or arguments that the card of an approval shows. */
  asked?: readonly ItemToApprove[]
  multiSelect: boolean
  /** The user may answer in their own words. */
  allowCustom: boolean
  options: PromptOption[]
}

export interface ItemToApprove {
  /** "argument" is part of a command. "text" is anything that can't be identified as a command or a path. */
  is: 'command' | 'argument' | 'folder' | 'path' | 'text'
  /** The text exactly as the computer sent it, including line breaks. */
  text: string
  /** Only set for folders in which a command runs: the name of the argument that contains the folder. */
  name?: string
}

export interface PromptOption {
  id: string
  label: string
  description?: string
}
