/*
 * Checks gantt charts on the way from text to SVG. The parser tests inspect tokens, the parsed
 * model or the last line of an error, while the drawing tests match regular expressions against
 * the SVG or compare sizes. Most drawing tests go through one helper that puts a date format
 * before the text and fixes the current time, so results don't depend on the day of the run. Two
 * tests with seeded random input follow: one compares lane allocation with a simple search, and
 * the other draws random charts and looks for faults in the SVG.
 */
import { describe, expect, it } from 'vitest'
import { fallbackMeasurer } from '../../drawing/widths.ts'
import { cpuTime } from '../../testing/cpuTime.ts'
import { randomFrom, seeds } from '../../testing/random.ts'
import { errorOf, randomText, renderDiagram, svgFaults } from '../../testing/renderDiagram.ts'
import { textFaults } from '../../testing/textFaults.ts'
import { createLaneAllocator } from './createLaneAllocator.ts'
import { lexGantt } from './lexGantt.ts'
import { parseGantt } from './parseGantt.ts'

/**
 * Noon on 5 January 2024 in local time. Many charts below start on 1 January, so the line for the
 * current time falls inside them, and several expectations rely on that.
 */
const now = new Date(2024, 0, 5, 12).getTime()
const header = 'gantt\ndateFormat YYYY-MM-DD\n'
/**
 * The options come after the time, so a test can replace it. Texts with front matter can't use
 * this helper, because the header would come before the front matter.
 */
const draw = (text: string, options = {}) => renderDiagram(header + text, { now, ...options })
const lastErrorLine = (text: string) => errorOf(text)?.message.split('\n').at(-1)

