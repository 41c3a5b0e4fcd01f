// Filters of the apps list, apart from the search text.
import type { AppItem, AppShelfKey, PluginOrigin } from '@/tarn/apps/appsListingTypes'
import type { AppsTab, ConnectorFilter, SkillScopeFilter } from '../appListings'

export interface AppListFilters {
  tab: AppsTab
  /**
   * `shelf` and `officialOnly` are the filters of the "all" tab: show only one shelf, or only the plugins that come
   * with Tarn.
   */
  shelf: AppShelfKey | null
  officialOnly: boolean
  pluginOrigin: PluginOrigin | null
  skillScope: SkillScopeFilter
  connectorStatus: ConnectorFilter
}

/** Every tab starts without filters. */
export const defaultAppFilters = (tab: AppsTab): AppListFilters => ({
  tab,
  shelf: null,
  officialOnly: false,
  pluginOrigin: null,
  skillScope: 'all',
  connectorStatus: 'all',
})

const TARN_MARKETPLACE_NAMES = ['tarn-bundled', 'tarn-official']

export const isOfficialTarnPlugin = ({ kind, marketplaceName = '', origin = 'official' }: AppItem) =>
  kind === 'plugin' && origin === 'official' && TARN_MARKETPLACE_NAMES.includes(marketplaceName)
