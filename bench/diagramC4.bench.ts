// Large C4 diagrams. They are parsed and rendered on the JavaScript thread, and would block the app if that took long.
import { parse } from '../packages/kiva/src/index.ts'
import { c4Text } from '../packages/kiva/src/testing/c4Text.ts'
import { checkLinearTime, highLimits, repeatToLength } from './checkLinearTime'
import { compareSpeed } from './compareSpeed'

/**
 * Compares parsing a C4 diagram with parsing one of twice the elements and relations, then checks
 * that repeated syntax takes time in proportion to its length. Only the second part also renders.
 */
const [short, long] = [c4Text(270, 135, 1), c4Text(540, 270, 1)]
compareSpeed(
  `reading ${long.length} characters against ${short.length}`,
  () => parse(short, highLimits),
  () => parse(long, highLimits),
  { maxRatio: 2.3 },
)

checkLinearTime('C4Context', {
  blanks: repeatToLength(' '),
  'blank lines': repeatToLength(' \n'),
  quotes: repeatToLength('Person(a, "" '),
  directions: repeatToLength('direction '),
  titles: repeatToLength('title\n'),
  'elements without relations': length =>
    Array.from({ length: length / 20 }, (_, at) => `System(a${at}, "A")`).join('\n'),
  'boundaries in each other': length => {
    const names = Array.from({ length: length / 25 }, (_, at) => `Boundary(b${at}, "") {`)
    // One closing brace for each opened boundary keeps the text balanced, with the only element in
    // the innermost one: 160 levels for 4,000 characters, 1,600 for 40,000.
    return `${names.join('\n')}\nSystem(a, "A")${'\n}'.repeat(names.length)}`
  },
})
