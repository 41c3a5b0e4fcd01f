// Long architecture and block diagrams. They are parsed and rendered on the JavaScript thread, and would block the app
// if that took long.
import { parse, render } from '../packages/kiva/src/index.ts'
import { checkLinearTime, generateLines, highLimits, repeatToLength } from './checkLinearTime'
import { compareSpeed } from './compareSpeed'

/**
 * Times parsing and rendering separately for diagrams of doubled size, then checks repeated pieces
 * of syntax for both diagram types. Twice the input should take about twice the time, so the limit
 * of 2.3 leaves some room for noise, while quadratic work would come near 4. Here every service is
 * connected to the same hub, which gives one element as many edges as there are services.
 */
const architectureText = (count: number) =>
  `architecture-beta\nservice hub(cloud)\n${generateLines(count, at => `service s${at}(server)[Lamp ${at}]\nhub:R --> L:s${at}`)}`

const [short, long] = [architectureText(1000), architectureText(2000)]
compareSpeed(
  'reading 2,000 services against 1,000',
  () => parse(short, highLimits),
  () => parse(long, highLimits),
  { maxRatio: 2.3 },
)
/**
 * Parsed once in advance, so that the comparison below times the drawing alone.
 */
const [fewServices, manyServices] = [parse(short, highLimits), parse(long, highLimits)]
compareSpeed(
  'drawing 2,000 services around one hub against 1,000',
  () => render(fewServices, highLimits),
  () => render(manyServices, highLimits),
  { maxRatio: 2.3 },
)

// The divisors are rough line lengths and needn't be exact, because both sizes use the same one.
// The nested groups each lie in the previous one, 250 levels deep for 4,000 characters and 2,500
// for 40,000.
checkLinearTime('architecture-beta', {
  blanks: repeatToLength(' '),
  'blank lines': repeatToLength(' \n'),
  quotes: repeatToLength('service a "'),
  dashes: repeatToLength('a-'),
  'open titles': repeatToLength('service a["'),
  'lonely services': length => generateLines(length / 12, at => `service s${at}`),
  'labeled edges': length => `service a\nservice b\n${generateLines(length / 12, () => 'a:R -[x]- L:b')}`,
  'groups in groups': length => `group g0\n${generateLines(length / 16, at => `group g${at + 1} in g${at}`)}`,
})

/**
 * The edges lead to scattered blocks and wrap around at the end: of 600 blocks, b1 points to b8
 * and b100 to b101.
 */
const blockText = (count: number) =>
  `block-beta\ncolumns 6\n${generateLines(count, at => `b${at}["Lamp ${at}"]`)}\n${generateLines(count, at => `b${at} -- "to" --> b${(at * 7 + 1) % count}`)}`

const [fewBlocks, manyBlocks] = [blockText(600), blockText(1200)]
compareSpeed(
  'reading 1,200 blocks against 600',
  () => parse(fewBlocks, highLimits),
  () => parse(manyBlocks, highLimits),
  { maxRatio: 2.3 },
)

// The class for all grows in two ways at once, from 200 styles and 333 blocks to 2,000 and 3,333.
// Handling every style again for every block would take a hundred times as long, not ten.
checkLinearTime('block-beta', {
  blanks: repeatToLength(' '),
  quotes: repeatToLength('a["b"] "'),
  'unfinished links': repeatToLength('a --'),
  dashes: repeatToLength('-'),
  spaces: repeatToLength('space:9 '),
  'open descriptions': repeatToLength('accDescr '),
  'blocks in blocks': repeatToLength('block a '),
  'a class for all': length =>
    `classDef default ${'fill:red,'.repeat(length / 20)}\n${generateLines(length / 12, at => `b${at}`)}`,
  'labels between two blocks': repeatToLength('a -- "x" --> b '),
})
