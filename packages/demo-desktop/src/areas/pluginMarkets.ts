// Plugins of the agents: the marketplaces they come from, and which are installed and on.
import type { Memory } from '../keep.ts'
import type { Disk } from '../machine/disk.ts'
import {
  knownSources,
  type Marketplace,
  marketplacesOfAgents,
  newPlugins,
  type SamplePlugin,
} from '../samples/marketplaces.ts'
import type { Area, Caller } from '../service/area.ts'
import { type Fields, fieldsOf, numberOr, optionalFlag, optionalText, text } from '../service/fields.ts'
import { Refusal } from '../service/refusal.ts'
import { iconAddress } from './appIcons.ts'
import type { HostedApps } from './hostedApps.ts'
import { checkFolder } from './skills.ts'

/** Agents that know plugins at all. */
const WITH_PLUGINS: ReadonlySet<string> = new Set(['claudeAgent', 'codex'])
/**
 * Checked when a marketplace is added, and not stored with it.
 */
const REFS: ReadonlySet<string> = new Set(['main', 'v1'])

/**
 * The value kept in storage. It holds whole copies of the added marketplaces, including their
 * plugins, so later additions to the samples reach them only through an upgrade.
 */
interface Plugins {
  /**
   * The source is kept as the request gave it, apart from surrounding spaces, not in its shortened
   * form.
   */
  added: (Marketplace & { source: string })[]
  /** By agent and plugin id; what is not in here is as it came. */
  states: Record<string, 'on' | 'off' | 'none'>
}

/**
 * Answers requests about plugins from the kept value. Each change records a new object instead of
 * altering the current one, and the helpers read kept.now afresh on each call, so they see the
 * latest change.
 */
