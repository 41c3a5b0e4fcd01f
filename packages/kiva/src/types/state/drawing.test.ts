/*
 * Checks state diagrams at three stages: the numbers of a layout, the paths built from it, and the
 * finished SVG. `layoutOf` stops after the layout, `createTransitionPathBuilder` continues from
 * there, and `svgOf` and `renderLines` go through the public `render`. They all measure text with
 * `fallbackMeasurer`, so expected widths can be calculated with it too. Building the path of a
 * loop also writes the position of its label into the layout, so tests read that position
 * afterwards. The last tests use random diagrams and random text instead of fixed examples.
 */
import { describe, expect, it } from 'vitest'
import { KivaError } from '../../contract/diagramError.ts'
import type { RenderOptions } from '../../contract/options.ts'
import { fallbackMeasurer } from '../../drawing/widths.ts'
import { render } from '../../index.ts'
import { newLayoutNode } from '../../layout/cluster/clusterLayoutTypes.ts'
import { parsePathData, polylineCrossesBox } from '../../svg/polyline.ts'
import { agentDiagram } from '../../testing/agentDiagrams.ts'
import { lineFaults } from '../../testing/lineFaults.ts'
import { findLooseEnds, findOverlaps, type LineEnd } from '../../testing/placement.ts'
import { randomFrom, seeds } from '../../testing/random.ts'
import { createTransitionPathBuilder } from './createTransitionPathBuilder.ts'
import { layoutStateDiagram } from './layoutStateDiagram.ts'
import { createStateBox } from './measureStates.ts'
import { parseStateDiagram } from './parseStateDiagram.ts'
import { drawRegionDividers, placeStateTitleX } from './writeComposites.ts'

const OPTIONS = { measurer: fallbackMeasurer }
/**
 * The options of a test come last and so override the shared ones.
 */
const renderLines = (lines: string[], options: RenderOptions = {}) =>
  render(`stateDiagram-v2\n${lines.join('\n')}`, { ...OPTIONS, ...options })
const svgOf = (...lines: string[]) => renderLines(lines).svg
/**
 * Uses an empty configuration and no title, and gives access to boxes and routes that would be
 * hard to read from SVG text.
 */
const layoutOf = (...lines: string[]) => {
  const model = parseStateDiagram(`stateDiagram\n${lines.join('\n')}\n`, {}, undefined)
  return layoutStateDiagram(model, {}, OPTIONS, false)
}
const findItem = (layout: ReturnType<typeof layoutOf>, id: string) =>
  layout.items.find(({ node }) => node?.id === id)!

it('draws only the padding for an empty diagram, and a dot for a start state', () => {
  // The padding is 8 on each side. The dot adds its diameter of 14, which gives 30 in total and a
  // center at 8 + 7 = 15.
  expect(renderLines([])).toMatchObject({ width: 16, height: 16 })
  const { svg, width, height } = renderLines(['[*]'])
  expect([width, height]).toEqual([30, 30])
  expect(svg).toContain(
    '<g class="kiva-node kiva-state-start" data-id="root_start" transform="translate(15,15)"><circle r="7" fill="var(--_l)"/></g>',
  )
})

it('a state is as wide as its longest line in the font size that the user chose', () => {
  // Both descriptions belong to A as two lines, and "second" is the longer one. The 32 is the
  // space beside the text, both sides together.
  const { w } = findItem(layoutOf('A : a', 'A : second', 'classDef big font-size:28px', 'class A big'), 'A')
  expect(w).toBeCloseTo(fallbackMeasurer.width('second', 28, 0) + 32)
})

