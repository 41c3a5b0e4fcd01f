// Charts with unusual texts that nobody writes by hand but an agent could send. They are parsed on the JavaScript
// thread, and would block the app if that took long.
import { fallbackMeasurer } from '../packages/kiva/src/drawing/widths.ts'
import { render } from '../packages/kiva/src/index.ts'
import { repeatToLength } from './checkLinearTime'
import { compareSpeed } from './compareSpeed'

const SHORT = 2_000

const TEXTS: Record<string, readonly string[]> = {
  pie: ['"a" : 1\n', ' ', '0', '"'],
  xychart: ['line [1, 2]\n', ' ', '- ', 'accDescr '],
  packet: ['+3: "a"\n', ' ', '0'],
  'radar-beta': ['axis a\n', ' ', '0', 'circle-'],
  quadrantChart: ['a: [0.1, 0.9]\n', ' ', '-', ': ', 'a\u3000'],
  sankey: ['a,b,1\n', ' ', '"', 'a ,'],
  treemap: ['"a": 1\n', ' ', '\t\n', "'"],
  'venn-beta': ['set a\n', ' ', '[a', 'title\n'],
}

for (const [header, pieces] of Object.entries(TEXTS)) {
  const texts = (length: number) => pieces.map(piece => `${header}\n${repeatToLength(piece)(length)}`)
  const [short, long] = [texts(SHORT), texts(10 * SHORT)]
  compareSpeed(
    `${header}: 20,000 characters against ten times 2,000`,
    () => {
      for (let i = 0; i < 10; i++) short.forEach(renderIgnoringErrors)
    },
    () => long.forEach(renderIgnoringErrors),
    { maxRatio: 1.5 },
  )
}

const sets = Array.from({ length: 600 }, (_, at) => `s${at}`)
const union = `venn-beta\n${sets.map(set => `set ${set}\n`).join('')}union ${sets.join(',')}`
checkTime('a quadrant chart with 20,000 blanks in a line', `quadrantChart\nA${' '.repeat(20_000)}b`, 100)
checkTime('a union of 600 sets', union, 1000)
const manyLines = `xychart\nx-axis [${'a,'.repeat(12_000)}a]\n${'line[1]\n'.repeat(3000)}`
checkTime('3,000 lines over 12,000 categories', manyLines, 2000)
const separateSets = Array.from({ length: 3000 }, (_, at) => `set s${at}\n`).join('')
checkTime('3,000 sets apart from each other', `venn-beta\n${separateSets}`, 1000)

/** Checks the time in milliseconds, while other benchmarks compare two times. These texts must be fast on any phone. */
function checkTime(name: string, text: string, maxMs: number): void {
  const start = Date.now()
  renderIgnoringErrors(text)
  const elapsedMs = Date.now() - start
  console.log(
    `${name}, in milliseconds: ${elapsedMs} (at most ${maxMs})${elapsedMs <= maxMs ? ' ok' : ' TOO SLOW'}`,
  )
}

function renderIgnoringErrors(text: string): void {
  try {
    render(text, { measurer: fallbackMeasurer })
  } catch {
    // Invalid diagrams are part of the test. Finding the error also takes time.
  }
}
