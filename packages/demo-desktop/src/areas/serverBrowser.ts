// The live stream of agents' browsers: pictures out, one at a time, and what viewers do there in.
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
import { type AgentBrowser, type BrowserNews, VIEWPORT } from '../screen/agentBrowser.ts'
import type { AgentBrowsers } from '../screen/agentBrowsers.ts'
import { canDraw } from '../screen/canvas.ts'
import type { Area } from '../service/area.ts'
import { fieldsOf } from '../service/fields.ts'
import type { Receipts } from '../service/receipts.ts'
import type { Trouble } from '../service/trouble.ts'
import type { Pairing } from './pairing.ts'
import type { Settings } from './settings.ts'

/** Between two pictures at least. */
export const FRAME_MS = 100
/**
 * Sent when a viewer acknowledges a picture while none is outstanding.
 */
const PROTOCOL_ERROR = 1002
/**
 * Sent when the viewer's device is revoked, and when a message can't be decoded as viewer input.
 */
const REFUSED = 1008

/**
 * What a viewer asks for in the stream's address, after checking. The whole object is handed to
 * the browser when it makes a picture. With `interactive` false, the viewer can watch but never
 * gains control.
 */
interface Wanted {
  maxWidth: number
  maxHeight: number
  quality: number
  interactive: boolean
}

interface StreamSide {
  browsers: AgentBrowsers
  settings: Settings
  pairing: Pairing
  clock: Clock
  trouble: Trouble
  receipts: Receipts
}

/**
 * Each connection gets its own `serve` loop, which holds the state of that one viewer. This
 * function keeps only the link from socket to device, so that revoking a device can close all its
 * streams.
 */
export function serverBrowserArea(side: StreamSide): Area {
  const viewers = new Map<WebSocket, string>()
  side.pairing.onRevoked(deviceId => {
    for (const [socket, owner] of viewers) if (owner === deviceId) socket.close(REFUSED)
  })
  return {
    sockets: [
      {
        path: SERVER_BROWSER_STREAM_PATH,
        // `connect` relies on this check: it parses the same address again and assumes that the
        // result isn't null.
        admit: url => (wantedBy(url) ? null : 400),
        connect(socket, { deviceId }, url) {
          const browser = side.browsers.of(url.searchParams.get(SERVER_BROWSER_STREAM_THREAD_PARAM) ?? '')
          // This comes before the socket is registered or given listeners, so a refused stream
          // leaves nothing to clean up.
          if (!browser || !canDraw()) {
            socket.close(SERVER_BROWSER_STREAM_UNAVAILABLE_CLOSE_CODE)
            return
          }
          viewers.set(socket, deviceId)
          const leave = serve(socket, browser, wantedBy(url)!, side)
          // Node throws an 'error' event that has no listener. Terminating also leads to 'close',
          // where the cleanup happens.
          socket.on('error', () => socket.terminate())
          socket.on('close', () => {
            viewers.delete(socket)
            leave()
          })
        },
      },
    ],
  }
}

function wantedBy({ searchParams }: URL): Wanted | null {
  // A missing parameter becomes 0 through `Number(null)` and fails the lower bound, just as "2.5"
  // fails the integer check. Since 0 is never returned, the falsy tests below mean "invalid".
  const number = (name: string, most: number) => {
    const value = Number(searchParams.get(name))
    return Number.isInteger(value) && value >= 1 && value <= most ? value : null
  }
  const maxWidth = number('maxWidth', 4096)
  const maxHeight = number('maxHeight', 4096)
  const quality = number('quality', 100)
  const interactive = searchParams.get('interactive')
  if (!maxWidth || !maxHeight || !quality || (interactive !== 'true' && interactive !== 'false')) return null
  return { maxWidth, maxHeight, quality, interactive: interactive === 'true' }
}

/**
 * Runs one viewer's stream until the returned function is called. Pictures are paced by
 * acknowledgements: news marks the last picture as stale, `show` schedules a new one, and the next
 * has to wait for the viewer's 'ack'. Other messages go out without that wait.
 */
