// Architectures of any size are read and drawn on the thread that scrolls.
import { parse } from '../packages/kiva/src/index.ts'
import { c4Text } from '../packages/kiva/src/testing/c4Text.ts'
import { plainSearch } from '../packages/kiva/src/testing/plainC4Search.ts'
import type { C4Model } from '../packages/kiva/src/types/c4/model.ts'
import { drawC4 } from '../packages/kiva/src/types/c4/renderC4.ts'
import { compareLongTexts, runOf } from './longDiagrams'
import { compare } from './measure'

const options = { limit: 1_000_000, outputLimit: 100_000_000 }

// Fewer relations are led without a search of their own; with 800 elements and 600 of them the plain search takes too long
// to be repeated.
for (const perBoundary of [20, 300]) {
  const model = parse(c4Text(300, 330, 1, perBoundary), options) as unknown as C4Model
  const [quick, plain] = [undefined, plainSearch].map(search => drawC4(model, options, undefined, search))
  if (quick!.drawing.svg !== plain!.drawing.svg) throw new Error('The quick search finds other ways.')
  compare(
    `330 relations between 300 elements, ${perBoundary} in a boundary, against the plain search`,
    () => drawC4(model, options, undefined, plainSearch),
    () => drawC4(model, options),
    { atMost: 0.3 },
  )
}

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
