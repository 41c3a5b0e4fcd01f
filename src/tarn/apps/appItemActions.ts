// Connects, disconnects, enables and disables apps, connectors, plugins and skills on the computer. Lists show a change
// the next time they are loaded.

import type { ComputerClient } from '../adapter/computerClient'
import { expectUnchanged, SEND_PROMPTLY } from '../adapter/expectUnchanged'
import { cannotCheckOutcome } from '../adapter/lostResponses'
import { isConnectionError, TarnRpcError } from '../link/requestErrors'
import { done, doneIf, type EmptyResponse, type RequestOptionsWithTimeout } from '../link/validatedRequests'
import { list } from '../shapes/shapes'
import {
  discoveryCwd,
  fetchPluginListing,
  marketplaceOf,
  refOf,
  requirePluginId,
  SLOW_REQUEST_OPTIONS,
  type WithOptionalProjectId,
} from './appQueries'
import {
  connectAppResponseShape,
  connectConnectorResponseShape,
  hostedAppConnectionsShape,
  installedServicesShape,
  installPluginResponseShape,
  listPluginsResponseShape,
  mcpConnectorShape,
  type PluginMarketplace,
  serviceAuthStatusShape,
} from './appResponseShapes'
import type {
  AddConnectorResult,
  AppDetail,
  AppRef,
  ConnectAppResult,
  CustomConnectorRequest,
  PluginOrigin,
} from './appsListingTypes'
import { disabledSkills, dismissedSuggestions, uninstalledPlugins } from './computerSettingsLists'
import { connectorItemId } from './connectorItems'
import { fetchItemDetail, fetchPluginDetail } from './itemDetail'
import { upsertDismissedPluginSuggestion } from './official/dismissedSuggestions'
import { officialPluginName } from './official/officialPlugin'
import { inferPluginOrigin } from './pluginItems'
import { signOutOfService } from './qrSignIns'
import { findTarnServicePlugin } from './services/servicePlugins'
import { withSkillSwitched } from './skillItems'
import { withoutApiKey } from './webUrls'

/**
 * Entered values by field name. Hosted apps get the whole set as `credentials`, while connectors
 * read just `apiKey`, `clientId` and `clientSecret` from it.
 */
type CredentialValues = Readonly<Record<string, string>>
/**
 * Narrows the `AppRef` union to one kind, so a helper can read that kind's fields without checking
 * `kind` again. The `switch` in the caller does the narrowing.
 */
type RefOf<Kind extends AppRef['kind']> = Extract<AppRef, { kind: Kind }>

/**
 * Returned when there is nothing to send, or when the change was made in the settings. The same
 * object is shared by these results, so it must not be modified.
 */
const EMPTY_RESULT: EmptyResponse = {}

/** Trims the entered values and drops the blank ones. */
function nonBlankValues(values: CredentialValues): Record<string, string> {
  // For example, `{ apiKey: ' k1 ', clientId: '  ' }` becomes `{ apiKey: 'k1' }`. A field left
  // blank is then missing from the request instead of being sent as empty text.
  const entries = Object.entries(values).map(([name, value]) => [name, value.trim()] as const)
  return Object.fromEntries(entries.filter(([, value]) => value))
}

// ---- Connecting

export async function connectItem(
  computer: ComputerClient,
  {
    ref: uncheckedRef,
    values = {},
    seen,
    ...project
  }: { ref: AppRef; values?: CredentialValues; seen?: AppDetail } & WithOptionalProjectId,
): Promise<ConnectAppResult> {
  // Throws if the ref has no text `kind`. A kind that is text but has no case below, such as a
  // skill, falls through to `default` and gives an empty result.
  const ref = refOf(uncheckedRef)
  switch (ref.kind) {
    case 'app':
      return connectApp(computer, ref.slug, nonBlankValues(values))
    case 'connector':
      return connectConnector(computer, ref, nonBlankValues(values))
    case 'service':
      // The sign-in must be finished before the service is installed. `expectSignedIn` throws
      // otherwise, so the install request isn't sent.
      if (isQrService(ref.pluginId)) await expectSignedIn(computer, ref.pluginId)
      return setServiceInstalled(computer, ref.pluginId, true)
    case 'official':
      return setOfficialInstalled(computer, ref.pluginId, true)
    case 'plugin':
      return installPlugin(computer, ref, project, seen)
    default:
      return {}
  }
}

