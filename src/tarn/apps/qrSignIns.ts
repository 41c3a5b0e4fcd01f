// Signs the computer in to a service with a QR code, which the user scans with the service's own app.
import type { ComputerClient } from '../adapter/computerClient'
import { done, doneIf, type EmptyResponse } from '../link/validatedRequests'
import { requirePluginId, SLOW_REQUEST_OPTIONS } from './appQueries'
import {
  type BeginQrSignInResponse,
  beginQrSignInResponseShape,
  type QrSignInStatus,
  qrSignInStatusShape,
  type ServicePluginAuthStatus,
  serviceAuthStatusShape,
} from './appResponseShapes'

interface ServiceParams {
  pluginId: string
}

export function fetchServiceAuthStatus(
  computer: ComputerClient,
  service: ServiceParams,
): Promise<ServicePluginAuthStatus> {
  return computer.query(
    'server.getServicePluginAuthStatus',
    { pluginId: requirePluginId(service) },
    serviceAuthStatusShape,
  )
}

/**
 * Starts a sign-in that checkQrSignIn then follows. The plugin ID is all that links the two
 * requests.
 */
export function beginQrSignIn(
  computer: ComputerClient,
  { force, ...service }: ServiceParams & { force?: boolean },
): Promise<BeginQrSignInResponse> {
  // The key is sent only if force is exactly true; with false or undefined the request contains
  // just the plugin ID.
  const request = { pluginId: requirePluginId(service), ...(force === true && { force }) }
  return computer.query(
    'server.beginServicePluginQrAuth',
    request,
    beginQrSignInResponseShape,
    SLOW_REQUEST_OPTIONS,
  )
}

/**
 * Asks once and doesn't wait for the scan, so the caller has to repeat it to follow the sign-in.
 */
export function checkQrSignIn(computer: ComputerClient, service: ServiceParams): Promise<QrSignInStatus> {
  return computer.query(
    'server.pollServicePluginQrAuth',
    { pluginId: requirePluginId(service) },
    qrSignInStatusShape,
    SLOW_REQUEST_OPTIONS,
  )
}

/**
 * The last argument tells from the service's current status, not from a reply to the sign-out,
 * whether it took effect: it counts as done if loggedIn is false.
 */
export function signOutOfService(computer: ComputerClient, service: ServiceParams): Promise<EmptyResponse> {
  return computer.sendOnce(
    'server.logoutServicePluginAuth',
    { pluginId: requirePluginId(service) },
    done,
    async () => doneIf(!(await fetchServiceAuthStatus(computer, service)).loggedIn),
  )
}
