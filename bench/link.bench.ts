// Measures what the link adds to parsing 10,000 frames: finding the stream of each, acknowledging it, and updating the
// time of the last sign of life.

import type { HttpAndSocketClient, SocketEventHandlers } from '../src/tarn/link/platformNetwork'
import { TarnLink } from '../src/tarn/link/TarnLink'
import { ManualClock } from '../src/tarn/testing/manualClock'
import { compareSpeed } from './compareSpeed'

const FRAMES = 10_000

// The command-line engine has no `AbortController`. Nothing is aborted here, so an empty one is enough.
Object.assign(globalThis, {
  AbortController: class {
    signal = null
    abort() {}
  },
})

let socket: SocketEventHandlers | null = null
let sentFrames = 0
const clock = new ManualClock()
const respond = async () =>
  ({
    ok: true,
    status: 200,
    json: async () => ({
      authenticated: true,
      capabilities: [],
      negotiatedRevision: 3,
      serverInstanceId: 'a',
    }),
  }) as unknown as Response
const network: HttpAndSocketClient = {
  clock,
  http: { setAndroidFetchEnabled() {}, platformFetch: respond, fetchWithKeepAliveEviction: respond },
  canSendSocketHeaders: true,
  clientBuild: 'bench',
  openSocket(_, __, events) {
    socket = events
    return {
      isOpen: true,
      send() {
        sentFrames++
      },
      close() {},
    }
  },
}

async function measureLink(): Promise<void> {
  const link = new TarnLink(network, { origin: 'http://studio.local', bearer: 'secret' })
  await clock.advance(0)
  const events = socket
  if (!events) throw new Error('The link opened no socket')
  events.opened()
  let receivedValues = 0
  const streams = 8
  for (let index = 0; index < streams; index++) {
    link.stream('orchestration.subscribeThread', { threadId: `thread-${index}` }, values => {
      receivedValues += values.length
    })
  }
  // Single words of a streaming reply. These are the smallest frames, so the link's share of the time is largest.
  const messages = Array.from({ length: FRAMES }, (_, index) =>
    JSON.stringify({
      _tag: 'Chunk',
      requestId: String((index % streams) + 1),
      values: [
        {
          kind: 'event',
          event: {
            type: 'thread.message-sent',
            sequence: index,
            payload: {
              threadId: `thread-${index % streams}`,
              messageId: 'm-1',
              delta: 'lantern ',
              streaming: true,
            },
          },
        },
      ],
    }),
  )
  compareSpeed(
    'ten thousand streamed words through the link, against parsing their JSON alone',
    () => {
      for (const message of messages) JSON.parse(message)
    },
    () => {
      for (const message of messages) events.received(message)
    },
    { maxRatio: 1.5 },
  )
  if (receivedValues === 0 || receivedValues !== sentFrames - streams)
    throw new Error(`${receivedValues} words came, ${sentFrames} frames were sent`)
}

void measureLink()
