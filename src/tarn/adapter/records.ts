// What the phone lists of a computer: its projects, Tarnbots and chats, each as one row that screens draw.
import type { RuntimeMode } from '../agentProviders'

export interface Catalog {
  /** The computer's own projects, then the places that hold chats without a project. */
  projects: Project[]
  tarnbots: Tarnbot[]
  /** Why they are only those that an earlier list told. */
  tarnbotsUnread?: string
  /** This computer knows Tarnbots; absent until a catalog was read. */
  tarnbotTools?: boolean
  tarnbotFiles?: boolean
  /** The newest chats, then older ones that are pinned or wait for the user. Others come by page and by search. */
  sessions: SessionSummary[]
  /** The chat on screen, which may be in no list: archived, or an agent's own. */
  open?: SessionSummary
  /** The hubs' own chats, and those of their workers that wait for the user. */
  hubChats?: HubChat[]
  push?: boolean
}

export interface Project {
  id: string
  /** Empty on containers. */
  name: string
  path: string
  /** The computer's host name. */
  machine: string
  /** Empty until it is known. */
  branch: string
  color: string
  additions: number
  deletions: number
  busy: boolean
  /** It holds chats without a project. */
  container?: true
  /** It has chats, though lists may hold none of them: those name the newest of all projects. */
  hasChats?: true
  /** The agent and model that new chats of the project begin with; absent when it has no choice of its own. */
  defaultHarness?: string
  defaultModel?: string
  defaultModelName?: string
}

/** What a chat wants of the user before it goes on. */
export type UserRequest = 'approval' | 'question'

/** What a list tells of a chat that may be deleted: what people write there goes with it. */
export interface WithLastMessageTime {
  /** When a person wrote there last; 0 when nobody did. Lists that an earlier version kept don't have it. */
  saidAt?: number
}

/** One chat in a list. */
export interface SessionSummary extends WithLastMessageTime {
  id: string
  projectId: string
  title: string
  harness: string
  model: string
  /** Absent on a chat that still waits to be started. */
  modelName?: string
  /** What the model is set to where that isn't its default: its effort and the like. */
  modelSettings?: Record<string, string>
  /** Absent for the agent's own. */
  providerAccountId?: string
  branch: string
  worktreePath?: string
  runtimeMode?: RuntimeMode
  plansFirst?: boolean
  /** Milliseconds. */
  updatedAt: number
  busy: boolean
  pinned?: boolean
  waiting?: UserRequest
  /** Its last turn was completed: it neither failed nor was cut off. */
  finished?: boolean
  tarnbotId?: string
}

/** A hub's own chat, or one of its workers'. */
export interface HubChat {
  /** The chat's. */
  id: string
  hubId: string
  /** The hub's. */
  name: string
  /** It is the hub's own chat. */
  own: boolean
  busy: boolean
  waiting?: UserRequest
}

/** One that can't go on without the user. */
export type WaitingHubChat = HubChat & { waiting: UserRequest }

export interface SessionListPage {
  sessions: SessionSummary[]
  hasMore: boolean
}

/** A companion agent; its own chat is the conversation `tarnbotConversationId(id)`. */
export interface Tarnbot extends WithLastMessageTime {
  id: string
  /** Its own chat, by the id that the computer gave it. Lists that an earlier version kept don't have it. */
  chatId?: string
  name: string
  /** The key of its face. */
  mascot: string
  color: string
  /** The projects that it may work in. */
  projectIds: string[]
  unread: number
  status: 'needs-you' | 'working' | 'idle'
  /** The chats that it began and that can't go on without the user. No list has those in a folder of its own. */
  asking?: SessionSummary[]
  /** It answers nobody until it is resumed. */
  paused?: boolean
  /** Empty when nothing was said yet. */
  lastMessage: string
  lastActiveAt: number
  /** The moment of its chat that status, last line and time are from; absent until the line was read. */
  asOf?: string
  harness?: string
  model?: string
}

/** A group chat of Tarnbots. */
export interface TarnbotRoom extends WithLastMessageTime {
  id: string
  name: string
  /** Where it is filed on the computer; empty when it is not. */
  section: string
  /** Who answers: "lead" (the first member), "everyone" or "mentions" (only who was picked). */
  responder: string
  members: RoomMember[]
  working: boolean
  /** One of its members can't go on without the user. */
  waiting: boolean
  /** With its speaker's name before it. Empty when nothing was said yet. */
  lastMessage: string
  /** What the last line brought along. */
  lastCarries: 'photo' | 'file' | null
  lastActiveAt: number
}

export interface RoomMember {
  id: string
  name: string
  /** The key of its face. */
  icon: string
  color: string
}

export interface TarnbotChanges {
  name?: string
  /** The key of its face. */
  mascot?: string
  /** A key of `TARNBOT_TONES`; null leaves the face in its own tone. */
  color?: string | null
  /** The model counts only together with its harness. */
  harness?: string
  model?: string
  modelSettings?: Record<string, string>
  addProject?: string
  removeProject?: string
}

/** The answer to a question or an approval. */
export type QuestionReply =
  | {
      kind: 'answered'
      /** Question id to the ids of the chosen options. */
      answers: Record<string, string[]>
      /** Question id to the user's own words. */
      custom?: Record<string, string>
    }
  | { kind: 'skipped' }
