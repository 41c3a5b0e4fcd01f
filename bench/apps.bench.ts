// The apps area with more to offer than anybody reads: its lists become items, and a letter searches them all.
import { browse } from '@/features/apps/appListings'
import { pluginItems } from '@/tarn/apps/pluginItems'
import { connections, pluginListing, toolkits } from '@/tarn/apps/shapes'
import { appItems } from '@/tarn/apps/toolkitItems'
import { read, type Shape } from '@/tarn/shapes/shapes'
import { compare } from './measure'

const many = <Item>(length: number, make: (place: number) => Item) =>
  Array.from({ length }, (_, place) => make(place))

const CATEGORIES = ['Email', 'CRM', 'Developer Tools', 'Analytics', 'Productivity', 'Unheard of']

const apps = JSON.stringify({
  toolkits: many(1000, place => ({
    slug: `app_${place}`,
    name: `App ${place}`,
    description: `Reads, writes and searches everything in app ${place}, and says what changed.`,
    categories: [CATEGORIES[place % 6], CATEGORIES[(place + 2) % 6]],
    logoUrl: `https://logos.example.com/app_${place}.png`,
    signIn: 'managed',
    toolsCount: place % 50,
  })),
})
const connected = JSON.stringify({
  connections: many(60, place => ({
    connectionId: `c${place}`,
    toolkitSlug: `app_${place * 7}`,
    status: 'active',
    createdAt: '2026-01-01',
  })),
})
const plugins = JSON.stringify({
  marketplaces: many(10, market => ({
    name: `market-${market}`,
    path: `/home/me/plugins/market-${market}`,
    interface: { displayName: `Market ${market}` },
    plugins: many(60, place => ({
      id: `plugin-${place}@market-${market}`,
      name: `plugin-${place}`,
      installed: place % 9 === 0,
      enabled: true,
      keywords: ['harbour', 'lamp'],
      interface: {
        displayName: `Plugin ${place}`,
        shortDescription: `Does its work number ${place} well, and says so afterwards.`,
        category: CATEGORIES[place % 6],
        capabilities: ['Read', 'Write'],
        websiteUrl: `https://plugin-${market}-${place}.example.com/`,
      },
    })),
  })),
})

/** As much work as any list of the phone has with what arrives: some 40 milliseconds. */
const arrive = () => [apps, connected, plugins].map(text => JSON.parse(text))
const [ofApps, ofConnections, ofPlugins] = arrive()

function sound<Value>(shape: Shape<Value>, answer: unknown): Value {
  const value = read(shape, answer, 'bench')
  if (!value) throw new Error('The answer can’t be read')
  return value
}

const listed = () => [
  ...appItems(sound(toolkits, ofApps).toolkits, sound(connections, ofConnections).connections),
  ...pluginItems('codex', 'Codex', sound(pluginListing, ofPlugins)),
]

compare('1,000 apps and 600 plugins become items, against their answers’ arrival', arrive, listed, {
  atMost: 0.7,
})

const items = listed().slice(0, 1500)
let letters = 0
compare(
  'a letter in the search of 1,500, against the arrival of all',
  arrive,
  () => browse(items, { tab: 'all', query: ['l', 'la', 'lam'][letters++ % 3] ?? '', lifeFirst: false }),
  { atMost: 0.2 },
)
