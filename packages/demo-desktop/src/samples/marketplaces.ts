// Sample marketplaces of the agents, and the plugins that they offer.
import {
  TARN_PLUGIN_CATALOG,
  TARN_PLUGIN_CATALOG_FEATURED_PLUGIN_IDS,
  TARN_PLUGIN_CATALOG_MARKETPLACE_DISPLAY_NAME,
  TARN_PLUGIN_CATALOG_MARKETPLACE_NAME,
  tarnPluginCatalogPluginId,
} from '@tarn/shared/pluginCatalog'
import { DEMO_HOME_FOLDER } from '../machine/demoDisk.ts'

/**
 * Used for catalogue entries, bundled plugins, handwritten samples and plugins that an upgrade
 * adds. Only the name, title, description and category are certain to be there; readers need a
 * fallback for everything else.
 */
export interface SamplePlugin {
  /**
   * For catalogue plugins, the id that decides whether they are featured is derived from this
   * name. `bundledPlugin` also uses it as the name of the plugin's only skill.
   */
  name: string
  /**
   * The readable counterpart of `name`. Catalogue plugins take it from their `displayName`.
   */
  title: string
  description: string
  /** Long description, shown on the plugin's own page. */
  about?: string
  /**
   * Free text rather than a fixed set, so the compiler won't notice a misspelt category.
   */
  category: string
  /**
   * Absent for all plugins of the `official` marketplace, so it can't be relied on for display or
   * grouping.
   */
  developer?: string
  keywords?: string[]
  capabilities?: string[]
  /**
   * A plugin can bring several, as `code-review` does with two, or leave the list out, as
   * `voice-memos` does.
   */
  skills?: string[]
  /**
   * Names aren't unique to a plugin: `lamp-tools` and `ship-spotter` come from different
   * marketplaces and both list `harbour`. Removing one plugin therefore doesn't mean that nothing
   * else refers to the server. For catalogue plugins the list is copied, so changing it leaves the
   * shared catalogue constant as it was.
   */
  servers?: string[]
  /** Hosted apps that the plugin uses. */
  apps?: string[]
  /**
   * True or absent, never false. The catalogue keeps to this by spreading the result of a
   * condition: spreading `false` adds no property at all.
   */
  featured?: true
  /** The state until the user changes it. Default: not installed. */
  start?: 'on' | 'off'
  /**
   * Separate from `start`, which holds the initial state. `bundledPlugin` sets both, to
   * `INSTALLED_BY_DEFAULT` and `on`; `voice-memos` has only `NOT_AVAILABLE`; most other samples
   * have no policy.
   */
  installPolicy?: 'INSTALLED_BY_DEFAULT' | 'NOT_AVAILABLE'
}

/**
 * The built-in marketplaces are complete objects. Those in `sampleMarketplacesBySource` lack
 * `provider`, so the code that adds one must supply it, depending on the agent it is added to.
 */
export interface PluginMarketplace {
  /**
   * Doesn't identify a marketplace by itself: three of the built-in ones belong to `codex`.
   */
  provider: string
  /**
   * Upgrades are found by this name, not by the source that the user enters. The source
   * `harbour/plugins` has the name `harbour-plugins`, and its upgrade is stored under the latter.
   * `lighthouse` has no entry there, so looking up its upgrade gives undefined.
   */
  name: string
  displayName: string
  /** Path of the marketplace on this computer. Null if it isn't stored here. */
  path: string | null
  /**
   * May be empty, as in `openai-curated`. These arrays belong to constants that live as long as
   * the module, so copy them before adding an upgrade's plugins; pushing into them would change
   * the samples for every other user of this module.
   */
  plugins: SamplePlugin[]
}

/**
 * Fills in what the bundled plugins have in common. `tarn-canvas`, for example, becomes an
 * installed plugin that is switched on, with the single skill `tarn-canvas`. It must stay above
 * `builtInMarketplaces`, which calls it while the module loads, when a constant declared further
 * down couldn't be used yet.
 */
const bundledPlugin = (name: string, title: string, description: string, category: string): SamplePlugin => ({
  name,
  title,
  description,
  category,
  developer: 'Tarn',
  installPolicy: 'INSTALLED_BY_DEFAULT',
  start: 'on',
  skills: [name],
})

/**
 * The plugin catalogue that is built into the app. Its plugins can be installed but have no effect, because nothing is
 * downloaded.
 */
const catalog: PluginMarketplace = {
  provider: 'codex',
  name: TARN_PLUGIN_CATALOG_MARKETPLACE_NAME,
  displayName: TARN_PLUGIN_CATALOG_MARKETPLACE_DISPLAY_NAME,
  path: `${DEMO_HOME_FOLDER}/.cache/tarn/catalog`,
  plugins: TARN_PLUGIN_CATALOG.map(
    ({ name, displayName, description, category, developerName, mcpServers }) => ({
      name,
      title: displayName,
      description,
      category,
      developer: developerName,
      servers: [...mcpServers],
      ...(TARN_PLUGIN_CATALOG_FEATURED_PLUGIN_IDS.includes(tarnPluginCatalogPluginId(name)) && {
        featured: true,
      }),
    }),
  ),
}

