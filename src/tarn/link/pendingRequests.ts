// All requests that were sent over the socket and are not finished, by request id.
import { isRecord, listOrEmpty } from '../tools/payloadValues'
import { classifyWsRequest } from './concurrentRequestLimits'
import { connectionLostError, type TarnRpcError, unsupportedRequestError } from './requestErrors'
import { READ_ONLY_REQUEST_TAGS } from './requestTagKinds'
import {
  createAcknowledgementFrame,
  createInterruptFrame,
  createRequestFrame,
  extractUnsupportedRequestTag,
  PONG_FRAME,
} from './rpcFrames'

export interface SerializedRequest {
  tag: string
  /** As JSON. */
  payload: string
}

/** Callbacks for one request: `onValues` any number of times, then either `onExit` or `onFailure`. */
export interface ResponseCallbacks {
  onValues?(values: readonly unknown[]): void
  /**
   * Called when the computer has finished the request. The result contains either a value, or a cause that
   * `failureError` converts to an error.
   */
  onExit(exit: RequestResult): void
  /** No response will arrive. `id` is the id of the request. */
  onFailure(failure: TarnRpcError, id: string): void
}

export type RequestResult = { ok: true; value: unknown } | { ok: false; cause: unknown }

/**
 * A stream without values after this many pongs has nothing to send yet, so no large first message is on its way. The
 * computer sends a pong every five seconds.
 */
const MAX_PONGS_BEFORE_FIRST_VALUE = 6

/**
 * A request counts as small if it has at most this many characters, including its response. Any network delivers that
 * quickly.
 */
const SMALL_EXCHANGE_CHARS = 10_000
const MAX_SMALL_READS = 50
const READ_TAG_SET: ReadonlySet<string> = new Set(READ_ONLY_REQUEST_TAGS)

interface PendingRequest {
  tag: string
  /** Tag and payload of a read request. Empty for streams and for requests that change something. */
  requestKey: string
  /** False for a short request that changes something, because its response is usually short, too. */
  mayBeLarge: boolean
  pongCountWhenSent: number
  hasReceivedValues: boolean
  callbacks: ResponseCallbacks
}

export class PendingRequests {
  private lastId = 0
  private running = new Map<string, PendingRequest>()
  /**
   * Requests that were sent over an earlier socket, which has fallen silent but may still deliver. `running` contains
   * the requests of the current socket.
   */
  private behind = new Map<string, PendingRequest>()
  private pongCount = 0
  /** Length of the last message, in characters. */
  lastMessageChars = 0
  /**
   * The `requestKey` of each read request whose last response was small. `isLargeResponsePending` ignores these
   * requests, because the app repeats some of them all the time.
   */
  private readonly smallReads = new Set<string>()
  private readonly send: (frame: string) => boolean
  private readonly onUnknownTag: (tag: string) => void

  constructor(send: (frame: string) => boolean, onUnknownTag: (tag: string) => void) {
    this.send = send
    this.onUnknownTag = onUnknownTag
  }

  /** Sends a request. Returns its id, or null if the socket isn't open. */
  sendAndGetRequestId({ tag, payload }: SerializedRequest, callbacks: ResponseCallbacks): string | null {
    const id = String(++this.lastId)
    if (!this.send(createRequestFrame(id, tag, payload))) return null
    const isRead = READ_TAG_SET.has(tag)
    const requestKey = !callbacks.onValues && isRead ? tag + payload : ''
    this.running.set(id, {
      tag,
      requestKey,
      mayBeLarge: isRead || payload.length > SMALL_EXCHANGE_CHARS,
      pongCountWhenSent: this.pongCount,
      hasReceivedValues: false,
      callbacks,
    })
    return id
  }

  /** Whether the phone is waiting for a response that may be large, or that follows a large request. */
  get isLargeResponsePending(): boolean {
    for (const {
      tag,
      requestKey,
      mayBeLarge,
      hasReceivedValues,
      pongCountWhenSent,
      callbacks,
    } of this.running.values()) {
      const isDue =
        mayBeLarge &&
        !hasReceivedValues &&
        (!callbacks.onValues || this.pongCount - pongCountWhenSent < MAX_PONGS_BEFORE_FIRST_VALUE)
      if (isDue && !this.smallReads.has(requestKey) && classifyWsRequest(tag) !== 'control') return true
    }
    return false
  }

  suspendRunningRequests(): void {
    this.behind = this.running
    this.running = new Map()
  }