function serve(socket: WebSocket, browser: AgentBrowser, wanted: Wanted, side: StreamSide): Stop {
  const { clock, trouble, receipts, settings } = side
  // A fresh symbol for each connection, so two streams from the same device count as different
  // controllers.
  const viewer = Symbol('viewer')
  /** Sent, and not acknowledged yet. */
  let isUnderWay = false
  // True from the start, so the first `show` sends a picture without waiting for news.
  let isStale = true
  let stopTimer: Stop | null = null

  const say = (message: ServerBrowserServerMessage) =>
    trouble.whenAwake(() => {
      // Checked inside the callback, because the socket may have closed by the time it runs.
      if (socket.readyState === socket.OPEN) socket.send(JSON.stringify(message))
    })
  // Reads the settings on each call, so a change applies to streams that are already open. Only an
  // explicit `false` turns operating off; a missing value allows it.
  const canOperate = () => wanted.interactive && fieldsOf(settings.now.computerUse).browser !== false
  const sayControl = () => {
    const { controller, generation } = browser
    const who = controller === 'agent' ? 'agent' : controller === viewer ? 'you' : 'another-viewer'
    say({ type: 'control', canOperate: canOperate(), controller: who, generation })
  }

  const show = () => {
    // Many changes collapse into one picture. News at 0 ms starts the timer, news at 40 ms returns
    // here, and one picture goes out at 100 ms. If more news comes at 120 ms and the ack at 130
    // ms, the next picture follows at 230 ms.
    if (!isStale || isUnderWay || stopTimer) return
    stopTimer = clock.after(FRAME_MS, () => {
      stopTimer = null
      trouble.whenAwake(() => {
        // Checked again because `stopTimer` is already cleared while this callback waits, so a
        // second timer may have sent a picture in the meantime.
        if (socket.readyState !== socket.OPEN || isUnderWay) return
        // Cleared before the picture is made, so that news arriving later marks it stale again and
        // the following ack triggers another.
        isStale = false
        isUnderWay = true
        socket.send(browser.picture(wanted))
      })
    })
  }

  const hear = (news: BrowserNews) => {
    switch (news.kind) {
      case 'picture':
        isStale = true
        return show()
      case 'tabs':
        return say({ type: 'tabs', ...browser.tabList })
      case 'control':
        isStale = true
        show()
        return sayControl()
      case 'dialog opened': {
        const { id, kind, message, defaultPrompt, tabId } = news.dialog
        return say({ type: 'dialogOpen', id, kind, message, defaultPrompt, tabId })
      }
      case 'dialog closed':
        return say({ type: 'dialogClosed', id: news.id })
      case 'clipboard':
        return say({ type: 'clipboard', text: browser.clipboard.text })
      case 'blocked':
        return say({ type: 'navigationBlocked', host: news.host })
    }
  }

  const take = (json: string) => {
    // Held back by a stall, it may come from a phone that has long given up this stream.
    if (socket.readyState !== socket.OPEN) return
    const input = decodeServerBrowserViewerInput(json)
    if (!input) return socket.close(REFUSED)
    if (input.type === 'ack') {
      // Every picture allows exactly one ack. The flag is cleared below, so a second ack for the
      // same picture ends the stream.
      if (!isUnderWay) return socket.close(PROTOCOL_ERROR, 'No frame was sent.')
      isUnderWay = false
      return show()
    }
    // The order matters: `allowed` also carries out the change of control, and `operate` must not
    // run for a viewer who lacks it.
    const isDone = allowed(input) && operate(browser, input)
    const { type, ...payload } = input
    const outcome = isDone ? 'answered' : 'refused'
    receipts.note({ tag: `serverBrowser.${type}`, payload, at: clock.now(), outcome })
    // It thinks that it is in control, or that something is there which isn't.
    if (!isDone) sayControl()
  }
  // Decides whether this viewer may do it, and hands control over on the way. Taking control works
  // whether the agent or another viewer holds it; everything else requires that this viewer
  // already has it.
  const allowed = ({ type }: ServerBrowserViewerInput) => {
    if (type === 'takeControl') {
      if (!canOperate()) return false
      browser.giveControl(viewer)
      return true
    }
    if (browser.controller !== viewer) return false
    if (type === 'releaseControl') browser.giveControl('agent')
    // Giving control back works even if the setting was turned off in the meantime. Other input is
    // then refused.
    return canOperate() || type === 'releaseControl'
  }

  socket.on('message', data => trouble.whenAwake(() => take(String(data))))
  // News only tells of changes, so a new viewer is sent the current viewport, tabs, control and
  // any open dialog once below.
  const stopNews = browser.onNews(hear)
  say({ type: 'viewport', ...VIEWPORT })
  say({ type: 'tabs', ...browser.tabList })
  sayControl()
  if (browser.dialog) hear({ kind: 'dialog opened', dialog: browser.dialog })
  show()
  // Stops listening first, so that handing control back doesn't report to a viewer who has left.
  // Without the handover, the browser would stay with a symbol that no open stream holds.
  return () => {
    stopNews()
    stopTimer?.()
    if (browser.controller === viewer) browser.giveControl('agent')
  }
}

/** False when there is nothing that it could be done to. */
function operate(browser: AgentBrowser, input: ServerBrowserViewerInput): boolean {
  switch (input.type) {
    case 'mouse': {
      if (!isOnPage(input)) return false
      if (input.action === 'move') browser.move(input)
      // A right click reaches the browser neither here nor on release, yet it still counts as
      // done.
      if (input.action === 'down' && input.button !== 'right') browser.down(input)
      if (input.action === 'up' && input.button !== 'right') browser.up(input, input.clickCount)
      return true
    }
    case 'wheel':
      if (!isOnPage(input)) return false
      browser.scroll(input.deltaY)
      return true
    case 'key': {
      const { modifiers: mask } = input
      // One bit per modifier: a mask of 10 is 8 + 2, so shift and ctrl are held.
      const held = { alt: !!(mask & 1), ctrl: !!(mask & 2), meta: !!(mask & 4), shift: !!(mask & 8) }
      // Only the press acts; a release is accepted without effect. Names are lowercased, so
      // "Enter" arrives as "enter".
      if (input.action === 'down') browser.press(input.key === ' ' ? 'space' : input.key.toLowerCase(), held)
      return true
    }
    case 'text':
      browser.type(input.text)
      return true
    case 'navigate':
      browser.navigate(input.url)
      return true
    case 'open':
      browser.open(input.url)
      return true
    case 'history':
      browser.history(input.delta)
      return true
    case 'reload':
      browser.reload()
      return true
    case 'selectTab':
      // Here and for closing tabs and answering dialogs, the browser itself says whether the
      // target existed. False makes `take` note a refusal and send the control state again.
      return browser.select(input.tabId)
    case 'closeTab':
      return browser.closeTab(input.tabId)
    case 'dialogAnswer':
      return browser.answer(input.id, input.accept, input.promptText ?? '')
    case 'takeControl':
    // `allowed` has already made the change.
    case 'releaseControl':
      return true
    default:
      // Its pages choose no files and keep their size.
      return false
  }
}

/**
 * The far edges are excluded: x equal to the width is already off the page.
 */
const isOnPage = ({ x, y }: { x: number; y: number }) =>
  x >= 0 && y >= 0 && x < VIEWPORT.width && y < VIEWPORT.height
