// What the conversation is built from: the parts of a desktop thread that its display depends on. A shell
// summary, which has no messages and no activities, fits as well.
import type { Conversation } from './types'

export interface Thread {
  id: string
  projectId: string
  worktreePath?: string | null
  modelSelection: { provider: string; model: string }
  session?: ThreadSession | null
  latestTurn?: ThreadTurn | null
  latestUserMessageAt?: string | null
  messages?: readonly ThreadMessage[]
  activities?: readonly ThreadActivity[]
  pendingInteractions?: readonly PendingInteraction[] | null
}

export interface ThreadSession {
  status: string
  activeTurnId?: string | null
  lastError?: string | null
}

export interface ThreadTurn {
  turnId: string
  state: string
  requestedAt?: string | null
  startedAt?: string | null
  completedAt?: string | null
}

export interface ThreadMessage {
  id: string
  role: string
  text: string
  attachments?: readonly ThreadAttachment[]
  turnId?: string | null
  startsNewTurn?: boolean
  streaming: boolean
  dispatchOrigin?: string
  createdAt: string
  updatedAt: string
}

export interface ThreadAttachment {
  type: string
  id: string
  name: string
  mimeType?: string
  sizeBytes?: number
}

export interface ThreadActivity {
  id: string
  kind: string
  summary: string
  payload?: unknown
  turnId?: string | null
  createdAt: string
}

export interface PendingInteraction {
  requestId: string
  status: string
  resolvedAt?: string | null
}

/** The signature of `buildConversation`; `now` is the current time unless a test says otherwise. */
export type BuildConversation = (thread: Thread, now?: number) => Conversation
