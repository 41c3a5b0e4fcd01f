/*
 * Checks Wardley maps from text to model and from text to SVG. The first group parses short maps
 * and compares nodes, links, pipelines and errors; the second one renders them and reads
 * coordinates out of the SVG with regular expressions. Many expected numbers follow from the
 * default map of 804 × 504, whose center is (402, 252), or from `size [200, 200]`, which leaves
 * 104 × 104. SVG measures y downwards, whereas visibility grows upwards. The last test feeds
 * random combinations of statements to the renderer.
 */
import { describe, expect, it } from 'vitest'
import { fallbackMeasurer } from '../../drawing/widths.ts'
import { parse } from '../../index.ts'
import { parsePathData } from '../../svg/polyline.ts'
import { seeds } from '../../testing/random.ts'
import { errorOf, randomText, renderDiagram, svgFaults } from '../../testing/renderDiagram.ts'
import { textFaults } from '../../testing/textFaults.ts'
import type { WardleyModel } from './wardleyModel.ts'

const modelOf = (text: string) => parse(`wardley-beta\n${text}`) as unknown as WardleyModel
const renderMap = (text: string, options = {}) => renderDiagram(`wardley-beta\n${text}`, options)

describe('the model of a Wardley map', () => {
  // Values up to 1 are fractions and become percentages, so `1.0` is 100, while `1.5` is already a
  // percentage. Visibility is written first, which is why `[50.0, 1.5]` ends up as x 1.5 and y 50.
  it('has components at positions that are written as fractions or percentages', () => {
    const { nodes, title, size } = modelOf(
      'title Tea  & more\nsize [300, 400]\nanchor Public [1.0, 0.5]\ncomponent Cup of Tea (hot) [50.0, 1.5] label [-8, 4] (build) (inertia)\ncomponent "水" [0.0, 100.0] inertia',
    )
    expect([title, size]).toEqual(['Tea & more', { width: 300, height: 400 }])
    expect(nodes).toMatchObject([
      { id: 'Public', x: 50, y: 100, className: 'anchor' },
      { id: 'Cup of Tea (hot)', x: 1.5, y: 50, labelOffsetX: -8, labelOffsetY: 4, sourceStrategy: 'build' },
      { id: '水', x: 100, y: 0, inertia: true },
    ])
  })

  // Each case lists only what differs from a plain solid link. An empty label as in `+''>` still
  // sets the flow, and the text after the semicolon is used only if the arrow has no label between
  // quotes.
  it.each([
    ['A -> B', { dashed: false }],
    ['A->B ; needs ', { label: 'needs' }],
    ['A -.-> B', { dashed: true }],
    ['A +> B', { flow: 'forward' }],
    ['A --> B +<', { flow: 'backward' }],
    ["A +'tea'<> B ;other", { flow: 'bidirectional', label: 'tea' }],
    ["A +''> B ;other", { flow: 'forward' }],
  ])('contains the link %j', (text, link) => {
    // The link is written before its components, so this also shows that the order of declaration
    // doesn't matter.
    const { links } = modelOf(`${text}\ncomponent A [0.1, 0.1]\ncomponent B [0.2, 0.2]`)
    expect(links).toEqual([{ source: 'A', target: 'B', dashed: false, ...link }])
  })

  // The pipeline and its parent can be declared in either order. Ids of pipeline components are
  // prefixed with the parent, and the link finds `Power_Wind` by its label `Wind`. Evolving `Wind`
  // adds no trend here; the only one belongs to `Power`, which keeps its height of 20.
  it('has pipelines, and links that refer to their components by name', () => {
    const model = modelOf(
      'pipeline Power {\n\n  component Wind [0.3]\n  component Coal [0.7] label [1, 2]\n}\ncomponent Power [0.2, 0.5]\nPower -> Wind\nevolve Wind 0.9\nevolve Power 0.9',
    )
    expect(model.pipelines).toEqual([{ nodeId: 'Power', componentIds: ['Power_Wind', 'Power_Coal'] }])
    expect(model.links[0]!.target).toBe('Power_Wind')
    expect(model.trends).toEqual([{ nodeId: 'Power', targetX: 90, targetY: 20 }])
  })

  it('moves a component if it is declared again', () => {
    const { nodes } = modelOf(
      'component A [0.1, 0.1] label [3, 4]\nanchor B [0.1, 0.1]\ncomponent A [0.2, 0.2]',
    )
    // `A` takes its position from the second declaration and its label offset from the first. `B`
    // comes first because anchors are added before components; a `Map` keeps the place of an
    // existing key, so declaring `A` again doesn't move it.
    expect(nodes.map(({ id, x, labelOffsetX }) => [id, x, labelOffsetX])).toEqual([
      ['B', 10, undefined],
      ['A', 20, 3],
    ])
  })

  // `50` is an `INT`, but coordinates of components need a decimal point. `market research` fails
  // because `market` is read as a strategy. Semantic errors concern texts that are well-formed but
  // have an impossible value or reference.
  it.each([
    ['component A [50, 70]', 'syntax', "Expecting token of type 'WARDLEY_NUMBER' but found `50`."],
    ['component market research [0.1, 0.1]', 'syntax', 'Expecting a name but found `market`.'],
    ['[', 'syntax', 'Expecting a statement but found `[`.'],
    ['pipeline A { component B [0.1]\n}', 'syntax', "Expecting token of type 'NEWLINE'"],
    ['pipeline A {\n}', 'syntax', "Expecting token of type 'KW_COMPONENT'"],
    [
      'component A [0.5, 150.0]',
      'semantic',
      'Component "A" evolution must be between 0-1 (decimal) or 0-100 (percentage). Received: 150',
    ],
    ['pipeline A {\ncomponent B [0.1]\n}', 'semantic', 'Pipeline "A" must reference an existing component'],
  ])('rejects %j', (text, code, message) => {
    const error = errorOf(`wardley-beta\n${text}`)
    expect([error?.code, error?.type]).toEqual([code, 'wardley'])
    expect(error?.message).toContain(message)
  })
})