async function connectApp(
  computer: ComputerClient,
  toolkitSlug: string,
  credentials: CredentialValues,
): Promise<ConnectAppResult> {
  // Spreading `false` adds nothing, so the `credentials` key is absent when no values were
  // entered.
  const request = { toolkitSlug, ...(Object.keys(credentials).length > 0 && { credentials }) }
  // Finds out what a request did when its response was lost. An active connection stands in for
  // the response, and null means that no success was found. A pending connection isn't enough,
  // because the sign-in URL was in the lost response.
  const checkOutcome = async () => {
    const { connections: currentConnections } = await computer.query(
      'tarnApps.listConnections',
      {},
      hostedAppConnectionsShape,
    )
    const connection = currentConnections.find(
      each => each.toolkitSlug === toolkitSlug && each.status === 'active',
    )
    return connection ? { connection } : null
  }
  const { signInUrl, connection } = await computer.sendOnce(
    'tarnApps.connect',
    request,
    connectAppResponseShape,
    checkOutcome,
  )
  // An active connection outweighs a sign-in URL. With a URL and the status "pending", the user is
  // sent to the page; with the same URL and "active", the result is empty because nothing is left
  // to do.
  return signInUrl && connection?.status !== 'active' ? { url: signInUrl } : {}
}

async function connectConnector(
  computer: ComputerClient,
  { presetId, custom }: RefOf<'connector'>,
  { apiKey, clientId, clientSecret }: CredentialValues,
): Promise<ConnectAppResult> {
  // A preset takes precedence over a custom URL. A ref with neither doesn't say what to connect
  // to, so it is rejected before anything is sent.
  const target = presetId ? { presetId } : custom && { url: custom.url, name: custom.name }
  if (!target) throw new TarnRpcError('Reconnect this connector in Tarn on your computer.')
  const request = {
    ...target,
    ...(apiKey && { apiKey }),
    ...(clientId && { clientId }),
    ...(clientSecret && { clientSecret }),
  }
  // `connectItem` has already trimmed the values and removed blank ones, so each key in this
  // request has real text.
  const { authorizationUrl } = await connectMcpServer(computer, request)
  return authorizationUrl ? { url: authorizationUrl } : {}
}

async function connectMcpServer(computer: ComputerClient, request: { presetId: string } | { url: string }) {
  // Looks for a connected connector with the same target. Presets are compared by ID. Other
  // connectors are compared by URL without the API key, so that entering a different key for the
  // same server still finds the existing connector.
  const findConnected = async (options?: RequestOptionsWithTimeout) => {
    const connectors = await computer.query('server.listMcpConnectors', {}, list(mcpConnectorShape), options)
    return connectors.find(
      each =>
        each.status === 'connected' &&
        ('presetId' in request
          ? each.presetId === request.presetId
          : withoutApiKey(each.url) === withoutApiKey(request.url)),
    )
  }
  // Wraps the record as `{ connector }`, the form of the real response, so that `addConnector` can
  // read the ID and URL from it even if the response was lost.
  const findNewConnector = async () => {
    const connector = await findConnected()
    return connector ? { connector } : null
  }
  // If the connector was already connected, it stays connected even if the computer rejects the new key. So its status
  // doesn't show whether a lost request has succeeded.
  const wasConnected = await findConnected(SEND_PROMPTLY)
  // The lookup above has to finish before the request is sent. Afterwards, a connector that this
  // request connected would look the same as one that was connected all along.
  const checkOutcome = wasConnected ? cannotCheckOutcome : findNewConnector
  return computer.sendOnce('server.connectMcpConnector', request, connectConnectorResponseShape, checkOutcome)
}

