// Long sequence diagrams. They are parsed and rendered on the JavaScript thread, and would block the app if that took
// long.
import { parse, render } from '../packages/kiva/src/index.ts'
import { checkLinearTime, highLimits, repeatToLength } from './checkLinearTime'
import { compareSpeed } from './compareSpeed'

/** Messages between up to 40 participants. */
function messagesText(count: number): string {
  const lines = Array.from(
    { length: count },
    (_, at) => `P${at % 40}->>+P${(at * 7 + 1) % 40}: Read lamp ${at}`,
  )
  return ['sequenceDiagram', ...lines].join('\n')
}

const [short, long] = [messagesText(1000), messagesText(2000)]
compareSpeed(
  'reading 2,000 messages against 1,000',
  () => parse(short, highLimits),
  () => parse(long, highLimits),
  { maxRatio: 2.3 },
)
compareSpeed(
  'drawing 2,000 messages against 1,000',
  () => render(short, highLimits),
  () => render(long, highLimits),
  { maxRatio: 2.3 },
)

// ---- Unusual texts that nobody writes by hand

checkLinearTime('sequenceDiagram', {
  blanks: repeatToLength(' '),
  'blank lines': repeatToLength(' \n'),
  dashes: repeatToLength('a-'),
  'names and colons': repeatToLength('participant a:b\n'),
  'open blocks': repeatToLength('loop x\nA->>B: x\n'),
  'blocks in each other': length => `${'loop\n'.repeat(length / 20)}${'A->>B: x\nend\n'.repeat(length / 20)}`,
  participants: length =>
    Array.from({ length: length / 20 }, (_, at) => `P${at}->>P${at + (at % 50) + 1}: x`).join('\n'),
  'boxes of their own': length =>
    Array.from({ length: length / 40 }, (_, at) => `box red\nparticipant P${at}\nend\nP${at}->>P0: x`).join(
      '\n',
    ),
  activations: repeatToLength('activate A\n'),
})
