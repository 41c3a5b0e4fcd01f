// One paired computer, as the methods of the vocabulary know it: all that an area of the app is lent to do its work.
import type { Clock } from '../clock'
import type {
  EmptyResponse,
  ExpectUnchanged,
  RequestOptionsWithTimeout,
  ResponseCheckingLink,
} from '../link/checkedLink'
import type { DesktopLink, LinkCredentials } from '../link/desktopLink'
import type { Listeners } from '../listeners'
import type { DesktopProject, Thread } from '../live/records'
import type { TarnLive } from '../live/tarnLive'
import type { ModelCache } from '../models/modelCache'
import type { ModelSelector } from '../models/modelSelector'
import type { WorkspacePaths } from '../projects/chatHome'
import type { OrUnavailable } from '../unavailableParts'
import type { AgentRunSettings, DeleteThreadCommand, DesktopCommand } from './desktopCommands'
import type { HubChat, Tarnbot } from './records'

export interface Computer extends ResponseCheckingLink {
  readonly credentials: LinkCredentials
  /** As lists name it. */
  readonly hostName: string
  readonly phone: PhoneServices
  /** How the link is. What goes over it is asked, told and followed below. */
  readonly link: Omit<DesktopLink, 'request' | 'stream' | 'wake' | 'dispose'>
  readonly live: TarnLive
  /** The models that each agent offers. */
  readonly models: ModelCache
  /** Which agent, account and model a chat runs with. */
  readonly choices: ModelSelector
  /** What each chat runs with. */
  readonly runSettings: RunSettingsByThread
  readonly branches: CurrentBranches
  readonly folders: KnownFolders

  /** `once` is for whoever looks himself what became of it before he sends it again. */
  dispatch(
    command: DesktopCommand,
    commandId?: string,
    options?: CommandDispatchOptions,
  ): Promise<EmptyResponse>
  /** Resolves once the phone has heard all that the computer had said by then. */
  receivePendingEvents(limitMs: number): Promise<void>
  /** As `replace`. */
  dispatchDelete(
    command: DeleteThreadCommand,
    expectUnchanged: ExpectUnchanged,
    commandId: string,
  ): Promise<EmptyResponse>
  /** The adapter's own word of that name, for an area that says something else only in chats of its own. */
  core(name: string, params: object, commandId: string): Promise<unknown>
  /** The desktop's thread that a conversation is. */
  threadIdFor(conversationId: string): Promise<string>
  workspacePaths(): Promise<WorkspacePaths>
  /** The folder that work of a project or of its worktree happens in. */
  cwd(projectId: string, worktreePath?: string | null): Promise<string>
  /** Those of all areas. `earlier` is what an earlier list told of them. */
  tarnbots(earlier: readonly Tarnbot[]): Promise<OrUnavailable<Tarnbot[]>>
  /** The thread that was opened last: the lists hold it, however old it is. */
  readonly openThreadId: string | null
  /** As far as the last list of Tarnbots told. */
  hubChats(): HubChat[]
  /** Told when the lists could say more than they did, though no project or thread changed. */
  readonly listListeners: Listeners
}

/** Where what a chat runs with is read and changed, by its thread. */
interface RunSettingsByThread {
  /** For everything that sets the agent to work. `chat` is how the computer tells of it now. */
  effectiveSettings(chat: Thread): AgentRunSettings
  /** The same for a chat that is about to begin with `start`, and may have been made already. */
  effectiveStartSettings(threadId: string, start: AgentRunSettings): AgentRunSettings
  /** One step after the other. */
  applyChanges(threadId: string, changes: readonly SettingChangeRequest[]): Promise<EmptyResponse>
  /** A choice for the chat is on its way to the computer. */
  hasPendingChange(threadId: string): boolean
  /** Resolves once the computer has answered every choice for the chat, or can't. */
  whenNoChangesPending(threadId: string): Promise<void>
}

/** One thing that is to be otherwise from now on, and how the computer is told. */
export interface SettingChangeRequest {
  settings: Partial<AgentRunSettings>
  send: () => Promise<unknown>
}

export interface CommandDispatchOptions extends Pick<RequestOptionsWithTimeout, 'isWanted' | 'timeoutMs'> {
  once?: boolean
  /** For the next step of what is half done already: it may wait so long for the link. */
  sendWithinMs?: number
}

/** What the phone lends to the work with every computer. */
export interface PhoneServices {
  readonly clock: Clock
  /** What the computer's clock showed at a time of the phone's. The same when left out. */
  computerTime?(phoneTime: number): number
  /** A random UUID. */
  newId(): string
  /** For the few requests that don't go over the link. */
  readonly fetch: typeof globalThis.fetch
  readonly upload: UploadFileFunction
}

export interface FileToUpload {
  url: string
  headers: Record<string, string>
  /** A file on the phone goes straight from its disk. */
  body: Uint8Array<ArrayBuffer> | { uri: string }
  signal?: AbortSignal
  /** A share from 0 to 1. */
  onProgress?: (share: number) => void
}

/** Posts the bytes and gives the answer, whatever its status. Rejects when there is none, or when aborted. */
export type UploadFileFunction = (file: FileToUpload) => Promise<{ status: number; text: string }>

/** The branch that each project is on. */
interface CurrentBranches {
  /** Resolves once every branch that was asked for is known; null when none is. */
  readonly pendingReads: Promise<void> | null
  /** Empty until it is known. */
  branchOf(project: DesktopProject): string
  /** Whoever has just read it says so. Gives whether the lists don't show it yet. */
  setBranch(projectId: string, branch: string): boolean
}

interface KnownFolders {
  /** Null until the computer told its home folder. */
  readonly paths: WorkspacePaths | null
  /** The id of the project for chats without one; it is made when there is none. */
  chatHome(): Promise<string>
  /** For lists, which do without: they wait at most once a minute, and never fail for it. */
  readPathsForLists(): Promise<void>
}
