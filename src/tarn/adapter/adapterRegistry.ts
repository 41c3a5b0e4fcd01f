// Keeps one adapter for each paired computer. All screens share it.
import type { TextKey } from '@/i18n'
import { UserFacingError } from '@/i18n/failures/userFacingError'
import { clearConversationCache } from '../conversation/buildConversation'
import type { LinkCredentials } from '../link/desktopRpcLink'
import { type GetFeatureModules, TarnAdapter, type TarnAdapterDependencies } from './tarnAdapter'

export const NOT_PAIRED_TEXT: TextKey = 'Pair this phone with your computer first.'

/** The part of a pairing that the registry needs. */
interface PairingIdentity {
  readonly identity: LinkCredentials
}

export class ComputerAdapterRegistry {
  /** The keys consist of the origin and the bearer token. */
  private readonly adapters = new Map<string, TarnAdapter>()
  /** Pairings that were released and can't be used any more. Pairing again creates a new object. */
  private readonly released = new WeakSet<PairingIdentity>()
  private readonly adapterDependencies: TarnAdapterDependencies
  private readonly getFeatureModules: GetFeatureModules

  constructor(adapterDependencies: TarnAdapterDependencies, getFeatureModules: GetFeatureModules) {
    this.adapterDependencies = adapterDependencies
    this.getFeatureModules = getFeatureModules
  }

  /** The first call creates the adapter, which opens the link to the computer. */
  adapterFor(pairing: PairingIdentity): TarnAdapter {
    if (this.released.has(pairing)) throw new UserFacingError(NOT_PAIRED_TEXT)
    const key = keyOf(pairing)
    const existing = this.adapters.get(key)
    if (existing) return existing
    const { origin, bearer } = pairing.identity
    const adapter = new TarnAdapter({ origin, bearer }, this.adapterDependencies, this.getFeatureModules)
    this.adapters.set(key, adapter)
    return adapter
  }

  /** When the current connection to the computer began; 0 before the first one. */
  connectedSince(): number {
    return Math.max(0, ...[...this.adapters.values()].map(({ link }) => link.connection.since))
  }

  /** Call this when the phone is no longer paired with the computer. `adapterFor` then throws for this pairing. */
  releaseAdapter(pairing: PairingIdentity): void {
    this.released.add(pairing)
    this.disposeAdapter(pairing)
  }

  /** Disposes the adapter with everything that it has cached. The next call of `adapterFor` creates a new one. */
  disposeAdapter(pairing: PairingIdentity): void {
    const key = keyOf(pairing)
    this.adapters.get(key)?.dispose()
    this.adapters.delete(key)
    clearConversationCache()
  }
}

function keyOf({ identity }: PairingIdentity): string {
  return `${identity.origin}\n${identity.bearer}`
}
