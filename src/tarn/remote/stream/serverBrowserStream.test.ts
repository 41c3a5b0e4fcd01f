/*
 * Drives the stream client against a scripted computer, so that sockets, token requests and time
 * are all under the test's control. Before each test a new computer and client are made, and the
 * client's callbacks write into one shared list, which therefore also shows their order. The tests
 * then deliver messages, drop sockets or advance the clock, and compare that list, the sent frames
 * and the timers still pending.
 */
import { SERVER_BROWSER_STREAM_ACK } from '@tarn/shared/serverBrowser/protocol'
import { beforeEach, expect, test } from 'vitest'
import { settle } from '../../testing/manualClock'
import { ScriptedDesktop } from '../../testing/scriptedDesktop'
import { ServerBrowserStreamClient } from './serverBrowserStream'

let desktop: ScriptedDesktop
let events: string[]
let client: ServerBrowserStreamClient

beforeEach(() => {
  desktop = new ScriptedDesktop()
  events = []
  client = new ServerBrowserStreamClient({
    network: desktop.network,
    credentials: { origin: 'http://studio.local:4870', bearer: 'secret' },
    threadId: 'lamp & tide',
    handlers: {
      onStatus: status => events.push(status),
      onEnd: () => events.push('end'),
      onFrame: uri => events.push(uri),
      onMessage: ({ type }) => events.push(type),
    },
  })
})

/**
 * The client gives way once before it opens a socket, so a socket exists only after settling.
 */
const connect = async () => {
  void client.connect()
  await settle()
}
const ACK = JSON.parse(SERVER_BROWSER_STREAM_ACK)

test('authenticates with a header on native phones, and with a URL token in browsers', async () => {
  await connect()
  expect(desktop.socket.url.href).toBe(
    'ws://studio.local:4870/api/server-browser/ws?threadId=lamp+%26+tide&maxWidth=960&maxHeight=720&quality=65&interactive=true',
  )
  expect(desktop.socket.headers).toEqual({ authorization: 'Bearer secret' })
  expect(desktop.httpRequests).toHaveLength(0)

  desktop.network.canSendSocketHeaders = false
  await connect()
  // The space and the plus sign show that the token is encoded: a bare plus in a query would be
  // read as a space.
  expect(desktop.socket.url.searchParams.get('wsToken')).toBe('once +1')
  expect(desktop.socket.headers).toBeUndefined()
  expect(desktop.sockets.map(({ isClosed }) => isClosed)).toEqual([true, false])
})

test('acknowledges each frame once, after it was processed', async () => {
  await connect()
  // Empty bytes yield neither a picture nor an acknowledgement. The bytes 255 and 216 become
  // "/9g=", so exactly one ACK is expected.
  desktop.socket.deliverBytes(new Uint8Array())
  desktop.socket.deliverBytes(Uint8Array.of(255, 216))
  expect(events).toEqual(['open', 'data:image/jpeg;base64,/9g='])
  expect(desktop.socket.frames).toEqual([ACK])
})

test('stays disconnected while paused, until it is told to connect again', async () => {
  await connect()
  client.pause()
  // Longer than the longest retry delay (15 s) and the connection limit (20 s), so a timer that
  // survived the pause would show up as a second socket.
  await desktop.clock.advance(60_000)
  expect([client.currentStatus, desktop.sockets.length]).toEqual(['closed', 1])
  await connect()
  expect([client.currentStatus, desktop.sockets.length]).toEqual(['open', 2])
})

test('ignores incomplete and invalid messages', async () => {
  await connect()
  desktop.socket.deliver('{')
  desktop.socket.deliver({ type: 'tabs', tabs: [{ tabId: 't' }], selectedTabId: null })
  // Empty text is a valid clipboard, unlike the tab above, which has nothing but its id.
  desktop.socket.deliver({ type: 'clipboard', text: '' })
  expect(events).toEqual(['open', 'clipboard'])
})

// The last column counts pending timers: 1 is the scheduled retry. The time limit for connecting
// must be gone by then, or it would be counted too.
test.each([
  [4404, 'unavailable', 0],
  [1000, 'closed', 0],
  [1006, 'closed', 1],
  [0, 'closed', 1],
])('the close code %i leads to the status "%s"', async (code, status, retries) => {
  await connect()
  desktop.socket.drop(code)
  expect([client.currentStatus, desktop.clock.pendingTimers]).toEqual([status, retries])
})

test('retries after 1, 2, 4, 8, 15 and 15 seconds, and after 1 second again once the stream was open', async () => {
  desktop.network.canSendSocketHeaders = false
  desktop.httpResponses.set('/api/auth/ws-token', { status: 401 })
  await connect()
  // The delay doubles from 1000 ms with each failure; the fifth would be 16,000 and is capped at
  // 15,000.
  for (const wait of [1000, 2000, 4000, 8000, 15_000, 15_000]) {
    const before = desktop.httpRequests.length
    await desktop.clock.advance(wait - 1)
    expect([client.currentStatus, desktop.httpRequests.length]).toEqual(['error', before])
    await desktop.clock.advance(1)
    expect(desktop.httpRequests).toHaveLength(before + 1)
  }
  desktop.httpResponses.set('/api/auth/ws-token', { body: { token: 'now' } })
  await desktop.clock.advance(15_000)
  expect(client.currentStatus).toBe('open')
  // Opening has reset the failure count, so this retry comes after 1 s instead of 15.
  desktop.socket.drop()
  await desktop.clock.advance(1000)
  expect(client.currentStatus).toBe('open')
})

test('gives up after 20 seconds if the computer never opens the socket, and tries again', async () => {
  desktop.acceptsSockets = false
  await connect()
  await desktop.clock.advance(19_999)
  expect([client.currentStatus, desktop.sockets.length]).toEqual(['connecting', 1])
  await desktop.clock.advance(1)
  expect([client.currentStatus, desktop.socket.isClosed]).toEqual(['error', true])
  desktop.acceptsSockets = true
  await desktop.clock.advance(1000)
  expect([client.currentStatus, desktop.sockets.length]).toEqual(['open', 2])
  // Outlasts the second attempt's own 20 s limit, which would close the open socket if opening
  // hadn't cancelled it.
  await desktop.clock.advance(60_000)
  expect([client.currentStatus, desktop.sockets.length]).toEqual(['open', 2])
})

test('sends input immediately or never', async () => {
  expect(client.takeControl()).toBe(false)
  await connect()
  expect(client.sendText('')).toBe(false)
  expect(client.navigate('  ')).toBe(false)
  // Coordinates are rounded, 1.5 to 2 and 2.4 to 2, and omitted fields get their defaults.
  expect(client.sendMouse({ action: 'move', x: 1.5, y: 2.4 })).toBe(true)
  expect(client.navigate(' about:blank ')).toBe(true)
  expect(desktop.socket.frames).toEqual([
    { type: 'mouse', action: 'move', x: 2, y: 2, button: 'none', buttons: 0, clickCount: 0, modifiers: 0 },
    { type: 'navigate', url: 'about:blank' },
  ])
})

test('reports no events and never connects after it was closed', async () => {
  // Closing hits the attempt before it has opened anything. "connecting" isn't reported, because
  // the client starts with that status.
  void client.connect()
  client.close()
  await settle()
  await client.connect()
  expect([events, desktop.sockets.length, desktop.clock.pendingTimers]).toEqual([['closed'], 0, 0])
})
