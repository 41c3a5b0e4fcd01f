// Architectures of any size are read and drawn on the thread that scrolls.
import { parse } from '../packages/kiva/src/index.ts'
import { c4Text } from '../packages/kiva/src/testing/c4Text.ts'
import { compareLongTexts, options, runOf } from './longDiagrams'
import { compare } from './measure'

const [short, long] = [c4Text(270, 135, 1), c4Text(540, 270, 1)]
compare(
  `reading ${long.length} characters against ${short.length}`,
  () => parse(short, options),
  () => parse(long, options),
  { atMost: 2.3 },
)

compareLongTexts('C4Context', {
  blanks: runOf(' '),
  'blank lines': runOf(' \n'),
  quotes: runOf('Person(a, "" '),
  directions: runOf('direction '),
  titles: runOf('title\n'),
  'elements without relations': length =>
    Array.from({ length: length / 20 }, (_, at) => `System(a${at}, "A")`).join('\n'),
  'boundaries in each other': length => {
    const names = Array.from({ length: length / 25 }, (_, at) => `Boundary(b${at}, "") {`)
    return `${names.join('\n')}\nSystem(a, "A")${'\n}'.repeat(names.length)}`
  },
})
