// The phone's connection to the browser that an agent controls for a chat. It receives pictures and sends the user's
// input. Input that can't be sent immediately is dropped.
import {
  SERVER_BROWSER_STREAM_ACK,
  SERVER_BROWSER_STREAM_UNAVAILABLE_CLOSE_CODE,
} from '@tarn/shared/serverBrowser/protocol'
import {
  decodeServerBrowserServerMessage,
  type ServerBrowserServerMessage,
} from '@tarn/shared/serverBrowser/serverMessages'
import type { ServerBrowserViewerInput } from '@tarn/shared/serverBrowser/viewerInput'
import { bytesToBase64 } from '../../bytesToBase64'
import type { Stop } from '../../clock'
import type { HttpAndSocketClient, PlatformSocket } from '../../link/platformNetwork'
import { resolveStreamUrl, type StreamUrlOptions } from './resolveStreamUrl'

export type ServerBrowserStreamStatus =
  | 'connecting'
  | 'open'
  /** The last attempt to connect failed. */
  | 'error'
  /** The connection broke or was closed. */
  | 'closed'
  /** The chat has no browser. */
  | 'unavailable'

export interface ServerBrowserStreamHandlers {
  /** Called only if the status has changed. */
  onStatus(status: ServerBrowserStreamStatus): void
  /**
   * Called when the computer has ended the stream normally, before the status changes. The client doesn't reconnect by
   * itself then.
   */
  onEnd(): void
  /** Receives a frame as the data URL of a JPEG. The frame is acknowledged when this function returns. */
  onFrame(uri: string): void
  onMessage(message: ServerBrowserServerMessage): void
}

export interface ServerBrowserStreamOptions extends StreamUrlOptions {
  network: HttpAndSocketClient
  handlers: ServerBrowserStreamHandlers
}

/** Time limit for opening the socket. A busy computer may accept the connection but never respond. */
const CONNECT_TIMEOUT_MS = 20_000
const RETRY_BASE_MS = 1000
const RETRY_MAX_MS = 15_000
const NORMAL_CLOSE = 1000

type InputFields<Type extends ServerBrowserViewerInput['type']> = Omit<
  Extract<ServerBrowserViewerInput, { type: Type }>,
  'type'
>

export class ServerBrowserStreamClient {
  private status: ServerBrowserStreamStatus = 'connecting'
  private socket: PlatformSocket | null = null
  /** Cancels the current attempt to connect. */
  private connectionAttempt: AbortController | null = null
  /** Cancels the time limit of the current attempt, or the next retry. */
  private stopTimer: Stop | null = null
  private failureCount = 0
  private isClosed = false
  private readonly options: ServerBrowserStreamOptions

  constructor(options: ServerBrowserStreamOptions) {
    this.options = options
  }

  get currentStatus(): ServerBrowserStreamStatus {
    return this.status
  }

  /** Opens a new connection, and closes the existing one. */
  async connect(): Promise<void> {
    if (this.isClosed) return
    this.disconnect()
    const attempt = new AbortController()
    this.connectionAttempt = attempt
    this.stopTimer = this.options.network.clock.after(CONNECT_TIMEOUT_MS, () => this.retryAfterFailure())
    this.setStatus('connecting')
    // When the phone connects to the computer again, several listeners call this function at once. Only the last call
    // sends a request.
    await Promise.resolve()
    if (attempt.signal.aborted) return
    try {
      const { url, headers } = await resolveStreamUrl(this.options.network, this.options, attempt.signal)
      if (attempt.signal.aborted) return
      this.openSocket(url, headers)
    } catch {
      if (!attempt.signal.aborted) this.retryAfterFailure()
    }
  }

  /** Disconnects permanently. */
  close(): void {
    this.isClosed = true
    this.pause()
  }

  /** Disconnects until the next call of `connect`. Used while the user isn't watching. */
  pause(): void {
    this.disconnect()
    this.setStatus('closed')
  }

  // ---- User input. The methods return false if the input couldn't be sent. It isn't sent later either.

