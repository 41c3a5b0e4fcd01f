// Diagrams by chance, as agents write them, of the types that need no layout of nodes and lines: charts, trees, boards,
// histories, and what happens in time.
import type { Chance } from './agentDiagrams.ts'

const THINGS = [
  ...[
    'Orders',
    'Billing',
    'Payment provider',
    'Search',
    'Job queue',
    'Mailer',
    'Web app',
    'Gateway',
    'Cache',
  ],
  ...['Invoices', 'Login', 'Sync service', 'Monthly report', 'Stock', 'Customer', 'Upload', 'API', 'Ledger'],
  ...['订单服务', '支付网关', '消息队列', '用户', '库存'],
]
const DEEDS = [
  ...['Review', 'Write tests', 'Fix the login', 'Measure the start', 'Release', 'Ask the customer', 'Plan'],
  ...['Move the database', 'Remove old flags', 'Answer mails', 'Translate', 'Update packages'],
  ...[
    'Compare what the provider refused with our own log',
    'Export all invoices of last year to the archive',
  ],
  ...['修复登录', '发布新版本', '每晚导出所有发票到归档存储', '评审设计'],
]
const SAYINGS = [
  ...[
    'get /orders',
    'ok',
    '200 OK',
    'save',
    'who is it?',
    'token',
    'not found',
    'retry in 5 s',
    'list of orders',
  ],
  ...['POST /v1/payments { amount, currency, customer }', 'asks whether the order may still be changed'],
  ...[
    '查询库存',
    '支付成功后通知用户和仓库',
    'done',
    'Reads settings,<br/>then connects',
    'event: order.paid',
  ],
]

const PEOPLE = ['Ada', 'Finn', 'Mira', 'Support', '小岚', 'Customer', 'The night shift']

/** As many as wanted, few where nobody asked, and never more than people would write. */
const some = ({ size, below }: Chance, few: number, most = Infinity) =>
  size > 0 ? Math.min(most, Math.max(few, size)) : few + below(few)

/** No name comes twice. */
function namer({ pick }: Chance, from: readonly string[]): () => string {
  const taken = new Map<string, number>()
  return () => {
    const name = pick(from)
    const times = (taken.get(name) ?? 0) + 1
    taken.set(name, times)
    return times > 1 ? `${name} ${times}` : name
  }
}

/** Depths of the rows of a tree, each at most one more than the one before it. */
function depths({ below }: Chance, count: number, deepest: number): number[] {
  let depth = 0
  return Array.from({ length: count }, (_, at) => {
    depth = at === 0 ? 1 : 1 + below(Math.min(deepest, depth + 1))
    return depth
  })
}

const BLOCKS: readonly (readonly [opening: string, next?: string])[] = [
  ['alt the card is valid', 'else it was refused by the provider'],
  ['alt 支付成功', 'else 支付失败'],
  ['loop every 5 s'],
  ['loop until all invoices of the last month are exported'],
  ['opt first visit'],
  ['par to the warehouse', 'and to the customer'],
  ['critical connect to the database', 'option no answer in time'],
  ['break nobody is signed in'],
  ['rect rgb(220, 235, 250)'],
]

