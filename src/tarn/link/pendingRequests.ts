// Everything that was asked over the socket and still expects frames, found by its request id.
import { asList, isRecord } from '../tools/payloadValues'
import { connectionLostError, type TarnRpcError, unsupportedRequestError } from './failures'
import {
  createAcknowledgementFrame,
  createInterruptFrame,
  createRequestFrame,
  PONG_FRAME,
  parseUnknownRequestTag,
} from './frames'
import { classifyWsRequest } from './requestClasses'
import { READ_REQUEST_TAGS } from './requestKinds'

export interface SerializedRequest {
  tag: string
  /** As JSON. */
  payload: string
}

/** What a question gets: values while it runs, then one end. */
export interface ResponseCallbacks {
  onValues?(values: readonly unknown[]): void
  /** The computer's last word: a value, or a cause that `failureError` reads. */
  onExit(exit: RequestResult): void
  /** There will be no answer. `id` is the request's. */
  onFailure(failure: TarnRpcError, id: string): void
}

export type RequestResult = { ok: true; value: unknown } | { ok: false; cause: unknown }

/**
 * The computer gives a sign of life every five seconds. A stream that has said nothing for so many of them waits for
 * something to happen, and has no long first word.
 */
const MAX_PONGS_BEFORE_FIRST_VALUE = 6

/** Letters that come at once on any network. */
const SHORT_EXCHANGE_CHARS = 10_000
const MAX_SHORT_READS = 50
const READ_TAG_SET: ReadonlySet<string> = new Set(READ_REQUEST_TAGS)

interface PendingRequest {
  tag: string
  /** With all that it says; empty for what is no reading. */
  readKey: string
  pongsBefore: number
  hasReceivedValues: boolean
  callbacks: ResponseCallbacks
}

export class PendingRequests {
  private lastId = 0
  private running = new Map<string, PendingRequest>()
  /** Asked over a socket that fell silent while another one serves. */
  private behind = new Map<string, PendingRequest>()
  private pongCount = 0
  /** Of the message that came last. */
  lastMessageChars = 0
  /** What was read in few letters the last time. The app asks some of it again and again. */
  private readonly shortReads = new Set<string>()
  private readonly send: (frame: string) => boolean
  private readonly onUnknownTag: (tag: string) => void

  constructor(send: (frame: string) => boolean, onUnknownTag: (tag: string) => void) {
    this.send = send
    this.onUnknownTag = onUnknownTag
  }

  /** Returns the request's id, or null when it can't leave the phone just now. */
  sendRequest({ tag, payload }: SerializedRequest, callbacks: ResponseCallbacks): string | null {
    const id = String(++this.lastId)
    if (!this.send(createRequestFrame(id, tag, payload))) return null
    const readKey = !callbacks.onValues && READ_TAG_SET.has(tag) ? tag + payload : ''
    this.running.set(id, { tag, readKey, pongsBefore: this.pongCount, hasReceivedValues: false, callbacks })
    return id
  }

  /** Whether an answer is due that may be long. */
  get isLongResponsePending(): boolean {
    for (const { tag, readKey, hasReceivedValues, pongsBefore, callbacks } of this.running.values()) {
      const isDue =
        !hasReceivedValues &&
        (!callbacks.onValues || this.pongCount - pongsBefore < MAX_PONGS_BEFORE_FIRST_VALUE)
      if (isDue && !this.shortReads.has(readKey) && classifyWsRequest(tag) !== 'control') return true
    }
    return false
  }

  suspendRunningRequests(): void {
    this.behind = this.running
    this.running = new Map()
  }

  /** Their socket serves again. */
  resumeSuspendedRequests(): void {
    this.failRequests(this.running, connectionLostError)
    this.running = this.behind
    this.behind = new Map()
  }

  isRequestRunning(id: string): boolean {
    return this.running.has(id)
  }

  /** Whether the socket that fell silent has yet to say the first word of it. */
  isSuspendedWithoutValues(id: string): boolean {
    return this.behind.get(id)?.hasReceivedValues === false
  }

  /** Frames that still come for it are ignored. */
  discardRequest(id: string): boolean {
    return this.running.delete(id) || this.behind.delete(id)
  }

  /** Also tells the computer to stop. */
  interruptRequest(id: string): void {
    if (this.discardRequest(id)) this.send(createInterruptFrame(id))
  }

  /** Those of the socket that serves, or of the one that was left behind. */
  failDisconnectedRequests(requestGroup: 'running' | 'behind'): void {
    this.failRequests(this[requestGroup], connectionLostError)
  }

  failAllRequests(createError: () => TarnRpcError, tag?: string): void {
    for (const requests of [this.running, this.behind]) this.failRequests(requests, createError, tag)
  }

  private failRequests(
    requests: Map<string, PendingRequest>,
    createError: () => TarnRpcError,
    tag?: string,
  ): void {
    for (const [id, request] of [...requests]) {
      if (tag !== undefined && request.tag !== tag) continue
      if (!requests.delete(id)) continue
      // Its answer may have grown too long for the time that it got.
      this.shortReads.delete(request.readKey)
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
    if (Array.isArray(frames)) this.receiveFrames(frames)
    else this.receiveFrame(frames)
  }

  /** A mistake in what one frame sets off must not cost the others theirs. */
  private receiveFrames(frames: readonly unknown[]): void {
    const errors: unknown[] = []
    for (const frame of frames) {
      try {
        this.receiveFrame(frame)
      } catch (error) {
        errors.push(error)
      }
    }
    if (errors.length > 0) throw errors[0]
  }

  private receiveFrame(frame: unknown): void {
    if (!isRecord(frame)) return
    switch (frame._tag) {
      case 'Chunk':
        if (!('values' in frame)) return
        this.send(createAcknowledgementFrame(frame.requestId))
        this.receiveStreamValues(String(frame.requestId), asList(frame.values))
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
        const tag = parseUnknownRequestTag(frame.defect)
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
    if (request.readKey) this.recordWhetherResponseWasShort(request.readKey)
    if (isRecord(requestResult) && requestResult._tag === 'Success')
      request.callbacks.onExit({ ok: true, value: requestResult.value })
    else
      request.callbacks.onExit({
        ok: false,
        cause: isRecord(requestResult) ? requestResult.cause : requestResult,
      })
  }

  private recordWhetherResponseWasShort(readKey: string): void {
    const { shortReads } = this
    shortReads.delete(readKey)
    if (readKey.length + this.lastMessageChars > SHORT_EXCHANGE_CHARS) return
    shortReads.add(readKey)
    if (shortReads.size > MAX_SHORT_READS) shortReads.delete(shortReads.values().next().value ?? readKey)
  }
}
