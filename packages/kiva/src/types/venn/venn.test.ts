/*
 * Checks venn diagrams from the text to the finished SVG. The first tests compare the parsed model
 * or the error message, the next group measures distances and common areas of the circles, and the
 * last one inspects rendered drawings. Many layout tests use the margin from `vennLabelSpot`,
 * which is negative if the circles have no common area, so they don't depend on exact coordinates.
 * Random input comes from numbered seeds, so that a failure can be repeated.
 */
import { describe, expect, it } from 'vitest'
import { parse } from '../../index.ts'
import { randomFrom, seeds } from '../../testing/random.ts'
import { errorOf, randomText, renderDiagram, svgFaults } from '../../testing/renderDiagram.ts'
import { isTooCrowdedForLabel, vennLabelSpot } from './labelSpots.ts'
import { type Circle, circleDistanceForOverlap, layoutVennCircles } from './layoutVennCircles.ts'
import type { VennModel } from './vennModel.ts'
import { vennOverlapPath } from './vennOverlapPath.ts'

const modelOf = (lines: string) => parse(`venn-beta\n${lines}`) as unknown as VennModel

describe('the model of a venn diagram', () => {
  it('contains sets and their unions', () => {
    // The empty title is ignored, `SET` shows that case doesn't matter, and `set-1` is an id
    // despite its first letters. Sizes that the text omits become 10 for a set and 2.5 for a union
    // of two. The ids of the union are sorted.
    const { subsets, title } = modelOf(
      'title\ntitle "Us"\nSET A["The & A"] : 20\nset "B b" [ plain ]\nunion "B b", A\nset set-1: -.5',
    )
    expect(title).toBe('"Us"')
    expect(subsets).toEqual([
      { sets: ['A'], size: 20, label: 'The & A' },
      { sets: ['B b'], size: 10, label: 'plain' },
      { sets: ['A', 'B b'], size: 2.5 },
      { sets: ['set-1'], size: -0.5 },
    ])
  })

  it('contains notes, which belong to the set above them if they are indented', () => {
    // The blank line and the comment don't end set A, so the note `2` still belongs to it. `text
    // A, B` follows another statement on the same line, and so names its sets itself.
    const { textNodes } = modelOf(
      'set A\n  text one["First"]\n\n  %% no\n  text 2\nset B text A, B both["Both"]\nunion A,B\n\ttext "last one"',
    )
    expect(textNodes).toEqual([
      { sets: ['A'], id: 'one', label: 'First' },
      { sets: ['A'], id: '2' },
      { sets: ['A', 'B'], id: 'both', label: 'Both' },
      { sets: ['A', 'B'], id: 'last one' },
    ])
  })

  it('contains styles', () => {
    const { styles } = modelOf(
      'set A\nstyle A fill:#ff0000, stroke-width:2px, color: "red", stroke: rgb( 1, 2,3 )',
    )
    expect([...styles[0]!.styles]).toEqual([
      ['fill', '#ff0000'],
      ['stroke-width', '2 px'],
      ['color', 'red'],
      ['stroke', 'rgb( 1, 2,3 )'],
    ])
  })
})

const STATEMENTS = "'EOF', 'NEWLINE', 'TITLE', 'SET', 'UNION', 'TEXT', 'INDENT_TEXT', 'STYLE'"

// The indented `text x` after a style statement no longer belongs to a set, so `x` is read as a
// set id and the note itself is missing. `title a;b` fails at the semicolon, where the title token
// ends.
it.each([
  ['union B, A', 'unknown set identifier: B, A'],
  ['set A union A', 'union requires multiple identifiers'],
  ['set A\nstyle A fill:red\n  text x', "Expecting 'NUMERIC', 'IDENTIFIER', 'STRING', got 'NEWLINE'"],
  ['set A:b', "Expecting 'NUMERIC', got 'IDENTIFIER'"],
  ['set 1', "Expecting 'IDENTIFIER', 'STRING', got 'NUMERIC'"],
  ['A', `Expecting ${STATEMENTS}, got 'IDENTIFIER'`],
  ['set A style A fill', "Expecting 'COLON', got 'NEWLINE'"],
  ['title a;b', 'Unrecognized text.'],
  ['set 集合', 'Unrecognized text.'],
  ['set A["a]', 'Unrecognized text.'],
])('rejects %j', (lines, message) => {
  expect(errorOf(`venn-beta\n${lines}`)?.message).toContain(message)
})

