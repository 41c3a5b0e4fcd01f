// Connects, turns on and off, and takes away. The lists show it when they are asked again.
import { expectAsSeen, JUST_BEFORE } from '../adapter/asSeen'
import type { Computer } from '../adapter/computer'
import { leavesNoTrace } from '../adapter/untilKnown'
import { type AskOptions, type Done, done, doneIf } from '../link/ask'
import { TarnRpcError } from '../link/failures'
import { list } from '../shapes/shapes'
import { connectorItemId } from './connectorItems'
import { detail, pluginDetailAt } from './detail'
import { discoveryCwd, type InProject, marketplaceOf, pluginIdOf, pluginsFor, refOf, SLOW } from './lookups'
import { upsertDismissedPluginSuggestion } from './official/dismissedSuggestions'
import { officialPluginName } from './official/officialPlugin'
import { inferPluginOrigin } from './pluginItems'
import { signOut } from './qrSignIns'
import type {
  AddConnectorReply,
  AppDetail,
  AppRef,
  ConnectReply,
  CustomConnectorRequest,
  PluginOrigin,
} from './records'
import { findTarnServicePlugin } from './services/servicePlugins'
import { disabledSkills, dismissedSuggestions, uninstalledPlugins } from './settingsList'
import {
  connectedApp,
  connectedMcpConnector,
  connections,
  installedPlugin,
  mcpConnector,
  type PluginMarketplace,
  pluginListing,
  serviceAuthStatus,
  servicePlugins,
} from './shapes'
import { withSkillSwitched } from './skillItems'
import { withoutKey } from './webAddress'

type Values = Readonly<Record<string, string>>
/**
 * Narrows `AppRef` to the member with the given `kind`, so that a helper such as `installPlugin`
 * can read `pluginName` without checking the kind again.
 */
type RefOf<Kind extends AppRef['kind']> = Extract<AppRef, { kind: Kind }>

const NOTHING: Done = {}

/** What was typed; blanks stand for nothing. */
function typed(values: Values): Record<string, string> {
  // Trimming comes before the filter, so a value of spaces only is dropped as well: { apiKey: ' k1
  // ', clientId: '  ' } becomes { apiKey: 'k1' }.
  const entries = Object.entries(values).map(([name, value]) => [name, value.trim()] as const)
  return Object.fromEntries(entries.filter(([, value]) => value))
}

// ---- Connecting

export async function connect(
  computer: Computer,
  { ref: given, values = {}, seen, ...place }: { ref: AppRef; values?: Values; seen?: AppDetail } & InProject,
): Promise<ConnectReply> {
  const ref = refOf(given)
  switch (ref.kind) {
    case 'app':
      return connectApp(computer, ref.slug, typed(values))
    case 'connector':
      return connectConnector(computer, ref, typed(values))
    case 'service':
      // Connecting a QR service doesn't start its sign-in. The scan must already have succeeded,
      // otherwise this throws and nothing is installed.
      if (isQrService(ref.pluginId)) await expectSignedIn(computer, ref.pluginId)
      return installService(computer, ref.pluginId, true)
    case 'official':
      return installOfficial(computer, ref.pluginId, true)
    case 'plugin':
      return installPlugin(computer, ref, place, seen)
    default:
      // Skill refs end up here, as there is nothing to connect for them.
      return {}
  }
}

async function connectApp(
  computer: Computer,
  toolkitSlug: string,
  credentials: Values,
): Promise<ConnectReply> {
  // Without typed values, `credentials` is left out entirely rather than sent as an empty object.
  const request = { toolkitSlug, ...(Object.keys(credentials).length > 0 && { credentials }) }
  // Reads the outcome from the connection list, for use in place of the reply to the request. Only
  // an "active" connection of this toolkit counts; one whose sign-in is unfinished gives null.
  const look = async () => {
    const { connections: known } = await computer.ask('tarnApps.listConnections', {}, connections)
    const connection = known.find(each => each.toolkitSlug === toolkitSlug && each.status === 'active')
    return connection ? { connection } : null
  }
  const { signInUrl, connection } = await computer.set('tarnApps.connect', request, connectedApp, look)
  // A sign-in URL is passed on only while the connection isn't active. With an active connection,
  // the result is empty even if a URL came along, so the user isn't sent to a page needlessly.
  return signInUrl && connection?.status !== 'active' ? { url: signInUrl } : {}
}

