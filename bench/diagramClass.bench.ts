// Long class diagrams. They are parsed and rendered on the JavaScript thread, and would block the app if that took
// long.
import { parse, render } from '../packages/kiva/src/index.ts'
import { layoutClusters } from '../packages/kiva/src/layout/cluster/layoutClusters.ts'
import type { ClassDiagramModel } from '../packages/kiva/src/types/class/classDiagramModel.ts'
import { layoutClassDiagram } from '../packages/kiva/src/types/class/layoutClassDiagram.ts'
import { checkLinearTime, generateLines, highLimits, repeatToLength } from './checkLinearTime'
import { compareSpeed } from './compareSpeed'

const classesText = (count: number) =>
  `classDiagram\n${generateLines(count, at => `class C${at} {\n+int width\n+area(unit) double\n}\nC${at} "1" --> "*" C${at >> 1} : part of`)}`

const [short, long] = [classesText(300), classesText(600)]
compareSpeed(
  'reading 600 classes against 300',
  () => parse(short, highLimits),
  () => parse(long, highLimits),
  { maxRatio: 2.3 },
)

// ---- Measuring the labels and writing the SVG may together take at most as long as the layout

const relations = generateLines(60, at => `C${at} --> C${(at * 7 + 3) % 100}`)
const model = parse(`${classesText(100)}\n${relations}`, highLimits)
const scene = layoutClassDiagram(
  model as unknown as ClassDiagramModel,
  {},
  {},
  { topDown: false, compact: false },
)
const boxes = scene.nodes.map(({ box }) => box)
const links = scene.edges.map(({ link }) => link)
const spacing = { nodeSep: 40, edgeSep: 16, rankSep: 72, portSep: 20, apart: true }
compareSpeed(
  'drawing 100 classes with 160 relations against their layout alone',
  () => layoutClusters(boxes, links, 'TB', spacing),
  () => render(model, highLimits),
  { maxRatio: 2 },
)

const styledClasses = (declarations: number) =>
  `classDiagram\nclassDef x ${Array(declarations).fill('fill:red').join(',')}\n${generateLines(500, at => `class C${at}:::x`)}`
const [oneDeclaration, manyDeclarations] = [styledClasses(1), styledClasses(100)]
compareSpeed(
  '500 classes that share 100 declarations against one',
  () => render(oneDeclaration, highLimits),
  () => render(manyDeclarations, highLimits),
  { maxRatio: 1.5 },
)

checkLinearTime('classDiagram', {
  blanks: repeatToLength(' '),
  'blank lines': repeatToLength(' \n'),
  quotes: repeatToLength('"'),
  'one endless note': length => `note "${'lamp '.repeat(length / 5)}"`,
  directions: repeatToLength('direction '),
  'names in quotes': repeatToLength('`a`'),
  members: length => `class A {\n${'+a(b) c\n'.repeat(length / 8)}}`,
  'generic types': length => `class A {\n+a${'~b'.repeat(length / 2)}\n}`,
  // Ten levels deep. Deeper nesting isn't comparable: the id of a namespace contains those around it, so even the size
  // of the model grows quadratically with the depth.
  'namespaces in each other': length =>
    generateLines(
      length / 250,
      at => `${generateLines(10, depth => `namespace N${at}_${depth} {`)}\nclass A${at}\n${'}\n'.repeat(10)}`,
    ),
  'classes and styles': length => generateLines(length / 40, at => `class C${at}\nstyle C${at} fill:red`),
})
