// One adapter for each paired computer, however many screens speak to it.
import type { TextKey } from '@/i18n'
import { OwnFailure } from '@/i18n/failures/ownFailure'
import { forgetConversations } from '../conversation/buildConversation'
import type { LinkCredentials } from '../link/desktopLink'
import { type AdapterFacilities, type Areas, TarnAdapter } from './tarnAdapter'

export const NOT_PAIRED: TextKey = 'Pair this phone with your computer first.'

/** What a pairing is to the registry. */
interface Paired {
  readonly identity: LinkCredentials
}

export class AdapterRegistry {
  /** By origin and bearer. */
  private readonly adapters = new Map<string, TarnAdapter>()
  /** These very objects are refused from then on; pairing anew makes a new one. */
  private readonly released = new WeakSet<Paired>()
  private readonly phone: AdapterFacilities
  private readonly areas: Areas

  constructor(phone: AdapterFacilities, areas: Areas) {
    this.phone = phone
    this.areas = areas
  }

  /** The first call opens the link to the computer. */
  adapterFor(pairing: Paired): TarnAdapter {
    if (this.released.has(pairing)) throw new OwnFailure(NOT_PAIRED)
    const key = keyOf(pairing)
    const known = this.adapters.get(key)
    if (known) return known
    const { origin, bearer } = pairing.identity
    const adapter = new TarnAdapter({ origin, bearer }, this.phone, this.areas)
    this.adapters.set(key, adapter)
    return adapter
  }

  releaseAdapter(pairing: Paired): void {
    this.released.add(pairing)
    this.forgetAdapter(pairing)
  }

  /** With all that it has read. The next one begins anew. */
  forgetAdapter(pairing: Paired): void {
    const key = keyOf(pairing)
    this.adapters.get(key)?.dispose()
    this.adapters.delete(key)
    forgetConversations()
  }
}

function keyOf({ identity }: Paired): string {
  return `${identity.origin}\n${identity.bearer}`
}
