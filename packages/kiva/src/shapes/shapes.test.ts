/*
 * Checks how shape names are resolved, how large shapes are, what SVG they produce and where edges
 * meet their outlines. Most drawing cases measure a shape around an empty label and pass that box
 * on to `drawShape`, so a change in size also changes the expected paths. The edge cases call
 * `shapeInset` directly or through `insetPortOnShape`, and one group renders complete flowcharts
 * to see the result of sizes, spans and insets together.
 */
import { describe, expect, it } from 'vitest'
import { fallbackMeasurer } from '../drawing/widths.ts'
import { render } from '../index.ts'
import { lineFaults } from '../testing/lineFaults.ts'
import { canonicalShape, isAgentflowShapeName, isShapeName } from './shapeNames.ts'
import { braceOutline, foldedNote, polygonOutline } from './shapeSvgElements.ts'
import {
  connectableSideLength,
  drawShape,
  insetPortOnShape,
  shapeHasOutline,
  shapeInset,
  shapeShowsLabel,
  shapeSize,
} from './shapes.ts'
import { shapeTable } from './shapeTable.ts'

/**
 * Collects just the `d` attributes, so outlines made of a `<circle>`, `<rect>` or `<polygon>`
 * don't appear in the result. The space before `d` in the pattern keeps attributes such as `id`
 * from matching.
 */
const pathsOf = (shape: string, w?: number, h?: number) => {
  const size = shapeSize(shape, 0, 0)
  const svg = drawShape(shape, w ?? size.w, h ?? size.h, ' fill="F"', ' stroke="L"')
  return [...svg.matchAll(/ d="([^"]*)"/g)].map(([, data]) => data)
}

// Every plain object inherits a property named `constructor`, so a lookup in an object literal
// would return a function for that name instead of falling back to `rect`.
it.each([
  [undefined, 'rect'],
  ['unknown-shape', 'rect'],
  ['constructor', 'rect'],
  ['square', 'rect'],
  ['round', 'rounded'],
  ['diamond', 'diam'],
  ['question', 'diam'],
  ['lean_left', 'lean-l'],
  ['ellipse', 'ellipse'],
])('the shape name %s stands for %s', (name, shape) => expect(canonicalShape(name)).toBe(shape))

it('recognizes shape names, and knows which shapes have an outline and a label', () => {
  expect(['note', 'square', 'ellipse', 'constructor'].map(isShapeName)).toEqual([true, false, false, false])
  expect(isAgentflowShapeName('constructor')).toBe(true)
  // Unknown shapes have no table entry, so neither `bare` nor `noLabel` is set. They get an
  // outline and a label, like the rectangle that is drawn for them.
  expect([shapeHasOutline('text'), shapeHasOutline('unknown')]).toEqual([false, true])
  expect([shapeShowsLabel('fork'), shapeShowsLabel('unknown')]).toEqual([false, true])
  expect(shapeTable.size).toBe(55)
})