it('start states and forks are visible in a composite state with a dark fill', () => {
  const svg = svgOf('state G {', '[*] --> F', 'state F <<fork>>', '}', 'style G fill:#111')
  // One match is the circle of the start state, the other the bar of the fork, which is recognized
  // by its corner radius of 2.
  expect(
    svg.match(/<circle r="7" fill="var\(--kiva-fg-on-dark|rx="2" fill="var\(--kiva-fg-on-dark/g),
  ).toHaveLength(2)
})

it('text without a fill behind it is readable on the surrounding composite state', () => {
  const lines = ['state G {', 'state "Inner" as I {', 'A --> B : next', '}', '}', 'style G fill:#111']
  const svg = svgOf(...lines, 'classDef clear fill:none', 'class I clear')
  expect(svg).toMatch(/kiva-cluster-label" fill="var\(--kiva-fg-on-dark[^>]*>Inner/)
  expect(svg).toMatch(/fill="var\(--kiva-fg-on-dark[^>]*>next/)
})

it('the text of a choice fits into its diamond', () => {
  const { w, h, label } = findItem(layoutOf('state "Is it valid?" as A <<choice>>', 'A --> B'), 'A')
  expect(label.width).toBeGreaterThan(30)
  // A centered rectangle fits into a diamond if its shares of the width and the height add up to
  // at most 1. A label of 40 x 20 in a diamond of 100 x 50 gives 0.4 + 0.4 = 0.8.
  expect(label.width / w + label.height / h).toBeLessThan(1)
  expect(svgOf('state "Is it valid?" as A <<choice>>')).toMatch(/<polygon[^>]*><text[^>]*>Is it valid\?</)
})

describe('the size of', () => {
  it.each([
    [1, 72],
    [5, 216],
    [8, 320],
  ])('a fork with %i outgoing transitions', (count, length) => {
    const lines = ['state F <<fork>>', ...Array.from({ length: count }, (_, at) => `F --> S${at}`)]
    expect(findItem(layoutOf(...lines), 'F')).toMatchObject({ w: length, h: 8 })
    // A fork lies across the flow, so a horizontal direction swaps its width and height.
    expect(findItem(layoutOf('direction LR', ...lines), 'F')).toMatchObject({ w: 8, h: length })
  })

  it("a state doesn't include its loops, but that of its layout box does", () => {
    const state = findItem(layoutOf('A --> A'), 'A')
    // The box grows by the same 26 on both sides although a loop is drawn on one of them, so the
    // state stays in the middle of its box.
    expect([state.w, state.box.w - state.w]).toEqual([56, 2 * 26])
    // The second loop needs 8 more on each side. The width from the first layout can be reused
    // because the label is the same.
    expect(findItem(layoutOf('A --> A', 'A --> A'), 'A').box.w - state.w).toBe(2 * 34)
  })

  it('an empty composite state depends on its title', () => {
    const { box, label, titleH } = findItem(layoutOf('state Empty {', '}'), 'Empty')
    expect([box.w, box.h]).toEqual([label.width + 32, titleH + 32])
  })
})

describe('the title of a composite state', () => {
  // The border runs from 100 to 300 and the title is 40 wide. At 136 it covers 116 to 156, so a
  // transition at 130 or 120 rules this position out. At 264 it covers 244 to 284, which 270 rules
  // out. What remains in the fourth row is the middle between 120 and 200, which is 160.
  it.each([
    ['in the middle if no transition crosses the border', [], 200],
    ['next to a transition in the middle', [200], 136],
    ['at the right if transitions cross the other positions', [130, 200], 264],
    ['between two transitions if they cross all other positions', [120, 200, 270], 160],
    ['where it has the most space if it fits nowhere', [120, 155, 200, 245, 270], 136],
  ])('is %s', (_, points, x) => {
    // The key is the y of the upper border, 150 - 100 / 2, and the value lists the x positions
    // where transitions cross it.
    const rows = new Map([[100, points]])
    expect(placeStateTitleX({ x: 200, y: 150, w: 200, h: 100 }, 40, rows)).toBe(x)
  })

  it('has a halo if transitions cross it everywhere', () => {
    // Thirteen transitions enter A from outside, too many to leave a gap for the title. The halo
    // is a copy of the text with a stroke and no fill.
    const svg = svgOf(
      'state "Long" as S {',
      'A',
      '}',
      ...'BCDEFGHIJKLMN'.split('').map(from => `${from} --> A`),
    )
    expect(svg).toMatch(/<g class="kiva-cluster-title" data-id="S"><text fill="none" stroke=/)
  })
})

it.each([
  [
    'next to each other',
    [
      [50, 50],
      [150, 50],
    ],
    '<path class="kiva-divider" d="M100,10V90"/>',
  ],
  [
    'one below the other',
    [
      [50, 50],
      [60, 150],
    ],
    '<path class="kiva-divider" d="M0,100H200"/>',
  ],
  [
    'arranged diagonally',
    [
      [50, 50],
      [70, 70],
    ],
    '<rect x="10" y="10" width="80" height="80" class="kiva-divider" rx="10"/><rect x="30" y="30" width="80" height="80" class="kiva-divider" rx="10"/>',
  ],
  ['only one region', [[50, 50]], ''],
])('dividers of regions: %s', (_, places, svg) => {
  // The places are centers, so a region at 50 covers 10 to 90 and one at 150 covers 110 to 190,
  // with the divider halfway at 100. The line spans the whole given area, not just the regions.
  // Regions at 50 and 70 overlap in both directions, so no straight line can separate them and
  // each gets an outline.
  const regions = places.map(([x, y]) => createStateBox('region', { ...newLayoutNode(80, 80), x: x!, y: y! }))
  expect(drawRegionDividers(regions, [0, 10, 200, 90])).toBe(svg)
})

describe('a transition', () => {
  // Reads x, y, width and height of the rect that directly follows the opening tag of the group.
  const rectOf = (svg: string, id: string) =>
    new RegExp(`data-id="${id}"[^>]*><rect x="(\\S+)" y="(\\S+)" width="(\\S+)" height="(\\S+)"`)
      .exec(svg)!
      .slice(1)
      .map(Number) as [number, number, number, number]
  const pathOf = (svg: string, id: string) =>
    new RegExp(`data-id="${id}"[^>]*><path d="([^"]*)"`).exec(svg)![1]!

  it('from a composite state to a state inside starts below the title, and the one back ends at the border', () => {
    const svg = svgOf('state P {', 'A --> B', 'P --> A', 'B --> P', '}')
    const [, top, , height] = rectOf(svg, 'P')
    // The first line in P that runs horizontally is the one under its title, so its y is where the
    // title ends.
    const title = Number(/M\S+,(\S+)H/.exec(svg.slice(svg.indexOf('data-id="P"')))![1])
    expect(pathOf(svg, 'edge1')).toMatch(new RegExp(`^M\\S+,${title}L`))
    // The line stops 7 before the lower border, which leaves room for the arrowhead.
    expect(pathOf(svg, 'edge2')).toMatch(new RegExp(`,${top + height - 7}$`))
  })

  it('to a note is dashed and has no arrowhead', () => {
    // The group has to close right after the path, so an arrowhead drawn as a further element in
    // it would fail the test.
    expect(svgOf('note left of A : x')).toMatch(
      /<g class="kiva-edge kiva-note-edge" data-id="A----note-0-A" stroke="var\(--_b\)"><path d="[^"]*" stroke-dasharray="3 4"\/><\/g>/,
    )
  })

  it.each([
    ['next to a note', ['A --> B', 'B --> A', 'note right of A : a note\nof B']],
    [
      'in a composite state with another direction',
      ['state G {', 'direction LR', 'A', '}', 'A --> B', 'B --> A'],
    ],
    ['at a choice', ['state A <<choice>>', 'A --> B', 'B --> A']],
  ])("doesn't start at the point where another one ends: %s", (_, lines) => {
    const layout = layoutOf(...lines)
    const pathOf = createTransitionPathBuilder(layout)
    // The first transition starts at A and the second ends there. In the case with the note, a
    // third one leads to the note and is ignored.
    const [leaving, entering] = layout.transitions.map(each => pathOf(each)!)
    expect(Math.abs(leaving!.sx - entering!.ex)).toBeGreaterThan(10)
  })

  it('from a state to itself is at the side of the state, or below it if other transitions run horizontally', () => {
    const { items, transitions } = layoutOf('direction LR', 'A --> A : tick')
    const { box, h } = items[0]!
    const layout = layoutOf('direction LR', 'A --> A : tick')
    // This call also stores the position of the label in the link, so `labelY` can't be checked
    // before it.
    const path = createTransitionPathBuilder(layout)(layout.transitions[0]!)!
    // The feet of the first loop are 8 to each side of the middle. Below a state, the loop starts
    // at the right foot and ends at the left one.
    expect([path.sx, path.sy, path.ex]).toEqual([box.x + 8, box.y + h / 2, box.x - 8])
    expect(transitions[0]!.loopIndex).toBe(0)
    expect(layout.transitions[0]!.link.labelY).toBeGreaterThan(box.y + h / 2 + 19)
  })

  it.each([
    ['a state', []],
    ['a composite state', ['state A {', 'B --> C', '}']],
  ])('from a state to itself leaves space for the lines to notes: %s', (_, lines) => {
    // Three choices of sides and two directions make six layouts for each kind of state.
    for (const sides of [['right'], ['left'], ['left', 'right']])
      for (const direction of ['TB', 'LR']) {
        const notes = sides.map(side => `note ${side} of A : why`)
        const layout = layoutOf(`direction ${direction}`, ...lines, 'A --> A : on', ...notes)
        const pathOf = createTransitionPathBuilder(layout)
        const lineOf = (each: (typeof layout.transitions)[number]) => parsePathData(pathOf(each)!.d)
        const loop = layout.transitions.find(each => each.loopIndex === 0)!
        // The numbers alternate between x and y and include the control points of the curve. A
        // Bézier curve never leaves the hull of its control points, so the area below surely
        // contains the loop.
        const at = lineOf(loop)
        const { labelX, labelY } = loop.link
        const xs = [...at.filter((_, index) => index % 2 === 0), labelX]
        const ys = [...at.filter((_, index) => index % 2 === 1), labelY]
        const area = [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)] as const
        // Of the transitions here, those with a `pattern` are the lines to notes. Each is checked
        // against the area of the loop and the middle of its label.
        const through = layout.transitions.filter(
          each => each.edge.pattern && polylineCrossesBox(lineOf(each), ...area),
        )
        expect(through).toEqual([])
      }
  })
})

it('a state can be a link, and has the classes that the user assigned', () => {
  const lines = ['A:::hot --> B', 'classDef hot fill:#f00', 'click A "https://example.com" "Read <it>"']
  const { svg, links } = renderLines(lines)
  // The link is also reported to the caller, not just written into the SVG. With `links: false`
  // the list is empty.
  expect(links).toEqual([{ id: 'A', href: 'https://example.com', internal: false }])
  expect(svg).toMatch(
    /<g class="kiva-node kiva-state hot" data-id="A"[^>]*><a href="https:\/\/example.com" target="_blank" rel="noopener"><title>Read &lt;it&gt;<\/title><rect /,
  )
  expect(renderLines(lines, { links: false }).links).toEqual([])
  expect(svgOf('A', 'click A href "javascript:alert(1)"')).not.toContain('javascript')
})

it('transitions of a state next to its note start at the state, not in the empty space below it', () => {
  const out = ['Report --> c', 'Report --> d', 'Report --> Report']
  const inner = ['state G {', 'a --> Report', '}', ...out, 'note right of Report : noted']
  // `lineFaults` returns a list of problems, so an empty list is the expected result. Comparing
  // with `[]` shows the problems if the test fails.
  expect(lineFaults(svgOf('direction LR', ...inner), fallbackMeasurer)).toEqual([])
})

it("transitions between a composite state and the states inside it don't run behind other states", () => {
  const text = `${agentDiagram('state', 185)}\ng0 --> s1\ns2 --> g0 : enters`
  // Joining the list makes this a search in all messages at once. Faults of other kinds don't fail
  // this test.
  expect(lineFaults(render(text, OPTIONS).svg, fallbackMeasurer).join()).not.toContain('behind')
})

it('regions are separated by a line even if their composite state has no border', () => {
  const lines = ['state C {', 'a', '--', 'b', '}', 'classDef dark fill:#123,stroke:none', 'class C dark']
  // The class removes the border with `stroke:none`, so the divider needs a group with a stroke of
  // its own that contrasts with the dark fill.
  expect(svgOf(...lines)).toMatch(/<g stroke="var\(--kiva-fg-on-dark[^>]*><path class="kiva-divider"/)
})

it('an arrowhead is visible on the fill of the composite state that it enters', () => {
  const svg = svgOf('state C {', 'a', '}', 'Z --> a', 'classDef dark fill:#123', 'class C dark')
  // The closed path, ending in "Z", is the shape of an arrowhead. Filled and outlined in the
  // background color, it stands out from the dark fill.
  expect(svg).toMatch(/kiva-casings.*?<path d="M[^"]*Z" fill="var\(--_bg\)" stroke="var\(--_bg\)"/)
})

it("a loop doesn't share its side with transitions that leave a composite state perpendicular to its direction", () => {
  const out = ['x --> a', 'a --> y', 'y --> a']
  const svg = svgOf('direction LR', 'state C {', 'a --> a : itself', '}', ...out)
  expect(lineFaults(svg, fallbackMeasurer)).toEqual([])
})

// Each of the two extra lines adds something else that needs room at C, a note or a loop.
it.each(['note right of C : x', 'C --> C : tick'])(
  "transitions of a composite state don't start where those of an inner state cross its border, with %j",
  extra => {
    const layout = layoutOf('state C {', 'a --> b', '}', extra, 'C --> D : crash', 'b --> D : fatal')
    const routeOf = (label: string) => layout.transitions.find(({ edge }) => edge.label === label)!.link.route
    const { box } = findItem(layout, 'C')
    const [startX, startY] = routeOf('crash')
    // The transition of C itself starts at its lower border, where the one from b passes through.
    expect(startY).toBeCloseTo(box.y + box.h / 2)
    // The inner transition runs straight down until it has crossed the border.
    expect(Math.abs(startX! - routeOf('fatal')[0]!)).toBeGreaterThanOrEqual(8)
  },
)

it('many transitions of a composite state fit between those of its inner states', () => {
  const group = ['state All {', 'One --> Two', '}']
  const before = ['X --> All : t0', 'All --> X', 'X --> All : t2']
  const after = ['Two --> X : t3', 'One --> X : t4', 'All --> X']
  const { items, transitions } = layoutOf(...group, ...before, ...after)
  const { box } = items.find(({ node }) => node?.id === 'All')!
  const border = box.y - box.h / 2
  // A route has three numbers per point, with x first and y second. This collects the x of each
  // point that lies on the upper border, whether a transition ends there or just crosses it.
  const positions = transitions.flatMap(({ link: { route } }) =>
    route.filter((_, at) => at % 3 === 0 && Math.abs(route[at + 1]! - border) < 0.5),
  )
  positions.sort((a, b) => a - b)
  // After sorting, each position is compared with the one before it: 10, 18, 30 would give 8 and
  // 12.
  const gaps = positions.slice(1).map((position, index) => position - positions[index]!)
  // Six transitions touch the border, four of All and two of its inner states, so there are five
  // gaps. Without this check, a missing point could go unnoticed.
  expect(gaps).toHaveLength(5)
  expect(Math.min(...gaps)).toBeGreaterThanOrEqual(8)
})

it("a transition back to a fork doesn't end where others start", () => {
  const out = ['f --> A : one', 'f --> B : two', 'f --> C : three', 'f --> C']
  const svg = svgOf('state f <<fork>>', '[*] --> f', ...out, 'C --> f : retry')
  expect(lineFaults(svg, fallbackMeasurer)).toEqual([])
  // Each part is between the fork and the join, while the lines back add a loop and two
  // transitions that enter the fork again.
  const parts = ['Download', 'Parse', 'Index'].flatMap(part => [`f --> ${part}`, `${part} --> j`])
  const back = ['Download --> Download : retry', 'Index --> f : reindex all', 'j --> f : next batch']
  const again = svgOf('state f <<fork>>', 'state j <<join>>', ...parts, ...back, 'note right of j : noted')
  expect(lineFaults(again, fallbackMeasurer)).toEqual([])
})

// The first row leads back from the join to the fork, the second from the join to a task and from
// a task to the fork.
it.each([
  { tasks: ['下载文件', '解析内容', '建立索引'], back: ['j --> f : 下一批'] },
  { tasks: ['Build', 'Test'], back: ['j --> Build', 'Build --> f : again'] },
])(
  'transitions that enter a fork or join are separate from those that leave it: $tasks',
  ({ tasks, back }) => {
    const lines = tasks.flatMap(task => [`f --> ${task}`, `${task} --> j`])
    const svg = svgOf('state f <<fork>>', 'state j <<join>>', '[*] --> f', ...lines, 'j --> [*]', ...back)
    expect(lineFaults(svg, fallbackMeasurer)).toEqual([])
  },
)

it('transitions to a join take no detour', () => {
  const lines = [...'ABCDE'].map(task => `${task} --> j`)
  const { transitions } = layoutOf('direction LR', 'state j <<join>>', ...lines, 'note right of j : all')
  // The last transition is the line to the note, which the slice leaves out.
  for (const { link } of transitions.slice(0, lines.length)) {
    // The flow is horizontal, so a detour would show in the y values, the second of the three
    // numbers of a point.
    const places = link.route.filter((_, at) => at % 3 === 1)
    // Sorted in the direction from the first value to the last: 50, 40, 20 is compared with its
    // descending order. `toSorted` returns a copy, which keeps `places` in its original order for
    // the comparison.
    const sorted = places.toSorted((a, b) => (a - b) * Math.sign(places.at(-1)! - places[0]!))
    expect(places).toEqual(sorted)
  }
})

it('a transition from a fork starts on the side on which it passes the other states', () => {
  const lines = ['f --> A', 'A --> j', 'f --> B', 'B --> j', 'f --> j', 'f --> A : again']
  const { transitions } = layoutOf('state f <<fork>>', 'state j <<join>>', ...lines)
  // The transitions are in the order of the text, so index 2 is `f --> B` and index 4 is `f -->
  // j`.
  const [toB, past] = [transitions[2]!.link.route, transitions[4]!.link.route]
  // Compares the x of the first points and then of the second points. If the sign changed, the two
  // lines would cross right after the fork.
  expect(Math.sign(past[0]! - toB[0]!)).toBe(Math.sign(past[3]! - toB[3]!))
})

it('a state diagram changes its direction if it is too wide', () => {
  const lines = ['direction LR', ...Array.from({ length: 8 }, (_, at) => `Step${at} --> Step${at + 1}`)]
  const fullWidth = renderLines(lines).width
  expect(fullWidth).toBeGreaterThan(640)
  // Nine states in a row become a column, which is why the limit here is far below the maximum
  // width of 500.
  expect(renderLines(lines, { maxWidth: 500 }).width).toBeLessThan(200)
  expect(renderLines(lines, { maxWidth: 700 }).width).toBe(fullWidth)
  // Without the automatic direction, the drawing keeps its full width even though that is more
  // than 500.
  expect(renderLines(lines, { maxWidth: 500, autoDirection: false }).width).toBe(fullWidth)
})

// A and B aren't connected, so they share a rank. In a horizontal flow they are one above the
// other and have one x, and in a vertical flow they are side by side and have two.
it.each([
  [
    'gets the direction around it if a transition would run behind a state',
    ['X --> A', 'A --> Y', 'B --> Y'],
    1,
  ],
  ['keeps its own direction if all transitions are visible', ['X --> A', 'B --> Y'], 2],
])('a composite state %s', (_, lines, columns) => {
  const svg = svgOf('direction LR', 'state S {', 'A', 'B', '}', ...lines)
  const places = ['A', 'B'].map(
    id => new RegExp(`data-id="${id}" transform="translate\\(([^,]*),`).exec(svg)![1],
  )
  expect(new Set(places).size).toBe(columns)
})

/** Returns random lines: states, composite states, transitions between any two of them, and notes. */
function randomStateDiagram(random: () => number): string[] {
  const randomBelow = (max: number) => Math.floor(random() * max)
  const pick = <T>(list: readonly T[]) => list[randomBelow(list.length)]!
  const count = 2 + randomBelow(8)
  const lines = [`direction ${pick(['TB', 'BT', 'LR', 'RL'])}`]
  for (let at = 0; at < count; at++) {
    // About four in ten composite states get a "--", which puts the two inner states into separate
    // regions.
    const composite = `state C${at} {\ndirection ${pick(['TB', 'LR'])}\n[*] --> I${at}\n${random() < 0.4 ? '--\n' : ''}J${at}\n}`
    lines.push(random() < 0.3 ? composite : `C${at} : ${'word '.repeat(1 + randomBelow(8))}`)
  }
  for (let at = randomBelow(3 * count); at > 0; at--) {
    const ends = [0, 0].map(() => `${pick(['C', 'C', 'I', 'J'])}${randomBelow(count)}`)
    lines.push(`${ends.join(' --> ')}${random() < 0.3 ? ` : ${'label '.repeat(1 + randomBelow(5))}` : ''}`)
  }
  for (let at = randomBelow(3); at > 0; at--)
    lines.push(`note ${pick(['left', 'right'])} of C${randomBelow(count)} : a note`)
  return lines
}

it.each(seeds(60))("boxes don't overlap, and every line ends at its boxes (seed %i)", seed => {
  const layout = layoutOf(...randomStateDiagram(randomFrom(seed)))
  const { items, transitions } = layout
  // Hidden items are left out, because nobody would see them overlap.
  expect(findOverlaps(items.filter(({ kind }) => kind !== 'hidden'))).toEqual([])
  const pathOf = createTransitionPathBuilder(layout)
  const ends = transitions.flatMap((transition): LineEnd[] => {
    const { link, containingEnd } = transition
    const { sx, sy, ex, ey } = pathOf(transition)!
    // If one end of a transition is the composite state around the other end, the line has to
    // touch the border of that composite state and not the item that the layout linked.
    const [src, dst] = containingEnd?.isStart
      ? [containingEnd.composite, link.dst]
      : [link.src, containingEnd?.composite ?? link.dst]
    return [
      [items[src]!, sx, sy],
      [items[dst]!, ex, ey],
    ]
  })
  // Transitions between a composite state and a state inside it end below the title, not at the border.
  const isUnderTitle = ([at, , y]: LineEnd) =>
    items.some(
      ({ box, titleH }) => box === at.box && titleH > 0 && Math.abs(y - (box.y - box.h / 2 + titleH)) < 0.5,
    )
  // Ends below a title are removed first, since they are correct but don't touch the outline of
  // the box.
  expect(findLooseEnds(ends.filter(end => !isUnderTitle(end)))).toEqual([])
})

it.each(seeds(3))('any text results in a drawing or a KivaError (seed %i)', seed => {
  const random = randomFrom(seed)
  // Mixes valid statements with fragments and unclosed blocks. Some ids resemble those that the
  // drawing creates itself, such as "A----note-0", so that clashes with them are tested too.
  const pieces = [
    ...['A', 'B', '状态', '[*]', ' --> ', ' : x', ':::x', '--', '{', '}', '"', '\n', '\n', '\n', ' '],
    ...[
      'state A {\n',
      'state B {\n',
      'state "x" as A',
      'state F <<fork>>',
      'note left of A : y',
      'note right of B\n',
    ],
    ...[
      'end note',
      'class A x',
      'classDef x fill:red',
      'style B fill:#000',
      'click A "x" "y"',
      'direction LR',
    ],
    ...['A --> A', 'B --> A', 'A --> B', 'A----note-0', 'divider-id-1', 'state "x" as A----parent'],
  ]
  for (let round = 0; round < 700; round++) {
    // `Array.from` cuts off the fraction of the length, so a text has 0 to 24 pieces.
    const parts = Array.from({ length: random() * 25 }, () => pieces[Math.floor(random() * pieces.length)]!)
    // Half of the texts have no separator, so that pieces merge into words and lines that no list
    // would contain.
    const text = parts.join(random() < 0.5 ? '' : '\n')
    try {
      renderLines([text])
    } catch (error) {
      // A `KivaError` is an accepted answer to bad input. For other errors, the text is included
      // as JSON, which keeps its line breaks visible, and the original error is kept as the cause.
      if (!(error instanceof KivaError)) throw new Error(JSON.stringify(text), { cause: error })
    }
  }
})
