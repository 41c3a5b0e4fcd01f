// Long sequence diagrams are read and drawn on the thread that scrolls.
import { parse, render } from '../packages/kiva/src/index.ts'
import { compareLongTexts, options, runOf } from './longDiagrams'
import { compare } from './measure'

/** Between ever more participants, since text may name as many as it likes. */
function messages(count: number): string {
  const lines = Array.from(
    { length: count },
    (_, at) => `P${at % 40}->>+P${(at * 7 + 1) % 40}: Read lamp ${at}`,
  )
  return ['sequenceDiagram', ...lines].join('\n')
}

const [short, long] = [messages(1000), messages(2000)]
compare(
  'reading 2,000 messages against 1,000',
  () => parse(short, options),
  () => parse(long, options),
  { atMost: 2.3 },
)
compare(
  'drawing 2,000 messages against 1,000',
  () => render(short, options),
  () => render(long, options),
  { atMost: 2.3 },
)

// ---- What no one writes by hand

compareLongTexts('sequenceDiagram', {
  blanks: runOf(' '),
  'blank lines': runOf(' \n'),
  dashes: runOf('a-'),
  'names and colons': runOf('participant a:b\n'),
  'open blocks': runOf('loop x\nA->>B: x\n'),
  'blocks in each other': length => `${'loop\n'.repeat(length / 20)}${'A->>B: x\nend\n'.repeat(length / 20)}`,
  participants: length =>
    Array.from({ length: length / 20 }, (_, at) => `P${at}->>P${at + (at % 50) + 1}: x`).join('\n'),
  'boxes of their own': length =>
    Array.from({ length: length / 40 }, (_, at) => `box red\nparticipant P${at}\nend\nP${at}->>P0: x`).join(
      '\n',
    ),
  activations: runOf('activate A\n'),
})
