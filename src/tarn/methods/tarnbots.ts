// What screens can ask of the computer's Tarnbots.

import type { Computer } from '../adapter/computer'
import type { FeatureModule } from '../adapter/featureModule'
import type { TarnbotChanges } from '../adapter/records'
import { unavailable } from '../adapter/unavailable'

type Nothing = Record<never, never>

export const tarnbotModule = {
  methods: {
    /** Provisional: this phone can't change Tarnbots yet, and says so. */
    'tarnbot.update': (_: Computer, __: { tarnbotId: string } & TarnbotChanges): Promise<Nothing> =>
      Promise.reject(unavailable()),
  },
} satisfies FeatureModule
