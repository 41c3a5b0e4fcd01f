// Long state diagrams are read and drawn on the thread that scrolls.
import { parse, render } from '../packages/kiva/src/index.ts'
import { layoutClusters } from '../packages/kiva/src/layout/cluster/layoutClusters.ts'
import { layoutStateDiagram } from '../packages/kiva/src/types/state/layoutStateDiagram.ts'
import type { StateDiagramModel } from '../packages/kiva/src/types/state/model.ts'
import { compareLongTexts, many, options, runOf } from './longDiagrams'
import { compare } from './measure'

const states = (count: number) =>
  `stateDiagram-v2\n${many(count, at => `S${at} : Waits for the lamp\nS${at >> 1} --> S${at} : it is lit`)}`

const [short, long] = [states(400), states(800)]
compare(
  'reading 800 states against 400',
  () => parse(short, options),
  () => parse(long, options),
  { atMost: 2.3 },
)

// ---- Measuring and writing together take no longer than the layout

const related = many(60, at => `S${at} --> S${(at * 7 + 3) % 100}`)
const composites = many(
  10,
  at =>
    `state C${at} {\n[*] --> a${at}\n--\nb${at} --> c${at}\n}\nS${at * 9} --> C${at}\nnote left of C${at} : Two at once`,
)
const model = parse(`${states(100)}\n${related}\n${composites}`, options)
const { items, transitions } = layoutStateDiagram(model as unknown as StateDiagramModel, {}, {}, false)
const boxes = items.map(({ box }) => box)
const links = transitions.map(({ link }) => link)
const spacing = { nodeSep: 40, edgeSep: 16, rankSep: 44, portSep: 20, headRoom: 7 }
compare(
  'drawing 140 states with 200 transitions against their layout alone',
  () => layoutClusters(boxes, links, 'TB', spacing),
  () => render(model, options),
  { atMost: 2 },
)

const styled = (entries: number) =>
  `stateDiagram-v2\nclassDef x ${Array(entries).fill('fill:red').join(',')}\n${many(500, at => `S${at}:::x`)}`
const [plain, rich] = [styled(1), styled(100)]
compare(
  '500 states that share 100 declarations against one',
  () => render(plain, options),
  () => render(rich, options),
  { atMost: 1.5 },
)

compareLongTexts('stateDiagram-v2', {
  blanks: runOf(' '),
  'blank lines': runOf(' \n'),
  quotes: runOf('"'),
  'one endless note': length => `note left of A\n${'lamp\n'.repeat(length / 5)}`,
  directions: runOf('direction '),
  'words behind "state"': length => `state ${'a '.repeat(length / 2)}`,
  'composite states in each other': length =>
    many(length / 200, at => `${many(10, depth => `state S${at}_${depth} {`)}\nA${at}\n${'}\n'.repeat(10)}`),
  'states and styles': length => many(length / 40, at => `S${at} : x\nstyle S${at} fill:red`),
})
