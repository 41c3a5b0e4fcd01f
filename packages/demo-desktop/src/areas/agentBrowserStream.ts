// Shows an agent's browser to viewers, one frame at a time, and passes the viewers' input on to the browser.
import {
  SERVER_BROWSER_STREAM_PATH,
  SERVER_BROWSER_STREAM_THREAD_PARAM,
  SERVER_BROWSER_STREAM_UNAVAILABLE_CLOSE_CODE,
} from '@tarn/shared/serverBrowser/protocol'
import type { ServerBrowserServerMessage } from '@tarn/shared/serverBrowser/serverMessages'
import {
  decodeServerBrowserViewerInput,
  type ServerBrowserViewerInput,
} from '@tarn/shared/serverBrowser/viewerInput'
import type { WebSocket } from 'ws'
import type { Clock, Stop } from '../clock.ts'
import { type AgentBrowser, type AgentBrowserEvent, BROWSER_VIEWPORT_SIZE } from '../screen/agentBrowser.ts'
import type { AgentBrowserRegistry } from '../screen/agentBrowserRegistry.ts'
import { isCanvasAvailable } from '../screen/canvas.ts'
import type { ApiEndpoints } from '../service/endpoints.ts'
import type { FaultInjector } from '../service/faultInjector.ts'
import { asJsonObjectOrEmpty } from '../service/fields.ts'
import type { RequestLog } from '../service/requestLog.ts'
import type { PairedDeviceRegistry } from './pairing.ts'
import type { DesktopSettingsStore } from './settings.ts'

/** Minimum time between two frames. */
export const MIN_BROWSER_FRAME_INTERVAL_MS = 100
/**
 * Standard WebSocket close code, used here when a viewer acknowledges a frame although none is
 * outstanding.
 */
const PROTOCOL_ERROR = 1002
/**
 * Standard WebSocket close code, used here for revoked devices and for input that can't be
 * decoded.
 */
const POLICY_VIOLATION = 1008

/**
 * Taken from the stream's URL and fixed for the whole connection.
 */
interface StreamOptions {
  maxWidth: number
  maxHeight: number
  quality: number
  interactive: boolean
}

interface BrowserStreamDependencies {
  browsers: AgentBrowserRegistry
  settings: DesktopSettingsStore
  pairing: PairedDeviceRegistry
  clock: Clock
  faults: FaultInjector
  requestLog: RequestLog
}

export function agentBrowserEndpoints(dependencies: BrowserStreamDependencies): ApiEndpoints {
  // Keyed by socket because one device can have several streams open; revoking the device closes
  // all of them.
  const deviceIdsBySocket = new Map<WebSocket, string>()
  dependencies.pairing.onDeviceRevoked(deviceId => {
    for (const [socket, viewerDeviceId] of deviceIdsBySocket)
      if (viewerDeviceId === deviceId) socket.close(POLICY_VIOLATION)
  })
  return {
    sockets: [
      {
        path: SERVER_BROWSER_STREAM_PATH,
        // `connect` relies on this check when it asserts that the options aren't null.
        rejectionStatus: url => (readStreamOptions(url) ? null : 400),
        connect(socket, { deviceId }, url) {
          const browser = dependencies.browsers.find(
            url.searchParams.get(SERVER_BROWSER_STREAM_THREAD_PARAM) ?? '',
          )
          if (!browser || !isCanvasAvailable()) {
            // Nothing has been registered for the socket yet, so returning here leaves nothing to
            // clean up.
            socket.close(SERVER_BROWSER_STREAM_UNAVAILABLE_CLOSE_CODE)
            return
          }
          deviceIdsBySocket.set(socket, deviceId)
          const stopStreaming = streamBrowser(socket, browser, readStreamOptions(url)!, dependencies)
          // Without a listener, Node would throw the socket's error. Terminating the socket leads
          // to its `close` event, which does the cleanup.
          socket.on('error', () => socket.terminate())
          socket.on('close', () => {
            deviceIdsBySocket.delete(socket)
            stopStreaming()
          })
        },
      },
    ],
  }
}

/**
 * Returns null unless all four parameters are present and valid.
 */
