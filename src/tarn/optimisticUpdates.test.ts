import { expect, test } from 'vitest'
import { OptimisticUpdates } from './optimisticUpdates'

const lamp = (name = 'lamp') => ({ id: 'one', name })
const names = () => new OptimisticUpdates<{ name: string }>(() => {})
const never = new Promise(() => {})

test.each([
  // Once the computer has told a choice, whatever comes after that is newer.
  { state: 'asked', told: 'lamp', current: 'tower', old: 'tower' },
  { state: 'asked', told: 'tower', current: 'tower', old: 'tower', isOver: true },
  { state: 'asked', told: 'desk', current: 'tower', old: 'tower' },
  { state: 'answered', told: 'lamp', current: 'tower', old: 'tower' },
  { state: 'answered', told: 'tower', current: 'tower', old: 'tower', isOver: true },
  { state: 'answered', told: 'desk', current: 'desk', old: 'desk', isOver: true },
  { state: 'old', told: 'lamp', current: 'lamp', old: 'tower', isOver: true },
  { state: 'old', told: 'desk', current: 'desk', old: 'desk', isOver: true },
])('a tower that was a lamp, $state, while the computer tells of a $told', async each => {
  for (const isCurrent of [true, false]) {
    const choices = names()
    const choosing = choices.updateDuring(
      'one',
      lamp(),
      { name: 'tower' },
      each.state === 'asked' ? never : Promise.resolve(),
    )
    if (each.state !== 'asked') await choosing
    if (each.state === 'old') choices.reconcileList([], true)
    choices.reconcileList([lamp(each.told)], isCurrent)
    expect(choices.applyTo('one', lamp(each.told)).name).toBe(isCurrent ? each.current : each.old)
    if (isCurrent) expect(choices.applyTo('one', lamp()).name).toBe(each.isOver ? 'lamp' : 'tower')
  }
})

test('what the computer tells first of a thing that just began ends no choice for the same', () => {
  const choices = names()
  for (const name of ['tower', 'lamp']) choices.addFieldUpdates('one', {}, { name })
  for (const name of ['lamp', 'tower']) {
    choices.reconcileList([lamp(name)], true)
    expect(choices.applyTo('one', lamp(name)).name).toBe('lamp')
  }
})

test('a choice builds on the one before it, and gives it back when it fails', async () => {
  const choices = names()
  await choices.updateDuring('one', lamp(), { name: 'tower' }, Promise.resolve())
  const second = Promise.withResolvers()
  const choosing = choices.updateDuring('one', lamp(), { name: 'castle' }, second.promise)
  expect(choices.applyTo('one', lamp()).name).toBe('castle')
  second.reject(new Error('No'))
  await expect(choosing).rejects.toThrow('No')
  expect(choices.applyTo('one', lamp()).name).toBe('tower')

  const third = choices.updateDuring('one', lamp(), { name: 'castle' }, Promise.resolve())
  choices.reconcileList([lamp('tower')], true)
  await third
  expect(choices.applyTo('one', lamp('tower')).name).toBe('castle')
})

test.each([
  ['after the computer has taken both', true, ['lamp']],
  ['before it has taken the first', false, ['tower', 'lamp']],
])(
  'what was chosen and chosen back, and is told %s, covers nothing that is chosen there later',
  async (_, isLate, told) => {
    const choices = names()
    const taken = Promise.withResolvers()
    const choosing = ['tower', 'lamp'].map(name =>
      choices.updateDuring('one', lamp(), { name }, taken.promise),
    )
    const answer = () => Promise.all([taken.resolve(null), ...choosing])
    if (isLate) await answer()
    for (const name of told) choices.reconcileList([lamp(name)], true)
    await answer()
    choices.reconcileList([lamp('tower')], true)
    expect(choices.applyTo('one', lamp('tower')).name).toBe('tower')
  },
)