function sequenceLines(chance: Chance): string[] {
  const { below, pick, in100 } = chance
  const nameOf = namer(chance, THINGS)
  const people = Array.from({ length: 2 + below(chance.size > 0 ? 8 : 4) }, (_, at) => `p${at}`)
  const declared = people.map(id => `${in100(20) ? 'actor' : 'participant'} ${id} as ${nameOf()}`)
  const boxed = people.length > 3 && in100(40)
  const lines = boxed
    ? [
        declared[0]!,
        `box ${pick(['Back office', 'Aqua Our cloud', '内部系统'])}`,
        ...declared.slice(1, 3),
        'end',
      ]
    : declared
  if (boxed) lines.push(...declared.slice(3))
  if (in100(30)) lines.push('autonumber')
  const blocks: (string | undefined)[] = []
  const calls: [string, string][] = []
  const other = (than: string) => pick(people.filter(each => each !== than))
  for (let left = some(chance, 5), made = 0; left > 0; left--) {
    const from = calls.at(-1)?.[1] ?? people[0]!
    if (in100(12) && blocks.length < 3) {
      const [opening, next] = pick(BLOCKS)
      lines.push(opening)
      blocks.push(next)
    }
    if (in100(10)) lines.push(`note ${in100(50) ? 'right of' : 'left of'} ${pick(people)}: ${pick(SAYINGS)}`)
    else if (in100(8)) lines.push(`note over ${from},${other(from)}: ${pick(SAYINGS)}`)
    if (in100(8)) lines.push(`${from}->>${from}: ${pick(SAYINGS)}`)
    else if (in100(5)) {
      const id = `made${made++}`
      lines.push(`create participant ${id} as ${nameOf()}`, `${from}->>${id}: ${pick(SAYINGS)}`)
      if (in100(60)) lines.push(`${id}-->>${from}: ${pick(SAYINGS)}`)
      if (in100(60)) lines.push(`destroy ${id}`, `${id}-x${from}: ${pick(SAYINGS)}`)
    } else if (calls.length > 0 && in100(45)) {
      const [caller, called] = calls.pop()!
      lines.push(`${called}-->>-${caller}: ${pick(SAYINGS)}`)
    } else if (calls.length < 4 && in100(60)) {
      const to = other(from)
      calls.push([from, to])
      lines.push(`${from}->>+${to}: ${pick(SAYINGS)}`)
    } else
      lines.push(`${from}${pick(['->>', '-->>', '-)', '->', '-x', '<<->>'])}${other(from)}: ${pick(SAYINGS)}`)
    if (blocks.length > 0 && in100(25)) {
      const next = blocks.pop()
      lines.push(next ?? 'end')
      if (next) blocks.push(undefined)
    }
  }
  for (const [caller, called] of calls.toReversed()) lines.push(`${called}-->>-${caller}: ${pick(SAYINGS)}`)
  return ['sequenceDiagram', ...lines, ...blocks.map(() => 'end')]
}

function gitLines(chance: Chance): string[] {
  const { pick, in100 } = chance
  const commitOf = namer(chance, DEEDS)
  const branchOf = namer(chance, [
    'develop',
    'release',
    'feature/login-with-passkeys',
    'hotfix',
    '支付',
    'docs',
  ])
  const lines: string[] = []
  /** The commits of each branch, its first one included. */
  const branches = new Map<string, string[]>([['main', []]])
  let current = 'main'
  const tag = () =>
    in100(15) ? ` tag: "${pick(['v1.0', 'v2.0.0-beta.1', '正式版', 'before the move'])}"` : ''
  const commit = () => {
    const id = commitOf()
    const type = in100(10) ? ` type: ${pick(['HIGHLIGHT', 'REVERSE'])}` : ''
    lines.push(in100(75) ? `commit id: "${id}"${type}${tag()}` : `commit${type}${tag()}`)
    branches.get(current)!.push(id)
  }
  commit()
  for (let left = some(chance, 6); left > 0; left--) {
    if (in100(15) && branches.size < 8) {
      current = branchOf()
      branches.set(current, [])
      lines.push(`branch "${current}"`)
      commit()
    } else if (in100(25) && branches.size > 1) {
      const from = current
      current = pick([...branches.keys()].filter(name => name !== from))
      lines.push(`checkout "${current}"`)
      // What has commits that the other one lacks can be merged.
      if (in100(50) && branches.get(from)!.length > 0) {
        commit()
        lines.push(`merge "${from}"${tag()}`)
        branches.set(from, [])
      } else commit()
    } else commit()
  }
  return [`gitGraph${pick([':', ':', ' TB:'])}`, ...lines]
}

function treeLines(
  chance: Chance,
  from: readonly string[],
  count: number,
  shapes: readonly string[],
): string[] {
  const nameOf = namer(chance, from)
  return depths(chance, count, 4).map(
    (depth, at) => '  '.repeat(depth) + chance.pick(shapes).replace('~', `n${at}`).replace('%', nameOf()),
  )
}

