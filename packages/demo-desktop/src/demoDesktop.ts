// A running demo desktop, as tests and `npm start` use it: its address, and methods that control it.
import type { Clock } from './clock.ts'
import type { RandomFaultOptions, SimulatedFault } from './service/faultInjector.ts'
import type { JsonObject } from './service/fields.ts'
import type { RequestErrorDetails } from './service/requestError.ts'
import type { ReceivedRequest } from './service/requestLog.ts'
import type { Thread } from './workspace/workspaceTypes.ts'

export interface DemoDesktopOptions {
  /** Default: a free port. */
  port?: number
  /** Where the desktop stores its data. Default: a temporary folder that is deleted when the desktop is closed. */
  folder?: string
  /** Folder with the built browser app, which the desktop serves. */
  web?: string
  /**
   * Other origins that serve our own browser app. Pages from any other origin, except the desktop's own, get no
   * response.
   */
  appOrigins?: string[]
  /** Accepts connections from other machines on the network. They still need a pairing code. */
  network?: boolean
  /** Runs the desktop in a separate process, which ends with this one. */
  ownProcess?: boolean
  /** "by hand" means that time stands still until `advance` is called. */
  time?: 'running' | 'by hand'
  /** The test's own clock, for a desktop in the same process. Overrides `time`. */
  clock?: Clock
  /** How many times faster than normal the agents work. Default: 1. */
  speed?: number
  /** Simulates a desktop that does only what phones may rely on. `plain.ts` lists the differences. */
  plain?: boolean
}

/** "link" is "http://…/pair#token=…", "words" is the address and the code, and "app" is "tarn://pair?…". */
export type PairingLinkFormat = 'link' | 'words' | 'app'

/** All methods are asynchronous, so that a desktop in another process can be controlled in the same way. */
export interface DemoDesktop {
  readonly origin: string
  readonly port: number
  newPairingLink(format?: PairingLinkFormat, validForMs?: number): Promise<string>
  /** Resolves once a device has paired with this link. */
  untilPaired(link: string): Promise<void>
  /** Breaks all connections without closing them properly, as a failing tunnel would. The desktop keeps running. */
  dropConnections(): Promise<void>
  /** Stops reading requests and sending responses until `resume` is called. Connections stay open. */
  stall(): Promise<void>
  resume(): Promise<void>
  /** Closes the desktop and its port until `goOnline` is called. */
  goOffline(): Promise<void>
  goOnline(): Promise<void>
  restart(): Promise<void>
  /**
   * Refuses the next `times` requests with this tag. Default: all of them. `tag` is a request ("git.status"), a command
   * ("thread.create") or a route ("POST /api/attachments/upload").
   */
  refuse(tag: string, message?: string, details?: RequestErrorDetails, times?: number): Promise<void>
  /** Applies a fault to the next `times` requests with this tag. Default: one. The tag null matches all requests. */
  injectFault(tag: string | null, fault: SimulatedFault, times?: number): Promise<void>
  startRandomFaults(run: RandomFaultOptions): Promise<void>
  /**
   * Sets how long git takes to fill a new worktree, as with a large project. Until then, half of the files are missing.
   */
  setWorktreeDelay(ms: number): Promise<void>
  /**
   * Removes all faults, refusals and stalls, or only those of one tag. Delayed responses are sent immediately, and
   * worktrees that are still being copied are completed.
   */
  clearFaults(tag?: string): Promise<void>
  /** Moves the time forward. Only available if `time` is "by hand". */
  advance(ms: number): Promise<void>
  /**
   * Returns the requests that match `what`: a request tag, a command type or id, a message id, or a message's exact
   * text. Default: all requests.
   */
  receivedRequests(what?: string): Promise<ReceivedRequest[]>
  /** Resolves once `times` matching requests have arrived in total. Default: one. */
  untilReceived(what: string, times?: number): Promise<void>
  /** Resolves when the thread's agent is idle. An agent that waits for an answer isn't idle. */
  untilIdle(threadId: string): Promise<void>
  /**
   * Adds a chat with this many turns, and resolves to its thread id. `tarnbotId` makes it that Tarnbot's chat with the
   * user. With `askedOnce`, all replies belong to the first message.
   */
  addLongChat(turns: number, options?: { tarnbotId?: string; askedOnce?: boolean }): Promise<string>
  /** Adds a room with this many lines, and resolves to its id. */
  addRoom(lines: number): Promise<string>
  /** Replaces all scheduled tasks with `tasks` new ones, which have `runs` runs in total. */
  replaceTasks(tasks: number, runs: number): Promise<void>
  /** Counts the user messages in all threads that have exactly this text. */
  countMessages(text: string): Promise<number>
  thread(id: string): Promise<Thread | null>
  threads(): Promise<Thread[]>
  /** Sends any request to the service, with the rights of the user at the computer. */
  request(tag: string, payload?: JsonObject): Promise<unknown>
  close(): Promise<void>
  /** Ends the process without saving, as a power failure would. Only available with `ownProcess`. */
  kill?(): Promise<void>
}
