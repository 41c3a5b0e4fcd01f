// What the phone lists of a computer: its projects, Tarnbots and chats. Each record is one row on the screen.
import type { RuntimePermissionMode } from '../agentProviders'

export interface Catalog {
  /** The user's own projects, followed by the containers for all other chats. */
  projects: Project[]
  tarnbots: Tarnbot[]
  /** Why the Tarnbots couldn't be read. `tarnbots` then contains those of the previous list. */
  tarnbotsUnread?: string
  /** True if the computer supports Tarnbots. Absent until a catalog has been read. */
  tarnbotTools?: boolean
  tarnbotFiles?: boolean
  /**
   * The newest chats, followed by older ones that are open, pinned, working or waiting for the user. The others are
   * loaded on request.
   */
  sessions: SessionSummary[]
  /** The chat that is open on the screen. `sessions` may not contain it, for example if it is archived. */
  open?: SessionSummary
  /**
   * Chats of hubs (coordinated projects): the hubs' own chats, and those of their workers that are working or waiting
   * for the user.
   */
  hubChats?: HubChat[]
  push?: boolean
}

export interface Project {
  id: string
  /** Empty for the containers of chats outside of the user's projects. */
  name: string
  path: string
  /** The computer's host name. */
  machine: string
  /** Empty until the branch has been read. */
  branch: string
  color: string
  additions: number
  deletions: number
  busy: boolean
  /** True for a container of chats that don't belong to any of the user's own projects. */
  container?: true
  /** True if the project has any chats. They may all be too old for `sessions`. */
  hasChats?: true
  /** The agent, model and account for new chats in the project. Absent if the project has no default of its own. */
  defaultHarness?: string
  defaultModel?: string
  defaultModelName?: string
  /** Settings of the default model, such as its effort. Absent in lists that an earlier version of the app stored. */
  defaultModelSettings?: Record<string, string>
  defaultAccountId?: string
}

/** What a chat needs from the user before it can continue. */
export type UserRequest = 'approval' | 'question'

/**
 * Lets the deletion of a chat fail if a person has written in it since the user saw it. Their message would be lost.
 */
export interface WithLastMessageTime {
  /**
   * When a person last wrote in the chat; 0 if nobody has. Absent in lists that an earlier version of the app stored.
   */
  saidAt?: number
}

/** One chat in a list. */
export interface SessionSummary extends WithLastMessageTime {
  id: string
  projectId: string
  title: string
  harness: string
  model: string
  /** Absent if the chat hasn't been started yet. */
  modelName?: string
  /** Settings of the model that differ from its defaults, such as its effort. */
  modelSettings?: Record<string, string>
  /** Absent for the agent's default account. */
  providerAccountId?: string
  branch: string
  worktreePath?: string
  runtimeMode?: RuntimePermissionMode
  /** True in plan mode. */
  plansFirst?: boolean
  /** In milliseconds. */
  updatedAt: number
  busy: boolean
  pinned?: boolean
  waiting?: UserRequest
  /** True if the last turn was completed, and neither failed nor was interrupted. */
  finished?: boolean
  tarnbotId?: string
  /** Id of the hub whose worker uses this chat. */
  hubId?: string
}

/** The chat of a hub, or of one of its workers. */
export interface HubChat {
  /** Id of the chat. */
  id: string
  hubId: string
  /** Name of the hub. */
  name: string
  /** True for the chat of the hub itself, false for a worker's. */
  own: boolean
  busy: boolean
  waiting?: UserRequest
  /** True if the last turn was completed, and neither failed nor was interrupted. */
  finished?: boolean
}

/** A hub's chat that can't continue without the user. */
export type WaitingHubChat = HubChat & { waiting: UserRequest }

export interface SessionListPage {
  sessions: SessionSummary[]
  hasMore: boolean
}

/** A companion agent. Its own chat is the conversation `tarnbotConversationId(id)`. */
export interface Tarnbot extends WithLastMessageTime {
  id: string
  /** The computer's id for the Tarnbot's own chat. Absent in lists that an earlier version of the app stored. */
  chatId?: string
  name: string
  /** Key of the Tarnbot's avatar in `TARNBOT_FACES`. */
  mascot: string
  color: string
  /** The projects that the Tarnbot may work in. */
  projectIds: string[]
  unread: number
  status: 'needs-you' | 'working' | 'idle'
  /** Chats that the Tarnbot has started and that wait for the user. Some of them appear in no other list. */
  asking?: SessionSummary[]
  /** A paused Tarnbot doesn't answer until it is resumed. */
  paused?: boolean
  /** Empty if there is no message yet. */
  lastMessage: string
  /**
   * True if the user wrote last, even if that message has no text. Absent in lists that an earlier version of the app
   * stored.
   */
  isLastMessageOwn?: boolean
  /** True if the last turn was completed, and neither failed nor was interrupted. */
  finished?: boolean
  lastActiveAt: number
  /**
   * Identifies the state of the chat from which `status`, `lastMessage` and `lastActiveAt` were read. Absent until the
   * last message has been read.
   */
  asOf?: string
  harness?: string
  model?: string
}

/** A group chat of Tarnbots. */
export interface TarnbotRoom extends WithLastMessageTime {
  id: string
  name: string
  /** Section in which the computer lists the room; empty if none. */
  section: string
  /** Who answers: "lead" (the first member), "everyone", or "mentions" (only members that the user mentions). */
  responder: string
  members: RoomMember[]
  working: boolean
  /** True if one of the members can't continue without the user. */
  waiting: boolean
  /** The last message, starting with the name of its sender. Empty if there is none yet. */
  lastMessage: string
  /** What is attached to the last message. */
  lastCarries: 'photo' | 'file' | null
  lastActiveAt: number
}

export interface RoomMember {
  id: string
  name: string
  /** Key of the member's avatar. */
  icon: string
  color: string
}

export interface TarnbotSettingsChanges {
  name?: string
  /** Key of the Tarnbot's avatar in `TARNBOT_FACES`. */
  mascot?: string
  /** A key of `TARNBOT_TONES`. Null gives the avatar its original color. */
  color?: string | null
  /** The agent (`harness`) and model that the Tarnbot should use. `model` is ignored without `harness`. */
  harness?: string
  model?: string
  modelSettings?: Record<string, string>
  addProject?: string
  removeProject?: string
}

/** The user's answer to a question or an approval request. */
export type QuestionReply =
  | {
      kind: 'answered'
      /** Maps the id of each question to the ids of the chosen options. */
      answers: Record<string, string[]>
      /** Maps the id of a question to the text that the user typed. */
      custom?: Record<string, string>
    }
  | { kind: 'skipped' }
