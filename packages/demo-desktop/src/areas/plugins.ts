// Plugins for agents: the marketplaces that offer them, and which plugins are installed and enabled.

import type { DesktopStateStorage } from '../desktopStateStorage.ts'
import type { DemoDisk } from '../machine/demoDisk.ts'
import {
  builtInMarketplaces,
  type PluginMarketplace,
  pluginsAddedByMarketplaceUpgrade,
  type SamplePlugin,
  sampleMarketplacesBySource,
} from '../samples/marketplaces.ts'
import type { ApiEndpoints, RequestingDevice } from '../service/endpoints.ts'
import {
  asJsonObjectOrEmpty,
  type JsonObject,
  readNumberFieldOrDefault,
  readOptionalBooleanField,
  readOptionalTextField,
  readTextField,
} from '../service/fields.ts'
import { RequestError } from '../service/requestError.ts'
import { appIconUrl } from './appIcons.ts'
import type { HostedAppEndpoints } from './hostedApps.ts'
import { assertFolderExists } from './skills.ts'

/** Agents that support plugins. */
const PROVIDERS_WITH_PLUGINS: ReadonlySet<string> = new Set(['claudeAgent', 'codex'])
/** The branches and tags that every marketplace has in this demo. */
const KNOWN_REFS: ReadonlySet<string> = new Set(['main', 'v1'])

/**
 * Everything about plugins that is stored. Built-in marketplaces aren't part of it and are joined
 * in on each read by marketplacesOf.
 */
interface PluginState {
  /** Marketplaces that the user added to the built-in ones. */
  added: (PluginMarketplace & { source: string })[]
  /**
   * Plugins whose state has changed, by agent and plugin id, such as "codex lamp-tools@lighthouse". All others are in
   * their initial state.
   */
  states: Record<string, 'on' | 'off' | 'none'>
}

/**
 * Serves the plugin requests of one desktop. Handlers first turn the request into a marketplace or
 * plugin through the helpers, which throw if there is none, and only then record a change, so a
 * request refused by them leaves the store as it was.
 */
