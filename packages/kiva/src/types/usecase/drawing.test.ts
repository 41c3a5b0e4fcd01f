/*
 * Tests use case diagrams at two depths. renderLines and svgOf go the whole way from text to SVG,
 * for checks of classes, attributes and sizes. layoutOf stops before any SVG is written and gives
 * nodes and routes, for checks of geometry. Both put the header line in front and use the fallback
 * measurer, so the expected coordinates depend on its widths. The tests with seeds check rules
 * that must hold for many diagrams rather than exact output.
 */
import { describe, expect, it } from 'vitest'
import { KivaError } from '../../contract/diagramError.ts'
import type { RenderOptions } from '../../contract/options.ts'
import { fallbackMeasurer } from '../../drawing/widths.ts'
import { render } from '../../index.ts'
import { agentDiagram } from '../../testing/agentDiagrams.ts'
import { lineFaults } from '../../testing/lineFaults.ts'
import { findOverlaps } from '../../testing/placement.ts'
import { randomFrom, seeds } from '../../testing/random.ts'
import { layoutUsecase } from './layoutUsecase.ts'
import { parseUsecase } from './parseUsecase.ts'
import { findRelationshipPath } from './relationshipPath.ts'
import { spreadUsecasePorts, usecasePortPoint } from './spreadUsecasePorts.ts'
import { placeBoundaryLabelX } from './writeBoundary.ts'

const OPTIONS = { measurer: fallbackMeasurer }
const renderLines = (lines: string[], options: RenderOptions = {}) =>
  render(`usecase-beta\n${lines.join('\n')}`, { ...OPTIONS, ...options })
const svgOf = (...lines: string[]) => renderLines(lines).svg
function layoutOf(...lines: string[]) {
  const layout = layoutUsecase(
    parseUsecase(`usecase-beta\n${lines.join('\n')}\n`, undefined),
    {},
    OPTIONS,
    false,
  )
  // This changes the layout that it gets, so it must run before a test reads the routes.
  spreadUsecasePorts(layout)
  return layout
}

it('an empty diagram consists only of its padding', () => {
  expect(renderLines([])).toMatchObject({ width: 16, height: 16, links: [] })
  expect(svgOf()).toMatch(/><g class="kiva-nodes"><\/g><\/svg>$/)
})

it.each([
  ['actor A', 'kiva-node kiva-actor usecase-actor usecase-actor-normal', '<circle cy="-21" r="9"'],
  [
    'actor A@{ type: hollow, business: true }',
    'kiva-node kiva-actor usecase-actor usecase-actor-hollow usecase-business',
    'd="M0.96,-13.08L7.36,-24.12"',
  ],
  [
    'actor A@{ type: awesome }',
    'kiva-node kiva-actor usecase-actor usecase-actor-awesome',
    'd="M0,-30A11,11',
  ],
  [
    'actor A@{ icon: "user" }',
    'kiva-node kiva-actor usecase-actor usecase-actor-icon',
    'data-icon="user" x="-14" y="-18" width="28"',
  ],
  ['A', 'kiva-node kiva-usecase usecase-element usecase-ellipse', '<ellipse rx="44" ry="26"'],
  [
    'A(A)@{ business: true }',
    'kiva-node kiva-usecase usecase-element usecase-ellipse usecase-business',
    'class="kiva-business"',
  ],
  [
    'A[A]:::x',
    'kiva-node kiva-usecase usecase-element usecase-rect x',
    '<rect x="-40" y="-24" width="80" height="48"',
  ],
  ['json A@{"a": 1}', 'kiva-node kiva-json usecase-json-table', 'class="kiva-json-lines"'],
  [
    'systemBoundary A[T]@{ type: package }\nend',
    'kiva-cluster kiva-boundary system-boundary system-boundary-package',
    'class="kiva-boundary-tab"',
  ],
])('draws %j', (text, classes, piece) => {
  const svg = svgOf(text)
  expect(svg).toContain(`<g class="${classes}" data-id="A"`)
  expect(svg).toContain(piece)
})

