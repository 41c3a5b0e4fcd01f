/*
 * Pins down how long a choice made here covers what the computer tells, and when it gives way. The
 * tests make choices with `choose` or `add`, pass lists to `hearList`, and read the outcome
 * through `over`. What matters is whether a list comes before or after the answer, so some
 * promises are held open and settled by hand.
 */
import { expect, test } from 'vitest'
import { Choices } from './chosen'

const lamp = (name = 'lamp') => ({ id: 'one', name })
const names = () => new Choices<{ name: string }>(() => {})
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
  // The same list is told as current and as outdated; `current` and `old` are the names expected
  // then.
  for (const isCurrent of [true, false]) {
    const choices = names()
    const choosing = choices.choose(
      'one',
      lamp(),
      { name: 'tower' },
      each.state === 'asked' ? never : Promise.resolve(),
    )
    // Waiting for `never` would hang the test.
    if (each.state !== 'asked') await choosing
    // A current list after the answer makes the choice old, even without the lamp in it. From then
    // on, 'lamp' is news and no longer a late echo.
    if (each.state === 'old') choices.hearList([], true)
    choices.hearList([lamp(each.told)], isCurrent)
    expect(choices.over('one', lamp(each.told)).name).toBe(isCurrent ? each.current : each.old)
    // Laid over the first name again, a choice that still holds gives 'tower', and one that is
    // over lets 'lamp' through.
    if (isCurrent) expect(choices.over('one', lamp()).name).toBe(each.isOver ? 'lamp' : 'tower')
  }
})

test('what the computer tells first of a thing that just began ends no choice for the same', () => {
  const choices = names()
  for (const name of ['tower', 'lamp']) choices.add('one', {}, { name })
  for (const name of ['lamp', 'tower']) {
    // 'lamp' equals the latest choice, but must not end it: the 'tower' told next would show
    // through.
    choices.hearList([lamp(name)], true)
    expect(choices.over('one', lamp(name)).name).toBe('lamp')
  }
})

test('a choice builds on the one before it, and gives it back when it fails', async () => {
  const choices = names()
  await choices.choose('one', lamp(), { name: 'tower' }, Promise.resolve())
  const second = Promise.withResolvers()
  const choosing = choices.choose('one', lamp(), { name: 'castle' }, second.promise)
  expect(choices.over('one', lamp()).name).toBe('castle')
  second.reject(new Error('No'))
  await expect(choosing).rejects.toThrow('No')
  // Back to 'tower' and not 'lamp', because the first choice was answered but no list has told it
  // yet.
  expect(choices.over('one', lamp()).name).toBe('tower')

  const third = choices.choose('one', lamp(), { name: 'castle' }, Promise.resolve())
  // This confirms only the first choice, while the third still waits for its answer.
  choices.hearList([lamp('tower')], true)
  await third
  expect(choices.over('one', lamp('tower')).name).toBe('castle')
})

test.each([
  ['after the computer has taken both', true, ['lamp']],
  ['before it has taken the first', false, ['tower', 'lamp']],
])(
  'what was chosen and chosen back, and is told %s, covers nothing that is chosen there later',
  async (_, isLate, told) => {
    const choices = names()
    // Both choices share one promise, so they are answered together.
    const taken = Promise.withResolvers()
    const choosing = ['tower', 'lamp'].map(name => choices.choose('one', lamp(), { name }, taken.promise))
    const answer = () => Promise.all([taken.resolve(null), ...choosing])
    if (isLate) await answer()
    for (const name of told) choices.hearList([lamp(name)], true)
    // When `isLate` is set, this is the second call, which changes nothing because a promise
    // settles only once.
    await answer()
    choices.hearList([lamp('tower')], true)
    // A leftover of the choice 'lamp' would still cover this 'tower'.
    expect(choices.over('one', lamp('tower')).name).toBe('tower')
  },
)
