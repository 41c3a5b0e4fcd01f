/*
 * Runs RemoteBrowserScreen against a scripted computer and checks the status shown to the user,
 * the number of sockets opened and the mode of the control lease. Desktop, state, lease and screen
 * are built anew before each test. Streaming starts with `pauseOrResumeStreaming`; a test then
 * settles pending promises or advances the desktop's clock, and lets a socket accept, deliver or
 * drop. The results come back through the stream's handlers into `state` and `lease`.
 */
import { beforeEach, expect, test } from 'vitest'
import type { RunCommand } from '../../methods/command'
import { settle } from '../../testing/manualClock'
import { ScriptedDesktop } from '../../testing/scriptedDesktop'
import { RemoteControlLease } from '../control/remoteControlLease'
import { RemoteBrowserScreen } from './remoteBrowserScreen'
import type { RemoteScreenDependencies } from './remoteScreen'
import { INITIAL_REMOTE_SESSION_STATE, type RemoteSessionState } from './remoteScreenViewModel'

let desktop: ScriptedDesktop
let state: RemoteSessionState
let lease: RemoteControlLease
let screen: RemoteBrowserScreen

beforeEach(() => {
  desktop = new ScriptedDesktop()
  state = { ...INITIAL_REMOTE_SESSION_STATE, mode: 'browser', connected: true }
  lease = new RemoteControlLease({ clock: desktop.clock })
  const dependencies = {
    lease,
    // `update` replaces the whole state object, so the screen must read it through a getter. A
    // plain property would keep the initial object, and a check such as `browserStatus ===
    // 'error'` would never see a change.
    get state() {
      return state
    },
    update: (change: object) => {
      state = { ...state, ...change }
    },
    showFrame: () => {},
    markFrameOutdated: () => {},
  } as unknown as RemoteScreenDependencies
  const network = { ...desktop.network, canSendSocketHeaders: false }
  const credentials = { origin: 'http://studio.local:4870', bearer: 'secret' }
  const command = (async () => null) as RunCommand
  screen = new RemoteBrowserScreen(dependencies, network, command, credentials, 'ferries')
})

test('connects again after a change of network, even if the stream is still connecting', async () => {
  desktop.acceptsSockets = false
  screen.pauseOrResumeStreaming({ connected: true, isAppVisible: true })
  await settle()
  desktop.acceptsSockets = true
  // The first socket is still connecting here and has to be replaced, not waited for, hence two
  // sockets in the end.
  screen.handleNewConnection()
  await settle()
  expect([state.browserStatus, desktop.sockets.length]).toEqual(['open', 2])
})

test('requests the stream only once when the phone has connected to the computer again', async () => {
  screen.pauseOrResumeStreaming({ connected: true, isAppVisible: true })
  // There is no `settle` between the two calls, so the second one comes while the first attempt
  // has barely begun.
  screen.handleNewConnection()
  await settle()
  expect([state.browserStatus, desktop.httpRequests.length, desktop.sockets.length]).toEqual(['open', 1, 1])
})

test('offers to retry while the stream tries again by itself', async () => {
  desktop.acceptsSockets = false
  screen.pauseOrResumeStreaming({ connected: true, isAppVisible: true })
  await desktop.clock.advance(20_000)
  await desktop.clock.advance(5000)
  // `handleStreamStatus` keeps 'error' while the automatic second attempt is connecting, so the
  // state doesn't follow the stream here.
  expect([state.browserStatus, desktop.sockets.length]).toEqual(['error', 2])
  screen.reconnectStream()
  expect(state.browserStatus).toBe('connecting')
  await settle()
  desktop.socket.accept()
  expect([state.browserStatus, desktop.sockets.length]).toEqual(['open', 3])
})

test('says that the chat has no browser until the computer sends something, although each attempt opens a socket', async () => {
  screen.pauseOrResumeStreaming({ connected: true, isAppVisible: true })
  await settle()
  desktop.socket.drop(4404)
  // This is exactly RETRY_DELAY_MS, so the second attempt has opened its socket, but nothing has
  // been delivered through it yet.
  await desktop.clock.advance(3000)
  expect([desktop.sockets.length, desktop.socket.isOpen, state.browserStatus]).toEqual([
    2,
    true,
    'unavailable',
  ])
  desktop.socket.deliver({ type: 'viewport', width: 960, height: 600 })
  expect(state.browserStatus).toBe('open')
})

test.each([1000, 4404])(
  'no longer says that another viewer is in control after the browser was closed (%i)',
  async code => {
    screen.pauseOrResumeStreaming({ connected: true, isAppVisible: true })
    await settle()
    desktop.socket.deliver({ type: 'control', canOperate: true, controller: 'another-viewer', generation: 2 })
    expect(lease.snapshot().mode).toBe('another-viewer')
    // No further control message will come from the closed browser, so `endControlAndClearView`
    // itself tells the lease that the agent is the controller.
    desktop.socket.drop(code)
    expect(lease.snapshot().mode).toBe('watching')
  },
)
