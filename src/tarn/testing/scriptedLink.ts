// A link for tests, with the test in the part of the computer: it sees every call and says what comes back.
import type { LongActionCallbacks, RequestOptions } from '../link/desktopLink'
import { unreachableError } from '../link/failures'
import type { StreamingLink } from '../live/openThread'

type Responder = (payload: unknown) => unknown

interface OpenStream {
  tag: string
  payload: unknown
  onValues: (values: readonly unknown[]) => void
  /** The computer ended it: streams start afresh, actions are over. */
  onEnd?: () => void
}

export class ScriptedLink implements StreamingLink {
  /** Every request so far, oldest first. */
  readonly requests: { tag: string; payload: unknown }[] = []
  private readonly responders = new Map<string, Responder>()
  private readonly streams = new Set<OpenStream>()

  /** From now on. What the answer throws fails the request; a promise keeps it waiting. */
  respond(tag: string, answer: Responder): void {
    this.responders.set(tag, answer)
  }

  async request(tag: string, payload?: unknown, _?: number, options?: RequestOptions): Promise<unknown> {
    if (options?.isWanted?.() === false) throw unreachableError()
    this.requests.push({ tag, payload })
    const answer = this.responders.get(tag)
    if (!answer) throw new Error(`The test has no answer to ${tag}`)
    return answer(payload)
  }

  stream(
    tag: string,
    payload: unknown,
    onValues: (values: readonly unknown[]) => void,
    after?: (() => void) | LongActionCallbacks,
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
    for (const stream of this.openStreams(tag)) stream.onValues(values)
  }

  /** The computer ends the stream; a real link would ask for it again. */
  endStream(tag: string): void {
    for (const stream of this.openStreams(tag)) stream.onEnd?.()
  }

  openStreams(tag: string): OpenStream[] {
    return [...this.streams].filter(stream => stream.tag === tag)
  }

  requestCount(tag: string): number {
    return this.requests.filter(request => request.tag === tag).length
  }
}
