// Projects and threads in the format that is sent to phones. `src/tarn/live/projectAndThreadRecords.ts` in the app
// explains more fields.

export interface ModelSelection {
  provider: string
  instanceId?: string
  model: string
  options?: Record<string, unknown>
}

export interface DesktopProject {
  id: string
  title: string
  workspaceRoot: string
  /**
   * "chat" is the project that contains the chats without a project. "group" is the project of a Tarnbot or of a
   * coordinated project. Phones don't know "new-kind", which only a plain desktop has.
   */
  kind: 'project' | 'chat' | 'group' | 'new-kind'
  defaultModelSelection?: ModelSelection
  isPinned: boolean
  createdAt: string
  updatedAt: string
}

export interface AttachmentReference {
  type: 'image' | 'file'
  id: string
  name: string
  mimeType: string
  sizeBytes: number
}

/** An app or connector that a message mentions. */
export interface AppMention {
  name: string
  /** "connector://", followed by the name of the app's server. */
  path: string
}

export interface ThreadMessage {
  id: string
  role: 'user' | 'assistant'
  text: string
  attachments: AttachmentReference[]
  mentions?: AppMention[]
  turnId: string | null
  streaming: boolean
  dispatchMode?: 'steer' | 'queue'
  startsNewTurn?: boolean
  dispatchOrigin?: 'automation' | 'agent'
  createdAt: string
  updatedAt: string
}

export interface ThreadActivity {
  id: string
  kind: string
  tone: 'info' | 'tool' | 'approval' | 'error'
  summary: string
  payload: Record<string, unknown>
  turnId: string | null
  createdAt: string
}

export type AgentTurnState = 'requested' | 'starting' | 'running' | 'completed' | 'interrupted' | 'error'

export interface ThreadTurn {
  turnId: string
  state: AgentTurnState
  requestedAt: string
  startedAt: string | null
  completedAt: string | null
}

export interface ThreadSession {
  status: 'starting' | 'running' | 'ready' | 'interrupted' | 'stopped' | 'error'
  activeTurnId: string | null
  lastError?: string | null
  updatedAt: string
}

export interface PendingInteraction {
  requestId: string
  kind: 'approval' | 'user-input'
  status: 'pending' | 'resolved'
  /** Id of the agent's run that asks. Answers with a different id are refused. */
  lifecycleGeneration: string
  createdAt: string
  resolvedAt: string | null
}

export const AGENT_PERMISSION_MODES = ['approval-required', 'auto', 'full-access'] as const
export type AgentPermissionMode = (typeof AGENT_PERMISSION_MODES)[number]
type InteractionMode = 'default' | 'plan'

/** The part of a thread that lists show. */
export interface ThreadSummary {
  id: string
  projectId: string
  title: string
  modelSelection: ModelSelection
  runtimeMode: AgentPermissionMode
  interactionMode: InteractionMode
  branch: string | null
  worktreePath: string | null
  latestTurn: ThreadTurn | null
  session: ThreadSession | null
  hasPendingApprovals: boolean
  hasPendingUserInput: boolean
  createdAt: string
  updatedAt: string
  latestUserMessageAt: string | null
  isPinned: boolean
  archivedAt: string | null
  parentThreadId: string | null
  subagentAgentId: string | null
  /** The turn in which the agent of another thread created this one. */
  begunInTurnId?: string
  sidechatSourceThreadId: string | null
  spaceItem: Record<string, unknown> | null
  listedAfterFirstSend?: boolean
  canvasEditedAt?: string | null
  lastKnownPr: { number: number; title: string; url: string; state: string; mergeQueued: boolean } | null
}

export interface Thread extends ThreadSummary {
  messages: ThreadMessage[]
  activities: ThreadActivity[]
  pendingInteractions: PendingInteraction[]
}

export interface SidebarOrderItem {
  itemType: 'thread' | 'project' | 'section'
  key: string
  destination: 'pinned' | 'default' | 'section'
  sectionId: string | null
  sortOrder: number
}

export interface SidebarOrder {
  items: SidebarOrderItem[]
  revision: number
}

export type ShellChange =
  | { kind: 'project-upserted'; project: DesktopProject }
  | { kind: 'project-removed'; projectId: string }
  | { kind: 'thread-upserted'; thread: ThreadSummary }
  | { kind: 'thread-removed'; threadId: string }
  | { kind: 'sidebar-order-changed'; sidebarOrderItems: SidebarOrderItem[]; sidebarOrderRevision: number }