  /** Called when the silent socket is back in use. Requests sent over the other socket fail. */
  resumeSuspendedRequests(): void {
    this.failRequests(this.running, connectionLostError)
    this.running = this.behind
    this.behind = new Map()
  }

  isRequestRunning(requestId: string): boolean {
    return this.running.has(requestId)
  }

  /** Whether the request was sent over the silent socket and has received no values yet. */
  isUnansweredOnSilentSocket(requestId: string): boolean {
    return this.behind.get(requestId)?.hasReceivedValues === false
  }

  /** Removes the request. Frames that still arrive for it are ignored. */
  discardRequest(requestId: string): boolean {
    return this.running.delete(requestId) || this.behind.delete(requestId)
  }

  /** Removes the request, and asks the computer to stop it. */
  cancelRequest(requestId: string): void {
    if (this.discardRequest(requestId)) this.send(createInterruptFrame(requestId))
  }

  /** Fails all requests of the socket in use ("running") or of the silent socket ("behind"). */
  failRequestsOfClosedSocket(requestGroup: 'running' | 'behind'): void {
    this.failRequests(this[requestGroup], connectionLostError)
  }

  failAllRequests(createError: () => TarnRpcError, requestTag?: string): void {
    for (const requests of [this.running, this.behind]) this.failRequests(requests, createError, requestTag)
  }

  private failRequests(
    requests: Map<string, PendingRequest>,
    createError: () => TarnRpcError,
    requestTag?: string,
  ): void {
    for (const [id, request] of [...requests]) {
      if (requestTag !== undefined && request.tag !== requestTag) continue
      if (!requests.delete(id)) continue
      // Don't expect a small response next time. This one may have been too large to arrive in time.
      this.smallReads.delete(request.requestKey)
      request.callbacks.onFailure(createError(), id)
    }
  }

  receive(message: string): void {
    this.lastMessageChars = message.length
    let frames: unknown
    try {
      frames = JSON.parse(message)
    } catch {
      return
    }
    if (Array.isArray(frames)) this.receiveRpcFrames(frames)
    else this.receiveRpcFrame(frames)
  }

  /** Handles every frame, even if a callback throws for one of them. */
  private receiveRpcFrames(frames: readonly unknown[]): void {
    const errors: unknown[] = []
    for (const frame of frames) {
      try {
        this.receiveRpcFrame(frame)
      } catch (error) {
        errors.push(error)
      }
    }
    if (errors.length > 0) throw errors[0]
  }

  private receiveRpcFrame(frame: unknown): void {
    if (!isRecord(frame)) return
    switch (frame._tag) {
      case 'Chunk':
        if (!('values' in frame)) return
        this.send(createAcknowledgementFrame(frame.requestId))
        this.receiveStreamValues(String(frame.requestId), listOrEmpty(frame.values))
        return
      case 'Exit':
        this.receiveFinalResponse(String(frame.requestId), frame.exit)
        return
      case 'Ping':
        this.send(PONG_FRAME)
        return
      case 'Pong':
        this.pongCount++
        return
      case 'Defect': {
        const tag = extractUnsupportedRequestTag(frame.defect)
        if (tag === null) return
        this.failAllRequests(unsupportedRequestError, tag)
        this.onUnknownTag(tag)
      }
    }
  }

  private receiveStreamValues(id: string, values: readonly unknown[]): void {
    const request = this.running.get(id)
    if (!request) return
    request.hasReceivedValues = true
    request.callbacks.onValues?.(values)
  }

  private receiveFinalResponse(id: string, requestResult: unknown): void {
    const request = this.running.get(id)
    if (!request || requestResult === undefined) return
    this.running.delete(id)
    if (request.requestKey) this.recordLastResponseSize(request.requestKey)
    if (isRecord(requestResult) && requestResult._tag === 'Success')
      request.callbacks.onExit({ ok: true, value: requestResult.value })
    else
      request.callbacks.onExit({
        ok: false,
        cause: isRecord(requestResult) ? requestResult.cause : requestResult,
      })
  }

  private recordLastResponseSize(requestKey: string): void {
    const { smallReads } = this
    smallReads.delete(requestKey)
    if (requestKey.length + this.lastMessageChars > SMALL_EXCHANGE_CHARS) return
    smallReads.add(requestKey)
    if (smallReads.size > MAX_SMALL_READS) smallReads.delete(smallReads.values().next().value ?? requestKey)
  }
}