export function pluginEndpoints(
  storage: DesktopStateStorage,
  disk: DemoDisk,
  apps: HostedAppEndpoints,
): ApiEndpoints {
  // The initial marketplaces go through the same lookup as those a user adds, so each must be a
  // key in sampleMarketplacesBySource. They are set up for claudeAgent alone.
  const store = storage.openValueStore<PluginState>('plugin-markets', () => ({
    added: ['lighthouse/plugins', 'lighthouse/almanac'].map(each => resolveMarketplace('claudeAgent', each)),
    states: {},
  }))

  // Read from the store on each call, so a marketplace added by one request is found by the next.
  const marketplacesOf = (provider: string): readonly PluginMarketplace[] =>
    [...builtInMarketplaces, ...store.current.added].filter(each => each.provider === provider)
  // The stored state comes first, then the state the sample starts in, then "none". A sample
  // without a start value therefore counts as not installed until someone installs it.
  const stateOf = (provider: string, id: string, { start }: SamplePlugin) =>
    store.current.states[`${provider} ${id}`] ?? start ?? 'none'
  // Copies both levels, because record gets a complete new value: leaving out the outer spread
  // would lose the added marketplaces, and leaving out the inner one the states of all other
  // plugins.
  const setState = (provider: string, id: string, state: 'on' | 'off' | 'none') =>
    store.record({ ...store.current, states: { ...store.current.states, [`${provider} ${id}`]: state } })

  const pluginSummary = (marketplace: PluginMarketplace, plugin: SamplePlugin, caller: RequestingDevice) => {
    const id = pluginIdOf(marketplace, plugin)
    // Uses the marketplace's agent, not one from the request. Both agree because marketplacesOf
    // has already filtered by agent.
    const state = stateOf(marketplace.provider, id, plugin)
    // Keywords and capabilities default to empty lists, so the response has them even when the
    // sample doesn't. A missing developer is left out of the response altogether.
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
        logoUrl: appIconUrl(caller, name),
        websiteUrl: `https://plugins.example.com/${name}`,
      },
    }
  }
  /** Finds the plugin whose marketplace and name are in the request. */
  const requestedPlugin = (payload: JsonObject) => {
    // readProvider is declared further down as a constant. That works because this helper runs
    // only when a request arrives, after pluginEndpoints has finished.
    const provider = readProvider(payload)
    const path = readOptionalTextField(payload, 'marketplacePath')
    const remote = readOptionalTextField(payload, 'remoteMarketplaceName')
    // Negation turns each field into "is missing". Two equal answers mean both or neither were
    // given: with a path and a remote name, false === false throws.
    if (!path === !remote) throw new RequestError('Give either "marketplacePath" or "remoteMarketplaceName".')
    // The path decides alone when it is given. Otherwise the name must match a marketplace that
    // has no path, so one with a path isn't found by its name here.
    const marketplace = marketplacesOf(provider).find(each =>
      path ? each.path === path : each.path === null && each.name === remote,
    )
    const name = readTextField(payload, 'pluginName')
    const plugin = marketplace?.plugins.find(each => each.name === name)
    // An unknown marketplace and an unknown plugin give the same error, which names only the
    // plugin.
    if (!marketplace || !plugin) throw new RequestError(`There is no plugin ${name}.`, { code: 'NOT_FOUND' })
    return { provider, marketplace, plugin }
  }
  /** Finds the installed plugin whose id is in the request. */
  const requestedInstalledPlugin = (payload: JsonObject) => {
    const provider = readProvider(payload)
    const id = readTextField(payload, 'pluginId')
    for (const marketplace of marketplacesOf(provider)) {
      const plugin = marketplace.plugins.find(each => pluginIdOf(marketplace, each) === id)
      // Requires a state other than "none", so a plugin that is turned off still passes and can be
      // turned on or uninstalled.
      if (plugin && stateOf(provider, id, plugin) !== 'none') return { provider, id, plugin }
    }
    throw new RequestError('This plugin is not installed.', { code: 'NOT_FOUND' })
  }
  // Gives the entry that can be changed or removed. Built-in marketplaces are refused with a
  // message of their own, so the user learns that the name is right but the marketplace is fixed.
  const findAddedMarketplace = (provider: string, name: string) => {
    const marketplace = store.current.added.find(each => each.provider === provider && each.name === name)
    if (marketplace) return marketplace
    const isBuiltIn = marketplacesOf(provider).some(each => each.name === name)
    throw new RequestError(
      isBuiltIn ? `${name} comes with the agent and can’t be changed.` : `There is no marketplace ${name}.`,
    )
  }
  /** Returns the agent that the request is about. Throws if it doesn't support plugins, or if "cwd" doesn't exist. */
  const readProvider = (payload: JsonObject) => {
    const provider = readTextField(payload, 'provider')
    // Runs before the check of the agent, so a wrong folder is reported first.
    assertFolderExists(disk, readOptionalTextField(payload, 'cwd'))
    if (!PROVIDERS_WITH_PLUGINS.has(provider)) throw new RequestError('This agent doesn’t support plugins.')
    return provider
  }

  return {
    requests: {
      'provider.getComposerCapabilities': payload => ({
        supportsPluginDiscovery: PROVIDERS_WITH_PLUGINS.has(readTextField(payload, 'provider')),
      }),
      'provider.listPlugins'(payload, caller) {
        const provider = readProvider(payload)
        // A request without a catalog or limit gets all plugins, since slice accepts Infinity as
        // its end. The limit counts per marketplace: with 3, two marketplaces can return six
        // plugins together.
        const limit = readNumberFieldOrDefault(
          asJsonObjectOrEmpty(payload.catalog),
          'limit',
          Number.POSITIVE_INFINITY,
        )
        // Read once, so that the list and the featured ids describe the same marketplaces.
        // Featured ids are taken from the full plugin lists and may name plugins that the limit
        // cut off.
        const marketplaces = marketplacesOf(provider)
        return {
          marketplaces: marketplaces.map(marketplace => ({
            name: marketplace.name,
            path: marketplace.path,
            interface: { displayName: marketplace.displayName },
            plugins: marketplace.plugins
              .slice(0, limit)
              .map(plugin => pluginSummary(marketplace, plugin, caller)),
          })),
          marketplaceLoadErrors: [],
          featuredPluginIds: marketplaces.flatMap(marketplace =>
            marketplace.plugins
              .filter(({ featured }) => featured)
              .map(plugin => pluginIdOf(marketplace, plugin)),
          ),
        }
      },
      'provider.readPlugin'(payload, caller) {
        const { marketplace, plugin } = requestedPlugin(payload)
        // The samples hold plain names, while the response needs objects: "a" becomes an object
        // whose name is "a". A plugin without skills or apps gets an empty list through the
        // default.
        const named = (names: readonly string[] = []) => names.map(name => ({ name }))
        return {
          plugin: {
            description: plugin.about ?? plugin.description,
            summary: pluginSummary(marketplace, plugin, caller),
            skills: named(plugin.skills),
            apps: named(plugin.apps),
            mcpServers: plugin.servers ?? [],
          },
        }
      },
      'provider.installPlugin'(payload, caller) {
        const { provider, marketplace, plugin } = requestedPlugin(payload)
        // Checked before the state is set, so an unavailable plugin is never recorded as installed
        // by this request.
        if (plugin.installPolicy === 'NOT_AVAILABLE')
          throw new RequestError(`${plugin.title} isn’t available for this computer.`)
        setState(provider, pluginIdOf(marketplace, plugin), 'on')
        // Starts a sign-in for each app of the plugin that isn't connected yet. The plugin is
        // already on by then; an empty list means that no sign-in is needed.
        const appsNeedingAuth = (plugin.apps ?? [])
          .filter(slug => !apps.isConnected(slug))
          .map(slug => ({ name: apps.nameOf(slug), installUrl: apps.startSignIn(slug, caller) }))
        return { appsNeedingAuth }
      },
      'provider.uninstallPlugin'(payload) {
        const { provider, id, plugin } = requestedInstalledPlugin(payload)
        // Plugins with this policy can be turned off but not removed, so their state never becomes
        // "none" through this request.
        if (plugin.installPolicy === 'INSTALLED_BY_DEFAULT')
          throw new RequestError(`${plugin.title} comes with Tarn. You can turn it off.`)
        setState(provider, id, 'none')
      },
      'provider.setPluginEnabled'(payload) {
        const { provider, id } = requestedInstalledPlugin(payload)
        const enabled = readOptionalBooleanField(payload, 'enabled')
        // An explicit check for undefined, since testing for a falsy value would also refuse the
        // request to disable a plugin.
        if (enabled === undefined) throw new RequestError('"enabled" must be true or false.')
        setState(provider, id, enabled ? 'on' : 'off')
      },
      'provider.addMarketplace'(payload) {
        const provider = readProvider(payload)
        const source = readTextField(payload, 'source').trim()
        const refName = readOptionalTextField(payload, 'refName')
        if (payload.sparsePaths !== null) throw new RequestError('"sparsePaths" must be null.')
        // Resolved before the ref is checked, so an unknown repository is reported as such even if
        // the ref is wrong as well.
        const marketplace = resolveMarketplace(provider, source)
        if (refName && !KNOWN_REFS.has(refName))
          throw new RequestError(`${source} has no branch or tag ${refName}.`)
        // Compares with built-in marketplaces too. A second one of the same name would give two
        // plugins the same id, and they would then share one stored state.
        if (marketplacesOf(provider).some(({ name }) => name === marketplace.name))
          throw new RequestError(`${marketplace.displayName} has already been added.`)
        store.record({ ...store.current, added: [...store.current.added, marketplace] })
        return { marketplaceName: marketplace.name }
      },
      'provider.upgradeMarketplace'(payload) {
        const provider = readProvider(payload)
        const name = readOptionalTextField(payload, 'marketplaceName')
        // Naming a marketplace that wasn't added throws, while leaving out the name for an agent
        // with no added ones simply gives an empty list.
        const upgraded = name
          ? [findAddedMarketplace(provider, name)]
          : store.current.added.filter(each => each.provider === provider)
        // Goes through the whole stored list, not just the upgraded part, so the marketplaces of
        // the other agent and the order are kept. Entries are recognised by identity, so they must
        // come from the current value.
        store.record({
          ...store.current,
          added: store.current.added.map(each => (upgraded.includes(each) ? withNewPlugins(each) : each)),
        })
        return { upgraded: upgraded.map(each => each.name) }
      },
      'provider.removeMarketplace'(payload) {
        const removed = findAddedMarketplace(readProvider(payload), readTextField(payload, 'marketplaceName'))
        // Compares objects rather than names, because the same marketplace may also be stored for
        // the other agent and must stay there. The states of its plugins are kept.
        store.record({ ...store.current, added: store.current.added.filter(each => each !== removed) })
        return { marketplaceName: removed.name }
      },
    },
  }
}

