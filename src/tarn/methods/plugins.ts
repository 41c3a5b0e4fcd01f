// What screens can ask of the computer's apps, connectors and plugins.
import type { Computer } from '../adapter/computer'
import type { FeatureModule } from '../adapter/featureModule'
import { unavailable } from '../adapter/unavailable'
import type { AppRef } from '../appRef'
import { TarnRpcError } from '../link/failures'
import { anything, id, list, optional, or, record } from '../shapes/shapes'

/** What connecting leads to: either address is where the user signs in. */
export interface ConnectReply {
  url?: string
  pending?: { name: string; url?: string }[]
}

const MOST_DISMISSED = 200

const settings = record({
  officialPlugins: optional(
    record({ dismissedSuggestions: or(list(record({ pluginId: id, dismissedAt: anything })), []) }),
  ),
})

export const pluginsModule = {
  methods: {
    /** Provisional: this phone can't connect apps yet, and says so. */
    'apps.connect': (_: Computer, __: { ref: AppRef }): Promise<ConnectReply> =>
      Promise.reject(unavailable()),

    /** Tells the computer whether it may suggest the plugin again. */
    async 'apps.dismissSuggestion'(
      computer: Computer,
      { pluginId: given, dismissed }: { pluginId: string; dismissed: boolean },
    ) {
      const pluginId = given.trim()
      if (!pluginId) throw new TarnRpcError('Plugin id is required.')
      // A failure ends it here: a list that was not read would be replaced by one that forgets the others.
      const { officialPlugins } = await computer.ask('server.getSettings', {}, settings)
      const others = (officialPlugins?.dismissedSuggestions ?? []).filter(each => each.pluginId !== pluginId)
      const own = { pluginId, dismissedAt: new Date(computer.phone.clock.now()).toISOString() }
      const dismissedSuggestions = dismissed ? [own, ...others].slice(0, MOST_DISMISSED) : others
      await computer.tell('server.updateSettings', { officialPlugins: { dismissedSuggestions } })
      return { ok: true }
    },
  },
} satisfies FeatureModule
