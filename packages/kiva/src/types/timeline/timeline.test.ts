/*
 * Tests timelines from their text to the finished SVG. The first tests call the parser directly
 * and compare its model or the last line of its error. The later ones render whole diagrams and
 * check sizes, path coordinates and colors, so a changed padding, gap or font size also changes
 * the numbers expected here. The last test combines random pieces of text.
 */
import { expect, it } from 'vitest'
import { seeds } from '../../testing/random.ts'
import { errorOf, randomText, renderDiagram, svgFaults } from '../../testing/renderDiagram.ts'
import { parseTimeline } from './parseTimeline.ts'

const parse = (text: string, title?: string) => parseTimeline(`${text}\n`, title)

it('parses periods with their events, and sections', () => {
  // The title in the text takes priority over "Front", which the next check gets because its text
  // has no title. A colon without a space after it stays in the event, and a line that starts with
  // a colon continues the last period.
  const text =
    'timeline title  Plan\n2021 : a : b:c\n: d\nTitle\nsection Phase 1: A\n2022 # note : x\naccTitle: Read\naccDescr {\n one\n\n  two }\nsection A\n'
  expect(parse(text, 'Front')).toEqual({
    ...{ type: 'timeline', direction: 'LR', title: ' Plan', accTitle: 'Read', accDescr: 'one\ntwo' },
    sections: ['Phase 1: A', 'A'],
    periods: [
      { text: '2021 ', events: ['a ', 'b:c', 'd'], section: '', sectionIndex: -1 },
      { text: '2022 ', events: [], section: 'Phase 1: A', sectionIndex: 0 },
    ],
  })
  expect(parse('TIMELINE\ttd', 'Front')).toMatchObject({ direction: 'TD', title: 'Front' })
  expect(parse('timeline TB\n').periods).toMatchObject([{ text: 'TB' }])
})

// In these cases, "#" starts a comment at the beginning of a line or between spaces, but not
// inside "C#" or before a digit as in "#1". Colons between digits belong to the period.
it.each([
  ['Sprint #1 : a', 'Sprint #1 '],
  ['C# 12 # note : x', 'C# 12 '],
  ['09:00:30 : a', '09:00:30 '],
])('reads the period in %j', (line, text) => {
  expect(parse(`timeline\n#2 : b\n${line}\n`).periods).toMatchObject([{ text }])
})

it.each([
  ['timelines', "Expecting 'timeline', 'timeline_lr', 'timeline_td', got 'period'"],
  ['timeline\n2021 :x', /'period', 'event', got 'INVALID'$/],
  ['timeline\na : \n', /got 'INVALID'$/],
  ['timeline\ntimeline', /got 'timeline'$/],
  ['timeline\naccDescr { x', /got '1'$/],
  ['timeline\n: x', 'An event needs a time period before it.'],
])('rejects %j: %s', (text, problem) => expect(errorOf(text)?.message.split('\n').at(-1)).toMatch(problem))

// Across, the width is 8 + 176 + 20 + 8 = 212. Down, it is 8 + 176 + 48 + 288 + 8 = 528.
it('draws a period horizontally or vertically', () => {
  const across = renderDiagram('timeline\n2021 : a')
  expect([across.width, across.height]).toEqual([212, 133])
  for (const piece of [
    'd="M96,48V88"',
    'cx="96" cy="68"',
    'x="8" y="88" width="176" height="37"',
    'd="M8,68H197"',
  ])
    expect(across.svg).toContain(piece)
  const down = renderDiagram('timeline TD\n2021 : a')
  expect([down.width, down.height]).toEqual([528, 76])
  for (const piece of [
    'd="M184,28H204M218,28H232M204,28H218V28"',
    'x="232" y="9.5" width="288"',
    'd="M204,8V61"',
  ])
    expect(down.svg).toContain(piece)
  expect(renderDiagram('timeline')).toMatchObject({ width: 16, height: 16 })
})

// With a limit of 700, the drawing stays horizontal although it is 996 wide, so exceeding the
// limit slightly isn't enough.
it('becomes vertical if it would be too wide', () => {
  const text = `timeline\n${'a : b\n'.repeat(5)}`
  expect(renderDiagram(text, { maxWidth: 400 }).width).toBe(400)
  expect(renderDiagram(text, { maxWidth: 700 }).width).toBe(996)
  expect(renderDiagram(text, { maxWidth: 400, autoDirection: false }).width).toBe(996)
})

it('gives each section its own color, or each period if there are no sections', () => {
  const colorSlots = (text: string) =>
    Array.from(
      renderDiagram(text).svg.matchAll(/<circle[^>]* fill="var\(--(?:kiva-series-)?(\w+)/g),
      ([, slot]) => slot,
    ).join('')
  const nine = 'a\nb\nc\nd\ne\nf\ng\nh\ni'
  expect(colorSlots(`timeline\n${nine}`)).toBe('123456789')
  expect(colorSlots(`%%{init: {"timeline": {"disableMulticolor": true}}}%%\ntimeline\n${nine}`)).toBe(
    '111111111',
  )
  // The period before the first section has the neutral color, and periods of one section share a
  // slot.
  expect(colorSlots('timeline\na\nsection A\nb\nc\nsection B\nd')).toBe('_m112')
})

it('any text results in a faultless drawing or an error', () => {
  const pieces = [
    '2021',
    ' : a',
    ' : <b>&"',
    '\n',
    'section A\n',
    'b <br> c\n',
    'title T\n',
    '#',
    'x'.repeat(80),
    ':\n',
    ' ',
  ]
  let drawnCount = 0
  for (const seed of seeds(200)) {
    const text = randomText(seed, 'timeline\n', pieces)
    if (errorOf(text)) continue
    drawnCount++
    for (const maxWidth of [undefined, 100])
      expect(svgFaults(renderDiagram(text, { maxWidth }).svg), text).toEqual([])
  }
  // Texts with errors are skipped, so this makes sure that enough drawings were really checked.
  expect(drawnCount).toBeGreaterThan(10)
})
