// What was said last in each agent's chat. The lists of the computer don't tell, so that it is read from the chat
// itself: one at a time, behind everything that the user waits for, and again only once the chat went on.
import type { Computer } from '../adapter/computer'
import { deliveryAfter } from '../link/failures'
import type { Thread } from '../live/records'
import { ifAbsent, list, or, record, text } from '../shapes/shapes'
import { lastSpokenLine } from './summaries'

const ANSWER_MS = 15_000

const spoken = list(record({ role: or(text, ''), text: or(text, '') }))
const chat = ifAbsent(record({ thread: ifAbsent(record({ messages: or(spoken, []) })) }), {})

interface Line {
  /** The moment of the chat that it is from. */
  stamp: string
  text: string
}

type Desk = Pick<Computer, 'ask' | 'live' | 'listNews'>

export class LastLines {
  private readonly lines = new Map<string, Line>()
  /** The moment of a chat that the computer did not show, so that nobody waits for it. */
  private readonly refused = new Map<string, string>()
  private readonly asked = new Set<string>()
  private queue: Promise<void> = Promise.resolve()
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
    if (line === null && !this.asked.has(thread.id)) {
      this.asked.add(thread.id)
      this.queue = this.queue.then(() => this.read(thread.id))
    }
    return line
  }

  /** A line that the phone kept from an earlier run, with the moment it is from. */
  remember(threadId: string, line: Line): void {
    if (!this.lines.has(threadId)) this.lines.set(threadId, line)
  }

  isRefused(thread: Thread): boolean {
    return this.refused.get(thread.id) === stampOf(thread)
  }

  /** The last ones known, once everything that was asked for has been tried. */
  async settled(threads: readonly Thread[]): Promise<Map<string, string>> {
    for (const thread of threads) this.of(thread)
    await this.queue
    return new Map(
      threads.map(({ id }) => {
        const held = this.computer.live.cached(id)
        return [id, held ? lastSpokenLine(held.messages) : (this.lines.get(id)?.text ?? '')]
      }),
    )
  }

  private async read(threadId: string): Promise<void> {
    const thread = this.computer.live.threads.get(threadId)
    if (thread && (await this.learn(thread, stampOf(thread)))) this.hasNews = true
    this.asked.delete(threadId)
    if (!this.hasNews || this.asked.size > 0) return
    this.hasNews = false
    this.computer.listNews.tell()
  }

  /** Whether lists can tell more now. */
  private async learn({ id: threadId }: Thread, stamp: string): Promise<boolean> {
    const { refused } = this
    const limits = { timeoutMs: ANSWER_MS, priority: 'background' } as const
    try {
      const question = { threadId }
      const { thread } = await this.computer.ask(
        'orchestration.getThreadDetailSnapshot',
        question,
        chat,
        limits,
      )
      this.lines.set(threadId, { stamp, text: lastSpokenLine(thread?.messages) })
      refused.delete(threadId)
      return true
    } catch (failure) {
      const isNew = deliveryAfter(failure) === 'refused' && refused.get(threadId) !== stamp
      if (isNew) refused.set(threadId, stamp)
      return isNew
    }
  }
}

/** Another one as soon as anything happened in the chat that lists tell of. */
export function stampOf({ updatedAt, latestTurn, latestUserMessageAt }: Thread): string {
  return [updatedAt, latestTurn?.completedAt, latestUserMessageAt].map(time => time ?? '-').join('|')
}