  takeControl = () => this.send({ type: 'takeControl' })
  releaseControl = () => this.send({ type: 'releaseControl' })
  selectTab = (tabId: string) => this.send({ type: 'selectTab', tabId })
  reload = () => this.send({ type: 'reload' })
  history = (delta: -1 | 1) => this.send({ type: 'history', delta })
  sendText = (text: string) => text !== '' && this.send({ type: 'text', text })

  sendMouse({ action, x, y, button = 'none', buttons = 0, clickCount = 0, modifiers = 0 }: MouseInput) {
    const at = { x: Math.round(x), y: Math.round(y) }
    return this.send({ type: 'mouse', action, ...at, button, buttons, clickCount, modifiers })
  }

  sendWheel({ x, y, deltaX, deltaY, modifiers = 0 }: WheelInput) {
    return this.send({ type: 'wheel', x: Math.round(x), y: Math.round(y), deltaX, deltaY, modifiers })
  }

  sendKey({ action, key, code = '', modifiers = 0, ...more }: KeyInput) {
    return this.send({ type: 'key', action, key, code, modifiers, ...more })
  }

  navigate(address: string): boolean {
    const url = address.trim()
    return url !== '' && this.send({ type: 'navigate', url })
  }

  answerDialog = (id: string, accept: boolean, promptText?: string) =>
    this.send({ type: 'dialogAnswer', id, accept, ...(promptText !== undefined && { promptText }) })

  private send(input: ServerBrowserViewerInput): boolean {
    return this.writeToSocket(JSON.stringify(input))
  }

  private writeToSocket(text: string): boolean {
    if (!this.socket?.isOpen) return false
    this.socket.send(text)
    return true
  }

  // ---- The connection

  private openSocket(url: string, headers: Record<string, string> | undefined): void {
    const socket = this.options.network.openSocket(url, headers, {
      opened: () => {
        this.stopTimer?.()
        this.failureCount = 0
        this.setStatus('open')
      },
      received: text => {
        const message = decodeServerBrowserServerMessage(text)
        if (message) this.options.handlers.onMessage(message)
      },
      receivedBytes: bytes => {
        if (bytes.length === 0) return
        this.options.handlers.onFrame(`data:image/jpeg;base64,${bytesToBase64(bytes)}`)
        this.writeToSocket(SERVER_BROWSER_STREAM_ACK)
      },
      closed: code => {
        this.disconnect()
        const isUnavailable = code === SERVER_BROWSER_STREAM_UNAVAILABLE_CLOSE_CODE
        if (code === NORMAL_CLOSE) this.options.handlers.onEnd()
        this.setStatus(isUnavailable ? 'unavailable' : 'closed')
        if (code !== NORMAL_CLOSE && !isUnavailable) this.scheduleRetry()
      },
    })
    this.socket = socket
  }

  private retryAfterFailure(): void {
    this.disconnect()
    this.setStatus('error')
    this.scheduleRetry()
  }

  private scheduleRetry(): void {
    const delay = Math.min(RETRY_MAX_MS, RETRY_BASE_MS * 2 ** this.failureCount)
    this.failureCount++
    this.stopTimer = this.options.network.clock.after(delay, () => void this.connect())
  }

  /** Cancels the connection, the current attempt to connect, and the next retry. */
  private disconnect(): void {
    this.stopTimer?.()
    this.stopTimer = null
    this.connectionAttempt?.abort()
    this.connectionAttempt = null
    this.socket?.close()
    this.socket = null
  }

  private setStatus(status: ServerBrowserStreamStatus): void {
    if (status === this.status) return
    this.status = status
    this.options.handlers.onStatus(status)
  }
}

type WithOptional<Of, Names extends keyof Of> = Omit<Of, Names> & Partial<Pick<Of, Names>>
type MouseInput = WithOptional<InputFields<'mouse'>, 'button' | 'buttons' | 'clickCount' | 'modifiers'>
type WheelInput = WithOptional<InputFields<'wheel'>, 'modifiers'>
type KeyInput = WithOptional<InputFields<'key'>, 'code' | 'modifiers'>