describe('the circles of a venn diagram', () => {
  const layoutCircles = (lines: string) => {
    const { subsets, unsized } = modelOf(lines)
    return layoutVennCircles(subsets, unsized)
  }
  const distance = (a: Circle, b: Circle) => Math.hypot(a.x - b.x, a.y - b.y)

  it('have areas and common areas that match the sizes in the text', () => {
    const [a, b] = layoutCircles('set A: 20\nset B: 5\nunion A,B: 2') as Circle[] as [Circle, Circle]
    expect([Math.PI * a.r ** 2, Math.PI * b.r ** 2].map(area => area.toFixed(6))).toEqual([
      '20.000000',
      '5.000000',
    ])
    // Estimates the common area from random points in the square around B. The square has an area
    // of 4r² ≈ 6.37, so about 31% of the points should hit both circles for a common area of 2.
    // The result has to be within 0.05 of that, which takes this many points to be reliable.
    const random = randomFrom(1)
    let common = 0
    const tries = 200_000
    for (let at = 0; at < tries; at++) {
      const point = { x: b.x + (random() * 2 - 1) * b.r, y: b.y + (random() * 2 - 1) * b.r, r: 0 }
      if (distance(point, a) < a.r && distance(point, b) < b.r) common++
    }
    expect((common / tries) * 4 * b.r ** 2).toBeCloseTo(2, 1)
  })

  // With radii of 2 and 1, circles without a common area touch at a distance of 3. The small
  // circle has an area of π, so it lies completely inside at a distance of 1, and a larger value
  // can't bring it closer.
  it.each([
    [0, 3],
    [-1, 3],
    [Math.PI, 1],
    [99, 1],
  ])('have the correct distance for a common area of %d', (area, expected) => {
    expect(circleDistanceForOverlap(2, 1, area)).toBe(expected)
  })

  it("don't overlap without a union", () => {
    const lines = Array.from({ length: 9 }, (_, at) => `set s${at}: ${at}`)
    const circles = layoutCircles(`${lines.join('\n')}\nunion s7,s8`)
    // Compares objects, so exactly the pair s7 and s8 has to overlap. The set `s0` of size 0 is
    // included.
    for (const [i, a] of circles.entries())
      for (const b of circles.slice(i + 1))
        expect(distance(a, b) < a.r + b.r).toBe(a === circles[7] && b === circles[8])
  })

  it('overlap if the text contains a union, and only then', () => {
    for (const seed of seeds(60)) {
      const random = randomFrom(seed)
      const ids = ['A', 'B', 'C', 'D', 'E'].slice(0, 3 + (seed % 3))
      // Draws at least one union and at most twice as many as there are sets. Sorting by random
      // keys shuffles the ids, and about a fifth of the unions have three sets instead of two.
      const unions = Array.from({ length: 1 + Math.floor(random() * 2 * ids.length) }, () => {
        const mixed = ids.map(id => [random(), id] as const).sort(([a], [b]) => a - b)
        return mixed.slice(0, random() < 0.8 ? 2 : 3).map(([, id]) => id)
      })
      // A union of three sets also implies its pairs: `A,B,C` makes A and B overlap.
      const isWritten = (...sets: string[]) => unions.some(union => sets.every(id => union.includes(id)))
      const lines = [...ids.map(id => `set ${id}`), ...unions.map(union => `union ${union}`)].join('\n')
      const circles = layoutCircles(lines)
      // Contains pairs that overlap without a union, as well as pairs that have a union but don't
      // overlap.
      const faults = circles.flatMap((a, i) =>
        circles
          .slice(i + 1)
          .filter(b => distance(a, b) < a.r + b.r !== isWritten(a.id, b.id))
          .map(b => a.id + b.id),
      )
      // Four circles that all overlap have little space for common areas of three, unless the text contains at least
      // two of these.
      const hasLittleSpace = ids.some(omittedId => {
        const four = ids.length < 5 ? ids : ids.filter(id => id !== omittedId)
        const overlap =
          four.length === 4 && four.every((a, i) => four.slice(i + 1).every(b => isWritten(a, b)))
        return overlap && four.filter(a => isWritten(...four.filter(id => id !== a))).length < 2
      })
      const missing = unions.filter(union => {
        const members = circles.filter(({ id }) => union.includes(id))
        return vennLabelSpot(members, []).margin < (hasLittleSpace ? 0.03 : 0.049) * members[0]!.r
      })
      // Circles can't show two separate sets that both overlap the same three separate sets.
      const areDrawable = !ids.some((a, i) =>
        ids.slice(i + 1).some(b => {
          // Finds the sets that overlap both `a` and `b`. It takes three of them, apart from each
          // other, to make the drawing impossible, so this concerns just texts with five sets.
          const both = ids.filter(id => id !== a && id !== b && isWritten(a, id) && isWritten(b, id))
          const areApart = both.every((one, k) => both.slice(k + 1).every(other => !isWritten(one, other)))
          return !isWritten(a, b) && both.length === 3 && areApart
        }),
      )
      if (areDrawable) expect([faults, missing], `seed ${seed}\n${lines}`).toEqual([[], []])
    }
  })

  it('leave a gap in the middle if the text contains no union of all three sets', () => {
    const pairs = 'set Fast\nset Cheap\nset Good\nunion Fast,Cheap\nunion Cheap,Good\nunion Fast,Good'
    expect(vennLabelSpot(layoutCircles(pairs), []).margin).toBeLessThan(0)
    expect(vennLabelSpot(layoutCircles(`${pairs}\nunion Fast,Cheap,Good`), []).margin).toBeGreaterThan(0)
  })

  it.each([
    'ACE BCE BE CD AB',
    'AD AE BDE CD CDE',
    'AC ACD ADE BD CE',
    'ABD AE BC BDE',
    'ABD ABE AC',
    'AB AC AD BE CDE',
    // The search only finds these arrangements from some starting positions.
    'AC AD BCD BD CE DE',
    'ABC AC AD BCD CDE',
    'AB ABC ACE AD ADE BC BCD CD CDE',
    'ACD BC BCD BD CE DE',
    'AB AC BD BDE CD CE DE',
    'AB AC ADE BD CD DE',
    'ADE AE BD BE CD CE DE',
    'AB AD AE BC BCD BD CDE CE',
    'CD BC BCD ACD AB',
  ])('have common areas only for the unions in %s, even if there is little space', unions => {
    const ids = ['A', 'B', 'C', 'D', 'E']
    const unionNames = unions.split(' ')
    const lines = [...ids.map(id => `set ${id}`), ...unionNames.map(union => `union ${[...union]}`)]
    const circles = layoutCircles(lines.join('\n'))
    const common = ids.flatMap((a, i) =>
      ids.slice(i + 1).flatMap((b, k) => [a + b, ...ids.slice(i + k + 2).map(c => a + b + c)]),
    )
    for (const sets of common) {
      const members = circles.filter(({ id }) => sets.includes(id))
      const isWritten = unionNames.some(union => [...sets].every(id => union.includes(id)))
      const share = vennLabelSpot(members, []).margin / members[0]!.r
      // Between the two limits lies a gap: a share of 0.01 is too small for a written union and
      // too large for an unwritten one.
      if (isWritten) expect(share, sets).toBeGreaterThan(0.05)
      else expect(share, sets).toBeLessThan(0.001)
    }
  })

  it.each(['AB AC BC', 'AB BC CD AD'])('overlap by the same distance for all unions in %s', unions => {
    const ids = [...new Set(unions.replaceAll(' ', ''))]
    const circles = layoutCircles(
      [...ids.map(id => `set ${id}`), ...unions.split(' ').map(union => `union ${[...union]}`)].join('\n'),
    )
    const shares = unions.split(' ').map(union => {
      const [a, b] = circles.filter(({ id }) => union.includes(id)) as Circle[] as [Circle, Circle]
      return 2 * a.r - distance(a, b)
    })
    for (const share of shares) expect(share / shares[0]!).toBeCloseTo(1, 1)
  })

  it('show the unions of two sets next to the union of all four', () => {
    const circles = layoutCircles(
      'set Love\nset Good\nset World\nset Paid\nunion Love,Good\nunion Love,World\nunion World,Paid\nunion Good,Paid\nunion Love,Good,World,Paid',
    )
    const [love, good, world, paid] = circles as Circle[] as [Circle, Circle, Circle, Circle]
    for (const [a, b] of [
      [love, good],
      [love, world],
      [world, paid],
      [good, paid],
    ] as const) {
      // Passing the other two circles as obstacles measures the part that belongs to this pair
      // alone.
      const others = circles.filter(circle => circle !== a && circle !== b)
      expect(vennLabelSpot([a, b], others).margin).toBeGreaterThan(0.1 * a.r)
    }
  })

  it('with different sizes have only the common areas that the text contains', () => {
    const [a, b, c] = layoutCircles(
      'set A:100\nset B:100\nset C:10\nset D:20\nunion A,C,D\nunion A,B\nunion B,C\nunion A,D',
    ) as Circle[] as [Circle, Circle, Circle]
    // A, B and C overlap in pairs because of `A,C,D`, `A,B` and `B,C`, but no union contains all
    // three. C is the smallest of them, so its radius gives the strictest limit.
    expect(vennLabelSpot([a, b, c], []).margin).toBeLessThan(0.01 * c.r)
  })

  it("have as few faults as possible if they can't show all unions", () => {
    // D overlaps each of the three sets A, B and C, which have a common area, but never two of them at once.
    const circles = layoutCircles('set A\nset B\nset C\nset D\nunion A,B,C\nunion A,D\nunion B,D\nunion C,D')
    const depths = [
      [0, 1, 2],
      [0, 1, 3],
      [0, 2, 3],
      [1, 2, 3],
    ].map(
      three =>
        vennLabelSpot(
          three.map(at => circles[at]!),
          [],
        ).margin,
    )
    expect(depths[0]).toBeGreaterThan(0.05 * circles[0]!.r)
    // The layout can't avoid a common area that the text doesn't contain, and the test expects
    // exactly one.
    expect(depths.slice(1).filter(depth => depth > 0)).toHaveLength(1)
  })

  it('are inside others if the text says so, no matter how small they are', () => {
    const all = layoutCircles(
      'set A:5000\nset B:300\nset C:200\nset D:1\nunion A,B:300\nunion B,C:200\nunion C,D:1',
    )
    // Nesting carries over: D has to be inside A and B as well, though the text names just C,D. A
    // circle may extend beyond the outer one by 5% of the outer radius.
    for (const [i, outer] of all.entries())
      for (const inner of all.slice(i + 1))
        expect(distance(outer, inner) + inner.r).toBeLessThanOrEqual(outer.r * 1.05)
  })

  // A union as large as its inner set means that this set lies completely inside. The first case
  // with three levels omits the union of All and FE, which follows from the other two.
  it.each([
    ['two groups', 'All:100 iOS:60 Android:40', 'All>iOS All>Android'],
    ['groups of very different sizes', 'All:100 iOS:90 Android:10', 'All>iOS All>Android'],
    ['four groups', 'All:100 A:25 B:25 C:25 D:25', 'All>A All>B All>C All>D'],
    ['three levels', 'All:100 Dev:50 FE:28 BE:22', 'All>Dev Dev>FE Dev>BE'],
    ['three levels with all unions', 'All:100 Dev:50 FE:28 BE:22', 'All>Dev Dev>FE Dev>BE All>FE All>BE'],
    [
      'three levels with two groups each',
      'All:100 Dev:50 Ops:50 FE:28 BE:22',
      'All>Dev All>Ops Dev>FE Dev>BE',
    ],
  ])('are side by side inside a larger one if they have no union: %s', (_, sets, nested) => {
    const sizes = new Map(sets.split(' ').map(set => set.split(':') as [string, string]))
    const pairs = nested.split(' ').map(pair => pair.split('>') as [string, string])
    const circles = layoutCircles(
      [
        ...Array.from(sizes, ([id, size]) => `set ${id}:${size}`),
        ...pairs.map(([outer, inner]) => `union ${outer},${inner}:${sizes.get(inner)}`),
      ].join('\n'),
    )
    // Collects the outer sets on all levels, so FE yields Dev and All. The pairs must not form a
    // cycle.
    const parents = (id: string): string[] =>
      pairs.flatMap(([outer, inner]) => (inner === id ? [outer, ...parents(outer)] : []))
    for (const [i, a] of circles.entries())
      for (const b of circles.slice(i + 1))
        if (parents(b.id).includes(a.id)) {
          expect(distance(a, b) + b.r, `${b.id} in ${a.id}`).toBeLessThanOrEqual(a.r * 1.03)
          // The inner circle may be drawn smaller than its size requires, but not larger. iOS with
          // 60 of 100 gets at most √0.6 ≈ 0.77 of the outer radius.
          expect(b.r / a.r).toBeLessThan(Math.sqrt(+sizes.get(b.id)! / +sizes.get(a.id)!) + 1e-9)
        } else expect(distance(a, b), `${a.id} next to ${b.id}`).toBeGreaterThan(a.r + b.r)
  })

  it('stay inside a larger one that overlaps an even larger set', () => {
    const [all, iOS, android, other] = layoutCircles(
      'set All:100\nset iOS:60\nset Android:40\nset Other:120\nunion All,iOS:60\nunion All,Android:40\nunion All,Other:60',
    )
    for (const inner of [iOS!, android!])
      expect(distance(all!, inner) + inner.r).toBeLessThanOrEqual(all!.r * 1.03)
    // With radii that match the sizes, two circles with the same centre would reach just √1.2 ≈
    // 1.095 times the radius, so this requires an offset.
    expect(distance(all!, other!) + other!.r).toBeGreaterThan(all!.r * 1.1)
  })

  it('leave space for a label in the common area of three sets', () => {
    // The pairs have tiny common areas compared with the default set size of 10, which alone would
    // leave hardly any space in the middle.
    const circles = layoutCircles(
      'set A\nset B\nset C\nunion A,B: .3\nunion B,C: .3\nunion A,C: .3\nunion A,B,C',
    )
    expect(vennLabelSpot(circles, []).margin).toBeGreaterThan(0.12 * circles[0]!.r)
  })

  it('are considered too crowded only if there is no space for a label', () => {
    for (const seed of seeds(300)) {
      const random = randomFrom(seed)
      const circle = () => ({ x: random() * 3, y: random() * 3, r: 0.3 + random() })
      const [inside, outside] = [[circle()], Array.from({ length: 8 }, circle)]
      const minMargin = 0.2 * inside[0]!.r
      // The check has to be right just in one direction. A wrong yes would make `findSpot` give up
      // a usable position, whereas a wrong no merely costs a search.
      if (isTooCrowdedForLabel(inside, outside, minMargin))
        expect(vennLabelSpot(inside, outside).margin).toBeLessThan(minMargin)
    }
  })

  it('have a path around their common area', () => {
    const at = (x: number, y: number, r = 1) => ({ x, y, r })
    expect(vennOverlapPath([at(0, 0), at(1, 0)])).toBe('M0.5,-0.87A1,1 0 0 1 0.5,0.87A1,1 0 0 1 0.5,-0.87Z')
    // The small circle lies within the larger one, so its complete outline is the path. It takes
    // two arcs, because one arc can't end where it starts.
    expect(vennOverlapPath([at(0, 0, 3), at(1, 0)])).toBe('M0,0A1,1 0 1 1 2,0A1,1 0 1 1 0,0Z')
    expect(vennOverlapPath([at(0, 0), at(3, 0)])).toBe('')
    expect(vennOverlapPath([at(0, 0), at(1, 0), at(0.5, 0.8)]).match(/A1,1 0 0 1/g)).toHaveLength(3)
  })
})

