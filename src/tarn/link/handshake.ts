// Before a socket opens, the computer says over HTTP whether it still knows this phone and which protocol
// both speak.
import { t } from '@/i18n'
import { listOf, recordOf } from '../tools/payload'
import type { LinkCredentials } from './desktopLink'
import { ComputerRefused, TarnRpcError, TarnUnauthorizedError, UPDATE, UPDATE_TARN } from './failures'
import type { LinkNetwork } from './network'

const EPOCH = '1'
const REVISION = '3'
const REQUIRED_CAPABILITIES = [
  'orchestration.cursor-safe-streams',
  'orchestration.thread-detail-snapshot',
  'rpc.typed-errors',
  'git.worktree-setup-progress',
]

const REQUEST_LIMIT_MS = 10_000
const FIRST_TRY_MS = { cold: 1500, warm: 500 }

export interface NegotiateReply {
  capabilities: ReadonlySet<unknown>
  negotiatedRevision: string
  serverInstanceId: string
}

export interface SocketTarget {
  url: string
  headers?: Record<string, string>
}

export interface Handshake {
  signal: AbortSignal
  /** The computer has answered before: a first try that takes long is stuck on a dead connection. */
  warm: boolean
}

export async function socketTarget(
  network: LinkNetwork,
  { origin, bearer }: LinkCredentials,
  { signal, warm }: Handshake,
): Promise<{ reply: NegotiateReply; target: SocketTarget }> {
  const authorization = `Bearer ${bearer}`
  const ask = (path: string, init: RequestInit = {}) =>
    network.http.fetchWithKeepAliveEviction(origin + path, init, {
      signal,
      timeoutMs: REQUEST_LIMIT_MS,
      firstAttemptTimeoutMs: warm ? FIRST_TRY_MS.warm : FIRST_TRY_MS.cold,
    })
  const identify = network.canSendSocketHeaders ? checkSession : fetchSocketToken

  const [token, reply] = await Promise.all([identify(ask, { authorization }), negotiate(ask, network)])

  const query = new URLSearchParams({
    'x-tarn-client-build': network.clientBuild,
    'x-tarn-protocol-epoch': EPOCH,
    'x-tarn-protocol-revision': reply.negotiatedRevision,
    'x-tarn-server-instance': reply.serverInstanceId,
  })
  if (token) query.append('wsToken', token)
  return {
    reply,
    target: {
      url: `${origin.replace(/^http/, 'ws')}/ws?${query}`,
      ...(network.canSendSocketHeaders && { headers: { authorization } }),
    },
  }
}

type Ask = (path: string, init?: RequestInit) => Promise<Response>

async function checkSession(ask: Ask, headers: Record<string, string>): Promise<null> {
  const body = await readAnswer(await ask('/api/auth/session', { headers }), [401, 403])
  if (body.authenticated !== true) throw new TarnUnauthorizedError()
  return null
}

async function fetchSocketToken(ask: Ask, headers: Record<string, string>): Promise<string | null> {
  const { token } = await readAnswer(await ask('/api/auth/ws-token', { method: 'POST', headers }), [401, 403])
  return typeof token === 'string' ? token : null
}

async function negotiate(ask: Ask, { clientBuild, heardTime }: LinkNetwork): Promise<NegotiateReply> {
  const query = new URLSearchParams({
    'x-tarn-client-build': clientBuild,
    'x-tarn-protocol-epoch': EPOCH,
    'x-tarn-protocol-min-revision': REVISION,
    'x-tarn-protocol-max-revision': REVISION,
  })
  for (const name of REQUIRED_CAPABILITIES) query.append('x-tarn-required-capability', name)
  const response = await ask(`/ws/negotiate?${query}`)
  const time = Date.parse(response.headers.get('date') ?? '')
  if (!Number.isNaN(time)) heardTime?.(time)
  if (response.status === 426) throw new TarnRpcError(t(UPDATE_TARN), UPDATE)
  const body = await readAnswer(response)
  return {
    capabilities: new Set(listOf(body.capabilities)),
    negotiatedRevision: String(body.negotiatedRevision ?? REVISION),
    serverInstanceId: String(body.serverInstanceId ?? ''),
  }
}

async function readAnswer(response: Response, unpaired: readonly number[] = []) {
  if (unpaired.includes(response.status)) throw new TarnUnauthorizedError()
  if (!response.ok) throw new ComputerRefused(`Tarn refused the connection (${response.status}).`)
  return recordOf(await response.json())
}
