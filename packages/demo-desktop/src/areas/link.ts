// The socket on which phones speak frames, and who is on it.
import type { WebSocket } from 'ws'
import type { Area, Caller } from '../service/area.ts'
import { answerSocket, type SocketSide } from '../service/socket.ts'
import { refuseUpgrade } from './handshake.ts'
import type { Pairing } from './pairing.ts'

/** `side` is asked for late: the service is made of the areas, and this is one of them. */
export function linkArea(instanceId: string, pairing: Pairing, side: () => SocketSide): Area {
  const links = new Map<WebSocket, Caller>()
  pairing.onRevoked(deviceId => {
    for (const [socket, caller] of links) if (caller.deviceId === deviceId) socket.close()
  })
  return {
    sockets: [
      {
        path: '/ws',
        admit: url => refuseUpgrade(url, instanceId),
        connect(socket, caller) {
          links.set(socket, caller)
          const leave = pairing.enter(caller.deviceId)
          socket.on('close', () => {
            links.delete(socket)
            leave()
          })
          answerSocket(socket, caller, side())
        },
      },
    ],
  }
}
