// Long architecture and block diagrams are read and drawn on the thread that scrolls.
import { parse, render } from '../packages/kiva/src/index.ts'
import { compareLongTexts, many, options, runOf } from './longDiagrams'
import { compare } from './measure'

const services = (count: number) =>
  `architecture-beta\nservice hub(cloud)\n${many(count, at => `service s${at}(server)[Lamp ${at}]\nhub:R --> L:s${at}`)}`

const [short, long] = [services(1000), services(2000)]
compare(
  'reading 2,000 services against 1,000',
  () => parse(short, options),
  () => parse(long, options),
  { atMost: 2.3 },
)
const [few, most] = [parse(short, options), parse(long, options)]
compare(
  'drawing 2,000 services around one hub against 1,000',
  () => render(few, options),
  () => render(most, options),
  { atMost: 2.3 },
)

compareLongTexts('architecture-beta', {
  blanks: runOf(' '),
  'blank lines': runOf(' \n'),
  quotes: runOf('service a "'),
  dashes: runOf('a-'),
  'open titles': runOf('service a["'),
  'lonely services': length => many(length / 12, at => `service s${at}`),
  'labelled edges': length => `service a\nservice b\n${many(length / 12, () => 'a:R -[x]- L:b')}`,
  'groups in groups': length => `group g0\n${many(length / 16, at => `group g${at + 1} in g${at}`)}`,
})

const blocks = (count: number) =>
  `block-beta\ncolumns 6\n${many(count, at => `b${at}["Lamp ${at}"]`)}\n${many(count, at => `b${at} -- "to" --> b${(at * 7 + 1) % count}`)}`

const [fewBlocks, manyBlocks] = [blocks(600), blocks(1200)]
compare(
  'reading 1,200 blocks against 600',
  () => parse(fewBlocks, options),
  () => parse(manyBlocks, options),
  { atMost: 2.3 },
)

compareLongTexts('block-beta', {
  blanks: runOf(' '),
  quotes: runOf('a["b"] "'),
  'unfinished links': runOf('a --'),
  dashes: runOf('-'),
  spaces: runOf('space:9 '),
  'open descriptions': runOf('accDescr '),
  'blocks in blocks': runOf('block a '),
  'a class for all': length =>
    `classDef default ${'fill:red,'.repeat(length / 20)}\n${many(length / 12, at => `b${at}`)}`,
  'labels between two blocks': runOf('a -- "x" --> b '),
})
