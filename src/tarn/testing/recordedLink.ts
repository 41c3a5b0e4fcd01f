// A link for tests that hears what a real computer answers, and says it again as often as it is asked, changed or not.
import type { Stop } from '../clock'
import type { ActionEnd, DesktopLink, LinkState } from '../link/desktopLink'

type Change = (value: unknown, tag: string) => unknown

/** What was said under a tag, by question: the last one for each. */
export class Recording {
  private readonly answers = new Map<string, unknown>()
  private readonly streams = new Map<string, unknown[]>()

  /** The real link, with everything that comes over it written down. */
  hear(link: DesktopLink): DesktopLink {
    const { answers, streams } = this
    return {
      ...quiet(),
      currentState: 'open',
      async request(tag, payload, ...rest) {
        const answer = await link.request(tag, payload, ...rest)
        for (const key of [tag, keyOf(tag, payload)]) answers.set(key, answer)
        return answer
      },
      stream(tag: string, payload: unknown, onValues: (values: readonly unknown[]) => void, after?: object) {
        const heard: unknown[] = []
        for (const key of [tag, keyOf(tag, payload)]) streams.set(key, heard)
        return link.stream(
          tag,
          payload,
          values => {
            // What follows the first picture depends on what the phone did.
            if (heard.length === 0 || after) heard.push(...values)
            onValues(values)
          },
          after as ActionEnd,
        )
      },
    }
  }

  /** A computer that says the same again, each answer changed in its own way. */
  replay(change: Change): DesktopLink {
    const said = <Held>(held: ReadonlyMap<string, Held>, tag: string, payload: unknown) =>
      held.get(keyOf(tag, payload)) ?? held.get(tag)
    return {
      ...quiet(),
      currentState: 'open',
      request: async (tag, payload) => change(said(this.answers, tag, payload), tag),
      stream: (
        tag: string,
        payload: unknown,
        onValues: (values: readonly unknown[]) => void,
        after?: (() => void) | ActionEnd,
      ): Stop => {
        let isWanted = true
        queueMicrotask(() => {
          if (isWanted) onValues((said(this.streams, tag, payload) ?? []).map(value => change(value, tag)))
          if (isWanted && typeof after === 'object') after.onEnd(null)
        })
        return () => {
          isWanted = false
        }
      },
    }
  }
}

const keyOf = (tag: string, payload: unknown) => `${tag}\n${JSON.stringify(payload)}`

function quiet(): Omit<DesktopLink, 'request' | 'stream'> {
  return {
    currentState: 'open' as LinkState,
    hasEverOpened: true,
    isOutdated: false,
    onState: () => () => {},
    onNewWay: () => () => {},
    onOldWay: () => () => {},
    connection: { since: 0 },
    hasCapability: () => true,
    isSilent: false,
    holdLongChats() {},
    wake() {},
    dispose() {},
  }
}
