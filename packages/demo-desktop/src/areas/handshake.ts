// Negotiates the protocol version with a phone before its WebSocket opens.
import type { ApiEndpoints } from '../service/endpoints.ts'

const PROTOCOL_EPOCH = '1'
const PROTOCOL_REVISION = 3

const capabilities: readonly string[] = [
  'orchestration.cursor-safe-streams',
  'orchestration.thread-detail-snapshot',
  'rpc.typed-errors',
  'git.worktree-setup-progress',
  'tarnbotRoom.attachments',
]

export function handshakeEndpoints(serverInstanceId: string): ApiEndpoints {
  return {
    routes: [
      {
        pattern: 'GET /ws/negotiate',
        isPublic: true,
        respond({ url }) {
          const params = url.searchParams
          const isCompatible =
            params.get('x-tarn-protocol-epoch') === PROTOCOL_EPOCH &&
            Number(params.get('x-tarn-protocol-min-revision')) <= PROTOCOL_REVISION &&
            Number(params.get('x-tarn-protocol-max-revision')) >= PROTOCOL_REVISION &&
            params.getAll('x-tarn-required-capability').every(each => capabilities.includes(each))
          if (!isCompatible)
            return { status: 426, body: { message: 'This version of Tarn uses a different protocol.' } }
          return { body: { capabilities, negotiatedRevision: PROTOCOL_REVISION, serverInstanceId } }
        },
      },
    ],
  }
}

/**
 * Returns the HTTP status for rejecting a WebSocket, or null to accept it. Status 409 means that the phone missed a
 * restart of the desktop.
 */
export function webSocketRejectionStatus(url: URL, serverInstanceId: string): number | null {
  const params = url.searchParams
  if (params.get('x-tarn-protocol-epoch') !== PROTOCOL_EPOCH) return 426
  if (params.get('x-tarn-protocol-revision') !== String(PROTOCOL_REVISION)) return 426
  return params.get('x-tarn-server-instance') === serverInstanceId ? null : 409
}
