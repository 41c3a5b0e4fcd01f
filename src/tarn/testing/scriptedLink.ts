// A link for tests, with the test in the part of the computer: it sees every call and says what comes back.
import type { ActionEnd, RequestOptions } from '../link/desktopLink'
import { unreachable } from '../link/failures'
import type { LiveLink } from '../live/openThread'

type Answer = (payload: unknown) => unknown

interface OpenStream {
  tag: string
  payload: unknown
  onValues: (values: readonly unknown[]) => void
  /** The computer ended it: streams start afresh, actions are over. */
  onEnd?: () => void
}

export class ScriptedLink implements LiveLink {
  /** Every request so far, oldest first. */
  readonly requests: { tag: string; payload: unknown }[] = []
  private readonly answers = new Map<string, Answer>()
  private readonly streams = new Set<OpenStream>()

  /** From now on. What the answer throws fails the request; a promise keeps it waiting. */
  answer(tag: string, answer: Answer): void {
    this.answers.set(tag, answer)
  }

  async request(tag: string, payload?: unknown, _?: number, options?: RequestOptions): Promise<unknown> {
    if (options?.isWanted?.() === false) throw unreachable()
    this.requests.push({ tag, payload })
    const answer = this.answers.get(tag)
    if (!answer) throw new Error(`The test has no answer to ${tag}`)
    return answer(payload)
  }

  stream(
    tag: string,
    payload: unknown,
    onValues: (values: readonly unknown[]) => void,
    after?: (() => void) | ActionEnd,
  ): () => void {
    const onEnd = typeof after === 'object' ? () => after.onEnd(null) : after
    const stream: OpenStream = { tag, payload, onValues, ...(onEnd && { onEnd }) }
    this.streams.add(stream)
    return () => {
      this.streams.delete(stream)
    }
  }

  /** One batch to everyone who follows the stream. */
  push(tag: string, ...values: unknown[]): void {
    for (const stream of this.following(tag)) stream.onValues(values)
  }

  /** The computer ends the stream; a real link would ask for it again. */
  end(tag: string): void {
    for (const stream of this.following(tag)) stream.onEnd?.()
  }

  following(tag: string): OpenStream[] {
    return [...this.streams].filter(stream => stream.tag === tag)
  }

  asked(tag: string): number {
    return this.requests.filter(request => request.tag === tag).length
  }
}