describe('the parser', () => {
  it('reads settings, sections and tasks', () => {
    // The todayMarker statement ends at the semicolon, so the rest of that line, "; x : 1d",
    // becomes a task. The repeated "weekends" differs only in case and must result in one entry.
    const text =
      'gantt\nDATEFORMAT YYYY-MM-DD\ntopAxis inclusiveEndDates\ntitle\ntitle  Plan\naccDescr {\n one\n  two }\n' +
      'excludes Weekends, 2024-01-01\nexcludes weekends\nweekday  Monday\nweekend friday\n' +
      'todayMarker stroke:#0f0 ; x : 1d\n% a note\nsection\nA : crit, done, a1, 2024-01-01, 3d\n'
    // The display mode comes only from the configuration passed here. The title "Front" must lose
    // to the title statement in the text.
    const model = parseGantt(text, { gantt: { displayMode: 'compact' } }, 'Front')
    expect(model).toMatchObject({
      ...{ dateFormat: 'YYYY-MM-DD', topAxis: true, inclusiveEndDates: true, title: ' Plan' },
      ...{ accDescr: 'one\ntwo', weekday: 'monday', weekend: 'friday', displayMode: 'compact' },
      ...{ todayMarker: 'stroke:#0f0 ', excludes: new Set(['weekends', '2024-01-01']) },
      // If a section has no name, the next line becomes its name.
      ...{ type: 'gantt', sections: ['A : crit, done, a1, 2024-01-01, 3d'] },
    })
    // An array in toMatchObject must also have the same length, so this proves that the line after
    // the empty section didn't become a task as well. The only field is the end, which is why the
    // id is generated.
    expect(model.tasks).toMatchObject([{ task: '; x ', id: 'task1', raw: { end: '1d' } }])
  })

  it.each(['Call for papers ', 'Click dummy ', 'Click once, then call Ann '])(
    'accepts the task name "%s"',
    task => {
      const text = `gantt\ndateFormat YYYY-MM-DD\n${task}: a, 2024-01-01, 3d\nclick a call f()\n`
      expect(parseGantt(text, {}, undefined).tasks).toMatchObject([{ task, id: 'a', clickable: true }])
    },
  )

  it.each([
    ['Phase 1: Research :p1, 2024-01-31, 3d', 'Phase 1: Research '],
    ['Section 1 : Fix #12 at 10:30 : crit, p1, 2024-01-31, 3d', 'Section 1 : Fix #12 at 10:30 '],
    ['Phase 1: Research: p1, 2024-01-31, 3d', 'Phase 1: Research'],
    ['Research: p1, 2024-01-31 10:30, 3d', 'Research'],
    ['Research :p1, 2024-01-31, 3d %% or later : see below', 'Research '],
    ['Research :p1, 2024-01-31, 3d # or later : see below', 'Research '],
    ['Research :crit, :p1, 2024-01-31, 3d', 'Research '],
    ['Research : p1, 2024-01-31, 3d; Interviews : 5d', 'Research '],
  ])('finds the end of the name in %j', (line, name) => {
    // The colon is optional because addTask removes only one at the very start of the attributes.
    // In ":crit, :p1", the second colon follows a flag and stays part of the id.
    expect(parseGantt(`gantt\n${line}\n`, {}).tasks[0]).toMatchObject({
      task: name,
      id: expect.stringMatching(/^:?p1$/),
    })
  })

  it('tells tasks called "Title …" or "Section …" from titles and sections', () => {
    const titles = [
      'Plan: Berlin, Paris',
      'Plan: 2024, 2025',
      'Sprint: 2024-01-01, 2024-01-14',
      'Work: done, 3d',
      'Sprint 1: 2024-01-01, 2 weeks',
      'Versions: beta, 1.0, 2.0',
    ]
    for (const title of titles)
      expect(parseGantt(`gantt\ntitle ${title}\nsection ${title}\n`, {})).toMatchObject({
        ...{ title, sections: [title], tasks: [] },
      })
    // Here the same first words introduce tasks: what follows the colon has an id, a start and a
    // duration, unlike the lists in the titles above.
    const text =
      'gantt\ntitle Plan\nTitle page :a, 2024-01-01, 3d\nSection review : crit, b, after a, 2 days\n'
    const { title, sections, tasks } = parseGantt(text, {})
    expect([title, sections, tasks.map(({ task }) => task)]).toEqual([
      'Plan',
      [],
      ['Title page ', 'Section review '],
    ])
  })

  it('tells tasks from settings that start with the same word', () => {
    const names = ['Includes QA', 'Includes holiday week', 'Excludes legal at 10:30', 'Gantt review']
    const remarks =
      'excludes weekends // note: closed\nexcludes 2024-12-25 : Christmas\nexcludes : monday\nexcludes 12:00,13:00\n' +
      'excludes holidays %% note: closed\n'
    const settings = `excludes 2024-01-01 10:30 %% or : later\nincludes 2024-01-06\n${remarks}`
    // Each name occurs twice, once with a space before the colon and once without, so the expected
    // names come in pairs that differ only in the trailing space. The repeated id "x" doesn't
    // matter, because the list of tasks keeps duplicates.
    const tasks = names.map(name => `${name} :1d\n${name}: x, after b, 1d\n`)
    const model = parseGantt(`gantt title Plan: Berlin\n${settings}${tasks.join('')}`, {})
    expect(model.title).toBe('Plan: Berlin')
    // Sets keep the order of insertion. The only include comes first, followed by the two entries
    // that result from splitting "2024-01-01 10:30" at its space.
    expect([...model.includes, ...model.excludes].slice(0, 3)).toEqual(['2024-01-06', '2024-01-01', '10:30'])
    expect(model.tasks.map(({ task }) => task)).toEqual(names.flatMap(name => [`${name} `, name]))
  })

  // The errors come from different stages: the first ones from reading the text, those about
  // missing or surplus fields from addTask, and the last two from scheduling. In the last case
  // every day is off, so each day checked adds another one until more than 10,000 have been added.
  it.each([
    ['gantt\nTask A', "Expecting 'taskData', got 'NL'"],
    ['gantt\nTask A :', "Expecting 'taskData', got ':'"],
    ['ganttChart', "Expecting 'gantt', got 'taskTxt'"],
    ['gantt\n2024-01-31 release : 1d', /'click', got 'date'$/],
    ['gantt\naccDescription text', /got 'accDescription'$/],
    ['gantt\naccDescr {', /got '1'$/],
    ['gantt\nclick a b href "x"', "Expecting 'callbackname', 'href', got 'taskTxt'"],
    ['gantt\nclick a call cb', /'click', 'callbackargs', 'href', got 'callbackname'$/],
    ['gantt\nclick a href "x" call f(1) : 1d', /'click', got 'taskData'$/],
    ['gantt\nA : done, crit', 'Task "A" needs a duration or an end date.'],
    ['gantt\nA : a, b, c, d', /^Task "A" has too many fields/],
    ['gantt\nA : soon, 1d', 'Invalid date:soon'],
    [
      `${header}excludes weekends monday tuesday wednesday thursday friday\nA : 2024-01-01, 1d`,
      /^Failed to find/,
    ],
  ])('parsing %j reports: %s', (text, problem) => expect(lastErrorLine(text)).toMatch(problem))

  it.each(['click ', 'a:#', 's :;', 't    ', 'section :after a', 'topAxis\u2028'])(
    'takes little time to read %j thousands of times',
    piece => {
      // Only the lexer runs here, so parsing and scheduling can't hide its share of the time. With
      // 30,000 repetitions, a pattern that rescans the rest of the text at each position would far
      // exceed the limit.
      const time = cpuTime(() => lexGantt(`gantt\n${piece.repeat(30_000)}`))
      expect(time).toBeLessThan(300)
    },
  )

  it('rejects charts that would take too long to schedule', () => {
    // With Sundays off, 50,000 days grow to about 58,333, which costs about 23 million units at
    // 400 per day. The limit of 400 million is thus exceeded by the 18th task at the latest. One
    // task adds only about 8,333 days off, so the separate limit of 10,000 isn't reached first.
    const tasks = Array.from({ length: 30 }, () => 'A : 2024-01-01, 50000d').join('\n')
    expect(errorOf(`${header}excludes sunday\n${tasks}`)).toMatchObject({
      code: 'limit',
      message: 'The gantt chart takes too much work to schedule.',
    })
  })
})

