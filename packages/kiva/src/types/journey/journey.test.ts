/*
 * Tests user journeys from their text to the finished SVG. The first tests compare the parsed
 * model and the error messages, and one limits the time that long lines take. The others render a
 * diagram and read faces, colors and positions from the SVG with regular expressions, so they
 * depend on its class names and the order of attributes. The last one combines random pieces of
 * text to find input that is accepted but drawn badly.
 */
import { expect, it } from 'vitest'
import { cpuTime } from '../../testing/cpuTime.ts'
import { seeds } from '../../testing/random.ts'
import { errorOf, randomText, renderDiagram, svgFaults } from '../../testing/renderDiagram.ts'
import { parseJourney } from './parseJourney.ts'

it('reads tasks with their scores and people', () => {
  // Contains special cases on purpose: a third colon whose text is dropped, a hexadecimal score, a
  // missing score that becomes 0, and tasks whose names start with keywords.
  const text =
    'journey\ntitle  Morning \ntitle\nMake tea: 5: Me, Cat, Me: x\nsection Day 1: Go \nWalk: high\ntitle: 2: Me,\nsections: 0x3\naccDescr {\n  first\n    second\n}\nWait: \n'
  // 'Front' is only a fallback and doesn't appear, because the text has its own title.
  expect(parseJourney(text, 'Front')).toEqual({
    ...{ type: 'journey', title: ' Morning ', accDescr: 'first\nsecond', sections: ['Day 1: Go '] },
    tasks: [
      { task: 'Make tea', score: 5, people: ['Me', 'Cat', 'Me'], section: '' },
      { task: 'Walk', score: Number.NaN, people: [], section: 'Day 1: Go ' },
      { task: 'title', score: 2, people: ['Me', ''], section: 'Day 1: Go ' },
      { task: 'sections', score: 3, people: [], section: 'Day 1: Go ' },
      { task: 'Wait', score: 0, people: [], section: 'Day 1: Go ' },
    ],
  })
})

// Colons in times and names must not end the name if a score follows later. "Lunch at 12:30" has
// no other score, so its 30 is read as one.
it.each([
  ['9:00 Standup: 3: Me', '9:00 Standup', 3, ['Me']],
  ['Coffee at 10:30: 5: Me, QA #2', 'Coffee at 10:30', 5, ['Me', 'QA #2']],
  ['Sign up: email form : 2.5 # note', 'Sign up: email form ', 2.5, []],
  ['Fix issue #12:4:C# team: x', 'Fix issue #12', 4, ['C# team']],
  ['Lunch at 12:30', 'Lunch at 12', 30, []],
  ['Make tea: 5 #1 reason to get up', 'Make tea', 5, []],
])('reads the task in %j', (line, task, score, people) => {
  // "#3" and "#1" are kept because a digit follows the "#", while "# note" is a comment.
  const { title, sections, tasks } = parseJourney(`journey\ntitle Sprint #3\nsection #1 # note\n${line}\n`)
  expect([title, sections, tasks]).toEqual(['Sprint #3', ['#1 '], [{ task, score, people, section: '#1 ' }]])
})

it.each([
  ['journeys', "Expecting 'journey', got 'taskName'"],
  ['journey\nMake tea', "Expecting 'taskData', got 'NEWLINE'"],
  ['journey\nMake tea:', "Expecting 'taskData', got ':'"],
  ['journey\n;', /'section', 'taskName', got 'INVALID'$/],
  ['journey\nJourney home: 5: Me', /got 'journey'$/],
  ['journey\naccTitle:', /got '1'$/],
])('parsing %j reports: %s', (text, problem) =>
  expect(errorOf(text)?.message.split('\n').at(-1)).toMatch(problem),
)

// Repeated colons and possible scores make the patterns look ahead again and again. The limit
// fails if the time grows much faster than the length.
it.each(['a#1:5x', 'a: ', '1'])('parsing thousands of %j takes little time', part => {
  const time = (count: number) => cpuTime(() => errorOf(`journey\nA${part.repeat(count)}`))
  // A first, shorter run whose time is ignored, so that the code is already warm when it is
  // measured.
  time(1000)
  expect(time(8000)).toBeLessThan(300)
})