describe('around an empty label', () => {
  // The last number is `dy`, the distance of the label's centre below the shape's centre. It is
  // negative if the label lies above, for example where a wave takes up space at the bottom.
  it.each([
    ['rounded', 48, 24, 0],
    ['stadium', 40, 24, 0],
    ['fr-rect', 52, 24, 0],
    ['cyl', 56, 36, 3],
    ['circle', 44, 44, 0],
    ['dbl-circ', 54, 54, 0],
    ['ellipse', 36, 24, 0],
    ['lin-rect', 44, 24, 0],
    ['div-rect', 36, 32, 4],
    ['win-pane', 44, 32, 4],
    ['delay', 42, 24, 0],
    ['h-cyl', 48, 24, 0],
    ['st-rect', 44, 32, 4],
    ['flag', 36, 40, 0],
    ['datastore', 48, 24, 0],
    ['folder', 64, 32, 4],
    ['bucket', 56, 34, 3],
    ['console', 72, 36, 6],
    ['person', 56, 50, 13],
    ['bang', 64, 48, 0],
    ['cloud', 68, 48, 0],
    ['lin-cyl', 56, 44, 7],
    ['curv-trap', 50.4, 24, 0],
    ['bow-rect', 45.6, 24, 0],
    ['tag-rect', 48, 24, 0],
    ['tag-doc', 36, 34, -5],
    ['lin-doc', 44, 34, -5],
    ['collapsedGroup', 44, 32, -2],
    ['doc', 36, 34, -5],
    ['docs', 44, 42, -1],
    ['sl-rect', 36, 34, 5],
  ])('%s is %d wide and %d high', (shape, w, h, dy) => {
    const size = shapeSize(shape, 0, 0)
    expect([size.w, size.h, size.dy].map(n => +n.toFixed(6))).toEqual([w, h, dy])
  })

  // The extreme points of a path must fit the size above. For `cyl`, 56 by 36, the sides end at y
  // -12 and the cap rises another 6, which gives -18, half of the height.
  it.each([
    ['cyl', ['M-28,-12A28,6 0 0 1 28,-12V12A28,6 0 0 1 -28,12Z', 'M-28,-12A28,6 0 0 0 28,-12']],
    ['flag', ['M-18,-12q9,-10 18,0t18,0V12q-9,10 -18,0t-18,0Z']],
    ['folder', ['M-32,-16H-6.4L1.6,-8H32V16H-32Z']],
    ['delay', ['M-21,-12H9A12,12 0 0 1 9,12H-21Z']],
    ['h-cyl', ['M-18,-12H18A6,12 0 0 1 18,12H-18A6,12 0 0 1 -18,-12Z', 'M18,-12A6,12 0 0 0 18,12']],
    ['cross-circ', ['M-15.56,-15.56L15.56,15.56M15.56,-15.56L-15.56,15.56']],
    [
      'bucket',
      ['M-28,-12A28,5 0 0 1 28,-12L22.33,12A22.33,5 0 0 1 -22.33,12Z', 'M-28,-12A28,5 0 0 0 28,-12'],
    ],
    ['console', ['M-36,-6H36M-29,-14l3,2.5l-3,2.5M-23,-9h4']],
    [
      'cloud',
      [
        'M-20.8,24A13.2,13.2 0 0 1 -26.08,-2.4A14.28,16.8 0 0 1 -3.4,-17.28A13.6,14.88 0 0 1 21.08,-10.08A13.86,13.86 0 0 1 20.8,24Z',
      ],
    ],
    [
      'lin-cyl',
      [
        'M-28,-16A28,6 0 0 1 28,-16V16A28,6 0 0 1 -28,16Z',
        'M-28,-16A28,6 0 0 0 28,-16M-28,-8A28,6 0 0 0 28,-8',
      ],
    ],
    ['curv-trap', ['M-18,-12H18A7.2,12 0 0 1 18,12H-18L-25.2,0Z']],
    ['bow-rect', ['M-18,-12H22.8A4.8,12 0 0 0 22.8,12H-18A4.8,12 0 0 1 -18,-12Z']],
    ['tag-rect', ['M12,12L24,0']],
    ['tag-doc', [expect.any(String), 'M6,3L18,-9']],
    ['lin-doc', [expect.any(String), 'M-14,-17V11']],
  ])('%s looks as it does on the desktop', (shape, paths) => expect(pathsOf(shape)).toEqual(paths))
})

// `Math.round` turns -4702.5 into -4702 but 4702.5 into 4703, so mirrored corners can differ by
// 0.01. `roundToWritten` in edgePath.ts rounds in this way too.
it('rounds a negative number up if it is exactly halfway between two values', () => {
  expect(pathsOf('cloud', 132, 69)[0]).toMatch(/^M-47\.02,34\.5.*47\.03,34\.5Z$/)
})

