// A minimal client of the desktop for tests: it pairs, connects, and exchanges frames.
import { randomUUID } from 'node:crypto'
import type { DemoDesktop } from '../demoDesktop.ts'

// Responses are untyped. The assertions in the tests check what they read.
// biome-ignore lint/suspicious/noExplicitAny: see above
type Untyped = any

/**
 * `subscribe` hands this object out at once and `receive` keeps filling it, so a test reads new
 * values from the same object.
 */
interface Stream {
  values: Untyped[]
  ended: boolean
}

/**
 * Requests and subscriptions send the same kind of frame and differ in where the reply goes:
 * `calls` holds a resolver for one exit, `streams` collects values. Each incoming message first
 * updates these and then runs the watchers, which is how `until` notices a change.
 */
export class TestPhone {
  readonly bearer: string
  private readonly origin: string
  private readonly socket: WebSocket
  /**
   * Shared by calls and streams, so a reply's `requestId` can't belong to both.
   */
  private nextId = 1
  private readonly calls = new Map<string, (exit: Untyped) => void>()
  private readonly streams = new Map<string, Stream>()
  private watchers: (() => void)[] = []

  static async pair(desktop: DemoDesktop): Promise<TestPhone> {
    const link = new URL(await desktop.newPairingLink())
    // The default link ends in `#token=abc`; cutting off the first 7 characters leaves `abc`.
    const reply = await redeemCode(desktop.origin, link.hash.slice('#token='.length))
    return TestPhone.connect(desktop.origin, (await reply.json()).sessionToken)
  }

  static async connect(origin: string, bearer: string): Promise<TestPhone> {
    const socket = new WebSocket(await createSocketUrl(origin, bearer))
    await new Promise((resolve, reject) => {
      socket.onopen = resolve
      socket.onerror = () => reject(new Error('The socket was refused.'))
    })
    // The constructor takes over the socket's handlers, so it runs only once the socket is open.
    return new TestPhone(origin, bearer, socket)
  }

  private constructor(origin: string, bearer: string, socket: WebSocket) {
    this.origin = origin
    this.bearer = bearer
    this.socket = socket
    socket.onerror = null
    socket.onmessage = ({ data }) => {
      // All frames of a message are handled before a watcher looks, so conditions never see half a
      // batch.
      for (const frame of parseFrames(String(data))) this.receive(frame)
      for (const check of this.watchers) check()
    }
    socket.onclose = () => {
      // Pending calls resolve instead of hanging: requestResult returns `Dropped`, and request
      // throws it. Streams keep `ended` as it was, because only an exit frame sets it.
      for (const settle of this.calls.values()) settle({ _tag: 'Dropped' })
      for (const check of this.watchers) check()
    }
  }

  get isOpen(): boolean {
    return this.socket.readyState === WebSocket.OPEN
  }

  async requestResult(tag: string, payload: object = {}): Promise<Untyped> {
    const id = String(this.nextId++)
    // Registered before sending, so the reply finds its resolver.
    const exit = new Promise(resolve => this.calls.set(id, resolve))
    this.socket.send(JSON.stringify({ _tag: 'Request', id, tag, payload, headers: [] }))
    return exit
  }

  async request(tag: string, payload: object = {}): Promise<Untyped> {
    const exit = await this.requestResult(tag, payload)
    if (exit._tag !== 'Success') throw new Error(JSON.stringify(exit))
    return exit.value
  }

  command(type: string, fields: object): Promise<Untyped> {
    const createdAt = new Date().toISOString()
    // `fields` comes last and can override the others, for example to send the same `commandId`
    // twice.
    return this.request('orchestration.dispatchCommand', {
      type,
      commandId: randomUUID(),
      createdAt,
      ...fields,
    })
  }

  subscribe(tag: string, payload: object = {}): Stream {
    const id = String(this.nextId++)
    const stream: Stream = { values: [], ended: false }
    this.streams.set(id, stream)
    this.socket.send(JSON.stringify({ _tag: 'Request', id, tag, payload, headers: [] }))
    return stream
  }

