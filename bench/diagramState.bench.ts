// Long state diagrams. They are parsed and rendered on the JavaScript thread, and would block the app if that took
// long.
import { parse, render } from '../packages/kiva/src/index.ts'
import { layoutClusters } from '../packages/kiva/src/layout/cluster/layoutClusters.ts'
import { layoutStateDiagram } from '../packages/kiva/src/types/state/layoutStateDiagram.ts'
import type { StateDiagramModel } from '../packages/kiva/src/types/state/stateDiagramModel.ts'
import { checkLinearTime, generateLines, highLimits, repeatToLength } from './checkLinearTime'
import { compareSpeed } from './compareSpeed'

/**
 * Each state gets a description and one transition from the state at half its index, such as S3 to
 * S7. S0 leads to itself. States and transitions therefore grow at the same rate.
 */
const statesText = (count: number) =>
  `stateDiagram-v2\n${generateLines(count, at => `S${at} : Waits for the lamp\nS${at >> 1} --> S${at} : it is lit`)}`

/**
 * Reading has to stay close to linear: doubling the states may take 2.3 times as long, where
 * quadratic work would take about 4 times.
 */
const [short, long] = [statesText(400), statesText(800)]
compareSpeed(
  'reading 800 states against 400',
  () => parse(short, highLimits),
  () => parse(long, highLimits),
  { maxRatio: 2.3 },
)

// ---- Measuring the labels and writing the SVG may together take at most as long as the layout

const extraTransitions = generateLines(60, at => `S${at} --> S${(at * 7 + 3) % 100}`)
/**
 * Each composite state has two concurrent regions, divided by "--", and a note beside it. The
 * transition into it starts at S0, S9 and so on up to S81, all of which exist among the 100 plain
 * states. This brings nested boxes into the comparison, which the plain states alone wouldn't.
 */
const composites = generateLines(
  10,
  at =>
    `state C${at} {\n[*] --> a${at}\n--\nb${at} --> c${at}\n}\nS${at * 9} --> C${at}\nnote left of C${at} : Two at once`,
)
const model = parse(`${statesText(100)}\n${extraTransitions}\n${composites}`, highLimits)
/**
 * Only the boxes and links of this first layout are used. It isn't timed, so measuring labels
 * counts toward rendering but not toward the baseline.
 */
const { items, transitions } = layoutStateDiagram(model as unknown as StateDiagramModel, {}, {}, false)
const boxes = items.map(({ box }) => box)
const links = transitions.map(({ link }) => link)
/**
 * The limit of 2 below is relative to a layout with these distances.
 */
const spacing = { nodeSep: 40, edgeSep: 16, rankSep: 44, portSep: 20, headRoom: 7 }
compareSpeed(
  'drawing 140 states with 200 transitions against their layout alone',
  () => layoutClusters(boxes, links, 'TB', spacing),
  () => render(model, highLimits),
  { maxRatio: 2 },
)

/**
 * The class is defined once and used by 500 states. With 100 declarations the text grows by less
 * than 1,000 characters, so a much longer time would mean that the declarations are processed
 * again for each state.
 */
const styledStates = (declarations: number) =>
  `stateDiagram-v2\nclassDef x ${Array(declarations).fill('fill:red').join(',')}\n${generateLines(500, at => `S${at}:::x`)}`
const [oneDeclaration, manyDeclarations] = [styledStates(1), styledStates(100)]
compareSpeed(
  '500 states that share 100 declarations against one',
  () => render(oneDeclaration, highLimits),
  () => render(manyDeclarations, highLimits),
  { maxRatio: 1.5 },
)

// The note and the composite state behind "state" are never closed. The nesting stays ten levels
// deep at any length, so only the number of nested groups grows, and the time can be compared
// between lengths.
checkLinearTime('stateDiagram-v2', {
  blanks: repeatToLength(' '),
  'blank lines': repeatToLength(' \n'),
  quotes: repeatToLength('"'),
  'one endless note': length => `note left of A\n${'lamp\n'.repeat(length / 5)}`,
  directions: repeatToLength('direction '),
  'words behind "state"': length => `state ${'a '.repeat(length / 2)}`,
  'composite states in each other': length =>
    generateLines(
      length / 200,
      at => `${generateLines(10, depth => `state S${at}_${depth} {`)}\nA${at}\n${'}\n'.repeat(10)}`,
    ),
  'states and styles': length => generateLines(length / 40, at => `S${at} : x\nstyle S${at} fill:red`),
})
