import type { ServicePluginAuthStatus } from '@/tarn/apps/appResponseShapes'
import type { AppItem, AppLink } from '@/tarn/apps/appsListingTypes'

/** A service that the user connects by scanning a QR code with the service's own app. */
export interface ServicePluginQrTarget {
  pluginId: string
  name: string
  /** URL of the service's documentation. */
  docsUrl: string | null
  item: AppItem
}

/**
 * Returns null for items that are connected in another way. Pass `links` if more links are known than the item itself
 * contains.
 */
export function qrSignInTarget(
  item: AppItem,
  links: readonly AppLink[] = item.links,
): ServicePluginQrTarget | null {
  const { ref, signIn, name } = item
  if (ref.kind !== 'service' || signIn !== 'qr') return null
  const docsUrl = links.find(({ label }) => label === 'docs')?.url ?? null
  return { pluginId: ref.pluginId, name, docsUrl, item }
}

/** Also false if the sign-in has to be renewed, because agents can't use it then. */
export const isSignedInToService = (status?: ServicePluginAuthStatus | null) =>
  status?.loggedIn === true && !status.reauthorizationRequired
