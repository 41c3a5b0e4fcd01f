// Random diagrams as agents write them, for all types with lines. They have 4 to 10 nodes or as many as the test asks
// for, and some of them have groups and labels.
import { CHART_WRITERS } from './agentCharts.ts'
import { randomFrom } from './random.ts'

/**
 * The names have to stay different when spaces are removed, because the class writer turns them
 * into identifiers that way.
 */
const NAMES = [
  ...['Web app', 'Gateway', 'Orders', 'Billing', 'Customer', 'Cache', 'Job queue', 'Search', 'Mailer'],
  ...['Ledger', 'Upload', 'Review', 'Login', 'Sync service', 'Report', 'Payment provider', 'Index', 'Stock'],
]
/**
 * Small graphs use the first one or two, swimlanes the first three.
 */
const GROUPS = ['Core', 'Data', 'Back office', 'Edge']
const LABELS = [
  'reads',
  'writes',
  'yes',
  'no',
  'events',
  'on failure',
  'HTTP',
  'retry',
  'every 5 s',
  'notifies',
]

/**
 * All writers draw from the same sequence of random numbers. An additional or moved draw therefore
 * changes everything that is written after it, even if the seed is the same.
 */
export interface RandomContext {
  /**
   * Callers use the result as an index, so it has to be a whole number from 0 to count - 1.
   */
  randomBelow(count: number): number
  /**
   * The list must not be empty. Otherwise, the result is undefined, although the type doesn't say
   * so.
   */
  pick<T>(from: readonly T[]): T
  /** Returns true with this probability, in percent. */
  randomBool(share: number): boolean
  /** Number of nodes. 0 for a small random number. */
  size: number
  /** Whether names are also used as identifiers, so that they can't be long or Chinese. */
  hasPlainNames?: boolean
  /** Whether every link has a label. */
  isLabeled: boolean
}

/**
 * Nodes and groups are known by their index: `groupOf` runs parallel to `names`, and `parentOf` to
 * `groups`. The random functions are part of the graph, so that helpers need no second parameter.
 */
interface RandomGraph extends RandomContext {
  /**
   * No name occurs twice, as some writers use them as identifiers.
   */
  names: string[]
  /** Index of the group around each node, -1 for none. */
  groupOf: number[]
  groups: string[]
  /** Index of the group around each group, -1 for none. */
  parentOf: number[]
  /**
   * `from` and `to` are indexes into `names`. An empty label means that the link has none.
   */
  links: { from: number; to: number; label: string }[]
}

/** Creates a random graph. Most nodes have a link from an earlier node; some links lead back or across. */
function randomGraph(context: RandomContext, groupShare = 60): RandomGraph {
  if (context.size > 0) return largeRandomGraph(context, groupShare)
  const { randomBelow, pick, randomBool } = context
  // The copy is needed because the names are shuffled in place. Shuffling the shared list would
  // make a diagram depend on those created before it.
  const names = [...NAMES]
  // Swaps each place, from the last to the second, with a random one up to and including itself.
  for (let at = names.length - 1; at > 0; at--) {
    const other = randomBelow(at + 1)
    ;[names[at], names[other]] = [names[other]!, names[at]!]
  }
  // Keeps the first 4 to 10 of the shuffled names.
  names.length = 4 + randomBelow(7)
  const groups = randomBool(groupShare) ? GROUPS.slice(0, 1 + randomBelow(2)) : []
  // Groups can end up empty here. writeNodesInGroups leaves those out.
  const groupOf = names.map(() => (groups.length > 0 && randomBool(60) ? randomBelow(groups.length) : -1))
  const label = () => (randomBool(35) || context.isLabeled ? pick(LABELS) : '')
  // Because of the slice, `at` is one less than the index of the target. For `at` 4, the target is
  // node 5 and the source is node 4, 3 or 2. Without a link in 8 % of the cases, some nodes may
  // stay unconnected.
  const links = names
    .slice(1)
    .flatMap((_, at) =>
      randomBool(92) ? [{ from: Math.max(0, at - randomBelow(3)), to: at + 1, label: label() }] : [],
    )
  // Tries up to three more links. Loops and known links are dropped without another try.
  for (let more = randomBelow(4); more > 0; more--) {
    const [from, to] = [randomBelow(names.length), randomBelow(names.length)]
    const isKnown = links.some(link => link.from === from && link.to === to)
    if (from !== to && !isKnown) links.push({ from, to, label: label() })
  }
  // Add links in the opposite direction and loops, whose labels are the hardest to keep apart.
  if (context.isLabeled && links.length > 0) {
    const { from, to } = pick(links)
    if (randomBool(50)) links.push({ from: to, to: from, label: label() })
    if (randomBool(30)) links.push({ from, to: from, label: label() })
  }
  // Groups in small graphs are never nested.
  return { ...context, names, groupOf, groups, parentOf: groups.map(() => -1), links }
}