function wardleyLines(chance: Chance): string[] {
  const { below, in100, pick } = chance
  const nameOf = namer(chance, [...THINGS, ...DEEDS])
  const count = some(chance, 6, 40)
  const place = (value: number) => Math.min(0.98, Math.max(0.02, value)).toFixed(2)
  const names = Array.from({ length: count }, nameOf)
  const marks = ['', '', '', '', '', ' (build)', ' (buy)', ' (outsource)', ' inertia']
  const lines = names.map((name, at) => {
    const high = place(0.95 - (0.9 * at) / count + (below(11) - 5) / 100)
    const wide = place((at / count) * 0.5 + below(60) / 100)
    return at < 2
      ? `anchor "${name}" [${high}, ${wide}]`
      : `component "${name}" [${high}, ${wide}]${pick(marks)}`
  })
  for (let at = 2; at < count; at++) {
    const label = in100(10) ? ` ; ${pick(['needs', 'asks', '依赖'])}` : ''
    lines.push(
      `"${names[Math.max(0, at - 1 - below(5))]}" ${in100(90) ? '->' : '-.->'} "${names[at]}"${label}`,
    )
    if (in100(20)) lines.push(`"${names[below(at)]}" -> "${names[at]}"`)
    if (in100(8)) lines.push(`evolve "${names[at]}" ${place(0.7 + below(25) / 100)}`)
  }
  if (in100(40)) lines.push(`note "${pick(DEEDS)}" [${place(below(90) / 100)}, 0.30]`)
  return ['wardley-beta', 'title What the shop depends on', ...lines]
}

function sankeyLines(chance: Chance): string[] {
  const { below, in100 } = chance
  const nameOf = namer(chance, THINGS)
  const count = some(chance, 6, 60)
  const columns = Array.from({ length: 3 + below(3) }, () => [] as string[])
  for (let at = 0; at < count; at++) columns[at % columns.length]!.push(nameOf())
  const lines: string[] = []
  for (const [column, names] of columns.entries())
    for (const name of names) {
      const next = columns[column + 1 + (in100(10) ? 1 : 0)] ?? columns[column + 1]
      if (!next) continue
      for (let flows = 1 + below(3); flows > 0; flows--)
        lines.push(`${name},${next[below(next.length)]},${1 + below(in100(20) ? 400 : 40)}`)
    }
  return ['sankey-beta', '', ...lines]
}

function ebnfLines(chance: Chance): string[] {
  const { below, in100, pick } = chance
  const names = ['order', 'line', 'customer_name', 'digit', 'letter', 'address', 'payment', 'date', 'amount']
  const words = ['";"', '"SELECT"', '","', '"("', '"订单"', '"a longer keyword in quotes"', '"+"']
  const one = (depth: number): string => {
    if (depth > 1 || in100(65)) return pick(in100(55) ? names : words)
    const inside = () => any(depth + 1)
    return pick([() => `[ ${inside()} ]`, () => `{ ${inside()} }`, () => `( ${inside()} )`])()
  }
  const row = (depth: number) => Array.from({ length: 1 + below(4) }, () => one(depth)).join(', ')
  const any = (depth: number): string => Array.from({ length: 1 + below(3) }, () => row(depth)).join(' | ')
  const count = some(chance, 2, 8)
  return [
    'railroad-ebnf-beta',
    ...Array.from({ length: count }, (_, at) => `${names[at] ?? `rule_${at}`} = ${any(0)};`),
  ]
}

function inSections(chance: Chance, rows: readonly string[], each: number): string[] {
  const nameOf = namer(chance, ['Planning', 'Building', '测试', 'Handing over to support'])
  return rows.flatMap((row, at) => (at % each === 0 ? [`section ${nameOf()}`, row] : [row]))
}

