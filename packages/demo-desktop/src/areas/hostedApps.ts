// Apps that are connected through the user's account. Requests call an app a "toolkit", and its id a "slug".
// Credentials that the user enters for an app are checked, but not stored.
import { randomUUID } from 'node:crypto'
import type { Clock } from '../clock.ts'
import type { DesktopStateStorage } from '../desktopStateStorage.ts'
import { ACCEPTED_API_KEY_PATTERN } from '../samples/connectors.ts'
import { credentialFormOfApp, sampleHostedApps } from '../samples/hostedApps.ts'
import type { ApiEndpoints, RequestingDevice } from '../service/endpoints.ts'
import { asJsonObjectOrEmpty, type JsonObject, readTextField } from '../service/fields.ts'
import { RequestError } from '../service/requestError.ts'
import { appIconUrl } from './appIcons.ts'
import type { DesktopSettingsStore } from './settings.ts'
import type { SignInPageServer } from './signInPageServer.ts'

/** Name of the MCP server through which agents use all connected apps. */
export const APPS_MCP_SERVER_NAME = 'tarn_apps'

/**
 * A connection is "pending" from the start of a sign-in until the user completes the page, and
 * only "active" counts as connected.
 */
interface Connection {
  connectionId: string
  toolkitSlug: string
  status: 'active' | 'pending'
  createdAt: string
}

export interface HostedAppEndpoints extends ApiEndpoints {
  isConnected(slug: string): boolean
  nameOf(slug: string): string
  /** Returns the URL of the page on which the user allows Tarn to use an app. */
  startSignIn(slug: string, caller: RequestingDevice): string
}

export function createHostedAppEndpoints(
  storage: DesktopStateStorage,
  settings: DesktopSettingsStore,
  signIns: SignInPageServer,
  clock: Clock,
): HostedAppEndpoints {
  // The initial value has GitHub connected already, so a new desktop doesn't start with an empty
  // list.
  const store = storage.openValueStore<Connection[]>('hosted-apps', () => [
    newConnection('github', 'active', clock),
  ])
  // Replaces any connection to the same app, so each app has at most one. The saved connection
  // goes to the end of the list and is returned, which lets callers save and use it in one
  // expression.
  const saveConnection = (connection: Connection) => {
    const others = store.current.filter(({ toolkitSlug }) => toolkitSlug !== connection.toolkitSlug)
    store.record([...others, connection])
    return connection
  }
  // Saves a pending connection, then creates the page whose completion callback saves it again as
  // active under the same `connectionId`. Starting this for an app that is already connected
  // replaces its active connection, so `isConnected` returns false until the user finishes.
  const startConnection = (slug: string, caller: RequestingDevice) => {
    // Looking up the app first means that an unknown slug throws before anything is stored.
    const { name } = findToolkit(slug)
    const connection = saveConnection(newConnection(slug, 'pending', clock))
    const signInUrl = signIns.createPage(caller, name, () =>
      saveConnection({ ...connection, status: 'active' }),
    )
    return { connection, signInUrl }
  }
  /** Throws if the user has turned off apps on the computer. */
  const checkEnabled = () => {
    // Only an explicit `false` turns apps off. If the setting is missing, apps count as enabled,
    // and `tarnApps.getStatus` applies the same test.
    if (asJsonObjectOrEmpty(settings.current.hostedApps).enabled === false)
      throw new RequestError('Apps are turned off.', { code: 'apps_unconfigured' })
  }

  return {
    isConnected: slug => store.current.some(each => each.toolkitSlug === slug && each.status === 'active'),
    nameOf: slug => findToolkit(slug).name,
    startSignIn: (slug, caller) => startConnection(slug, caller).signInUrl,
    requests: {
      'tarnApps.getStatus': () => ({
        availability:
          asJsonObjectOrEmpty(settings.current.hostedApps).enabled === false ? 'unconfigured' : 'ready',
      }),
      'tarnApps.listToolkits'(payload, caller) {
        checkEnabled()
        if (payload.all !== true) throw new RequestError('"all" must be true.')
        // Icon URLs are built for the calling device, so they are added per request and aren't
        // part of the sample data.
        return {
          toolkits: sampleHostedApps.map(each => ({ ...each, logoUrl: appIconUrl(caller, each.slug) })),
        }
      },
      'tarnApps.listConnections'() {
        checkEnabled()
        return { connections: store.current }
      },
      'tarnApps.connectFields': payload =>
        credentialFormOfApp(findToolkit(readTextField(payload, 'toolkitSlug')).slug),
      'tarnApps.connect'(payload, caller) {
        checkEnabled()
        // The app's `signIn` value decides the outcome. "setup" is refused, "managed" gives a
        // pending connection with a sign-in URL, and any other value gives an active connection at
        // once. The credentials are checked before a connection is saved, so a rejected attempt
        // leaves an existing connection as it was.
        const { slug, signIn, name } = findToolkit(readTextField(payload, 'toolkitSlug'))
        const credentials = asJsonObjectOrEmpty(payload.credentials)
        if (signIn === 'setup') throw new RequestError(`${name} has to be set up on the computer.`)
        if (signIn === 'managed') {
          checkCredentials(slug, credentials)
          return startConnection(slug, caller)
        }
        checkCredentials(slug, credentials)
        return { connection: saveConnection(newConnection(slug, 'active', clock)) }
      },
      'tarnApps.disconnect'(payload) {
        const id = readTextField(payload, 'connectionId')
        // Disconnecting goes by connection id, not by slug. After an app was reconnected, the id
        // of its former connection is no longer found and gets this error, and the new connection
        // stays.
        if (!store.current.some(({ connectionId }) => connectionId === id))
          throw new RequestError('This app is no longer connected.', { code: 'NOT_FOUND' })
        store.record(store.current.filter(({ connectionId }) => connectionId !== id))
      },
    },
  }
}

/**
 * Throws for an unknown slug instead of returning undefined, so callers can use the result
 * directly and also rely on the call to validate a slug.
 */
function findToolkit(slug: string) {
  const toolkit = sampleHostedApps.find(each => each.slug === slug)
  if (!toolkit) throw new RequestError(`There is no app ${slug}.`, { code: 'NOT_FOUND' })
  return toolkit
}

/** Requires all mandatory fields, and rejects unknown ones. */
function checkCredentials(slug: string, credentials: JsonObject): void {
  const { fields } = credentialFormOfApp(slug)
  // Unknown names are rejected before any value is looked at, so a misspelled field is reported as
  // unknown and not as a missing one.
  for (const name of Object.keys(credentials)) {
    if (!fields.some(field => field.name === name)) throw new RequestError(`There is no field "${name}".`)
  }
  for (const { name, label, secret, required } of fields) {
    const value = credentials[name]
    // An empty string counts as not filled in. An optional field may therefore be sent empty, even
    // a secret one, without being tested against the key pattern. Fields that aren't secret only
    // have to be present if they are required.
    if (value === undefined || value === '') {
      if (required) throw new RequestError(`${label} is missing.`, { code: 'apps_credentials_required' })
    } else if (secret && !ACCEPTED_API_KEY_PATTERN.test(readTextField(credentials, name)))
      throw new RequestError(`${label} was not accepted.`)
  }
}

/**
 * Each call makes a new id, so reconnecting an app also changes its `connectionId`. The time comes
 * from the given clock and not directly from the system, so it follows whatever clock the desktop
 * runs on.
 */
const newConnection = (toolkitSlug: string, status: Connection['status'], clock: Clock): Connection => ({
  connectionId: randomUUID(),
  toolkitSlug,
  status,
  createdAt: new Date(clock.now()).toISOString(),
})
