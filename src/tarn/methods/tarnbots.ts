// What screens can ask of the computer's Tarnbots.
import type { TarnbotChanges } from '../adapter/records'
import type { TarnAdapter } from '../adapter/tarnAdapter'
import { unavailable } from '../adapter/unavailable'
import type { FeatureModule } from './featureModule'

type Nothing = Record<never, never>

export const tarnbotModule = {
  methods: {
    /** Provisional: this phone can't change Tarnbots yet, and says so. */
    'tarnbot.update': (_: TarnAdapter, __: { tarnbotId: string } & TarnbotChanges): Promise<Nothing> =>
      Promise.reject(unavailable()),
  },
} satisfies FeatureModule