  /** Resolves when the condition is met. It is checked after every message, not at intervals. */
  until<Found>(find: () => Found | undefined | false | null): Promise<Found> {
    return new Promise(resolve => {
      const checkAgain = () => {
        const found = find()
        // Any falsy result counts as not yet met, including 0 and an empty string.
        if (!found) return
        // Builds a new array, because the socket handlers may be looping over the old one.
        // Removing the first of two watchers in place would make that loop skip the second.
        this.watchers = this.watchers.filter(each => each !== checkAgain)
        resolve(found)
      }
      this.watchers.push(checkAgain)
      // Checks right away, in case the condition is already met. The watcher must be in the list
      // by then, or it would be added after its own removal.
      checkAgain()
    })
  }

  post(path: string, body?: RequestInit['body']): Promise<Response> {
    const headers = { authorization: `Bearer ${this.bearer}` }
    return fetch(this.origin + path, { method: 'POST', headers, body: body ?? null })
  }

  /** Sends any text, even an invalid frame. */
  sendRaw(message: string): void {
    this.socket.send(message)
  }

  close(): void {
    this.socket.close()
  }

  private receive(frame: Untyped): void {
    const stream = this.streams.get(frame.requestId)
    if (frame._tag === 'Chunk') {
      // Each chunk is acknowledged, even if its stream isn't known here.
      this.socket.send(JSON.stringify({ _tag: 'Ack', requestId: frame.requestId }))
      stream?.values.push(...frame.values)
    }
    if (frame._tag === 'Exit') {
      if (stream) stream.ended = true
      this.calls.get(frame.requestId)?.(frame.exit)
      this.calls.delete(frame.requestId)
    }
    // A defect isn't matched to a request, so it settles all pending calls. An exit that still
    // follows changes nothing, since a promise settles once.
    if (frame._tag === 'Defect') for (const settle of this.calls.values()) settle(frame)
  }
}

/** Returns no frames if the message isn't valid JSON. */
function parseFrames(message: string): Untyped[] {
  try {
    // A message holds one frame or an array of them; `flat` turns both into a plain list.
    return [JSON.parse(message)].flat()
  } catch {
    return []
  }
}

/**
 * Returns the response without checking its status, so a test can also look at a refusal.
 */
export function redeemCode(origin: string, credential: string): Promise<Response> {
  return fetch(`${origin}/api/auth/bootstrap/bearer`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', 'user-agent': 'TarnMobile/1.0 (Test phone)' },
    body: JSON.stringify({ credential }),
  })
}

const protocol = { 'x-tarn-client-build': '1.0.17', 'x-tarn-protocol-epoch': '1' }

export async function negotiateProtocol(origin: string, revision = '3') {
  // Minimum and maximum are equal, so exactly one revision is offered.
  const range = { 'x-tarn-protocol-min-revision': revision, 'x-tarn-protocol-max-revision': revision }
  const query = new URLSearchParams({ ...protocol, ...range })
  query.append('x-tarn-required-capability', 'orchestration.cursor-safe-streams')
  return fetch(`${origin}/ws/negotiate?${query}`)
}

async function createSocketUrl(origin: string, bearer: string): Promise<string> {
  const authorization = `Bearer ${bearer}`
  const reply = await fetch(`${origin}/api/auth/ws-token`, { method: 'POST', headers: { authorization } })
  const { token } = await reply.json()
  // The socket address has to repeat the revision and the server instance that this negotiation
  // returns.
  const { negotiatedRevision, serverInstanceId } = await (await negotiateProtocol(origin)).json()
  const query = new URLSearchParams({
    ...protocol,
    'x-tarn-protocol-revision': String(negotiatedRevision),
    'x-tarn-server-instance': serverInstanceId,
    wsToken: token,
  })
  return `${origin.replace('http', 'ws')}/ws?${query}`
}
