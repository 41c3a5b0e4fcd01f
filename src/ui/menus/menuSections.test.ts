/*
 * Checks how `compactPopoverSections` divides a menu between the popover and "More". Small helpers
 * build actions with numbered labels and reduce the results to labels, so that the expectations
 * show both grouping and order. The cases cover the limit of eight, a mixed menu, and menus with
 * only key actions or none.
 */
import { expect, test } from 'vitest'
import { type ChoiceItem, compactPopoverSections } from './menuSections'

const item = (label: string, more: Partial<ChoiceItem> = {}): ChoiceItem => ({
  label,
  onPress: () => {},
  ...more,
})
const plain = (count: number) => Array.from({ length: count }, (_, i) => item(`${i + 1}`))
const labels = (sections: readonly (readonly ChoiceItem[])[]) =>
  sections.map(s => s.map(({ label }) => label))

// The ninth action is hidden in spite of its spaces and capitals, which leaves exactly eight. The
// empty section disappears as well.
test("up to eight visible actions are all shown, and hidden actions don't count", () => {
  const { primary, overflow } = compactPopoverSections([[...plain(8), item(' Copy chat ID ')], []])
  expect([labels(primary), overflow]).toEqual([[['1', '2', '3', '4', '5', '6', '7', '8']], null])
})

// Ten actions are visible, two of them key actions. The popover shows just these two: free places
// aren't filled with ordinary actions.
test('a longer menu keeps its key actions in place, and moves the rest behind "More" in order', () => {
  const { primary, overflow } = compactPopoverSections([
    [...plain(4), item('Rename', { icon: 'edit' })],
    [item('a'), item('Delete', { destructive: true }), item('b'), item('c'), item('d')],
  ])
  expect(labels(primary)).toEqual([['Rename'], ['Delete']])
  expect(overflow?.map(({ label }) => label)).toEqual(['1', '2', '3', '4', 'a', 'b', 'c', 'd'])
})

// The two lists take different paths to the same result. Key actions stop at the counter, while
// plain ones all go to `overflow` first, and the first seven are then taken back.
test('at most seven actions are shown, whether all of them are key actions or none', () => {
  const keys = plain(9).map(action => ({ ...action, destructive: true }))
  for (const actions of [keys, plain(9)]) {
    const { primary, overflow } = compactPopoverSections([actions])
    expect([primary.flat().length, overflow?.map(({ label }) => label)]).toEqual([7, ['8', '9']])
  }
})