/**
 * The marketplace is part of the id, so plugins of the same name from two marketplaces have
 * separate states.
 */
const pluginIdOf = ({ name: marketplace }: PluginMarketplace, { name }: SamplePlugin) =>
  `${name}@${marketplace}`

/** Finds the marketplace in a repository. `source` is "owner/name" or the repository's URL. */
function resolveMarketplace(provider: string, source: string): PluginState['added'][number] {
  // The first replacement removes the protocol and host and leaves "owner/name" unchanged. The
  // second removes a closing ".git", a slash or both, so "lighthouse/almanac.git" is looked up as
  // "lighthouse/almanac".
  const slug = source.replace(/^https:\/\/[\w.-]+\//, '').replace(/(\.git)?\/?$/, '')
  // Exactly one slash must remain between two parts: "lighthouse" and "a/b/c" are both refused
  // here, before the lookup.
  if (!/^[\w.-]+\/[\w.-]+$/.test(slug)) throw new RequestError(`${source} isn’t a marketplace.`)
  const marketplace = Object.hasOwn(sampleMarketplacesBySource, slug)
    ? sampleMarketplacesBySource[slug]
    : undefined
  if (!marketplace) {
    throw new RequestError(
      `This demo works offline. Try one of these: ${Object.keys(sampleMarketplacesBySource).join(', ')}.`,
    )
  }
  // A new object, so the shared sample doesn't receive the agent and source. Both are set after
  // the spread and therefore replace fields of the same name.
  return { ...marketplace, provider, source }
}

function withNewPlugins(marketplace: PluginState['added'][number]): PluginState['added'][number] {
  const existingNames = new Set(marketplace.plugins.map(({ name }) => name))
  // The additions are listed by marketplace name, and a marketplace without any gets an empty
  // list. If it has plugins "a" and "b" and the additions are "b" and "c", only "c" is appended,
  // so upgrading again changes nothing.
  const added = (pluginsAddedByMarketplaceUpgrade[marketplace.name] ?? []).filter(
    ({ name }) => !existingNames.has(name),
  )
  return { ...marketplace, plugins: [...marketplace.plugins, ...added] }
}
