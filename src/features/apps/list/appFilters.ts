// What the apps' list is narrowed to, besides the words that are searched for.
import type { AppItem, AppShelfKey, PluginOrigin } from '@/tarn/apps/records'
import type { AppsTab, ConnectorStatusFilter, SkillScopeFilter } from '../appListings'

export interface AppListFilters {
  tab: AppsTab
  /** On the first tab: one shelf alone, or what comes with Tarn. */
  shelf: AppShelfKey | null
  officialOnly: boolean
  pluginOrigin: PluginOrigin | null
  skillScope: SkillScopeFilter
  connectorStatus: ConnectorStatusFilter
}

/** Another tab begins anew. */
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
