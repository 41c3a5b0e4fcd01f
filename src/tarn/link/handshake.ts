// The HTTP requests that are sent before a socket is opened. They check whether the computer still accepts this phone,
// and agree on a protocol version.
import { t } from '@/i18n'
import { listOrEmpty, recordOrEmpty } from '../tools/payloadValues'
import type { LinkCredentials } from './desktopRpcLink'
import type { HttpAndSocketClient } from './platformNetwork'
import {
  ComputerReportedError,
  TarnRpcError,
  TarnUnauthorizedError,
  UPDATE_REQUIRED_CODE,
  UPDATE_TARN,
} from './requestErrors'

const EPOCH = '1'
/**
 * Sent as both the lowest and the highest revision, so the computer has no other to choose from.
 */
const REVISION = '3'
const REQUIRED_CAPABILITIES = [
  'orchestration.cursor-safe-streams',
  'orchestration.thread-detail-snapshot',
  'rpc.typed-errors',
  'git.worktree-setup-progress',
]

const REQUEST_TIMEOUT_MS = 10_000
/**
 * Limits for the first attempt only, within the total above. `warm` applies if the computer has
 * responded before.
 */
const FIRST_ATTEMPT_TIMEOUT_MS = { cold: 1500, warm: 500 }

export interface NegotiateReply {
  capabilities: ReadonlySet<unknown>
  negotiatedRevision: string
  serverInstanceId: string
}

/**
 * Without `headers`, the platform can't send any with a socket, and the URL carries a token
 * instead.
 */
export interface SocketTarget {
  url: string
  headers?: Record<string, string>
}

export interface HandshakeOptions {
  signal: AbortSignal
  /**
   * True if the computer has responded before. A slow first attempt is then given up sooner, because it is probably
   * stuck on a dead connection.
   */
  hasRespondedBefore: boolean
}

/**
 * Authorizes the phone and negotiates at the same time, then builds the socket's address from both
 * results. It opens no socket itself.
 */
export async function socketTarget(
  network: HttpAndSocketClient,
  { origin, bearer }: LinkCredentials,
  { signal, hasRespondedBefore }: HandshakeOptions,
): Promise<{ reply: NegotiateReply; target: SocketTarget }> {
  const authorization = `Bearer ${bearer}`
  const fetchPath = (path: string, init: RequestInit = {}) =>
    network.http.fetchWithKeepAliveEviction(origin + path, init, {
      signal,
      timeoutMs: REQUEST_TIMEOUT_MS,
      firstAttemptTimeoutMs: hasRespondedBefore
        ? FIRST_ATTEMPT_TIMEOUT_MS.warm
        : FIRST_ATTEMPT_TIMEOUT_MS.cold,
    })
  // Both prove that the phone is still paired. `checkSession` returns null, because the bearer
  // then goes into the socket's headers.
  const authorize = network.canSendSocketHeaders ? checkSession : fetchSocketToken

  // The first failure rejects the whole handshake, and the caller sees only that one. The other
  // request isn't cancelled by it, only by `signal`.
  const [token, reply] = await Promise.all([
    authorize(fetchPath, { authorization }),
    negotiate(fetchPath, network),
  ])

  const query = new URLSearchParams({
    'x-tarn-client-build': network.clientBuild,
    'x-tarn-protocol-epoch': EPOCH,
    'x-tarn-protocol-revision': reply.negotiatedRevision,
    'x-tarn-server-instance': reply.serverInstanceId,
  })
  if (token) query.append('wsToken', token)
  // Replacing just the leading "http" suits both schemes: "http:" becomes "ws:", and "https:"
  // becomes "wss:".
  return {
    reply,
    target: {
      url: `${origin.replace(/^http/, 'ws')}/ws?${query}`,
      ...(network.canSendSocketHeaders && { headers: { authorization } }),
    },
  }
}

type FetchPath = (path: string, init?: RequestInit) => Promise<Response>

async function checkSession(fetchPath: FetchPath, headers: Record<string, string>): Promise<null> {
  const body = await readResponse(await fetchPath('/api/auth/session', { headers }), [401, 403])
  // A successful status isn't enough: unless the body says `authenticated: true`, the phone counts
  // as unpaired.
  if (body.authenticated !== true) throw new TarnUnauthorizedError()
  return null
}

async function fetchSocketToken(
  fetchPath: FetchPath,
  headers: Record<string, string>,
): Promise<string | null> {
  const { token } = await readResponse(
    await fetchPath('/api/auth/ws-token', { method: 'POST', headers }),
    [401, 403],
  )
  // A response without a usable token is no error here. The URL is then built without `wsToken`.
  return typeof token === 'string' ? token : null
}

async function negotiate(
  fetchPath: FetchPath,
  { clientBuild, onServerTime }: HttpAndSocketClient,
): Promise<NegotiateReply> {
  const query = new URLSearchParams({
    'x-tarn-client-build': clientBuild,
    'x-tarn-protocol-epoch': EPOCH,
    'x-tarn-protocol-min-revision': REVISION,
    'x-tarn-protocol-max-revision': REVISION,
  })
  for (const name of REQUIRED_CAPABILITIES) query.append('x-tarn-required-capability', name)
  const response = await fetchPath(`/ws/negotiate?${query}`)
  // Read before the status is checked, so that even a refusal reports the computer's time. A
  // missing or unreadable date gives NaN and is skipped.
  const time = Date.parse(response.headers.get('date') ?? '')
  if (!Number.isNaN(time)) onServerTime?.(time)
  // Must come before `readResponse`, which would turn 426 into a general refusal without the code
  // that asks for an update.
  if (response.status === 426) throw new TarnRpcError(t(UPDATE_TARN), UPDATE_REQUIRED_CODE)
  // No statuses are passed, so a 401 here is an ordinary refusal and doesn't mark the phone as
  // unpaired. This request carries no bearer.
  const body = await readResponse(response)
  return {
    capabilities: new Set(listOrEmpty(body.capabilities)),
    negotiatedRevision: String(body.negotiatedRevision ?? REVISION),
    serverInstanceId: String(body.serverInstanceId ?? ''),
  }
}

async function readResponse(response: Response, unpairedStatuses: readonly number[] = []) {
  // Checked before `ok`, since these statuses would otherwise be reported as an ordinary refusal.
  if (unpairedStatuses.includes(response.status)) throw new TarnUnauthorizedError()
  if (!response.ok) throw new ComputerReportedError(`Tarn refused the connection (${response.status}).`)
  return recordOrEmpty(await response.json())
}