async function connectConnector(
  computer: Computer,
  { presetId, custom }: RefOf<'connector'>,
  { apiKey, clientId, clientSecret }: Values,
): Promise<ConnectReply> {
  // A preset takes precedence over a custom URL. With `presetId` null and no `custom`, the ref
  // holds at most a `connectorId`, which isn't enough to build a request, so the next line throws.
  const target = presetId ? { presetId } : custom && { url: custom.url, name: custom.name }
  if (!target) throw new TarnRpcError('Reconnect this connector in Tarn on your computer.')
  const request = {
    ...target,
    ...(apiKey && { apiKey }),
    ...(clientId && { clientId }),
    ...(clientSecret && { clientSecret }),
  }
  const { authorizationUrl } = await connectServer(computer, request)
  return authorizationUrl ? { url: authorizationUrl } : {}
}

/**
 * Shared by `connectConnector` and `addConnector`. The server is recognized by its preset ID if
 * the request has one, otherwise by its URL. Both URLs are compared without their keys, so the
 * same address with a different key counts as the same server.
 */
async function connectServer(computer: Computer, request: { presetId: string } | { url: string }) {
  const connected = async (options?: AskOptions) => {
    const connectors = await computer.ask('server.listMcpConnectors', {}, list(mcpConnector), options)
    return connectors.find(
      each =>
        each.status === 'connected' &&
        ('presetId' in request
          ? each.presetId === request.presetId
          : withoutKey(each.url) === withoutKey(request.url)),
    )
  }
  const look = async () => {
    const connector = await connected()
    return connector ? { connector } : null
  }
  // One that worked before still does when another key was refused.
  const wasConnected = await connected(JUST_BEFORE)
  // If the server was already connected, `look` would find that earlier connection and present it
  // as the result of this request. The state must therefore be read before the request is sent,
  // because afterwards the two cases look alike.
  const lookAfter = wasConnected ? leavesNoTrace : look
  return computer.set('server.connectMcpConnector', request, connectedMcpConnector, lookAfter)
}

export async function addConnector(
  computer: Computer,
  { request }: { request: CustomConnectorRequest },
): Promise<AddConnectorReply> {
  const { url, name, apiKey, clientId, clientSecret } = request
  if (!url) throw new TarnRpcError('Enter the server URL.')
  const wanted = {
    url,
    ...(name && { name }),
    ...(apiKey && { apiKey }),
    ...(clientId && { clientId }),
    ...(clientSecret && { clientSecret }),
  }
  const { connector, authorizationUrl } = await connectServer(computer, wanted)
  // The sign-in URL is returned only if no connector came back. If neither came back, the result
  // is empty.
  if (!connector) return authorizationUrl ? { url: authorizationUrl } : {}
  // The address goes back without its key, in the same form that `connectServer` uses to compare
  // URLs.
  return { id: connectorItemId(connector), address: withoutKey(connector.url) }
}

async function installPlugin(
  computer: Computer,
  ref: RefOf<'plugin'>,
  place: InProject,
  seen: AppDetail | undefined,
): Promise<ConnectReply> {
  const { provider, pluginName } = ref
  const cwd = await discoveryCwd(computer, place)
  const marketplace = await currentMarketplace(computer, ref, cwd)
  // The same request serves the comparison with `seen` and the installation, so the plugin that is
  // compared and the one that is installed come from the same marketplace and folder.
  const request = { provider, pluginName, ...marketplace, ...cwd }
  // A marketplace may be a folder in which agents write.
  if (seen) expectAsSeen(seen, await pluginDetailAt(computer, request, JUST_BEFORE))
  // The plugin list shows that a plugin is installed, but not which of its apps need a sign-in. So
  // the list of apps is empty here, and nothing is reported as pending.
  const look = async () =>
    (await pluginNow(computer, ref, place))?.installed ? { appsNeedingAuth: [] } : null
  const { appsNeedingAuth } = await computer.set('provider.installPlugin', request, installedPlugin, look)
  const pending = appsNeedingAuth.map(({ name, installUrl }) => ({
    name,
    ...(installUrl && { url: installUrl }),
  }))
  return pending.length > 0 ? { pending } : {}
}

