// Builds the items of the plugins in an agent's marketplaces.
import { TARN_PLUGIN_CATALOG_MARKETPLACE_NAME } from '@tarn/shared/pluginCatalog'
import { AppCategoryResolver } from './appCategoryResolver'
import type { PluginListing, PluginMarketplace, PluginSummary } from './appResponseShapes'
import type { AppItem, AppItemState, AppShelfKey, MarketplaceSource, PluginOrigin } from './appsListingTypes'
import { TARN_DEVELOPER_MARKETPLACE_NAME } from './official/developerPlugin'
import { TARN_OFFICIAL_MARKETPLACE_NAME } from './official/guidePlugin'
import { createAppLinks, hostOf, httpUrlOrNull } from './webUrls'

const PLUGIN_CATEGORY_SHELVES = new AppCategoryResolver([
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

/**
 * A missing category is looked up as an empty string. Whatever the resolver finds no shelf for
 * lands on 'other', so a plugin with a new category is still shown.
 */
export function shelfForPluginCategory(category = ''): AppShelfKey {
  return PLUGIN_CATEGORY_SHELVES.findShelf(category) ?? 'other'
}

/**
 * Has to match the whole name: "codex-tools" does, while "codex" and "my-codex-tools" don't.
 */
const BUILT_IN_NAME = /^(?:openai|codex|tarn)-[a-z\d-]+$/i
/**
 * Just the two fields that decide the origin, so marketplaceSources can pass a small object
 * instead of a whole marketplace.
 */
type Marketplace = Pick<PluginMarketplace, 'name' | 'path'>

/** Names of Tarn's own marketplaces that have a folder on the computer. */
const TARN_MARKETPLACE_NAMES: readonly string[] = [
  TARN_DEVELOPER_MARKETPLACE_NAME,
  TARN_OFFICIAL_MARKETPLACE_NAME,
  TARN_PLUGIN_CATALOG_MARKETPLACE_NAME,
]

/** Built-in marketplaces can't be upgraded or removed. */
const isBuiltIn = (marketplace: Marketplace, marketplaces: readonly Marketplace[]) =>
  inferPluginOrigin(marketplace, marketplaces) === 'official' &&
  (BUILT_IN_NAME.test(marketplace.name.trim()) || marketplace.name.toLowerCase() === 'official')
/**
 * Needs a separator on both sides of .agents, so "/home/me/app/.agents/plugins" matches but a path
 * that ends in ".agents" doesn't.
 */
const WORKSPACE_PATH = /[\\/]\.agents[\\/]|\/\.tarn\/plugins|\\\.tarn\\plugins/i

/**
 * Returns who provides a marketplace. Users can give their own marketplaces any name, so a name of Tarn's counts as
 * official only if no other marketplace has it.
 */
export function inferPluginOrigin(
  { name, path }: Marketplace,
  marketplaces: readonly Marketplace[],
): PluginOrigin {
  // A marketplace without a folder is official whatever its name is, so the checks below can rely
  // on a string.
  if (typeof path !== 'string') return 'official'
  // Comes before the name check, so a marketplace in a workspace folder stays 'workspace' even if
  // it has one of Tarn's names.
  if (WORKSPACE_PATH.test(path)) return 'workspace'
  // The list normally includes the marketplace itself, so a count of 1 means that no other has the
  // name. If two share it, both become 'personal'.
  const hasUniqueName = marketplaces.filter(other => other.name === name).length <= 1
  return TARN_MARKETPLACE_NAMES.includes(name) && hasUniqueName ? 'official' : 'personal'
}

/**
 * The order of the checks matters. What is installed comes first, so an installed plugin that is
 * turned off is 'disabled' even if its policy is 'NOT_AVAILABLE'.
 */
function pluginState({ installed, enabled, installPolicy, availability }: PluginSummary): AppItemState {
  if (installed) return enabled ? 'connected' : 'disabled'
  if (installPolicy === 'INSTALLED_BY_DEFAULT') return 'connected'
  return availability !== 'AVAILABLE' || installPolicy === 'NOT_AVAILABLE' ? 'unavailable' : 'available'
}

/**
 * Flattens the marketplaces into one list in the order of the listing, with one item per plugin
 * ID.
 */
export function pluginItems(provider: string, providerLabel: string, listing: PluginListing): AppItem[] {
  const featured = new Set(listing.featuredPluginIds)
  const listedIds = new Set<string>()
  const items: AppItem[] = []
  for (const marketplace of listing.marketplaces) {
    // Skip the agent's own app store, because the hosted apps replace it.
    if (/^\s*openai-/i.test(marketplace.name)) continue
    // Gets all marketplaces, including those skipped above, because the origin depends on whether
    // another one has the same name.
    const origin = inferPluginOrigin(marketplace, listing.marketplaces)
    for (const plugin of marketplace.plugins) {
      // The first marketplace that lists a plugin wins, and the item's origin, source and ref come
      // from it.
      if (listedIds.has(plugin.id)) continue
      listedIds.add(plugin.id)
      items.push(
        pluginItem(plugin, { marketplace, origin, provider, providerLabel }, featured.has(plugin.id)),
      )
    }
  }
  return items
}

interface PluginContext {
  marketplace: PluginMarketplace
  origin: PluginOrigin
  provider: string
  providerLabel: string
}

function pluginItem(
  plugin: PluginSummary,
  { marketplace, origin, provider, providerLabel }: PluginContext,
  featured: boolean,
): AppItem {
  const { id, name, interface: presentation } = plugin
  const marketplaceName = marketplace.name
  const marketplacePath = marketplace.path ?? null
  // Uses || because a name of only spaces is empty after trimming and has to fall through to the
  // next one. With neither name, the item's source is just the agent's label.
  const developer = presentation?.developerName?.trim() || marketplace.interface?.displayName?.trim()
  return {
    id: `plugin:${provider}:${id}`,
    kind: 'plugin',
    name: presentation?.displayName?.trim() || name,
    description: presentation?.shortDescription?.trim() || presentation?.longDescription?.trim() || '',
    category: shelfForPluginCategory(presentation?.category),
    featured,
    icon: pluginIcon(presentation),
    state: pluginState(plugin),
    signIn: 'none',
    ref: { kind: 'plugin', provider, pluginId: id, pluginName: name, marketplacePath, marketplaceName },
    source: developer ? `${developer} · ${providerLabel}` : providerLabel,
    origin,
    marketplaceName,
    marketplacePath,
    links: createAppLinks({
      website: presentation?.websiteUrl,
      privacy: presentation?.privacyPolicyUrl,
      terms: presentation?.termsOfServiceUrl,
    }),
    keywords: presentation ? [...plugin.keywords, ...presentation.capabilities] : plugin.keywords,
  }
}

function pluginIcon(presentation: PluginSummary['interface']): AppItem['icon'] {
  // Takes the first picture with a usable URL, so the dark logo is used only if both others are
  // missing or rejected.
  const url =
    httpUrlOrNull(presentation?.logoUrl) ??
    httpUrlOrNull(presentation?.composerIconUrl) ??
    httpUrlOrNull(presentation?.logoUrlDark)
  if (url) return { url }
  // Without a picture, the host of the plugin's website stands in. The icon is an empty object if
  // there is no host either.
  const host = hostOf(presentation?.websiteUrl)
  return host ? { host } : {}
}

/**
 * Unlike pluginItems, this keeps the marketplaces whose names start with "openai-" and counts
 * plugins that another marketplace lists too, so pluginCount can exceed the number of items shown.
 */
export function marketplaceSources(
  provider: string,
  providerLabel: string,
  { marketplaces }: PluginListing,
): MarketplaceSource[] {
  return marketplaces.map(({ name, path, interface: presentation, plugins }) => ({
    name,
    displayName: presentation?.displayName?.trim() || name,
    path: path ?? null,
    provider,
    providerLabel,
    pluginCount: plugins.length,
    isBuiltIn: isBuiltIn({ name, path }, marketplaces),
  }))
}
