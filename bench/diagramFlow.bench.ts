// Flowcharts are the diagrams that agents write most often. They are parsed and laid out on the JavaScript thread, and
// long ones would block the app if that took long.
import { fallbackMeasurer } from '../packages/kiva/src/drawing/widths.ts'
import { parse } from '../packages/kiva/src/index.ts'
import { layoutClusters } from '../packages/kiva/src/layout/cluster/layoutClusters.ts'
import type { FlowModel } from '../packages/kiva/src/types/flowchart/flowDiagramModel.ts'
import { flowchartToGraph } from '../packages/kiva/src/types/flowchart/flowGraph.ts'
import { measureFlowDiagram } from '../packages/kiva/src/types/flowchart/measureFlowDiagram.ts'
import { swimlaneLayoutStrategy } from '../packages/kiva/src/types/swimlane/swimlaneLayoutStrategy.ts'
import { parseIgnoringErrors, repeatToLength } from './checkLinearTime'
import { compareSpeed } from './compareSpeed'

// ---- Parsing

const SHORT = 5_000

/** Every line adds two new nodes, so that the number of nodes grows with the length, as in real diagrams. */
const statements = (length: number) => {
  let text = ''
  for (let at = 0; text.length < length; at++)
    text += `  A${at}["Read the lamp"] -->|when lit| B${at}{Is it dark?}\n`
  return text.slice(0, text.lastIndexOf('\n', length))
}

const TEXTS: Record<string, (length: number) => string> = {
  statements,
  blanks: repeatToLength(' '),
  'blank lines': repeatToLength(' \n'),
  'links without end': repeatToLength('A -- '),
  dashes: repeatToLength('- '),
  'waves in a label': length => `A[${'~ '.repeat(length / 2)}`,
  'at signs': repeatToLength('a@'),
  quotes: repeatToLength('"'),
  directions: repeatToLength('direction '),
}

for (const header of ['flowchart TD', 'agentflow-beta']) {
  for (const [name, write] of Object.entries(TEXTS)) {
    const short = `${header}\n${write(SHORT)}`
    const long = `${header}\n${write(10 * SHORT - 100)}`
    compareSpeed(
      `${header.split(' ')[0]}: ${name}, 50,000 characters against ten times 5,000`,
      () => {
        for (let i = 0; i < 10; i++) parseIgnoringErrors(short)
      },
      () => parseIgnoringErrors(long),
      { maxRatio: 1.33 },
    )
  }
}

// ---- Swimlanes

const LANES = 4
const NODES = 60

/** A process that moves to the next lane with each step, with additional links across several steps. */
function swimlaneText(): string {
  const lanes = Array.from({ length: LANES }, (_, lane) => {
    const nodeLines = Array.from(
      { length: NODES / LANES },
      (_, step) => `N${lane + step * LANES}[Step ${step}]`,
    )
    return `subgraph L${lane} [Lane ${lane}]\n${nodeLines.join('\n')}\nend`
  })
  const links = Array.from({ length: NODES - 1 }, (_, at) => `N${at} --> N${at + 1}`)
  for (let at = 0; at + 7 < NODES; at += 6) links.push(`N${at} -- again --> N${at + 7}`)
  return ['swimlane-beta TD', ...lanes, ...links].join('\n')
}

const graph = flowchartToGraph(parse(swimlaneText()) as unknown as FlowModel)
const measureOptions = {
  measurer: fallbackMeasurer,
  fontSize: 16,
  labelWidth: 200,
  titleWidth: 4000,
  groupPadding: 20,
}
const { boxes, edges, direction } = measureFlowDiagram(graph, 'TB', measureOptions)
const spacing = { nodeSep: 40, edgeSep: 16, rankSep: 48, portSep: 20, headRoom: 7 }
const freshBoxes = () => boxes.map(box => ({ ...box }))
const freshLinks = () => edges.map(({ link }) => ({ ...link, route: [] }))
compareSpeed(
  `${NODES} nodes in ${LANES} lanes against the same graph in groups`,
  () => layoutClusters(freshBoxes(), freshLinks(), direction, spacing),
  () => swimlaneLayoutStrategy.layout(freshBoxes(), freshLinks(), direction, spacing, false),
  { maxRatio: 3 },
)
