// What screens can ask of the computer's apps, connectors, plugins and skills. How it is done is read when it is
// first asked for: the start has no use for it.
import type { Computer } from '../adapter/computer'
import type { FeatureModule } from '../adapter/featureModule'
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
import type { QrSignIn, ServicePluginAuthStatus, StartedQrSignIn } from '../apps/shapes'
import type { Done } from '../link/ask'
import { unreachable } from '../link/failures'

interface InProject {
  projectId?: string
}

/** Without a provider, Codex is meant. */
interface OfProvider extends InProject {
  provider?: string
}

/** A browser has it from the computer: nothing was asked when that is away. */
const coming = <Code>(code: Promise<Code>): Promise<Code> =>
  code.catch(() => {
    throw unreachable()
  })
const changes = () => coming(import('../apps/changes'))
const marketplaces = () => coming(import('../apps/marketplaces'))
const qrSignIns = () => coming(import('../apps/qrSignIns'))

export const pluginsModule = {
  methods: {
    'apps.list': async (
      computer: Computer,
      params: { source: AppSource } & InProject,
    ): Promise<AppsListing> => (await coming(import('../apps/listings'))).listing(computer, params),

    'apps.detail': async (
      computer: Computer,
      params: { ref: AppRef; signIn?: AppSignIn; connected?: boolean } & InProject,
    ): Promise<AppDetail> => (await coming(import('../apps/detail'))).detail(computer, params),

    // ---- Connecting

    'apps.connectorSetup': async (computer: Computer): Promise<ConnectorSetup> =>
      (await coming(import('../apps/lookups'))).connectorSetup(computer),

    'apps.addConnector': async (
      computer: Computer,
      params: { request: CustomConnectorRequest },
    ): Promise<AddConnectorReply> => (await changes()).addConnector(computer, params),

    /** `values` are those of the item's fields by their names; `seen` is what a plugin's page says that it brings. */
    'apps.connect': async (
      computer: Computer,
      params: { ref: AppRef; values?: Readonly<Record<string, string>>; seen?: AppDetail } & InProject,
    ): Promise<ConnectReply> => (await changes()).connect(computer, params),

    'apps.disconnect': async (computer: Computer, params: { ref: AppRef } & InProject): Promise<Done> =>
      (await changes()).disconnect(computer, params),

    /** Plugins and skills can be turned off without being taken away. `seen` is what the page says of what is turned on. */
    'apps.setEnabled': async (
      computer: Computer,
      params: { ref: AppRef; enabled: boolean; seen?: AppDetail } & InProject,
    ): Promise<Done> => (await changes()).setEnabled(computer, params),

    /** Tells the computer whether it may suggest the plugin again. */
    'apps.dismissSuggestion': async (
      computer: Computer,
      params: { pluginId: string; dismissed: boolean },
    ): Promise<Done> => (await changes()).dismissSuggestion(computer, params),

    // ---- Marketplaces

    'apps.addMarketplace': async (
      computer: Computer,
      params: { source: string; refName?: string | null } & OfProvider,
    ): Promise<Done> => (await marketplaces()).addMarketplace(computer, params),

    /** Without a name, all of them. */
    'apps.upgradeMarketplace': async (
      computer: Computer,
      params: { marketplaceName?: string } & OfProvider,
    ): Promise<Done> => (await marketplaces()).upgradeMarketplace(computer, params),

    'apps.removeMarketplace': async (
      computer: Computer,
      params: { marketplaceName: string } & OfProvider,
    ): Promise<Done> => (await marketplaces()).removeMarketplace(computer, params),

    // ---- Services that are signed in to with a QR code

    'apps.serviceAuthStatus': async (
      computer: Computer,
      params: { pluginId: string },
    ): Promise<ServicePluginAuthStatus> => (await qrSignIns()).authStatus(computer, params),

    /** `force` asks for a new code though the last one still holds. */
    'apps.serviceQrBegin': async (
      computer: Computer,
      params: { pluginId: string; force?: boolean },
    ): Promise<StartedQrSignIn> => (await qrSignIns()).beginQrSignIn(computer, params),

    'apps.serviceQrPoll': async (computer: Computer, params: { pluginId: string }): Promise<QrSignIn> =>
      (await qrSignIns()).pollQrSignIn(computer, params),

    'apps.serviceAuthLogout': async (computer: Computer, params: { pluginId: string }): Promise<Done> =>
      (await qrSignIns()).signOut(computer, params),
  },
} satisfies FeatureModule
