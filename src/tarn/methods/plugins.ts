// What screens can ask of the computer's apps, connectors, plugins and skills.
import type { Computer } from '../adapter/computer'
import type { FeatureModule } from '../adapter/featureModule'
import { unavailable } from '../adapter/unavailable'
import type {
  AddConnectorReply,
  AppDetail,
  AppRef,
  AppSignIn,
  AppSource,
  AppsListing,
  ConnectorSetup,
  ConnectReply,
  CustomConnectorRequest,
} from '../apps/records'
import {
  mcpConnectorSetup,
  qrSignIn,
  type ServicePluginAuthStatus,
  serviceAuthStatus,
  startedQrSignIn,
} from '../apps/shapes'
import type { Done } from '../link/ask'
import { TarnRpcError } from '../link/failures'
import { anything, id, list, optional, or, record } from '../shapes/shapes'

/** Listing, changing and signing in may take the computer so long: it asks others. */
const SLOW = { timeoutMs: 45_000 }

const MOST_DISMISSED = 200

const settings = record({
  officialPlugins: optional(
    record({ dismissedSuggestions: or(list(record({ pluginId: id, dismissedAt: anything })), []) }),
  ),
})

function pluginIdOf({ pluginId }: { pluginId: string }): string {
  const named = pluginId.trim()
  if (!named) throw new TarnRpcError('Plugin id is required.')
  return named
}

export const pluginsModule = {
  methods: {
    'apps.list': (
      _computer: Computer,
      _params: { source: AppSource; projectId?: string },
    ): Promise<AppsListing> => Promise.reject(unavailable()),

    'apps.detail': (
      _computer: Computer,
      _params: { ref: AppRef; signIn?: AppSignIn; connected?: boolean; projectId?: string },
    ): Promise<AppDetail> => Promise.reject(unavailable()),

    // ---- Connecting

    'apps.connectorSetup': async (computer: Computer): Promise<ConnectorSetup> => {
      const { redirectUrl } = await computer.ask('server.getMcpConnectorSetup', {}, mcpConnectorSetup)
      return { redirectUrl, signInReachable: true }
    },

    'apps.addConnector': (
      _computer: Computer,
      _params: { request: CustomConnectorRequest },
    ): Promise<AddConnectorReply> => Promise.reject(unavailable()),

    /** `values` are those of the item's fields by their names. */
    'apps.connect': (
      _computer: Computer,
      _params: { ref: AppRef; values?: Readonly<Record<string, string>>; projectId?: string },
    ): Promise<ConnectReply> => Promise.reject(unavailable()),

    'apps.disconnect': (_computer: Computer, _params: { ref: AppRef; projectId?: string }): Promise<Done> =>
      Promise.reject(unavailable()),

    /** Plugins and skills can be turned off without being taken away. */
    'apps.setEnabled': (
      _computer: Computer,
      _params: { ref: AppRef; enabled: boolean; projectId?: string },
    ): Promise<Done> => Promise.reject(unavailable()),

    /** Tells the computer whether it may suggest the plugin again. */
    async 'apps.dismissSuggestion'(
      computer: Computer,
      { dismissed, ...named }: { pluginId: string; dismissed: boolean },
    ) {
      const pluginId = pluginIdOf(named)
      // A failure ends it here: a list that was not read would be replaced by one that forgets the others.
      const { officialPlugins } = await computer.ask('server.getSettings', {}, settings)
      const others = (officialPlugins?.dismissedSuggestions ?? []).filter(each => each.pluginId !== pluginId)
      const own = { pluginId, dismissedAt: new Date(computer.phone.clock.now()).toISOString() }
      const dismissedSuggestions = dismissed ? [own, ...others].slice(0, MOST_DISMISSED) : others
      await computer.tell('server.updateSettings', { officialPlugins: { dismissedSuggestions } })
      return { ok: true }
    },

    // ---- Marketplaces. Without a provider, that of Codex is meant.

    'apps.addMarketplace': (
      _computer: Computer,
      _params: { source: string; refName?: string | null; provider?: string; projectId?: string },
    ): Promise<Done> => Promise.reject(unavailable()),

    /** Without a name, all of them. */
    'apps.upgradeMarketplace': (
      _computer: Computer,
      _params: { marketplaceName?: string; provider?: string; projectId?: string },
    ): Promise<Done> => Promise.reject(unavailable()),

    'apps.removeMarketplace': (
      _computer: Computer,
      _params: { marketplaceName: string; provider?: string; projectId?: string },
    ): Promise<Done> => Promise.reject(unavailable()),

    // ---- Services that are signed in to with a QR code

    'apps.serviceAuthStatus': async (
      computer: Computer,
      params: { pluginId: string },
    ): Promise<ServicePluginAuthStatus> =>
      computer.ask('server.getServicePluginAuthStatus', { pluginId: pluginIdOf(params) }, serviceAuthStatus),

    /** `force` asks for a new code though the last one still holds. */
    'apps.serviceQrBegin': async (computer: Computer, params: { pluginId: string; force?: boolean }) =>
      computer.ask(
        'server.beginServicePluginQrAuth',
        { pluginId: pluginIdOf(params), ...(params.force === true && { force: true }) },
        startedQrSignIn,
        SLOW,
      ),

    'apps.serviceQrPoll': async (computer: Computer, params: { pluginId: string }) =>
      computer.ask('server.pollServicePluginQrAuth', { pluginId: pluginIdOf(params) }, qrSignIn, SLOW),

    'apps.serviceAuthLogout': async (computer: Computer, params: { pluginId: string }) =>
      computer.tell('server.logoutServicePluginAuth', { pluginId: pluginIdOf(params) }, SLOW),
  },
} satisfies FeatureModule
