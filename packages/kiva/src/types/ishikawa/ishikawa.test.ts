/*
 * Tests Ishikawa diagrams from their text to the finished SVG. Small fixed texts check the tree,
 * the error messages and the positions of bones, while seeded random texts check properties that
 * should hold for any layout, such as texts that don't overlap. Most drawing tests go through the
 * whole pipeline; the order of causes is checked directly on the layout of one category.
 */
import { describe, expect, it } from 'vitest'
import { fallbackMeasurer } from '../../drawing/widths.ts'
import { parse } from '../../index.ts'
import { seeds } from '../../testing/random.ts'
import { errorOf, randomText, renderDiagram, svgFaults } from '../../testing/renderDiagram.ts'
import type { IshikawaModel, IshikawaNode } from './ishikawaModel.ts'
import { layoutIshikawaBones } from './layoutBones.ts'

const modelOf = (text: string) => parse(text) as unknown as IshikawaModel
/**
 * Writes a tree on one line, with children in brackets after their parent, so that expected trees
 * can be compared as strings.
 */
const treeText = ({ text, children }: IshikawaNode): string =>
  text + (children.length > 0 ? `(${children.map(treeText).join(' ')})` : '')

describe('the parser', () => {
  // Levels count from the first category's indentation. In the third text, "a" at 3 sets the base,
  // so "b" at 2 is raised to level 1 and becomes its sibling. In the last one, "c" at 3 is less
  // deep than "b" at 5 but deeper than "a" at 1, so it is the second child of "a".
  it.each([
    ['ishikawa\nLate\n  People\n    Training\n  Process', 'Late(People(Training) Process)'],
    ['ishikawa  \n\n  \n  Late  \n\n  People\n\n\n    a\n %% note\n   b\n', 'Late(People(a b))'],
    ['ishikawa Late\n   a\n  b', 'Late(a b)'],
    ['ISHIKAWA-BETA\n    Late\n    a\n  b\n     50 %% off', 'Late(a b(50 %% off))'],
    ['ishikawa-beta2', '-beta2'],
    ['ishikawa\nLate\n a\n     b\n   c\n    d', 'Late(a(b c(d)))'],
  ])('parses %j as %s', (text, tree) => {
    expect(treeText(modelOf(text).root!)).toBe(tree)
  })

  // The line break after the keyword makes the difference: without it, the same text is rejected
  // below.
  it('accepts an empty diagram', () => {
    expect(modelOf('ishikawa\n\n').root).toBeUndefined()
    expect(svgFaults(renderDiagram('---\ntitle: T\n---\nishikawa\n\n').svg)).toEqual([])
  })

  it.each([
    ['ishikawa', "Expecting 'SPACELINE', 'SPACELIST', 'TEXT', got 'EOF'"],
    ['ishikawa\na\nIshikawa b', "Expecting 'SPACELINE', 'SPACELIST', 'TEXT', got 'ISHIKAWA'"],
    ['ishikawa\na\n  ishikawa', "Expecting 'SPACELINE', 'NL', 'EOF', 'TEXT', got 'ISHIKAWA'"],
  ])('rejects %j', (text, message) => {
    expect(errorOf(text)?.message).toContain(message)
  })
})

describe('the drawing', () => {
  it('has pairs of categories, with one above and one below the spine', () => {
    const { svg } = renderDiagram('ishikawa\nLate\n a\n b\n c')
    // Takes the start of each bone path. A negative y is above the spine.
    const arrows = [...svg.matchAll(/kiva-ishikawa-bones" d="M([-\d.]+),([-\d.]+)L/g)].map(([, x, y]) => [
      Number(x),
      Math.sign(Number(y)),
    ])
    expect(arrows[0]).toEqual([-37.13, -1])
    expect(arrows[1]).toEqual([-37.13, 1])
    // The second pair lies at least a pair gap of 26 to the left of the first position, -34, even
    // before the widths of its neighbours count.
    expect(arrows[2]![0]).toBeLessThan(-60)
  })

  it('has its causes in the order of the text from top to bottom, both above and below the spine', () => {
    const category = modelOf('ishikawa\nr\n c\n  a\n   a1\n   a2\n  b').root!.children[0]!
    // Sorts from top to bottom. Above the spine the largest distance is at the top, below it the
    // smallest.
    const namesByRise = (flip: boolean) =>
      layoutIshikawaBones(category, flip, fallbackMeasurer, 16, 14)
        .bones.toSorted((a, b) => (flip ? b.rise - a.rise : a.rise - b.rise))
        .map(bone => bone.label.lines[0]![0]!.text)
    // Slanted causes lie further from the spine than their horizontal parent, so "a" follows its
    // causes above the spine and precedes them below.
    expect(namesByRise(true)).toEqual(['a1', 'a2', 'a', 'b'])
    expect(namesByRise(false)).toEqual(['a', 'a1', 'a2', 'b'])
  })

  it('never has overlapping texts', () => {
    const pieces = ['  one\n', '    some cause\n', '      why\n', '    x\n', '       deeper still\n']
    for (const seed of seeds(60)) {
      const { svg } = renderDiagram(randomText(seed, 'ishikawa\nr\n', pieces, 16))
      const texts = [
        ...svg.matchAll(/<text([^>]*) x="([-\d.]+)" y="([-\d.]+)" text-anchor="middle">([^<]+)</g),
      ].map(([, attrs, x, y, text]) => ({
        x: Number(x),
        y: Number(y),
        half: fallbackMeasurer.width(text!, attrs!.includes('kiva-label') ? 16 : 14, 0) / 2,
      }))
      // Makes sure that the pattern still finds texts; with no matches the loop below would pass
      // without checking anything.
      expect(texts.length).toBeGreaterThan(5)
      // Two texts are apart if their centres differ by at least half of both widths, or by 14
      // vertically.
      for (const [index, a] of texts.entries())
        for (const b of texts.slice(index + 1))
          expect(Math.abs(a.x - b.x) >= a.half + b.half || Math.abs(a.y - b.y) >= 14, svg).toBe(true)
    }
  })

  it('becomes a list if there is little space', () => {
    const text = `ishikawa\nLate\n${' People\n  A cause that needs some room\n'.repeat(4)}`
    const wide = renderDiagram(text)
    const list = renderDiagram(text, { maxWidth: 360 })
    expect(list.width).toBeLessThanOrEqual(360)
    expect(list.svg.match(/kiva-ishikawa-cause"/g)).toHaveLength(4)
    // At 640 the fishbone is kept, unchanged from the drawing without a limit.
    expect(renderDiagram(text, { maxWidth: 640 }).svg).toBe(wide.svg)
  })

  it('supports deeply nested causes', () => {
    // Each line is indented by one more space, which gives a chain of 280 nested nodes below the
    // root.
    const text = `ishikawa\nr\n${Array.from({ length: 280 }, (_, at) => `${' '.repeat(at)}a\n`).join('')}`
    for (const options of [{}, { maxWidth: 300 }])
      expect(svgFaults(renderDiagram(text, options).svg)).toEqual([])
  })

  it("has no faults for any text that isn't rejected", () => {
    const pieces = ['a', '\n', ' ', '\n  b', '%%', 'ishikawa', '\t', '&lt;', '\n\n']
    for (const seed of seeds(200)) {
      const text = randomText(seed, 'ishikawa\nr\n', pieces)
      // Rejected texts are skipped. The width of 100 is less than the list's own minimum, so this
      // also covers a limit that can't be met.
      if (!errorOf(text)) expect(svgFaults(renderDiagram(text, { maxWidth: 100 }).svg), text).toEqual([])
    }
  })
})