export async function addConnector(
  computer: ComputerClient,
  { request }: { request: CustomConnectorRequest },
): Promise<AddConnectorResult> {
  const { url, name, apiKey, clientId, clientSecret } = request
  // The URL is the one required value. The others are left out of the payload when they are empty.
  if (!url) throw new TarnRpcError('Enter the server URL.')
  const payload = {
    url,
    ...(name && { name }),
    ...(apiKey && { apiKey }),
    ...(clientId && { clientId }),
    ...(clientSecret && { clientSecret }),
  }
  const { connector, authorizationUrl } = await connectMcpServer(computer, payload)
  // Without a connector, the user still has to sign in on the returned page, or there is nothing
  // to report. If the response has a connector, that is used and the URL of the page is ignored.
  if (!connector) return authorizationUrl ? { url: authorizationUrl } : {}
  // The address is for display, so the API key is removed from it. The ID is built by the same
  // module that builds the connector items.
  return { id: connectorItemId(connector), address: withoutApiKey(connector.url) }
}

async function installPlugin(
  computer: ComputerClient,
  ref: RefOf<'plugin'>,
  project: WithOptionalProjectId,
  seenDetail: AppDetail | undefined,
): Promise<ConnectAppResult> {
  const { provider, pluginName } = ref
  // Resolved once and used for both the marketplace lookup and the install, so that both refer to
  // the same folder even if the projects change in between.
  const cwd = await discoveryCwd(computer, project)
  const marketplace = await findCurrentMarketplace(computer, ref, cwd)
  // `marketplace` adds either `marketplacePath` or `remoteMarketplaceName`. `cwd` adds nothing if
  // there are no projects.
  const request = { provider, pluginName, ...marketplace, ...cwd }
  // An agent may have changed the marketplace's folder, so check that the plugin is still what the user saw.
  if (seenDetail) expectUnchanged(seenDetail, await fetchPluginDetail(computer, request, SEND_PROMPTLY))
  // If the response was lost but the plugin is now listed as installed, the install counts as
  // successful. The apps that need a sign-in are then unknown, so an empty list is used and no
  // pending apps are reported.
  const checkOutcome = async () =>
    (await fetchPlugin(computer, ref, project))?.installed ? { appsNeedingAuth: [] } : null
  const { appsNeedingAuth } = await computer.sendOnce(
    'provider.installPlugin',
    request,
    installPluginResponseShape,
    checkOutcome,
  )
  // Apps without an install URL are kept by name, so the user still learns that they need a
  // sign-in.
  const pending = appsNeedingAuth.map(({ name, installUrl }) => ({
    name,
    ...(installUrl && { url: installUrl }),
  }))
  return pending.length > 0 ? { pending } : {}
}

async function fetchPlugin(
  computer: ComputerClient,
  { provider, pluginId }: RefOf<'plugin'>,
  project: WithOptionalProjectId,
) {
  // Searches the marketplaces in the order of the listing and takes the first plugin with this ID.
  // The result is undefined if none has it, which callers treat differently: uninstalling accepts
  // it as success, enabling doesn't.
  const { marketplaces } = await fetchPluginListing(computer, provider, project)
  return marketplaces.flatMap(({ plugins }) => plugins).find(({ id }) => id === pluginId)
}

/**
 * The position is the rank, and lower ranks come first: official is 0, personal 1, workspace 2. An
 * origin missing from this list would get -1 from `indexOf` and come before all of them, so new
 * origins must be added here.
 */
const ORIGINS_BY_TRUST: readonly PluginOrigin[] = ['official', 'personal', 'workspace']

/**
 * Looks up the plugin's marketplace again, because the computer may have created a folder for it since. Trusted origins
 * come first, because an agent could create a marketplace with the same name.
 */
