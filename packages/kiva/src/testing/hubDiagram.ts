// Random diagrams in which many lines with different markers meet at one or two nodes.
import { randomFrom } from './random.ts'

const NAMES = [
  ...['Orders', 'API', 'Postgres', 'Cache', 'Queue', 'Mail', 'Auth', 'Web app', 'Search', 'Billing', 'Log'],
  ...['Stock', 'Reports', 'CDN'],
]

interface HubWriter {
  /** The line that describes a node. Empty if its links are enough. */
  node(at: number, pick: <T>(from: readonly T[]) => T): string
  /** All links that a hub can have. `%` stands for the nodes. The first is the most frequent one. */
  links: readonly string[]
  header(direction: string, nodeCount: number): string
}

const FLOWCHART_ARROWS = ['-->', '---', '<-->', '--o', '--x', '-.->'].map(arrow => `n% ${arrow} n%`)

const HUB_WRITERS: Record<string, HubWriter> = {
  flowchart: {
    header: direction => `flowchart ${direction}`,
    node: (at, pick) =>
      `n${at}${pick(['[%]', '[%]', '(%)', '{%}', '[(%)]', '((%))']).replace('%', NAMES[at]!)}`,
    links: FLOWCHART_ARROWS,
  },
}

export const HUB_TYPES: readonly string[] = Object.keys(HUB_WRITERS)

/** Returns the same text for the same seed. */
export function hubDiagram(type: string, seed: number): string {
  const random = randomFrom(seed)
  const below = (count: number) => Math.floor(random() * count)
  const pick = <T>(from: readonly T[]) => from[below(from.length)]!
  const { header, node, links } = HUB_WRITERS[type]!
  const hubCount = 1 + below(2)
  const nodes = Array.from({ length: hubCount + 4 + below(9) }, (_, at) => at)
  const pairs = nodes.slice(hubCount).flatMap(at => {
    const hub = below(hubCount)
    const pair = random() < 0.5 ? [hub, at] : [at, hub]
    return random() < 0.15 ? [pair, [hub, at]] : [pair]
  })
  if (hubCount > 1) pairs.push([0, 1])
  const exceptionShare = pick([0.2, 1])
  return [
    header(pick(['TD', 'LR']), nodes.length),
    ...nodes.map(at => node(at, pick)).filter(Boolean),
    ...pairs.map(([from, to]) => {
      const [start, middle, end] = (random() < exceptionShare ? pick(links) : links[0]!).split('%')
      return `${start}${from}${middle}${to}${end}`
    }),
  ].join('\n')
}