it('writes complete SVG elements', () => {
  expect(polygonOutline([0, -20, 30, 0], '')).toBe('<polygon points="0,-20 30,0"/>')
  expect(braceOutline(12, 40, -1, '')).toBe(
    '<path d="M12,-20q-6,0 -6,6V-6q0,6 -6,6q6,0 6,6V14q0,6 6,6" fill="none"/>',
  )
  expect(drawShape('datastore', 48, 24, ' stroke="var(--_b)" style="stroke:red;"', '')).toBe(
    '<rect x="-24" y="-12" width="48" height="24" stroke="none" style="stroke:red;"/><path d="M-24,-12H24M-24,12H24" fill="none"/>',
  )
  // SVG paints later elements on top, so the smaller rectangle must come first. It ends at y 16
  // and the front one at y 12, so 4 pixels stay visible below.
  expect(drawShape('collapsedGroup', 44, 32, '', '')).toBe(
    '<rect x="-16" y="-8" width="32" height="24" style="rx:var(--_r)"/><rect x="-22" y="-16" width="44" height="28" style="rx:var(--_r)"/>',
  )
  expect(drawShape('bang', 64, 48, '', '')).toMatch(/^<polygon points="0,-24 5\.84,-19\.19 13\.88,-21\.62 /)
})

it('edges end at the outline, not at the bounding box', () => {
  const end = (x: number, y: number, box = {}) => {
    const route = [x, y, 0]
    const around = { x: 0, y: 0, w: 44, h: 44, isGroup: false, ...box }
    // Changes `route` in place, so the helper returns the coordinates from the array it passed in.
    insetPortOnShape(route, 0, { shape: 'circle', w: 44, h: 44 }, around)
    return route.slice(0, 2).map(n => +n.toFixed(2))
  }
  expect(end(0, -22)).toEqual([0, -22])
  // The circle's radius is 22, and at 10 pixels from the middle its outline is √(22² - 10²) ≈ 19.6
  // away from the centre.
  expect(end(10, -22)).toEqual([10, -19.6])
  expect(end(22, 10)).toEqual([19.6, 10])
  // This point is on no side of the box, so it stays where it is.
  expect(end(5, 5)).toEqual([5, 5])
  // The layout box is 20 pixels higher than the shape, so half of that is added to the inset: 32 -
  // 10 = 22.
  expect(end(0, 32, { h: 64 })).toEqual([0, 22])
  expect(end(10, -22, { isGroup: true })).toEqual([10, -22])
  expect(shapeInset('stadium', 80, 40, 1, 20)).toBe(20)
})

it.each([
  ['lean-r', [10, 0], [0, 10]],
  ['lean-l', [0, 10], [10, 0]],
  ['trap-b', [10, 0], [10, 0]],
  ['trap-t', [0, 10], [0, 10]],
  ['odd', [0, 0], [0, 0]],
])('edges can end at different points of the slanted sides of %s', (shape, left, right) => {
  // Side 3 is the left and side 1 the right. Offsets grow downwards, so each pair lists the upper
  // end first.
  const insets = (side: 1 | 3) => [-20, 20].map(offset => shapeInset(shape, 100, 40, side, offset))
  expect([insets(3), insets(1)]).toEqual([left, right])
  expect(connectableSideLength(shape, 100, 40, true)).toBe(16)
})

it.each(
  'doc docs lin-doc tag-doc flag h-cyl bucket delay curv-trap bow-rect folder person sl-rect brace'.split(
    ' ',
  ),
)('edges from %s and edges to it have separate ends', shape => {
  const faults = ['TD', 'LR'].flatMap(direction => {
    const text = `flowchart ${direction}\nA --> B@{ shape: ${shape}, label: Minutes }\nB --> A & C\nC --> B`
    return lineFaults(render(text, { measurer: fallbackMeasurer }).svg, fallbackMeasurer)
  })
  // Other kinds of faults don't fail this test.
  expect(faults.filter(fault => fault.startsWith('shared end'))).toEqual([])
})

it('edges end exactly at waves, tabs and shoulders', () => {
  const insets = (shape: string, side: 0 | 2) =>
    [-20, 0, 20].map(offset => +shapeInset(shape, 80, 60, side, offset).toFixed(2))
  expect(insets('doc', 2)).toEqual([4, 10, 16])
  // The wave's middle lies 8 pixels inside the box. Its quadratic curves have control points 10
  // pixels away and so reach half as far, which gives 8 - 5 and 8 + 5.
  expect(insets('flag', 0)).toEqual([3, 8, 13])
  expect(insets('folder', 0)).toEqual([0, 8, 8])
  expect(insets('person', 0)).toEqual([26, 1, 26])
})

it('a note has a folded corner', () => {
  expect(foldedNote(40, 20, 'F')).toMatch(/d="M-20,-10H12L20,-2V10H-20Z" fill="F".*d="M12,-10V-2H20"/)
})

// Both outlines are narrower near the top and bottom, so a taller text of the same width needs a
// wider shape to keep its corners inside.
it.each(['bang', 'cloud'])('%s grows if its text would cross the outline', shape => {
  const [short, long] = [shapeSize(shape, 200, 24), shapeSize(shape, 200, 120)]
  expect(long.w).toBeGreaterThan(1.15 * short.w)
})
