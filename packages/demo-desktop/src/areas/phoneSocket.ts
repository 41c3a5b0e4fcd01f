// The WebSocket through which phones send requests. Keeps track of the connected devices.
import type { WebSocket } from 'ws'
import type { ApiEndpoints, RequestingDevice } from '../service/endpoints.ts'
import { type PhoneSocketDependencies, servePhoneSocket } from '../service/socket.ts'
import { webSocketRejectionStatus } from './handshake.ts'
import type { PairedDeviceRegistry } from './pairing.ts'

/**
 * Takes a function instead of the dependencies themselves, because they contain the service, which is created later,
 * from these and other endpoints.
 */
export function phoneSocketEndpoints(
  instanceId: string,
  pairing: PairedDeviceRegistry,
  getDependencies: () => PhoneSocketDependencies,
): ApiEndpoints {
  const callers = new Map<WebSocket, RequestingDevice>()
  pairing.onDeviceRevoked(deviceId => {
    for (const [socket, caller] of callers) if (caller.deviceId === deviceId) socket.close()
  })
  return {
    sockets: [
      {
        path: '/ws',
        rejectionStatus: url => webSocketRejectionStatus(url, instanceId),
        connect(socket, caller) {
          callers.set(socket, caller)
          const markDisconnected = pairing.markDeviceConnected(caller.deviceId)
          socket.on('close', () => {
            callers.delete(socket)
            markDisconnected()
          })
          servePhoneSocket(socket, caller, getDependencies())
        },
      },
    ],
  }
}