/**
 * Searches all marketplaces of the provider by plugin ID. Returns undefined if the plugin isn't
 * listed, and each caller reads that differently: not yet installed after installing, but gone
 * after uninstalling.
 */
async function pluginNow(computer: Computer, { provider, pluginId }: RefOf<'plugin'>, place: InProject) {
  const { marketplaces } = await pluginsFor(computer, provider, place)
  return marketplaces.flatMap(({ plugins }) => plugins).find(({ id }) => id === pluginId)
}

/**
 * The position is the sort rank, lowest first: official 0, personal 1, workspace 2. An origin
 * missing from this list would get -1 from `indexOf` and sort ahead of "official", so a new origin
 * must be added here, too.
 */
const BY_TRUST: readonly PluginOrigin[] = ['official', 'personal', 'workspace']

/**
 * A marketplace without a folder may have one by now: the catalog's is laid down when it is first listed. An agent could
 * give one in its own folder the same name.
 */
async function currentMarketplace(computer: Computer, ref: RefOf<'plugin'>, cwd: { cwd?: string }) {
  const { provider, pluginId, marketplacePath, marketplaceName } = ref
  // A ref that already names a folder is used as it is, so the slow listing is requested only if
  // the folder is unknown.
  if (marketplacePath || !marketplaceName) return marketplaceOf(ref)
  const asked = computer.ask('provider.listPlugins', { provider, ...cwd }, pluginListing, SLOW)
  // It is then asked for where it was listed.
  const { marketplaces } = await asked.catch(() => ({ marketplaces: [] }))
  // If a workspace marketplace and an official one share the wanted name, their ranks are 2 and 0,
  // so the official one is chosen. Marketplaces of equal rank keep the order in which they were
  // listed.
  const [found] = marketplaces
    .filter(({ name, plugins }) => name === marketplaceName || plugins.some(({ id }) => id === pluginId))
    .sort((one, other) => trustOf(one, marketplaces) - trustOf(other, marketplaces))
  // `found` is undefined if nothing matches and also if the listing failed, as the list is empty
  // then. The ref's own marketplace is used in both cases.
  return marketplaceOf(
    found ? { ...ref, marketplacePath: found.path ?? null, marketplaceName: found.name } : ref,
  )
}

const trustOf = (marketplace: PluginMarketplace, among: readonly PluginMarketplace[]) =>
  BY_TRUST.indexOf(inferPluginOrigin(marketplace, among))

// ---- Services

const isQrService = (pluginId: string) => findTarnServicePlugin(pluginId)?.authKind === 'qr'

async function expectSignedIn(computer: Computer, pluginId: string): Promise<void> {
  const status = await computer.ask('server.getServicePluginAuthStatus', { pluginId }, serviceAuthStatus)
  // A session that needs to be authorized again counts as signed out, even though `loggedIn` is
  // true.
  if (status.loggedIn && !status.reauthorizationRequired) return
  throw new TarnRpcError('Scan the QR code in the app to connect this plugin.')
}

function installService(computer: Computer, pluginId: string, installed: boolean): Promise<Done> {
  return computer.set('server.setTarnServicePluginInstalled', { pluginId, installed }, done, async () => {
    const now = await computer.ask('server.listTarnServicePlugins', {}, servicePlugins)
    // Works in both directions. When removing, `installed` is false, and a plugin missing from the
    // list gives false === false, which counts as done.
    return doneIf(now.installed.includes(pluginId) === installed)
  })
}

// ---- Taking away

