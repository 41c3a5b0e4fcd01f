// Determines the address of the stream that shows a chat's browser, and how this phone authenticates there.
import {
  SERVER_BROWSER_STREAM_PATH,
  SERVER_BROWSER_STREAM_THREAD_PARAM,
} from '@tarn/shared/serverBrowser/protocol'
import type { LinkCredentials } from '../../link/desktopRpcLink'
import type { HttpAndSocketClient } from '../../link/platformNetwork'
import { recordOrEmpty } from '../../tools/payloadValues'

export interface StreamUrlOptions {
  credentials: LinkCredentials
  threadId: string
  /** Maximum width and height of a frame in pixels. Default: 960 by 720. */
  maxWidth?: number
  maxHeight?: number
  /** Quality of the JPEG. Defaults to 65. */
  quality?: number
  /** Whether the user may want to control the browser. Defaults to true. */
  interactive?: boolean
}

const TOKEN_TIMEOUT_MS = 10_000

export async function resolveStreamUrl(
  network: HttpAndSocketClient,
  { credentials, threadId, ...options }: StreamUrlOptions,
  signal: AbortSignal,
): Promise<{ url: string; headers?: Record<string, string> }> {
  const { maxWidth = 960, maxHeight = 720, quality = 65, interactive = true } = options
  const origin = credentials.origin.replace(/\/+$/, '')
  const headers = { authorization: `Bearer ${credentials.bearer}` }
  const query = new URLSearchParams({
    [SERVER_BROWSER_STREAM_THREAD_PARAM]: threadId,
    maxWidth: String(maxWidth),
    maxHeight: String(maxHeight),
    quality: String(quality),
    interactive: String(interactive),
  })
  const buildUrl = () => `${origin.replace(/^http/, 'ws')}${SERVER_BROWSER_STREAM_PATH}?${query}`
  if (network.canSendSocketHeaders) return { url: buildUrl(), headers }

  // Browsers can't send headers with a socket, so request a short-lived token for the URL.
  const response = await network.http.fetchWithKeepAliveEviction(
    `${origin}/api/auth/ws-token`,
    { method: 'POST', headers },
    { signal, timeoutMs: TOKEN_TIMEOUT_MS },
  )
  if (!response.ok) throw new Error(`ws-token rejected (${response.status})`)
  const { token } = recordOrEmpty(await response.json())
  if (typeof token !== 'string' || !token) throw new Error('ws-token missing')
  query.append('wsToken', token)
  return { url: buildUrl() }
}