describe('the drawing of a Wardley map', () => {
  // The map is 104 wide, so four equal stages end at 26, 52 and 78. Boundaries of 0.5 and 0.75
  // give 52 and 78, and the end of the last stage gets no line. In the last case `B` has no
  // boundary, so the stages are equal again and the line is at 52 rather than 93.6.
  it('has stages of equal width, unless the text specifies where they end', () => {
    const linesOf = (text: string) =>
      [...renderMap(`size [200, 200]\n${text}`).svg.matchAll(/kiva-wardley-stage" d="M([\d.]+),/g)].map(
        ([, x]) => Number(x),
      )
    expect(linesOf('')).toEqual([26, 52, 78])
    expect(linesOf('evolution A @0.5 -> B @0.75 / C -> D @2.0')).toEqual([52, 78])
    expect(linesOf('evolution A @0.9 -> B')).toEqual([52])
  })

  // Depends on the rule for hyphens in names: without it, `A-` would be read as part of the name.
  it.each(['->', '-->', '-.->', '>'])('needs no spaces around %s', arrow => {
    const links = (link: string) =>
      renderDiagram(`wardley-beta\ncomponent A [0.9,0.5]\ncomponent B [0.5,0.5]\n${link}`).svg.match(
        /class="kiva-edge[ "]/g,
      )
    expect(links(`A${arrow}B`)).toEqual(links(`A ${arrow} B`))
    expect(links(`A${arrow}B`)).toHaveLength(1)
  })

  // The centers are at x 0 and 104, and the line runs from 6 to 98 because each symbol has a
  // radius of 6. With a flow it ends 7 units earlier. Within a pipeline the direction matters: `B
  // -> A` is omitted, but `A -> B` is drawn. Links between undeclared names are omitted too.
  it('draws links between the outlines of nodes, but none from a component to its own pipeline', () => {
    const two = 'size [200, 200]\ncomponent A [0.5, 0.0]\ncomponent B [0.5, 1.0]\n'
    expect(renderMap(`${two}A -> B`).svg).toContain('d="M6,52L98,52"')
    expect(renderMap(`${two}A +> B`).svg).toContain('d="M6,52L91,52"')
    const pipeline = 'component A [0.5, 0.5]\npipeline A {\ncomponent B [0.1]\ncomponent C [0.9]\n}\n'
    expect(renderMap(`${pipeline}B -> A`).svg).not.toContain('kiva-edge')
    expect(renderMap(`${pipeline}A -> B`).svg).toContain('kiva-edge')
    expect(renderMap('A -> B').svg).not.toContain('kiva-edge')
  })

  // The straight line from `A` (80.4, 50.4) to `C` (723.6, 453.6) runs exactly through the center
  // of the map, where `B` is. A path with four numbers is a straight line; a longer one is curved.
  it("curves links around components that they aren't connected with", () => {
    const three = 'component A [0.9, 0.1]\ncomponent C [0.1, 0.9]\ncomponent B [0.5, 0.5]\n'
    const linkOf = (text: string) =>
      parsePathData(/data-id="A-C"><path d="([^"]*)"/.exec(renderMap(text).svg)![1]!)
    // Path data is a flat list of x and y, so only even indices start a point. The result is the
    // smallest distance of these points from the center, not of the whole curve.
    const distance = (line: readonly number[]) =>
      Math.min(...line.flatMap((x, at) => (at % 2 ? [] : [Math.hypot(x - 402, line[at + 1]! - 252)])))
    expect(distance(linkOf(`${three}A -> C`))).toBeGreaterThan(8)
    expect(linkOf(`${three.replace('0.5, 0.5', '0.5, 0.7')}A -> C`)).toHaveLength(4)
    const evolving = three.replace('0.5, 0.5', '0.5, 0.2')
    expect(linkOf(`${evolving}A -> C`)).toHaveLength(4)
    // `B` itself is away from the line, but its evolved position is in the center, and the link
    // has to avoid that as well.
    const link = linkOf(`${evolving}evolve B 0.5\nA -> C`)
    expect(link.length).toBeGreaterThan(4)
    expect(distance(link)).toBeGreaterThan(8)
    // An evolved component is drawn without the large circle of its strategy.
    const nearLink = three.replace('0.5, 0.5]', '0.52, 0.2] (buy)')
    // `B` evolves to about (402, 242), roughly 8.5 from the straight line. That is enough for a
    // symbol with a radius of 6, so the link stays straight.
    expect(linkOf(`${nearLink}evolve B 0.5\nA -> C`)).toHaveLength(4)
  })

  it('curves the arrow of an evolving component around other components', () => {
    // Both components have the same visibility, and `Tips` moves from 0.2 to 0.6. At 0.8, `Search`
    // is beyond the end of the arrow; at 0.4 it is in the way.
    const arrowOf = (otherX: number) => {
      const { svg } = renderMap(
        `component Search [0.5, ${otherX}]\ncomponent Tips [0.5, 0.2]\nevolve Tips 0.6`,
      )
      return parsePathData(/kiva-wardley-trend"[^>]*><path d="([^"]*)"/.exec(svg)![1]!)
    }
    expect(arrowOf(0.8)).toHaveLength(4)
    const heights = arrowOf(0.4).filter((_, at) => at % 2)
    expect(Math.max(...heights) - Math.min(...heights)).toBeGreaterThan(8)
  })

  it('a component with a pipeline evolves horizontally', () => {
    const { svg } = renderMap(
      'component A [0.5, 0.3]\npipeline A {\ncomponent B [0.2]\ncomponent C [0.4]\n}\nevolve A 0.8',
    )
    const [, from, to] = /kiva-wardley-trend"[^>]*><path d="M[\d.]+,([\d.]+)L[\d.]+,([\d.]+)"/.exec(svg)!
    expect(to).toBe(from)
  })

  it('shows names where no links start', () => {
    const text = 'component A [0.5, 0.5]\ncomponent B [0.9, 0.9]\ncomponent C [0.1, 0.9]\n'
    // Returns the side of the component on which its name starts: 1 is right or below, -1 is left
    // or above.
    const nameOf = (links: string) => {
      const [, x, y] = /data-id="A".*?<tspan x="([\d.]+)" y="([\d.]+)"/.exec(renderMap(text + links).svg)!
      return [Math.sign(Number(x) - 402), Math.sign(Number(y) - 252)]
    }
    // Without links, the name is above and to the right. The link to `B` leaves through that
    // corner, so the name moves below. `C` is at the bottom right and takes that corner too, which
    // leaves the top left as the next choice.
    expect(nameOf('')).toEqual([1, -1])
    expect(nameOf('A -> B')).toEqual([1, 1])
    expect(nameOf('A -> B\nA -> C')).toEqual([-1, -1])
  })

  // The components are only about 24 units apart, too close for both names to share a row.
  it('shows names without covering other names', () => {
    const { svg } = renderMap('component Payments [0.5, 0.5]\ncomponent Provider [0.5, 0.53]')
    const heights = ['Payments', 'Provider'].map(id =>
      Number(new RegExp(`data-id="${id}".*?<tspan x="[^"]*" y="([^"]*)"`).exec(svg)![1]),
    )
    expect(Math.abs(heights[0]! - heights[1]!)).toBeGreaterThan(12)
  })

  it.each([
    [
      'component Compute [0.6, 0.3]\ncomponent Platform [0.4, 0.4]\nCompute -> Platform; runs on\naccelerator Go [0.5, 0.34]',
      {},
    ],
    [
      'component Power [0.3, 0.5]\ncomponent Kettle [0.6, 0.5]\npipeline Kettle {\ncomponent Campfire [0.45]\n}\nCampfire -> Power',
      {},
    ],
    ['anchor Business [0.95, 0.63]\nanchor Public [0.95, 0.76]', { maxWidth: 358 }],
  ])('shows texts that nothing covers or crosses out: %j', (text, options) => {
    expect(textFaults(renderMap(text, options).svg, fallbackMeasurer)).toEqual([])
  })

  // A halo is a second copy of the text behind the first, so the name occurs twice in the SVG if
  // it has one.
  it.each([
    [0.3, true],
    [0.7, false],
  ])('gives the name of an accelerator a halo unless that would hide a component (at %d)', (x, hasHalo) => {
    const { svg } = renderMap(`component A [0.43, ${x}]\naccelerator Demand [0.5, 0.67]`)
    expect(svg.match(/>Demand</g)).toHaveLength(hasHalo ? 2 : 1)
  })

  it('shows names next to pipelines and annotations, not on top of them', () => {
    const parts =
      '"Campfire Kettle" [0.35]\ncomponent "Electric Kettle" [0.4]\ncomponent "Smart Kettle" [0.45]'
    const { svg } = renderMap(
      `anchor Ops [0.9, 0.6]\ncomponent Kettle [0.5, 0.4]\ncomponent Tea [0.2, 0.4]\nOps -> Kettle\npipeline Kettle {\ncomponent ${parts}\n}\nannotation 1,[0.22, 0.42] "a"`,
    )
    expect(textFaults(svg, fallbackMeasurer)).toEqual([])
  })

  // `Machine` is directly below `Arabica`, at the same evolution. A name in a row beneath it would
  // seem to belong to `Machine`, so the name has to have the smaller y.
  it('never shows the name of a pipeline component below another component', () => {
    const { svg } = renderMap(
      'component Beans [0.62, 0.8]\ncomponent Machine [0.56, 0.7]\npipeline Beans {\ncomponent Arabica [0.7]\ncomponent Robusta [0.85]\n}',
    )
    const yOf = (pattern: RegExp) => +pattern.exec(svg)![1]!
    const name = yOf(/ y="([\d.]+)"[^>]*>(?:<tspan[^>]*>)?Arabica</)
    expect(name).toBeLessThan(yOf(/data-id="Machine"><circle cx="[\d.]+" cy="([\d.]+)"/))
  })

  // The box is requested at the right edge of the map, so it has to move left until it ends at
  // 804. The annotations are declared as 2 and 1 but listed by number.
  it('keeps the list of annotations inside the map', () => {
    const { svg } = renderMap('annotations [0.1, 1]\nannotation 2,[1, 1] "b"\nannotation 1,[0.5, 48] "a"')
    const [, x, width] = /kiva-wardley-annotations"><rect x="([\d.]+)" y="[\d.]+" width="([\d.]+)"/.exec(svg)!
    expect(Number(x) + Number(width)).toBeCloseTo(804)
    expect(svg).toMatch(/>1\. a<.*>2\. b</)
  })

  // The map ends at 504, so a larger y means that the list was moved below it. The third case
  // shows that the position a component evolves to counts as covered, even though the component
  // itself is far away.
  it.each([
    ['component A [0.5, 0.9]', false],
    ['component A [0.5, 0.15]', true],
    ['component A [0.5, 0.9]\nevolve A 0.15', true],
    ['note "Later" [0.5, 0.15]', true],
  ])('shows the list of annotations below the map if it would cover something: %j', (text, isBelow) => {
    const { svg } = renderMap(`${text}\nannotations [0.52, 0.1]\nannotation 1,[0.9, 0.1] "Kettles evolve"`)
    const top = Number(/kiva-wardley-annotations"><rect x="[\d.]+" y="([\d.]+)"/.exec(svg)![1])
    expect(top > 504).toBe(isBelow)
  })

  // A limit of 50 can't be met: the map stops shrinking at 160, and padding makes the drawing
  // wider than that.
  it('shrinks to the available width, down to a minimum', () => {
    const text = 'component A [0.5, 0.5]'
    expect(renderMap(text, { maxWidth: 300 }).width).toBeLessThanOrEqual(300)
    expect(renderMap(text, { maxWidth: 50 }).width).toBeGreaterThan(160)
  })

  // The pieces mix complete statements with fragments such as `[` and `+'`, so some texts are
  // malformed. Those are skipped, because only accepted texts have to give valid SVG.
  it('is valid for any text that the parser accepts', () => {
    const pieces = [
      ...['component A [0.1, 0.2]\n', 'anchor B [0.3, 0.9]\n', 'A -> B\n', 'B +> A ;x\n', 'evolve A 0.1\n'],
      ...['A', ' ', '\n', '[', '0.5', 'note "x" [0.1, 0.1]\n', 'pipeline A {\ncomponent C [0.1]\n}\n', '}'],
      ...['accelerator X [0.1, 0.9]\n', 'annotation 1,[0, 0] "x"\n', "+'"],
    ]
    for (const seed of seeds(300)) {
      const text = randomText(seed, 'wardley-beta\n', pieces, 6)
      // The text is passed as the message, so a failure shows the input that caused it.
      if (!errorOf(text)) expect(svgFaults(renderDiagram(text, { maxWidth: 200 }).svg), text).toEqual([])
    }
  })
})
