// Diagrams by chance, of every type with lines, as agents write them: 4 to 10 nodes or as many as wanted, groups, some
// labels.
import { CHART_WRITERS } from './agentCharts.ts'
import { randomFrom } from './random.ts'

const NAMES = [
  ...['Web app', 'Gateway', 'Orders', 'Billing', 'Customer', 'Cache', 'Job queue', 'Search', 'Mailer'],
  ...['Ledger', 'Upload', 'Review', 'Login', 'Sync service', 'Report', 'Payment provider', 'Index', 'Stock'],
]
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

export interface Chance {
  below(count: number): number
  pick<T>(from: readonly T[]): T
  /** True in so many of 100 cases. */
  in100(share: number): boolean
  /** Of nodes. 0 for a few. */
  size: number
  /** Names are identifiers, too. */
  isPlain?: boolean
  /** Every link says something. */
  isLabelled: boolean
}

interface Sketch extends Chance {
  names: string[]
  /** The group of each node, -1 for none. */
  groupOf: number[]
  groups: string[]
  /** The group around each group, -1 for none. */
  parentOf: number[]
  links: { from: number; to: number; label: string }[]
}

/** Most nodes are reached from one before them; some links go back or across. */
function sketch(chance: Chance, groupShare = 60): Sketch {
  if (chance.size > 0) return largeSketch(chance, groupShare)
  const { below, pick, in100 } = chance
  const names = [...NAMES]
  for (let at = names.length - 1; at > 0; at--) {
    const other = below(at + 1)
    ;[names[at], names[other]] = [names[other]!, names[at]!]
  }
  names.length = 4 + below(7)
  const groups = in100(groupShare) ? GROUPS.slice(0, 1 + below(2)) : []
  const groupOf = names.map(() => (groups.length > 0 && in100(60) ? below(groups.length) : -1))
  const label = () => (in100(35) || chance.isLabelled ? pick(LABELS) : '')
  const links = names
    .slice(1)
    .flatMap((_, at) => (in100(92) ? [{ from: Math.max(0, at - below(3)), to: at + 1, label: label() }] : []))
  for (let more = below(4); more > 0; more--) {
    const [from, to] = [below(names.length), below(names.length)]
    const isKnown = links.some(link => link.from === from && link.to === to)
    if (from !== to && !isKnown) links.push({ from, to, label: label() })
  }
  // What is hardest to keep apart.
  if (chance.isLabelled && links.length > 0) {
    const { from, to } = pick(links)
    if (in100(50)) links.push({ from: to, to: from, label: label() })
    if (in100(30)) links.push({ from, to: from, label: label() })
  }
  return { ...chance, names, groupOf, groups, parentOf: groups.map(() => -1), links }
}

