// A running demo desktop as tests and `npm start` see it: where it is, and the levers that steer it.
import type { Clock } from './clock.ts'
import type { RandomFaultOptions, SimulatedFault } from './service/faultInjector.ts'
import type { JsonObject } from './service/fields.ts'
import type { RequestErrorDetails } from './service/requestError.ts'
import type { ReceivedRequest } from './service/requestLog.ts'
import type { Thread } from './workspace/records.ts'

export interface DemoDesktopOptions {
  /** A free one when left out. */
  port?: number
  /** Where it keeps its work; a folder that goes away with it when left out. */
  folder?: string
  /** The built browser app to serve. */
  web?: string
  /** Origins of our own app served from elsewhere; only these and its own get an answer in a browser. */
  appOrigins?: string[]
  /** Lets other machines on the network in (with a pairing code). */
  network?: boolean
  /** Runs in a process of its own, which ends with this one. */
  ownProcess?: boolean
  /** "by hand": time stands still until `advance`. */
  time?: 'running' | 'by hand'
  /** The test's own clock, for a desktop in the same process; wins over `time`. */
  clock?: Clock
  /** How much faster than in life the agents work; 1 when left out. */
  speed?: number
  /** Does what phones may rely on, and has none of this desktop's other habits: `plain.ts` names them. */
  plain?: boolean
}

/** `link`: "http://…/pair#token=…", `words`: address and code, `app`: "tarn://pair?…". */
export type PairingLinkFormat = 'link' | 'words' | 'app'

/** Everything is asynchronous, so that a desktop in a process of its own is steered the same way. */
export interface DemoDesktop {
  readonly origin: string
  readonly port: number
  newPairingLink(format?: PairingLinkFormat, validForMs?: number): Promise<string>
  /** Resolves once a device has paired with this link. */
  untilPaired(link: string): Promise<void>
  /** The link breaks without a word, as in a tunnel; the desktop stays there. */
  dropConnections(): Promise<void>
  /** Nothing is read or answered until `resume`; connections stay open. */
  stall(): Promise<void>
  resume(): Promise<void>
  /** Away until `goOnline`: the port is closed. */
  goOffline(): Promise<void>
  goOnline(): Promise<void>
  restart(): Promise<void>
  /** `tag` as in "git.status", "thread.create" or "POST /api/attachments/upload". */
  refuse(tag: string, message?: string, details?: RequestErrorDetails, times?: number): Promise<void>
  /** What the next requests meet; null as a tag hits all of them. */
  injectFault(tag: string | null, fault: SimulatedFault, times?: number): Promise<void>
  startRandomFaults(run: RandomFaultOptions): Promise<void>
  /** Copies of a project are half made for so long, as those of a large one. */
  setWorktreeDelay(ms: number): Promise<void>
  /** Ends every fault, refusal and stall, or those of one tag; late answers arrive, and copies are made. */
  clearFaults(tag?: string): Promise<void>
  advance(ms: number): Promise<void>
  /**
   * What arrived under a request tag, a command type, a commandId, a messageId or a message's exact text; everything when
   * left out.
   */
  receivedRequests(what?: string): Promise<ReceivedRequest[]>
  untilReceived(what: string, times?: number): Promise<void>
  /** Until the thread's agent rests; one that waits for an answer is still at work. */
  untilIdle(threadId: string): Promise<void>
  /**
   * Adds a chat with a history of so many turns; resolves to its thread id. A Tarnbot goes on in it. With `askedOnce` all
   * of it came of the first message.
   */
  addLongChat(turns: number, options?: { tarnbotId?: string; askedOnce?: boolean }): Promise<string>
  /** Adds a room in which so many lines were said; resolves to its id. */
  addRoom(lines: number): Promise<string>
  /** Has so many scheduled tasks, with so many runs altogether, in place of its own. */
  replaceTasks(tasks: number, runs: number): Promise<void>
  /** How often a user message with exactly this text stands in any thread. */
  countMessages(text: string): Promise<number>
  thread(id: string): Promise<Thread | null>
  threads(): Promise<Thread[]>
  /** Does what the person at the computer could do: any request of the service. */
  request(tag: string, payload?: JsonObject): Promise<unknown>
  close(): Promise<void>
  /** Dies without a word, as with its power. Only one with `ownProcess` can. */
  kill?(): Promise<void>
}
