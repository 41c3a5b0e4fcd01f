/*
 * Checks with tables of inputs how stored icon names and colors are resolved, and which icons a
 * search finds.
 */
import { expect, test } from 'vitest'
import {
  filterProjectIcons,
  normalizeProjectColor,
  resolveProjectColor,
  resolveProjectIconName,
} from './projectAppearance'

// Case and outer spaces are ignored. The name "constructor" must not find an inherited object
// property.
test.each([
  [undefined, 'layers'],
  [' GIT-Branch ', 'branch'],
  ['book-open', 'bookOpen'],
  ['CalendarSparkle', 'calendarSparkle'],
  ['SHIELDCODE', 'shieldCode'],
  ['message-circle', 'chat'],
  ['database', 'source'],
  ['Projects', 'layers'],
  ['constructor', 'layers'],
])('the stored icon name %j is shown as icon %s', (stored, icon) => {
  expect(resolveProjectIconName(stored)).toBe(icon)
})

// Eight digits can be drawn but not normalized, so that row ends in null.
test.each([
  ['blue', '#3b82f6', '#60a5fa', '#2c64f0'],
  [' Blue ', '#3b82f6', '#60a5fa', '#2c64f0'],
  ['orange', '#f97316', '#fb923c', '#f97316'],
  ['#AbC', '#AbC', '#AbC', '#AAbbCC'],
  [' #ABCDEF ', '#ABCDEF', '#ABCDEF', '#ABCDEF'],
  ['#11223344', '#11223344', '#11223344', null],
  ['rgb(1, 2, 3)', 'none', 'none', null],
  ['DEFAULT', 'none', 'none', null],
  ['', 'none', 'none', null],
])('resolves the stored color %j', (stored, light, dark, normal) => {
  expect(resolveProjectColor(stored, 'light', 'none')).toBe(light)
  expect(resolveProjectColor(stored, 'dark', 'none')).toBe(dark)
  expect(normalizeProjectColor(stored)).toBe(normal)
})

// The text "ai" also finds the mailbox, because it occurs inside "mail". Results keep the order of
// the picker.
test.each([
  ['GIT', ['branch', 'github']],
  ['ai', ['brain', 'sparkle', 'mailbox']],
  ['文档', ['book-open', 'file']],
  ['launch', ['calendar', 'sunrise']],
  ['nowhere', []],
])('finds icons for the search text %j', (query, ids) => {
  expect(filterProjectIcons(query).map(({ id }) => id)).toEqual(ids)
})

// The space is trimmed away, so it counts as empty.
test('an empty search text returns all icons', () => {
  expect(filterProjectIcons(' ')).toHaveLength(55)
})
