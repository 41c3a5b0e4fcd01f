// Signs the computer in to a service with a QR code, which the user scans with the service's own app.
import type { Computer } from '../adapter/computer'
import { type Done, done, doneIf } from '../link/ask'
import { pluginIdOf, SLOW } from './lookups'
import {
  type QrSignIn,
  qrSignIn,
  type ServicePluginAuthStatus,
  type StartedQrSignIn,
  serviceAuthStatus,
  startedQrSignIn,
} from './shapes'

interface Service {
  pluginId: string
}

export function authStatus(computer: Computer, service: Service): Promise<ServicePluginAuthStatus> {
  return computer.ask(
    'server.getServicePluginAuthStatus',
    { pluginId: pluginIdOf(service) },
    serviceAuthStatus,
  )
}

export function beginQrSignIn(
  computer: Computer,
  { force, ...service }: Service & { force?: boolean },
): Promise<StartedQrSignIn> {
  const request = { pluginId: pluginIdOf(service), ...(force === true && { force }) }
  return computer.ask('server.beginServicePluginQrAuth', request, startedQrSignIn, SLOW)
}

export function pollQrSignIn(computer: Computer, service: Service): Promise<QrSignIn> {
  return computer.ask('server.pollServicePluginQrAuth', { pluginId: pluginIdOf(service) }, qrSignIn, SLOW)
}

export function signOut(computer: Computer, service: Service): Promise<Done> {
  return computer.set('server.logoutServicePluginAuth', { pluginId: pluginIdOf(service) }, done, async () =>
    doneIf(!(await authStatus(computer, service)).loggedIn),
  )
}
