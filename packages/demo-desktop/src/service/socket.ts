// One phone's socket: frames in, answers and stream values out.
import type { WebSocket } from 'ws'
import type { Clock, Stop } from '../clock.ts'
import type { Caller } from './area.ts'
import { type Fields, fieldsOf } from './fields.ts'
import type { Receipt, Receipts } from './receipts.ts'
import { Refusal } from './refusal.ts'
import type { Service } from './service.ts'
import type { Trouble } from './trouble.ts'

type Exit = { _tag: 'Success'; value: unknown } | { _tag: 'Failure'; cause: unknown }

type OutFrame =
  | { _tag: 'Chunk'; requestId: string; values: unknown[] }
  | { _tag: 'Exit'; requestId: string; exit: Exit }
  | { _tag: 'Ping' }
  | { _tag: 'Pong' }
  | { _tag: 'Defect'; defect: string }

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

  function subscribe(requestId: string, tag: string, payload: Fields): void {
    const answer = service.stream(tag)
    if (!answer) return
    let open = true
    const end = (exit: Exit) => {
      if (!open) return
      open = false
      subscriptions.get(requestId)?.()
      subscriptions.delete(requestId)
      send({ _tag: 'Exit', requestId, exit })
    }
    try {
      const stop = answer(
        payload,
        {
          send: value => open && sendValue(requestId, value),
          end: () => end({ _tag: 'Success', value: null }),
        },
        caller,
      )
      subscriptions.set(requestId, () => {
        open = false
        stop()
      })
    } catch (error) {
      end(failure(error))
    }
  }

  async function answerRequest(requestId: string, tag: string, payload: Fields): Promise<void> {
    const fault = trouble.next(tag)
    const note = (outcome: Receipt['outcome']) => receipts.note({ tag, payload, at: clock.now(), outcome })
    if (fault?.kind === 'unheard') {
      note('lost')
      socket.terminate()
      return
    }
    let exit: Exit
    try {
      if (fault?.kind === 'refused') throw new Refusal(fault.message, fault.details)
      exit = { _tag: 'Success', value: (await service.request(tag)?.(payload, caller)) ?? null }
      note('answered')
    } catch (error) {
      exit = failure(error)
      note('refused')
    }
    const frame: OutFrame = { _tag: 'Exit', requestId, exit }
    switch (fault?.kind) {
      case 'late':
        await trouble.wait(fault.ms)
        break
      case 'unanswered':
        socket.terminate()
        return
      case 'cut': {
        const whole = JSON.stringify(frame)
        socket.send(whole.slice(0, whole.length / 2), () => socket.terminate())
        return
      }
      case 'garbage':
        sendText('{"_tag":"Exit","requestId":')
        break
      case 'twice':
        send(frame)
        break
    }
    send(frame)
  }

  function receive(message: string): void {
    let parsed: unknown
    try {
      parsed = JSON.parse(message)
    } catch {
      return
    }
    const frame = fieldsOf(parsed)
    switch (frame._tag) {
      case 'Ping':
        send({ _tag: 'Pong' })
        break
      case 'Interrupt': {
        const id = String(frame.requestId)
        subscriptions.get(id)?.()
        subscriptions.delete(id)
        break
      }
      case 'Request': {
        const id = String(frame.id)
        const tag = String(frame.tag)
        const payload = fieldsOf(frame.payload)
        if (service.stream(tag)) {
          receipts.note({ tag, payload, at: clock.now(), outcome: 'answered' })
          subscribe(id, tag, payload)
        } else if (service.request(tag)) void answerRequest(id, tag, payload)
        else send({ _tag: 'Defect', defect: `Unknown request tag: ${tag}` })
        break
      }
    }
  }

  socket.on('message', data => trouble.whenAwake(() => receive(String(data))))
  socket.on('error', () => socket.terminate())
  socket.on('close', () => {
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
