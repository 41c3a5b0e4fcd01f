// The desktop's records as they come over the link: projects, threads, and what happens in them. `usageShapes.ts` checks
// them where they enter. They are never changed in place: a change is a new object that shares
// every part which stayed the same. Times are ISO-8601 texts, ids are the desktop's own.

// ---- Models and accounts

/** The desktop's choice of an agent, an account, a model and its settings. */
export interface ModelSelection {
  /** "codex", "claudeAgent" …; `harnessOf` gives the phone's name for it. */
  provider: string
  /** The account on the computer; a provider's default account has the provider's own id. */
  instanceId?: string
  /** "default" is a model too. */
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
  /** "authenticated" or "unauthenticated", where the agent tells. */
  authStatus?: string | null
  version?: string | null
  displayName?: string | null
  authLabel?: string | null
}

// ---- The shell: every project, and every thread in short

export interface DesktopProject {
  id: string
  title: string
  /** Its folder on the computer. */
  workspaceRoot: string
  /** Absent means "project"; "chat" holds chats without a project, "group" is a group project. */
  kind?: 'project' | 'chat' | 'group'
  defaultModelSelection?: ModelSelection | null
  isPinned?: boolean
  updatedAt: string
}

export interface SidebarOrderItem {
  /** "thread" for a thread's entry. */
  itemType: string
  /** "thread:" and the thread's id, for a thread's entry. */
  key: string
  destination: string
  /** Null when the entry is in no section of the user's own. */
  sectionId?: string | null
  sortOrder: number
}

// ---- Threads

/** One conversation. The shell's records have no messages, activities and pending interactions. */
export interface Thread {
  id: string
  projectId: string
  title: string
  modelSelection: ModelSelection
  /** The desktop's permission mode: "approval-required", "auto" or "full-access". */
  runtimeMode: string
  /** "default", also when absent, or "plan". */
  interactionMode?: string | null
  branch?: string | null
  /** Set when the thread works in a worktree of its own. */
  worktreePath?: string | null
  latestTurn?: ThreadTurn | null
  session?: ThreadSession | null
  /** Oldest first, as `activities`. */
  messages?: ThreadMessage[]
  activities?: ThreadActivity[]
  pendingInteractions?: PendingInteraction[] | null
  hasPendingApprovals?: boolean
  hasPendingUserInput?: boolean
  createdAt: string
  updatedAt: string
  latestUserMessageAt?: string | null
  /** Counts only while the desktop sends no sidebar order. */
  isPinned?: boolean
  archivedAt?: string | null
  /** This and the next three keep a thread out of the lists. */
  parentThreadId?: string | null
  subagentAgentId?: string | null
  sidechatSourceThreadId?: string | null
  spaceItem?: object | null
  /** Listed only once something was sent or its canvas was edited. */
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
  /** "automation" or "agent" when the user did not send it. */
  dispatchOrigin?: string
  createdAt: string
  updatedAt: string
}

/** What came with a message. */
export interface MessageAttachment {
  /** Others than "image" and "file" can't be opened here, such as words that were selected at the computer. */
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

/** Everything in a thread that is no message: tool calls, approvals, progress. */
export interface ThreadActivity {
  id: string
  /** "tool.started", "approval.requested" … */
  kind: string
  summary: string
  /** By kind; approvals and questions carry `requestId` and perhaps `lifecycleGeneration`. */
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

/** An approval or a question that the desktop waits on. */
export interface PendingInteraction {
  /** The `requestId` of the activity that asked. */
  requestId: string
  /** "pending" while open. */
  status: string
  resolvedAt?: string | null
  /** Sent back with the answer. */
  lifecycleGeneration?: string | null
}

// ---- The stream of one thread

/** One change of one thread. */
export interface ThreadEvent {
  type: string
  payload?: object | null
  /** Rises within one thread. */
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
  /** "online", "offline", or any other word while the guest is being connected. */
  relayStatus?: string | null
  messages?: GuestMessage[] | null
}

export interface GuestMessage {
  id: string
  text: string
  /** "pending" until the user decided on it. */
  status?: string | null
}
