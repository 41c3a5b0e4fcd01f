// A computer whose responses are defined by the test, and the phone's network that connects to it.

import type { HttpAndSocketClient, PlatformSocket, SocketEventHandlers } from '../link/platformNetwork'
import { TarnLink } from '../link/TarnLink'
import { createPlatformHttpClient } from '../platformHttpClient'
import { ManualClock, settle } from './manualClock'

/**
 * `_tag` is the kind of frame, and `tag` names the method of a request.
 */
export interface Frame {
  _tag: string
  id?: string
  tag?: string
  payload?: unknown
  requestId?: string
}

/**
 * A missing status means 200 and a missing body an empty object. With 'silence' the request stays
 * open until it is aborted.
 */
type ScriptedResponse = { status?: number; body?: unknown } | 'silence'

/**
 * The phone's end of a socket, with the computer's side played by the test. It begins neither open
 * nor closed, and once closed it can't open again.
 */
class ScriptedSocket implements PlatformSocket {
  isOpen = false
  isClosed = false
  readonly frames: Frame[] = []
  readonly url: URL
  readonly headers: Record<string, string> | undefined
  private readonly events: SocketEventHandlers

  constructor(url: string, headers: Record<string, string> | undefined, events: SocketEventHandlers) {
    this.url = new URL(url)
    this.headers = headers
    this.events = events
  }

  send(text: string): void {
    // Text that isn't JSON throws here, in the sender. Frames are recorded whether or not the
    // socket is open.
    this.frames.push(JSON.parse(text))
  }

  close(): void {
    // Closing from the phone's side fires no `closed` event. Only `drop` does.
    this.isOpen = false
    this.isClosed = true
  }

  accept(): void {
    // The phone may close a socket before its queued opening runs.
    if (this.isClosed) return
    this.isOpen = true
    this.events.opened()
  }

  deliver(message: unknown): void {
    // A string goes out as it is, so a test can send malformed text. Anything else becomes JSON.
    // Messages to a socket that isn't open are discarded.
    if (this.isOpen) this.events.received(typeof message === 'string' ? message : JSON.stringify(message))
  }

  deliverBytes(bytes: Uint8Array): void {
    if (this.isOpen) this.events.receivedBytes?.(bytes)
  }

  /** 1006 is the code for a broken connection. */
  drop(code = 1006): void {
    if (this.isClosed) return
    // Marked closed before the event, so the handler already sees a closed socket and a second
    // drop does nothing.
    this.close()
    this.events.closed(code)
  }

  sentFrames(tag: string): Frame[] {
    // Matches the kind of frame or the method, so both 'Ping' and a method name work.
    return this.frames.filter(frame => frame._tag === tag || frame.tag === tag)
  }

  /** Ends the latest request with this tag. */
  sendExit(tag: string, exit: unknown): void {
    // The reply carries the id of the newest matching request. If there was none, the id is
    // undefined and JSON leaves it out.
    this.deliver({ _tag: 'Exit', requestId: this.sentFrames(tag).at(-1)?.id, exit })
  }

  succeed(tag: string, value: unknown = null): void {
    this.sendExit(tag, { _tag: 'Success', value })
  }

  fail(tag: string, cause: object): void {
    this.sendExit(tag, { _tag: 'Failure', cause })
  }

  deliverValues(tag: string, values: unknown[]): void {
    this.deliver({ _tag: 'Chunk', requestId: this.sentFrames(tag).at(-1)?.id, values })
  }
}

/**
 * Plays the HTTP endpoints and the sockets under a real `TarnLink`, all on one manual clock. Tests
 * change the responses, then act through the latest socket.
 */
export class ScriptedDesktop {
  readonly clock = new ManualClock()
  readonly httpRequests: { url: URL; method: string; headers: Headers }[] = []
  readonly sockets: ScriptedSocket[] = []
  /**
   * Looked up by path alone, without the query, at the time of each request. The token contains a
   * space and a plus, which don't survive a URL query unless they are encoded.
   */
  readonly httpResponses = new Map<string, ScriptedResponse>([
    ['/api/auth/session', { body: { authenticated: true } }],
    ['/api/auth/ws-token', { body: { token: 'once +1' } }],
    [
      '/ws/negotiate',
      { body: { capabilities: ['terminal'], negotiatedRevision: 3, serverInstanceId: 'a/1' } },
    ],
  ])
  /** Whether new sockets open by themselves. */
  acceptsSockets = true

  readonly network: HttpAndSocketClient = {
    clock: this.clock,
    http: createPlatformHttpClient({
      clock: this.clock,
      standard: (input, init) => this.fetch(String(input), init),
      loadNative: async () => null,
    }),
    openSocket: (url, headers, events) => {
      const socket = new ScriptedSocket(url, headers, events)
      this.sockets.push(socket)
      // Opens a moment later, so the caller holds the socket before `opened` fires.
      // `acceptsSockets` is read at that point.
      queueMicrotask(() => this.acceptsSockets && socket.accept())
      return socket
    },
    canSendSocketHeaders: true,
    clientBuild: '1.0.17',
  }

  get socket(): ScriptedSocket {
    const latest = this.sockets.at(-1)
    if (!latest) throw new Error('The phone has not opened a socket yet.')
    return latest
  }

  newLink(): TarnLink {
    return new TarnLink(this.network, { origin: 'http://studio.local:4870', bearer: 'secret' })
  }

  /** Creates a link and lets it connect. `states` collects the states that follow. */
  async openLink(): Promise<{ link: TarnLink; states: string[] }> {
    const link = this.newLink()
    await settle()
    const states: string[] = []
    // Registered after the link has settled, so the states passed while connecting are not in the
    // list.
    link.onState(state => states.push(state))
    return { link, states }
  }

  /** Advances the clock while the computer sends a pong every second. */
  async advanceWithPongs(ms: number): Promise<void> {
    for (let passed = 0; passed < ms; passed += 1000) {
      // 2500 ms become steps of 1000, 1000 and 500, with a pong after each. The socket is looked
      // up anew each time, so a reconnect in between gets the pongs.
      await this.clock.advance(Math.min(1000, ms - passed))
      this.socket.deliver({ _tag: 'Pong' })
    }
  }

  private fetch(address: string, init: RequestInit = {}): Promise<Response> {
    const url = new URL(address)
    this.httpRequests.push({ url, method: init.method ?? 'GET', headers: new Headers(init.headers) })
    const answer = this.httpResponses.get(url.pathname) ?? { status: 404 }
    return new Promise((resolve, reject) => {
      const refuse = () => reject(new DOMException('Aborted', 'AbortError'))
      // A promise settles once, so after this the response below has no effect, and an abort that
      // comes after the response changes nothing.
      if (init.signal?.aborted) refuse()
      init.signal?.addEventListener('abort', refuse)
      if (answer !== 'silence') resolve(Response.json(answer.body ?? {}, { status: answer.status ?? 200 }))
    })
  }
}
