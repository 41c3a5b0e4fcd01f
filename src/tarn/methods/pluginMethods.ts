// Methods for apps, connectors, plugins and skills. Their code is loaded on first use, because the app doesn't need it
// at startup.
import type { ComputerClient } from '../adapter/computerClient'
import type { FeatureModule } from '../adapter/computerFeatureModule'
import type {
  BeginQrSignInResponse,
  QrSignInStatus,
  ServicePluginAuthStatus,
} from '../apps/appResponseShapes'
import type {
  AddConnectorResult,
  AppDetail,
  AppRef,
  AppSignInMethod,
  AppSource,
  AppsListing,
  ConnectAppResult,
  CustomConnectorRequest,
  SignInRedirectInfo,
} from '../apps/appsListingTypes'
import { unreachableError } from '../link/requestErrors'
import type { EmptyResponse } from '../link/validatedRequests'

interface WithOptionalProjectId {
  projectId?: string
}

/** The provider defaults to Codex. */
interface MarketplaceRequestParams extends WithOptionalProjectId {
  provider?: string
}

/**
 * Waits for the code of a module. In a browser, the code comes from the computer, so a failure means that the computer
 * is unreachable.
 */
const loadCode = <Code>(code: Promise<Code>): Promise<Code> =>
  code.catch(() => {
    throw unreachableError()
  })
const loadAppItemActions = () => loadCode(import('../apps/appItemActions'))
const loadMarketplaces = () => loadCode(import('../apps/marketplaces'))
const loadQrSignIns = () => loadCode(import('../apps/qrSignIns'))

export const pluginsModule = {
  methods: {
    'apps.list': async (
      computer: ComputerClient,
      params: { source: AppSource } & WithOptionalProjectId,
    ): Promise<AppsListing> =>
      (await loadCode(import('../apps/appsListing'))).fetchAppsListing(computer, params),

    'apps.detail': async (
      computer: ComputerClient,
      params: { ref: AppRef; signIn?: AppSignInMethod; connected?: boolean } & WithOptionalProjectId,
    ): Promise<AppDetail> => (await loadCode(import('../apps/itemDetail'))).fetchItemDetail(computer, params),

    // ---- Connecting

    'apps.connectorSetup': async (computer: ComputerClient): Promise<SignInRedirectInfo> =>
      (await loadCode(import('../apps/appQueries'))).connectorSetup(computer),

    'apps.addConnector': async (
      computer: ComputerClient,
      params: { request: CustomConnectorRequest },
    ): Promise<AddConnectorResult> => (await loadAppItemActions()).addConnector(computer, params),

    /**
     * `values` contains the fields that the user filled in, by name. `seen` is the description of the plugin that the
     * user saw.
     */
    'apps.connect': async (
      computer: ComputerClient,
      params: {
        ref: AppRef
        values?: Readonly<Record<string, string>>
        seen?: AppDetail
      } & WithOptionalProjectId,
    ): Promise<ConnectAppResult> => (await loadAppItemActions()).connectItem(computer, params),

    'apps.disconnect': async (
      computer: ComputerClient,
      params: { ref: AppRef } & WithOptionalProjectId,
    ): Promise<EmptyResponse> => (await loadAppItemActions()).disconnectItem(computer, params),

    /**
     * Turns a plugin or skill on or off without uninstalling it. `seen` is the description of the item that the user
     * saw.
     */
    'apps.setEnabled': async (
      computer: ComputerClient,
      params: { ref: AppRef; enabled: boolean; seen?: AppDetail } & WithOptionalProjectId,
    ): Promise<EmptyResponse> => (await loadAppItemActions()).setItemEnabled(computer, params),

    /** Sets whether the computer may suggest the plugin again. */
    'apps.dismissSuggestion': async (
      computer: ComputerClient,
      params: { pluginId: string; dismissed: boolean },
    ): Promise<EmptyResponse> => (await loadAppItemActions()).dismissSuggestion(computer, params),

    // ---- Marketplaces

    'apps.addMarketplace': async (
      computer: ComputerClient,
      params: { source: string; refName?: string | null } & MarketplaceRequestParams,
    ): Promise<EmptyResponse> => (await loadMarketplaces()).addMarketplace(computer, params),

    /** Without a name, upgrades all marketplaces. */
    'apps.upgradeMarketplace': async (
      computer: ComputerClient,
      params: { marketplaceName?: string } & MarketplaceRequestParams,
    ): Promise<EmptyResponse> => (await loadMarketplaces()).upgradeMarketplace(computer, params),

    'apps.removeMarketplace': async (
      computer: ComputerClient,
      params: { marketplaceName: string } & MarketplaceRequestParams,
    ): Promise<EmptyResponse> => (await loadMarketplaces()).removeMarketplace(computer, params),

    // ---- Services with a QR code for signing in

    'apps.serviceAuthStatus': async (
      computer: ComputerClient,
      params: { pluginId: string },
    ): Promise<ServicePluginAuthStatus> => (await loadQrSignIns()).fetchServiceAuthStatus(computer, params),

    /** `force` requests a new code even if the last one is still valid. */
    'apps.serviceQrBegin': async (
      computer: ComputerClient,
      params: { pluginId: string; force?: boolean },
    ): Promise<BeginQrSignInResponse> => (await loadQrSignIns()).beginQrSignIn(computer, params),

    'apps.serviceQrPoll': async (
      computer: ComputerClient,
      params: { pluginId: string },
    ): Promise<QrSignInStatus> => (await loadQrSignIns()).checkQrSignIn(computer, params),

    'apps.serviceAuthLogout': async (
      computer: ComputerClient,
      params: { pluginId: string },
    ): Promise<EmptyResponse> => (await loadQrSignIns()).signOutOfService(computer, params),
  },
} satisfies FeatureModule
