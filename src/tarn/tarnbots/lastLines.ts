// What was said last in each agent's chat. The lists of the computer don't tell, so that it is read from the chat
// itself, which may be long and the network slow: one at a time, again only once the chat went on, and nothing but the
// line waits for it.
import type { Computer } from '../adapter/computer'
import { deliveryAfter, isLate } from '../link/failures'
import type { Thread } from '../live/records'
import { ifAbsent, list, or, record, text } from '../shapes/shapes'
import { lastSpokenLine } from './summaries'

/** So long lists wait, to tell of a chat in one go. */
export const LINES_MS = 2000
/** Of a long chat on a slow network, giving up early would have loaded most of it for nothing. */
const ANSWER_MS = 30_000
/** After one that took so long, the network is the user's for a while. */
export const SLOW_MS = 5000
const REST_MS = 120_000

const spoken = list(record({ role: or(text, ''), text: or(text, '') }))
const chat = ifAbsent(record({ thread: ifAbsent(record({ messages: or(spoken, []) })) }), {})

interface Line {
  /** The moment of the chat that it is from. */
  stamp: string
  text: string
}

/** For the line of one moment. */
interface Wait {
  stamp: string
  /** Lists tell of the chat without it, though it may still come. */
  isOver?: true
  /** It took too long, and would again. */
  isVain?: true
}

type Desk = Pick<Computer, 'ask' | 'live' | 'phone' | 'listNews'>

export class LastLines {
  private readonly lines = new Map<string, Line>()
  private readonly waits = new Map<string, Wait>()
  private readonly asked = new Set<string>()
  private queue: Promise<void> = Promise.resolve()
  private isResting = false
  /** Lists are read again once, not for every line. */
  private hasNews = false
  private readonly computer: Desk

  constructor(computer: Desk) {
    this.computer = computer
  }

  /** Null when it is not known how the chat stands now. */
  known(thread: Thread): string | null {
    const whole = this.computer.live.cached(thread.id)
    if (whole) return lastSpokenLine(whole.messages)
    const line = this.lines.get(thread.id)
    return line?.stamp === stampOf(thread) ? line.text : null
  }

  /** The same; what is not known is read. */
  of(thread: Thread): string | null {
    const line = this.known(thread)
    if (line !== null) return line
    const { id } = thread
    const { isVain } = this.waitFor(id, stampOf(thread))
    if (!isVain && !this.isResting && !this.asked.has(id)) {
      this.asked.add(id)
      this.queue = this.queue.then(() => this.read(id))
    }
    return null
  }

  /** The last one known, perhaps of an earlier moment. */
  last(thread: Thread): string | undefined {
    return this.known(thread) ?? this.lines.get(thread.id)?.text
  }

  /** A line that the phone kept from an earlier run, with the moment it is from. */
  remember(threadId: string, line: Line): void {
    if (!this.lines.has(threadId)) this.lines.set(threadId, line)
  }

  isMissing(thread: Thread): boolean {
    const wait = this.waits.get(thread.id)
    return wait?.stamp === stampOf(thread) && !!wait.isOver
  }

  /** Once everything that was asked for has been tried. */
  settled(): Promise<void> {
    return this.queue
  }

  private waitFor(threadId: string, stamp: string): Wait {
    const known = this.waits.get(threadId)
    if (known?.stamp === stamp) return known
    const wait: Wait = { stamp }
    this.waits.set(threadId, wait)
    this.computer.phone.clock.after(LINES_MS, () => {
      const isLate = this.waits.get(threadId) === wait && this.lines.get(threadId)?.stamp !== stamp
      if (!isLate || wait.isOver) return
      wait.isOver = true
      this.computer.listNews.tell()
    })
    return wait
  }

  private async read(threadId: string): Promise<void> {
    const thread = this.computer.live.threads.get(threadId)
    if (thread && !this.isResting && (await this.learn(thread, stampOf(thread)))) this.hasNews = true
    this.asked.delete(threadId)
    if (!this.hasNews || this.asked.size > 0) return
    this.hasNews = false
    this.computer.listNews.tell()
  }

  /** Whether lists can tell more now. */
  private async learn({ id: threadId }: Thread, stamp: string): Promise<boolean> {
    const { clock } = this.computer.phone
    const limits = { timeoutMs: ANSWER_MS, priority: 'background' } as const
    let isSlow = false
    const stopSlow = clock.after(SLOW_MS, () => {
      isSlow = true
    })
    try {
      const question = { threadId }
      const { thread } = await this.computer.ask(
        'orchestration.getThreadDetailSnapshot',
        question,
        chat,
        limits,
      )
      this.lines.set(threadId, { stamp, text: lastSpokenLine(thread?.messages) })
      if (isSlow) this.rest()
      return true
    } catch (failure) {
      const wait = this.waitFor(threadId, stamp)
      if (isLate(failure)) {
        wait.isVain = true
        this.rest()
      }
      if (deliveryAfter(failure) !== 'refused' || wait.isOver) return false
      wait.isOver = true
      return true
    } finally {
      stopSlow()
    }
  }

  private rest(): void {
    this.isResting = true
    this.computer.phone.clock.after(REST_MS, () => {
      this.isResting = false
    })
  }
}

/** Another one as soon as anything happened in the chat that lists tell of. */
export function stampOf({ updatedAt, latestTurn, latestUserMessageAt }: Thread): string {
  return [updatedAt, latestTurn?.completedAt, latestUserMessageAt].map(time => time ?? '-').join('|')
}

/** The part of a stamp that stays the same while nobody says anything. */
export const saidWhen = (stamp: string): string => stamp.slice(stamp.indexOf('|'))