function readStreamOptions({ searchParams }: URL): StreamOptions | null {
  const number = (name: string, max: number) => {
    // A missing parameter becomes 0 here and so fails the lower bound of 1, just like an explicit
    // 0.
    const value = Number(searchParams.get(name))
    return Number.isInteger(value) && value >= 1 && value <= max ? value : null
  }
  const maxWidth = number('maxWidth', 4096)
  const maxHeight = number('maxHeight', 4096)
  const quality = number('quality', 100)
  const interactive = searchParams.get('interactive')
  if (!maxWidth || !maxHeight || !quality || (interactive !== 'true' && interactive !== 'false')) return null
  return { maxWidth, maxHeight, quality, interactive: interactive === 'true' }
}

/**
 * Serves one viewer until the returned function is called. At most one frame is unacknowledged at
 * a time, so a slow viewer gets fewer frames instead of a growing backlog.
 */
function streamBrowser(
  socket: WebSocket,
  browser: AgentBrowser,
  options: StreamOptions,
  dependencies: BrowserStreamDependencies,
): Stop {
  const { clock, faults, requestLog, settings } = dependencies
  // Identifies this connection as the browser's controller. Two streams of the same device count
  // as different viewers.
  const viewer = Symbol('viewer')
  /** Whether a frame was sent that the viewer hasn't acknowledged yet. */
  let isAwaitingAck = false
  // Starts as true so that the viewer gets a first picture even if the page never changes.
  let hasNewFrame = true
  let stopTimer: Stop | null = null

  const send = (message: ServerBrowserServerMessage) =>
    faults.whenNotStalled(() => {
      // Checked inside the callback, because the socket may close while a stall holds the message
      // back.
      if (socket.readyState === socket.OPEN) socket.send(JSON.stringify(message))
    })
  // Evaluated on each use, so a changed setting applies to streams that are already open.
  const canOperate = () =>
    options.interactive && asJsonObjectOrEmpty(settings.current.computerUse).browser !== false
  const sendControlState = () => {
    const { controller, generation } = browser
    const controllerName = controller === 'agent' ? 'agent' : controller === viewer ? 'you' : 'another-viewer'
    send({ type: 'control', canOperate: canOperate(), controller: controllerName, generation })
  }

  // Called whenever one of its conditions may have changed: after a new picture, after an
  // acknowledgement, and at the start. If a change comes at 0 ms and another at 60 ms, the timer
  // set by the first sends a single frame at 100 ms that shows both.
  const scheduleFrame = () => {
    if (!hasNewFrame || isAwaitingAck || stopTimer) return
    stopTimer = clock.after(MIN_BROWSER_FRAME_INTERVAL_MS, () => {
      stopTimer = null
      faults.whenNotStalled(() => {
        // Checked again because `stopTimer` is already cleared during a stall, so a second
        // callback can queue up behind this one. The first to run sends the frame, and the other
        // stops here.
        if (socket.readyState !== socket.OPEN || isAwaitingAck) return
        hasNewFrame = false
        isAwaitingAck = true
        socket.send(browser.screenshot(options))
      })
    })
  }

  const onBrowserEvent = (event: AgentBrowserEvent) => {
    switch (event.kind) {
      case 'picture':
        hasNewFrame = true
        return scheduleFrame()
      case 'tabs':
        return send({ type: 'tabs', ...browser.tabList })
      case 'control':
        hasNewFrame = true
        scheduleFrame()
        return sendControlState()
      case 'dialog opened': {
        const { id, kind, message, defaultPrompt, tabId } = event.dialog
        return send({ type: 'dialogOpen', id, kind, message, defaultPrompt, tabId })
      }
      case 'dialog closed':
        return send({ type: 'dialogClosed', id: event.id })
      case 'clipboard':
        return send({ type: 'clipboard', text: browser.clipboard.text })
      case 'blocked':
        return send({ type: 'navigationBlocked', host: event.host })
    }
  }

  const onMessage = (json: string) => {
    // A simulated stall can delay messages, so the phone may already have closed the stream.
    if (socket.readyState !== socket.OPEN) return
    const input = decodeServerBrowserViewerInput(json)
    if (!input) return socket.close(POLICY_VIOLATION)
    if (input.type === 'ack') {
      if (!isAwaitingAck) return socket.close(PROTOCOL_ERROR, 'No frame was sent.')
      // Changes that arrived while the frame was outstanding only set `hasNewFrame`; they are sent
      // from here.
      isAwaitingAck = false
      return scheduleFrame()
    }
    // The order matters: input that isn't authorized must never reach the browser.
    const wasApplied = authorizeInput(input) && applyInput(browser, input)
    const { type, ...payload } = input
    const outcome = wasApplied ? 'answered' : 'refused'
    requestLog.addRequest({ tag: `serverBrowser.${type}`, payload, at: clock.now(), outcome })
    // The viewer may wrongly believe that it is in control, so send it the current state.
    if (!wasApplied) sendControlState()
  }
  /** Returns whether the viewer may send this input. Also transfers control if the input takes or releases it. */
  const authorizeInput = ({ type }: ServerBrowserViewerInput) => {
    if (type === 'takeControl') {
      // Takes control from whoever has it, including another viewer.
      if (!canOperate()) return false
      browser.transferControl(viewer)
      return true
    }
    if (browser.controller !== viewer) return false
    if (type === 'releaseControl') browser.transferControl('agent')
    // Releasing works even after the setting was switched off, so that a viewer can still hand the
    // browser back to the agent.
    return canOperate() || type === 'releaseControl'
  }

  socket.on('message', data => faults.whenNotStalled(() => onMessage(String(data))))
  const unsubscribe = browser.subscribe(onBrowserEvent)
  send({ type: 'viewport', ...BROWSER_VIEWPORT_SIZE })
  send({ type: 'tabs', ...browser.tabList })
  sendControlState()
  // A dialog that opened before this viewer joined triggers no event for it, so the event is
  // replayed.
  if (browser.dialog) onBrowserEvent({ kind: 'dialog opened', dialog: browser.dialog })
  scheduleFrame()
  // Unsubscribes first, so that handing back control below doesn't notify the viewer that is
  // leaving. Without the handover, the browser would stay under the control of a closed
  // connection.
  return () => {
    unsubscribe()
    stopTimer?.()
    if (browser.controller === viewer) browser.transferControl('agent')
  }
}

