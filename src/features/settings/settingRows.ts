// The rows on the first page of the settings, and those that only its search shows. The search also finds their English
// and Chinese keywords.
import type { TextKey } from '@/i18n'
import type { IconName } from '@/ui/icons/Icon'

export type SettingsSection = 'customize' | 'phone' | 'advanced'
/** Rows with a component of their own in `SettingsHomeRow.tsx`. All other rows only open a page. */
type SettingRowId =
  | 'services'
  | 'appearance'
  | 'navigationBar'
  | 'camera'
  | 'haptics'
  | 'reduceMotion'
  | 'notifications'
  | 'usage'
  | 'devices'
  | 'report'
  | 'updates'

export interface SettingsRowDefinition {
  section: SettingsSection
  label: TextKey
  icon: IconName
  page?: `/settings/${string}` | '/apps'
  id?: SettingRowId
  /** Further search terms, in lower case. */
  keywords?: readonly string[]
  /** The row only appears in search results, because its page is normally opened from another settings page. */
  searchOnly?: boolean
}

export const SETTINGS_HOME_ROWS: readonly SettingsRowDefinition[] = [
  {
    section: 'customize',
    label: 'Plugins',
    icon: 'puzzle',
    page: '/apps',
    keywords: ['connect apps', 'plugins', '应用', '插件'],
  },
  {
    section: 'customize',
    id: 'services',
    label: 'Models & agents',
    icon: 'sparkle',
    page: '/settings/services',
    keywords: ['models & agents', '模型与智能体'],
  },
  {
    section: 'customize',
    label: 'Models',
    icon: 'sparkle',
    page: '/settings/models',
    keywords: ['model', 'models', '模型'],
    searchOnly: true,
  },
  {
    section: 'phone',
    id: 'appearance',
    label: 'Appearance',
    icon: 'palette',
    page: '/settings/appearance',
    keywords: [
      'language',
      'theme',
      'appearance',
      'dark mode',
      'colour',
      'color',
      '语言',
      '主题',
      '外观',
      '深色模式',
      '颜色',
    ],
  },
  {
    section: 'phone',
    id: 'navigationBar',
    label: 'Navigation bar',
    icon: 'layers',
    keywords: ['tab bar', 'navigation bar', '标签栏', '导航栏'],
  },
  { section: 'phone', id: 'camera', label: 'Camera', icon: 'camera', keywords: ['camera', '相机'] },
  { section: 'phone', id: 'haptics', label: 'Haptics', icon: 'sparkle' },
  { section: 'phone', id: 'reduceMotion', label: 'Reduce motion', icon: 'sliders' },
  {
    section: 'phone',
    id: 'notifications',
    label: 'Notifications',
    icon: 'notifications',
    page: '/settings/notifications',
    keywords: ['notifications', 'alerts', '通知', '提醒'],
  },
  { section: 'phone', id: 'usage', label: 'Usage and limits', icon: 'effortDial', page: '/settings/usage' },
  {
    section: 'phone',
    id: 'devices',
    label: 'Connections and devices',
    icon: 'connectors',
    page: '/settings/devices',
  },
  { section: 'phone', id: 'report', label: 'Report a problem', icon: 'info' },
  {
    section: 'advanced',
    id: 'updates',
    label: 'Check for updates',
    icon: 'refresh',
    keywords: ['check for updates', 'updates', 'version', '检查更新', '更新', '版本'],
  },
  { section: 'advanced', label: 'Advanced', icon: 'settings', page: '/settings/advanced' },
  {
    section: 'advanced',
    label: 'Before Tarn acts',
    icon: 'shield',
    page: '/settings/permissions',
    keywords: ['permissions', 'before tarn acts', '权限'],
    searchOnly: true,
  },
  {
    section: 'advanced',
    label: 'Connection',
    icon: 'computer',
    page: '/settings/connection',
    keywords: ['connection', 'connections', '连接'],
    searchOnly: true,
  },
  {
    section: 'advanced',
    label: 'Library',
    icon: 'file',
    page: '/settings/library',
    keywords: ['library', 'files', '资料库', '文件'],
    searchOnly: true,
  },
]

export const SIGN_OUT_SEARCH_KEYWORDS = ['sign out', 'log out', '退出登录', '登出']

/** `query` must be trimmed and in lower case. `label` is the translated text that the row shows. */
export function matchesSearch(
  query: string,
  label: string,
  { keywords = [], searchOnly = false }: Partial<SettingsRowDefinition>,
) {
  if (!query) return !searchOnly
  return [label.toLowerCase(), ...keywords].some(text => text.includes(query))
}