/**
 * Twelve suffixes for 18 names give 216 different names before largeRandomGraph has to add
 * numbers. The first one is empty, so that the first 18 names stay as they are.
 */
const NAME_SUFFIXES = [
  '',
  ' API',
  ' worker',
  ' store',
  ' events',
  ' admin',
  ' proxy',
  ' archive',
  ' v2',
  ' tests',
  ' UI',
  ' jobs',
]

const LONG_NAMES = [
  'Nightly export of all invoices',
  'Retries what the provider refused',
  'Reads settings from the environment',
]
const CHINESE_NAMES = ['支付网关', '订单服务', '每晚导出所有发票到归档存储', '用户', '消息队列']

const LONG_LABELS = [
  'asks whether the order may be changed',
  'sends what has changed since the last run',
  '支付成功后通知',
  '查询库存',
  'GET /v1/orders?since=…',
]

/**
 * Creates a random graph of any size. Most nodes have a link from an earlier node nearby, and some have a link to one
 * of a few hubs, such as a log. Some links lead back, some exist twice, and some are loops.
 */
function largeRandomGraph(context: RandomContext, groupShare: number): RandomGraph {
  const { randomBelow, pick, randomBool, size } = context
  const names = Array.from({ length: size }, (_, at) => {
    // Goes through the list again and again, with the next suffix each time. Node 20 has the name
    // at index 2 and the suffix at index 1: "Orders API".
    const name = NAMES[at % NAMES.length]!
    // Long and Chinese names come from short lists, so the index is added to make them unique.
    if (!context.hasPlainNames && randomBool(20))
      return `${pick(randomBool(50) ? LONG_NAMES : CHINESE_NAMES)} ${at}`
    return name + (NAME_SUFFIXES[Math.floor(at / NAMES.length)] ?? ` ${at}`)
  })
  // One group for every ten nodes, rounded up: 45 nodes have 5 groups.
  const groups = randomBool(groupShare)
    ? Array.from({ length: Math.ceil(size / 10) }, (_, at) => `${pick(GROUPS)} ${at + 1}`)
    : []
  // Neighbors share a group: nodes 20 to 29 belong to group 2, except for some that stay outside.
  const groupOf = names.map((_, at) => (groups.length > 0 && randomBool(85) ? Math.floor(at / 10) : -1))
  const parentOf = groups.map(() => -1)
  // A group may be put into the one before it if that one isn't nested itself, so there are at
  // most two levels. A parent has a lower index than its child, which also rules out cycles.
  for (let group = 1; group < groups.length; group++)
    if (parentOf[group - 1]! < 0 && randomBool(30)) parentOf[group] = group - 1
  const hubs = [randomBelow(size), randomBelow(size), randomBelow(size)]
  const links: RandomGraph['links'] = []
  const label = () =>
    randomBool(25) || context.isLabeled
      ? pick(!context.hasPlainNames && randomBool(25) ? LONG_LABELS : LABELS)
      : ''
  // Refuses loops and links that exist in the same direction. A link in the opposite direction is
  // accepted.
  const join = (from: number, to: number) => {
    const isKnown = links.some(link => link.from === from && link.to === to)
    if (from !== to && !isKnown) links.push({ from, to, label: label() })
  }
  for (let at = 1; at < size; at++) {
    if (randomBool(85)) join(Math.max(0, at - 1 - randomBelow(4)), at)
    if (randomBool(12)) join(at, pick(hubs))
    if (randomBool(8)) join(at, randomBelow(size))
    if (randomBool(4)) join(at, at - 1)
    // Loops and second links are added without `join`, because it would refuse them.
    if (randomBool(3)) links.push({ from: at, to: at, label: label() })
    // The copy gets its own label and leaves the original link as it is.
    if (randomBool(3) && links.length > 0) links.push({ ...pick(links), label: pick(LABELS) })
  }
  return { ...context, names, groupOf, groups, parentOf, links }
}

