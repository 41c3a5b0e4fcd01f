// Benchmarks the apps page with far more entries than users have: creating its items from the computer's responses, and
// searching them after each typed letter.
import { browse } from '@/features/apps/appListings'
import {
  hostedAppConnectionsShape,
  hostedAppsShape,
  listPluginsResponseShape,
} from '@/tarn/apps/appResponseShapes'
import { appItems } from '@/tarn/apps/hostedAppItems'
import { pluginItems } from '@/tarn/apps/pluginItems'
import { readValue, type ShapeValidator } from '@/tarn/shapes/shapes'
import { compareSpeed } from './compareSpeed'

/**
 * Builds three large responses as JSON text and measures two steps of the page against parsing
 * them. The texts are also parsed once up front, so the first comparison times only the shape
 * checks and the creation of items. The second one filters such items with a query that changes on
 * each call. Both limits are shares of the parsing time: at 40 ms, 0.7 allows about 28 ms and 0.2
 * about 8 ms.
 */
const createList = <Item>(length: number, createItem: (index: number) => Item) =>
  Array.from({ length }, (_, index) => createItem(index))

const CATEGORIES = ['Email', 'CRM', 'Developer Tools', 'Analytics', 'Productivity', 'Unheard of']

const appsJson = JSON.stringify({
  toolkits: createList(1000, index => ({
    slug: `app_${index}`,
    name: `App ${index}`,
    description: `Reads, writes and searches everything in app ${index}, and says what changed.`,
    categories: [CATEGORIES[index % 6], CATEGORIES[(index + 2) % 6]],
    logoUrl: `https://logos.example.com/app_${index}.png`,
    signIn: 'managed',
    toolsCount: index % 50,
  })),
})
/**
 * The slugs advance in steps of seven, from app_0 to app_413, so each connection belongs to one of
 * the 1,000 apps above.
 */
const connectionsJson = JSON.stringify({
  connections: createList(60, index => ({
    connectionId: `c${index}`,
    toolkitSlug: `app_${index * 7}`,
    status: 'active',
    createdAt: '2026-01-01',
  })),
})
/**
 * Plugin names repeat in all ten marketplaces. Only the market in the id keeps the 600 plugins
 * distinct.
 */
const pluginsJson = JSON.stringify({
  marketplaces: createList(10, market => ({
    name: `market-${market}`,
    path: `/home/me/plugins/market-${market}`,
    interface: { displayName: `Market ${market}` },
    plugins: createList(60, index => ({
      id: `plugin-${index}@market-${market}`,
      name: `plugin-${index}`,
      installed: index % 9 === 0,
      enabled: true,
      keywords: ['harbour', 'lamp'],
      interface: {
        displayName: `Plugin ${index}`,
        shortDescription: `Does its work number ${index} well, and says so afterwards.`,
        category: CATEGORIES[index % 6],
        capabilities: ['Read', 'Write'],
        websiteUrl: `https://plugin-${market}-${index}.example.com/`,
      },
    })),
  })),
})

/** The baseline: parsing the responses, which takes about 40 ms. No list in the app can be shown without this work. */
const parseResponses = () => [appsJson, connectionsJson, pluginsJson].map(text => JSON.parse(text))
const [parsedApps, parsedConnections, parsedPlugins] = parseResponses()

function readOrThrow<Value>(shape: ShapeValidator<Value>, response: unknown): Value {
  // This check is part of the measured work. A response that doesn't fit its shape ends the run
  // instead of being timed.
  const value = readValue(shape, response, 'bench')
  if (!value) throw new Error('The answer can’t be read')
  return value
}

const createItems = () => [
  ...appItems(
    readOrThrow(hostedAppsShape, parsedApps).toolkits,
    readOrThrow(hostedAppConnectionsShape, parsedConnections).connections,
  ),
  ...pluginItems('codex', 'Codex', readOrThrow(listPluginsResponseShape, parsedPlugins)),
]

compareSpeed(
  '1,000 apps and 600 plugins become items, against their answers’ arrival',
  parseResponses,
  createItems,
  {
    maxRatio: 0.7,
  },
)

const items = createItems().slice(0, 1500)
let typedLetters = 0
// The counter runs on across calls, so the queries repeat as l, la, lam, l. Each is a prefix of
// the plugins' keyword lamp, so there are matches to find.
compareSpeed(
  'a letter in the search of 1,500, against the arrival of all',
  parseResponses,
  () => browse(items, { tab: 'all', query: ['l', 'la', 'lam'][typedLetters++ % 3] ?? '', lifeFirst: false }),
  { maxRatio: 0.2 },
)
