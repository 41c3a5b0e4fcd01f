// Long class diagrams are read and drawn on the thread that scrolls.
import { parse, render } from '../packages/kiva/src/index.ts'
import { layoutClusters } from '../packages/kiva/src/layout/cluster/layoutClusters.ts'
import { layoutClassDiagram } from '../packages/kiva/src/types/class/layoutClassDiagram.ts'
import type { ClassDiagramModel } from '../packages/kiva/src/types/class/model.ts'
import { compareLongTexts, many, options, runOf } from './longDiagrams'
import { compare } from './measure'

const classes = (count: number) =>
  `classDiagram\n${many(count, at => `class C${at} {\n+int width\n+area(unit) double\n}\nC${at} "1" --> "*" C${at >> 1} : part of`)}`

const [short, long] = [classes(300), classes(600)]
compare(
  'reading 600 classes against 300',
  () => parse(short, options),
  () => parse(long, options),
  { atMost: 2.3 },
)

// ---- Measuring and writing together take no longer than the layout

const related = many(60, at => `C${at} --> C${(at * 7 + 3) % 100}`)
const model = parse(`${classes(100)}\n${related}`, options)
const scene = layoutClassDiagram(
  model as unknown as ClassDiagramModel,
  {},
  {},
  { topDown: false, compact: false },
)
const boxes = scene.nodes.map(({ box }) => box)
const links = scene.edges.map(({ link }) => link)
const spacing = { nodeSep: 40, edgeSep: 16, rankSep: 72, portSep: 20, apart: true }
compare(
  'drawing 100 classes with 160 relations against their layout alone',
  () => layoutClusters(boxes, links, 'TB', spacing),
  () => render(model, options),
  { atMost: 2 },
)

const styled = (entries: number) =>
  `classDiagram\nclassDef x ${Array(entries).fill('fill:red').join(',')}\n${many(500, at => `class C${at}:::x`)}`
const [plain, rich] = [styled(1), styled(100)]
compare(
  '500 classes that share 100 declarations against one',
  () => render(plain, options),
  () => render(rich, options),
  { atMost: 1.5 },
)

compareLongTexts('classDiagram', {
  blanks: runOf(' '),
  'blank lines': runOf(' \n'),
  quotes: runOf('"'),
  'one endless note': length => `note "${'lamp '.repeat(length / 5)}"`,
  directions: runOf('direction '),
  'names in quotes': runOf('`a`'),
  members: length => `class A {\n${'+a(b) c\n'.repeat(length / 8)}}`,
  'generic types': length => `class A {\n+a${'~b'.repeat(length / 2)}\n}`,
  // Ten deep: the id of each holds those around it, so the model itself grows with the square of the depth.
  'namespaces in each other': length =>
    many(
      length / 250,
      at => `${many(10, depth => `namespace N${at}_${depth} {`)}\nclass A${at}\n${'}\n'.repeat(10)}`,
    ),
  'classes and styles': length => many(length / 40, at => `class C${at}\nstyle C${at} fill:red`),
})