/** Returns false if the input can't be applied, for example because it is outside the page or its tab was closed. */
function applyInput(browser: AgentBrowser, input: ServerBrowserViewerInput): boolean {
  switch (input.type) {
    case 'mouse': {
      if (!isInViewport(input)) return false
      if (input.action === 'move') browser.mouseMove(input)
      // Right-button input is accepted but does nothing, so it is logged as answered.
      if (input.action === 'down' && input.button !== 'right') browser.mouseDown(input)
      if (input.action === 'up' && input.button !== 'right') browser.mouseUp(input, input.clickCount)
      return true
    }
    case 'wheel':
      if (!isInViewport(input)) return false
      browser.scroll(input.deltaY)
      return true
    case 'key': {
      const { modifiers: mask } = input
      // Each modifier is one bit of the mask: 9 is 1 + 8, so Alt and Shift are held.
      const heldKeys = { alt: !!(mask & 1), ctrl: !!(mask & 2), meta: !!(mask & 4), shift: !!(mask & 8) }
      // Keys act when pressed; a release is accepted without effect. Names are passed in lower
      // case, so "Enter" becomes "enter".
      if (input.action === 'down')
        browser.pressKey(input.key === ' ' ? 'space' : input.key.toLowerCase(), heldKeys)
      return true
    }
    case 'text':
      browser.typeText(input.text)
      return true
    case 'navigate':
      browser.navigate(input.url)
      return true
    case 'open':
      browser.openTab(input.url)
      return true
    case 'history':
      browser.navigateHistory(input.delta)
      return true
    case 'reload':
      browser.reload()
      return true
    case 'selectTab':
      return browser.selectTab(input.tabId)
    case 'closeTab':
      return browser.closeTab(input.tabId)
    case 'dialogAnswer':
      return browser.answerDialog(input.id, input.accept, input.promptText ?? '')
    // `authorizeInput` has already transferred control, so nothing is left to do.
    case 'takeControl':
    case 'releaseControl':
      return true
    default:
      // The input chooses a file or resizes the page. The demo pages support neither.
      return false
  }
}

/**
 * Coordinates start at 0, so a point at exactly the width or height is already outside.
 */
const isInViewport = ({ x, y }: { x: number; y: number }) =>
  x >= 0 && y >= 0 && x < BROWSER_VIEWPORT_SIZE.width && y < BROWSER_VIEWPORT_SIZE.height