const PARTS = [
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
 * Neighbours are joined, many of them to a few that all others need, such as a log. Some links come back, some are there
 * twice, and some lead to where they began.
 */
function largeSketch(chance: Chance, groupShare: number): Sketch {
  const { below, pick, in100, size } = chance
  const names = Array.from({ length: size }, (_, at) => {
    const name = NAMES[at % NAMES.length]!
    if (!chance.isPlain && in100(20)) return `${pick(in100(50) ? LONG_NAMES : CHINESE_NAMES)} ${at}`
    return name + (PARTS[Math.floor(at / NAMES.length)] ?? ` ${at}`)
  })
  const groups = in100(groupShare)
    ? Array.from({ length: Math.ceil(size / 10) }, (_, at) => `${pick(GROUPS)} ${at + 1}`)
    : []
  const groupOf = names.map((_, at) => (groups.length > 0 && in100(85) ? Math.floor(at / 10) : -1))
  const parentOf = groups.map(() => -1)
  for (let group = 1; group < groups.length; group++)
    if (parentOf[group - 1]! < 0 && in100(30)) parentOf[group] = group - 1
  const hubs = [below(size), below(size), below(size)]
  const links: Sketch['links'] = []
  const label = () =>
    in100(25) || chance.isLabelled ? pick(!chance.isPlain && in100(25) ? LONG_LABELS : LABELS) : ''
  const join = (from: number, to: number) => {
    const isKnown = links.some(link => link.from === from && link.to === to)
    if (from !== to && !isKnown) links.push({ from, to, label: label() })
  }
  for (let at = 1; at < size; at++) {
    if (in100(85)) join(Math.max(0, at - 1 - below(4)), at)
    if (in100(12)) join(at, pick(hubs))
    if (in100(8)) join(at, below(size))
    if (in100(4)) join(at, at - 1)
    if (in100(3)) links.push({ from: at, to: at, label: label() })
    if (in100(3) && links.length > 0) links.push({ ...pick(links), label: pick(LABELS) })
  }
  return { ...chance, names, groupOf, groups, parentOf, links }
}

/** Of the first group: links from it and to it, some of them of its own members. */
function groupLinks({ names, groupOf, isLabelled, in100, below, pick }: Sketch): Sketch['links'] {
  if (!isLabelled || !groupOf.includes(0) || in100(50)) return []
  const [member, other] = [groupOf.indexOf(0), below(names.length)]
  return [
    { from: GROUP, to: member, label: pick(LABELS) },
    { from: other, to: GROUP, label: pick(LABELS) },
  ]
}

/** Instead of a node, the first group. */
const GROUP = -1

/** Every node in its group, between the lines that open and close it. */
function inGroups(
  { names, groupOf, groups, parentOf }: Sketch,
  node: (at: number, group: number) => string,
  open: (name: string, group: number) => string,
  close: string,
): string[] {
  const inside = (group: number): string[] => [
    ...names.flatMap((_, at) => (groupOf[at] === group ? [node(at, group)] : [])),
    ...groups.flatMap((name, inner) => {
      const lines = parentOf[inner] === group ? inside(inner) : []
      return lines.length > 0 ? [open(name, inner), ...lines.map(each => `  ${each}`), close] : []
    }),
  ]
  return inside(-1)
}

function flowLike(header: string, chance: Chance, groupWord: string, arrows: readonly string[]): string[] {
  const drawn = sketch(chance)
  const shapes = ['[%]', '[%]', '[%]', '(%)', '{%}', '[(%)]', '([%])']
  const node = (at: number) => `n${at}${chance.pick(shapes).replace('%', drawn.names[at]!)}`
  const end = (at: number) => (at === GROUP ? 'g0' : `n${at}`)
  return [
    header,
    ...inGroups(drawn, node, (name, group) => `${groupWord} g${group} [${name}]`, 'end'),
    ...[...drawn.links, ...groupLinks(drawn)].map(
      ({ from, to, label }) => `${end(from)} ${chance.pick(arrows)}${label ? `|${label}|` : ''} ${end(to)}`,
    ),
  ]
}

const WRITERS: Record<string, (chance: Chance) => string[]> = {
  flowchart: chance =>
    flowLike(
      `flowchart ${chance.pick(['TD', 'LR'])}`,
      chance,
      'subgraph',
      chance.isLabelled ? ['-->', '-->', '---', '-.->'] : ['-->', '-->', '-->', '-.->'],
    ),
  agentflow: chance => flowLike('agentflow-beta', chance, 'flow', ['-->']),

  swimlane(chance) {
    const drawn = sketch(chance, 100)
    return [
      `swimlane-beta ${chance.pick(['TD', 'LR'])}`,
      ...inGroups(
        {
          ...drawn,
          groups: GROUPS.slice(0, 3),
          groupOf: drawn.names.map(() => chance.below(3)),
          parentOf: [-1, -1, -1],
        },
        at => `n${at}[${drawn.names[at]}]`,
        (name, group) => `subgraph g${group} [${name}]`,
        'end',
      ),
      ...drawn.links.map(({ from, to, label }) => `n${from} -->${label ? `|${label}|` : ''} n${to}`),
    ]
  },

  state(chance) {
    const drawn = sketch(chance, 50)
    const { links, groups, groupOf } = drawn
    const write = ({ from, to, label }: (typeof links)[0]) => `s${from} --> s${to}${label && ` : ${label}`}`
    const isInside = (link: (typeof links)[0], group: number) =>
      groupOf[link.from] === group && groupOf[link.to] === group
    return [
      'stateDiagram-v2',
      ...drawn.names.map((name, at) => `state "${name}" as s${at}`),
      '[*] --> s0',
      ...groups.flatMap((name, group) => {
        const nodes = groupOf.flatMap((of, at) => (of === group ? [`  s${at}`] : []))
        const inner = links.filter(link => isInside(link, group)).map(link => `  ${write(link)}`)
        return nodes.length > 0 ? [`state "${name}" as g${group} {`, ...nodes, ...inner, '}'] : []
      }),
      ...links.filter(link => !groups.some((_, group) => isInside(link, group))).map(write),
      ...(chance.in100(60) ? [`s${drawn.names.length - 1} --> [*]`] : []),
    ]
  },

  class(chance) {
    const drawn = sketch({ ...chance, isPlain: true }, 30)
    const arrows = ['-->', '<|--', '*--', 'o--', '..>', '--']
    const id = (at: number) => drawn.names[at]!.replace(/\W/g, '')
    const members = ['+id: int', '+name: String', '-total: float', '+save()', '+find(id) Order']
    const write = (at: number) => {
      const own = members.slice(0, chance.below(5)).map(member => `${member}; `)
      return own.length > 0 ? [`class ${id(at)} {`, ...own.map(each => `  ${each.slice(0, -2)}`), '}'] : []
    }
    return [
      'classDiagram',
      ...inGroups(
        drawn,
        at => `class ${id(at)}`,
        name => `namespace ${name.replace(/\W/g, '')} {`,
        '}',
      ),
      ...drawn.names.flatMap((_, at) => write(at)),
      ...drawn.links.map(({ from, to, label }) => {
        const [many, arrow] = [chance.in100(25) ? ' "1"' : '', chance.pick(arrows)]
        return `${id(from)}${many} ${arrow}${many && ' "many"'} ${id(to)}${label && ` : ${label}`}`
      }),
    ]
  },

  er(chance) {
    const drawn = sketch({ ...chance, isPlain: true }, 0)
    const id = (at: number) => drawn.names[at]!.replace(/\W/g, '_').toUpperCase()
    const fields = ['int id PK', 'string name', 'date created', 'int owner FK', 'float total']
    const arrows = ['||--o{', '||--||', '}o--||', '}|..|{', '|o--o{']
    // Without fields, entities from left to right have short sides for many ends.
    const isLevel = chance.isLabelled && chance.in100(50)
    return [
      'erDiagram',
      ...(isLevel ? ['direction LR'] : []),
      ...drawn.names.flatMap((_, at) => {
        const own = fields.slice(0, isLevel ? 0 : chance.below(6))
        return own.length > 0 ? [`${id(at)} {`, ...own.map(field => `  ${field}`), '}'] : []
      }),
      ...drawn.links.map(
        ({ from, to, label }) => `${id(from)} ${chance.pick(arrows)} ${id(to)} : "${label || 'has'}"`,
      ),
    ]
  },

  requirement(chance) {
    const drawn = sketch({ ...chance, isPlain: true }, 0)
    const id = (at: number) => drawn.names[at]!.replace(/\W/g, '_')
    const words = ['satisfies', 'traces', 'refines', 'verifies', 'derives', 'contains']
    return [
      'requirementDiagram',
      ...drawn.names.flatMap((name, at) =>
        chance.in100(65)
          ? [`requirement ${id(at)} {`, `  id: ${at}`, `  text: ${name} answers in time`, '  risk: high', '}']
          : [`element ${id(at)} {`, '  type: module', '}'],
      ),
      ...drawn.links.map(({ from, to }) => `${id(from)} - ${chance.pick(words)} -> ${id(to)}`),
    ]
  },

  block(chance) {
    const drawn = sketch(chance, 45)
    const shapes = ['["%"]', '["%"]', '["%"]', '[("%")]', '("%")', '(("%"))']
    const node = (at: number) => {
      const shape = chance.pick(shapes).replace('%', drawn.names[at]!)
      const wide = chance.in100(8) ? ':2' : ''
      return `${chance.in100(12) ? 'space ' : ''}b${at}${shape}${wide}`
    }
    return [
      'block-beta',
      `columns ${1 + chance.below(4) + Math.ceil(Math.sqrt(chance.size) / 2)}`,
      ...inGroups(
        drawn,
        node,
        (name, group) => `block:g${group}["${name}"]\n  columns ${1 + chance.below(2)}`,
        'end',
      ),
      ...drawn.links.map(({ from, to, label }) => `b${from} ${label ? `-- "${label}" ` : ''}--> b${to}`),
    ]
  },

  architecture(chance) {
    const drawn = sketch(chance)
    const icons = ['server', 'database', 'disk', 'cloud', 'internet']
    const sides = ['R%L', 'R%L', 'R%L', 'R%L', 'B%T', 'B%T', 'B%T', 'L%R', 'T%B', 'R%T', 'B%L']
    const node = (at: number, group: number) =>
      `service s${at}(${chance.pick(icons)})[${drawn.names[at]}]${group < 0 ? '' : ` in g${group}`}`
    return [
      'architecture-beta',
      ...drawn.groups.map((name, group) => {
        const parent = drawn.parentOf[group]!
        return `group g${group}(cloud)[${name}]${parent < 0 ? '' : ` in g${parent}`}`
      }),
      ...drawn.names.map((_, at) => node(at, drawn.groupOf[at]!)),
      ...drawn.links.map(({ from, to, label }) => {
        const [out, into] = chance.pick(sides).split('%')
        const line = label && (chance.in100(50) || chance.isLabelled) ? `-[${label}]-` : '--'
        return `s${from}:${out} ${line}${chance.in100(80) ? '>' : ''} ${into}:s${to}`
      }),
    ]
  },

  c4(chance) {
    const drawn = sketch(chance)
    const kinds = ['Container', 'Container', 'ContainerDb', 'System_Ext', 'Person', 'ContainerQueue']
    return [
      'C4Container',
      ...inGroups(
        drawn,
        at => {
          const kind = chance.pick(kinds)
          const techn = kind.startsWith('Container') ? ', "Go"' : ''
          return `${kind}(e${at}, "${drawn.names[at]}"${techn}, "Keeps what others need")`
        },
        (name, group) => `System_Boundary(g${group}, "${name}") {`,
        '}',
      ),
      ...drawn.links.map(
        ({ from, to, label }) =>
          `Rel(e${from}, e${to}, "${label || 'uses'}"${chance.in100(40) ? ', "JSON"' : ''})`,
      ),
    ]
  },

  usecase(chance) {
    const drawn = sketch(chance, 70)
    const actors = 1 + chance.below(3)
    const { names } = drawn
    const cases = names.slice(actors)
    const any = () => actors + chance.below(cases.length)
    const arrow = () =>
      chance.isLabelled ? `-- "${chance.pick(LABELS)}" ${chance.pick(['-->', '--'])}` : '-->'
    const links = cases.map((_, at) => `u${chance.below(actors)} ${arrow()} u${actors + at}`)
    for (let more = chance.below(3); more > 0; more--) {
      const [from, to] = [any(), any()]
      if (from !== to) links.push(`u${from} ..> : ${chance.pick(['include', 'extend'])} u${to}`)
    }
    return [
      'usecase-beta',
      ...names.slice(0, actors).map((name, at) => `actor u${at}("${name}")`),
      ...(drawn.groups.length > 0 ? [`systemBoundary "${drawn.groups[0]}"`] : []),
      ...cases.map((name, at) => `u${actors + at}("${name}")`),
      ...(drawn.groups.length > 0 ? ['end'] : []),
      ...new Set(links),
    ]
  },

  eventmodeling(chance) {
    const { names } = sketch({ ...chance, isPlain: true }, 0)
    const kinds = ['ui', 'cmd', 'evt', 'rmo', 'pcr']
    const numberOf = (at: number) => String(at + 1).padStart(2, '0')
    return [
      'eventmodeling',
      ...names.map((name, at) => {
        const [kind, space] = [chance.pick(at === 0 ? ['ui'] : kinds), chance.in100(25) ? 'Sales.' : '']
        const from = at > 1 && chance.in100(20) ? ` ->> ${numberOf(chance.below(at))}` : ''
        const data = from === '' && chance.in100(20) ? ' { id: 12 }' : ''
        return `tf ${numberOf(at)} ${kind} ${space}${name.replace(/\W/g, '')}${from}${data}`
      }),
    ]
  },
}

export const TYPES_WITH_LINES: readonly string[] = Object.keys(WRITERS)
export const CHART_TYPES: readonly string[] = Object.keys(CHART_WRITERS)

/**
 * The same text for the same seed. `size` counts its nodes; without it there are a few. `isLabelled` gives every link a
 * label.
 */
export function agentDiagram(type: string, seed: number, size = 0, isLabelled = false): string {
  const random = randomFrom(seed)
  const below = (count: number) => Math.floor(random() * count)
  const chance: Chance = {
    below,
    pick: from => from[below(from.length)]!,
    in100: share => random() * 100 < share,
    size,
    isLabelled,
  }
  return (WRITERS[type] ?? CHART_WRITERS[type]!)(chance).join('\n')
}
