// The interface of a paired computer, for the methods that screens call by name. `TarnAdapter` implements it.
import type { Clock } from '../clock'
import type { DesktopRpcLink, LinkCredentials } from '../link/desktopRpcLink'
import type {
  EmptyResponse,
  RequestOptionsWithTimeout,
  SendTimeLimit,
  ThrowIfStateChanged,
  ValidatingRpcLink,
} from '../link/validatedRequests'
import type { ListenerSet } from '../listeners'
import type { TarnLive } from '../live/liveDesktopState'
import type { DesktopProject, Thread } from '../live/projectAndThreadRecords'
import type { ModelSelectionResolver } from '../models/modelSelectionResolver'
import type { ProviderModelCache } from '../models/providerModelCache'
import type { WorkspacePaths } from '../projects/chatHomeProject'
import type { OrUnavailable } from '../unavailableResponseParts'
import type { AgentRunSettings, DeleteThreadCommand, DesktopCommand } from './desktopCommands'
import type { HubChat, Tarnbot } from './workspaceCatalog'

export interface ComputerClient extends ValidatingRpcLink {
  readonly credentials: LinkCredentials
  /** The computer's name in lists. */
  readonly hostName: string
  readonly phone: PhoneSystemServices
  /** State of the link. To send requests, use the methods of `ValidatingRpcLink`, which check the responses. */
  readonly link: Omit<DesktopRpcLink, 'request' | 'stream' | 'wake' | 'dispose'>
  readonly live: TarnLive
  /** The models that each agent offers. */
  readonly models: ProviderModelCache
  /** Selects the agent, account and model for a chat. */
  readonly choices: ModelSelectionResolver
  /** Which model, access and mode each chat uses. */
  readonly runSettings: RunSettingsByThread
  readonly branches: CurrentBranches
  readonly folders: KnownFolders

  /**
   * Sends a command. With `once`, it is never repeated, and the caller has to check the outcome if the response is
   * lost.
   */
  dispatch(
    command: DesktopCommand,
    commandId?: string,
    options?: CommandDispatchOptions,
  ): Promise<EmptyResponse>
  /** Resolves when the phone has received everything that the computer had sent before this call. */
  receivePendingEvents(timeoutMs: number): Promise<void>
  /** Sends a command that deletes something, under the same rules as `sendIfUnchanged`. */
  dispatchDelete(
    command: DeleteThreadCommand,
    expectUnchanged: ThrowIfStateChanged,
    commandId: string,
  ): Promise<EmptyResponse>
  /**
   * Calls the adapter's own method `coreMethodName`. A feature module can replace this method for its own chats, and
   * calls this function for all others.
   */
  core(coreMethodName: string, params: object, commandId: string): Promise<unknown>
  /** Id of the desktop's thread that belongs to a conversation. */
  threadIdFor(conversationId: string): Promise<string>
  workspacePaths(): Promise<WorkspacePaths>
  /** The working folder of a project, or of one of its worktrees. */
  cwd(projectId: string, worktreePath?: string | null): Promise<string>
  /** The Tarnbots of all feature modules. The parameter is the list that the phone shows now. */
  tarnbots(previousTarnbots: readonly Tarnbot[]): Promise<OrUnavailable<Tarnbot[]>>
  /** The thread that was opened last. Lists include it, even if it is old. */
  readonly openThreadId: string | null
  /** Chats of hubs (coordinated projects), as they were when the Tarnbots were last read. */
  hubChats(): HubChat[]
  /** The hub of a worker's chat, from the same list as `hubChats`. Undefined for all other chats. */
  hubIdOf(threadId: string): string | undefined
  /**
   * Notifies listeners when lists have to be updated for another reason than a changed project or thread, for example
   * because another branch was checked out.
   */
  readonly listListeners: ListenerSet
}

/** Reads and changes the settings of a chat by the id of its thread. */
interface RunSettingsByThread {
  /**
   * The settings to send with every command that starts the agent. `chat` is the thread as the computer reports it now.
   */
  effectiveSettings(chat: Thread): AgentRunSettings
  /**
   * Returns the settings to send with the first message of a new chat. `chosenSettings` contains what the user has
   * chosen. If an earlier attempt has already created the chat, the stricter value of each setting counts.
   */
  settingsForFirstMessage(threadId: string, chosenSettings: AgentRunSettings): AgentRunSettings
  /** Sends the changes one after the other. */
  applyChanges(threadId: string, changes: readonly ChatRunSettingChange[]): Promise<EmptyResponse>
  /** Whether a change of the chat's settings is on its way to the computer. */
  hasPendingChange(threadId: string): boolean
  /** Resolves when no change of the chat's settings is on its way any more. */
  whenNoChangesPending(threadId: string): Promise<void>
}

/** New values for some settings, and the request that sends them to the computer. */
export interface ChatRunSettingChange {
  settings: Partial<AgentRunSettings>
  send: (timeLimit: SendTimeLimit) => Promise<unknown>
}

export interface CommandDispatchOptions extends Pick<RequestOptionsWithTimeout, 'isWanted' | 'timeoutMs'> {
  once?: boolean
  /**
   * How long the command may wait for the link. A longer time than the default is only for later steps of a change that
   * has already begun.
   */
  sendWithinMs?: number
}

/** Services of the phone that the adapters of all computers use. */
export interface PhoneSystemServices {
  readonly clock: Clock
  /** Whether the app is in the background, where Android stops timers. */
  isInBackground?(): boolean
  /** Converts a time of the phone's clock to the computer's clock. If absent, both clocks are treated as equal. */
  computerTime?(phoneTime: number): number
  /** False until the phone has compared its clock with the computer's. If absent, both clocks are treated as equal. */
  isComputerTimeKnown?(): boolean
  /** A random UUID. */
  newId(): string
  /** For the few HTTP requests that don't go over the link. */
  readonly fetch: typeof globalThis.fetch
  readonly upload: UploadFileFunction
}

export interface FileToUpload {
  url: string
  headers: Record<string, string>
  /** A file on the phone is sent directly from disk. */
  body: Uint8Array<ArrayBuffer> | { uri: string }
  signal?: AbortSignal
  /** Receives the uploaded share, from 0 to 1. */
  onProgress?: (share: number) => void
}

/**
 * Posts the file and returns the response, whatever its status. Rejects if there is no response, or if the upload was
 * aborted.
 */
export type UploadFileFunction = (file: FileToUpload) => Promise<{ status: number; text: string }>

/** The current branch of each project. */
interface CurrentBranches {
  /** Resolves when all requested branches have been read; null if none is being read. */
  readonly whenBranchesRead: Promise<void> | null
  /** The last known branch, or an empty string before the first read. */
  branchOf(project: DesktopProject): string
  /** Stores a branch that the caller has just read. Returns whether the lists still show a different branch. */
  setBranch(projectId: string, branch: string): boolean
}

interface KnownFolders {
  /** Null until the computer has reported its home folder. */
  readonly paths: WorkspacePaths | null
  /**
   * Returns the id of the "Home" project, which is for new chats outside of the user's own projects. Creates it if it
   * doesn't exist yet.
   */
  chatHome(): Promise<string>
  /** Reads the paths at most once a minute, and never rejects, because lists also work without the paths. */
  loadPathsIfMissing(): Promise<void>
}