export function pluginMarketsArea(memory: Memory, disk: Disk, apps: HostedApps): Area {
  // Both initial marketplaces belong to claudeAgent; codex starts with its built-in ones alone.
  // The two names must exist in knownSources, or marketplaceFrom throws while the initial value is
  // being made.
  const kept = memory.value<Plugins>('plugin-markets', () => ({
    added: ['lighthouse/plugins', 'lighthouse/almanac'].map(each => marketplaceFrom('claudeAgent', each)),
    states: {},
  }))

  // Built-in marketplaces come first, so they win in lookups that stop at the first match.
  const marketplacesOf = (provider: string): readonly Marketplace[] =>
    [...marketplacesOfAgents, ...kept.now.added].filter(each => each.provider === provider)
  // A recorded state beats the plugin's own start value. If a plugin starts as "on" and was
  // uninstalled, the recorded "none" is returned, because ?? passes over only null and undefined.
  const stateOf = (provider: string, id: string, { start }: SamplePlugin) =>
    kept.now.states[`${provider} ${id}`] ?? start ?? 'none'
  // The key must be built exactly as in stateOf. The agent is part of it, so the same plugin id
  // can be on for one agent and off for another.
  const setState = (provider: string, id: string, state: 'on' | 'off' | 'none') =>
    kept.record({ ...kept.now, states: { ...kept.now.states, [`${provider} ${id}`]: state } })

  const summary = (marketplace: Marketplace, plugin: SamplePlugin, caller: Caller) => {
    const id = idOf(marketplace, plugin)
    // Three states become two flags: "on" is installed and enabled, "off" is installed but not
    // enabled, and "none" is neither.
    const state = stateOf(marketplace.provider, id, plugin)
    const { name, title, description, category, developer, keywords = [], capabilities = [] } = plugin
    return {
      id,
      name,
      installed: state !== 'none',
      enabled: state === 'on',
      installPolicy: plugin.installPolicy ?? 'AVAILABLE',
      availability: plugin.installPolicy === 'NOT_AVAILABLE' ? 'UNAVAILABLE' : 'AVAILABLE',
      keywords,
      interface: {
        displayName: title,
        shortDescription: description,
        ...(developer && { developerName: developer }),
        category,
        capabilities,
        logoUrl: iconAddress(caller, name),
        websiteUrl: `https://plugins.example.com/${name}`,
      },
    }
  }
  /** The plugin that a request names by its marketplace and its name. */
  const asked = (payload: Fields) => {
    const provider = providerOf(payload)
    const path = optionalText(payload, 'marketplacePath')
    const remote = optionalText(payload, 'remoteMarketplaceName')
    // Both sides are true when both fields are missing and false when both are given, so either
    // case is refused and exactly one field remains.
    if (!path === !remote) throw new Refusal('Give either "marketplacePath" or "remoteMarketplaceName".')
    // A marketplace that has a path can be reached only by that path. The remote name matches just
    // those whose path is null, even if another has the same name.
    const marketplace = marketplacesOf(provider).find(each =>
      path ? each.path === path : each.path === null && each.name === remote,
    )
    const name = text(payload, 'pluginName')
    const plugin = marketplace?.plugins.find(each => each.name === name)
    if (!marketplace || !plugin) throw new Refusal(`There is no plugin ${name}.`, { code: 'NOT_FOUND' })
    return { provider, marketplace, plugin }
  }
  /** The installed plugin that a request names by its id. */
  const installed = (payload: Fields) => {
    const provider = providerOf(payload)
    const id = text(payload, 'pluginId')
    // The search goes on when a matching plugin isn't installed, so a plugin that exists but has
    // the state "none" ends in the same refusal as an unknown id.
    for (const marketplace of marketplacesOf(provider)) {
      const plugin = marketplace.plugins.find(each => idOf(marketplace, each) === id)
      if (plugin && stateOf(provider, id, plugin) !== 'none') return { provider, id, plugin }
    }
    throw new Refusal('This plugin is not installed.', { code: 'NOT_FOUND' })
  }
  const added = (provider: string, name: string) => {
    // Returns the stored object itself, not a copy. Upgrading and removing rely on this, as they
    // find the entry again by identity.
    const marketplace = kept.now.added.find(each => each.provider === provider && each.name === name)
    if (marketplace) return marketplace
    // Added marketplaces with this name were ruled out above, so a match here can only be a
    // built-in one.
    const isBuiltIn = marketplacesOf(provider).some(each => each.name === name)
    throw new Refusal(
      isBuiltIn ? `${name} comes with the agent and can’t be changed.` : `There is no marketplace ${name}.`,
    )
  }
  const providerOf = (payload: Fields) => {
    const provider = text(payload, 'provider')
    // The folder is checked before the agent, so a request with both wrong reports the folder.
    checkFolder(disk, optionalText(payload, 'cwd'))
    if (!WITH_PLUGINS.has(provider)) throw new Refusal('This agent doesn’t support plugins.')
    return provider
  }

  return {
    requests: {
      'provider.getComposerCapabilities': payload => ({
        supportsPluginDiscovery: WITH_PLUGINS.has(text(payload, 'provider')),
      }),
      'provider.listPlugins'(payload, caller) {
        const provider = providerOf(payload)
        // The limit applies to each marketplace separately and not to the featured ids. With a
        // limit of 2, a marketplace of five plugins lists its first two, yet a featured fifth one
        // still appears in featuredPluginIds. Without a limit, slice up to Infinity returns
        // everything.
        const limit = numberOr(fieldsOf(payload.catalog), 'limit', Number.POSITIVE_INFINITY)
        const marketplaces = marketplacesOf(provider)
        return {
          marketplaces: marketplaces.map(marketplace => ({
            name: marketplace.name,
            path: marketplace.path,
            interface: { displayName: marketplace.displayName },
            plugins: marketplace.plugins.slice(0, limit).map(plugin => summary(marketplace, plugin, caller)),
          })),
          marketplaceLoadErrors: [],
          featuredPluginIds: marketplaces.flatMap(marketplace =>
            marketplace.plugins.filter(({ featured }) => featured).map(plugin => idOf(marketplace, plugin)),
          ),
        }
      },
      'provider.readPlugin'(payload, caller) {
        const { marketplace, plugin } = asked(payload)
        const named = (names: readonly string[] = []) => names.map(name => ({ name }))
        return {
          plugin: {
            description: plugin.about ?? plugin.description,
            summary: summary(marketplace, plugin, caller),
            skills: named(plugin.skills),
            apps: named(plugin.apps),
            mcpServers: plugin.servers ?? [],
          },
        }
      },
      'provider.installPlugin'(payload, caller) {
        const { provider, marketplace, plugin } = asked(payload)
        if (plugin.installPolicy === 'NOT_AVAILABLE')
          throw new Refusal(`${plugin.title} isn’t available for this computer.`)
        // The plugin is switched on before its apps are looked at, so it counts as installed even
        // while some still need a sign-in. Installing one that is off turns it on again.
        setState(provider, idOf(marketplace, plugin), 'on')
        const appsNeedingAuth = (plugin.apps ?? [])
          .filter(slug => !apps.isConnected(slug))
          .map(slug => ({ name: apps.nameOf(slug), installUrl: apps.signInTo(slug, caller) }))
        return { appsNeedingAuth }
      },
      'provider.uninstallPlugin'(payload) {
        const { provider, id, plugin } = installed(payload)
        if (plugin.installPolicy === 'INSTALLED_BY_DEFAULT')
          throw new Refusal(`${plugin.title} comes with Tarn. You can turn it off.`)
        // "none" is recorded instead of removing the entry; otherwise a plugin with its own start
        // value would return to that.
        setState(provider, id, 'none')
      },
      'provider.setPluginEnabled'(payload) {
        const { provider, id } = installed(payload)
        const enabled = optionalFlag(payload, 'enabled')
        // Compares with undefined because false is a valid answer here and means turning the
        // plugin off.
        if (enabled === undefined) throw new Refusal('"enabled" must be true or false.')
        setState(provider, id, enabled ? 'on' : 'off')
      },
      'provider.addMarketplace'(payload) {
        const provider = providerOf(payload)
        const source = text(payload, 'source').trim()
        const refName = optionalText(payload, 'refName')
        // The field has to be present: a missing one is undefined, which isn't equal to null and
        // is refused too.
        if (payload.sparsePaths !== null) throw new Refusal('"sparsePaths" must be null.')
        const marketplace = marketplaceFrom(provider, source)
        if (refName && !REFS.has(refName)) throw new Refusal(`${source} has no branch or tag ${refName}.`)
        // Names must be unique within an agent because plugin ids are made from them. The same
        // source can still be added for the other agent.
        if (marketplacesOf(provider).some(({ name }) => name === marketplace.name))
          throw new Refusal(`${marketplace.displayName} has already been added.`)
        kept.record({ ...kept.now, added: [...kept.now.added, marketplace] })
        return { marketplaceName: marketplace.name }
      },
      'provider.upgradeMarketplace'(payload) {
        const provider = providerOf(payload)
        const name = optionalText(payload, 'marketplaceName')
        // Without a name, all added marketplaces of this agent are upgraded. The array holds the
        // objects currently stored, which is why includes can recognise them below. Its names are
        // returned even for marketplaces that gained nothing.
        const upgraded = name
          ? [added(provider, name)]
          : kept.now.added.filter(each => each.provider === provider)
        kept.record({
          ...kept.now,
          added: kept.now.added.map(each => (upgraded.includes(each) ? withNews(each) : each)),
        })
        return { upgraded: upgraded.map(each => each.name) }
      },
      'provider.removeMarketplace'(payload) {
        const gone = added(providerOf(payload), text(payload, 'marketplaceName'))
        // Only the marketplace goes; the recorded plugin states stay. If it is added again, its
        // plugins have the same ids and take up their earlier states.
        kept.record({ ...kept.now, added: kept.now.added.filter(each => each !== gone) })
        return { marketplaceName: gone.name }
      },
    },
  }
}