/** Returns a link from the first group to one of its members, and a link from any node to the group. */
function groupLinks({
  names,
  groupOf,
  isLabeled,
  randomBool,
  randomBelow,
  pick,
}: RandomGraph): RandomGraph['links'] {
  // Without a direct member, the first group might not be written, and a link to it would refer to
  // nothing.
  if (!isLabeled || !groupOf.includes(0) || randomBool(50)) return []
  const [member, other] = [groupOf.indexOf(0), randomBelow(names.length)]
  return [
    { from: GROUP, to: member, label: pick(LABELS) },
    { from: other, to: GROUP, label: pick(LABELS) },
  ]
}

/** Stands for the first group where a link refers to a node. */
const GROUP = -1

/** Writes all nodes. Those in a group are between the lines that open and close the group. */
function writeNodesInGroups(
  { names, groupOf, groups, parentOf }: RandomGraph,
  node: (at: number, group: number) => string,
  open: (name: string, group: number) => string,
  close: string,
): string[] {
  // Writes the nodes of a group and then, by calling itself, the groups in it. Starting with -1
  // gives the top level, because both `groupOf` and `parentOf` use -1 for none.
  const inside = (group: number): string[] => [
    ...names.flatMap((_, at) => (groupOf[at] === group ? [node(at, group)] : [])),
    ...groups.flatMap((name, inner) => {
      // A group in which nothing was written is left out together with its opening and closing
      // lines.
      const lines = parentOf[inner] === group ? inside(inner) : []
      return lines.length > 0 ? [open(name, inner), ...lines.map(each => `  ${each}`), close] : []
    }),
  ]
  return inside(-1)
}

/**
 * Flowcharts and agent flows differ only in the header, the word for a group and the arrows. These
 * are also the types that get links to a group.
 */
function writeFlowchart(
  header: string,
  context: RandomContext,
  groupWord: string,
  arrows: readonly string[],
): string[] {
  const graph = randomGraph(context)
  const shapes = ['[%]', '[%]', '[%]', '(%)', '{%}', '[(%)]', '([%])']
  const node = (at: number) => `n${at}${context.pick(shapes).replace('%', graph.names[at]!)}`
  // "g0" is the identifier that the opening line of the first group declares.
  const end = (at: number) => (at === GROUP ? 'g0' : `n${at}`)
  return [
    header,
    ...writeNodesInGroups(graph, node, (name, group) => `${groupWord} g${group} [${name}]`, 'end'),
    ...[...graph.links, ...groupLinks(graph)].map(
      ({ from, to, label }) => `${end(from)} ${context.pick(arrows)}${label ? `|${label}|` : ''} ${end(to)}`,
    ),
  ]
}

/**
 * Each writer makes its own random graph and puts it into the syntax of its type. Links refer to
 * nodes by an identifier made from the index or, where the syntax shows it, from the name.
 */