export const CHART_WRITERS: Record<string, (chance: Chance) => string[]> = {
  sequence: sequenceLines,
  gitGraph: gitLines,
  wardley: wardleyLines,
  sankey: sankeyLines,
  railroad: ebnfLines,

  mindmap: chance => [
    'mindmap',
    ' root((The new shop))',
    ...treeLines(chance, [...THINGS, ...DEEDS], some(chance, 6), [
      '%',
      '%',
      '%',
      '%',
      '~[%]',
      '~(%)',
      '~((%))',
      '~{{%}}',
    ]),
  ],
  ishikawa: chance => [
    'ishikawa-beta',
    ' The release is late',
    ...treeLines(chance, [...THINGS, ...DEEDS], some(chance, 6), ['%']),
  ],
  treeView: chance => [
    'treeView-beta',
    'shop/',
    ...treeLines(
      chance,
      [
        'src/',
        'orders.ts',
        'docs/',
        'README.md',
        'a-file-with-a-much-longer-name.test.ts',
        '读我.md',
        '图片/',
        'api.ts',
      ],
      some(chance, 6),
      ['%', '%', '%', '% ## what it is for', '% ## 从这里开始', '% :::highlight'],
    ),
  ],

  cynefin(chance) {
    const { below, pick, in100 } = chance
    const domains = ['complex', 'complicated', 'clear', 'chaotic', 'confusion']
    const nameOf = namer(chance, DEEDS)
    const each = Math.max(1, Math.round(some(chance, 6, 40) / 5))
    return [
      'cynefin-beta',
      ...domains.flatMap(domain => [
        domain,
        ...Array.from({ length: below(each * 2) }, () => `  "${nameOf()}"`),
      ]),
      ...Array.from({ length: below(6) }, () => {
        const label = in100(60)
          ? ` : "${pick(['write it down', 'act', '先灭火', 'look at it again next week'])}"`
          : ''
        return `${pick(domains)} --> ${pick(domains)}${label}`
      }),
    ]
  },

  journey(chance) {
    const { below, pick } = chance
    const deedOf = namer(chance, DEEDS)
    const people = () => Array.from({ length: 1 + below(3) }, () => pick(PEOPLE)).join(', ')
    const rows = Array.from(
      { length: some(chance, 5, 60) },
      () => `${deedOf()}: ${1 + below(5)}: ${people()}`,
    )
    return ['journey', 'title A day in the shop', ...inSections(chance, rows, 2 + below(6))]
  },

  timeline(chance) {
    const { below, pick, in100 } = chance
    const rows = Array.from({ length: some(chance, 4, 60) }, (_, at) => {
      const events = Array.from({ length: 1 + below(4) }, () => ` : ${pick([...DEEDS, ...THINGS])}`).join('')
      return `${pick([`${1990 + at}`, `March ${1990 + at}`, `${1990 + at} 年`, 'After the move'])}${events}`
    })
    return ['timeline', 'title The shop', ...(in100(60) ? inSections(chance, rows, 2 + below(6)) : rows)]
  },

  gantt(chance) {
    const { below, pick, in100 } = chance
    const deedOf = namer(chance, DEEDS)
    const rows = Array.from({ length: some(chance, 6) }, (_, at) => {
      const start =
        at === 0 || in100(15)
          ? `2026-0${1 + below(6)}-1${below(9)}`
          : `after t${Math.max(0, at - 1 - below(4))}`
      if (in100(7)) return `${deedOf()} :milestone, t${at}, ${start}, 0d`
      if (in100(3)) return `${deedOf()} :vert, t${at}, ${start}, 0d`
      return `${deedOf()} :${pick(['', '', 'done, ', 'active, ', 'crit, ', 'crit, done, '])}t${at}, ${start}, ${1 + below(20)}d`
    })
    return [
      ...['gantt', 'title The new shop', 'dateFormat YYYY-MM-DD', 'axisFormat %d %b'],
      ...(in100(40) ? ['excludes weekends'] : []),
      ...inSections(chance, rows, 3 + below(6)),
    ]
  },

  kanban(chance) {
    const { below, pick, in100 } = chance
    const deedOf = namer(chance, DEEDS)
    const cards = Math.ceil(some(chance, 6) / 4)
    const more = () =>
      in100(50)
        ? `@{ ticket: SHOP-${below(999)}, assigned: '${pick(PEOPLE)}', priority: '${pick(['High', 'Very Low'])}' }`
        : ''
    return [
      'kanban',
      ...['Todo', '[In progress]', '评审中', '[Waiting for somebody else]'].flatMap((name, column) => [
        `  ${name}`,
        ...Array.from({ length: below(cards * 2) }, (_, at) => `    c${column}x${at}[${deedOf()}]${more()}`),
      ]),
    ]
  },

  quadrantChart(chance) {
    const { below } = chance
    const nameOf = namer(chance, [...THINGS, ...DEEDS])
    return [
      ...[
        'quadrantChart',
        'title What to do first',
        'x-axis Little work --> Much work',
        'y-axis Of little use --> Very useful',
      ],
      ...[
        'quadrant-1 Plan it',
        'quadrant-2 Do it now',
        'quadrant-3 When there is time',
        'quadrant-4 Leave it',
      ],
      ...Array.from(
        { length: some(chance, 5, 40) },
        () => `${nameOf()}: [0.${10 + below(89)}, 0.${10 + below(89)}]`,
      ),
    ]
  },

  xychart(chance) {
    const { below, pick, in100 } = chance
    const count = some(chance, 4, 60)
    const months = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec']
    const nameOf = namer(chance, pick([THINGS, months, DEEDS]))
    const data = () => `[${Array.from({ length: count }, () => below(9000)).join(', ')}]`
    const series = () => `${pick(['bar', 'bar', 'line'])}${in100(50) ? ` "${pick(THINGS)}"` : ''} ${data()}`
    return [
      `xychart-beta${in100(20) ? ' horizontal' : ''}`,
      'title "What was sold"',
      `x-axis ${in100(80) ? `[${Array.from({ length: count }, () => `"${nameOf()}"`).join(', ')}]` : '"Week" 1 --> 52'}`,
      `y-axis "${pick(['Sales', 'Thousands of orders in all shops', '销售额'])}"${in100(50) ? ' 0 --> 9000' : ''}`,
      ...Array.from({ length: 1 + below(3) }, series),
    ]
  },

  radar(chance) {
    const { below } = chance
    const nameOf = namer(chance, [...THINGS, ...DEEDS])
    const axes = some(chance, 3, 16)
    return [
      ...['radar-beta', 'title How the offers compare'],
      ...Array.from({ length: axes }, (_, at) => `axis a${at}["${nameOf()}"]`),
      ...Array.from({ length: 1 + below(6) }, (_, at) => {
        return `curve c${at}["${nameOf()}"]{${Array.from({ length: axes }, () => 10 + below(90)).join(', ')}}`
      }),
      'max 100',
    ]
  },

  venn(chance) {
    const { below, in100 } = chance
    const nameOf = namer(chance, [...THINGS, ...DEEDS])
    const sets = Array.from({ length: some(chance, 2, 5) }, (_, at) => `S${at}`)
    const unions = sets.flatMap((a, at) => sets.slice(at + 1).flatMap(b => (in100(60) ? [[a, b]] : [])))
    return [
      'venn-beta',
      ...sets.flatMap(id => [
        `set ${id}["${nameOf()}"]: ${8 + below(20)}`,
        ...Array.from({ length: below(3) }, (_, at) => `  text t${id}${at}["${nameOf()}"]`),
      ]),
      ...unions.map(([a, b]) => `union ${a},${b}["${nameOf()}"]: ${2 + below(3)}`),
      ...(sets.length > 2 && in100(50) ? [`union ${sets.slice(0, 3)}["${nameOf()}"]`] : []),
    ]
  },

  pie(chance) {
    const { below, in100 } = chance
    const nameOf = namer(chance, [...THINGS, ...DEEDS])
    const rows = Array.from(
      { length: some(chance, 3, 30) },
      () => `"${nameOf()}" : ${1 + below(in100(30) ? 300 : 30)}`,
    )
    return [`pie${in100(50) ? ' showData' : ''}`, 'title Where the money goes', ...rows]
  },

  treemap(chance) {
    const nameOf = namer(chance, [...THINGS, ...DEEDS])
    const rows = depths(chance, some(chance, 6), 3)
    return [
      'treemap-beta',
      ...rows.map((depth, at) => {
        const value = (rows[at + 1] ?? 0) > depth ? '' : `: ${1 + chance.below(300)}`
        return `${'  '.repeat(depth - 1)}"${nameOf()}"${value}`
      }),
    ]
  },

  packet(chance) {
    const { pick } = chance
    const nameOf = namer(chance, [...THINGS, 'Time to live of this packet'])
    return [
      ...['packet-beta', 'title An order'],
      ...Array.from(
        { length: some(chance, 5, 60) },
        () => `+${pick([1, 1, 3, 4, 8, 16, 16, 32])}: "${nameOf()}"`,
      ),
    ]
  },
}
