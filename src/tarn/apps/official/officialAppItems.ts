// Builds the items of the plugins that come with the workspace: the guide, the developer plugin and the media plugins.
// Also builds the items of the plugin catalog, for computers that don't list it themselves.

import {
  type PluginCatalogEntry,
  TARN_PLUGIN_CATALOG,
  TARN_PLUGIN_CATALOG_DEFAULT_BASE_URL,
  TARN_PLUGIN_CATALOG_MARKETPLACE_DISPLAY_NAME,
  TARN_PLUGIN_CATALOG_MARKETPLACE_NAME,
  tarnPluginCatalogIconUrl,
  tarnPluginCatalogPluginId,
} from '@tarn/shared/pluginCatalog'
import type { Language, PerLanguage } from '@/i18n'
import type { AppItem } from '../appsListingTypes'
import { shelfForPluginCategory } from '../pluginItems'
import { createAppLinks, hostOf, httpUrlOrNull } from '../webUrls'
import {
  TARN_DEVELOPER_MARKETPLACE_NAME,
  TARN_DEVELOPER_PLUGIN_COPY,
  TARN_DEVELOPER_PLUGIN_ID,
} from './developerPlugin'
import { TARN_GUIDE_PLUGIN_COPY, TARN_GUIDE_PLUGIN_ID, TARN_OFFICIAL_MARKETPLACE_NAME } from './guidePlugin'
import { TARN_MEDIA_PLUGINS } from './mediaPlugins'
import type { LocalizedText, OfficialPluginCopy } from './officialPlugin'

/** The texts of official plugins use the desktop's language keys, such as "zhCN" instead of "zh". */
const COPY_KEY_BY_LANGUAGE: PerLanguage<keyof LocalizedText> = { en: 'en', zh: 'zhCN' }

/**
 * Works for any record with `en` and `zhCN`, so it accepts the copies of one plugin as well as a
 * whole media plugin entry. For the language `zh` it reads the key `zhCN`.
 */
export const selectTextsForLanguage = <Copy>(
  copies: Readonly<Record<keyof LocalizedText, Copy>>,
  language: Language,
): Copy => copies[COPY_KEY_BY_LANGUAGE[language]]

/**
 * The fields that differ from item to item. The remaining ones get their values in `officialItem`,
 * and a caller that needs another value there overrides it on the result.
 */
type OfficialItemFields = Pick<
  AppItem,
  'id' | 'name' | 'description' | 'category' | 'state' | 'ref' | 'source' | 'keywords'
> & {
  /**
   * Declared apart from the picked fields as a required string, so no official item can be built
   * without its marketplace.
   */
  marketplaceName: string
}

/**
 * The spread comes last, so the given fields are laid over the shared defaults.
 */
const officialItem = (fields: OfficialItemFields): AppItem => ({
  kind: 'plugin',
  featured: false,
  icon: {},
  signIn: 'none',
  origin: 'official',
  marketplacePath: null,
  links: [],
  ...fields,
})

/** Creates the item of a plugin that the user can uninstall and reinstall. */
function removableItem(
  pluginId: string,
  { displayName, shortDescription, developerName }: OfficialPluginCopy,
  isInstalled: boolean,
  itemFields: Pick<OfficialItemFields, 'id' | 'category' | 'marketplaceName' | 'keywords'>,
): AppItem {
  // The `official` kind of `ref` carries only the plugin ID, with no provider or marketplace,
  // unlike the items further down.
  const item = officialItem({
    ...itemFields,
    name: displayName,
    description: shortDescription,
    state: isInstalled ? 'connected' : 'available',
    ref: { kind: 'official', pluginId },
    source: developerName,
  })
  // `officialItem` sets `featured` to false and its parameter type doesn't include that field, so
  // it is overridden afterwards.
  return { ...item, featured: true }
}

/**
 * Returns an item whether or not the plugin is installed; the flag only switches the state between
 * `connected` and `available`. An uninstalled guide can therefore still be listed and installed
 * again. The language defaults to English here, whereas the lists further down default to Chinese.
 */
export function tarnGuideOfficialAppItem(isInstalled: boolean, language: Language = 'en'): AppItem {
  return removableItem(
    TARN_GUIDE_PLUGIN_ID,
    selectTextsForLanguage(TARN_GUIDE_PLUGIN_COPY, language),
    isInstalled,
    {
      id: `plugin:tarn:${TARN_GUIDE_PLUGIN_ID}`,
      category: 'productivity',
      marketplaceName: TARN_OFFICIAL_MARKETPLACE_NAME,
      keywords: ['tarn', 'guide', 'manual', 'skills', 'plugins', 'visual', '使用手册'],
    },
  )
}

/**
 * The ID has a fixed `codex` part, while the guide has `tarn` in that place. Neither follows a
 * provider argument, so these IDs stay the same for every provider.
 */
