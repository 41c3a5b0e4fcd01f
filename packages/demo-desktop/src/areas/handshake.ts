// Agrees with a phone on the protocol before its socket opens.
import type { Area } from '../service/area.ts'

const EPOCH = '1'
const REVISION = 3

const capabilities: readonly string[] = [
  'orchestration.cursor-safe-streams',
  'orchestration.thread-detail-snapshot',
  'rpc.typed-errors',
  'git.worktree-setup-progress',
  'tarnbotRoom.attachments',
]

export function handshakeArea(serverInstanceId: string): Area {
  return {
    routes: [
      {
        at: 'GET /ws/negotiate',
        open: true,
        answer({ url }) {
          const asked = url.searchParams
          const fits =
            asked.get('x-tarn-protocol-epoch') === EPOCH &&
            Number(asked.get('x-tarn-protocol-min-revision')) <= REVISION &&
            Number(asked.get('x-tarn-protocol-max-revision')) >= REVISION &&
            asked.getAll('x-tarn-required-capability').every(each => capabilities.includes(each))
          if (!fits)
            return { status: 426, body: { message: 'This version of Tarn uses a different protocol.' } }
          return { body: { capabilities, negotiatedRevision: REVISION, serverInstanceId } }
        },
      },
    ],
  }
}

/** The status that refuses an upgrade, or null. An old instance id means the phone missed a restart. */
export function refuseUpgrade(url: URL, serverInstanceId: string): number | null {
  const asked = url.searchParams
  if (asked.get('x-tarn-protocol-epoch') !== EPOCH) return 426
  if (asked.get('x-tarn-protocol-revision') !== String(REVISION)) return 426
  return asked.get('x-tarn-server-instance') === serverInstanceId ? null : 409
}
