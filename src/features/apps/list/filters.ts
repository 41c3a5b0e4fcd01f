// What the apps' list is narrowed to, besides the words that are searched for.
import type { AppItem, PluginOrigin, ShelfKey } from '@/tarn/apps/records'
import type { AppsTab, ConnectorStatus, SkillScope } from '../appListings'

export interface Filters {
  tab: AppsTab
  /** On the first tab: one shelf alone, or what comes with Tarn. */
  shelf: ShelfKey | null
  officialOnly: boolean
  pluginOrigin: PluginOrigin | null
  skillScope: SkillScope
  connectorStatus: ConnectorStatus
}

/** Another tab begins anew. */
export const filtersOf = (tab: AppsTab): Filters => ({
  tab,
  shelf: null,
  officialOnly: false,
  pluginOrigin: null,
  skillScope: 'all',
  connectorStatus: 'all',
})

const TARNS_OWN = ['tarn-bundled', 'tarn-official']

export const isFromTarn = ({ kind, marketplaceName = '', origin = 'official' }: AppItem) =>
  kind === 'plugin' && origin === 'official' && TARNS_OWN.includes(marketplaceName)