export function tarnDeveloperOfficialAppItem(isInstalled: boolean, language: Language = 'en'): AppItem {
  return removableItem(
    TARN_DEVELOPER_PLUGIN_ID,
    selectTextsForLanguage(TARN_DEVELOPER_PLUGIN_COPY, language),
    isInstalled,
    {
      id: `plugin:codex:${TARN_DEVELOPER_PLUGIN_ID}`,
      category: 'developer',
      marketplaceName: TARN_DEVELOPER_MARKETPLACE_NAME,
      keywords: ['tarn', 'developer', 'app-builder', 'page-app', 'tarn-ui-kit', 'voice', 'Tarn 开发者'],
    },
  )
}

// ---- Always installed

export function tarnOfficialDefaultAppItems(provider = 'codex', language: Language = 'zh'): AppItem[] {
  // Builds an item that counts as connected without any check of the settings. `provider` comes
  // from the enclosing function and goes into both the item ID and `ref`.
  const bundledItem = (
    pluginName: string,
    itemFields: Pick<OfficialItemFields, 'name' | 'description' | 'category' | 'keywords'>,
  ): AppItem => {
    const marketplaceName = TARN_DEVELOPER_MARKETPLACE_NAME
    // The name and the marketplace are joined with "@", the form from which `officialPluginName`
    // cuts the bare name. With the provider `codex`, the item ID of the canvas starts with
    // `plugin:codex:tarn-canvas@`.
    const pluginId = `${pluginName}@${marketplaceName}`
    return officialItem({
      ...itemFields,
      id: `plugin:${provider}:${pluginId}`,
      state: 'connected',
      ref: { kind: 'plugin', provider, pluginId, pluginName, marketplacePath: null, marketplaceName },
      source: 'Tarn',
      marketplaceName,
    })
  }
  // Gives four items: the image, video and canvas plugins in the order of `TARN_MEDIA_PLUGINS`,
  // then the plugin creator, which has no entry in that list and so brings its own texts.
  return [
    ...TARN_MEDIA_PLUGINS.filter(plugin => plugin.defaultInstalled).map(plugin => {
      // The plugin itself is passed as the record of texts, because its `en` and `zhCN` fields
      // hold them.
      const { displayName, shortDescription } = selectTextsForLanguage(plugin, language)
      return bundledItem(plugin.name, {
        name: displayName,
        description: shortDescription,
        category: 'creativity',
        keywords: [plugin.name, plugin.kind, 'tarn'],
      })
    }),
    bundledItem('tarn-plugin-creator', {
      name: { en: 'Plugin Creator', zh: '插件创建器' }[language],
      description: { en: 'Create and validate plugins and skills', zh: '创建和校验插件与技能' }[language],
      category: 'developer',
      keywords: ['plugin-creator', 'tarn-plugin-creator', 'tarn'],
    }),
  ]
}

// ---- The catalog

export function tarnCatalogFallbackPluginItems(
  provider = 'codex',
  label = 'Tarn',
  language: Language = 'zh',
): AppItem[] {
  // Keeps the order of the catalog and gives one item for each entry. `label` only appears in the
  // source text, after the developer's name.
  return TARN_PLUGIN_CATALOG.map(entry => catalogItem(entry, provider, label, language))
}

/**
 * The state is `available` for each entry, as nothing here looks up what is installed. The Chinese
 * description falls back to the English one when it is missing or empty.
 */
function catalogItem(
  entry: PluginCatalogEntry,
  provider: string,
  label: string,
  language: Language,
): AppItem {
  const { name, category, websiteUrl } = entry
  const marketplaceName = TARN_PLUGIN_CATALOG_MARKETPLACE_NAME
  const pluginId = tarnPluginCatalogPluginId(name)
  const url = httpUrlOrNull(tarnPluginCatalogIconUrl(TARN_PLUGIN_CATALOG_DEFAULT_BASE_URL, entry))
  // The website's host is worked out only when there is no usable icon URL. The icon is therefore
  // the URL, else the host, else an empty object.
  const host = url ? null : hostOf(websiteUrl)
  // `icon` and `links` have to come after the spread, since `officialItem` has already filled them
  // with empty values that would otherwise win.
  return {
    ...officialItem({
      id: `plugin:${provider}:${pluginId}`,
      name: entry.displayName,
      description: { en: entry.description, zh: entry.zhDescription || entry.description }[language],
      category: shelfForPluginCategory(category),
      state: 'available',
      ref: { kind: 'plugin', provider, pluginId, pluginName: name, marketplacePath: null, marketplaceName },
      source: `${entry.developerName} · ${label}`,
      marketplaceName,
      keywords: [name, category, TARN_PLUGIN_CATALOG_MARKETPLACE_DISPLAY_NAME],
    }),
    icon: url ? { url } : host ? { host } : {},
    links: createAppLinks({ website: websiteUrl }),
  }
}
