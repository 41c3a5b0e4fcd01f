// One adapter for each paired computer, however many screens speak to it.
import type { TextKey } from '@/i18n'
import { UserFacingError } from '@/i18n/failures/userFacingError'
import { clearConversationCache } from '../conversation/buildConversation'
import type { LinkCredentials } from '../link/desktopLink'
import { type AdapterServices, type GetFeatureModules, TarnAdapter } from './tarnAdapter'

export const NOT_PAIRED_TEXT: TextKey = 'Pair this phone with your computer first.'

/** What a pairing is to the registry. */
interface PairingIdentity {
  readonly identity: LinkCredentials
}

export class ComputerAdapterRegistry {
  /** By origin and bearer. */
  private readonly adapters = new Map<string, TarnAdapter>()
  /** These very objects are refused from then on; pairing anew makes a new one. */
  private readonly released = new WeakSet<PairingIdentity>()
  private readonly phone: AdapterServices
  private readonly getFeatureModules: GetFeatureModules

  constructor(phone: AdapterServices, getFeatureModules: GetFeatureModules) {
    this.phone = phone
    this.getFeatureModules = getFeatureModules
  }

  /** The first call opens the link to the computer. */
  adapterFor(pairing: PairingIdentity): TarnAdapter {
    if (this.released.has(pairing)) throw new UserFacingError(NOT_PAIRED_TEXT)
    const key = keyOf(pairing)
    const known = this.adapters.get(key)
    if (known) return known
    const { origin, bearer } = pairing.identity
    const adapter = new TarnAdapter({ origin, bearer }, this.phone, this.getFeatureModules)
    this.adapters.set(key, adapter)
    return adapter
  }

  releaseAdapter(pairing: PairingIdentity): void {
    this.released.add(pairing)
    this.resetAdapter(pairing)
  }

  /** With all that it has read. The next one begins anew. */
  resetAdapter(pairing: PairingIdentity): void {
    const key = keyOf(pairing)
    this.adapters.get(key)?.dispose()
    this.adapters.delete(key)
    clearConversationCache()
  }
}

function keyOf({ identity }: PairingIdentity): string {
  return `${identity.origin}\n${identity.bearer}`
}
