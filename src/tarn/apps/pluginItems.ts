// The plugins of an agent's marketplaces as items.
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

/** They can't be changed. What lies in a folder was put there by somebody, whatever it calls itself. */
const isBuiltIn = ({ name, path }: Marketplace) =>
  typeof path !== 'string' && (BUILT_IN.test(name.trim()) || name.toLowerCase() === 'official')
const IN_WORKSPACE = /[\\/]\.agents[\\/]|\/\.tarn\/plugins|\\\.tarn\\plugins/i

export function inferPluginOrigin({ path }: Marketplace): PluginOrigin {
  if (typeof path !== 'string') return 'official'
  return IN_WORKSPACE.test(path) ? 'workspace' : 'personal'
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
    const origin = inferPluginOrigin(marketplace)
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
    isBuiltIn: isBuiltIn({ name, path }),
  }))
}
