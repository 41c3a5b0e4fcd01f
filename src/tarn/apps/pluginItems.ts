// The plugins of an agent's marketplaces as items.
import { TARN_PLUGIN_CATALOG_MARKETPLACE_NAME } from '@tarn/shared/pluginCatalog'
import { TARN_DEVELOPER_MARKETPLACE_NAME } from './official/developerPlugin'
import { TARN_OFFICIAL_MARKETPLACE_NAME } from './official/guidePlugin'
import type { AppItem, AppState, MarketplaceSource, PluginOrigin, ShelfKey } from './records'
import type { PluginListing, PluginMarketplace, PluginSummary } from './shapes'
import { ShelvesByCategory } from './shelvesByCategory'
import { hostOf, webLinks, webUrl } from './webAddress'

const PLUGIN_CATEGORY_SHELVES = new ShelvesByCategory([
  ['productivity', ['productivity']],
  ['communication', ['communication']],
  ['developer', ['developer-tools', 'coding', 'engineering']],
  ['data', ['data-&-analytics']],
  ['research', ['education-&-research', 'research']],
  ['business', ['business-&-operations']],
  ['finance', ['finance']],
  ['creativity', ['creativity', 'design']],
  ['life', ['travel', 'lifestyle']],
])

export function pluginShelf(category = ''): ShelfKey {
  return PLUGIN_CATEGORY_SHELVES.of(category) ?? 'other'
}

const BUILT_IN = /^(?:openai|codex|tarn)-[a-z\d-]+$/i
type Marketplace = Pick<PluginMarketplace, 'name' | 'path'>

/** Those that a computer lays down in a folder by itself. */
const TARNS_OWN: readonly string[] = [
  TARN_DEVELOPER_MARKETPLACE_NAME,
  TARN_OFFICIAL_MARKETPLACE_NAME,
  TARN_PLUGIN_CATALOG_MARKETPLACE_NAME,
]

/** They can't be changed. */
const isBuiltIn = (marketplace: Marketplace, among: readonly Marketplace[]) =>
  inferPluginOrigin(marketplace, among) === 'official' &&
  (BUILT_IN.test(marketplace.name.trim()) || marketplace.name.toLowerCase() === 'official')
const IN_WORKSPACE = /[\\/]\.agents[\\/]|\/\.tarn\/plugins|\\\.tarn\\plugins/i

/**
 * What lies in a folder was mostly added by somebody, who chose its name. One with a name of Tarn's is Tarn's as long as
 * no other of them has it, too.
 */
export function inferPluginOrigin({ name, path }: Marketplace, among: readonly Marketplace[]): PluginOrigin {
  if (typeof path !== 'string') return 'official'
  if (IN_WORKSPACE.test(path)) return 'workspace'
  const isAlone = among.filter(other => other.name === name).length <= 1
  return TARNS_OWN.includes(name) && isAlone ? 'official' : 'personal'
}

function pluginState({ installed, enabled, installPolicy, availability }: PluginSummary): AppState {
  if (installed) return enabled ? 'connected' : 'disabled'
  if (installPolicy === 'INSTALLED_BY_DEFAULT') return 'connected'
  return availability !== 'AVAILABLE' || installPolicy === 'NOT_AVAILABLE' ? 'unavailable' : 'available'
}

export function pluginItems(provider: string, providerLabel: string, listing: PluginListing): AppItem[] {
  const featured = new Set(listing.featuredPluginIds)
  const taken = new Set<string>()
  const items: AppItem[] = []
  for (const marketplace of listing.marketplaces) {
    // The agent's own store of apps, which the hosted apps stand for.
    if (/^\s*openai-/i.test(marketplace.name)) continue
    const origin = inferPluginOrigin(marketplace, listing.marketplaces)
    for (const plugin of marketplace.plugins) {
      if (taken.has(plugin.id)) continue
      taken.add(plugin.id)
      items.push(itemOf(plugin, { marketplace, origin, provider, providerLabel }, featured.has(plugin.id)))
    }
  }
  return items
}

interface Place {
  marketplace: PluginMarketplace
  origin: PluginOrigin
  provider: string
  providerLabel: string
}

function itemOf(
  plugin: PluginSummary,
  { marketplace, origin, provider, providerLabel }: Place,
  featured: boolean,
): AppItem {
  const { id, name, interface: shown } = plugin
  const marketplaceName = marketplace.name
  const marketplacePath = marketplace.path ?? null
  const developer = shown?.developerName?.trim() || marketplace.interface?.displayName?.trim()
  return {
    id: `plugin:${provider}:${id}`,
    kind: 'plugin',
    name: shown?.displayName?.trim() || name,
    description: shown?.shortDescription?.trim() || shown?.longDescription?.trim() || '',
    category: pluginShelf(shown?.category),
    featured,
    icon: iconOf(shown),
    state: pluginState(plugin),
    signIn: 'none',
    ref: { kind: 'plugin', provider, pluginId: id, pluginName: name, marketplacePath, marketplaceName },
    source: developer ? `${developer} · ${providerLabel}` : providerLabel,
    origin,
    marketplaceName,
    marketplacePath,
    links: webLinks({
      website: shown?.websiteUrl,
      privacy: shown?.privacyPolicyUrl,
      terms: shown?.termsOfServiceUrl,
    }),
    keywords: shown ? [...plugin.keywords, ...shown.capabilities] : plugin.keywords,
  }
}

function iconOf(shown: PluginSummary['interface']): AppItem['icon'] {
  const url = webUrl(shown?.logoUrl) ?? webUrl(shown?.composerIconUrl) ?? webUrl(shown?.logoUrlDark)
  if (url) return { url }
  const host = hostOf(shown?.websiteUrl)
  return host ? { host } : {}
}

export function marketplaceSources(
  provider: string,
  providerLabel: string,
  { marketplaces }: PluginListing,
): MarketplaceSource[] {
  return marketplaces.map(({ name, path, interface: shown, plugins }) => ({
    name,
    displayName: shown?.displayName?.trim() || name,
    path: path ?? null,
    provider,
    providerLabel,
    pluginCount: plugins.length,
    isBuiltIn: isBuiltIn({ name, path }, marketplaces),
  }))
}