/** These marketplaces come with the agents and can't be removed or upgraded. */
export const builtInMarketplaces: readonly PluginMarketplace[] = [
  catalog,
  {
    provider: 'claudeAgent',
    name: 'official',
    displayName: 'Official plugins',
    path: null,
    plugins: [
      {
        name: 'code-review',
        title: 'Code Review',
        description: 'Reads your changes with fresh eyes and says what it would do differently.',
        about: 'Reviews a branch for four things: does it work, is it safe, is it fast, is it readable.',
        category: 'Coding',
        capabilities: ['Reads changes', 'Comments on lines'],
        skills: ['review-changes', 'review-security'],
        featured: true,
        start: 'on',
      },
      {
        name: 'party-planner',
        title: 'Party Planner',
        description: 'Finds an evening that suits everybody and writes the invitations.',
        category: 'Lifestyle',
        skills: ['find-an-evening'],
        apps: ['calendar', 'gmail'],
        featured: true,
      },
      {
        name: 'data-notebook',
        title: 'Data Notebook',
        description: 'Ask questions about your data and get charts.',
        category: 'Data & Analytics',
        skills: ['ask-a-table'],
        servers: ['notebook'],
      },
      {
        name: 'web-research',
        title: 'Web Research',
        description: 'Long questions, answered with sources.',
        category: 'Research',
        skills: ['research', 'check-sources'],
        featured: true,
      },
      {
        name: 'invoice-clerk',
        title: 'Invoice Clerk',
        description: 'Writes invoices and keeps an eye on those that are late.',
        category: 'Finance',
        skills: ['write-an-invoice'],
      },
      {
        name: 'voice-memos',
        title: 'Voice Memos',
        description: 'Turns recordings into notes. Not available for this computer yet.',
        category: 'Productivity',
        installPolicy: 'NOT_AVAILABLE',
      },
    ],
  },
  {
    provider: 'codex',
    name: 'openai-curated',
    displayName: 'Curated plugins',
    path: null,
    plugins: [],
  },
  {
    provider: 'codex',
    name: 'tarn-bundled',
    displayName: 'Comes with Tarn',
    path: `${DEMO_HOME_FOLDER}/.cache/tarn/bundled`,
    plugins: [
      bundledPlugin(
        'tarn-imagegen',
        'Image Generation',
        'Create and edit pictures in any chat.',
        'Creativity',
      ),
      bundledPlugin('tarn-videogen', 'Video Generation', 'Make short films in any chat.', 'Creativity'),
      bundledPlugin(
        'tarn-canvas',
        'Tarn Canvas',
        'Pictures and films side by side on one canvas.',
        'Creativity',
      ),
      bundledPlugin(
        'tarn-plugin-creator',
        'Plugin Creator',
        'Create and validate plugins and skills',
        'Developer Tools',
      ),
    ],
  },
]

/** Marketplaces that the user can add, by source. Their plugins are defined here, so nothing is downloaded or run. */
export const sampleMarketplacesBySource: Readonly<Record<string, Omit<PluginMarketplace, 'provider'>>> = {
  'lighthouse/plugins': {
    name: 'lighthouse',
    displayName: 'Lighthouse workspace',
    path: `${DEMO_HOME_FOLDER}/lighthouse/.agents/plugins`,
    plugins: [
      {
        name: 'lamp-tools',
        title: 'Lamp Tools',
        description: 'Dim, test and log the lamp from any chat of this project.',
        category: 'Engineering',
        developer: 'Lighthouse crew',
        servers: ['harbour'],
        skills: ['dim-the-lamp'],
        start: 'off',
      },
    ],
  },
  'lighthouse/almanac': {
    name: 'almanac',
    displayName: 'Almanac',
    path: `${DEMO_HOME_FOLDER}/.plugins/almanac`,
    plugins: [
      {
        name: 'sun-and-moon',
        title: 'Sun and Moon',
        description: 'When they rise and set, anywhere and on any day.',
        category: 'Research',
        developer: 'The keepers',
        skills: ['sun-and-moon'],
        start: 'on',
      },
    ],
  },
  'harbour/plugins': {
    name: 'harbour-plugins',
    displayName: 'Harbour plugins',
    path: `${DEMO_HOME_FOLDER}/.plugins/harbour`,
    plugins: [
      {
        name: 'ship-spotter',
        title: 'Ship Spotter',
        description: 'Identifies every ship in sight and says where it’s going.',
        category: 'Travel',
        developer: 'Harbour office',
        servers: ['harbour'],
        skills: ['name-a-ship'],
      },
      {
        name: 'fog-horn',
        title: 'Fog Horn',
        description: 'Says when the horn should sound, and why.',
        category: 'Engineering',
        developer: 'Harbour office',
        skills: ['fog-horn'],
      },
    ],
  },
}

/** Plugins that an upgrade adds, by the name of their marketplace. */
export const pluginsAddedByMarketplaceUpgrade: Readonly<Record<string, SamplePlugin[]>> = {
  almanac: [
    {
      name: 'old-calendars',
      title: 'Old Calendars',
      description: 'Converts the dates in old logs to today’s calendar.',
      category: 'Research',
      developer: 'The keepers',
    },
  ],
  'harbour-plugins': [
    {
      name: 'buoy-keeper',
      title: 'Buoy Keeper',
      description: 'Lists the buoys that need painting this year.',
      category: 'Productivity',
      developer: 'Harbour office',
    },
  ],
}
