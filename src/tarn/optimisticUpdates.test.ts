/*
 * Checks how a locally chosen name covers the name that the computer reports, and when it stops
 * doing so. Each test starts changes, feeds in reported lists with reconcileWithList, and reads
 * the visible name through applyTo. The order of response and report matters, so the tests control
 * it with promises that are pending, resolved or rejected at a chosen moment.
 */
import { expect, test } from 'vitest'
import { OptimisticUpdates } from './optimisticUpdates'

const lamp = (name = 'lamp') => ({ id: 'one', name })
const names = () => new OptimisticUpdates<{ name: string }>(() => {})
/**
 * Never settles, so a change waiting for it stays unanswered, and the test must not await it.
 */
const never = new Promise(() => {})

test.each([
  // `isOver`: the computer has reported the change or something newer, so every later value counts.
  { state: 'asked', told: 'lamp', current: 'tower', old: 'tower' },
  { state: 'asked', told: 'tower', current: 'tower', old: 'tower', isOver: true },
  { state: 'asked', told: 'desk', current: 'tower', old: 'tower' },
  { state: 'answered', told: 'lamp', current: 'tower', old: 'tower' },
  { state: 'answered', told: 'tower', current: 'tower', old: 'tower', isOver: true },
  { state: 'answered', told: 'desk', current: 'desk', old: 'desk', isOver: true },
  { state: 'old', told: 'lamp', current: 'lamp', old: 'tower', isOver: true },
  { state: 'old', told: 'desk', current: 'desk', old: 'desk', isOver: true },
])(
  'shows "$current" after "lamp" was renamed to "tower" (state: $state) and the computer reports "$told"',
  async each => {
    // `current` is the name expected if the reported list is up to date, `old` the one expected if
    // it isn't.
    for (const isCurrent of [true, false]) {
      const choices = names()
      const choosing = choices.updateDuring(
        'one',
        lamp(),
        { name: 'tower' },
        each.state === 'asked' ? never : Promise.resolve(),
      )
      if (each.state !== 'asked') await choosing
      // An up-to-date list after the response makes the change old, even without the item. A
      // current report of "lamp" then wins over "tower".
      if (each.state === 'old') choices.reconcileWithList([], true)
      choices.reconcileWithList([lamp(each.told)], isCurrent)
      expect(choices.applyTo('one', lamp(each.told)).name).toBe(isCurrent ? each.current : each.old)
      // Passing the original name shows whether the change still covers it: "tower" if so, "lamp"
      // if it is over.
      if (isCurrent) expect(choices.applyTo('one', lamp()).name).toBe(each.isOver ? 'lamp' : 'tower')
    }
  },
)

test('the first report of a new item does not end a change to the same value', () => {
  const choices = names()
  for (const name of ['tower', 'lamp']) choices.addFieldUpdates('one', {}, { name })
  // The first report already equals the latest change. If that ended the change, the second report
  // would show "tower".
  for (const name of ['lamp', 'tower']) {
    choices.reconcileWithList([lamp(name)], true)
    expect(choices.applyTo('one', lamp(name)).name).toBe('lamp')
  }
})

test('a change builds on the previous one, and restores it if it fails', async () => {
  const choices = names()
  await choices.updateDuring('one', lamp(), { name: 'tower' }, Promise.resolve())
  const second = Promise.withResolvers()
  const choosing = choices.updateDuring('one', lamp(), { name: 'castle' }, second.promise)
  expect(choices.applyTo('one', lamp()).name).toBe('castle')
  second.reject(new Error('No'))
  await expect(choosing).rejects.toThrow('No')
  // The first rename was answered but never reported, so the failure uncovers "tower", not "lamp".
  expect(choices.applyTo('one', lamp()).name).toBe('tower')

  const third = choices.updateDuring('one', lamp(), { name: 'castle' }, Promise.resolve())
  // Runs before the third change can handle its response, because nothing is awaited in between.
  // The report confirms only the earlier "tower", so "castle" must stay.
  choices.reconcileWithList([lamp('tower')], true)
  await third
  expect(choices.applyTo('one', lamp('tower')).name).toBe('castle')
})

test.each([
  ['after both responses', true, ['lamp']],
  ['before the first response', false, ['tower', 'lamp']],
])(
  'a change that was undone, and is reported %s, hides no later value of the computer',
  async (_, isLate, reportedNames) => {
    const choices = names()
    const response = Promise.withResolvers()
    const choosing = ['tower', 'lamp'].map(name =>
      choices.updateDuring('one', lamp(), { name }, response.promise),
    )
    // Can be called twice: a settled promise ignores another resolve, and the finished changes are
    // simply awaited again.
    const answer = () => Promise.all([response.resolve(null), ...choosing])
    if (isLate) await answer()
    for (const name of reportedNames) choices.reconcileWithList([lamp(name)], true)
    await answer()
    choices.reconcileWithList([lamp('tower')], true)
    expect(choices.applyTo('one', lamp('tower')).name).toBe('tower')
  },
)
