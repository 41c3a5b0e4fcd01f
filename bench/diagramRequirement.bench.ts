// Long requirement diagrams. They are parsed and rendered on the JavaScript thread, and would block the app if that
// took long.
import { parse, render } from '../packages/kiva/src/index.ts'
import { layoutClusters } from '../packages/kiva/src/layout/cluster/layoutClusters.ts'
import { measureRequirementDiagram } from '../packages/kiva/src/types/requirement/renderRequirementDiagram.ts'
import type { RequirementModel } from '../packages/kiva/src/types/requirement/requirementModel.ts'
import { checkLinearTime, generateLines, highLimits, repeatToLength } from './checkLinearTime'
import { compareSpeed } from './compareSpeed'

/**
 * Each requirement is refined from the one at half its index: r2 refines r5, and r0 refines
 * itself. The source is always defined by the time its relation is read.
 */
const requirement = (at: number) =>
  `requirement r${at} {\nid: ${at}\ntext: the lamp shines\nrisk: low\n}\nr${at >> 1} - refines -> r${at}`
const requirements = (count: number) => `requirementDiagram\n${generateLines(count, requirement)}`

/**
 * Double the count should cost about double the time, so 2.3 fails long before quadratic growth,
 * which would be near 4.
 */
const [short, long] = [requirements(250), requirements(500)]
compareSpeed(
  'reading 500 requirements against 250',
  () => parse(short, highLimits),
  () => parse(long, highLimits),
  { maxRatio: 2.3 },
)

// ---- Measuring the labels and writing the SVG may together take at most as long as the layout

const traces = generateLines(60, at => `r${at} - traces -> r${(at * 7 + 3) % 100}`)
/**
 * The traces cross the tree of refinements, for example from r14 to r1, since 14 * 7 + 3 is 101.
 * They stay within the 100 defined requirements because of the remainder.
 */
const model = parse(`${requirements(100)}\n${traces}`, highLimits)
/**
 * Measured once and outside the comparison, so that the baseline gets finished box sizes and
 * spends its time on the layout alone.
 */
const scene = measureRequirementDiagram(model as unknown as RequirementModel, {}, false)
const boxes = scene.nodes.map(({ box }) => box)
const links = scene.edges.map(({ link }) => link)
compareSpeed(
  'drawing 100 requirements with 160 relationships against their layout alone',
  () => layoutClusters(boxes, links, 'TB', { nodeSep: 40, edgeSep: 16, rankSep: 56, portSep: 20 }),
  () => render(model, highLimits),
  { maxRatio: 2 },
)

// The endless text closes neither its quote nor its brace, so a search for either runs to the end
// of the input. In the last entry, each element is followed by a style that refers to it, so the
// number of lookups by name grows together with the number of names.
checkLinearTime('requirementDiagram', {
  blanks: repeatToLength(' '),
  'blank lines': repeatToLength(' \n'),
  quotes: repeatToLength('"'),
  'one endless text': length => `requirement a {\ntext: "${'lamp '.repeat(length / 5)}`,
  directions: repeatToLength('direction '),
  titles: repeatToLength('title '),
  'elements and styles': length =>
    generateLines(length / 45, at => `element e${at} {\n}\nstyle e${at} fill:red`),
})
