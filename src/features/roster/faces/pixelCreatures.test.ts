/*
 * Checks which form a face icon yields and, by looking up absolute grid positions in the finished
 * runs, where a figure's colored cells end up.
 */
import { expect, test } from 'vitest'
import { buildKidRuns, kidFormFromIcon, type PixelCreatureOptions } from './pixelCreatures'

/** Returns the color of one cell. */
const cellColor = (figure: PixelCreatureOptions, x: number, y: number) =>
  buildKidRuns(figure).find(run => run.y === y && run.x <= x && x < run.x + run.w)?.fill

test('an unknown kid face is drawn as a block', () => {
  // Names inherited from Object.prototype, such as constructor, must become block too.
  const keys = ['tarnbot-kid-cat', 'tarnbot-kid-constructor', 'tarnbot-pebble', undefined]
  expect(keys.map(kidFormFromIcon)).toEqual(['cat', 'block', undefined, undefined])
})

test('figures consist of the expected number of runs', () => {
  const count = (figure: Partial<PixelCreatureOptions>) => buildKidRuns({ form: 'block', ...figure }).length
  // Without the upper eye cells, row 21 shrinks from six runs to two, so blinking and sleeping
  // each save four.
  expect(
    [{}, { blink: true }, { includePinwheel: false }, { includePinwheel: false, sleeping: true }].map(count),
  ).toEqual([67, 63, 32, 28])
})

test('eyes, feet, pinwheel and edges are in the right cells', () => {
  const block: PixelCreatureOptions = { form: 'block', bodyColor: '#FF5E4B' }
  // The block starts at row 31 - 1 - 2 - 10 = 18, so its eyes are at rows 21 and 22.
  expect([cellColor(block, 12, 21), cellColor(block, 12, 22)]).toEqual(['#141413', '#141413'])
  expect(cellColor({ ...block, blink: true }, 12, 21)).toBe('#FF5E4B')
  expect([
    cellColor(block, 15, 11),
    cellColor(block, 15, 16),
    cellColor(block, 15, 17),
    cellColor(block, 15, 3),
  ]).toEqual(['#141413', '#141413', '#141413', undefined])
  expect([cellColor(block, 12, 29), cellColor(block, 12, 30)]).toEqual(['#d63d2b', undefined])
  expect(cellColor({ form: 'penguin' }, 18, 29)).toBe('#f5b44a')
  expect(cellColor({ form: 'robot' }, 12, 21)).toBe('#ffffff')
  // An edge cell, but this color has no edge shade, so it keeps the body color.
  expect(cellColor({ form: 'cat', bodyColor: '#a66aff' }, 22, 20)).toBe('#a66aff')
})
