// Random diagrams in which many lines with different markers meet at one or two nodes.
import { randomFrom } from './random.ts'

/**
 * The order matters: `hubDiagram` takes a prefix of this list, and its first one or two names
 * become the hubs. The longest prefix is 2 + 4 + 8 = 14 names, which is the whole list.
 */
const NAMES = [
  ...['Orders', 'API', 'Postgres', 'Cache', 'Queue', 'Mail', 'Auth', 'Web app', 'Search', 'Billing', 'Log'],
  ...['Stock', 'Reports', 'CDN'],
]

interface HubWriter {
  /** Returns the lines before the links. The first of the `names` are those of the hubs. */
  start(names: readonly string[], pick: <T>(from: readonly T[]) => T): string[]
  /** All kinds of links, with "%" for the indices of the nodes. The first one is the most frequent. */
  links: readonly string[]
}

const DIRECTIONS = ['TD', 'LR']
const FLOWCHART_LINKS = ['-->', '---', '<-->', '--o', '--x', '-.->'].map(arrow => `n% ${arrow} n%`)

const HUB_WRITERS: Record<string, HubWriter> = {
  flowchart: {
    // The repeated `[%]` makes this shape twice as likely as each of the others.
    start: (names, pick) => [
      `flowchart ${pick(DIRECTIONS)}`,
      ...names.map(
        (name, at) => `n${at}${pick(['[%]', '[%]', '(%)', '{%}', '[(%)]', '((%))']).replace('%', name)}`,
      ),
    ],
    links: FLOWCHART_LINKS,
  },
  swimlane: {
    // Node `at` goes to lane `at % 3`, so two hubs are in different lanes. With at least five
    // names, no lane is empty.
    start: (names, pick) => [
      `swimlane-beta ${pick(DIRECTIONS)}`,
      ...[0, 1, 2].flatMap(lane => [
        `subgraph lane${lane} [Lane ${lane}]`,
        ...names.flatMap((name, at) => (at % 3 === lane ? [`n${at}[${name}]`] : [])),
        'end',
      ]),
    ],
    links: FLOWCHART_LINKS,
  },
  state: {
    // Declares only the first hub. The other states appear through the links alone, so their names
    // are unused.
    start: (_, pick) => ['stateDiagram-v2', pick(['s0 : Idle', 'state s0 <<choice>>', 'state s0 <<fork>>'])],
    links: ['s% --> s%'],
  },
  requirement: {
    start: (names, pick) => [
      'requirementDiagram',
      `direction ${pick(['TB', 'LR'])}`,
      ...names.flatMap((_, at) => [`element e${at} {`, 'type: module', '}']),
    ],
    links: ['e% - satisfies -> e%', 'e% - contains -> e%'],
  },
  usecase: {
    start: (names, pick) => [
      'usecase-beta',
      `direction ${pick(['TB', 'LR'])}`,
      ...names.map((name, at) => `${at === 0 ? pick(['actor ', '']) : ''}u${at}("${name}")`),
    ],
    links: ['u% --> u%', 'u% -- u%', 'u% <-- u%', 'u% --o u%', 'u% --x u%'],
  },
  block: {
    start: (names, pick) => [
      'block-beta',
      `columns ${pick([2, 3, 4])}`,
      ...names.map((name, at) => `b${at}["${name}"]${pick(['', '', '', '', ' space'])}`),
    ],
    links: ['b% --> b%', 'b% --- b%', 'b% <--> b%', 'b% --o b%', 'b% --x b%'],
  },
  c4: {
    start: names => ['C4Context', ...names.map((name, at) => `System(e${at}, "${name}")`)],
    links: ['Rel(e%, e%, "uses")', 'BiRel(e%, e%, "syncs")', 'Rel_Back(e%, e%, "reads")'],
  },
}

export const HUB_TYPES: readonly string[] = Object.keys(HUB_WRITERS)

/** Returns the same text for the same seed. */
export function hubDiagram(type: string, seed: number): string {
  // All choices draw from this one sequence, so adding or reordering draws changes the diagrams of
  // existing seeds.
  const random = randomFrom(seed)
  const below = (count: number) => Math.floor(random() * count)
  const pick = <T>(from: readonly T[]) => from[below(from.length)]!
  const { start, links } = HUB_WRITERS[type]!
  const hubCount = 1 + below(2)
  const names = NAMES.slice(0, hubCount + 4 + below(9))
  // Links each other node to a random hub, in either direction. With two hubs, index 3 is node 5.
  // About 15% get a second link from the hub, parallel or opposite to the first.
  const pairs = names.slice(hubCount).flatMap((_, index) => {
    const [hub, node] = [below(hubCount), hubCount + index]
    const pair = random() < 0.5 ? [hub, node] : [node, hub]
    return random() < 0.15 ? [pair, [hub, node]] : [pair]
  })
  if (hubCount > 1) pairs.push([0, 1])
  // Chosen once per diagram: either about a fifth of the links draw from all kinds, or every link
  // does.
  const exceptionShare = pick([0.2, 1])
  return [
    ...start(names, pick),
    ...pairs.map(([from, to]) => {
      // Needs exactly two "%" per template: `n% --> n%` with the pair [0, 5] becomes `n0 --> n5`.
      const [before, between, after] = (random() < exceptionShare ? pick(links) : links[0]!).split('%')
      return `${before}${from}${between}${to}${after}`
    }),
  ].join('\n')
}
