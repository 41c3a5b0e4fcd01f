// What the rest of the app sees of the link to one computer.
import type { Stop } from '../clock'
import type { TarnRpcError } from './failures'

/** "unauthorized" is final: the computer has removed this phone. */
export type LinkState = 'connecting' | 'open' | 'offline' | 'unauthorized'

/** How long the app was away: after a long absence a new socket is prepared at once. */
export type WakeKind = 'short' | 'long'

export interface LinkCredentials {
  /** Scheme, host and port, without a path: "http://192.168.1.20:4870". */
  readonly origin: string
  readonly bearer: string
}

/** Background calls let waiting foreground calls of their class go first. */
export type RequestPriority = 'foreground' | 'background'

export interface RequestOptions {
  /** "foreground" when left out. */
  priority?: RequestPriority
  /**
   * It leaves in this very turn or fails: it waits for no place and no link, and is never sent again. For what acts on
   * something that changes meanwhile.
   */
  sendNowOrFail?: boolean
  /** How long it may wait for a free place and for the link, when that is less than it may wait for its answer. */
  sendWithinMs?: number
  /** Asked when it could leave: whoever pressed may have taken it back while it waited, and then it never leaves. */
  isWanted?(): boolean
}

/** What a long action hands over to be told its end. */
export interface LongActionCallbacks {
  /**
   * Called once, unless the action is stopped first. Null when the computer finished it; otherwise why it is
   * not known to have finished. After a lost link it may still have run: ask the computer before repeating it.
   */
  onEnd(failure: TarnRpcError | null): void
}

export interface DesktopLink {
  readonly currentState: LinkState
  readonly hasEverOpened: boolean
  /** The computer answered, but its Tarn is too old for this app. It is asked again like one that is away. */
  readonly isComputerOutdated: boolean
  /** Tells changes only, in the same turn. */
  onState(listener: (state: LinkState) => void): Stop
  /** A new connection serves. What began before and goes to the computer beside the link may never get there. */
  onNewConnection(listener: () => void): Stop
  /** The connection that had fallen silent serves on, before the state says so. What it missed comes bit by bit. */
  onConnectionResumed(listener: () => void): Stop
  /** The one that served last, and when it served first. */
  readonly connection: { readonly since: number }
  /** What the computer said it can do when the link was last negotiated. */
  hasCapability(name: string): boolean
  /** The link looks open, and yet no sign of life came when one was due: it is dead, or at a long message. */
  readonly isComputerUnresponsive: boolean

  /** One call and its answer. `timeoutMs` (30000) limits each wait: for a free place, the link and the answer. */
  request(tag: string, payload?: unknown, timeoutMs?: number, options?: RequestOptions): Promise<unknown>

  /**
   * Follows something on the computer until it is stopped, and resumes by itself after every interruption.
   * `onRestart` hears that the computer ended it; values from then on start afresh.
   */
  stream(
    tag: string,
    payload: unknown,
    onValues: (values: readonly unknown[]) => void,
    onRestart?: () => void,
  ): Stop
  /** Runs a long action that reports as it goes. It is sent at most once, whatever happens to the link. */
  stream(
    tag: string,
    payload: unknown,
    onValues: (values: readonly unknown[]) => void,
    action: LongActionCallbacks,
  ): Stop

  /** Until then no long chat is asked for anew: all else would come behind it. */
  deferLongStreams(until: Promise<unknown>): void

  /** The app is back in front of the user. */
  wake(kind?: WakeKind): void
  dispose(): void
}
