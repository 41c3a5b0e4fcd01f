/*
 * Checks in one run how the gate treats repeated, nested, removed and late callbacks.
 */
import { expect, test } from 'vitest'
import { createTransitionGate } from './deferredWorkGate'

test('callbacks run once and in order when the gate settles, unless they were removed', () => {
  const gate = createTransitionGate()
  const done: string[] = []
  const first = () => {
    done.push('first')
    // `settled` is already true while callbacks run, so this one is called at once, before
    // 'second'.
    gate.onSettled(() => done.push('inner'))
  }
  gate.onSettled(first)
  // The set keeps one entry for both registrations.
  gate.onSettled(first)
  const takeBack = gate.onSettled(() => done.push('never'))
  gate.onSettled(() => done.push('second'))
  takeBack()
  takeBack()
  expect(done).toEqual([])

  gate.markSettled()
  gate.markSettled()
  expect(done).toEqual(['first', 'inner', 'second'])
  expect(gate.isSettled()).toBe(true)
  gate.onSettled(() => done.push('late'))
  expect(done.at(-1)).toBe('late')
})
