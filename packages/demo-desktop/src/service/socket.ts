// One phone's socket: frames in, answers and stream values out.
import type { WebSocket } from 'ws'
import type { Clock, Stop } from '../clock.ts'
import type { Caller, RequestAnswer, StreamAnswer } from './area.ts'
import { type Fields, fieldsOf, isQuickToRead, isShallow } from './fields.ts'
import type { Receipt, Receipts } from './receipts.ts'
import { Refusal } from './refusal.ts'
import { DISPATCH, type Service } from './service.ts'
import type { Fault, Trouble } from './trouble.ts'

type Exit = { _tag: 'Success'; value: unknown } | { _tag: 'Failure'; cause: unknown }

type OutFrame =
  | { _tag: 'Chunk'; requestId: string; values: unknown[] }
  | { _tag: 'Exit'; requestId: string; exit: Exit }
  | { _tag: 'Ping' }
  | { _tag: 'Pong' }
  | { _tag: 'Defect'; defect: string }

const PING_MS = 15_000

/** Faults after which a subscription has no link any more. */
const breaking: ReadonlySet<Fault['kind']> = new Set(['unheard', 'unanswered', 'cut'])

export interface SocketSide {
  service: Service
  trouble: Trouble
  receipts: Receipts
  clock: Clock
}

export function answerSocket(socket: WebSocket, caller: Caller, side: SocketSide): void {
  const { service, trouble, receipts, clock } = side
  const subscriptions = new Map<string, Stop>()
  let frames: OutFrame[] = []
  let flushing = false

  /** What is said within one turn of the event loop leaves as one message: a list when it is several frames. */
  function send(frame: OutFrame): void {
    frames.push(frame)
    if (flushing) return
    flushing = true
    setImmediate(() => {
      flushing = false
      const message = JSON.stringify(frames.length === 1 ? frames[0] : frames)
      frames = []
      sendText(message)
    })
  }

  function sendText(message: string): void {
    trouble.whenAwake(() => {
      if (socket.readyState === socket.OPEN) socket.send(message)
    })
  }

  function sendValue(requestId: string, value: unknown): void {
    const last = frames.at(-1)
    if (last?._tag === 'Chunk' && last.requestId === requestId) last.values.push(value)
    else send({ _tag: 'Chunk', requestId, values: [value] })
  }

  async function subscribe(
    requestId: string,
    tag: string,
    payload: Fields,
    answer: StreamAnswer,
  ): Promise<void> {
    receipts.note({ tag, payload, at: clock.now(), outcome: 'answered' })
    let open = true
    const end = (exit: Exit) => {
      if (!open) return
      subscriptions.get(requestId)?.()
      subscriptions.delete(requestId)
      send({ _tag: 'Exit', requestId, exit })
    }
    subscriptions.set(requestId, () => {
      open = false
    })
    try {
      const fault = trouble.next(tag)
      if (fault?.kind === 'refused') throw new Refusal(fault.message, fault.details)
      if (fault?.kind === 'late') await trouble.wait(fault.ms, tag)
      if (fault && breaking.has(fault.kind)) socket.terminate()
      if (!open || socket.readyState !== socket.OPEN) return
      const stop = answer(
        payload,
        {
          send: value => open && sendValue(requestId, value),
          end: () => end({ _tag: 'Success', value: null }),
        },
        caller,
      )
      if (!open) return stop()
      subscriptions.set(requestId, () => {
        open = false
        stop()
      })
    } catch (error) {
      end(failure(error))
    }
  }

  async function answerRequest(
    id: string,
    tag: string,
    payload: Fields,
    answer: RequestAnswer,
  ): Promise<void> {
    const note = (outcome: Receipt['outcome']) => {
      // Commands are noted one by one where they are applied.
      if (tag === DISPATCH && outcome !== 'lost') return
      receipts.note({ tag, payload, at: clock.now(), outcome })
    }
    const fault = trouble.next(tag, tag === DISPATCH ? payload.type : undefined)
    if (fault?.kind === 'unheard') {
      note('lost')
      socket.terminate()
      return
    }
    if (fault?.kind === 'held') await trouble.wait(fault.ms, tag)
    let exit: Exit
    try {
      if (fault?.kind === 'refused') throw new Refusal(fault.message, fault.details)
      exit = { _tag: 'Success', value: (await answer(payload, caller)) ?? null }
      note('answered')
    } catch (error) {
      exit = failure(error)
      note('refused')
    }
    if (fault?.kind === 'late') await trouble.wait(fault.ms, tag)
    deliver({ _tag: 'Exit', requestId: id, exit }, fault)
  }

  function deliver(frame: OutFrame, fault: Fault | null): void {
    if (fault?.kind === 'unanswered') {
      socket.terminate()
      return
    }
    if (fault?.kind === 'cut') {
      const whole = JSON.stringify(frame)
      socket.send(whole.slice(0, whole.length / 2), () => socket.terminate())
      return
    }
    if (fault?.kind === 'garbage') sendText('{"_tag":"Exit","requestId":')
    if (fault?.kind === 'twice') send(frame)
    send(frame)
  }

  function receive(message: string): void {
    // Held back by a stall, it may come from a phone that has long given up this link.
    if (socket.readyState !== socket.OPEN) return
    if (!isQuickToRead(message)) {
      socket.terminate()
      return
    }
    let parsed: unknown
    try {
      parsed = JSON.parse(message)
    } catch {
      return
    }
    if (!isShallow(parsed)) return
    const frame = fieldsOf(parsed)
    const { id, tag, requestId } = frame
    switch (frame._tag) {
      case 'Ping':
        send({ _tag: 'Pong' })
        break
      case 'Interrupt':
        if (typeof requestId !== 'string') return
        subscriptions.get(requestId)?.()
        subscriptions.delete(requestId)
        break
      case 'Request': {
        if (typeof id !== 'string' || typeof tag !== 'string') return
        const payload = fieldsOf(frame.payload)
        const stream = service.stream(tag)
        const request = service.request(tag)
        if (stream) void subscribe(id, tag, payload, stream)
        else if (request) void answerRequest(id, tag, payload, request)
        else send({ _tag: 'Defect', defect: `Unknown request tag: ${tag}` })
        break
      }
    }
  }

  let stopPings: Stop = () => {}
  const ping = () => {
    stopPings = clock.after(PING_MS, () => {
      send({ _tag: 'Ping' })
      ping()
    })
  }
  ping()

  socket.on('message', data => trouble.whenAwake(() => receive(String(data))))
  socket.on('error', () => socket.terminate())
  socket.on('close', () => {
    stopPings()
    for (const stop of subscriptions.values()) stop()
    subscriptions.clear()
  })
}

function failure(error: unknown): Exit {
  if (!(error instanceof Refusal)) console.error(error)
  const message = error instanceof Refusal ? error.message : 'Something went wrong on the computer.'
  const { status: _, ...details } = error instanceof Refusal ? error.details : {}
  return { _tag: 'Failure', cause: { _tag: 'Fail', error: { message, ...details } } }
}
