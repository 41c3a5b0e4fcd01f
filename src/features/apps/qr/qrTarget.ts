import type { AppItem, AppLink } from '@/tarn/apps/records'
import type { ServicePluginAuthStatus } from '@/tarn/apps/shapes'

/** A service that is signed in to by scanning a code with its own app. */
export interface ServicePluginQrTarget {
  pluginId: string
  name: string
  /** Where the service explains itself. */
  docsUrl: string | null
  item: AppItem
}

/** Null for whatever is connected another way. `links` are the item's own unless more are known. */
export function qrTarget(
  item: AppItem,
  links: readonly AppLink[] = item.links,
): ServicePluginQrTarget | null {
  const { ref, signIn, name } = item
  if (ref.kind !== 'service' || signIn !== 'qr') return null
  const docsUrl = links.find(({ label }) => label === 'docs')?.url ?? null
  return { pluginId: ref.pluginId, name, docsUrl, item }
}

/** Of a sign-in that has to be renewed, agents have nothing. */
export const isSignedInToService = (status?: ServicePluginAuthStatus | null) =>
  status?.loggedIn === true && !status.reauthorizationRequired
