// The link to one computer, as the rest of the app sees it.
import type { Stop } from '../clock'
import type { TarnRpcError } from './requestErrors'

/** "unauthorized" is final: the computer has removed this phone. */
export type LinkState = 'connecting' | 'open' | 'offline' | 'unauthorized'

/**
 * "long" means that the app was in the background for a long time, or that the network has changed. The socket is then
 * probably dead, so a new one is prepared at once.
 */
export type WakeKind = 'short' | 'long'

export interface LinkCredentials {
  /** Scheme, host and port, without a path: "http://192.168.1.20:4870". */
  readonly origin: string
  readonly bearer: string
}

/** Waiting foreground requests go before background requests of the same class. */
export type RequestPriority = 'foreground' | 'background'

export interface RpcRequestOptions {
  /** Defaults to "foreground". */
  priority?: RequestPriority
  /**
   * Sends the request at once or fails, without any waiting or retries. For input that is soon outdated, such as a
   * click on the computer's screen.
   */
  sendNowOrFail?: boolean
  /** How long the request may wait in total before it is sent. By default, only each single wait is limited. */
  sendWithinMs?: number
  /**
   * Called just before the request is sent. Return false to drop the request, for example if the user has cancelled the
   * action in the meantime. If the function throws, the request fails with that error.
   */
  isWanted?(): boolean
}

/** Passed to `stream` for a long action, to find out how it ends. */
export interface LongRunningActionCallbacks {
  /**
   * Called once when the action ends, unless the app stops it. `failure` is null if the computer finished the action.
   * After a lost connection, check whether the action has run before you repeat it.
   */
  onEnd(failure: TarnRpcError | null): void
}

export interface DesktopRpcLink {
  readonly currentState: LinkState
  readonly hasEverOpened: boolean
  /**
   * True if the computer responded, but its version of Tarn is too old for this app. The link keeps trying to connect.
   */
  readonly isDesktopAppOutdated: boolean
  /** Calls the listener synchronously with each new state, but not with the current one. */
  onState(listener: (newState: LinkState) => void): Stop
  /**
   * Called when the link has switched to a new connection. Uploads and other requests that bypass the link may hang if
   * they started before.
   */
  onNewConnection(listener: () => void): Stop
  /**
   * Called when a connection that had fallen silent delivers messages again. At this point, the state hasn't changed
   * yet, and missed events are still arriving.
   */
  onConnectionResumed(listener: () => void): Stop
  /**
   * The connection that was used last. `since` is the time when it was first used. Each connection has its own object,
   * so compare the objects to notice a change.
   */
  readonly connection: { readonly since: number }
  /** Whether the computer listed this capability in the last handshake. */
  hasCapability(name: string): boolean
  /**
   * True if the link is open, but the computer hasn't sent anything for several seconds. Either the connection is dead,
   * or a large message is on its way.
   */
  readonly isComputerUnresponsive: boolean

  /**
   * Sends a request and resolves with its response. `timeoutMs` (default 30000) limits each wait separately: for a
   * permit of the `RequestLimiter`, for the link and for the response.
   */
  request(tag: string, payload?: unknown, timeoutMs?: number, options?: RpcRequestOptions): Promise<unknown>

  /**
   * Subscribes to a stream, and resubscribes after every interruption. If the computer ends the stream, `onRestart` is
   * called, and the restarted stream sends all values again.
   */
  stream(
    tag: string,
    payload: unknown,
    onValues: (values: readonly unknown[]) => void,
    onRestart?: () => void,
  ): Stop
  /** Runs a long action that reports its progress. The request is sent at most once, even if the connection is lost. */
  stream(
    tag: string,
    payload: unknown,
    onValues: (values: readonly unknown[]) => void,
    action: LongRunningActionCallbacks,
  ): Stop

  /**
   * Requests all paused streams again if the one with this tag is among them. Streams pause if the computer has ended
   * them too often. Call this when the data of that stream is needed.
   */
  retryPausedStreams(tag: string): void

  /**
   * Postpones repeated requests for large streams until the promise settles. Otherwise, all other data would have to
   * wait for these streams.
   */
  deferLargeStreams(until: Promise<unknown>): void

  /** Call this when the app returns to the foreground or the network changes. */
  wake(interruption?: WakeKind): void
  dispose(): void
}