export async function disconnect(
  computer: Computer,
  { ref: given, ...place }: { ref: AppRef } & InProject,
): Promise<Done> {
  const ref = refOf(given)
  switch (ref.kind) {
    case 'app':
      // Without a connection ID there is nothing to disconnect, so no request is sent.
      if (!ref.connectionId) return NOTHING
      return computer.set('tarnApps.disconnect', { connectionId: ref.connectionId }, done, async () => {
        const { connections: known } = await computer.ask('tarnApps.listConnections', {}, connections)
        return doneIf(!known.some(({ connectionId }) => connectionId === ref.connectionId))
      })
    case 'connector':
      if (!ref.connectorId) return NOTHING
      return computer.set(
        'server.disconnectMcpConnector',
        { connectorId: ref.connectorId },
        done,
        async () => {
          const known = await computer.ask('server.listMcpConnectors', {}, list(mcpConnector))
          return doneIf(!known.some(({ connectorId }) => connectorId === ref.connectorId))
        },
      )
    case 'service': {
      const { pluginId } = ref
      // It is taken away even when the service can't be reached to sign out.
      if (isQrService(pluginId)) {
        // Waits for the sign-out to end, whether it succeeds or fails, before the service is
        // removed.
        await signOut(computer, { pluginId }).catch(() => {})
      }
      return installService(computer, pluginId, false)
    }
    case 'official':
      return installOfficial(computer, ref.pluginId, false)
    case 'plugin': {
      const { provider, pluginId } = ref
      const request = { provider, pluginId, ...(await discoveryCwd(computer, place)) }
      // A plugin that is no longer listed counts as uninstalled, just like one listed with
      // `installed` false.
      return computer.set('provider.uninstallPlugin', request, done, async () =>
        doneIf(!(await pluginNow(computer, ref, place))?.installed),
      )
    }
    default:
      return NOTHING
  }
}

/** They come with the workspace: the settings say which ones are not wanted, by their id or by their name. */
async function installOfficial(computer: Computer, pluginId: string, installed: boolean): Promise<Done> {
  const names = [pluginId, officialPluginName(pluginId)]
  await uninstalledPlugins.change(computer, list => {
    // Installing removes both spellings, since either one left in the list would keep the plugin
    // marked as uninstalled.
    if (installed) return list.filter(name => !names.includes(name))
    // Uninstalling adds the ID at most once. The original list is returned if the ID is already
    // there.
    return list.includes(pluginId) ? list : [...list, pluginId]
  })
  return NOTHING
}

// ---- Turning on and off

export async function setEnabled(
  computer: Computer,
  {
    ref: given,
    enabled: wanted,
    seen,
    ...place
  }: { ref: AppRef; enabled: boolean; seen?: AppDetail } & InProject,
): Promise<Done> {
  const ref = refOf(given)
  // Anything other than true, such as the string "true", turns the item off, so the comparison
  // with `seen` can't be skipped by a value that is merely truthy.
  const enabled = wanted === true
  // Both lie in folders in which agents write.
  if (enabled && seen) expectAsSeen(seen, await detail(computer, { ref, ...place }, JUST_BEFORE))
  if (ref.kind === 'skill') {
    // Skills are switched in the computer's settings by name alone. The provider and path of the
    // ref play no part.
    return disabledSkills.change(computer, list => withSkillSwitched(list, ref.name, enabled))
  }
  if (ref.kind !== 'plugin') throw new TarnRpcError('Only plugins and skills can be turned on and off.')
  const { provider, pluginId } = ref
  const request = { provider, pluginId, enabled, ...(await discoveryCwd(computer, place)) }
  // A plugin that isn't listed gives undefined, which equals neither true nor false, so the change
  // doesn't count as done in either direction.
  return computer.set('provider.setPluginEnabled', request, done, async () =>
    doneIf((await pluginNow(computer, ref, place))?.enabled === enabled),
  )
}

// ---- Suggestions

export async function dismissSuggestion(
  computer: Computer,
  { dismissed, ...plugin }: { pluginId: string; dismissed: boolean },
): Promise<{ ok: true }> {
  const pluginId = pluginIdOf(plugin)
  // The time comes from the phone's clock and is read once, before the list is changed.
  const now = new Date(computer.phone.clock.now()).toISOString()
  await dismissedSuggestions.change(computer, list =>
    upsertDismissedPluginSuggestion(list, pluginId, dismissed, now),
  )
  return { ok: true }
}