describe('the drawing of a venn diagram', () => {
  const svgOf = (lines: string) => renderDiagram(`venn-beta\n${lines}`).svg

  it('has a circle for each set, and labels in the middle of their areas', () => {
    // Without sets, just the padding of 8 on both sides remains.
    expect(renderDiagram('venn-beta')).toMatchObject({ width: 16, height: 16 })
    const svg = svgOf('set "R&D"')
    expect(svg).toMatch(/data-id="R&amp;D" cx="108" cy="108" r="100" fill="var\(--kiva-series-1,/)
    expect(svg).toContain('<text class="kiva-label" x="108" y="113.6" text-anchor="middle">R&amp;D</text>')
  })

  it('fills common areas that have a style, and keeps their labels readable', () => {
    const lines = 'set A\nset B\nunion A,B["Both"]'
    expect(svgOf(lines)).not.toContain('kiva-venn-overlap')
    // The targets are written in a different order, yet both statements apply to the same union
    // and are merged.
    const svg = svgOf(`${lines}\nstyle B,A fill:#102040,stroke-width:2px\nstyle A,B stroke:red`)
    expect(svg).toContain('fill="none" style="fill:#102040;stroke-width:2px;stroke:red;"/>')
    expect(svg).toMatch(/class="kiva-label"[^>]*fill="var\(--kiva-fg-on-dark,#fff\)"[^>]*>Both</)
    expect(svg).toMatch(/class="kiva-label" x="[^"]*" y="[^"]*" text-anchor="middle">A</)
    // Here the dark area behind the label comes from set A, because the union's own style has no
    // fill.
    const onSet = svgOf(`${lines}\nstyle A fill:#102040,fill-opacity:1\nstyle A,B stroke:red`)
    expect(onSet).toMatch(/fill="var\(--kiva-fg-on-dark,#fff\)"[^>]*>Both</)
  })

  it('shows the name of a set next to its circle if others cover most of it', () => {
    const svg = svgOf('set Paid:50\nset Used:60\nunion Paid,Used["Both"]:46')
    const [, cx, r] = /data-id="Paid" cx="([\d.]+)" cy="[\d.]+" r="([\d.]+)"/.exec(svg)!
    const [, x] = /x="([\d.]+)"[^>]*>Paid</.exec(svg)!
    // Just 4 of the 50 units of Paid are free, so the name has to lie left of the circle's left
    // edge.
    expect(+x!).toBeLessThan(+cx! - +r!)
  })

  it('supports hundreds of sets in one union', () => {
    const sets = Array.from({ length: 300 }, (_, at) => `s${at}`)
    const svg = svgOf(`${sets.map(set => `set ${set}\n`).join('')}union ${sets.join()}["All"]`)
    expect([svg.match(/<circle /g)?.length, svgFaults(svg)]).toEqual([300, []])
  })

  it('is valid for any text that the parser accepts', () => {
    // These pieces are used three times below, which makes usable texts more likely than ones
    // broken by a lone `:` or `[`.
    const pieces = ['set A\n', 'set B: 3\n', 'set C["c"]:0\n', 'union A,B\n', 'union A,B,C:9\n', 'set D: 1\n']
    const more = [
      '  text t["n"]\n',
      'text A,B x\n',
      'style A,B fill:red\n',
      'union B,D: 1\n',
      ':',
      '[',
      '\n',
      'title t\n',
    ]
    for (const seed of seeds(200)) {
      const text = randomText(seed, 'venn-beta\n', [...pieces, ...pieces, ...pieces, ...more])
      if (!errorOf(text)) expect(svgFaults(renderDiagram(text).svg), text).toEqual([])
    }
    // 400 nines exceed the range of a number and become Infinity, whereas 308 nines are still
    // finite, but close to the largest possible value.
    expect(
      svgFaults(svgOf(`set A: ${'9'.repeat(400)}\nset B: ${'9'.repeat(308)}\nset C\nunion A,B,C`)),
    ).toEqual([])
  })
})
