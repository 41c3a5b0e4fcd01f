// Serves the WebSocket of one phone: receives its requests, and sends responses and stream values.
import type { WebSocket } from 'ws'
import type { Clock, Stop } from '../clock.ts'
import { DISPATCH_COMMAND_REQUEST_TAG, type EndpointRegistry } from './endpointRegistry.ts'
import type { RequestHandler, RequestingDevice, StreamHandler } from './endpoints.ts'
import type { FaultInjector, SimulatedFault } from './faultInjector.ts'
import { asJsonObjectOrEmpty, isWithinMaxNesting, isWithinMaxObjectCount, type JsonObject } from './fields.ts'
import { RequestError } from './requestError.ts'
import type { ReceivedRequest, RequestLog } from './requestLog.ts'

type Exit = { _tag: 'Success'; value: unknown } | { _tag: 'Failure'; cause: unknown }

/**
 * `Chunk` carries values of a subscription, and `Exit` ends a subscription or answers a request.
 * Both name the `requestId`, because many of them share one socket.
 */
type OutgoingFrame =
  | { _tag: 'Chunk'; requestId: string; values: unknown[] }
  | { _tag: 'Exit'; requestId: string; exit: Exit }
  | { _tag: 'Ping' }
  | { _tag: 'Pong' }
  | { _tag: 'Defect'; defect: string }

const SOCKET_PING_INTERVAL_MS = 15_000

/** Faults that close the connection instead of starting a subscription. */
const DISCONNECTING_FAULTS: ReadonlySet<SimulatedFault['kind']> = new Set(['unheard', 'unanswered', 'cut'])

export interface PhoneSocketDependencies {
  service: EndpointRegistry
  faults: FaultInjector
  requestLog: RequestLog
  clock: Clock
}

/**
 * Incoming messages pass through `receive`, which starts `subscribe` or `handleRequest` without
 * waiting for them, so responses can arrive in a different order than the requests. Everything
 * except a cut response leaves through `sendText`, which holds it during a simulated stall.
 */