it('an actor is visible on the fill that the user chose for its boundary', () => {
  const svg = svgOf('systemBoundary S', 'actor Clerk', 'end', 'classDef dark fill:#123', 'class S dark')
  expect(svg).toMatch(/<path [^>]*stroke="var\(--kiva-fg-on-dark/)
  expect(svg).toMatch(/kiva-label" fill="var\(--kiva-fg-on-dark[^>]*>Clerk/)
})

describe('a relationship', () => {
  it.each([
    ['A ..> : include B', 'kiva-include', ' stroke-dasharray="5 4"'],
    ['A --> B', 'kiva-association', ''],
    ['A e@--> B\ne@{ animate: true }', 'kiva-association edge-animation-fast', ' stroke-dasharray="9 5"'],
    ['A --|> B', 'kiva-generalization', ''],
    ['A\nnote for A x', 'kiva-note', ' stroke-dasharray="2 3"'],
  ])('%j has the line style of its kind', (text, kind, dashes) => {
    // Captures what stands between the path's d attribute and its end. The comparison is exact, so
    // an additional attribute fails it too. Without a match, destructuring null fails the test.
    const [, path] = new RegExp(`<g class="kiva-edge ${kind}" data-id="[^"]*"><path d="[^"]*"(.*?)/>`).exec(
      svgOf(text),
    )!
    expect(path).toBe(dashes)
  })

  it('has a hollow marker in the color of its filled boundary', () => {
    const boundary = ['systemBoundary S', 'B("x")', 'C("y")', 'end', 'style S fill:#e3f2fd']
    expect(svgOf(...boundary, 'B e@--|> C', 'style e stroke:#1976d2')).toMatch(
      /kiva-marker"[^>]* fill="#e3f2fd" stroke="#1976d2"/,
    )
  })

  it('shows «include» or «extend» as its label', () => {
    expect(svgOf('A ..> : extend B')).toMatch(/<text fill="var\(--_m\)"[^>]*>«extend»</)
  })

  it('ends at the figure of an actor and at the outline of a use case', () => {
    const { nodes, edges } = layoutOf('actor A --> B', 'A --> B')
    const [actor, useCase] = nodes
    const [first, second] = edges.map(({ link }) => link.route)
    expect(first!.slice(0, 2)).toEqual([actor!.box.x + 23, actor!.box.y + (60 - actor!.h) / 2 - 7])
    expect(second![1]! - first![1]!).toBe(14)
    const [x, y] = first!.slice(-3) as [number, number]
    const { box, w, h } = useCase!
    // The ellipse equation gives 1 on the outline itself and less inside.
    expect(((x - box.x) / (w / 2)) ** 2 + ((y - box.y) / (h / 2)) ** 2).toBeCloseTo(1)
  })

  it('has markers in the color that the user chose, with special characters escaped', () => {
    // The second stroke replaces the first, and the marker is filled with it rather than with the
    // edge's own fill.
    const svg = svgOf('A e@--> B', "style e stroke: a'b', fill: 1", 'style e stroke: var("c")')
    expect(svg).toMatch(/<path class="kiva-marker"[^>]* fill="var\(&quot;c&quot;\)"/)
  })
})

it('an ellipse is large enough for a label with many lines', () => {
  const [useCase] = layoutOf(`u("${'Keeps the lamp lit '.repeat(8)}")`).nodes
  const { label, w, h } = useCase!
  expect(label.lines.length).toBeGreaterThan(4)
  // The middle of the first line, seen from the middle of the label: with 5 lines of 20 it is 50 -
  // 10 = 40. The ends of that line are inside the ellipse if the sum below is less than 1.
  const top = label.height / 2 - label.lineHeight / 2
  expect((label.widths[0]! / w) ** 2 + (top / (h / 2)) ** 2).toBeLessThan(1)
})

it.each([
  ['in the middle', [], 200],
  ['next to a line', [200], 156],
  ['between two lines', [150, 250], 200],
  ['in the widest gap', [130, 160, 210, 260], 185],
])('the title of a boundary is %s', (_, points, x) => {
  // The box spans x from 100 to 300, and the key of the map is its top edge, 150 - 50. A title of
  // 76 beside the line at 200 covers 118 to 194. In the last case no gap has room for 60, so the
  // title is centered in the first of the two widest, 160 to 210.
  const labelX = placeBoundaryLabelX(
    { x: 200, y: 150, w: 200, h: 100 },
    points.length === 4 ? 60 : 76,
    new Map([[100, points]]),
  )
  expect(labelX).toBe(x)
})

it('text without markdown is shown exactly as written', () => {
  // The label of A keeps its tag, backslash and stars as text; the backticks in B turn on
  // markdown.
  const svg = svgOf('A("a<br>b & \\n *c*")', 'B("`*d*`")')
  expect(svg).toContain('>a&lt;br&gt;b &amp; \\n *c*<')
  expect(svg).toMatch(/font-style="italic"[^>]*>(<tspan[^>]*>)?d</)
})

it('a diagram that is too wide changes its direction', () => {
  const lines = Array.from({ length: 6 }, (_, at) => `E${at} --> E${at + 1}`)
  const fullWidth = renderLines(lines).width
  expect(fullWidth).toBeGreaterThan(700)
  expect(renderLines(lines, { maxWidth: 500 }).width).toBeLessThan(200)
  // Being wider than the limit is not enough: at 690 the direction stays, unless
  // directionBreakpoint is raised to 1000.
  expect(renderLines(lines, { maxWidth: 690 }).width).toBe(fullWidth)
  expect(renderLines(lines, { maxWidth: 690, directionBreakpoint: 1000 }).width).toBeLessThan(200)
})

/**
 * All choices come from random, so a seed gives the same diagram again. E0 to E(count - 1) are
 * declared before the lines that link them, so each end exists; a line may also link an element to
 * itself.
 */
function randomUsecaseDiagram(random: () => number): string[] {
  const randomBelow = (max: number) => Math.floor(random() * max)
  const pick = <T>(list: readonly T[]) => list[randomBelow(list.length)]!
  const count = 2 + randomBelow(10)
  const lines = [`direction ${pick(['TB', 'BT', 'LR', 'RL'])}`]
  for (let at = 0; at < count; at++) {
    const name = pick([`E${at}("${'word '.repeat(1 + randomBelow(8))}")`, `E${at}[x]`, `actor E${at}`])
    lines.push(random() < 0.3 ? `systemBoundary G${at}\n${name}\nI${at}\nend` : name)
  }
  lines.push('json E_json@{"a": 1, "b": [1, 2]}', `E_json --> E${randomBelow(count)}`)
  for (let at = randomBelow(3 * count); at > 0; at--)
    lines.push(
      `E${randomBelow(count)} ${pick(['-->', '-- a label -->', '---', '<--'])} E${randomBelow(count)}`,
    )
  for (let at = randomBelow(3); at > 0; at--) lines.push(`note for E${randomBelow(count)} A note`)
  return lines
}

it.each(seeds(60))("nodes don't overlap, and every line ends at its nodes (seed %i)", seed => {
  const layout = layoutOf(...randomUsecaseDiagram(randomFrom(seed)))
  expect(findOverlaps(layout.nodes)).toEqual([])
  for (const relationship of layout.edges) {
    const { sx, sy, ex, ey } = findRelationshipPath(relationship, layout)!
    const { src, dst } = relationship.link
    for (const [index, x, y] of [
      [src, sx, sy],
      [dst, ex, ey],
    ] as const) {
      const node = layout.nodes[index]!
      const { box } = node
      // For each side, takes how far the end is from the side's middle, asks for the outline's
      // point at that offset and measures the distance between the two. Even sides run along x,
      // odd ones along y. One side within half a unit is enough.
      const distances = ([0, 1, 2, 3] as const).map(side => {
        const { x: middleX, y: middleY } = usecasePortPoint(node, side, 0)
        const offset = side % 2 === 0 ? x - middleX : y - middleY
        const { x: portX, y: portY } = usecasePortPoint(node, side, offset)
        return Math.hypot(portX - x, portY - y)
      })
      expect(Math.min(...distances), `an end at ${node.node.id}, ${box.x}`).toBeLessThan(0.5)
    }
  }
})

it.each(seeds(3))('any text results in a drawing or a KivaError (seed %i)', seed => {
  const random = randomFrom(seed)
  const pieces = [
    ...[
      'A',
      'B',
      '"登录"',
      ' --> ',
      ' -- x --> ',
      ':::x',
      '@{ business: true }',
      '(x)',
      '[x]',
      '"',
      '\n',
      '\n',
      '\n',
    ],
    ...[
      'actor C\n',
      'systemBoundary S\n',
      'end\n',
      'A --> B\n',
      'json J@{"a": [1]}\n',
      'J --> A\n',
      'B e@--> A\n',
    ],
    ...[
      'class A x\n',
      'classDef x fill:red\n',
      'style B fill:#000\n',
      'direction TD\n',
      'note for A y\n',
      '__proto__\n',
    ],
  ]
  for (let round = 0; round < 700; round++) {
    // The fraction of the length is cut off, so there are 0 to 19 pieces. About half of the texts
    // run them together, which also yields broken statements.
    const parts = Array.from({ length: random() * 20 }, () => pieces[Math.floor(random() * pieces.length)]!)
    const text = parts.join(random() < 0.5 ? '' : '\n')
    try {
      renderLines([text])
    } catch (error) {
      // A KivaError is a valid answer to bad input. Anything else fails the test with the text as
      // JSON, which keeps its line breaks visible and lets the case be repeated.
      if (!(error instanceof KivaError)) throw new Error(JSON.stringify(text), { cause: error })
    }
  }
})

it.each([41, 48, 287])(
  'long lines of several actors are distinguishable where they cross (seed %i)',
  seed => {
    // Drawing and check share one measurer, so that they work with the same text widths.
    const { svg } = render(agentDiagram('usecase', seed, 40), OPTIONS)
    expect(lineFaults(svg, fallbackMeasurer)).toEqual([])
  },
)