const idOf = ({ name: marketplace }: Marketplace, { name }: SamplePlugin) => `${name}@${marketplace}`

/** "owner/name", or the address of such a repository. */
function marketplaceFrom(provider: string, source: string): Plugins['added'][number] {
  // Cuts off the https prefix with the host, then an ending ".git", "/" or ".git/". For example,
  // "lighthouse/plugins.git/" becomes "lighthouse/plugins".
  const slug = source.replace(/^https:\/\/[\w.-]+\//, '').replace(/(\.git)?\/?$/, '')
  if (!/^[\w.-]+\/[\w.-]+$/.test(slug)) throw new Refusal(`${source} isn’t a marketplace.`)
  const known = Object.hasOwn(knownSources, slug) ? knownSources[slug] : undefined
  if (!known) {
    throw new Refusal(`This demo works offline. Try one of these: ${Object.keys(knownSources).join(', ')}.`)
  }
  // The provider comes after the spread, so the requested agent replaces any agent named in the
  // sample.
  return { ...known, provider, source }
}

function withNews(marketplace: Plugins['added'][number]): Plugins['added'][number] {
  // Plugins already present are skipped by name, so a second upgrade adds nothing and leaves no
  // duplicates.
  const known = new Set(marketplace.plugins.map(({ name }) => name))
  const news = (newPlugins[marketplace.name] ?? []).filter(({ name }) => !known.has(name))
  return { ...marketplace, plugins: [...marketplace.plugins, ...news] }
}