describe('the drawing', () => {
  it('has a bar for each task and a diamond for each milestone, but neither for tasks without dates', () => {
    // C and D wait for each other, so neither ever gets a start. B has no id of its own and
    // therefore appears as "task1" below.
    const { svg, width } = draw(
      'A : crit, a, 2024-01-01, 4d\nB : milestone, after a, 0d\nC : c, after d, 1d\nD : d, after c, 1d',
    )
    const groups = svg.match(/<g class="kiva-task .*?<\/g>/g)!
    expect(width).toBe(800)
    expect(groups[0]).toMatch(
      /^<g class="kiva-task kiva-crit" data-id="a"><rect [^>]* height="24" fill="var\(--kiva-critical,#e45756\)"/,
    )
    expect(groups[1]).toMatch(/kiva-milestone" data-id="task1"><path d="M[\d.,L]+Z"/)
    expect(groups[2]).toMatch(
      /^<g class="kiva-task kiva-unscheduled" data-id="c"><text [^>]* fill="var\(--_m\)"/,
    )
    expect(svg).not.toContain('kiva-section kiva')
  })

  it('only contains links that are allowed', () => {
    const text =
      'A : a, 2024-01-01, 1d\nB : b, after a, 1d\nclick a,b href "https://a.example/?x&y"\nclick b href "javascript:x()"'
    // The first click statement links both tasks, but the second one replaces the URL of b with
    // one that isn't allowed, so only a keeps its link.
    expect(draw(text).links).toEqual([{ id: 'a', href: 'https://a.example/?x&y', internal: false }])
    expect(draw(text, { links: false }).svg).not.toContain('<a ')
    const both = 'A : a, 2024-01-01, 1d\nB : b, after a, 1d\nclick a, b href "https://a.example"'
    expect(draw(both).links.map(({ id }) => id)).toEqual(['a', 'b'])
    // The URL contains a colon, but the click line must not be read as a third task.
    expect(parseGantt(`${header}${both}\n`, {}).tasks).toHaveLength(2)
  })

  it('shows names with line breaks on one line', () => {
    expect(draw('Design<br>and\\nreview : 2024-01-01, 9d').svg).toContain('>Design and review</text>')
    expect(draw('Build<hr>and test : 2024-01-01, 9d').svg).toContain('>Build and test</text>')
    expect(draw('Move src\\notes : 2024-01-01, 9d').svg).toContain('>Move src\\notes</text>')
  })

  it('marks the current time, unless the marker is switched off', () => {
    const today = (text: string) =>
      /<g class="kiva-today">.*?<\/g>/.exec(draw(`${text}\nA : 2024-01-01, 9d`).svg)?.[0]
    expect(today('')).toMatch(/stroke-width="2"\/><path/)
    expect(today('todayMarker stroke:#0f0,stroke-width:5px')).toMatch(
      /style="stroke:#0f0;stroke-width:5px;"\/><\/g>/,
    )
    expect(today('todayMarker off')).toBeUndefined()
  })

  it('shades days off, unless the chart covers several years', () => {
    const shades = (text: string) =>
      draw(text)
        .svg.match(/<g class="kiva-excluded".*?<\/g>/)?.[0]
        .match(/<rect/g)?.length
    // Twenty days of work from Monday 1 January last until Monday 29 January and span four
    // weekends. The count is 4 instead of 8 because the two days of a weekend share a rectangle.
    expect(shades('excludes weekends\nA : 2024-01-01, 20d')).toBe(4)
    expect(shades('excludes weekends\nA : 2024-01-01, 2030-02-01')).toBeUndefined()
  })

  it('has more than one date on its axis, even if it is narrow', () => {
    const { svg } = draw('A : 2024-01-02, 2024-02-20', { maxWidth: 300 })
    expect(/<g class="kiva-axis.*?<\/g>/.exec(svg)![0].match(/<text/g)).toHaveLength(3)
  })

  it.each(['2024-01-08', '2024-01-06'])(
    'has several dates on its axis even if it is shorter than the interval from the text (from %s)',
    start => {
      // B starts where A ends, so the chart covers four days. Weekly ticks would give it one date
      // at most.
      const { svg } = draw(`tickInterval 1week\nA : ${start}, 2d\nB : 2d`)
      expect(/<g class="kiva-axis.*?<\/g>/.exec(svg)![0].match(/<text/g)!.length).toBeGreaterThan(2)
    },
  )

  it('names a month only at its start, even if the axis contains no other name', () => {
    // The chart runs from 10 January to 19 February, so 1 February is the only start of a month in
    // it.
    const { svg } = draw('tickInterval 1month\naxisFormat %b\nA : 2024-01-10, 40d')
    expect([...svg.matchAll(/>([A-Z][a-z]{2})<\/text>/g)].map(([, name]) => name)).toEqual(['Feb'])
  })

  it.each([
    ['dateFormat HH:mm\nA : 09:00, 90m', '09:00 09:15 09:30 09:45 10:00 10:15 10:30'],
    ['dateFormat mm:ss\ntickInterval 30second\nA : 01:00, 02:00', '01:00 01:30 02:00'],
    [
      'tickInterval 3hour\nA : 2024-01-08, 12h',
      '01-08 00:00 01-08 03:00 01-08 06:00 01-08 09:00 01-08 12:00',
    ],
    ['A : 2024-01-08, 1d', '2024-01-08 2024-01-09'],
    ['A : 2024-01-08, 60h', '2024-01-08 2024-01-09 2024-01-10'],
  ])('has times on its axis if a short chart contains times: %j', (text, labels) => {
    const axis = /<g class="kiva-axis.*?<\/g>/.exec(draw(text).svg)![0]
    expect([...axis.matchAll(/>([^<]+)<\/text>/g)].map(match => match[1]).join(' ')).toBe(labels)
  })

  it('shows a label only once if several ticks have the same label', () => {
    const { svg } = draw('axisFormat %Y\ntickInterval 1month\nA : 2023-01-01, 2024-12-31')
    expect(/<g class="kiva-axis.*?<\/g>/.exec(svg)![0].match(/<text/g)).toHaveLength(2)
    // The path has one "M" per grid line. All 24 starts of months keep their line, although only
    // two of them have a label.
    expect(/<path d="([^"]*)" stroke="var\(--_b\)" stroke-d/.exec(svg)![1]!.match(/M/g)).toHaveLength(24)
  })

  it('places tasks that do not overlap in the same row if the chart is compact', () => {
    const compact = 'A : 2024-01-01, 2d\nB : 2024-01-03, 2d\nC : 2024-01-02, 2d'
    const text = `---\ndisplayMode: compact\n---\n${header}`
    // A ends on 3 January, exactly when B starts, so they share a row. C overlaps both and needs a
    // second one. Two rows instead of three make the chart 30 lower.
    expect(renderDiagram(text + compact, { now }).height).toBe(draw(compact).height - 30)
  })

  it('never places a task on top of a name next to another bar in compact charts', () => {
    const text = (name: string) =>
      `---\ndisplayMode: compact\n---\n${header}A : 2024-01-01, 2d\n${name} : 2024-01-03, 2d\nB : 2024-01-05, 30d`
    expect(renderDiagram(text('C'), { now }).height).toBe(
      renderDiagram(text('A name of some length'), { now }).height - 30,
    )
  })

  it('never places a milestone on top of a name in compact charts', () => {
    // Trying many lengths moves the end of the name past the milestone in small steps, so that
    // some names end close to it. The time 0 keeps the line for the current time away from the
    // chart.
    for (let length = 5; length < 25; length++) {
      const name = 'x'.repeat(length)
      const tasks = `${name} : 2024-01-01, 1d\nM : milestone, 2024-01-10, 0d\nB : 2024-01-15, 20d`
      const { svg } = renderDiagram(`---\ndisplayMode: compact\n---\n${header}${tasks}`, { now: 0 })
      expect(textFaults(svg, fallbackMeasurer), name).toEqual([])
    }
  })

  it('adds a halo to a name next to its bar if the line for the current time crosses it', () => {
    const halos = (name: string) =>
      draw(`${name} : 2024-01-01, 1d\nB : 2024-01-01, 18d`).svg.match(/stroke-width="5"/g)
    expect(halos('A')).toBeNull()
    expect(halos('A name that reaches as far as today and on')).toHaveLength(1)
  })

  it('hides the line for the current time behind the name of an active task', () => {
    const bars = (start: string) =>
      draw(`A : active, ${start}, 9d\nB : 2024-01-01, 30d`).svg.match(/<rect [^>]*rx:var/g)
    expect(bars('2024-01-10')).toHaveLength(2)
    // The nine days from 1 January have their middle at noon on 5 January, exactly the current
    // time. The additional rectangle covers the line there.
    expect(bars('2024-01-01')).toHaveLength(3)
  })

  it('consists only of the title if no task has dates', () => {
    expect(renderDiagram('gantt')).toMatchObject({ width: 17, height: 17 })
    expect(renderDiagram('gantt\ntitle Plan').svg).toContain('>Plan<')
  })
})

it('an interval is assigned to the first free lane', () => {
  for (const seed of seeds(20)) {
    const random = randomFrom(seed)
    // The starts are in no particular order, so the allocator can't rely on ascending ones.
    const spans = Array.from({ length: 40 }, () => [random(), random()] as const)
    const takeLane = createLaneAllocator(spans.length)
    const ends: number[] = []
    for (const [from, length] of spans) {
      // An interval may start exactly where another one ends. With ends at 0.5 and 0.9, a start at
      // 0.6 takes lane 0, and a start at 0.2 opens lane 2.
      const free = ends.findIndex(end => end <= from)
      const lane = free < 0 ? ends.length : free
      ends[lane] = from + length
      expect(takeLane(from, from + length)).toBe(lane)
    }
  }
})

it('any text is either rejected or drawn without faults', () => {
  // Some pieces lack a line break, so they merge with whatever follows, such as "axisFormat %"
  // with a task. Others have extreme amounts or refer to ids that may not exist.
  const pieces = [
    ...[
      'section A\n',
      'section ',
      'A : a, 2024-01-01, 3d\n',
      'B : b, after a, 2w\n',
      'C : c, after b d, until a\n',
    ],
    ...[
      'D : d, after c, 9h\n',
      'V : vert, v, 2024-01-09, 0d\n',
      'M : milestone, 2024-02-01, 0d\n',
      ': , ,\n',
      '\n',
    ],
    ...[
      'excludes weekends\n',
      'includes 2024-01-06\n',
      'dateFormat YYYY-MM-DD\n',
      'dateFormat [D D] L\n',
      'title T\n',
    ],
    ...[
      'axisFormat %',
      '%-e %Q\n',
      'tickInterval 1week\n',
      'tickInterval 99999month\n',
      'click a href "b"\n',
      '<b>&"',
      '%%{',
    ],
    ...[
      'E : 99999999999999y\n',
      'F : 2024-01-01, 0.001ms\n',
      'weekend friday\n',
      'accDescr { x }\n',
      'topAxis ',
    ],
  ]
  let drawnCount = 0
  for (const seed of seeds(300)) {
    const text = randomText(seed, header, pieces, 8)
    if (errorOf(text)) continue
    drawnCount++
    expect(svgFaults(renderDiagram(text, { now }).svg), text).toEqual([])
  }
  // Rejected texts are skipped, so without this check the test would also pass if every text were
  // rejected.
  expect(drawnCount).toBeGreaterThan(10)
})
