// Everything that was asked over the socket and still expects frames, found by its request id.
import { isRecord, listOf } from '../tools/payload'
import { type TarnRpcError, unsupported } from './failures'
import { ackFrame, interruptFrame, PONG, requestFrame, unknownTagIn } from './frames'

export interface Question {
  tag: string
  /** As JSON. */
  payload: string
}

/** What a question gets: values while it runs, then one end. */
export interface Answers {
  values?(values: readonly unknown[]): void
  /** The computer's last word: a value, or a cause that `failureError` reads. */
  exit(exit: Exit): void
  /** There will be no answer. */
  fail(failure: TarnRpcError): void
}

export type Exit = { ok: true; value: unknown } | { ok: false; cause: unknown }

interface Exchange {
  tag: string
  answers: Answers
}

export class Exchanges {
  private lastId = 0
  private readonly running = new Map<string, Exchange>()
  private readonly send: (frame: string) => boolean
  private readonly onUnknownTag: (tag: string) => void

  constructor(send: (frame: string) => boolean, onUnknownTag: (tag: string) => void) {
    this.send = send
    this.onUnknownTag = onUnknownTag
  }

  /** Returns the request's id, or null when it can't leave the phone just now. */
  begin({ tag, payload }: Question, answers: Answers): string | null {
    const id = String(++this.lastId)
    if (!this.send(requestFrame(id, tag, payload))) return null
    this.running.set(id, { tag, answers })
    return id
  }

  /** Frames that still come for it are ignored. */
  forget(id: string): boolean {
    return this.running.delete(id)
  }

  /** Also tells the computer to stop. */
  interrupt(id: string): void {
    if (this.forget(id)) this.send(interruptFrame(id))
  }

  failAll(failure: () => TarnRpcError, tag?: string): void {
    for (const [id, exchange] of [...this.running]) {
      if (tag !== undefined && exchange.tag !== tag) continue
      if (this.forget(id)) exchange.answers.fail(failure())
    }
  }

  receive(message: string): void {
    let frames: unknown
    try {
      frames = JSON.parse(message)
    } catch {
      return
    }
    if (Array.isArray(frames)) this.receiveAll(frames)
    else this.receiveFrame(frames)
  }

  /** A mistake in what one frame sets off must not cost the others theirs. */
  private receiveAll(frames: readonly unknown[]): void {
    const mistakes: unknown[] = []
    for (const frame of frames) {
      try {
        this.receiveFrame(frame)
      } catch (mistake) {
        mistakes.push(mistake)
      }
    }
    if (mistakes.length > 0) throw mistakes[0]
  }

  private receiveFrame(frame: unknown): void {
    if (!isRecord(frame)) return
    switch (frame._tag) {
      case 'Chunk':
        if (!('values' in frame)) return
        this.send(ackFrame(frame.requestId))
        this.running.get(String(frame.requestId))?.answers.values?.(listOf(frame.values))
        return
      case 'Exit':
        this.end(String(frame.requestId), frame.exit)
        return
      case 'Ping':
        this.send(PONG)
        return
      case 'Defect': {
        const tag = unknownTagIn(frame.defect)
        if (tag === null) return
        this.failAll(unsupported, tag)
        this.onUnknownTag(tag)
      }
    }
  }

  private end(id: string, exit: unknown): void {
    const exchange = this.running.get(id)
    if (!exchange || exit === undefined) return
    this.running.delete(id)
    if (isRecord(exit) && exit._tag === 'Success') exchange.answers.exit({ ok: true, value: exit.value })
    else exchange.answers.exit({ ok: false, cause: isRecord(exit) ? exit.cause : exit })
  }
}
