// Random diagrams as agents write them, for all types that don't consist of nodes and lines: charts, trees, boards, git
// histories, sequences and timelines.
import type { RandomContext } from './agentDiagrams.ts'

/**
 * Several writers put these names into the text without quotes. sankeyLines writes them between
 * commas, so a name with a comma would split its row into too many fields.
 */
const SYSTEM_NAMES = [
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
/**
 * The journey and gantt writers put a task in front of a colon, and the kanban writer puts it
 * between square brackets. A task must therefore contain no colon, quote or bracket.
 */
const TASKS = [
  ...['Review', 'Write tests', 'Fix the login', 'Measure the start', 'Release', 'Ask the customer', 'Plan'],
  ...['Move the database', 'Remove old flags', 'Answer mails', 'Translate', 'Update packages'],
  ...[
    'Compare what the provider refused with our own log',
    'Export all invoices of last year to the archive',
  ],
  ...['修复登录', '发布新版本', '每晚导出所有发票到归档存储', '评审设计'],
]
/**
 * These texts stand at the end of a sequence line, after its colon. A further colon, as in "event:
 * order.paid", is then part of the message.
 */
const MESSAGES = [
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

/**
 * Returns how many elements to write. If the test asks for a size, that is the number, within the given limits.
 * Otherwise, the number is small and random.
 */
const randomCount = ({ size, randomBelow }: RandomContext, min: number, max = Infinity) =>
  size > 0 ? Math.min(max, Math.max(min, size)) : min + randomBelow(min)

/** Returns a function that picks random names. A repeated name gets a number, so that all names are unique. */
function createNamePicker({ pick }: RandomContext, names: readonly string[]): () => string {
  // The counts belong to one picker, so two pickers with the same list can return the same name.
  // Within one picker, the third "Orders" becomes "Orders 3". That is unique as long as no name in
  // the list already ends in such a number.
  const timesUsed = new Map<string, number>()
  return () => {
    const name = pick(names)
    const times = (timesUsed.get(name) ?? 0) + 1
    timesUsed.set(name, times)
    return times > 1 ? `${name} ${times}` : name
  }
}

/** Returns random depths for the rows of a tree. Each row is at most one level deeper than the previous one. */
function randomDepths({ randomBelow }: RandomContext, count: number, maxDepth: number): number[] {
  // The depth is carried over from row to row, so the rows have to be created in order.
  let depth = 0
  return Array.from({ length: count }, (_, at) => {
    // randomBelow excludes its limit, so the result is between 1 and the smaller of maxDepth and
    // depth + 1. With maxDepth 4, a row after depth 2 gets 1, 2 or 3, and a row after depth 4 gets
    // 1 to 4. The first row has no parent and gets 1.
    depth = at === 0 ? 1 : 1 + randomBelow(Math.min(maxDepth, depth + 1))
    return depth
  })
}

/**
 * `next` is the line that starts the second part of a block. Blocks without it have one part and
 * are closed directly with "end".
 */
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

/**
 * Keeps two stacks while it writes: the open blocks and the calls without an answer. Every pass of
 * the loop writes at least one message after it may have opened a block and before it may close
 * one, so no block is closed before it has a message.
 */
function sequenceLines(context: RandomContext): string[] {
  const { randomBelow, pick, randomBool } = context
  const nameOf = createNamePicker(context, SYSTEM_NAMES)
  const people = Array.from({ length: 2 + randomBelow(context.size > 0 ? 8 : 4) }, (_, at) => `p${at}`)
  const declared = people.map(id => `${randomBool(20) ? 'actor' : 'participant'} ${id} as ${nameOf()}`)
  // A box takes the second and third participant. With more than three people, there is at least
  // one outside on either side: of p0 to p4, p1 and p2 are in the box.
  const boxed = people.length > 3 && randomBool(40)
  const lines = boxed
    ? [
        declared[0]!,
        `box ${pick(['Back office', 'Aqua Our cloud', '内部系统'])}`,
        ...declared.slice(1, 3),
        'end',
      ]
    : declared
  // Without a box, `lines` is the `declared` array itself and grows with each push. `declared` is
  // read again only here, where there is a box and `lines` is an array of its own.
  if (boxed) lines.push(...declared.slice(3))
  if (randomBool(30)) lines.push('autonumber')
  // An entry is the line that starts the second part of the block, or undefined if only "end" is
  // left to write.
  const blocks: (string | undefined)[] = []
  // Pairs of caller and called participant, the latest call last. Each pair stands for an
  // activation that still has to be ended.
  const calls: [string, string][] = []
  // Needs at least two people, or there would be nothing to pick from.
  const other = (than: string) => pick(people.filter(each => each !== than))
  for (let remaining = randomCount(context, 5), createdCount = 0; remaining > 0; remaining--) {
    // The participant that was called last and hasn't answered goes on talking. If no call is
    // open, it is the first one.
    const from = calls.at(-1)?.[1] ?? people[0]!
    if (randomBool(12) && blocks.length < 3) {
      const [opening, next] = pick(BLOCKS)
      lines.push(opening)
      blocks.push(next)
    }
    if (randomBool(10))
      lines.push(`note ${randomBool(50) ? 'right of' : 'left of'} ${pick(people)}: ${pick(MESSAGES)}`)
    else if (randomBool(8)) lines.push(`note over ${from},${other(from)}: ${pick(MESSAGES)}`)
    if (randomBool(8)) lines.push(`${from}->>${from}: ${pick(MESSAGES)}`)
    else if (randomBool(5)) {
      // Created participants are not added to `people`. So no later pass can write a message or
      // note for one that was already destroyed.
      const id = `made${createdCount++}`
      // The message to the new participant has to follow its creation directly. The same goes for
      // "destroy" below and the last message of the participant.
      lines.push(`create participant ${id} as ${nameOf()}`, `${from}->>${id}: ${pick(MESSAGES)}`)
      if (randomBool(60)) lines.push(`${id}-->>${from}: ${pick(MESSAGES)}`)
      if (randomBool(60)) lines.push(`destroy ${id}`, `${id}-x${from}: ${pick(MESSAGES)}`)
    } else if (calls.length > 0 && randomBool(45)) {
      // The "+" of a call activates the receiver, and the "-" of an answer deactivates the sender.
      // Taking the latest call from the stack gives each "+" exactly one "-", sent by the
      // participant that was activated.
      const [caller, called] = calls.pop()!
      lines.push(`${called}-->>-${caller}: ${pick(MESSAGES)}`)
    } else if (calls.length < 4 && randomBool(60)) {
      const to = other(from)
      calls.push([from, to])
      lines.push(`${from}->>+${to}: ${pick(MESSAGES)}`)
    } else
      lines.push(
        `${from}${pick(['->>', '-->>', '-)', '->', '-x', '<<->>'])}${other(from)}: ${pick(MESSAGES)}`,
      )
    if (blocks.length > 0 && randomBool(25)) {
      // A block with two parts is popped twice. For "alt the card is valid", the first time writes
      // the "else" line and pushes undefined, and the second time writes "end".
      const next = blocks.pop()
      lines.push(next ?? 'end')
      if (next) blocks.push(undefined)
    }
  }
  // Answers the calls that are still open, the innermost first. This happens before the blocks are
  // closed.
  for (const [caller, called] of calls.toReversed()) lines.push(`${called}-->>-${caller}: ${pick(MESSAGES)}`)
  // Each open block needs one "end", whether or not its second part was started.
  return ['sequenceDiagram', ...lines, ...blocks.map(() => 'end')]
}

/**
 * Follows the state that the git commands would lead to: the current branch and the commits on
 * each branch. This way, it writes no checkout of an unknown branch and no merge without commits.
 */
function gitLines(context: RandomContext): string[] {
  const { pick, randomBool } = context
  const nextCommit = createNamePicker(context, TASKS)
  // The picker numbers repeated names and "main" isn't in the list, so no branch is created twice.
  const nextBranch = createNamePicker(context, [
    'develop',
    'release',
    'feature/login-with-passkeys',
    'hotfix',
    '支付',
    'docs',
  ])
  const lines: string[] = []
  /** For each branch, the commits since it was last merged. */
  const branches = new Map<string, string[]>([['main', []]])
  let current = 'main'
  const tag = () =>
    randomBool(15) ? ` tag: "${pick(['v1.0', 'v2.0.0-beta.1', '正式版', 'before the move'])}"` : ''
  // Also records the name if the line is written without an id, because only the number of commits
  // matters for a merge.
  const commit = () => {
    const id = nextCommit()
    const type = randomBool(10) ? ` type: ${pick(['HIGHLIGHT', 'REVERSE'])}` : ''
    lines.push(randomBool(75) ? `commit id: "${id}"${type}${tag()}` : `commit${type}${tag()}`)
    branches.get(current)!.push(id)
  }
  // Gives "main" a commit before the first branch can start from it.
  commit()
  for (let remaining = randomCount(context, 6); remaining > 0; remaining--) {
    if (randomBool(15) && branches.size < 8) {
      current = nextBranch()
      branches.set(current, [])
      lines.push(`branch "${current}"`)
      // The new branch gets a commit at once, so it can be merged as soon as another branch is
      // checked out.
      commit()
    } else if (randomBool(25) && branches.size > 1) {
      // The branch has to be remembered before the switch, because it is the one that may be
      // merged into the new current branch. As there are at least two branches, the filter below
      // leaves one to pick.
      const from = current
      current = pick([...branches.keys()].filter(name => name !== from))
      lines.push(`checkout "${current}"`)
      // A branch can only be merged if it has commits that the other branch lacks.
      if (randomBool(50) && branches.get(from)!.length > 0) {
        // The target gets a commit of its own first, so that the merge joins two branches that
        // have both moved on.
        commit()
        lines.push(`merge "${from}"${tag()}`)
        // Without this, the same commits could be merged a second time. The branch can be merged
        // again after its next commit.
        branches.set(from, [])
      } else commit()
    } else commit()
  }
  return [`gitGraph${pick([':', ':', ' TB:'])}`, ...lines]
}

/**
 * In a shape, "~" stands for the identifier and "%" for the name. Row 3 at depth 2 with the shape
 * "~[%]" becomes "n3[Orders]" after four spaces. Depths start at 1, so each row is indented
 * further than the root that the callers write. A name with "$" could be taken for a replacement
 * pattern by `replace`.
 */
function treeLines(
  context: RandomContext,
  names: readonly string[],
  count: number,
  shapes: readonly string[],
): string[] {
  const nameOf = createNamePicker(context, names)
  return randomDepths(context, count, 4).map(
    (depth, at) => '  '.repeat(depth) + context.pick(shapes).replace('~', `n${at}`).replace('%', nameOf()),
  )
}

function wardleyLines(context: RandomContext): string[] {
  const { randomBelow, randomBool, pick } = context
  const nameOf = createNamePicker(context, [...SYSTEM_NAMES, ...TASKS])
  const count = randomCount(context, 6, 40)
  // Keeps points off the edge of the map and writes two decimals.
  const formatCoordinate = (value: number) => Math.min(0.98, Math.max(0.02, value)).toFixed(2)
  const names = Array.from({ length: count }, nameOf)
  // Five of the nine marks are empty, so more than half of the components have none.
  const marks = ['', '', '', '', '', ' (build)', ' (buy)', ' (outsource)', ' inertia']
  const lines = names.map((name, at) => {
    // Later names are lower on the map, with a random shift of up to 0.05. For the sixth of ten
    // names, that is 0.95 - 0.45, so 0.45 to 0.55.
    const visibility = formatCoordinate(0.95 - (0.9 * at) / count + (randomBelow(11) - 5) / 100)
    // Later names also tend to be further right. The sixth of ten gets 0.25 plus 0 to 0.59.
    const evolution = formatCoordinate((at / count) * 0.5 + randomBelow(60) / 100)
    return at < 2
      ? `anchor "${name}" [${visibility}, ${evolution}]`
      : `component "${name}" [${visibility}, ${evolution}]${pick(marks)}`
  })
  // Starts after the two anchors. Each component gets a link from a name one to five places before
  // it, or from the first name if that would be before the start. As links lead from earlier to
  // later names, they can't form a cycle.
  for (let at = 2; at < count; at++) {
    const label = randomBool(10) ? ` ; ${pick(['needs', 'asks', '依赖'])}` : ''
    lines.push(
      `"${names[Math.max(0, at - 1 - randomBelow(5))]}" ${randomBool(90) ? '->' : '-.->'} "${names[at]}"${label}`,
    )
    if (randomBool(20)) lines.push(`"${names[randomBelow(at)]}" -> "${names[at]}"`)
    if (randomBool(8)) lines.push(`evolve "${names[at]}" ${formatCoordinate(0.7 + randomBelow(25) / 100)}`)
  }
  if (randomBool(40)) lines.push(`note "${pick(TASKS)}" [${formatCoordinate(randomBelow(90) / 100)}, 0.30]`)
  return ['wardley-beta', 'title What the shop depends on', ...lines]
}

function sankeyLines(context: RandomContext): string[] {
  const { randomBelow, randomBool } = context
  const nameOf = createNamePicker(context, SYSTEM_NAMES)
  const count = randomCount(context, 6, 60)
  const columns = Array.from({ length: 3 + randomBelow(3) }, () => [] as string[])
  // Deals the names out in turn. There are at least 6 names for at most 5 columns, so no column is
  // empty and a target can be picked from each.
  for (let at = 0; at < count; at++) columns[at % columns.length]!.push(nameOf())
  const lines: string[] = []
  for (const [column, names] of columns.entries())
    for (const name of names) {
      // One in ten names tries to skip a column and takes the next one if there is none behind it.
      // Names in the last column find neither and have no outgoing flows. Flows only lead to later
      // columns, so there are no cycles.
      const next = columns[column + 1 + (randomBool(10) ? 1 : 0)] ?? columns[column + 1]
      if (!next) continue
      for (let flows = 1 + randomBelow(3); flows > 0; flows--)
        lines.push(`${name},${next[randomBelow(next.length)]},${1 + randomBelow(randomBool(20) ? 400 : 40)}`)
    }
  return ['sankey-beta', '', ...lines]
}

/**
 * A rule is built by three functions that call each other: an expression has alternatives, an
 * alternative is a sequence of terms, and a term may hold an expression in brackets.
 */
function ebnfLines(context: RandomContext): string[] {
  const { randomBelow, randomBool, pick } = context
  const names = ['order', 'line', 'customer_name', 'digit', 'letter', 'address', 'payment', 'date', 'amount']
  const terminals = ['";"', '"SELECT"', '","', '"("', '"订单"', '"a longer keyword in quotes"', '"+"']
  const term = (depth: number): string => {
    // Ends the recursion. Terms at depth 0 and 1 may open brackets, those at depth 2 can't, so
    // brackets are nested at most twice.
    if (depth > 1 || randomBool(65)) return pick(randomBool(55) ? names : terminals)
    const inside = () => expression(depth + 1)
    // Picks a function and then calls it, so only the chosen brackets are filled. With finished
    // strings, all three expressions would be created each time.
    return pick([() => `[ ${inside()} ]`, () => `{ ${inside()} }`, () => `( ${inside()} )`])()
  }
  const sequence = (depth: number) => Array.from({ length: 1 + randomBelow(4) }, () => term(depth)).join(', ')
  const expression = (depth: number): string =>
    Array.from({ length: 1 + randomBelow(3) }, () => sequence(depth)).join(' | ')
  // The first names get a rule, but terms use all of them. With two rules, "order" and "line" are
  // defined and the other names are only mentioned.
  const count = randomCount(context, 2, 8)
  return [
    'railroad-ebnf-beta',
    ...Array.from({ length: count }, (_, at) => `${names[at] ?? `rule_${at}`} = ${expression(0)};`),
  ]
}

/**
 * Puts a section line before the first row and then after every `sectionLength` rows. Seven rows
 * with length 3 get sections before rows 0, 3 and 6. The length has to be at least 1.
 */
function inSections(context: RandomContext, rows: readonly string[], sectionLength: number): string[] {
  const nameOf = createNamePicker(context, ['Planning', 'Building', '测试', 'Handing over to support'])
  return rows.flatMap((row, at) => (at % sectionLength === 0 ? [`section ${nameOf()}`, row] : [row]))
}

/**
 * The keys are the types that agentDiagram accepts and CHART_TYPES lists. A key that
 * DIAGRAM_WRITERS also has would never be used, because that table is asked first.
 */
export const CHART_WRITERS: Record<string, (context: RandomContext) => string[]> = {
  sequence: sequenceLines,
  gitGraph: gitLines,
  wardley: wardleyLines,
  sankey: sankeyLines,
  railroad: ebnfLines,

  // The root is indented by one space and the rows of treeLines by at least two, so the mindmap
  // has a single root. Half of the shapes are plain text.
  mindmap: context => [
    'mindmap',
    ' root((The new shop))',
    ...treeLines(context, [...SYSTEM_NAMES, ...TASKS], randomCount(context, 6), [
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
  ishikawa: context => [
    'ishikawa-beta',
    ' The release is late',
    ...treeLines(context, [...SYSTEM_NAMES, ...TASKS], randomCount(context, 6), ['%']),
  ],
  treeView: context => [
    'treeView-beta',
    'shop/',
    ...treeLines(
      context,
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
      randomCount(context, 6),
      ['%', '%', '%', '% ## what it is for', '% ## 从这里开始', '% :::highlight'],
    ),
  ],

  cynefin(context) {
    const { randomBelow, pick, randomBool } = context
    const domains = ['complex', 'complicated', 'clear', 'chaotic', 'confusion']
    const nameOf = createNamePicker(context, TASKS)
    // About a fifth of the elements for each of the five domains. With 40 elements, this is 8, and
    // each domain gets 0 to 15, so some may stay empty.
    const each = Math.max(1, Math.round(randomCount(context, 6, 40) / 5))
    return [
      'cynefin-beta',
      ...domains.flatMap(domain => [
        domain,
        ...Array.from({ length: randomBelow(each * 2) }, () => `  "${nameOf()}"`),
      ]),
      ...Array.from({ length: randomBelow(6) }, () => {
        const label = randomBool(60)
          ? ` : "${pick(['write it down', 'act', '先灭火', 'look at it again next week'])}"`
          : ''
        return `${pick(domains)} --> ${pick(domains)}${label}`
      }),
    ]
  },

  journey(context) {
    const { randomBelow, pick } = context
    const nextTask = createNamePicker(context, TASKS)
    // The same person can be picked twice for one task.
    const people = () => Array.from({ length: 1 + randomBelow(3) }, () => pick(PEOPLE)).join(', ')
    const rows = Array.from(
      { length: randomCount(context, 5, 60) },
      () => `${nextTask()}: ${1 + randomBelow(5)}: ${people()}`,
    )
    return ['journey', 'title A day in the shop', ...inSections(context, rows, 2 + randomBelow(6))]
  },

  timeline(context) {
    const { randomBelow, pick, randomBool } = context
    const rows = Array.from({ length: randomCount(context, 4, 60) }, (_, at) => {
      // Each event brings its own colon, so a row reads like "1990 : Review : Cache".
      const events = Array.from(
        { length: 1 + randomBelow(4) },
        () => ` : ${pick([...TASKS, ...SYSTEM_NAMES])}`,
      ).join('')
      return `${pick([`${1990 + at}`, `March ${1990 + at}`, `${1990 + at} 年`, 'After the move'])}${events}`
    })
    return [
      'timeline',
      'title The shop',
      ...(randomBool(60) ? inSections(context, rows, 2 + randomBelow(6)) : rows),
    ]
  },

  gantt(context) {
    const { randomBelow, pick, randomBool } = context
    const nextTask = createNamePicker(context, TASKS)
    const rows = Array.from({ length: randomCount(context, 6) }, (_, at) => {
      // The first task needs a date, as there is nothing before it. Others may start after a task
      // one to four places earlier, but not before t0. Days run from 10 to 18, so they have two
      // digits.
      const start =
        at === 0 || randomBool(15)
          ? `2026-0${1 + randomBelow(6)}-1${randomBelow(9)}`
          : `after t${Math.max(0, at - 1 - randomBelow(4))}`
      // Milestones and vertical lines have an id like other tasks, so that a later "after" can
      // refer to them.
      if (randomBool(7)) return `${nextTask()} :milestone, t${at}, ${start}, 0d`
      if (randomBool(3)) return `${nextTask()} :vert, t${at}, ${start}, 0d`
      return `${nextTask()} :${pick(['', '', 'done, ', 'active, ', 'crit, ', 'crit, done, '])}t${at}, ${start}, ${1 + randomBelow(20)}d`
    })
    return [
      ...['gantt', 'title The new shop', 'dateFormat YYYY-MM-DD', 'axisFormat %d %b'],
      ...(randomBool(40) ? ['excludes weekends'] : []),
      ...inSections(context, rows, 3 + randomBelow(6)),
    ]
  },

  kanban(context) {
    const { randomBelow, pick, randomBool } = context
    const nextTask = createNamePicker(context, TASKS)
    // The average number of cards per column. For 40 cards, it is 10, and each of the four columns
    // gets 0 to 19.
    const cards = Math.ceil(randomCount(context, 6) / 4)
    const more = () =>
      randomBool(50)
        ? `@{ ticket: SHOP-${randomBelow(999)}, assigned: '${pick(PEOPLE)}', priority: '${pick(['High', 'Very Low'])}' }`
        : ''
    return [
      'kanban',
      ...['Todo', '[In progress]', '评审中', '[Waiting for somebody else]'].flatMap((name, column) => [
        `  ${name}`,
        ...Array.from(
          { length: randomBelow(cards * 2) },
          (_, at) => `    c${column}x${at}[${nextTask()}]${more()}`,
        ),
      ]),
    ]
  },

  // Coordinates are put together as text: "0." and a number from 10 to 98, which has two digits
  // and stays within the chart.
  quadrantChart(context) {
    const { randomBelow } = context
    const nameOf = createNamePicker(context, [...SYSTEM_NAMES, ...TASKS])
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
        { length: randomCount(context, 5, 40) },
        () => `${nameOf()}: [0.${10 + randomBelow(89)}, 0.${10 + randomBelow(89)}]`,
      ),
    ]
  },

  xychart(context) {
    const { randomBelow, pick, randomBool } = context
    // The categories and all series use the same count, so that there is one value for each
    // category.
    const count = randomCount(context, 4, 60)
    const months = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec']
    const nameOf = createNamePicker(context, pick([SYSTEM_NAMES, months, TASKS]))
    // Values stay below 9000, the upper end of the y-axis where it is written.
    const data = () => `[${Array.from({ length: count }, () => randomBelow(9000)).join(', ')}]`
    const series = () =>
      `${pick(['bar', 'bar', 'line'])}${randomBool(50) ? ` "${pick(SYSTEM_NAMES)}"` : ''} ${data()}`
    return [
      `xychart-beta${randomBool(20) ? ' horizontal' : ''}`,
      'title "What was sold"',
      `x-axis ${randomBool(80) ? `[${Array.from({ length: count }, () => `"${nameOf()}"`).join(', ')}]` : '"Week" 1 --> 52'}`,
      `y-axis "${pick(['Sales', 'Thousands of orders in all shops', '销售额'])}"${randomBool(50) ? ' 0 --> 9000' : ''}`,
      ...Array.from({ length: 1 + randomBelow(3) }, series),
    ]
  },

  radar(context) {
    const { randomBelow } = context
    const nameOf = createNamePicker(context, [...SYSTEM_NAMES, ...TASKS])
    // Each curve needs as many values as there are axes. They are between 10 and 99 and so below
    // the maximum of 100.
    const axes = randomCount(context, 3, 16)
    return [
      ...['radar-beta', 'title How the offers compare'],
      ...Array.from({ length: axes }, (_, at) => `axis a${at}["${nameOf()}"]`),
      ...Array.from({ length: 1 + randomBelow(6) }, (_, at) => {
        return `curve c${at}["${nameOf()}"]{${Array.from({ length: axes }, () => 10 + randomBelow(90)).join(', ')}}`
      }),
      'max 100',
    ]
  },

  venn(context) {
    const { randomBelow, randomBool } = context
    const nameOf = createNamePicker(context, [...SYSTEM_NAMES, ...TASKS])
    const sets = Array.from({ length: randomCount(context, 2, 5) }, (_, at) => `S${at}`)
    // Looks only at later sets, so that each pair comes up once: S0 with S1 and S2, then S1 with
    // S2. The double brackets keep the pair together when flatMap removes one level.
    const unions = sets.flatMap((a, at) => sets.slice(at + 1).flatMap(b => (randomBool(60) ? [[a, b]] : [])))
    // A set has a size of at least 8 and the overlap of a pair at most 4, so an overlap is smaller
    // than both of its sets. In the union of three, the array turns into "S0,S1,S2" by itself.
    return [
      'venn-beta',
      ...sets.flatMap(id => [
        `set ${id}["${nameOf()}"]: ${8 + randomBelow(20)}`,
        ...Array.from({ length: randomBelow(3) }, (_, at) => `  text t${id}${at}["${nameOf()}"]`),
      ]),
      ...unions.map(([a, b]) => `union ${a},${b}["${nameOf()}"]: ${2 + randomBelow(3)}`),
      ...(sets.length > 2 && randomBool(50) ? [`union ${sets.slice(0, 3)}["${nameOf()}"]`] : []),
    ]
  },

  pie(context) {
    const { randomBelow, randomBool } = context
    const nameOf = createNamePicker(context, [...SYSTEM_NAMES, ...TASKS])
    // Most slices are at most 30 and some up to 300, so that tiny slices stand next to large ones.
    // None is 0.
    const rows = Array.from(
      { length: randomCount(context, 3, 30) },
      () => `"${nameOf()}" : ${1 + randomBelow(randomBool(30) ? 300 : 30)}`,
    )
    return [`pie${randomBool(50) ? ' showData' : ''}`, 'title Where the money goes', ...rows]
  },

  treemap(context) {
    const nameOf = createNamePicker(context, [...SYSTEM_NAMES, ...TASKS])
    const rows = randomDepths(context, randomCount(context, 6), 3)
    return [
      'treemap-beta',
      ...rows.map((depth, at) => {
        // Only a row without children gets a value. For the depths 1, 2, 2, 1, the first row has
        // none and the others do. The last row has no successor and counts as childless.
        const value = (rows[at + 1] ?? 0) > depth ? '' : `: ${1 + context.randomBelow(300)}`
        return `${'  '.repeat(depth - 1)}"${nameOf()}"${value}`
      }),
    ]
  },

  // "+16" means a field of 16 bits that starts where the previous one ends, so no positions have
  // to be calculated. Widths listed twice are picked more often.
  packet(context) {
    const { pick } = context
    const nameOf = createNamePicker(context, [...SYSTEM_NAMES, 'Time to live of this packet'])
    return [
      ...['packet-beta', 'title An order'],
      ...Array.from(
        { length: randomCount(context, 5, 60) },
        () => `+${pick([1, 1, 3, 4, 8, 16, 16, 32])}: "${nameOf()}"`,
      ),
    ]
  },
}
