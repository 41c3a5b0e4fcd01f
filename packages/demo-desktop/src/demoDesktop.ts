// A running demo desktop as tests and `npm start` see it: where it is, and the levers that steer it.
import type { Clock } from './clock.ts'
import type { Fields } from './service/fields.ts'
import type { Receipt } from './service/receipts.ts'
import type { RefusalDetails } from './service/refusal.ts'
import type { Fault, FaultRun } from './service/trouble.ts'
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
export type PairingForm = 'link' | 'words' | 'app'

/** Everything is asynchronous, so that a desktop in a process of its own is steered the same way. */
export interface DemoDesktop {
  readonly origin: string
  readonly port: number
  newPairingLink(form?: PairingForm, validForMs?: number): Promise<string>
  /** Resolves once a device has paired with this link. */
  untilPaired(link: string): Promise<void>
  /** The link breaks without a word, as in a tunnel; the desktop stays there. */
  dropEveryLink(): Promise<void>
  /** Nothing is read or answered until `resume`; connections stay open. */
  stall(): Promise<void>
  resume(): Promise<void>
  /** Away until `comeBack`: the port is closed. */
  goAway(): Promise<void>
  comeBack(): Promise<void>
  restart(): Promise<void>
  /** `tag` as in "git.status", "thread.create" or "POST /api/attachments/upload". */
  refuse(tag: string, message?: string, details?: RefusalDetails, times?: number): Promise<void>
  /** What the next requests meet; null as a tag hits all of them. */
  misbehave(tag: string | null, fault: Fault, times?: number): Promise<void>
  startFaults(run: FaultRun): Promise<void>
  /** Copies of a project are half made for so long, as those of a large one. */
  copySlowly(ms: number): Promise<void>
  /** Ends every fault, refusal and stall, or those of one tag; late answers arrive, and copies are made. */
  behave(tag?: string): Promise<void>
  advance(ms: number): Promise<void>
  /**
   * What arrived under a request tag, a command type, a commandId, a messageId or a message's exact text; everything when
   * left out.
   */
  received(what?: string): Promise<Receipt[]>
  untilReceived(what: string, times?: number): Promise<void>
  /** Until the thread's agent rests; one that waits for an answer is still at work. */
  untilQuiet(threadId: string): Promise<void>
  /**
   * Adds a chat with a history of so many turns; resolves to its thread id. A Tarnbot goes on in it. With `askedOnce` all
   * of it came of the first message.
   */
  addHistory(turns: number, more?: { tarnbotId?: string; askedOnce?: boolean }): Promise<string>
  /** Adds a room in which so many lines were said; resolves to its id. */
  addRoom(lines: number): Promise<string>
  /** Has so many scheduled tasks, with so many runs altogether, in place of its own. */
  haveTasks(tasks: number, runs: number): Promise<void>
  /** How often a user message with exactly this text stands in any thread. */
  countMessages(text: string): Promise<number>
  thread(id: string): Promise<Thread | null>
  threads(): Promise<Thread[]>
  /** Does what the person at the computer could do: any request of the service. */
  ask(tag: string, payload?: Fields): Promise<unknown>
  close(): Promise<void>
  /** Dies without a word, as with its power. Only one with `ownProcess` can. */
  kill?(): Promise<void>
}
