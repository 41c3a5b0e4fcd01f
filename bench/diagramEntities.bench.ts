// Long entity relationship and use case diagrams. They are parsed and rendered on the JavaScript thread, and would
// block the app if that took long.
import { parse, render } from '../packages/kiva/src/index.ts'
import { layoutClusters } from '../packages/kiva/src/layout/cluster/layoutClusters.ts'
import type { ErModel } from '../packages/kiva/src/types/er/erModel.ts'
import { layoutEr } from '../packages/kiva/src/types/er/renderEr.ts'
import { layoutUsecase } from '../packages/kiva/src/types/usecase/layoutUsecase.ts'
import type { UsecaseModel } from '../packages/kiva/src/types/usecase/usecaseModel.ts'
import { checkLinearTime, generateLines, highLimits, repeatToLength } from './checkLinearTime'
import { compareSpeed } from './compareSpeed'

/**
 * Each table is joined to the one at half its index, so T5 hangs below T2 and T0 is related to
 * itself. The relationships form a binary tree whose depth barely grows when the count doubles,
 * and there are exactly as many of them as tables.
 */
const tablesText = (count: number) =>
  `erDiagram\n${generateLines(count, at => `T${at} { int id PK "Never changes"\nstring name }\nT${at >> 1} ||--o{ T${at} : "belongs to"`)}`
/**
 * A plain chain. The last statement links to an id one past the end, so a count of 20 also brings
 * in u20, which has no description.
 */
const generateUseCases = (count: number) =>
  `usecase-beta\n${generateLines(count, at => `u${at}("Light the lamp ${at}") --> u${at + 1}`)}`

// The counts differ because a table takes five lines of text and a use case only one.
for (const [name, write, count] of [
  ['tables', tablesText, 300],
  ['use cases', generateUseCases, 600],
] as const) {
  // Twice the text should take about twice as long to read. The limit of 2.3 leaves some room for
  // noise, while quadratic work would come out near 4.
  const [short, long] = [write(count), write(2 * count)]
  compareSpeed(
    `reading ${2 * count} ${name} against ${count}`,
    () => parse(short, highLimits),
    () => parse(long, highLimits),
    { maxRatio: 2.3 },
  )
}

// ---- Measuring the labels and writing the SVG may together take at most as long as the layout

const tablesModel = parse(
  `${tablesText(100)}\n${generateLines(60, at => `T${at} ||--o{ T${(at * 7 + 3) % 100} : x`)}`,
  highLimits,
)
/**
 * This layout runs once, outside the timing. It supplies boxes that already have their measured
 * sizes, so that the baseline below contains no work on labels. The 100 relationships of the tree
 * and the 60 extra ones make the 160 in the name.
 */
const { nodes, edges } = layoutEr(tablesModel as unknown as ErModel, {}, {}, false)
const boxes = nodes.map(({ box }) => box)
const links = edges.map(({ link }) => link)
compareSpeed(
  'drawing 100 tables with 160 relationships against their layout alone',
  () => layoutClusters(boxes, links, 'TB', { nodeSep: 48, edgeSep: 20, rankSep: 64, portSep: 24 }),
  () => render(tablesModel, highLimits),
  { maxRatio: 2 },
)

const useCasesModel = parse(
  `${generateUseCases(20)}\n${generateLines(8, at => `actor a${at} --> u${at * 2}`)}`,
  highLimits,
)
// Here the baseline measures the labels too, so the limit is tighter than for the tables:
// everything else that rendering does may add half of that time.
compareSpeed(
  'drawing 20 use cases with 8 actors against their labels and their layout alone',
  () => layoutUsecase(useCasesModel as unknown as UsecaseModel, {}, {}, false),
  () => render(useCasesModel, highLimits),
  { maxRatio: 1.5 },
)

/**
 * The declarations are written once, in the class, and each entity only names it. Going through
 * them again for each entity would mean 50,000 steps instead of 500, which the limit of 1.5 is
 * meant to reveal.
 */
const styledEntities = (declarations: number) =>
  `erDiagram\nclassDef x ${Array(declarations).fill('fill:red').join(',')}\n${generateLines(500, at => `T${at}:::x`)}`
const [oneDeclaration, manyDeclarations] = [styledEntities(1), styledEntities(100)]
compareSpeed(
  '500 entities that share 100 declarations against one',
  () => render(oneDeclaration, highLimits),
  () => render(manyDeclarations, highLimits),
  { maxRatio: 1.5 },
)

// Each entry writes a text of roughly the requested length. A repeat count is therefore divided by
// the size of its piece, such as 3 for "a~ ".
checkLinearTime('erDiagram', {
  blanks: repeatToLength(' '),
  'blank lines': repeatToLength(' \n'),
  quotes: repeatToLength('"'),
  directions: repeatToLength('direction '),
  'generic types': length => `A { ${'a~ '.repeat(length / 3)}`,
})
// In the last entry, the third character moves on by one code point per line, starting at U+4E00,
// so that neighboring lines differ.
checkLinearTime('usecase-beta', {
  blanks: repeatToLength(' '),
  'blank lines': repeatToLength(' \n'),
  dashes: repeatToLength('-'),
  'open descriptions': repeatToLength('accDescr {\n'),
  'other scripts': length => generateLines(length / 10, at => `"登录${String.fromCharCode(0x4e00 + at)}"`),
})
