// What screens can ask of the computer's apps, connectors, plugins and skills. How it is done is read when it is
// first asked for: the start has no use for it.
import type { Computer } from '../adapter/computer'
import type { FeatureModule } from '../adapter/featureModule'
import type {
  AddConnectorResult,
  AppDetail,
  AppRef,
  AppSignInMethod,
  AppSource,
  AppsListing,
  ConnectAppResult,
  ConnectorSetup,
  CustomConnectorRequest,
} from '../apps/records'
import type { BeginQrSignInResponse, QrSignInStatus, ServicePluginAuthStatus } from '../apps/shapes'
import type { EmptyResponse } from '../link/checkedLink'
import { unreachableError } from '../link/failures'

interface ProjectParams {
  projectId?: string
}

/** Without a provider, Codex is meant. */
interface ProviderParams extends ProjectParams {
  provider?: string
}

/** A browser has it from the computer: nothing was asked when that is away. */
const loadCode = <Code>(code: Promise<Code>): Promise<Code> =>
  code.catch(() => {
    throw unreachableError()
  })
const loadChanges = () => loadCode(import('../apps/changes'))
const loadMarketplaces = () => loadCode(import('../apps/marketplaces'))
const loadQrSignIns = () => loadCode(import('../apps/qrSignIns'))

export const pluginsModule = {
  methods: {
    'apps.list': async (
      computer: Computer,
      params: { source: AppSource } & ProjectParams,
    ): Promise<AppsListing> =>
      (await loadCode(import('../apps/appsListing'))).fetchAppsListing(computer, params),

    'apps.detail': async (
      computer: Computer,
      params: { ref: AppRef; signIn?: AppSignInMethod; connected?: boolean } & ProjectParams,
    ): Promise<AppDetail> => (await loadCode(import('../apps/itemDetail'))).fetchItemDetail(computer, params),

    // ---- Connecting

    'apps.connectorSetup': async (computer: Computer): Promise<ConnectorSetup> =>
      (await loadCode(import('../apps/appQueries'))).connectorSetup(computer),

    'apps.addConnector': async (
      computer: Computer,
      params: { request: CustomConnectorRequest },
    ): Promise<AddConnectorResult> => (await loadChanges()).addConnector(computer, params),

    /** `values` are those of the item's fields by their names; `seen` is what a plugin's page says that it brings. */
    'apps.connect': async (
      computer: Computer,
      params: { ref: AppRef; values?: Readonly<Record<string, string>>; seen?: AppDetail } & ProjectParams,
    ): Promise<ConnectAppResult> => (await loadChanges()).connectItem(computer, params),

    'apps.disconnect': async (
      computer: Computer,
      params: { ref: AppRef } & ProjectParams,
    ): Promise<EmptyResponse> => (await loadChanges()).disconnectItem(computer, params),

    /** Plugins and skills can be turned off without being taken away. `seen` is what the page says of what is turned on. */
    'apps.setEnabled': async (
      computer: Computer,
      params: { ref: AppRef; enabled: boolean; seen?: AppDetail } & ProjectParams,
    ): Promise<EmptyResponse> => (await loadChanges()).setItemEnabled(computer, params),

    /** Tells the computer whether it may suggest the plugin again. */
    'apps.dismissSuggestion': async (
      computer: Computer,
      params: { pluginId: string; dismissed: boolean },
    ): Promise<EmptyResponse> => (await loadChanges()).dismissSuggestion(computer, params),

    // ---- Marketplaces

    'apps.addMarketplace': async (
      computer: Computer,
      params: { source: string; refName?: string | null } & ProviderParams,
    ): Promise<EmptyResponse> => (await loadMarketplaces()).addMarketplace(computer, params),

    /** Without a name, all of them. */
    'apps.upgradeMarketplace': async (
      computer: Computer,
      params: { marketplaceName?: string } & ProviderParams,
    ): Promise<EmptyResponse> => (await loadMarketplaces()).upgradeMarketplace(computer, params),

    'apps.removeMarketplace': async (
      computer: Computer,
      params: { marketplaceName: string } & ProviderParams,
    ): Promise<EmptyResponse> => (await loadMarketplaces()).removeMarketplace(computer, params),

    // ---- Services that are signed in to with a QR code

    'apps.serviceAuthStatus': async (
      computer: Computer,
      params: { pluginId: string },
    ): Promise<ServicePluginAuthStatus> => (await loadQrSignIns()).fetchServiceAuthStatus(computer, params),

    /** `force` asks for a new code though the last one still holds. */
    'apps.serviceQrBegin': async (
      computer: Computer,
      params: { pluginId: string; force?: boolean },
    ): Promise<BeginQrSignInResponse> => (await loadQrSignIns()).beginQrSignIn(computer, params),

    'apps.serviceQrPoll': async (computer: Computer, params: { pluginId: string }): Promise<QrSignInStatus> =>
      (await loadQrSignIns()).pollQrSignIn(computer, params),

    'apps.serviceAuthLogout': async (
      computer: Computer,
      params: { pluginId: string },
    ): Promise<EmptyResponse> => (await loadQrSignIns()).signOutOfService(computer, params),
  },
} satisfies FeatureModule
