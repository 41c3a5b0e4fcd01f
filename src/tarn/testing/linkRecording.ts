// Records what a real computer sends, and replays it in tests as often as needed, with or without changes.
import type { Stop } from '../clock'
import type { DesktopRpcLink, LinkState, LongRunningActionCallbacks } from '../link/desktopRpcLink'

type ChangeResponse = (value: unknown, tag: string) => unknown

/** The latest response and the latest stream for each request, and also for each tag. */
export class LinkRecording {
  private readonly responses = new Map<string, unknown>()
  private readonly streams = new Map<string, unknown[]>()

  /** Wraps a real link and records everything that arrives over it. */
  record(link: DesktopRpcLink): DesktopRpcLink {
    const { responses, streams } = this
    return {
      ...idleLink(),
      currentState: 'open',
      async request(tag, payload, ...rest) {
        const answer = await link.request(tag, payload, ...rest)
        for (const key of [tag, requestKey(tag, payload)]) responses.set(key, answer)
        return answer
      },
      stream(tag: string, payload: unknown, onValues: (values: readonly unknown[]) => void, after?: object) {
        const recordedValues: unknown[] = []
        for (const key of [tag, requestKey(tag, payload)]) streams.set(key, recordedValues)
        return link.stream(
          tag,
          payload,
          values => {
            // Record only the first values of a subscription. Later ones depend on what the phone did.
            if (recordedValues.length === 0 || after) recordedValues.push(...values)
            onValues(values)
          },
          after as LongRunningActionCallbacks,
        )
      },
    }
  }

  /** A link that returns the recorded data again. `change` can modify each response and each value of a stream. */
  replay(change: ChangeResponse): DesktopRpcLink {
    const recordedFor = <Recorded>(
      recordings: ReadonlyMap<string, Recorded>,
      tag: string,
      payload: unknown,
    ) => recordings.get(requestKey(tag, payload)) ?? recordings.get(tag)
    return {
      ...idleLink(),
      currentState: 'open',
      request: async (tag, payload) => change(recordedFor(this.responses, tag, payload), tag),
      stream: (
        tag: string,
        payload: unknown,
        onValues: (values: readonly unknown[]) => void,
        after?: (() => void) | LongRunningActionCallbacks,
      ): Stop => {
        let isWanted = true
        queueMicrotask(() => {
          if (isWanted)
            onValues((recordedFor(this.streams, tag, payload) ?? []).map(value => change(value, tag)))
          if (isWanted && typeof after === 'object') after.onEnd(null)
        })
        return () => {
          isWanted = false
        }
      },
    }
  }
}

const requestKey = (tag: string, payload: unknown) => `${tag}\n${JSON.stringify(payload)}`

function idleLink(): Omit<DesktopRpcLink, 'request' | 'stream'> {
  return {
    currentState: 'open' as LinkState,
    hasEverOpened: true,
    isDesktopAppOutdated: false,
    onState: () => () => {},
    onNewConnection: () => () => {},
    onConnectionResumed: () => () => {},
    connection: { since: 0 },
    hasCapability: () => true,
    isComputerUnresponsive: false,
    retryPausedStreams() {},
    deferLargeStreams() {},
    wake() {},
    dispose() {},
  }
}
