// Everything that was asked over the socket and still expects frames, found by its request id.
import { isRecord, listOf } from '../tools/payload'
import { dropped, type TarnRpcError, unsupported } from './failures'
import { ackFrame, interruptFrame, PONG, requestFrame, unknownTagIn } from './frames'
import { classifyWsRequest } from './requestClasses'
import { READINGS } from './requestKinds'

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
  /** There will be no answer. `id` is the request's. */
  fail(failure: TarnRpcError, id: string): void
}

export type Exit = { ok: true; value: unknown } | { ok: false; cause: unknown }

/**
 * The computer gives a sign of life every five seconds. A stream that has said nothing for so many of them waits for
 * something to happen, and has no long first word.
 */
const MOST_PONGS = 6

/** Letters that come at once on any network. */
const FEW_LETTERS = 10_000
const MOST_BRIEF = 50
const READS: ReadonlySet<string> = new Set(READINGS)

interface Exchange {
  tag: string
  /** With all that it says; empty for what is no reading. */
  question: string
  askedAfter: number
  heard: boolean
  answers: Answers
}

export class Exchanges {
  private lastId = 0
  private running = new Map<string, Exchange>()
  /** Asked over a socket that fell silent while another one serves. */
  private behind = new Map<string, Exchange>()
  private pongs = 0
  /** Of the message that came last. */
  lettersHeard = 0
  /** What was read in few letters the last time. The app asks some of it again and again. */
  private readonly brief = new Set<string>()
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
    const question = !answers.values && READS.has(tag) ? tag + payload : ''
    this.running.set(id, { tag, question, askedAfter: this.pongs, heard: false, answers })
    return id
  }

  /** Whether an answer is due that may be long. */
  get expectsMuch(): boolean {
    for (const { tag, question, heard, askedAfter, answers } of this.running.values()) {
      const isDue = !heard && (!answers.values || this.pongs - askedAfter < MOST_PONGS)
      if (isDue && !this.brief.has(question) && classifyWsRequest(tag) !== 'control') return true
    }
    return false
  }

  leaveBehind(): void {
    this.behind = this.running
    this.running = new Map()
  }

  /** Their socket serves again. */
  takeBack(): void {
    this.fail(this.running, dropped)
    this.running = this.behind
    this.behind = new Map()
  }

  isRunning(id: string): boolean {
    return this.running.has(id)
  }

  /** Whether the socket that fell silent has yet to say the first word of it. */
  isComingBehind(id: string): boolean {
    return this.behind.get(id)?.heard === false
  }

  /** Frames that still come for it are ignored. */
  forget(id: string): boolean {
    return this.running.delete(id) || this.behind.delete(id)
  }

  /** Also tells the computer to stop. */
  interrupt(id: string): void {
    if (this.forget(id)) this.send(interruptFrame(id))
  }

  /** Those of the socket that serves, or of the one that was left behind. */
  break(which: 'running' | 'behind'): void {
    this.fail(this[which], dropped)
  }

  failAll(failure: () => TarnRpcError, tag?: string): void {
    for (const exchanges of [this.running, this.behind]) this.fail(exchanges, failure, tag)
  }

  private fail(exchanges: Map<string, Exchange>, failure: () => TarnRpcError, tag?: string): void {
    for (const [id, exchange] of [...exchanges]) {
      if (tag !== undefined && exchange.tag !== tag) continue
      if (!exchanges.delete(id)) continue
      // Its answer may have grown too long for the time that it got.
      this.brief.delete(exchange.question)
      exchange.answers.fail(failure(), id)
    }
  }

  receive(message: string): void {
    this.lettersHeard = message.length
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
        this.hear(String(frame.requestId), listOf(frame.values))
        return
      case 'Exit':
        this.end(String(frame.requestId), frame.exit)
        return
      case 'Ping':
        this.send(PONG)
        return
      case 'Pong':
        this.pongs++
        return
      case 'Defect': {
        const tag = unknownTagIn(frame.defect)
        if (tag === null) return
        this.failAll(unsupported, tag)
        this.onUnknownTag(tag)
      }
    }
  }

  private hear(id: string, values: readonly unknown[]): void {
    const exchange = this.running.get(id)
    if (!exchange) return
    exchange.heard = true
    exchange.answers.values?.(values)
  }

  private end(id: string, exit: unknown): void {
    const exchange = this.running.get(id)
    if (!exchange || exit === undefined) return
    this.running.delete(id)
    if (exchange.question) this.noteLength(exchange.question)
    if (isRecord(exit) && exit._tag === 'Success') exchange.answers.exit({ ok: true, value: exit.value })
    else exchange.answers.exit({ ok: false, cause: isRecord(exit) ? exit.cause : exit })
  }

  private noteLength(question: string): void {
    const { brief } = this
    brief.delete(question)
    if (question.length + this.lettersHeard > FEW_LETTERS) return
    brief.add(question)
    if (brief.size > MOST_BRIEF) brief.delete(brief.values().next().value ?? question)
  }
}
