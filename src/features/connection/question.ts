// The questions that screens have asked the computer, each with its last answer. All who ask the same share it.
import type { Stop } from '@/tarn/clock'
import { Listeners } from '@/tarn/listeners'
import type { Command, CommandName, ParamsOf, ReplyOf } from '@/tarn/methods/vocabulary'
import { oneAtATime } from '@/tarn/oneAtATime'
import { structuralEqual } from '@/tarn/structuralEqual'
import { withKnownParts } from '@/tarn/unread'
import { perPairing } from './perPairing'

/** Some answers are as long as all that changed in a project. What is shown is never too old. */
const QUESTIONS_KEPT = 60
/** For each second that an answer took: a slow link, and a computer with much to compare, have other work too. */
const RESTS = 4
export const LONGEST_REST_MS = 60_000

/** So long nothing asks the same again by itself. */
export const restAfter = (tookMs: number) => Math.min(RESTS * tookMs, LONGEST_REST_MS)

export interface Told<Reply> {
  /** Null before the first answer. A later failure leaves it. */
  data: Reply | null
  /** Null unless the last reading failed. */
  failure: unknown
  /** It is under way, or will be as soon as it is shown. */
  asking: boolean
}

type Send<Reply> = (more: object) => Promise<Reply>

export class Question<Reply> {
  private told: Told<Reply>
  private running: Promise<void> | null = null
  /** What the next reading says besides. */
  private more: object = {}
  /** The next reading gives no sign that it runs. */
  private isQuiet = false
  private restsUntil = 0
  /** How often an answer came another way. */
  private changes = 0
  private readonly listeners = new Listeners()
  private readonly send: Send<Reply> | null

  /** `data` is what is known before it is asked. Without `send` it never is. */
  constructor(send: Send<Reply> | null, data: Reply | null = null) {
    this.send = send
    this.told = { data, failure: null, asking: this.isAsked }
  }

  get isAsked(): boolean {
    return this.send !== null
  }

  get isShown(): boolean {
    return this.listeners.count > 0
  }

  readonly snapshot = (): Told<Reply> => this.told
  /** Whoever shows it again begins anew, with the last answer. */
  readonly subscribe = (listener: () => void): Stop => {
    const stop = this.listeners.add(listener)
    return () => {
      stop()
      if (!this.isShown) this.told = { ...this.told, failure: null, asking: this.isAsked }
    }
  }

  /** Whoever asks while it is under way waits for that answer. Never rejects. */
  readonly look = (): Promise<void> => this.running ?? this.begin()

  /** For those who come back to what is shown: what they have before them stays as it is until it is another. */
  readonly lookAgain = (): Promise<void> => {
    this.isQuiet = !this.running
    return this.look()
  }

  /** How long it is still left alone by those who come back. */
  readonly restsFor = (): number => Math.max(0, this.restsUntil - Date.now())

  /** Settles with an answer that knows of all that has happened until now. `more` is said besides. Never rejects. */
  readonly refresh = (more?: object): Promise<void> => {
    this.more = { ...this.more, ...more }
    this.tell({ failure: null })
    return this.begin()
  }

  /** Shows an answer that came another way, as that of a change. */
  readonly set = (data: Reply): void => {
    this.changes++
    this.tell({ data, failure: null, asking: false })
  }

  private begin(): Promise<void> {
    const running = this.read()
    this.running = running
    running.then(() => {
      if (this.running === running) this.running = null
    })
    return running
  }

  private readonly read = oneAtATime(async () => {
    if (!this.send) return
    const { more, changes, isQuiet } = this
    this.more = {}
    this.isQuiet = false
    if (!isQuiet) this.tell({ asking: true })
    const began = Date.now()
    const news = await this.send(more).then(
      data => ({ data: withKnownParts(data, this.told.data), failure: null }),
      (failure: unknown) => ({ failure: failure ?? '' }),
    )
    this.restsUntil = Date.now() + restAfter(Date.now() - began)
    if (changes === this.changes) this.tell({ ...news, asking: false })
  })

  /** An answer that says the same as the last one stays that one. */
  private tell(news: Partial<Told<Reply>>): void {
    const { data } = this.told
    this.told = { ...this.told, ...news }
    if (structuralEqual(data, this.told.data)) this.told.data = data
    this.listeners.tell()
  }
}

class Questions {
  // biome-ignore lint/suspicious/noExplicitAny: each answer has the type of its method
  private readonly known = new Map<string, Question<any>>()
  private readonly command: Command

  constructor(command: Command) {
    this.command = command
  }

  of<Name extends CommandName>(method: Name, params: ParamsOf<Name> | null): Question<ReplyOf<Name>> {
    const send = (more: object) => this.command(method, Object.assign({}, params, more))
    return this.named(`${method}\n${JSON.stringify(params)}`, () => new Question(params && send))
  }

  /** For one that is asked in a way of its own. */
  named<Reply>(key: string, make: () => Question<Reply>): Question<Reply> {
    const question: Question<Reply> = this.known.get(key) ?? make()
    this.known.delete(key)
    for (const [old, { isShown }] of this.known) {
      if (this.known.size < QUESTIONS_KEPT) break
      if (!isShown) this.known.delete(old)
    }
    this.known.set(key, question)
    return question
  }
}

export const questionsOf = perPairing(({ command }) => new Questions(command))