async function findCurrentMarketplace(computer: ComputerClient, ref: RefOf<'plugin'>, cwd: { cwd?: string }) {
  const { provider, pluginId, marketplacePath, marketplaceName } = ref
  // A known folder already identifies the marketplace, and without a name there is nothing to
  // search for. Both cases skip the slow listing.
  if (marketplacePath || !marketplaceName) return marketplaceOf(ref)
  // Queries directly instead of through `fetchPluginListing`, because the folder is already
  // resolved and `SEND_PROMPTLY` has to be added to the longer timeout.
  const pendingListing = computer.query(
    'provider.listPlugins',
    { provider, ...cwd },
    listPluginsResponseShape,
    { ...SLOW_REQUEST_OPTIONS, ...SEND_PROMPTLY },
  )
  const { marketplaces } = await pendingListing.catch(failure => {
    if (isConnectionError(failure)) throw failure
    // If the computer can't list the plugins, use the marketplace that the plugin was listed in.
    return { marketplaces: [] }
  })
  // A marketplace matches by its name or by containing the plugin. If an official and a personal
  // one both match, the comparison gives 0 - 1 = -1 and the official one is taken. Equal ranks
  // keep the order of the listing, because sorting is stable.
  const [marketplace] = marketplaces
    .filter(({ name, plugins }) => name === marketplaceName || plugins.some(({ id }) => id === pluginId))
    .sort((one, other) => trustRank(one, marketplaces) - trustRank(other, marketplaces))
  // If the match has a folder, the request now names that folder. A match without one is requested
  // by name, and with no match the original ref decides.
  return marketplaceOf(
    marketplace
      ? { ...ref, marketplacePath: marketplace.path ?? null, marketplaceName: marketplace.name }
      : ref,
  )
}

/**
 * Needs the whole list, because the origin of one marketplace can depend on the others: two
 * folders that share the name of Tarn's own marketplace both rank as personal.
 */
const trustRank = (marketplace: PluginMarketplace, marketplaces: readonly PluginMarketplace[]) =>
  ORIGINS_BY_TRUST.indexOf(inferPluginOrigin(marketplace, marketplaces))

// ---- Services

const isQrService = (pluginId: string) => findTarnServicePlugin(pluginId)?.authKind === 'qr'

async function expectSignedIn(computer: ComputerClient, pluginId: string): Promise<void> {
  const status = await computer.query(
    'server.getServicePluginAuthStatus',
    { pluginId },
    serviceAuthStatusShape,
  )
  // Being signed in isn't enough if the service asks for a new authorization. A response without
  // `loggedIn` counts as signed out, because the shape defaults it to false.
  if (status.loggedIn && !status.reauthorizationRequired) return
  throw new TarnRpcError('Scan the QR code in the app to connect this plugin.')
}

function setServiceInstalled(
  computer: ComputerClient,
  pluginId: string,
  installed: boolean,
): Promise<EmptyResponse> {
  return computer.sendOnce(
    'server.setTarnServicePluginInstalled',
    { pluginId, installed },
    done,
    async () => {
      const current = await computer.query('server.listTarnServicePlugins', {}, installedServicesShape)
      // One comparison covers both directions. After an uninstall, `includes` gives false, which
      // equals `installed`, so the request is taken as done.
      return doneIf(current.installed.includes(pluginId) === installed)
    },
  )
}

// ---- Disconnecting and uninstalling

export async function disconnectItem(
  computer: ComputerClient,
  { ref: uncheckedRef, ...project }: { ref: AppRef } & WithOptionalProjectId,
): Promise<EmptyResponse> {
  const ref = refOf(uncheckedRef)
  switch (ref.kind) {
    case 'app':
      // Without a connection there is nothing to disconnect, so this succeeds without a request.
      if (!ref.connectionId) return EMPTY_RESULT
      return computer.sendOnce('tarnApps.disconnect', { connectionId: ref.connectionId }, done, async () => {
        const { connections: remaining } = await computer.query(
          'tarnApps.listConnections',
          {},
          hostedAppConnectionsShape,
        )
        // The connection's absence from the list is the proof of success. It is compared by ID, so
        // another connection to the same app doesn't matter.
        return doneIf(!remaining.some(({ connectionId }) => connectionId === ref.connectionId))
      })
    case 'connector':
      if (!ref.connectorId) return EMPTY_RESULT
      return computer.sendOnce(
        'server.disconnectMcpConnector',
        { connectorId: ref.connectorId },
        done,
        async () => {
          const remaining = await computer.query('server.listMcpConnectors', {}, list(mcpConnectorShape))
          // As with hosted apps, the connector is gone once its ID is no longer listed, whatever
          // other connectors use the same server.
          return doneIf(!remaining.some(({ connectorId }) => connectorId === ref.connectorId))
        },
      )
    case 'service': {
      const { pluginId } = ref
      // Uninstall the service even if signing out fails, for example because the service can't be reached.
      if (isQrService(pluginId)) {
        await signOutOfService(computer, { pluginId }).catch(() => {})
      }
      // Runs after the sign-out attempt has ended, so the service is still installed while it is
      // being signed out.
      return setServiceInstalled(computer, pluginId, false)
    }
    case 'official':
      return setOfficialInstalled(computer, ref.pluginId, false)
    case 'plugin': {
      const { provider, pluginId } = ref
      const request = { provider, pluginId, ...(await discoveryCwd(computer, project)) }
      // A plugin that is no longer listed at all also counts as uninstalled, because `installed`
      // is then undefined.
      return computer.sendOnce('provider.uninstallPlugin', request, done, async () =>
        doneIf(!(await fetchPlugin(computer, ref, project))?.installed),
      )
    }
    default:
      return EMPTY_RESULT
  }
}

