// A link for tests that play the role of the computer: they see every request and define the responses.
import type { LongRunningActionCallbacks, RpcRequestOptions } from '../link/desktopRpcLink'
import { unreachableError } from '../link/requestErrors'
import type { StreamingLink } from '../live/openThread'

type Responder = (payload: unknown) => unknown

interface OpenStream {
  tag: string
  payload: unknown
  onValues: (values: readonly unknown[]) => void
  /** The computer ended the stream, or finished the action. */
  onEnd?: () => void
}

export class ScriptedLink implements StreamingLink {
  /** Every request so far, oldest first. */
  readonly requests: { tag: string; payload: unknown }[] = []
  private readonly responders = new Map<string, Responder>()
  private readonly streams = new Set<OpenStream>()

  /**
   * Defines the response to all further requests with this tag. If `answer` throws, the request fails. If it returns a
   * promise, the request waits for it.
   */
  respond(tag: string, answer: Responder): void {
    this.responders.set(tag, answer)
  }

  async request(tag: string, payload?: unknown, _?: number, options?: RpcRequestOptions): Promise<unknown> {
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
    after?: (() => void) | LongRunningActionCallbacks,
  ): () => void {
    const onEnd = typeof after === 'object' ? () => after.onEnd(null) : after
    const stream: OpenStream = { tag, payload, onValues, ...(onEnd && { onEnd }) }
    this.streams.add(stream)
    return () => {
      this.streams.delete(stream)
    }
  }

  retryPausedStreams(): void {}

  /** Sends one batch of values to all open streams with this tag. */
  push(tag: string, ...values: unknown[]): void {
    for (const stream of this.openStreams(tag)) stream.onValues(values)
  }

  /** Ends all streams with this tag, as the computer would. A real link would restart them. */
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