export function servePhoneSocket(
  socket: WebSocket,
  caller: RequestingDevice,
  dependencies: PhoneSocketDependencies,
): void {
  const { service, faults, requestLog, clock } = dependencies
  // Maps the id of each subscription to the function that stops it. An interrupt, the end of the
  // stream and the closing of the socket all go through this map.
  const subscriptions = new Map<string, Stop>()
  let frames: OutgoingFrame[] = []
  let isFlushScheduled = false

  /**
   * Sends a frame to the phone. Frames from the same turn of the event loop are sent together, as an array in a single
   * message.
   */
  function send(frame: OutgoingFrame): void {
    frames.push(frame)
    if (isFlushScheduled) return
    isFlushScheduled = true
    setImmediate(() => {
      isFlushScheduled = false
      // A lone frame is sent as a plain object, so one `Pong` becomes {"_tag":"Pong"}. Two or more
      // become an array.
      const message = JSON.stringify(frames.length === 1 ? frames[0] : frames)
      frames = []
      sendText(message)
    })
  }

  function sendText(message: string): void {
    faults.whenNotStalled(() => {
      // Checked inside the callback, because the socket can close while a stall holds the message.
      if (socket.readyState === socket.OPEN) socket.send(message)
    })
  }

  function sendValue(requestId: string, value: unknown): void {
    // Only the last waiting frame is extended, which keeps the order of frames. Values 1 and 2 for
    // "a" become one chunk with [1, 2], but if a chunk for "b" comes between them, 2 starts a new
    // chunk.
    const last = frames.at(-1)
    if (last?._tag === 'Chunk' && last.requestId === requestId) last.values.push(value)
    else send({ _tag: 'Chunk', requestId, values: [value] })
  }

  async function subscribe(
    requestId: string,
    tag: string,
    payload: JsonObject,
    handler: StreamHandler,
  ): Promise<void> {
    requestLog.addRequest({ tag, payload, at: clock.now(), outcome: 'answered' })
    let isOpen = true
    const end = (exit: Exit) => {
      if (!isOpen) return
      // The stored function sets `isOpen` to false, so later values and a second `end` are ignored
      // and the phone gets a single `Exit`.
      subscriptions.get(requestId)?.()
      subscriptions.delete(requestId)
      send({ _tag: 'Exit', requestId, exit })
    }
    // A placeholder until the handler has returned its stop function. It lets an interrupt during
    // a simulated delay cancel a subscription that hasn't started.
    subscriptions.set(requestId, () => {
      isOpen = false
    })
    try {
      const fault = faults.takeNextFault(tag)
      if (fault?.kind === 'refused') throw new RequestError(fault.message, fault.details)
      if (fault?.kind === 'late') await faults.simulateRequestDelay(fault.ms, tag)
      if (fault && DISCONNECTING_FAULTS.has(fault.kind)) socket.terminate()
      // After `terminate` the socket is no longer open, so this also keeps the handler from
      // starting after a disconnecting fault.
      if (!isOpen || socket.readyState !== socket.OPEN) return
      const stop = handler(
        payload,
        {
          send: value => isOpen && sendValue(requestId, value),
          end: () => end({ _tag: 'Success', value: null }),
        },
        caller,
      )
      // The handler may call `end` before it returns. At that time only the placeholder was in the
      // map, so the handler's own stop function still has to be called here.
      if (!isOpen) return stop()
      subscriptions.set(requestId, () => {
        isOpen = false
        stop()
      })
    } catch (error) {
      end(failureExit(error))
    }
  }

  async function handleRequest(
    id: string,
    tag: string,
    payload: JsonObject,
    handler: RequestHandler,
  ): Promise<void> {
    const { type } = payload
    // Stays undefined for ordinary requests and for commands without a type in text form. These
    // are logged and delayed under the request tag alone.
    const commandType = tag === DISPATCH_COMMAND_REQUEST_TAG && typeof type === 'string' ? type : undefined
    const fault = faults.takeNextFault(tag, commandType)
    const logOutcome = (outcome: ReceivedRequest['outcome']) => {
      // Don't record commands twice: `dispatch` records them when it executes them.
      const isDispatched = commandType && fault?.kind !== 'unheard' && fault?.kind !== 'refused'
      if (!isDispatched) requestLog.addRequest({ tag: commandType ?? tag, payload, at: clock.now(), outcome })
    }
    if (fault?.kind === 'unheard') {
      logOutcome('lost')
      socket.terminate()
      return
    }
    if (fault?.kind === 'held') await faults.simulateRequestDelay(fault.ms, tag, commandType)
    let exit: Exit
    try {
      // Thrown inside the try block, so a simulated refusal takes the same path as an error of the
      // handler, which isn't called.
      if (fault?.kind === 'refused') throw new RequestError(fault.message, fault.details)
      // JSON leaves out properties that are undefined. With null, `value` is present even if the
      // handler returns nothing.
      exit = { _tag: 'Success', value: (await handler(payload, caller)) ?? null }
      logOutcome('answered')
    } catch (error) {
      exit = failureExit(error)
      logOutcome('refused')
    }
    if (fault?.kind === 'late') await faults.simulateRequestDelay(fault.ms, tag, commandType)
    sendResponse({ _tag: 'Exit', requestId: id, exit }, fault)
  }

  function sendResponse(frame: OutgoingFrame, fault: SimulatedFault | null): void {
    if (fault?.kind === 'unanswered') {
      socket.terminate()
      return
    }
    if (fault?.kind === 'cut') {
      const json = JSON.stringify(frame)
      // Bypasses `send`, because the text must stay incomplete. `slice` rounds down, so 20 of 41
      // characters are sent, and the connection is terminated only in the callback of that write.
      socket.send(json.slice(0, json.length / 2), () => socket.terminate())
      return
    }
    // Sent directly, while the response waits for `setImmediate`. The broken JSON is therefore a
    // separate message that goes out first.
    if (fault?.kind === 'garbage') sendText('{"_tag":"Exit","requestId":')
    if (fault?.kind === 'twice') send(frame)
    send(frame)
  }

  function receive(message: string): void {
    // A simulated stall can delay messages, so the phone may already have closed this connection.
    if (socket.readyState !== socket.OPEN) return
    // Checked before parsing, as parsing is the costly part. Up to 299,998 brackets of each kind
    // pass, and those inside strings count, too.
    if (!isWithinMaxObjectCount(message)) {
      socket.terminate()
      return
    }
    let parsed: unknown
    try {
      parsed = JSON.parse(message)
    } catch {
      return
    }
    if (!isWithinMaxNesting(parsed)) return
    const frame = asJsonObjectOrEmpty(parsed)
    const { id, tag, requestId } = frame
    switch (frame._tag) {
      case 'Ping':
        send({ _tag: 'Pong' })
        break
      case 'Interrupt':
        if (typeof requestId !== 'string') return
        // The phone asked for this, so the subscription stops without an `Exit` frame. An unknown
        // id has no effect.
        subscriptions.get(requestId)?.()
        subscriptions.delete(requestId)
        break
      case 'Request': {
        if (typeof id !== 'string' || typeof tag !== 'string') return
        const payload = asJsonObjectOrEmpty(frame.payload)
        const stream = service.streamHandler(tag)
        const request = service.requestHandler(tag)
        if (stream) void subscribe(id, tag, payload, stream)
        else if (request) void handleRequest(id, tag, payload, request)
        else send({ _tag: 'Defect', defect: `Unknown request tag: ${tag}` })
        break
      }
    }
  }

  // Each ping schedules the next one and replaces `stopPings`, so the close handler must read the
  // variable when it runs to cancel the current timer.
  let stopPings: Stop = () => {}
  const ping = () => {
    stopPings = clock.after(SOCKET_PING_INTERVAL_MS, () => {
      send({ _tag: 'Ping' })
      ping()
    })
  }
  ping()

  socket.on('message', data => faults.whenNotStalled(() => receive(String(data))))
  // Without a listener, Node throws an "error" event as an exception. Terminating leads to the
  // close handler, which cleans up.
  socket.on('error', () => socket.terminate())
  socket.on('close', () => {
    stopPings()
    // Ends subscriptions only. Requests that are still running finish, and `sendText` then drops
    // their responses.
    for (const stop of subscriptions.values()) stop()
    subscriptions.clear()
  })
}

/**
 * Only a `RequestError` passes its message and details to the phone; other errors are logged here
 * and replaced by a general text. `status` is removed because it is meant for HTTP. Details with
 * `status` 413 and `retryable` true leave just `retryable` beside the message.
 */
function failureExit(error: unknown): Exit {
  if (!(error instanceof RequestError)) console.error(error)
  const message = error instanceof RequestError ? error.message : 'Something went wrong on the computer.'
  const { status: _, ...details } = error instanceof RequestError ? error.details : {}
  return { _tag: 'Failure', cause: { _tag: 'Fail', error: { message, ...details } } }
}