it('shows a face for each score, including invalid ones', () => {
  const { svg } = renderDiagram('journey\na: 5\nb: 3.5\nc: 3\nd: 0\ne: 9\nf: x')
  const faces = Array.from(
    svg.matchAll(/kiva-face-(\w+)" transform="translate\([\d.]+,([\d.]+)/g),
    ([, mood, y]) => [mood, Number(y)],
  )
  // The face for 5 is at the top of the chart. The others are compared with it, at 26 for each
  // level: 3.5 is 39 lower, and 0 is drawn at level 1, which is 104 lower.
  const top = faces[0]![1] as number
  expect(faces).toEqual([
    ['happy', top],
    ['happy', top + 39],
    ['neutral', top + 52],
    ['sad', top + 104],
    ['happy', top],
    ['neutral', top + 52],
  ])
  expect(svg).not.toContain('kiva-legend')
})

// Uppercase letters sort before lowercase ones, so Bob gets the first color although alice comes
// first in the text. The empty names of the second task add neither dots nor legend items.
it('assigns colors to people in the order of their names', () => {
  const { svg } = renderDiagram('journey\na: 5: alice, Bob, alice\nb: 1: ,')
  const people = Array.from(
    svg.matchAll(/<circle class="kiva-actor"[^>]*series-(\d)[^>]*><title>(\w+)/g),
    match => match.slice(1).join(''),
  )
  expect(people).toEqual(['2alice', '1Bob', '2alice'])
  expect(svg.match(/kiva-legend-item/g)).toHaveLength(2)
})

it('becomes a column of cards if it is too wide', () => {
  const text = 'journey\nsection A\na: 2.456: Me\nb: 7\nsection B\nc: x'
  const cards = renderDiagram(text, { maxWidth: 300 })
  expect(cards.width).toBe(300)
  // Only two scores for three tasks: 2.456 is rounded, 7 is clamped to 5, and "x" shows none.
  expect(Array.from(cards.svg.matchAll(/journey-score"[^>]*>([^<]*)/g), ([, score]) => score)).toEqual([
    '2.46',
    '5',
  ])
  expect(cards.svg.match(/kiva-cluster-label/g)).toHaveLength(2)
  // With a fixed direction, the scale shows that the horizontal chart is kept despite the narrow
  // width.
  expect(renderDiagram(text, { maxWidth: 300, autoDirection: false }).svg).toContain('kiva-scale')
  // An empty journey consists only of the padding, 8 on each side.
  expect(renderDiagram('journey')).toMatchObject({ width: 16, height: 16 })
  const longTask = renderDiagram(`${text}\n${'word '.repeat(12)}: 5`, { maxWidth: 300 }).svg
  const lineStarts = Array.from(longTask.matchAll(/kiva-label"[^>]*? x="([^"]*)"/g), ([, x]) => x)
  expect(lineStarts.length).toBeGreaterThan(1)
  // Wrapped lines are left-aligned at the padding of 8 plus 10 inside the card.
  expect(new Set(lineStarts)).toEqual(new Set(['18']))
})

it('any text is either rejected or drawn without faults', () => {
  const pieces = [
    'Tea: 5: Me\n',
    'a: ',
    '3',
    ': <b>&", x',
    '\n',
    'section A\n',
    'section ',
    'title T\n',
    '#',
    'x'.repeat(80),
    ': 1e999\n',
    ' ',
  ]
  let drawnCount = 0
  for (const seed of seeds(300)) {
    const text = randomText(seed, 'journey\n', pieces, 7)
    // Rejected texts are fine here. Only accepted ones must be drawn without faults.
    if (errorOf(text)) continue
    drawnCount++
    // Without a limit and with one that is narrower than the smallest column.
    for (const maxWidth of [undefined, 100])
      expect(svgFaults(renderDiagram(text, { maxWidth }).svg), text).toEqual([])
  }
  // Makes sure that the test doesn't pass merely because nearly all texts were rejected.
  expect(drawnCount).toBeGreaterThan(10)
})