/** Official plugins come with the workspace. The settings list those that the user uninstalled, by ID or by name. */
async function setOfficialInstalled(
  computer: ComputerClient,
  pluginId: string,
  installed: boolean,
): Promise<EmptyResponse> {
  // Either form may be in the settings, so installing removes both. Uninstalling adds the ID.
  const names = [pluginId, officialPluginName(pluginId)]
  await uninstalledPlugins.change(computer, list => {
    if (installed) return list.filter(name => !names.includes(name))
    // Returning the list as it is keeps a repeated uninstall from adding the ID twice.
    return list.includes(pluginId) ? list : [...list, pluginId]
  })
  return EMPTY_RESULT
}

// ---- Enabling and disabling

export async function setItemEnabled(
  computer: ComputerClient,
  {
    ref: uncheckedRef,
    enabled: rawEnabled,
    seen,
    ...project
  }: { ref: AppRef; enabled: boolean; seen?: AppDetail } & WithOptionalProjectId,
): Promise<EmptyResponse> {
  const ref = refOf(uncheckedRef)
  // Checked at runtime like the ref: anything other than `true` turns the item off.
  const enabled = rawEnabled === true
  // An agent may have changed the plugin or skill, so check that it is still what the user saw.
  if (enabled && seen)
    expectUnchanged(seen, await fetchItemDetail(computer, { ref, ...project }, SEND_PROMPTLY))
  if (ref.kind === 'skill') {
    // Skills are switched in the settings by name, without a request to the provider. The list
    // holds the skills that are off, so enabling removes the name and disabling adds it.
    return disabledSkills.change(computer, list => withSkillSwitched(list, ref.name, enabled))
  }
  // Thrown before the folder is looked up, so other kinds cause no requests from here on.
  if (ref.kind !== 'plugin') throw new TarnRpcError('Only plugins and skills can be turned on and off.')
  const { provider, pluginId } = ref
  const request = { provider, pluginId, enabled, ...(await discoveryCwd(computer, project)) }
  // A plugin missing from the listing gives undefined, which equals neither true nor false. So it
  // isn't taken as success, even when disabling.
  return computer.sendOnce('provider.setPluginEnabled', request, done, async () =>
    doneIf((await fetchPlugin(computer, ref, project))?.enabled === enabled),
  )
}

// ---- Suggestions

export async function dismissSuggestion(
  computer: ComputerClient,
  { dismissed, ...plugin }: { pluginId: string; dismissed: boolean },
): Promise<{ ok: true }> {
  // Trims the ID and throws if it is blank, before the settings are touched.
  const pluginId = requirePluginId(plugin)
  // Taken from the client's clock object rather than from `Date.now()`, and stored as ISO text in
  // UTC.
  const now = new Date(computer.phone.clock.now()).toISOString()
  await dismissedSuggestions.change(computer, list =>
    upsertDismissedPluginSuggestion(list, pluginId, dismissed, now),
  )
  return { ok: true }
}
