// The desktop's records as they arrive over the link, validated by `projectAndThreadShapes.ts`. They are never
// modified: a change creates a new object that shares all unchanged parts. Times are ISO 8601 strings.

// ---- Models and accounts

/** The agent, account, model and settings that were selected. */
export interface ModelSelection {
  /** "codex", "claudeAgent" and so on. `harnessOf` returns the phone's name for the agent. */
  provider: string
  /** The account on the computer; a provider's default account has the provider's own id. */
  instanceId?: string
  /** "default" is also a valid value. */
  model: string
  options?: Record<string, string | boolean>
}

/** One account of an agent, as the desktop reports it. */
export interface ProviderStatus {
  provider: string
  instanceId: string
  /** Absent means enabled. */
  enabled?: boolean
  /** "ready", "needsLogin", "notInstalled", "checking" or "error" with a reason. */
  readiness?: { state: string; reason?: string | null } | null
  status?: string | null
  available?: boolean
  /** "authenticated" or "unauthenticated", if the agent reports it. */
  authStatus?: string | null
  version?: string | null
  displayName?: string | null
  authLabel?: string | null
}

// ---- The shell: every project, and a summary of every thread

export interface DesktopProject {
  id: string
  title: string
  /** The project's folder on the computer. */
  workspaceRoot: string
  /**
   * Absent means "project". "chat" is the computer's container for chats that don't belong to a project. "group" is the
   * project of a Tarnbot or hub. Lists leave out projects of any other kind, and their chats.
   */
  kind?: string
  defaultModelSelection?: ModelSelection | null
  isPinned?: boolean
  updatedAt: string
}

export interface SidebarOrderItem {
  /** "thread" if the entry is a thread. */
  itemType: string
  /** "thread:" followed by the thread's id, if the entry is a thread. */
  key: string
  /** "pinned" if the entry is pinned. */
  destination: string
  /** Null if the entry isn't in one of the user's own sections. */
  sectionId?: string | null
  sortOrder: number
}

// ---- Threads

/** One conversation. The shell has only summaries, without messages, activities and pending interactions. */
export interface Thread {
  id: string
  projectId: string
  title: string
  modelSelection: ModelSelection
  /** The desktop's permission mode: "approval-required", "auto" or "full-access". */
  runtimeMode: string
  /** "default" or "plan". A missing value means "default". */
  interactionMode?: string | null
  branch?: string | null
  /** Set when the thread works in a worktree of its own. */
  worktreePath?: string | null
  latestTurn?: ThreadTurn | null
  session?: ThreadSession | null
  /** Oldest first, like `activities`. */
  messages?: ThreadMessage[]
  activities?: ThreadActivity[]
  pendingInteractions?: PendingInteraction[] | null
  hasPendingApprovals?: boolean
  hasPendingUserInput?: boolean
  createdAt: string
  updatedAt: string
  latestUserMessageAt?: string | null
  /** Used only if the desktop sends no sidebar order. */
  isPinned?: boolean
  archivedAt?: string | null
  /** A thread that has this field or one of the next three is not listed. */
  parentThreadId?: string | null
  subagentAgentId?: string | null
  sidechatSourceThreadId?: string | null
  spaceItem?: object | null
  /** If true, the thread is listed only after a message was sent or its canvas was edited. */
  listedAfterFirstSend?: boolean
  canvasEditedAt?: string | null
  lastKnownPr?: PullRequest | null
}

export interface PullRequest {
  number: number
  title: string
  url: string
  /** "open", "merged" … */
  state: string
  mergeQueued?: boolean
}

export interface ThreadMessage {
  /** For a message sent from the phone, the id that the phone chose. */
  id: string
  /** Only "user" and "assistant" are shown. */
  role: string
  /** Grows while `streaming`. */
  text: string
  attachments?: MessageAttachment[]
  /** How a message sent during a running turn was delivered. */
  dispatchMode?: 'steer' | 'queue'
  /** False for a message that joined the running turn. */
  startsNewTurn?: boolean
  turnId?: string | null
  streaming: boolean
  /** "automation" or "agent" if the user did not send the message. */
  dispatchOrigin?: string
  createdAt: string
  updatedAt: string
}

/** A file, an image or selected text that was sent with a message. */
export interface MessageAttachment {
  /** Only "image" and "file" can be opened on the phone. Other types include text that was selected on the computer. */
  type: string
  id: string
  name: string
  mimeType: string
  sizeBytes: number
}

/** The desktop's reference to an uploaded attachment. */
export interface UploadedRef extends MessageAttachment {
  type: 'image' | 'file'
}

/** Everything in a thread that isn't a message: tool calls, approvals, progress. */
export interface ThreadActivity {
  id: string
  /** "tool.started", "approval.requested" … */
  kind: string
  summary: string
  /** Depends on `kind`. Approvals and questions have a `requestId`, and sometimes a `lifecycleGeneration`. */
  payload?: unknown
  turnId?: string | null
  createdAt: string
}

export interface ThreadTurn {
  turnId: string
  /** "requested", "starting", "running", "completed", "interrupted", "error", "failed" or "cancelled". */
  state: string
  requestedAt?: string | null
  startedAt?: string | null
  completedAt?: string | null
}

export interface ThreadSession {
  /** "starting", "running", "interrupted", "stopped", "error" … */
  status: string
  activeTurnId?: string | null
  lastError?: string | null
}

/** An approval or a question for which the desktop is waiting. */
export interface PendingInteraction {
  /** The `requestId` of the activity that asked the user. */
  requestId: string
  /** "pending" while open. */
  status: string
  resolvedAt?: string | null
  /** Sent back with the user's answer. */
  lifecycleGeneration?: string | null
}

// ---- The stream of one thread

/** One change of one thread. */
export interface ThreadEvent {
  type: string
  payload?: object | null
  /** Increases within one thread. */
  sequence?: number
}

// ---- Guest shares

/** A thread shared with guests. */
export interface GuestShare {
  id: string
  threadId: string
  inviteUrl?: string | null
  /** Absent until a guest has joined. */
  guestName?: string | null
  /** "online", "offline", or any other value while the guest is connecting. */
  relayStatus?: string | null
  messages?: GuestMessage[] | null
}

export interface GuestMessage {
  id: string
  text: string
  /** "pending" until the user has decided about the message. */
  status?: string | null
}