const DIAGRAM_WRITERS: Record<string, (context: RandomContext) => string[]> = {
  flowchart: context =>
    writeFlowchart(
      `flowchart ${context.pick(['TD', 'LR'])}`,
      context,
      'subgraph',
      context.isLabeled ? ['-->', '-->', '---', '-.->'] : ['-->', '-->', '-->', '-.->'],
    ),
  agentflow: context => writeFlowchart('agentflow-beta', context, 'flow', ['-->']),

  // Replaces the groups of the graph with three lanes and puts every node into one of them. A lane
  // that no node was assigned to isn't written.
  swimlane(context) {
    const graph = randomGraph(context, 100)
    return [
      `swimlane-beta ${context.pick(['TD', 'LR'])}`,
      ...writeNodesInGroups(
        {
          ...graph,
          groups: GROUPS.slice(0, 3),
          groupOf: graph.names.map(() => context.randomBelow(3)),
          parentOf: [-1, -1, -1],
        },
        at => `n${at}[${graph.names[at]}]`,
        (name, group) => `subgraph g${group} [${name}]`,
        'end',
      ),
      ...graph.links.map(({ from, to, label }) => `n${from} -->${label ? `|${label}|` : ''} n${to}`),
    ]
  },

  state(context) {
    const graph = randomGraph(context, 50)
    const { links, groups, groupOf } = graph
    const write = ({ from, to, label }: (typeof links)[0]) => `s${from} --> s${to}${label && ` : ${label}`}`
    // True for at most one group, so each link is written once: within the group that holds both
    // ends, or after all groups.
    const isInside = (link: (typeof links)[0], group: number) =>
      groupOf[link.from] === group && groupOf[link.to] === group
    return [
      'stateDiagram-v2',
      ...graph.names.map((name, at) => `state "${name}" as s${at}`),
      '[*] --> s0',
      ...groups.flatMap((name, group) => {
        // The states were declared with their names before, so the group only lists their
        // identifiers.
        const nodes = groupOf.flatMap((of, at) => (of === group ? [`  s${at}`] : []))
        const inner = links.filter(link => isInside(link, group)).map(link => `  ${write(link)}`)
        return nodes.length > 0 ? [`state "${name}" as g${group} {`, ...nodes, ...inner, '}'] : []
      }),
      ...links.filter(link => !groups.some((_, group) => isInside(link, group))).map(write),
      ...(context.randomBool(60) ? [`s${graph.names.length - 1} --> [*]`] : []),
    ]
  },

  class(context) {
    // Identifiers keep only Latin letters, digits and underscores. From a Chinese name with the
    // index 7, only "7" would be left, so plain names are required. The other writers that build
    // identifiers from names do the same.
    const graph = randomGraph({ ...context, hasPlainNames: true }, 30)
    const arrows = ['-->', '<|--', '*--', 'o--', '..>', '--']
    const id = (at: number) => graph.names[at]!.replace(/\W/g, '')
    const members = ['+id: int', '+name: String', '-total: float', '+save()', '+find(id) Order']
    // A class without members needs no block, as its declaration was already written with the
    // groups.
    const write = (at: number) => {
      const classMembers = members.slice(0, context.randomBelow(5)).map(member => `${member}; `)
      return classMembers.length > 0
        ? [`class ${id(at)} {`, ...classMembers.map(each => `  ${each.slice(0, -2)}`), '}']
        : []
    }
    return [
      'classDiagram',
      ...writeNodesInGroups(
        graph,
        at => `class ${id(at)}`,
        name => `namespace ${name.replace(/\W/g, '')} {`,
        '}',
      ),
      ...graph.names.flatMap((_, at) => write(at)),
      ...graph.links.map(({ from, to, label }) => {
        // The two ends are marked together: either both "1" and "many" are written or neither.
        const [many, arrow] = [context.randomBool(25) ? ' "1"' : '', context.pick(arrows)]
        return `${id(from)}${many} ${arrow}${many && ' "many"'} ${id(to)}${label && ` : ${label}`}`
      }),
    ]
  },

  er(context) {
    const graph = randomGraph({ ...context, hasPlainNames: true }, 0)
    const id = (at: number) => graph.names[at]!.replace(/\W/g, '_').toUpperCase()
    const fields = ['int id PK', 'string name', 'date created', 'int owner FK', 'float total']
    const arrows = ['||--o{', '||--||', '}o--||', '}|..|{', '|o--o{']
    // Without fields, entities are low. If the diagram runs from left to right, many ends have to share their short
    // sides.
    const isLevel = context.isLabeled && context.randomBool(50)
    return [
      'erDiagram',
      ...(isLevel ? ['direction LR'] : []),
      ...graph.names.flatMap((_, at) => {
        // An entity without fields gets no block and appears only through its links.
        const entityFields = fields.slice(0, isLevel ? 0 : context.randomBelow(6))
        return entityFields.length > 0 ? [`${id(at)} {`, ...entityFields.map(field => `  ${field}`), '}'] : []
      }),
      ...graph.links.map(
        ({ from, to, label }) => `${id(from)} ${context.pick(arrows)} ${id(to)} : "${label || 'has'}"`,
      ),
    ]
  },

  // Every node is declared under the same identifier as a requirement or an element, so links work
  // for both. They show a relation type instead of the label from the graph.
  requirement(context) {
    const graph = randomGraph({ ...context, hasPlainNames: true }, 0)
    const id = (at: number) => graph.names[at]!.replace(/\W/g, '_')
    const relationTypes = ['satisfies', 'traces', 'refines', 'verifies', 'derives', 'contains']
    return [
      'requirementDiagram',
      ...graph.names.flatMap((name, at) =>
        context.randomBool(65)
          ? [`requirement ${id(at)} {`, `  id: ${at}`, `  text: ${name} answers in time`, '  risk: high', '}']
          : [`element ${id(at)} {`, '  type: module', '}'],
      ),
      ...graph.links.map(({ from, to }) => `${id(from)} - ${context.pick(relationTypes)} -> ${id(to)}`),
    ]
  },

  block(context) {
    const graph = randomGraph(context, 45)
    const shapes = ['["%"]', '["%"]', '["%"]', '[("%")]', '("%")', '(("%"))']
    // Some blocks span two columns, and some have an empty cell before them, so that rows don't
    // line up evenly.
    const node = (at: number) => {
      const shape = context.pick(shapes).replace('%', graph.names[at]!)
      const spanSuffix = context.randomBool(8) ? ':2' : ''
      return `${context.randomBool(12) ? 'space ' : ''}b${at}${shape}${spanSuffix}`
    }
    return [
      'block-beta',
      `columns ${1 + context.randomBelow(4) + Math.ceil(Math.sqrt(context.size) / 2)}`,
      ...writeNodesInGroups(
        graph,
        node,
        (name, group) => `block:g${group}["${name}"]\n  columns ${1 + context.randomBelow(2)}`,
        'end',
      ),
      ...graph.links.map(({ from, to, label }) => `b${from} ${label ? `-- "${label}" ` : ''}--> b${to}`),
    ]
  },

  architecture(context) {
    const graph = randomGraph(context)
    const icons = ['server', 'database', 'disk', 'cloud', 'internet']
    // The side where a link leaves and the side where it enters, separated by "%". "B%T" gives
    // "s1:B --> T:s2". Frequent directions are listed several times.
    const sides = ['R%L', 'R%L', 'R%L', 'R%L', 'B%T', 'B%T', 'B%T', 'L%R', 'T%B', 'R%T', 'B%L']
    // Membership is part of the line here, so this type doesn't use writeNodesInGroups.
    const node = (at: number, group: number) =>
      `service s${at}(${context.pick(icons)})[${graph.names[at]}]${group < 0 ? '' : ` in g${group}`}`
    return [
      'architecture-beta',
      ...graph.groups.map((name, group) => {
        // A parent has a lower index, so it is declared before the groups in it.
        const parent = graph.parentOf[group]!
        return `group g${group}(cloud)[${name}]${parent < 0 ? '' : ` in g${parent}`}`
      }),
      ...graph.names.map((_, at) => node(at, graph.groupOf[at]!)),
      ...graph.links.map(({ from, to, label }) => {
        const [out, into] = context.pick(sides).split('%')
        const line = label && (context.randomBool(50) || context.isLabeled) ? `-[${label}]-` : '--'
        return `s${from}:${out} ${line}${context.randomBool(80) ? '>' : ''} ${into}:s${to}`
      }),
    ]
  },

  c4(context) {
    const graph = randomGraph(context)
    const kinds = ['Container', 'Container', 'ContainerDb', 'System_Ext', 'Person', 'ContainerQueue']
    return [
      'C4Container',
      ...writeNodesInGroups(
        graph,
        at => {
          const kind = context.pick(kinds)
          // All kinds that start with "Container" take a technology before the description. The
          // others would show it as the description.
          const techn = kind.startsWith('Container') ? ', "Go"' : ''
          return `${kind}(e${at}, "${graph.names[at]}"${techn}, "Keeps what others need")`
        },
        (name, group) => `System_Boundary(g${group}, "${name}") {`,
        '}',
      ),
      ...graph.links.map(
        ({ from, to, label }) =>
          `Rel(e${from}, e${to}, "${label || 'uses'}"${context.randomBool(40) ? ', "JSON"' : ''})`,
      ),
    ]
  },

  // Uses only the names and the first group of the graph and makes its own links. The first one to
  // three names are actors and the rest are use cases, all within the boundary if there is one.
  usecase(context) {
    const graph = randomGraph(context, 70)
    const actors = 1 + context.randomBelow(3)
    const { names } = graph
    const cases = names.slice(actors)
    const any = () => actors + context.randomBelow(cases.length)
    const arrow = () =>
      context.isLabeled ? `-- "${context.pick(LABELS)}" ${context.pick(['-->', '--'])}` : '-->'
    // Every use case gets a link from an actor. Its identifier counts on from the actors: with two
    // actors, the first use case is u2.
    const links = cases.map((_, at) => `u${context.randomBelow(actors)} ${arrow()} u${actors + at}`)
    for (let more = context.randomBelow(3); more > 0; more--) {
      const [from, to] = [any(), any()]
      if (from !== to) links.push(`u${from} ..> : ${context.pick(['include', 'extend'])} u${to}`)
    }
    // The set removes links that were written twice, as the additional ones are picked
    // independently.
    return [
      'usecase-beta',
      ...names.slice(0, actors).map((name, at) => `actor u${at}("${name}")`),
      ...(graph.groups.length > 0 ? [`systemBoundary "${graph.groups[0]}"`] : []),
      ...cases.map((name, at) => `u${actors + at}("${name}")`),
      ...(graph.groups.length > 0 ? ['end'] : []),
      ...new Set(links),
    ]
  },

  eventmodeling(context) {
    const { names } = randomGraph({ ...context, hasPlainNames: true }, 0)
    const kinds = ['ui', 'cmd', 'evt', 'rmo', 'pcr']
    // Frames count from 01, so index 4 is frame 05.
    const numberOf = (at: number) => String(at + 1).padStart(2, '0')
    return [
      'eventmodeling',
      ...names.map((name, at) => {
        const [kind, space] = [
          context.pick(at === 0 ? ['ui'] : kinds),
          context.randomBool(25) ? 'Sales.' : '',
        ]
        // Refers to an earlier frame only: frame 05 can name 01 to 04. The first two frames have
        // no reference.
        const from = at > 1 && context.randomBool(20) ? ` ->> ${numberOf(context.randomBelow(at))}` : ''
        const data = from === '' && context.randomBool(20) ? ' { id: 12 }' : ''
        return `tf ${numberOf(at)} ${kind} ${space}${name.replace(/\W/g, '')}${from}${data}`
      }),
    ]
  },
}

/**
 * Together, the two lists name all types that agentDiagram can write. New writers are included
 * without a change here.
 */
export const TYPES_WITH_LINES: readonly string[] = Object.keys(DIAGRAM_WRITERS)
export const CHART_TYPES: readonly string[] = Object.keys(CHART_WRITERS)

/**
 * Returns the same text for the same seed. `size` is the number of nodes; 0 for a small random number. With
 * `isLabeled`, every link has a label.
 */
export function agentDiagram(type: string, seed: number, size = 0, isLabeled = false): string {
  // A new generator for each call keeps the text independent of diagrams that were created before.
  const random = randomFrom(seed)
  const randomBelow = (count: number) => Math.floor(random() * count)
  const context: RandomContext = {
    randomBelow,
    pick: from => from[randomBelow(from.length)]!,
    randomBool: share => random() * 100 < share,
    size,
    isLabeled: isLabeled,
  }
  // A type that is in neither table throws an error, because there is no function to call.
  return (DIAGRAM_WRITERS[type] ?? CHART_WRITERS[type]!)(context).join('\n')
}
