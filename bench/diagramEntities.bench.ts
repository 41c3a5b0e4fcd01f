// Long entity and use case diagrams are read and drawn on the thread that scrolls.
import { parse, render } from '../packages/kiva/src/index.ts'
import { layoutClusters } from '../packages/kiva/src/layout/cluster/layoutClusters.ts'
import type { ErModel } from '../packages/kiva/src/types/er/model.ts'
import { layoutEr } from '../packages/kiva/src/types/er/renderEr.ts'
import { layoutUsecase } from '../packages/kiva/src/types/usecase/layoutUsecase.ts'
import type { UsecaseModel } from '../packages/kiva/src/types/usecase/model.ts'
import { compareLongTexts, many, options, runOf } from './longDiagrams'
import { compare } from './measure'

const tables = (count: number) =>
  `erDiagram\n${many(count, at => `T${at} { int id PK "Never changes"\nstring name }\nT${at >> 1} ||--o{ T${at} : "belongs to"`)}`
const cases = (count: number) =>
  `usecase-beta\n${many(count, at => `u${at}("Light the lamp ${at}") --> u${at + 1}`)}`

for (const [name, write, count] of [
  ['tables', tables, 300],
  ['use cases', cases, 600],
] as const) {
  const [short, long] = [write(count), write(2 * count)]
  compare(
    `reading ${2 * count} ${name} against ${count}`,
    () => parse(short, options),
    () => parse(long, options),
    { atMost: 2.3 },
  )
}

// ---- Measuring and writing together take no longer than the layout

const related = parse(
  `${tables(100)}\n${many(60, at => `T${at} ||--o{ T${(at * 7 + 3) % 100} : x`)}`,
  options,
)
const { nodes, edges } = layoutEr(related as unknown as ErModel, {}, {}, false)
const boxes = nodes.map(({ box }) => box)
const links = edges.map(({ link }) => link)
compare(
  'drawing 100 tables with 160 relationships against their layout alone',
  () => layoutClusters(boxes, links, 'TB', { nodeSep: 48, edgeSep: 20, rankSep: 64, portSep: 24 }),
  () => render(related, options),
  { atMost: 2 },
)

const shop = parse(`${cases(20)}\n${many(8, at => `actor a${at} --> u${at * 2}`)}`, options)
compare(
  'drawing 20 use cases with 8 actors against their labels and their layout alone',
  () => layoutUsecase(shop as unknown as UsecaseModel, {}, {}, false),
  () => render(shop, options),
  { atMost: 1.5 },
)

const styled = (entries: number) =>
  `erDiagram\nclassDef x ${Array(entries).fill('fill:red').join(',')}\n${many(500, at => `T${at}:::x`)}`
const [plain, rich] = [styled(1), styled(100)]
compare(
  '500 entities that share 100 declarations against one',
  () => render(plain, options),
  () => render(rich, options),
  { atMost: 1.5 },
)

compareLongTexts('erDiagram', {
  blanks: runOf(' '),
  'blank lines': runOf(' \n'),
  quotes: runOf('"'),
  directions: runOf('direction '),
  'generic types': length => `A { ${'a~ '.repeat(length / 3)}`,
})
compareLongTexts('usecase-beta', {
  blanks: runOf(' '),
  'blank lines': runOf(' \n'),
  dashes: runOf('-'),
  'open descriptions': runOf('accDescr {\n'),
  'other scripts': length => many(length / 10, at => `"登录${String.fromCharCode(0x4e00 + at)}"`),
})
